/*
 * Replays filled display lists through virtual hooks that a graphics driver overrides; here the
 * hooks are empty or just keep a little state. Draw and DrawFurtive take the viewpoints in order:
 * BeginDraw prepares the view, Replay brackets each element type and hands its lists to DrawDLL,
 * and EndDraw closes the viewpoint. The layers of the support decide which ranges of types are
 * replayed at all. During a replay, PushMatrix answers copies of the render whose viewpoint and
 * viewport stay borrowed until MoveViews has to clone them. The filters, view mode and clipping
 * state set here are shared with the replay of the single records.
 */
#include "drawing/QORDrawRender.h"

#include <algorithm>
#include <iterator>

#include "System/QORCheck.h"
#include "System/QORFatalError.h"
#include "System/list.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORPooledDisplayList.h"
#include "filters/VisClipPlaneDesc.h"
#include "filters/l_QORVisClippingSectionsFilter.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/QORViewport.h"
#include "graph/QORShownOnPath.h"
#include "graph/QORVizElementType.h"
#include "materials/QORGraphicMaterial.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORViewpointFactory.h"

QORImplementClass(QORDrawRender, QORRender);

namespace {

// Groups of element types that a support shows.
enum Layer : unsigned { FaceLayer = 1, LineLayer = 2, HighlightLayer = 4, Layer2D = 8, FurtiveLayer2D = 16 };

// Bits of the flags that a clipping filter carries.
enum ClippingFlag : unsigned { ClipsHighlight = 1, ClipsPriorities = 2, ClipsLines = 4, ClipsFurtive = 8 };

// Being non-negative, this also makes ApplyPlmViewMode and RevertPlmViewMode take effect, since a
// negative mode turns both into no-ops.
constexpr int CustomStyleViewMode = 4;

}  // namespace

QORDrawRender::QORDrawRender(const QORSupport& support) : QORRender(support) {
  ReadSupport(support);
}

// Members outside the base and QORDrawRenderState aren't listed, so in the copy they start from
// their initializers: no forced material, no material lock, an alpha filter of 1.
QORDrawRender::QORDrawRender(const QORDrawRender& source) : QORRender(source), QORDrawRenderState(source) {
  _isDrawing = source._isDrawing;
  // The copy shares the material with its source, so it needs a reference of its own; the
  // destructor of each render gives one back.
  if (_fallbackMaterial) _fallbackMaterial->AddRef();
}

QORDrawRender::~QORDrawRender() {
  if (_fallbackMaterial) _fallbackMaterial->Release();
}

QORDrawRender& QORDrawRender::operator=(const QORDrawRender& source) {
  if (this == &source) return *this;
  // Each render keeps its own fallback material across an assignment. The pointer is saved before
  // the base is assigned and put back after it, so no reference count has to change.
  QORGraphicMaterial* const material = _fallbackMaterial;
  QORRender::operator=(source);
  _fallbackMaterial = material;
  static_cast<QORDrawRenderState&>(*this) = source;
  _ambientLight = source._ambientLight;
  return *this;
}

void QORDrawRender::Clean(const QORSupport& support) {
  // The pointer is read before the base is cleaned, so that the old reference can still be
  // released whatever the base does with the member.
  QORGraphicMaterial* const material = _fallbackMaterial;
  QORRender::Clean(support);
  if (material) material->Release();

  // The dynamic quality and the render mode are settings that outlive a clean. Everything else in
  // QORDrawRenderState returns to its initial value through the assignment below.
  const QORVisDynamicRenderingQualityData quality = _dynamicQuality;
  const QORRenderMode mode = _renderMode;
  static_cast<QORDrawRenderState&>(*this) = QORDrawRenderState();
  _dynamicQuality = quality;
  _renderMode = mode;
  _normalColumn = nullptr;
  _channels.RemoveAll();
  _textureCoordinateSets.RemoveAll();
  _defaultFxMaterial = _forcedMaterial = nullptr;
  _planesMark = _sectionsMark = -2;
  _sectionsState = 0;
  _materialLock = 0;
  _alphaFilterValue = 1;
  // This has to come after the reset, which would otherwise clear the custom style flag again, and
  // after the release above, because it overwrites the pointer to the fallback material.
  ReadSupport(support);
}

