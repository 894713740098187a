/*
 * Walks the reps of a viewpoint as if to draw them and collects what the pick window meets.
 * BeginDraw narrows a copy of the viewpoint to the window and computes the ray and the planes in
 * the root frame. Each matrix push or pop marks them as out of date, and MoveLine, MoveRay and
 * MoveTrap bring them into the current frame when an element asks. SetPickPath notes a hit in the
 * current path; AddPickPath ranks it and gives it to the list. What is begun has to be ended in
 * reverse order, since matrices, view modes and permissions are counted or stacked.
 */
#include "picking/QORPickingRender.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Math/QORTolerance.h"
#include "System/QORGetEnv.h"
#include "System/QORNewOrThrow.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QORPredicates.h"
#include "graph/QORRep.h"
#include "graph/QORVizElementType.h"
#include "mesh/QORVizFaceTree.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickedCaps.h"
#include "reps/QOR3DBagRep.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORHiddenBounds.h"

QORImplementClass(QORPickingRender, QORRepRender);

namespace {

constexpr int NothingPickable = 4;  // a pick mode of reps

// Flags of InheritAttributes.
constexpr int ForbidPicking = 0x100, AllowPicking = 0x200;
// Bits of the background view mode: the 3D background can't be picked, or nothing else can.
constexpr int OnlyForeground = 4, OnlyBackground = 32;
// The 3D background is faint, or with OnlyBackground all others.
constexpr int FaintParts = 16;
constexpr int TopPriority = 0x10000;  // an inheritance mode

// A full list keeps the best hits, rather than the first ones.
bool KeepsBestHits() {
  // Read once in the process; a later change of the environment has no effect.
  static const bool keeps = QORGetEnv("PICKPATH_PSEUDO_SORT") != nullptr;
  return keeps;
}

// Keeps the x and y parts of the first two axes and of the origin, and drops the rest.
QOR3x3Matrix ToPlane(const QOR4x4Matrix& matrix) {
  QORMathVectorf u, v, w;
  QORMathPointf origin;
  matrix.GetComponents(u, v, w, origin);
  return QOR3x3Matrix(QORMathVector2Df(u.x, u.y), QORMathVector2Df(v.x, v.y),
                      QORMathPoint2Df(origin.x, origin.y));
}

// Whether the second hit is at least as good as the first one.
bool QORPickPathIsBetter(const QORPickPath& known, const QORPickPath& hit) {
  // The first difference decides: on top, then depth, priority and dimension. At equal depth and
  // priority a line (1) beats a face (2), not the other way round. Full equality counts as better,
  // so a later hit replaces an equal one.
  if (hit.IsOnTop() != known.IsOnTop()) return hit.IsOnTop();
  if (hit.GetDeep() != known.GetDeep()) return hit.GetDeep() < known.GetDeep();
  if (hit.GetPriority() != known.GetPriority()) return hit.GetPriority() < known.GetPriority();
  return hit.GetDimension() <= known.GetDimension();
}

// A host may move all that lies on top at once.
QOR4x4Matrix* GetMatrixOnTop(const QORViewpoint& viewpoint) {
  return viewpoint.Is3D() ? static_cast<const QOR3DViewpoint&>(viewpoint).GetBagOnTop()->GetMatrix()
                          : nullptr;
}

// Needs at least one path. Depths of 3, 9 and 5 become 3, 5 and 9 when nothing else differs. Of
// equally bad hits the first one found goes to the end.
void QORPickPathMoveWorstToEnd(list<QORPickPath>& paths) {
  int worst = 0;
  for (int i = 1; i < paths.Size(); ++i) {
    if (!QORPickPathIsBetter(*paths[worst], *paths[i])) worst = i;
  }
  paths.Swap(worst, paths.Size() - 1);
}

}  // namespace

QORPickingRender::QORPickingRender(const QORSupport& support, float x, float y, float dx, float dy,
                                   QORPickPathList& hits)
    : QORCutReceiver(support), _pickPathList(hits), _current_path(new QORPickPath) {
  _pickWindow = {x, dx, y, dy};
  _isPicking = 1;
  SetViewMode(QORViewFaces | QORViewEdges, 1);
  SetViewMode(QORViewOutlines | QORViewMaterials | QORViewHiddenLines, 0);
  Disable(MainHighlight, true);
  SetApplyWorldScale(true);
  // BeginDraw makes the copies itself, because it has to change them before the base sees them.
  SetCloneViewpointAtBeginDraw(false);
  static const bool mayWiden = QORGetEnv("EasySegmentManipulatorForAccuratePicking") != nullptr;
  _widensForHandles = mayWiden && QORGetAccuratePickingMode();
  constexpr int ManyHits = 100000;
  // Where the first hits are kept, the limit of the caller gives way to this one; where the best
  // are kept, the caller's limit stands, as it says how many are wanted.
  if (!KeepsBestHits()) hits.SetMaxPickLimit(ManyHits);
}

