/*
 * Traverses the reps of viewpoints and records what they show in a display list for each
 * viewpoint. BeginDraw provides the list and the viewport, the methods for representations bracket
 * a rep with its state, and EndDraw hands the list to the viewpoint. Draw, DrawFurtive and
 * DrawDialog share one mutex for all renders and hold it while they traverse. Background
 * attributes, ray tracing marks and view modes nest along the traversal, so what is entered with a
 * rep or viewpoint has to be left at its end.
 */
#include "culling/QORCullingRender.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <mutex>
#include <utility>

#include "System/QORFatalError.h"
#include "System/QORGetEnv.h"
#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "base/QORVizDisplayContext.h"
#include "culling/QORCullingDelegateRender.h"
#include "culling/QORMultipipe.h"
#include "culling/QORPooledDisplayList.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DViewport.h"
#include "graph/QORRep.h"
#include "occurrence/VisRaytraceabilityStatusHandler.h"
#include "settings/QORThicknessRepository.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORSupport.h"
#include "support/QORWatcherPause.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORViewportServices.h"

QORImplementClass(QORCullingRender, QORRepRender);

namespace {

constexpr QORGraphicAttributeSet DefaultAttributes;

// Modes that no rep replaces.
constexpr int FixedViewModes = (QORViewFixedBits & ~QORViewOutlines) | 0x10000000;
constexpr int FilterAsksForViewMode = 1;

// Bits of the background view mode: any of the first shows reps outside the 3D background in another way, or,
// with the second one, those inside.
constexpr int BackgroundModes = 0x1B;
constexpr int InvertedBackground = 0x20;

// Answers at least 1, whatever the thicknesses are. They are numbered from 1 up to and including
// Count; without a display context the general table is asked.
int GetWidestLine(const QORSupport& support) {
  const QORVizDisplayContext* const context = support.GetDisplayContext();
  int pixels = 1;
  for (int i = 1; i <= QORVizDisplayContext::Count; ++i)
    pixels = std::max<int>(pixels, context ? context->GetThicknessInPixel(i) : QORGetPixelThickness(i, 0));
  return pixels;
}

}  // namespace

QORCullingRender::QORCullingRender(const QORSupport& support)
    : QORRepRender(support), _drawInformationRender(new QORCullingDelegateRender(*this)) {
  // The display lists refer to primitives that may be let go before they are drawn.
  if (!QORVisualizationScheduler::GetInstance()) {
    QORVisualizationScheduler::CreateInstance();
    // The render that creates the scheduler takes this lock; later ones find the instance and
    // don't lock again.
    QORVisualizationScheduler::LockCachedDestructions();
  }
  ReadSupport();
}

// The state is copied, but the delegate is made anew, because a delegate refers to the render that
// owns it.
QORCullingRender::QORCullingRender(const QORCullingRender& source)
    : QORRepRender(source),
      QORCullingRenderState(source),
      _drawInformationRender(new QORCullingDelegateRender(*this)) {
  _isCulling = 1;
  SetCloneViewpointAtBeginDraw(false);
}

QORCullingRender& QORCullingRender::operator=(const QORCullingRender& source) {
  if (this == &source) return *this;
  // The delegate is left out of the assignment: it is bound to this render and stays so.
  QORRepRender::operator=(source);
  static_cast<QORCullingRenderState&>(*this) = source;
  return *this;
}

QORCullingRender::~QORCullingRender() = default;

void QORCullingRender::Clean(const QORSupport& support) {
  QORRepRender::Clean(support);
  _drawInformationRender->Clean(support);
  _waitingMatrices.clear();
  _helpers.clear();
  // Resets the state to its defaults, including values derived from the support. ReadSupport
  // therefore has to come last and computes them again.
  static_cast<QORCullingRenderState&>(*this) = QORCullingRenderState();
  _elementFlags = NoDrawInformation;
  ReadSupport();
}