void QORDrawRender::ReadSupport(const QORSupport& support) {
  _isDrawing = 1;
  // The render owns the reference that comes with the new object. Nothing is released here, so a
  // caller that already has a fallback material must release it itself, as Clean does.
  _fallbackMaterial = new QORGraphicMaterial;
  float red, green, blue;
  support.GetGlobalAmbientLight(&red, &green, &blue);
  SetGlobalAmbientLight(red, green, blue);
  _hasCustomStyle = support.GetLetter().GetCustomRenderingStyle() != nullptr;
}

// Frames.

void QORDrawRender::Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  if (!_support) return;
  const unsigned layers = _support->GetDisplayLayerType();
  const int count = viewpoints.Size();
  for (int i = 0; i < count; ++i) {
    QORViewpoint* const viewpoint = viewpoints[i];
    if (!viewpoint) continue;
    if (viewpoint->Is3D()) {
      QOR3DViewpoint* const viewpoint3D = static_cast<QOR3DViewpoint*>(viewpoint);
      // Set before BeginDraw and cleared after EndDraw, so the hooks called in between can tell
      // whether they serve the main viewpoint.
      _mainViewpointPass = viewpoint3D->IsMain3DViewpoint() != 0;
      BeginDraw(*viewpoint, stereoMode, stereoValue);
      DrawStandard3DViewpoint(viewpoint3D);
    } else {
      BeginDraw(*viewpoint, stereoMode, stereoValue);
      if (layers & Layer2D) {
        Replay(*viewpoint, QORViz2DElements, QORViz2DElements, false);
        // Unlike the types that go through Replay, the transparent 2D types share a single
        // bracket, named by the first of them. A driver therefore sees one begin and one end for
        // the whole range up to QORVizLastElements.
        BeginDrawDL(QORVizFirstTransparent2D);
        for (int type = QORVizFirstTransparent2D; type <= QORVizLastElements; ++type)
          DrawDLL(viewpoint->GetFilledDisplayList(), static_cast<QORVizElementType>(type));
        EndDrawDL(QORVizFirstTransparent2D);
      }
    }
    EndDraw(*viewpoint);
    _mainViewpointPass = false;
  }
}

void QORDrawRender::DrawStandard3DViewpoint(QOR3DViewpoint* viewpoint) {
  if (!_support || !viewpoint) return;
  const unsigned layers = _support->GetDisplayLayerType();
  // Only the main viewpoint may be cut short by the support; other 3D viewpoints are always
  // replayed in full.
  const bool interruptible = viewpoint->IsMain3DViewpoint() != 0;
  QORGraphicMaterial* const material = GetCurrentMaterial();
  // The forced material is set first and locked afterwards, so that materials recorded in the
  // lists can't replace it. At the end the lock goes before the former material is put back.
  if (_forcedMaterial) {
    SetCurrentMaterial(_forcedMaterial);
    LockMaterialChg(1);
  }
  // The ranges include both ends and follow the order of QORVizElementType, so faces come first,
  // then lines and priorities, and highlights last. Moving a type within the enumeration can
  // change the layer it belongs to.
  if (layers & FaceLayer) Replay(*viewpoint, QORVizLightSources, QORVizSmoothEdges, interruptible);
  if (layers & LineLayer) Replay(*viewpoint, QORViz2DModeElements, QORVizLastPriority, interruptible);
  if (layers & HighlightLayer)
    Replay(*viewpoint, QORVizHighlightedEdges, QORVizHighlightedElements, interruptible);
  if (_forcedMaterial) {
    UnlockMaterialChg();
    SetCurrentMaterial(material);
  }
}