// The copy begins where the source has got to.
QORPickingRender::QORPickingRender(const QORPickingRender& source)
    : QORCutReceiver(source),
      QORPickingRenderState(source),
      _pickPathList(source._pickPathList),
      _current_path(new QORPickPath(source.GetCurrentPath())),
      _window(source.GetTrap().window),
      _supportClipping(source._trap.clipping),
      _2DBoxViewport{source._2DBoxViewport[0], source._2DBoxViewport[1]},
      _ray{source._trap._pickOrigin, source._trap._pickFarPoint},
      _supportPlanesViewport(source._supportPlanesViewport),
      _outerFrame(_current_path->GetMatrix()),
      _outerSheetMatrix(ToSpace(_current_path->Get2DMatrix())),
      _outerFlattening(source._trap.flattening) {
  // Window, ray and clipping were taken over in the current frame of the source, which is the root
  // of the copy. The outer matrices keep the way from there to the model, so that hits still get
  // full matrices.
  _isPicking = 1;
  if (source.GetTopMatrix()) _supportPlanesViewport.MoveInto(*source.GetTopMatrix());
  for (int i = 0; i < 4; ++i) {
    const QORMathPoint& origin = source._trap.cornerOrigins[i];
    // The trap holds a direction where a ray has its far end, so the end is put together again.
    _cornerRays[i] = {origin, origin + source._trap.cornerRays[i]};
  }
}

QORPickingRender::~QORPickingRender() {
  CheckClippingIsOver();
  _current_path->Release();
}

// Options.

void QORPickingRender::GetPickCoordinates(float* x, float* y, float* dx, float* dy) const {
  *x = _pickWindow.x;
  *y = _pickWindow.y;
  *dx = _pickWindow.dx;
  *dy = _pickWindow.dy;
}

QORMathPoint QORPickingRender::GetPickingOrigin() {
  const QOR3DViewpoint* const viewpoint = Get3DViewpoint();
  return viewpoint ? viewpoint->GetEyePosition() : QORMathPoint();
}

float QORPickingRender::GetPickingRadius() {
  return 0;
}

QORMathDirectionf QORPickingRender::GetPickingDirection() {
  const QOR3DViewpoint* const viewpoint = Get3DViewpoint();
  return viewpoint ? viewpoint->GetSightDirection() : QORMathDirectionf();
}

void QORPickingRender::Get2DPickingSquare(float* xmin, float* xmax, float* ymin, float* ymax) {
  // Without a 2D viewport the four values stay as the caller set them.
  if (const QOR2DViewport* const viewport = Get2DViewport()) viewport->GetParameter(xmin, xmax, ymin, ymax);
}

void QORPickingRender::SetCurrentPath(const list<int>& subElements) {
  _current_path->Load(subElements);
}

void QORPickingRender::SetCurrentPath(int subElement) {
  _current_path->Load(subElement);
}

void QORPickingRender::SetCurrentPath(const QORRep* rep) {
  _current_path->Load(rep);
}

void QORPickingRender::SetCurrentPathMatrix(const QOR4x4Matrix& matrix) {
  QOR4x4Matrix inverse;
  if (const QOR4x4Matrix* const top = GetTopMatrix()) top->GetInvertedMatrix(inverse);
  // MoveRay multiplies the matrix on top with the outer one, so the outer one has to be what is
  // missing. With a shift by 10 on top and a wanted shift by 15, it becomes a shift by 5.
  _outerFrame.SetMatrix(inverse * matrix);
  LeaveFrame();
}

void QORPickingRender::SetFurtive(int furtive) {
  _current_path->SetFurtive(furtive);
}

// Traversal.

QORMathVector2Df QORPickingRender::GetPictureSize() const {
  // A window set for dynamic primitives goes before the size of the picture; a height of 0 means
  // that there is none.
  return _dynamicPrimitiveWindow.y > 0 ? _dynamicPrimitiveWindow : QORMathVector2Df(_width, _height);
}

QORPickingRender::Ray QORPickingRender::ComputeRay(QORViewpoint& viewpoint, float x, float y) const {
  Ray ray;
  const QORMathVector2Df size = GetPictureSize();
  viewpoint.ComputeModelFromPixel(x, y, ray.begin, ray.end, size.x, size.y, _mmInSupportUnit, _pixelRatioWH);
  return ray;
}

bool QORPickingRender::HasSensibleWindow() const {
  // The middle has to be finite, but half the size may be infinite. One infinity or NaN among two
  // numbers spoils their sum, so one test does for both.
  return std::isfinite(_pickWindow.x + _pickWindow.y) && !std::isnan(_pickWindow.dx + _pickWindow.dy);
}

void QORPickingRender::UpdatePickingEnabled() {
  const bool isInReach = !_isBesideView || (LooksBeyondWindow() && HasSensibleWindow());
  // The count can fall below zero, when reps that allow picking are nested, hence no test for
  // equality. Whatever changes one of the conditions has to call this method.
  _pickingEnabled = _noPickDepth <= 0 && isInReach;
}