void QORCullingRender::ReadSupport() {
  InitParameter();
  _isCulling = 1;
  // Frames draw with clones. Bags of another one would end under the lock, and hosts are told of that.
  SetCloneViewpointAtBeginDraw(false);
  _spritesActivated = _support->AreSpritesActivated();
  // The filter is on when ray tracing is activated but the view mode of the support doesn't
  // include it.
  _rayTracingFilter = _support->GetLetter().IsRayTracingActivated() && !_support->ViewMode(QORViewRayTracing);
  _opaqueFaces = QORGetOpaqueFaces() != 0;
  _testsOcclusion = _support->GetOcclusionMode() != 0 || _support->GetSeeThruMode() != 0;
  // Half of the widest line and one pixel more, converted by the scale of the support. For 7
  // pixels and a scale of 0.25 this is (3.5 + 1) / 0.25 = 18.
  _reachOfLines = (GetWidestLine(*_support) * 0.5f + 1) / _mmInSupportUnit;
  const QORMultipipe::Role role = QORMultipipe::GetRole(*_support);
  _isSlaveWindow = role.isSlave && role.isActive;
  if (_isSlaveWindow) {
    constexpr float ViewingDistance = 1500;  // millimetres
    // A pixel as seen from the viewing distance. With a scale of 0.25 it is 1 / (0.25 * 1500),
    // about 0.00267; a culling precision of 3.7 is cut to 3, which gives a size of 0.008.
    const float pixel = 1 / (_mmInSupportUnit * ViewingDistance),
                size = std::floor(_cullingPrecision) * pixel;
    _slaveLODScale = _sagPrecision * pixel;
    // A starting value: MeasureSlavePixel replaces it at the start of a 3D viewpoint.
    _slaveSizeFactor = size * size;
  }
  SetApplyWorldScale(true);
  SetHighlightOnHiddenObj(true);
  SetPreHighlightOnHiddenObj(true);
}

bool QORCullingRender::IsTransparencySortedIn2D() {
  // Read once per process, so later changes of the variable have no effect. Unset, "0" or text
  // without a number leave the sorting on; "1" switches it off.
  static const bool sorted = [] {
    const char* const off = QORGetEnv("QOR_TRANSPAR2D_DISABLE");
    return !off || std::atoi(off) == 0;
  }();
  return sorted;
}

void QORCullingRender::InitParameter() {
  // The answer isn't needed here; the call makes sure that the variable has been read by now.
  IsTransparencySortedIn2D();
}

QORMutex& QORCullingRender::GetCullingMutex() {
  // With constinit the mutex is ready before any code runs, so its first use can't race with its
  // construction.
  static constinit QORMutex mutex;
  return mutex;
}

void QORCullingRender::SetDisableVDrawInfo(int disable) {
  // Replaces this one flag and leaves the others in the set as they are.
  _elementFlags = (_elementFlags & ~NoDrawInformation) | (disable ? NoDrawInformation : 0);
}

void QORCullingRender::SetHighlightOnHiddenObj(bool on) {
  // Both the caller and the general setting must agree; the setting is read now and not at each
  // draw.
  _highlightsHidden = on && QORGetHiddenObjectsHighlightActivation();
}

void QORCullingRender::SetPreHighlightOnHiddenObj(bool on) {
  _prehighlightsHidden = on && QORGetHiddenObjectsPreHighlightActivation();
}

// Traversal.

void QORCullingRender::Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  // Held until the base class has finished the whole traversal, so two renders never record at the
  // same time.
  const std::lock_guard lock(GetCullingMutex());
  QORRepRender::Draw(viewpoints, stereoMode, stereoValue);
}

void QORCullingRender::DrawFurtive(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  const std::lock_guard lock(GetCullingMutex());
  QORRepRender::DrawFurtive(viewpoints, stereoMode, stereoValue);
}