void QORDrawRender::DrawFurtive(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  if (!_support) return;
  const unsigned layers = _support->GetDisplayLayerType();
  _driverWord = 0;
  const int count = viewpoints.Size();
  for (int i = 0; i < count; ++i) {
    QORViewpoint* const viewpoint = viewpoints[i];
    if (!viewpoint) continue;
    const bool is3D = viewpoint->Is3D();
    BeginDraw(*viewpoint, stereoMode, stereoValue);
    // Furtive edges exist for 3D viewpoints only. With a stereo mode of 3 or more their lists are
    // skipped, but the driver still gets the bracket.
    if (is3D && layers & HighlightLayer) {
      BeginDrawDL(QORVizFurtiveEdges);
      if (stereoMode < 3) DrawDLL(viewpoint->GetFilledDisplayList(), QORVizFurtiveEdges);
      EndDrawDL(QORVizFurtiveEdges);
    }
    // The furtive elements of a 3D viewpoint hang on the highlight layer, while those of a 2D
    // viewpoint have a layer bit of their own.
    if (layers & (is3D ? HighlightLayer : FurtiveLayer2D))
      Replay(*viewpoint, QORVizFurtiveElements, QORVizFurtiveElements, false);
    EndDraw(*viewpoint);
  }
}

// Each type has its own bracket, also when a draw that was interrupted leaves it empty.
void QORDrawRender::Replay(QORViewpoint& viewpoint, int first, int last, bool interruptible) {
  for (int i = first; i <= last; ++i) {
    const QORVizElementType type = static_cast<QORVizElementType>(i);
    BeginDrawDL(type);
    // The support is asked anew for each type, so an interruption takes hold at the next type and
    // not in the middle of a list.
    if (!interruptible || !_support->IsReplayInterrupted(type))
      DrawDLL(viewpoint.GetFilledDisplayList(), type);
    EndDrawDL(type);
  }
}

void QORDrawRender::BeginDraw(QORViewpoint& viewpoint, int stereoMode, float stereoValue) {
  constexpr int Left = 1, Right = 2;
  _stereoActive = 0;
  const int eye = _eyeType;
  QOR3DViewpoint* const main = QOR3DViewpoint::AsMain(&viewpoint);
  // Stereo needs a mode, an eye that is left or right, and a main 3D viewpoint. If one of them is
  // missing, the viewpoint is drawn as it is and _stereoActive stays 0.
  if (stereoMode == 0 || (eye != Left && eye != Right) || !main) {
    BeginDraw(viewpoint);
    return;
  }
  _drawingLeft = eye == Left;
  _stereoActive = 1;
  QOR3DViewpoint* const eyeViewpoint = new QOR3DViewpoint;
  // The viewpoint for the eye serves only to set up the view, and the reference held here is
  // dropped straight after. The callers go on with the original viewpoint, so the display lists
  // they replay are those of the original for both eyes.
  QORViewpointFactory::CreateStereoViewpoint(*eyeViewpoint, *main, _eyeType, stereoMode, stereoValue);
  BeginDraw(*eyeViewpoint);
  eyeViewpoint->Release();
}

void QORDrawRender::BeginDraw(QORViewpoint& viewpoint) {
  viewpoint.GetFilledDisplayList();  // makes it when there is none
  _driverWord = 0;
  QORRender::BeginDraw(viewpoint);
  // A custom style overrides the mode of the main 3D viewpoint only. The value is read anew for
  // each viewpoint, which also undoes the -1 that RevertPlmViewMode leaves behind.
  _plmViewMode = _hasCustomStyle && QOR3DViewpoint::AsMain(&viewpoint) ? CustomStyleViewMode
                                                                       : viewpoint.GetPLMViewMode();
}

void QORDrawRender::DrawDLL(const list<QORPooledDisplayList>& displayLists, QORVizElementType type) {
  // What the lists point to may be gone unless destructions are held back.
  if (QORVisBaseEnv::GetCheckLifecycle() == 1)
    QORAssertFatal(QORVisualizationScheduler::GetInstance()->GetCacheOfDestroyedElements());
  // The first null entry ends the walk, as in HasDLGeometry; lists behind it would not be reached.
  for (int i = 0; QORPooledDisplayList* const displayList = displayLists[i]; ++i) DrawDL(*displayList, type);
}