// Whether the window misses the viewpoint's part of the picture, whose nearest pixel would stand in for it.
bool QORPickingRender::IsBeside(QORViewpoint& viewpoint) const {
  if (!HasSensibleWindow()) return true;
  int left, bottom, width, height;
  viewpoint.GetGLViewport(left, bottom, width, height);
  // A window that just touches the border doesn't miss. For a part from 0 to 800, a middle of 805
  // misses with half a width of 3, as 802 > 800, but not with 5.
  const auto misses = [](float middle, float half, int begin, int size) {
    return middle + half < static_cast<float>(begin) || middle - half > static_cast<float>(begin + size);
  };
  // A part without a pixel of its own can't be missed. The window counts y from the top and the
  // viewport from the bottom: with a height of 600, y = 100 lies at 500.
  return width >= 1 && height >= 1 &&
         (misses(_pickWindow.x, _pickWindow.dx, left, width) ||
          misses(_height - _pickWindow.y, _pickWindow.dy, bottom, height));
}

// The order matters: the copy is narrowed before the rays are computed from it, and the state of
// the last viewpoint is cleared before the base begins. EndDraw has to follow, or the window and
// the counts stay changed.
void QORPickingRender::BeginDraw(QORViewpoint& shared) {
  QORVizFaceTree::BeginPick();
  // Others may look through the viewpoint meanwhile. The base takes the copies over.
  QORViewpoint* copy = nullptr;
  QORViewport* copyOfViewport = nullptr;
  QORViewpoint& viewpoint = *QOROrThrow(shared.Clone(&copy));
  if (QORViewport* const viewport = shared.GetViewport())
    viewpoint.SetViewport(QOROrThrow(viewport->Clone(&copyOfViewport)));
  _isBesideView = IsBeside(viewpoint);
  UpdatePickingEnabled();
  SetAllElementInZMode(0);
  // EndDraw puts it back, so that a change made while this viewpoint is drawn doesn't reach the
  // next one.
  _savedPickWindow = _pickWindow;
  // The names bind by position, so they depend on the order of the members of the window.
  const auto [x, dx, y, dy] = _pickWindow;
  float bounds[4];
  if (!viewpoint.Is3D() && static_cast<QOR2DViewpoint&>(viewpoint).GetTranslationBounds(bounds[0], bounds[1],
                                                                                        bounds[2], bounds[3]))
    viewpoint.CreateViewportFrom(_width / 2, _height / 2, _width / 2, _height / 2, _width, _height,
                                 _mmInSupportUnit, _pixelRatioWH);
  // A ray without extent would lose by rounding what it only just enters.
  const float least = viewpoint.Is3D() ? 1e-3f : 0;
  // The replaced sizes go into the viewport alone; _pickWindow keeps its zeros.
  viewpoint.CreateViewportFrom(x, y, dx == 0 ? least : dx, dy == 0 ? least : dy, _width, _height,
                               _mmInSupportUnit, _pixelRatioWH);
  if (viewpoint.Is3D())
    QORTellPlanes(static_cast<QOR3DViewpoint&>(viewpoint), static_cast<QOR3DViewpoint&>(shared));
  _ray = ComputeRay(viewpoint, x, y);
  if (_useWindowSizeForFaces == 1 && !viewpoint.IsMainDialogViewpoint()) {
    // The corners go round the window. Index i means the same corner in the trap's origins and
    // directions.
    const float corners[4][2] = {{x + dx, y + dy}, {x + dx, y - dy}, {x - dx, y - dy}, {x - dx, y + dy}};
    for (int i = 0; i < 4; ++i) _cornerRays[i] = ComputeRay(viewpoint, corners[i][0], corners[i][1]);
  }

  _hasFaintParts = QOR3DViewpoint::AsMain(&viewpoint) && _background3DViewMode & FaintParts;
  // What isn't in the background takes this one off again in EnterBackground. If the others are
  // the faint ones, the count starts at 0 and they add one instead.
  if (_hasFaintParts && !(_background3DViewMode & OnlyBackground)) NestInFaint(1);
  // A viewpoint without a viewport, or a support without a box, would otherwise be tested against
  // the planes of the one before.
  _window = _supportPlanesViewport = QOR3DViewport();
  _supportClipping.Clear();
  _isSupportCapped = false;
  if (QOR3DViewpoint::AsMain(&viewpoint)) {
    // OnlyForeground by itself forbids at the start, and the reps of the foreground allow again.
    // Together with OnlyBackground it works the other way: the start is open and those reps
    // forbid.
    if ((_background3DViewMode & (OnlyForeground | OnlyBackground)) == OnlyForeground)
      InheritAttributes(nullptr, ForbidPicking);
    if (_support->GetBoxNbPlane() == 6) {
      QORMathPointf* points;
      QORMathDirectionf* normals;
      _support->GetBoxPointAndNormal(&points, &normals);
      _supportPlanesViewport = QOR3DViewport(6, points, normals);
    }
  }
  if (viewpoint.Is3D() && QORGetAllZBufferElementMode()) SetAllElementInZMode(1);

  LeaveFrame();
  if (_caps) _caps->Forget();
  QORRepRender::BeginDraw(viewpoint);
  // Whoever reads the hits knows the viewpoint that was passed in, not the copy that is drawn.
  _current_path->SetViewpoint(&shared);
  // Each kind of viewpoint moves only one of them.
  _current_path->SetMatrix(_outerFrame.GetMatrix());
  _current_path->SetMatrix(ToPlane(_outerSheetMatrix));
  if (const QORViewport* const viewport = GetUnmovedViewport()) {
    if (viewport->Is3D()) {
      _window = static_cast<const QOR3DViewport&>(*viewport);
      // More than six planes means that clipping planes were added to those of the window. They
      // are taken out and kept apart, because MoveTrap applies them to elements sorted by depth
      // and not to overlays.
      if (_window.GetNbPlanes() > 6) {
        _supportClipping =
            GetOwnClippingPlanes(static_cast<const QOR3DViewpoint&>(viewpoint).GetDrawnWorldScale());
        _window -= *_clippingViewport;
        _isSupportCapped = _clippingFlag & VisClipPlaneDesc::Capped;
        if (_isSupportCapped) FindCaps();
      }
    } else {
      static_cast<const QOR2DViewport*>(viewport)->GetParameter(&_2DBoxViewport[0].x, &_2DBoxViewport[1].x,
                                                                &_2DBoxViewport[0].y, &_2DBoxViewport[1].y);
    }
  }
}