void QORCullingRender::DrawDialog(list<QORViewpoint>& viewpoints, int, float) {
  // Checked before the lock is taken. Until BeginDraw has had a display list once, there is
  // nothing to add dialogs to.
  if (IsDisabled(Dialog) || !_hasRecorded) return;
  const std::lock_guard lock(GetCullingMutex());
  _dialogMode = 1;
  // Rendering styles and background modes don't apply to dialogs; both are enabled again after the
  // loop.
  Disable(RenderingStyle, true);
  Disable(Background3DViewMode, true);
  const int precision = static_cast<int>(_cullingPrecision);
  _cullingPrecision = 0;
  // The list answers null behind its last viewpoint, which ends the loop.
  for (int i = 0; QORViewpoint* const viewpoint = viewpoints[i]; ++i) {
    // The sprite of such a viewpoint already shows its dialogs, so they need not be recorded
    // again.
    if (_spritesActivated && viewpoint->GetSpriteUpToDateFlag()) continue;
    DrawDialog(*viewpoint);
  }
  _cullingPrecision = precision;
  Disable(RenderingStyle, false);
  Disable(Background3DViewMode, false);
  _dialogMode = 0;
}

void QORCullingRender::DrawDialog(QORViewpoint& viewpoint) {
  list<QORRep>& reps = viewpoint.GetDialogRepList();
  // Returns before BeginDraw, so that a viewpoint without dialogs gets no empty display list.
  if (reps.Size() == 0) return;
  const QORWatcherPause pause(*_support);
  _showSpace = viewpoint.IsShowSpace();
  // Dialogs are drawn with faces and materials whatever the view shows. The former mode comes back
  // after EndDraw, which still belongs to the dialog.
  const int viewMode = std::exchange(_viewMode, QORViewFaces | QORViewMaterials);
  _mainDialog = viewpoint.IsMainDialogViewpoint();
  // Pass 2 asks the pool for another list than the ordinary drawing, which uses pass 0.
  BeginDraw(viewpoint, 2);
  SetDialogFlag(1);
  DrawRepList(reps);
  SetDialogFlag(0);
  EndDraw(viewpoint);
  _mainDialog = 0;
  _viewMode = viewMode;
}

void QORCullingRender::BeginDraw(QORViewpoint& viewpoint) {
  BeginDraw(viewpoint, 0);
}

void QORCullingRender::BeginDraw(QORViewpoint& viewpoint, unsigned pass) {
  // What the last viewpoint left behind must not leak into this one: attributes, buffers and
  // columns are forgotten first.
  _currentAttribute = {0, 0};
  _waitingMatrices.clear();  // an exception may have left some
  if (_isSlaveWindow && viewpoint.Is3D()) MeasureSlavePixel(static_cast<QOR3DViewpoint&>(viewpoint));
  _viewRecorded = false;
  _normalColumn = nullptr;
  _characterCount = nullptr;
  _currentVertexBuffer = nullptr;
  // A list that was set before is filled as it is; otherwise the pool provides one for the
  // dimension and the pass.
  if (!viewpoint.GetDisplayListToFill()) {
    viewpoint.SetDisplayListToFill(viewpoint.Is3D() ? viewpoint.GetPooledDisplayList3D(pass)
                                                    : viewpoint.GetPooledDisplayList2D(pass));
  }
  CreateViewport(viewpoint);
  // May still be null. Then nothing is prepared for recording, but the base class begins all the
  // same, and EndDraw checks the list again.
  _displayList = viewpoint.GetDisplayListToFill();
  if (_displayList) {
    _hasRecorded = true;
    // The last list is included in the range.
    for (int type = _displayList->FirstList(); type <= _displayList->LastList(); ++type) {
      _displayList->SetAttribute(type, DefaultAttributes);
    }
    _currentElementType = _displayList->GetDefaultList(0);
    if (viewpoint.Is3D()) BeginDraw3D(static_cast<QOR3DViewpoint&>(viewpoint));
  }
  QORRepRender::BeginDraw(viewpoint);
  // The render's own clipping planes apply to the main 3D viewpoint alone; EndDraw removes them.
  if (!QOR3DViewpoint::AsMain(&viewpoint)) return;
  if (_clippingPlaneCount != 0) AddOwnClippingPlanes();
}