// Matrices.

QORRender* QORDrawRender::PushMatrix(QOR3x3Matrix& matrix) {
  // The matrix is applied to the copy alone, so this render keeps its own and popping needs no
  // inverse.
  QORDrawRender* const render = new QORDrawRender(*this);
  *static_cast<QORRender*>(render) *= matrix;
  return render;
}

// The copy borrows the views: few primitives ask for them, and moving them costs more than all the rest.
QORRender* QORDrawRender::PushMatrix(QOR4x4Matrix& matrix) {
  QORViewpoint* const viewpoint = GetUnmovedViewpoint();
  QORViewport* const viewport = GetUnmovedViewport();
  const QOR4x4Matrix* const toViews = GetMatrixToViews();
  // The views are taken away while the copy is made, so that the copy constructor finds none to
  // duplicate, and are given back right after it.
  PlaceViews(nullptr, nullptr, nullptr);
  QORDrawRender* const render = new QORDrawRender(*this);
  PlaceViews(viewpoint, viewport, toViews);

  // When this render borrows its views itself, its matrix to them goes into the product. Under a
  // first matrix A and then B, the first copy stores A and the second stores the product of B and
  // A, so each copy leads straight to the same unmoved views.
  if (toViews)
    render->_toBorrowedViews.multiply(matrix, *toViews);
  else
    render->_toBorrowedViews = matrix;
  render->ChangeViewpoint(viewpoint);
  render->ChangeViewport(viewport);
  // The copy must point to its own matrix member. The one of this render describes the way to the
  // views without the new matrix.
  render->PlaceViews(viewpoint, viewport, &render->_toBorrowedViews);
  return render;
}

void QORDrawRender::MoveViews() const {
  QORViewpoint* const viewpoint = GetUnmovedViewpoint();
  QORViewport* const viewport = GetUnmovedViewport();
  // Cloning comes first because the multiplication below changes the views, and the borrowed ones
  // still serve the renders beneath. The null matrix marks the clones as no longer borrowed.
  PlaceViews(viewpoint ? viewpoint->Clone() : nullptr, viewport ? viewport->Clone() : nullptr, nullptr);
  // The views are moved on first use behind a const interface, hence the cast.
  const_cast<QORDrawRender&>(*this) *= _toBorrowedViews;
}

// The rectangle of a viewpoint.

void QORDrawRender::GetGLViewport(QORViewpoint& viewpoint, int& x, int& y, int& width, int& height) {
  viewpoint.GetGLViewport(x, y, width, height);
  // A viewpoint without an area of its own fills the whole render.
  if (width == 0 || height == 0) {
    x = y = 0;
    width = static_cast<int>(_width);
    height = static_cast<int>(_height);
  }
  if (_isSubSupport != 1) return;
  int offsetX, offsetY;
  // The position found so far is overwritten. In a sub-support the answer is the offset within it,
  // together with the size of the clipped part.
  GetGLViewportInSubSupportContext(&viewpoint, x, y, width, height, offsetX, offsetY);
  x = offsetX;
  y = offsetY;
}