// Frames that came from operator*= have no pop of their own, so they are removed before the base
// ends the drawing.
void QORPickingRender::EndDraw(QORViewpoint& viewpoint) {
  while (!_multipliedDepths.empty() && _multipliedDepths.back() == GetMatrixDepth()) PopFrame();
  QORRepRender::EndDraw(viewpoint);
  _skipDepth = 0;
  _pickWindow = _savedPickWindow;
  LeaveFrame();
  // The same conditions as in BeginDraw. If the background mode changed in between, the counts
  // would no longer come out even.
  if (QOR3DViewpoint::AsMain(&viewpoint) &&
      (_background3DViewMode & (OnlyForeground | OnlyBackground)) == OnlyForeground)
    InheritAttributes(nullptr, AllowPicking);
  if (_hasFaintParts && !(_background3DViewMode & OnlyBackground)) NestInFaint(-1);
}

void QORPickingRender::DrawOnTopReps(QORViewpoint& viewpoint) {
  BeginDrawOnTop(viewpoint);
  DrawRepList(viewpoint.GetOnTopRepList());
  EndDrawOnTop();
}

void QORPickingRender::BeginDrawOnTop(QORViewpoint& viewpoint) {
  _viewpointForTop.reset(viewpoint.CloneCameraForTop());
  // Set before BeginDraw, so that the hits of this pass are marked from the start; they sort
  // before all others.
  _current_path->SetOnTop(true);
  BeginDraw(*_viewpointForTop);
  // BeginDraw has noted the camera made for the top, which EndDrawOnTop destroys. Hits have to
  // name the real viewpoint.
  _current_path->SetViewpoint(&viewpoint);
  if (QOR4x4Matrix* const matrix = GetMatrixOnTop(viewpoint)) PushMatrix(*matrix);
}

void QORPickingRender::EndDrawOnTop() {
  // The path still names the real viewpoint here, so this asks the same question as the push did.
  if (GetMatrixOnTop(*_current_path->GetViewpoint())) PopMatrix(this);
  EndDraw(*_viewpointForTop);
  _current_path->SetOnTop(false);
  // EndDraw still needs the camera, so it goes last.
  _viewpointForTop.reset();
}

int QORPickingRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  WidenWindow(rep, 1);
  if (const int pickMode = rep.GetRepPickMode(QORViewRepBits)) {
    // Stacked even if the modes are fixed and stay as they are, because EndDrawRepresentation pops
    // whenever the rep has a pick mode.
    _outerViewModes.push_back(ViewMode(QORViewRepBits));
    if (!ViewMode(QORViewFixedBits)) {
      SetViewMode(QORViewRepBits, 0);
      // With NothingPickable the bits stay cleared, and so nothing of the rep is tested.
      if (pickMode != NothingPickable) SetViewMode(pickMode, 1);
    }
  }
  EnterBackground(rep, true);
  if (rep.GetInheritanceMode() & TopPriority) ++_topPriorityDepth;
  // While something is skipped, the levels below it are counted, and EndDrawRepresentation counts
  // them back.
  if (_skipDepth != 0) ++_skipDepth;
  return QORRepRender::DrawRepresentation(rep, mode, data);
}

int QORPickingRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  if (_skipDepth != 0) --_skipDepth;
  if (_caps) _caps->Close();
  const int result = QORRepRender::EndDrawRepresentation(rep, data);
  EnterBackground(rep, false);
  // Asks the rep again, so its pick mode must not change while it is drawn. The bits are cleared
  // first, since setting the outer ones would leave those of the rep in place.
  if (rep.GetRepPickMode(QORViewRepBits) && !_outerViewModes.empty()) {
    SetViewMode(QORViewRepBits, 0);
    SetViewMode(_outerViewModes.back(), 1);
    _outerViewModes.pop_back();
  }
  if (rep.GetInheritanceMode() & TopPriority) --_topPriorityDepth;
  WidenWindow(rep, -1);
  return result;
}