// Takes the model points under the centre pixel and its right neighbour; their distance is the
// width of a pixel in the model. Times the culling precision, and in perspective divided by the
// near plane: a width of 0.2, a precision of 3 and a near plane at 100 give 0.6 / 100 = 0.006.
void QORCullingRender::MeasureSlavePixel(QOR3DViewpoint& viewpoint) {
  const float x = std::floor(_width / 2), y = std::floor(_height / 2);
  QORMathPoint point, neighbour, unused;
  viewpoint.ComputeModelFromPixel(x, y, point, unused, _width, _height, _mmInSupportUnit, _pixelRatioWH);
  viewpoint.ComputeModelFromPixel(x + 1, y, neighbour, unused, _width, _height, _mmInSupportUnit,
                                  _pixelRatioWH);
  _slaveSizeFactor = static_cast<float>((neighbour - point).Norm()) * _support->GetCullingPrecisionf();
  if (viewpoint.GetProjectionType() == QORProjectionPerspective) _slaveSizeFactor /= viewpoint.GetNearPlane();
}

void QORCullingRender::CreateViewport(QORViewpoint& viewpoint) {
  int x, y, width, height;
  viewpoint.GetGLViewport(x, y, width, height);
  // A viewpoint without an extent of its own covers the whole window.
  if (width > 0 && height > 0)
    viewpoint.CreateViewport(_width, _height, _mmInSupportUnit, _pixelRatioWH);
  else
    CreateWholeViewport(viewpoint);

  QOR3DViewpoint* const main = QOR3DViewpoint::AsMain(&viewpoint);
  if (_isSlaveWindow && main)
    QORViewportServices::TransformToWidenViewport(*main,
                                                  QORViewportServices::ComputeWidenRate(*_support, *main));
  if (!viewpoint.Is3D()) {
    // Nothing at the edge of the paper gets lost.
    QOR2DViewport* const viewport = static_cast<QOR2DViewport*>(viewpoint.GetViewport());
    // Other supports than printers keep the exact bounds. On paper a range of 0 to 210 becomes
    // -0.001 to 210.001.
    if (!viewport || !_support->IsAKindOf("QORPrintSupport")) return;
    constexpr float margin = 0.001f;
    float xmin, xmax, ymin, ymax;
    viewport->GetParameter(&xmin, &xmax, &ymin, &ymax);
    viewport->SetParameter(xmin - margin, xmax + margin, ymin - margin, ymax + margin);
  } else if (main && _support->GetBoxNbPlane() == 6) {
    QORMathPointf* points = nullptr;
    QORMathDirectionf* normals = nullptr;
    // Six planes of the support replace the bounds of the viewport, so that reps outside this box
    // are culled.
    _support->GetBoxPointAndNormal(&points, &normals);
    QOR3DViewport* const viewport = static_cast<QOR3DViewport*>(viewpoint.GetViewport());
    QORAssertFatal(points && viewport);
    QORMathPoint wide[6];
    // The viewport takes points of another precision, so they are converted one by one; the
    // normals fit as they are.
    std::copy_n(points, 6, wide);
    viewport->Set(6, wide, normals);
  } else if (main && _scissorActive && !_isSlaveWindow) {
    // What lies beside the rectangle is out of view. Symbols and lines reach a little beyond their bounds.
    constexpr float Margin = 8;
    // The viewport is made from a centre and half extents, with y counted from the other edge than
    // in the scissor. In a window 1000 high, a scissor of 100, 200, 300, 400 has its centre at x =
    // 100 + 150 = 250 and y = 1000 - 200 - 200 = 600; with the margin the half extents are 158 and
    // 208.
    const float halfWidth = _scissor[2] / 2.f, halfHeight = _scissor[3] / 2.f;
    viewpoint.CreateViewportFrom(_scissor[0] + halfWidth, _height - _scissor[1] - halfHeight,
                                 halfWidth + Margin, halfHeight + Margin, _width, _height, _mmInSupportUnit,
                                 _pixelRatioWH);
  }
}