void QORDrawRender::GetGLViewportInSubSupportContext(QORViewpoint* viewpoint, int& x, int& y, int& width,
                                                     int& height, int& offsetX, int& offsetY) {
  // Intersects two rectangles. A sub-support at (100, 50) of 400 by 300 and a viewpoint at (200,
  // 0) of 500 by 200 give the position (200, 50), a width of 500 - 200 = 300, a height of 200 - 50
  // = 150 and the offset (100, 0).
  const float left = _subSupportPosition[0], bottom = _subSupportPosition[1];
  const float right = left + _subSupportSize[0], top = bottom + _subSupportSize[1];
  x = static_cast<int>(left);
  y = static_cast<int>(bottom);
  width = static_cast<int>(_subSupportSize[0]);
  height = static_cast<int>(_subSupportSize[1]);
  int viewX = 0, viewY = 0, viewWidth = 0, viewHeight = 0;
  if (viewpoint) viewpoint->GetGLViewport(viewX, viewY, viewWidth, viewHeight);
  // Without a viewpoint, or with an empty one, the whole sub-support counts and the offset is zero
  // apart from rounding.
  if (viewWidth >= 1 && viewHeight >= 1) {
    x = std::max(x, viewX);
    y = std::max(y, viewY);
    width = std::min(static_cast<int>(right), viewX + viewWidth) - x;
    height = std::min(static_cast<int>(top), viewY + viewHeight) - y;
    // Rectangles that lie apart move the position to the upper right corner of the whole render.
    // Those that merely touch don't count as apart and give a width or height of zero.
    if (viewX > right || left > viewX + viewWidth || viewY > top || bottom > viewY + viewHeight) {
      x = static_cast<int>(_width);
      y = static_cast<int>(_height);
    }
  }
  offsetX = static_cast<int>(x - left);
  offsetY = static_cast<int>(y - bottom);
}

// What is clipped, and what is left out.

bool QORDrawRender::IsClippingAllowed(QORVizElementType type, unsigned flags, bool furtive) {
  if (type < QORViz2DModeElements || type > QORVizFurtiveElements) return false;
  // The tests rely on the order of the enumeration: furtive types form its upper end, and whatever
  // no test catches counts as a priority. Highlighted elements need two bits, so flags of 1 clip
  // highlighted edges only, while flags of 5 clip highlighted elements as well.
  if (type >= QORVizFurtiveEdges) return furtive || flags & ClipsFurtive;
  if (type == QORVizHighlightedElements) return flags & ClipsHighlight && flags & ClipsLines;
  if (type == QORVizHighlightedEdges) return flags & ClipsHighlight;
  if (type == QORViz2DModeElements || type == QORVizDefaultElements) return flags & ClipsLines;
  return flags & ClipsPriorities;
}

bool QORDrawRender::IsClippingPlanesAllowed(QORVizElementType type, const VisClipPlaneDescWithID* planes,
                                            bool furtive) {
  // The four clipping flags start at bit 2 of the word. A word of 0x14 gives 5, which is
  // ClipsHighlight with ClipsLines.
  return planes && IsClippingAllowed(type, planes->flags[0] >> 2 & 15, furtive);
}

void QORDrawRender::InitFilterDisplayList(int filter) {
  std::fill(std::begin(_typeFilter), std::end(_typeFilter), static_cast<unsigned char>(filter));
  _hasTypeFilter = filter != 0;
}

void QORDrawRender::FilterDisplayList(int faces, int transparent, int all) {
  // The general value has to be written first, as the lines below replace it for single types.
  // Light sources are kept even when everything else is filtered.
  InitFilterDisplayList(all);
  _typeFilter[QORVizLightSources] = 0;
  for (const int type : {QORVizVolumes, QORVizSkins, QORVizAlphaTestedElements, QORVizSparseElements})
    _typeFilter[type] = static_cast<unsigned char>(faces);
  _typeFilter[QORVizTransparentElements] = static_cast<unsigned char>(transparent);
  _hasTypeFilter |= faces != 0 || transparent != 0;
}

void QORDrawRender::FilterDisplayList(QORVizElementType type, int filter) {
  if (!QORCheckTrue(type >= 0 && type < ElementTypes)) return;
  _typeFilter[type] = static_cast<unsigned char>(filter);
  // The flag is only ever raised here, because clearing one type says nothing about the others.
  // InitFilterDisplayList with 0 lowers it.
  _hasTypeFilter |= filter != 0;
}

void QORDrawRender::SetStaticOrDynamicMode(unsigned iMode, const QORVisDynamicRenderingQualityData& quality) {
  QORCheckTrue(iMode < 2);
  _staticOrDynamic = iMode;
  _dynamicQuality = quality;
}