// The handles of segments are thin.
void QORPickingRender::WidenWindow(const QORRep& rep, float sign) {
  // DrawRepresentation calls this with 1 and EndDrawRepresentation with -1, which takes the same
  // distance back.
  if (!_widensForHandles || !rep.IsAKindOf("PlkSegmentManipulatorRep")) return;
  const QOR3DViewpoint* const viewpoint = Get3DViewpoint();
  QOR3DViewport* const viewport = Get3DViewport();
  if (!viewpoint || !viewport) return;
  // A focus distance of 1000 and a window size of 3 give 1000 * 0.0015 / 3 = 0.5. A size below 1
  // counts as 1, which avoids a division by zero.
  const float distance = sign * static_cast<float>(viewpoint->GetFocusDistance() * 0.0015 /
                                                   std::max(1, QORGetAccuratePickingWindowSize()));
  viewport->WidenSides(distance);
  // The viewport above is the one for the current frame. The sum is kept for MoveTrap, which
  // builds its window anew from the root and widens it again.
  _widening += distance;
  _trapIsHere = false;
}

// Some views let only the 3D background be picked, or only what doesn't belong to it.
void QORPickingRender::EnterBackground(const QORRep& rep, bool enter) {
  // Nested reps count again: from 1 at the start, a rep of the foreground goes to 0 and one inside
  // it to -1, and the ends go back to 0 and 1. Picking is open, and nothing faint, at 0 and below.
  if (!(_background3DViewMode & (OnlyForeground | FaintParts)) || rep.IsIn3DBackground()) return;
  const bool forbids = (_background3DViewMode & OnlyBackground) != 0;
  if (_hasFaintParts) NestInFaint(forbids == enter ? 1 : -1);
  if (!(_background3DViewMode & OnlyForeground)) return;
  const QORGraphicAttributeSet defaults;
  InheritAttributes(&defaults, forbids == enter ? ForbidPicking : AllowPicking);
}

// Lines that frames don't show there can't be hit.
void QORPickingRender::NestInFaint(int step) {
  const bool wasFaint = _faintDepth > 0;
  _faintDepth += step;
  // Only the step between 0 and 1 changes the view mode; deeper nesting is just counted.
  if (wasFaint == (_faintDepth > 0)) return;
  constexpr int Lines = QORViewWithoutWires | QORViewWithoutAxes | QORViewWithoutPoints;
  // If only the axes were switched off before, all three kinds are off while faint, and afterwards
  // only the axes again.
  if (!wasFaint) _linesBeforeFaint = ViewMode(Lines);
  SetViewMode(Lines, 0);
  SetViewMode(wasFaint ? _linesBeforeFaint : Lines, 1);
}

void QORPickingRender::InheritAttributes(const QORGraphicAttributeSet* attributes, int flags) {
  // Each ban needs its own permission: after two bans and one permission the count is 1, and
  // nothing can be picked yet.
  if (flags & ForbidPicking) ++_noPickDepth;
  if (flags & AllowPicking) --_noPickDepth;
  UpdatePickingEnabled();
  QORRepRender::InheritAttributes(attributes, flags);
}

void QORPickingRender::InheritElementType(int type, int state) {
  _elementState = state;
  const bool isAmongEdges = type == QORVizEdges && state == 1;
  // Overlays among edges are treated as sorted by depth, so a change here has to judge the current
  // attribute anew. Without a change that work is saved.
  if (std::exchange(_isAmongEdges, isAmongEdges) != isAmongEdges) SetCurrentAttribute(_currentAttribute, 1);
}

void QORPickingRender::SetCurrentAttribute(const QORGraphicAttributeSet& attributes) {
  const QORViewpoint* const viewpoint = GetUnmovedViewpoint();
  // Without a viewpoint the attribute isn't taken over at all.
  if (!viewpoint) return;
  const auto kind = !viewpoint->Is3D()                                        ? QORViz2DElements
                    : attributes.GetType() != QORTypeOverlay || _isAmongEdges ? QORVizVolumes
                                                                              : QORVizDefaultElements;
  if (kind != _depthTestKind) {
    _depthTestKind = kind;
    // The kind decides which clipping applies. Where there is none, the trap fits either kind and
    // can stay.
    if (!_supportClipping.IsEmpty() || !_filterClipping.IsEmpty()) _trapIsHere = false;
  }
  // Kept as it is for ComputePriority, which adds the reference of the current matrix to it.
  _referenceStep = static_cast<int>(attributes.GetPriority());
  QORRepRender::SetCurrentAttribute(attributes);
}

void QORPickingRender::SetCurrentAttribute(const QORGraphicAttributeSet& attributes, int mode) {
  SetCurrentAttribute(attributes);
  if (mode == 1) _current_path->SetZBuffer(_currentAttribute.GetType() != QORTypeOverlay || _isAmongEdges);
}