void QORCullingRender::CreateWholeViewport(QORViewpoint& viewpoint) {
  // Centre and half extents are both half of the window, which makes it the full window. EndDraw
  // also uses this to undo a narrowed viewport.
  viewpoint.CreateViewportFrom(_width * 0.5f, _height * 0.5f, _width * 0.5f, _height * 0.5f, _width, _height,
                               _mmInSupportUnit, _pixelRatioWH);
}

void QORCullingRender::BeginDraw3D(QOR3DViewpoint& viewpoint) {
  const bool main = viewpoint.IsMain3DViewpoint();
  if (main && _background3DViewMode & BackgroundModes) {
    _nestsInBackground = true;
    _viewModeOverBackground = _viewMode;
    _viewModeInBackground = FaintViewMode;
    // Unless inverted, the viewpoint starts with the background attributes pushed, and reps
    // outside the background pop them for their own time. EndDraw takes this push back.
    if (!(_background3DViewMode & InvertedBackground)) InheritAttributes(&DefaultAttributes, PushBackground);
  }
  // Limited to the main viewpoint; EndDraw resets the flag, so that it doesn't reach the next one.
  if (main && QORGetAllZBufferElementMode() && !_support->GetLetter().IsAlgoActivated(11)) {
    _currentElementType = QORVizEdges;
    _allElementInZMode = 1;
  }
  _near = viewpoint.GetNearPlane();
  _far = viewpoint.GetFarPlane();
  QOR4x4Matrix projection;
  viewpoint.ComputeProjectionMatrix(_width, _height, _pixelRatioWH, projection);
  _viewProjection = viewpoint.GetInverseMatrix() * projection;

  _currentMaterial = nullptr;
  // A furtive drawing leaves the material state of the list alone; EndDraw makes the same
  // distinction.
  if (GetFurtive()) return;
  const l_QORSupport& letter = _support->GetLetter();
  // A PLM view mode counts for any 3D viewpoint, the custom style and the default material just
  // for the main one. While dialogs are drawn, none of them does.
  const bool styled = viewpoint.GetPLMViewMode() >= 0 ||
                      (main && (letter.GetCustomRenderingStyle() || letter.GetDefaultMaterialApplication()));
  _displayList->InitDLForMaterial(ViewMode(QORViewMaterials) || (!_dialogMode && styled), nullptr);
}

void QORCullingRender::EndDraw(QORViewpoint& viewpoint) {
  const bool is3D = viewpoint.Is3D();
  if (_displayList) {
    // Reads and clears the flag at once, so the next viewpoint starts without it. The pop answers
    // the push in BeginDraw3D and needs the same condition.
    if (std::exchange(_nestsInBackground, false) && !(_background3DViewMode & InvertedBackground)) {
      InheritAttributes(&DefaultAttributes, PopBackground);
    }
    if (std::exchange(_addedOwnPlanes, false)) RemoveClippingPlanes(nullptr);
    // If a material is still current, the list is switched back, so that what follows doesn't
    // inherit it.
    if (is3D && !GetFurtive() && _currentMaterial) {
      _displayList->InitDLForMaterial(0, nullptr);
      _currentMaterial = nullptr;
    }
  }
  _allElementInZMode = 0;
  QORRepRender::EndDraw(viewpoint);
  // Not before the base class has ended, since that may still record.
  _displayList = nullptr;
  // Once handed over, the list must no longer be the one to fill; otherwise the next BeginDraw
  // would go on in it instead of asking the pool.
  viewpoint.AddFilledDisplayList(viewpoint.GetDisplayListToFill());
  viewpoint.SetDisplayListToFill(nullptr);
  // The scissor or the box narrowed the viewport for this traversal; whoever uses the viewpoint
  // afterwards gets the whole window again.
  if (QOR3DViewpoint::AsMain(&viewpoint) && (_scissorActive || _support->GetBoxNbPlane() == 6))
    CreateWholeViewport(viewpoint);
}