void QORDrawRender::ApplyPlmViewMode() {
  if (_plmViewMode < 0) return;
  // Only the bits that say how reps are shown are saved and replaced; the other bits of the view
  // mode pass through untouched.
  _savedViewMode = ViewMode(QORViewRepBits);
  if (_savedViewMode & QORViewPolygons) SetPolygonMode(0);
  _viewMode = (_viewMode & ~QORViewRepBits) | QORViewFaces | QORViewMaterials;
}

void QORDrawRender::RevertPlmViewMode() {
  if (_plmViewMode < 0) return;
  // Marks the imposed mode as finished, so a second call does nothing and ApplyPlmViewMode has no
  // effect until the next BeginDraw.
  _plmViewMode = -1;
  if (_savedViewMode & QORViewPolygons) SetPolygonMode(1);
  _viewMode = (_viewMode & ~QORViewRepBits) | _savedViewMode;
}

unsigned QORDrawRender::HasDLGeometry(QORViewpoint* viewpoint, QORVizElementType type) const {
  // Without a viewpoint the answer is that there may be geometry, so that a caller doesn't skip
  // work on the strength of a missing pointer.
  if (!QORCheckPointer(viewpoint)) return 1;
  const list<QORPooledDisplayList>& displayLists = viewpoint->GetFilledDisplayList();
  for (int i = 0; const QORPooledDisplayList* const displayList = displayLists[i]; ++i)
    if (displayList->ContainsGeometry(type)) return 1;
  return 0;
}

// Hooks for a driver.

void QORDrawRender::BeginDrawDL(QORVizElementType) {}
void QORDrawRender::EndDrawDL(QORVizElementType) {}
// The answer of 1 keeps every matrix and material, and the place in the list stays where it is.
int QORDrawRender::FxUpdatePass(bool, int&, int*&, void**&) {
  return 1;
}
void QORDrawRender::SetColor(float, float, float, float) {}
void QORDrawRender::SetNormal(float, float, float) {}
void QORDrawRender::SetWorldScale(const QORMathVector&) {}
void QORDrawRender::SetRepViewMode(QORVizElementType, int) {}
void QORDrawRender::SetRepLayerNumber(int) {}
void QORDrawRender::SetCurrentDepth(float) {}
void QORDrawRender::SetDrawLayer(int) {}
void QORDrawRender::SetDrawGeomIndex(unsigned) {}
void QORDrawRender::SetDrawPriority(unsigned short) {}
void QORDrawRender::SetAlphaTransparency(int) {}
void QORDrawRender::SetZTestAnnotation(bool) {}
void QORDrawRender::SetShownOnPath(QORShownOnPath) {}
// Geometry is held back for the one step that depends on what is in sight, which isn't determined
// here; any other step lets it through again.
void QORDrawRender::SetMarkStep(QORMarkStep step) {
  _geometrySuppressed = step == QORMarkIfUnseen;
}
void QORDrawRender::SetPointSpriteRenderingState() {}
void QORDrawRender::UnsetPointSpriteRenderingState() {}
void QORDrawRender::SetClearColor(float*) {}
void QORDrawRender::ChangeViewport(int, int, int, int) const {}
void QORDrawRender::GetModelViewMatrix(QOR4x4Matrix&) {}
void QORDrawRender::SetCurrentVisAttribute(VisAttribute*) {}
void QORDrawRender::SetCurrentVisAttributeNumBone(unsigned) {}
void QORDrawRender::SetIBLParameters(const QORMaterialIBLParameters*) {}
void QORDrawRender::SetLightingProperties(unsigned, unsigned) {}
void QORDrawRender::SetChannelTexture(unsigned, IVisTexture*) {}
void QORDrawRender::SetCurrentVisMaterialApplication(const VisMaterialApplication*) {}
void QORDrawRender::SetUVAssoc(unsigned, unsigned) {}
void QORDrawRender::PushDecal(const QORDecalProjector*, QORGraphicMaterial*, const QOR4x4Matrix&,
                              const float*) {}