// Matrices.

// Priorities count anew below a matrix.
template <class Matrix>
QORRender* QORPickingRender::PushFrame(Matrix& matrix) {
  // The version of the base, on purpose: the own one would also add a level to the path, and a
  // matrix is no element of it.
  QORRepRender::PushReference();
  _references[_referenceDepth] = 0;
  LeaveFrame();
  // While this is set, the operator below passes the multiplication on to the base. Otherwise it
  // would push another frame, and that one the next.
  _isPushing = true;
  QORRepRender::PushMatrix(matrix);
  _isPushing = false;
  return this;
}

void QORPickingRender::PopFrame() {
  // Compared before the base pops, since that changes the depth. The note has to go with its
  // frame, or the loops in PopMatrix and EndDraw would pop a frame too many.
  if (!_multipliedDepths.empty() && _multipliedDepths.back() == GetMatrixDepth())
    _multipliedDepths.pop_back();
  QORRepRender::PopMatrix(this);
  QORRepRender::PopReference();
  LeaveFrame();
}

QORRender* QORPickingRender::PushMatrix(QOR3x3Matrix& matrix) {
  return PushFrame(matrix);
}

QORRender* QORPickingRender::PushMatrix(QOR4x4Matrix& matrix) {
  return PushFrame(matrix);
}

// First the multiplied frames on top, then the pushed one. After a push to depth 1 and two
// multiplications to 2 and 3, one call removes 3, 2 and 1.
void QORPickingRender::PopMatrix(QORRender*) {
  while (!_multipliedDepths.empty() && _multipliedDepths.back() == GetMatrixDepth()) PopFrame();
  PopFrame();
}

// The base moves its views with these while it pushes. For other callers they are a push that needs no pop.
QORRender& QORPickingRender::operator*=(const QOR3x3Matrix& matrix) {
  if (_isPushing) return QORRepRender::operator*=(matrix);
  QOR3x3Matrix pushed = matrix;
  PushFrame(pushed);
  // Tells PopMatrix and EndDraw that nobody else will pop this frame.
  _multipliedDepths.push_back(GetMatrixDepth());
  return *this;
}

QORRender& QORPickingRender::operator*=(const QOR4x4Matrix& matrix) {
  if (_isPushing) return QORRepRender::operator*=(matrix);
  QOR4x4Matrix pushed = matrix;
  PushFrame(pushed);
  _multipliedDepths.push_back(GetMatrixDepth());
  return *this;
}

void QORPickingRender::PushReference() {
  QORRepRender::PushReference();
  _current_path->Push();
}

void QORPickingRender::PopReference() {
  QORRepRender::PopReference();
  _current_path->Pop();
  _current_path->Load(-1);
}

int QORPickingRender::GetCurrentMatrix(QOR4x4Matrix& matrix) {
  matrix = GetCurrentPath().GetMatrix();
  // Below a flattening the path has only the outer matrix, as hits are found in the root frame.
  // What the matrices on the stack do to the element is added here.
  if (_trap.flattening && !IsOnSheet()) matrix = *_trap.flattening * matrix;
  return 1;
}

// By the shape of the matrix, as its inverse has it.
bool QORPickingRender::IsFlattened() const {
  if (_outerFlattening) return true;
  const QOR4x4Matrix* const top = GetTopMatrix();
  if (!top) return false;
  const double* const m = top->GetElements();
  const double volume = top->GetDeterminant(), least = QORGetDefaultTolerance().GetDeterminant();
  // Compares the volume with the lengths of the axes, so size doesn't matter: a uniform scale of
  // 0.001 has 1e-9 on both sides and isn't flat, while a scale of 0 along one axis has no volume
  // and is. Written as a negation so that NaN counts as flattened too.
  return !(volume * volume > least * least * QORMathVector(m).SquareNorm() *
                                 QORMathVector(m + 4).SquareNorm() * QORMathVector(m + 8).SquareNorm());
}

void QORPickingRender::MoveLine() const {
  _lineIsHere = true;
  const QOR4x4Matrix* top = GetTopMatrix();
  _trap.flattening = _outerFlattening;
  const bool onlyMoves = top && QORPickFrame::OnlyMoves(*top);
  // A flattening has no usable inverse, so the ray stays in the root frame and the elements are
  // brought to it instead. Below an outer flattening that holds for all matrices, even mere
  // shifts.
  if (_outerFlattening || (top && !onlyMoves && IsFlattened())) {
    if (top) _trap.flattening = _outerFlattening ? *top * *_outerFlattening : *top;
    top = nullptr;
  }
  std::optional<QOR4x4Matrix> toElement;
  QORMathVector translation;
  // A mere shift is subtracted, which saves the inversion and its rounding.
  if (onlyMoves && top)
    top->GetTranslation(translation);
  else if (top)
    top->GetInvertedMatrix(toElement.emplace());
  const auto place = [&](const Ray& ray, QORMathPoint& origin, QORMathVector& direction) {
    origin = toElement ? *toElement * ray.begin : ray.begin - translation;
    // The direction is the difference of the moved ends and isn't normalised. A ray from 0 to 100
    // becomes one from 0 to 50 below a scale of 2, and its middle is at 0.5 in both, so places
    // along it compare across frames.
    direction = (toElement ? *toElement * ray.end : ray.end - translation) - origin;
  };
  place(_ray, _trap._pickOrigin, _trap._pickRay);
  _trap._pickFarPoint = _trap._pickOrigin + _trap._pickRay;
  if (_useWindowSizeForFaces == 1)
    for (int i = 0; i < 4; ++i) place(_cornerRays[i], _trap.cornerOrigins[i], _trap.cornerRays[i]);
}