// The protocol of a rep.

void QORCullingRender::ChangeBackground(QORRep& rep, bool enter) {
  if (rep.IsIn3DBackground()) return;
  const bool inverted = _background3DViewMode & InvertedBackground;
  // Entering and leaving are opposite in the two modes. Normally entering pops the background that
  // BeginDraw3D pushed and leaving pushes it again; inverted, entering pushes and leaving pops.
  // Either way the pushes and pops of a rep balance.
  InheritAttributes(&DefaultAttributes, enter == inverted ? PushBackground : PopBackground);
}

void QORCullingRender::DrawViewpointReps(QORViewpoint& viewpoint) {
  // Just the main viewpoint can be interrupted, and just its reps are marked for ray tracing. Both
  // flags fall after the traversal, and DrawDialog, which goes straight to the rep list, works
  // without them.
  _isInterruptible = QOR3DViewpoint::AsMain(&viewpoint);
  _marksRayTraced = _isInterruptible && _support->GetLetter().IsRayTracingActivated();
  QORRepRender::DrawViewpointReps(viewpoint);
  _marksRayTraced = _isInterruptible = false;
}

// Leaves that the ray tracer draws are bracketed, so that the drawing pass can leave them out.
void QORCullingRender::MarkRayTracing(QORRep& rep, bool enter) {
  if (!_displayList) return;
  // Below a rep that can't be ray traced nothing is marked. The topmost such rep is remembered,
  // and leaving that same rep ends the exception.
  if (_firstNonRaytraceableRep) {
    if (!enter && _firstNonRaytraceableRep == &rep) _firstNonRaytraceableRep = nullptr;
    return;
  }
  if (enter && !VisRaytraceabilityStatusHandler::CheckRepRaytraceabilityInCullingRenderContext(rep, *this)) {
    _firstNonRaytraceableRep = &rep;
    return;
  }
  const list<QORRep>* const children = rep.GetChildren();
  // A group gets no brackets, because its leaves bring their own.
  if (children && children->Size() != 0) return;
  constexpr int BeginRayTraced = 3, EndRayTraced = 4;
  // The mark goes into each of these lists, as they are separate and a leaf may have elements in
  // several of them.
  for (const int type : {QORVizVolumes, QORVizSkins, QORVizAlphaTestedElements, QORVizTransparentElements,
                         QORVizSparseElements}) {
    _displayList->AddState(type, QORDLValue::From(enter ? BeginRayTraced : EndRayTraced),
                           QORDLOpcode::RayTracingFilter);
  }
}

int QORCullingRender::InitDrawRepresentation(QORRep& rep) {
  if (_nestsInBackground) ChangeBackground(rep, true);
  return 1;
}

int QORCullingRender::ExitDrawRepresentation(QORRep& rep, int mode, void*& data) {
  if (_marksRayTraced) MarkRayTracing(rep, true);
  // The current rep is set before the base class runs and cleared again in
  // InitEndDrawRepresentation.
  SetCurrentRep(&rep);
  CrossEdgeOfSheet(rep);
  // Zero tells the caller that there is nothing to draw for this rep, or that the traversal was
  // interrupted.
  if (!QORRepRender::DrawRepresentation(rep, mode, data) || IsInterrupted()) return 0;
  _cutSide = FindCutSide(rep);
  return 1;
}

int QORCullingRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  InitDrawRepresentation(rep);
  // The view mode has to be settled between the two halves, before the base class looks at the
  // rep. The topmost rep with a mode wins: while it is the owner, those below it aren't asked.
  if (!_inheritedViewModeOwner) TakeViewMode(rep);
  return ExitDrawRepresentation(rep, mode, data);
}