void QORDrawRender::PopDecal(const QORDecalProjector*) {}
// Takes no reference, so the material must stay alive until it is reset or replaced.
void QORDrawRender::SetDefaultFxMaterial(QORGraphicMaterial* material) {
  _defaultFxMaterial = material;
}
void QORDrawRender::ResetDefaultFxMaterial() {
  _defaultFxMaterial = nullptr;
}
void QORDrawRender::InternalDrawMaterialAsBackground(const QORMaterialAsBackground&) {}
void QORDrawRender::SetScissor(QORScissorStruct&) {}
void QORDrawRender::UnsetScissor() {}
void QORDrawRender::DrawClippingPlanes(float*) {}
void QORDrawRender::DrawClippingPlanesPass2(float*) {}
void QORDrawRender::EndDrawClippingPlanes(float*) {}
// The filter is borrowed until the end call and is what GetClippingVolumeDomains asks. There is
// room for one only: a second begin replaces it, and an end clears it whichever filter it names.
void QORDrawRender::DrawClippingSections(l_QORVisClippingSectionsFilter* filter) {
  _sectionsFilter = filter;
}
void QORDrawRender::DrawClippingSectionsPass2(l_QORVisClippingSectionsFilter*) {}
void QORDrawRender::EndDrawClippingSections(l_QORVisClippingSectionsFilter*) {
  _sectionsFilter = nullptr;
}
void QORDrawRender::DrawSubClippingSections(l_QORVisClippingSectionsFilter*, int) {}
void QORDrawRender::DrawSubClippingSectionsPass2(l_QORVisClippingSectionsFilter*, int) {}
void QORDrawRender::EndDrawSubClippingSections(l_QORVisClippingSectionsFilter*) {}
int QORDrawRender::IsClippingSectionsPass2Activated() {
  return 0;
}
void QORDrawRender::GetClippingVolumeDomains(float*& vertices, float*& normals, int& floatCount,
                                             int*& indices, int*& zoneTriangleCounts, int& zoneCount) {
  if (_sectionsFilter)
    _sectionsFilter->GetClippingVolumeDomains(vertices, normals, floatCount, indices, zoneTriangleCounts,
                                              zoneCount);
}
void QORDrawRender::DrawClippingVolumes(l_QORVisClippingVolumesFilter*) {}
void QORDrawRender::EndDrawClippingVolumes(l_QORVisClippingVolumesFilter*) {}
void QORDrawRender::DrawClippingSpheres(l_QORVisClippingSphereFilter*) {}
void QORDrawRender::EndDrawClippingSpheres(l_QORVisClippingSphereFilter*) {}
void QORDrawRender::DrawCurveClipping(l_QORVisCurveClippingFilter*) {}
void QORDrawRender::EndDrawCurveClipping() {}
void QORDrawRender::BeginDrawVisPrimitive() {}
void QORDrawRender::EndDrawVisPrimitive() {}
void QORDrawRender::SetPrimitiveType(unsigned) {}
// Success lets DrawVisPrimitive go on even though nothing is bound here.
HRESULT QORDrawRender::SetVisVerticesDescription(VisVerticesDescription*) {
  return S_OK;
}
HRESULT QORDrawRender::SetVisIndicesDescription(VisIndicesDescription*) {
  return S_OK;
}
void QORDrawRender::DrawArrays(unsigned) {}
void QORDrawRender::DrawElements(unsigned) {}
void QORDrawRender::UnbindBufferObject() {}
void QORDrawRender::ImmediateDrawVoxelTree(QORVizVoxelGP*, const QORMathPointf*, const QORMathDirectionf*,
                                           float) {}
void QORDrawRender::ActivateOutlineComputation(unsigned) {}
void QORDrawRender::DrawQORVizUV3DFace_Outline(QORVizUV3DFace*, QOR3DViewpoint*, QOR3DViewport*) {}
l_QORVisuVIDDirectRenderer* QORDrawRender::GetVIDDirectRenderer(l_QORVisuVIDDirectRendererShader&) {
  return nullptr;
}
void QORDrawRender::DumpChannelIntoFile(const char*, unsigned, unsigned, unsigned) const {}
void QORDrawRender::DumpVisuTextureIntoFile(const char*, QORVisuTexture*) const {}