void QORPickingRender::MoveRay() const {
  _rayIsHere = true;
  if (!_lineIsHere) MoveLine();
  // The line has to be there first, since MoveLine decides about the flattening. If there is one,
  // the path gets no part of the stack, to match hits in the root frame.
  const QOR4x4Matrix* const top = _trap.flattening ? nullptr : GetTopMatrix();
  if (IsOnSheet())
    _current_path->SetMatrix(ToPlane(top ? *top * _outerSheetMatrix : _outerSheetMatrix));
  else if (top && _outerFrame.IsIdentity())
    _current_path->SetMatrix(*top);
  else
    _current_path->SetMatrix(top ? *top * _outerFrame.GetMatrix() : _outerFrame.GetMatrix());
}

void QORPickingRender::MoveTrap() const {
  _trapIsHere = true;
  // GetRay comes first, because the flattening read from it has to be that of the current frame.
  const QOR4x4Matrix* const top = GetRay().flattening ? nullptr : GetTopMatrix();
  if (IsOnSheet()) return;
  // Starts from the planes of the root each time, so rounding doesn't add up from frame to frame.
  _trap.window = _window;
  const bool sortedByDepth = _depthTestKind == QORVizVolumes;
  _trap.clipping.Clear();
  // Overlays aren't cut by the planes of the support.
  if (sortedByDepth) _trap.clipping.Add(_supportClipping);
  _trap.clipping.Add(_filterClipping, !sortedByDepth, _isUncut);
  if (top) {
    _trap.window.MoveInto(*top);
    _trap.clipping.MoveInto(*top);
  }
  // After the move, so the distance is a length in the frame of the element.
  if (_widening != 0) _trap.window.WidenSides(_widening);
}

// Hits.

int QORPickingRender::SetPickPath(const QORMathPoint& point, const QORMathDirectionf& normal,
                                  const QORMathDirectionf& tangent, float depth, float dimension, int id) {
  if (!_pickingEnabled) return 0;
  QORPickPath& path = GetCurrentPath();
  // The path keeps the nearest hit until AddPickPath takes it. An equal depth replaces the earlier
  // hit, and a depth of NaN is refused.
  if (!(path.GetDeep() >= depth)) return 0;
  path.SetIntersection(point);
  path.SetNormal(normal);
  path.SetTangent(tangent);
  path.SetDeep(depth);
  path.SetDimension(dimension);
  path.SetId(id);
  path.SetPrimitiveItem(_visPrimitiveItem, _visPrimitiveKind);
  // Points and lines have no back. A face is hit from behind when its normal goes along with the
  // ray: a ray of (0, 0, -1) and a normal of (0, 0, 1) give -1, which is the front.
  const bool fromBehind = dimension == 2 && QORMathVector(normal) * _trap._pickRay > 0;
  path.SetFrontSide(!fromBehind);
  return 1;
}

int QORPickingRender::SetPickPath(const QORMathPoint& point, const QORMathDirectionf& normal, float depth,
                                  float dimension, int id) {
  // For callers without a tangent, any direction across the normal will do.
  return SetPickPath(point, normal, GetOrthogonalDirection(normal), depth, dimension, id);
}

int QORPickingRender::SetPickPath(const QORMathPoint& point, float dimension) {
  if (!_pickingEnabled) return 0;
  QORPickPath& path = GetCurrentPath();
  // For drawings, which have no depth to compare: a later hit simply replaces the one before.
  path.SetIntersection(point);
  path.SetNormal(QORMathDirectionf(0, 0, 1));
  path.SetTangent(QORMathDirectionf(0, 0, 1));
  path.SetDeep(0);
  path.SetDimension(dimension);
  return 1;
}

int QORPickingRender::SetPickPath(const QORMathPointf& point, const QORMathDirectionf& normal,
                                  const QORMathDirectionf& tangent, float depth, float dimension, int id) {
  return SetPickPath(QORMathPoint(point), normal, tangent, depth, dimension, id);
}

int QORPickingRender::SetPickPath(const QORMathPointf& point, const QORMathDirectionf& normal, float depth,
                                  float dimension, int id) {
  return SetPickPath(QORMathPoint(point), normal, depth, dimension, id);
}