// A rep may have a mode of its own. Each topmost rep below a filter takes that of the filter. None brings
// outlines into a view without them, and while a moving view does without its own, the rep does so too.
void QORCullingRender::TakeViewMode(QORRep& rep) {
  const bool isFiltered = _filterViewModeState == FilterAsksForViewMode;
  const int replaced = isFiltered ? QORViewAnyBits : QORViewRepBits;
  int flag = 0, viewMode = isFiltered ? _filterViewMode : rep.ViewMode(replaced, &flag);
  // Zero means no mode of its own. A mode that comes with the flag counts just in views that allow
  // modes of reps.
  if (viewMode == 0 || (flag && !(_viewMode & QORViewRepModes))) return;
  if (!(_viewMode & QORViewOutlines) && _support->ViewMode(QORViewOutlines)) viewMode &= ~QORViewOutlines;
  // Set before the returns below. Even when the mode can't be applied, the rep is the owner, so
  // those below it don't bring theirs, and GiveViewModeBack restores values that didn't change.
  _inheritedViewModeOwner = &rep;
  _viewModeBeforeOwner = _viewMode;
  _recordedModeBeforeOwner = _displayList ? _displayList->GetRepViewMode() : -1;
  if (_viewMode & FixedViewModes) return;
  if (viewMode & QORViewNothing)
    viewMode = 0;
  else if (viewMode & ~_viewMode & QORViewOutlines)
    return;
  // Polygons are drawn from faces, so a mode of polygons alone would show nothing.
  if (viewMode == QORViewPolygons) viewMode |= QORViewFaces;
  // Exchanges the replaceable bits and keeps the others. With a view mode of 1100, replaceable
  // bits 0110 and a rep's mode 0011, all binary, 1000 is kept and 0010 taken, which gives 1010.
  _viewMode = (_viewMode & ~replaced) | (viewMode & replaced);
  _ownedViewBits = replaced;
  if (_displayList) _displayList->SetRepViewMode(viewMode);
  if (viewMode & QORViewPolygons) RecordPolygonMode(1);
}

// Answers the former mode, so that a caller can put it back, or -1 without a list.
int QORCullingRender::RecordViewMode(int mode) {
  if (!_displayList) return -1;
  const int former = _displayList->GetRepViewMode();
  _displayList->SetRepViewMode(mode);
  return former;
}

void QORCullingRender::GiveViewModeBack() {
  RecordViewMode(_recordedModeBeforeOwner);
  // Has to come before the mode is reset, as it compares the two: polygon mode ends just if the
  // owner brought it, and stays on if the view had it already.
  if (_viewMode & ~_viewModeBeforeOwner & QORViewPolygons) RecordPolygonMode(0);
  _viewMode = _viewModeBeforeOwner;
  _inheritedViewModeOwner = nullptr;
  _ownedViewBits = 0;
}

void QORCullingRender::RecordPolygonMode(int on) {
  if (!_displayList) return;
  // The polygon mode is a state of each list, so all lists with faces need the change.
  for (const int type : {QORVizVolumes, QORVizSkins, QORVizAlphaTestedElements, QORVizSparseElements,
                         QORVizTransparentElements}) {
    _displayList->AddState(type, QORDLValue::From(on), QORDLOpcode::PolygonMode);
  }
}

int QORCullingRender::InitEndDrawRepresentation(QORRep& rep, void*& data) {
  // The mark is closed while the rep is still current, ahead of the base class and the clearing
  // below.
  if (_marksRayTraced) MarkRayTracing(rep, false);
  const int result = QORRepRender::EndDrawRepresentation(rep, data);
  CrossEdgeOfSheet(rep);
  SetCurrentRep(nullptr);
  ForgetCutSide();
  return result;
}

void QORCullingRender::ExitEndDrawRepresentation(QORRep& rep) {
  if (_nestsInBackground) ChangeBackground(rep, false);
}

int QORCullingRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  const int result = InitEndDrawRepresentation(rep, data);
  if (!result) return 0;
  // Reps below the owner have left the mode alone, so just the owner gives it back.
  if (_inheritedViewModeOwner == &rep) GiveViewModeBack();
  // The background was changed first on the way in, so it is changed back last.
  ExitEndDrawRepresentation(rep);
  return result;
}