int QORPickingRender::SetPickPath(const QORMathPointf& point, float dimension) {
  return SetPickPath(QORMathPoint(point), dimension);
}

// The smaller, the better: sheets in front of the model, then what is drawn over everything, then the rest.
int QORPickingRender::ComputePriority(int kind) const {
  const int own = _referenceStep;
  if (_elementState == 2) {
    if (_depthTestKind != QORVizDefaultElements) return 111 - own;
    const int steps = _advancedPriority ? (own < 8    ? 94
                                           : own < 10 ? 78
                                                      : 62)
                      : own < 9         ? 95
                      : own < 11        ? 79
                                        : 63;
    // With own = 8 and no advanced priority this is 95 - 16 = 79, with 9 it is 79 - 18 = 61, and
    // with 11 it is 63 - 22 = 41. A higher own priority gives a smaller, better result.
    return steps - 2 * own;
  }
  const int reference = _references.empty() ? 0 : _references[_referenceDepth];
  // Own 12 and reference 5 make 17, which counts as 15. The limits keep the bands below apart.
  const int k = std::clamp(own + reference, 0, 15);
  QORViewpoint& viewpoint = *GetUnmovedViewpoint();
  // Drawings get 0 to 15 with a depth and -16 to -1 without, and the reps of top priority 16 to
  // 31.
  if (!viewpoint.Is3D()) return static_cast<QOR2DViewpoint&>(viewpoint).GetDepth() ? 15 - k : -1 - k;
  if (_topPriorityDepth != 0) return 31 - k;
  if (_current_path->GetZBuffer()) kind = 0;
  // Kind 1 gives 43 to 58, kind 2 gives 63 to 78, and the rest 96 to 111. What is sorted by depth
  // belongs to the last band, whatever kind the caller named.
  return (kind == 1 ? 58 : kind == 2 ? 78 : 111) - k;
}

void QORPickingRender::AddPickPath() {
  AddPickPath(0);
}

void QORPickingRender::AddPickPath(int kind) {
  QORPickPath& path = GetCurrentPath();
  const bool isFull = _pickPathList.GetPathCount() >= _pickPathList.GetMaxPickLimit();
  // When the first hits are kept, a full list drops what is sorted by depth. With the best kept,
  // Keep decides.
  if (isFull && path.GetZBuffer() && !KeepsBestHits()) return ForgetHit(path);
  if (!_pickingEnabled || !GetUnmovedViewpoint()) return;
  const QORMathPoint& point = path.GetIntersectionPoint();
  if (!std::isfinite(point.x + point.y + point.z)) return ForgetHit(path);  // below a senseless matrix
  const bool isOfSheet = path.Size() > 0 && !path[path.Size() - 1]->IsA3DRep();
  // Hits on sheets found in space are put into the plane of the sheet, except where whole elements
  // are judged.
  if (isOfSheet && !IsOnSheet() && !JudgesWholeElements()) LayOnSheet(path);
  path.SetOnSkin(_currentAttribute.GetType() == QORTypeSkin);
  if (_elementState == 2 && _depthTestKind != QORVizDefaultElements) path.SetZBuffer(1);
  const int priority = ComputePriority(kind);
  // What isn't sorted by depth isn't lost to a full list: at 100000 hits the limit becomes 100001.
  if (isFull && !path.GetZBuffer()) _pickPathList.SetMaxPickLimit(_pickPathList.GetPathCount() + 1);
  path.SetPriority(priority);
  // After the priority and the limit, which both look at this flag: an overlay keeps its better
  // rank although the path now says that it is sorted by depth.
  if (_allElementInZMode) path.SetZBuffer(1);

  // The walk goes on from here with a path of its own.
  _current_path = new QORPickPath(path);
  // The copy needs the elements and matrices, but not the hit, whose depth would make SetPickPath
  // refuse all that lies farther away.
  ForgetHit(*_current_path);
  Keep(&path);
}

// Takes over the reference.
void QORPickingRender::Keep(QORPickPath* path) {
  list<QORPickPath>& paths = _pickPathList.GetPickPathList();
  if (paths.Size() < _pickPathList.GetMaxPickLimit()) {
    _pickPathList += path;
    // From the moment the list is full, its worst hit has to be the last one; the comparison below
    // looks at that one alone. If the limit was raised, the list is full again here and is put in
    // order again.
    if (KeepsBestHits() && paths.Size() == _pickPathList.GetMaxPickLimit()) QORPickPathMoveWorstToEnd(paths);
    return;
  }
  QORPickPath* const worst = paths[paths.Size() - 1];
  // An equal hit replaces the worst one as well.
  if (KeepsBestHits() && worst && QORPickPathIsBetter(*worst, *path)) {
    // Not by assignment: a cap is a path of another class.
    paths.RemoveAt(paths.Size() - 1);
    paths.AppendItem(path);
    // The path that was pushed out takes the place of the new one, so the release at the end
    // serves both cases.
    path = worst;
    QORPickPathMoveWorstToEnd(paths);
  }
  // Either the new hit, if it wasn't good enough, or the one that it replaced.
  path->Release();
}
