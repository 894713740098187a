/*
 * Gives a render its base behaviour: it takes sizes, precisions, modes and clipping planes from a
 * support, holds the view during a traversal, and turns attributes and materials into calls to its
 * setter methods. DrawPath and DrawPathes run BeginDraw, which scales the precisions and takes the
 * view, then draw the elements, then run EndDraw, which gives the view back. PushMatrix answers a
 * copy whose own views are moved by the matrix, and PopMatrix deletes that copy.
 * SetCurrentAttribute applies the impositions and passes on what differs from the look told last.
 * Many of the remaining methods are empty defaults.
 */
#include "render/QORRender.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "System/QORFatalError.h"
#include "System/list.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORDrawOnPath.h"
#include "graph/QORSupportTypes.h"
#include "graph/QORVizElementType.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/l_QORGraphicMaterial.h"
#include "primitives/QORGraphicPrimitive.h"
#include "render/QORDelegateRender.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORFallbackSupport.h"
#include "support/VisSubSupportData.h"
#include "textures/QORVisuTexture.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORMoveViews.h"

QORImplementRootClass(QORRender);

namespace {

// Gives back a view that was taken as a clone; null is allowed, since a render may have no view.
template <class View>
void GiveBack(View* view) {
  if (!view) return;
  if (view->IsMalloced())
    view->Release();
  else
    std::free(view);  // a raw clone is no object to destroy
}

bool HaveSameTexture(const QORGraphicMaterial& a, const QORGraphicMaterial& b) {
  // An image on one side only compares with null and so counts as different. The letters' textures
  // decide when neither material has an image.
  if (a.GetTextureImage() || b.GetTextureImage()) return a.GetTextureImage() == b.GetTextureImage();
  return a.GetLetter().GetVisuTexture() == b.GetLetter().GetVisuTexture();
}

}  // namespace

QORRender::QORRender(const QORSupport& support) {
  // Has to come first: the clipping viewport is built from the planes read here.
  ReadSupport(support);
  BuildClippingViewport();
  _delegate = new QORDelegateRender(*this);
}

// For delegates: one that had a delegate in turn would never end.
QORRender::QORRender() {
  ReadSupport(QORFallbackSupport::GetInstance());
}

// The copy clones both views, so that moving them by a matrix leaves those of the source alone. It
// starts outside any traversal, with the picking, drawing and culling flags at 0.
QORRender::QORRender(const QORRender& source) : QORRenderState(source) {
  if (QORViewpoint* const viewpoint = source.GetViewpoint()) ChangeViewpoint(viewpoint->Clone());
  if (QORViewport* const viewport = source.GetViewport()) ChangeViewport(viewport->Clone());
  // Makes DropView hand the clones to GiveBack.
  _viewIsClone = true;
  _geomTextNumber = 0;
  _furtive = 0;
  _isPicking = _isDrawing = _isCulling = 0;
  _cloneViewpointAtBeginDraw = true;
  BuildClippingViewport();
  // A delegate refers to its owner, so the copy needs one of its own.
  _delegate = new QORDelegateRender(*this);
}

QORRender& QORRender::operator=(const QORRender& source) {
  if (this == &source) return *this;
  static_cast<QORRenderState&>(*this) = source;
  // Builds a viewport of its own from the copied planes, since each render releases the one it
  // holds.
  BuildClippingViewport();
  return *this;
}

// The delegate is null in a render that is a delegate itself, which delete accepts.
QORRender::~QORRender() {
  DropView();
  if (_clippingViewport) _clippingViewport->Release();
  delete _delegate;
}

void QORRender::Clean(const QORSupport& support) {
  // Comes before the reset because DropView goes by the flags that tell how the present view was
  // taken.
  DropView();
  // What kind of traversal it is belongs to the class.
  const int isPicking = _isPicking, isDrawing = _isDrawing, isCulling = _isCulling;
  static_cast<QORRenderState&>(*this) = QORRenderState();
  _isPicking = isPicking;
  _isDrawing = isDrawing;
  _isCulling = isCulling;
  ReadSupport(support);
  // Keeps the lowest bit alone: a mode of 3 becomes 1, a mode of 2 becomes 0.
  _clippingFlag &= 1;
  BuildClippingViewport();
}

void QORRender::ReadSupport(const QORSupport& support) {
  _support = const_cast<QORSupport*>(&support);
  _colorMap = support.GetColorMap();
  _characterFont = support.GetCharacterFont();
  // Until UpdateScale knows a viewpoint, the model values equal the unscaled precisions.
  _modelCulling = _cullingPrecision = support.GetCullingPrecisionf();
  _modelSag = _sagPrecision = support.GetSagPrecision();
  _cullVanishingRatio = support.GetCullVanishingRatio();
  support.GetWidthAndHeight(_width, _height);
  // The sub-support is taken to cover the whole support until SetSubSupportData says otherwise.
  _subSupportSize[0] = _width;
  _subSupportSize[1] = _height;
  _pixelRatioWH = support.GetRatioWH();
  _mmInSupportUnit = support.GetMMInSupportUnit();
  _viewMode = support.GetViewMode();
  float stereoValue;
  support.GetStereoMode(&_stereoMode, &stereoValue);
  _polygonMode = support.GetPolygonMode();
  _backFaceCullingMode = QORGetBackFaceCullingMode();
  unsigned captured = 0;
  // For a captured support 3 replaces the general culling mode read just above.
  if (HalvornToVisuFConnectTool::IsTechVizCapturedSupport(_support, captured) && _support && captured)
    _backFaceCullingMode = 3;
  _highlightMode = support.GetHighlightMode();
  _lightingDisabled = support.IsLightingDisabled();
  _background3DViewMode = support.GetBackground3DViewMode();
  QORMathPointf* points = nullptr;
  QORMathDirectionf* normals = nullptr;
  _clippingPlaneCount = support.GetClippingPlaneInfo(&points, &normals);
  // The planes are kept as pointers, not copied, and read as packed triples of floats, so a point
  // and a direction must each be laid out as three floats.
  _clippingPoints = reinterpret_cast<float*>(points);
  _clippingNormals = reinterpret_cast<float*>(normals);
  _clippingFlag = support.GetClippingMode();
}

void QORRender::SetSubSupportData(const VisSubSupportData& data) {
  _isSubSupport = data.IsSubSupport();
  data.GetSubSupportPositionAndSize(_subSupportPosition[0], _subSupportPosition[1], _subSupportSize[0],
                                    _subSupportSize[1]);
  data.GetZoomForDefaultSize(_zoomForDefaultSize);
}

// Traversals.

void QORRender::Draw(list<QORViewpoint>&, int, float) {}
void QORRender::DrawFurtive(list<QORViewpoint>&, int, float) {}
void QORRender::DrawDialog(list<QORViewpoint>&, int, float) {}

// Draws one path between BeginDraw and EndDraw, so the view is held just for the call.
void QORRender::DrawPath(QORRepPath& path, QORViewpoint& viewpoint, int mode) {
  _showSpace = viewpoint.IsShowSpace();
  BeginDraw(viewpoint);
  DrawPathElements(path, mode);
  EndDraw(viewpoint);
}

void QORRender::DrawPathes(list<QORRepPath>& paths, QORViewpoint& viewpoint, int mode) {
  _showSpace = viewpoint.IsShowSpace();
  BeginDraw(viewpoint);
  // The first null entry ends the loop.
  for (int i = 0; QORRepPath* const path = paths[i]; ++i) DrawPathElements(*path, mode);
  EndDraw(viewpoint);
}

void QORRender::DrawPathElements(QORRepPath& path, int mode) {
  const int furtive = path.GetFurtive();
  // One is added so that mode 0 is told as 1 and differs from the 0 that ends the state below.
  if (furtive) SetFurtive(mode + 1);
  path.InitToTopRep();
  QORRep* rep = path.NextElement();
  // An ordinary rep passes the path on to its children; path elements each stand for themselves.
  const bool isElement =
      rep && (rep->IsAKindOf("QORVizBasePathElementRep") || rep->IsAKindOf("QORVizBasePathElement2DRep"));
  while (rep) {
    QORDrawOnPath(*rep, *this, 0, path);
    rep = isElement ? path.NextElement() : nullptr;
  }
  if (furtive) SetFurtive(0);
}

// Takes the viewpoint and its viewport for a traversal, as clones or with a reference added, and
// adds the clipping planes to the viewport of a main 3D viewpoint.
void QORRender::BeginDraw(QORViewpoint& viewpoint) {
  UpdateScale(viewpoint);
  // The former view has to go before _viewIsClone is set anew, because DropView reads that flag to
  // choose between GiveBack and Release.
  DropView();
  QORViewpoint* const viewpoint_ = _cloneViewpointAtBeginDraw ? viewpoint.Clone() : &viewpoint;
  QORAssertFatal(viewpoint_);
  QORViewport* viewport = viewpoint_->GetViewport();
  _viewIsClone = _cloneViewpointAtBeginDraw || !viewpoint.IsMalloced();
  if (_viewIsClone) {
    // The viewport is held by the render separately from now on, so the viewpoint must let go of
    // it.
    viewpoint_->SetViewport(nullptr);
  } else {
    // Both references are dropped again by DropView.
    viewpoint_->AddRef();
    if (viewport) viewport->AddRef();
  }
  ChangeViewpoint(viewpoint_);
  ChangeViewport(viewport);

  // The count alone is not enough: planes without points or normals leave no clipping viewport. A
  // missing viewport is not 3D either, so the code below can rely on having one.
  if (_clippingPlaneCount == 0 || !_clippingViewport || !_viewpointIs3D || !_viewportIs3D) return;
  if (!static_cast<QOR3DViewpoint*>(viewpoint_)->IsMain3DViewpoint()) return;
  if (!_viewIsClone) {
    // The caller's viewport is not ours to change.
    ChangeViewport(viewport->Clone());
    // Drops the reference added above; the render holds the clone in its place.
    viewport->Release();
  }
  static_cast<QOR3DViewport&>(*_viewport) += *_clippingViewport;
}

void QORRender::EndDraw(QORViewpoint&) {
  DropView();
}

void QORRender::UpdateScale(QORViewpoint& viewpoint) {
  // It may fill only a part of the picture.
  int x, y, width, height;
  viewpoint.GetGLViewport(x, y, width, height);
  // A width or height below 1 means no part is set, and the size of the whole support is used.
  const bool isPart = width >= 1 && height >= 1;
  _pixelSize = viewpoint.GetScaleFactor(isPart ? static_cast<float>(width) : _width,
                                        isPart ? static_cast<float>(height) : _height, _mmInSupportUnit,
                                        _pixelRatioWH);
  // The precisions are scaled to model size here: a precision of 2 with a pixel size of 0.5 gives
  // 1. They are multiplied afresh from the unscaled values, so repeated calls do not add up.
  _modelCulling = _cullingPrecision * _pixelSize;
  _modelSag = _sagPrecision * _pixelSize;
}

int QORRender::DrawRepresentation(QORRep& rep, int, void*&) {
  DrawRepresentation(rep);
  return 1;
}

void QORRender::DrawRepresentation(QORRep& rep) {
  // The outermost 3D rep is remembered; those nested in it find the place taken and change
  // nothing.
  if (!_first3DRep && rep.IsA3DRep()) _first3DRep = &rep;
}

int QORRender::EndDrawRepresentation(QORRep& rep, void*&) {
  // The rep that took the place gives it up; the end of a nested one has no effect, so begin and
  // end have to come in pairs.
  if (_first3DRep == &rep) _first3DRep = nullptr;
  return 1;
}

int QORRender::FilterRepresentation(QORRep&) {
  return 1;
}
void QORRender::EndFilterRepresentation(QORRep&) {}
int QORRender::DrawCompiledRep(QORRep&) {
  return 1;
}
void QORRender::EndDrawCompiledRep(QORRep&) {}
void QORRender::SetIgnoreCompiledRep(unsigned) {}
void QORRender::PushFilter(QORVisFilter*) {}
void QORRender::PopFilter(QORVisFilter*) {}

// The viewpoint and the viewport.

void QORRender::ChangeViewpoint(QORViewpoint* viewpoint) {
  if (_toViews) MoveViews();
  // The former viewpoint is not released here. Whoever calls this has to have given it back or to
  // still hold it, as BeginDraw does.
  _viewpoint = viewpoint;
  _viewpointIs3D = viewpoint && viewpoint->Is3D();
  // What was worked out from the former view no longer holds.
  _sight.known = false;
}

void QORRender::ChangeViewport(QORViewport* viewport) {
  if (_toViews) MoveViews();
  _viewport = viewport;
  _viewportIs3D = viewport && viewport->Is3D();
  _sight.known = false;
}

// Gives back the view in the way it was taken and leaves the render without one. Calling it again
// does nothing, so the destructor may follow EndDraw.
void QORRender::DropView() {
  if (_toViews) {
    // Views that still wait to be moved are borrowed.
  } else if (_viewIsClone) {
    GiveBack(_viewpoint);
    GiveBack(_viewport);
  } else {
    if (_viewpoint) _viewpoint->Release();
    if (_viewport) _viewport->Release();
  }
  // Clears the pointers and the waiting matrix together. PlaceViews leaves the two 3D flags alone,
  // so they are reset separately.
  PlaceViews(nullptr, nullptr, nullptr);
  _viewpointIs3D = _viewportIs3D = false;
}

void QORRender::PlaceViews(QORViewpoint* viewpoint, QORViewport* viewport,
                           const QOR4x4Matrix* toViews) const {
  // Placing the same two views again keeps what is known of the sight.
  if (viewpoint != _viewpoint || viewport != _viewport) _sight.known = false;
  _viewpoint = viewpoint;
  _viewport = viewport;
  _toViews = toViews;
  _toViewsScale = 0;
}

void QORRender::MoveViews() const {}

QORViewpoint* QORRender::GetViewpoint() const {
  if (_toViews) MoveViews();
  // The caller can change the viewpoint through the pointer, so nothing worked out from it may be
  // kept.
  _sight.known = false;
  return _viewpoint;
}

QORViewport* QORRender::GetViewport() const {
  if (_toViews) MoveViews();
  _sight.known = false;
  return _viewport;
}

QOR2DViewpoint* QORRender::Get2DViewpoint() const {
  // Null for a 3D viewpoint and also when there is none, because the flag is false then.
  return _viewpointIs3D ? nullptr : static_cast<QOR2DViewpoint*>(GetViewpoint());
}

QOR2DViewport* QORRender::Get2DViewport() const {
  return _viewportIs3D ? nullptr : static_cast<QOR2DViewport*>(GetViewport());
}

QOR3DViewpoint* QORRender::Get3DViewpoint() const {
  return _viewpointIs3D ? static_cast<QOR3DViewpoint*>(GetViewpoint()) : nullptr;
}

QOR3DViewport* QORRender::Get3DViewport() const {
  return _viewportIs3D ? static_cast<QOR3DViewport*>(GetViewport()) : nullptr;
}

// Matrices.

QORRender* QORRender::PushMatrix(QOR3x3Matrix& matrix) {
  // The caller draws the content with this render and hands it to PopMatrix afterwards; the copy
  // owns its views, so this render needs no undoing.
  QORRender* const render = new QORRender(*this);
  *render *= matrix;
  return render;
}

QORRender* QORRender::PushMatrix(QOR4x4Matrix& matrix) {
  QORRender* const render = new QORRender(*this);
  *render *= matrix;
  return render;
}

void QORRender::PopMatrix(QORRender* render) {
  // Fits a render made by the PushMatrix above. A class whose PushMatrix answers something else
  // has to override this as well, or that object would be deleted.
  delete render;
}

QORRender& QORRender::operator*=(const QOR3x3Matrix& matrix) {
  // Views that are 3D are passed as null here, and in the 4x4 case below those that are 2D.
  QORMoveViewsInto(matrix, Get2DViewpoint(), Get2DViewport());
  return *this;
}

QORRender& QORRender::operator*=(const QOR4x4Matrix& matrix) {
  QORMoveViewsInto(matrix, Get3DViewpoint(), Get3DViewport());
  return *this;
}

int QORRender::GetCurrentMatrix(QOR4x4Matrix&) {
  return 0;
}
void QORRender::PushTextureMatrix(QOR4x4Matrix&) {}
void QORRender::PopTextureMatrix() {}
void QORRender::SetUVTransform(const float*) {}
int QORRender::IsCurrentWorldScaled() {
  return 0;
}
void QORRender::GetWorldScaleCancelMatrix(QOR4x4Matrix& matrix) {
  matrix = QOR4x4Matrix();
}
void QORRender::PushReference() {}
void QORRender::PopReference() {}

// Attributes.

namespace {

// What a highlight, a lowlight or an index with its alpha stand for, or a true colour.
uint64_t GetColorToTell(const QORGraphicAttributeSet& shown) {
  using Set = QORGraphicAttributeSet;
  // A highlight wins over a lowlight and leaves the low word 0, so a change of alpha under a
  // highlight is not told again.
  if (shown.Has(Set::Highlighted)) return uint64_t{QORColorHighlight} << 32;
  const uint64_t index = shown.Has(Set::Lowlighted) ? unsigned{QORColorLowlight} : shown.GetColor();
  // The index fills the high word and the alpha or true colour the low one, so one comparison
  // covers both: index 5 with alpha 255 differs from index 5 with alpha 128.
  return index << 32 | (index == Set::RGBAColor ? shown.GetSecondWord() : shown.GetAlpha());
}

}  // namespace

// Works in three states: while the told look holds, equal attributes return at once; after a
// change of impositions the look is worked out again and its differences are told; when nothing
// has been told, everything is.
void QORRender::SetCurrentAttribute(const QORGraphicAttributeSet& attributes) {
  if (attributes == _currentAttribute && _toldLook == ToldLook::Holds) return;
  const bool tellsAll = std::exchange(_toldLook, ToldLook::Holds) == ToldLook::Untold;
  _currentAttribute = attributes;
  const QORGraphicAttributeSet shown = GetShownAttribute(attributes);
  // Compares the look after impositions, not the attributes themselves: two sets that an
  // imposition makes look alike cause no call.
  const QORGraphicAttributeSet told = std::exchange(_toldAttribute, shown);
  if (tellsAll || shown.GetLineType() != told.GetLineType() || shown.GetThickness() != told.GetThickness())
    SetLineAttributes(shown.GetThickness(), shown.GetLineType());
  const uint64_t color = GetColorToTell(shown);
  if (!tellsAll && color == GetColorToTell(told)) return;
  // Takes the packed colour apart again: the high word is the index, and for a true colour the low
  // word holds its value.
  if (const int index = static_cast<int>(color >> 32); index == QORGraphicAttributeSet::RGBAColor)
    SetForegroundRGBA(static_cast<int>(color));
  else
    SetForeground(index);
}

void QORRender::TellLook() {
  ForgetToldLook();
  // Passes a copy, because SetCurrentAttribute assigns to the very member it is made from.
  SetCurrentAttribute(QORGraphicAttributeSet(_currentAttribute));
}

void QORRender::SetCurrentAttribute(int colorWord, int rgba) {
  const unsigned word = colorWord;
  // The second argument counts only when the top byte is 0xFF: 0xFF000000 keeps rgba, while
  // 0x05000000 gets 255.
  SetCurrentAttribute(QORGraphicAttributeSet(word, word >> 24 == 0xFF ? rgba : 255));
}

void QORRender::InheritAttributes(const QORGraphicAttributeSet* attributes, int flags) {
  constexpr int Flags = QORImposedLook::AllKinds | QOREndInheritance(QORImposedLook::AllKinds);
  if (!attributes || !(flags & Flags)) return;
  // The look before the change, so that flags which alter nothing do not cause the attributes to
  // be worked out again.
  const QORImposedLook former = GetImposedLook();
  _impositions.Change(*attributes, flags);
  if (!(GetImposedLook() == former)) ImpositionsChanged();
}

void QORRender::OverruleAttributes(const void* owner, int kinds, const QORImposedLook& by,
                                   bool isAnnotation) {
  // The owner is the key by which EndOverruling finds this entry again.
  _impositions.Overrule(owner, kinds, by, isAnnotation);
  ImpositionsChanged();
}

void QORRender::EndOverruling(const void* owner) {
  _impositions.EndOverruling(owner);
  ImpositionsChanged();
}

void QORRender::SetImposedLook(const QORImposedLook& look) {
  _impositions.Reset(look);
  ImpositionsChanged();
}

void QORRender::ImpositionsChanged() {
  // An untold look stays untold, since that already makes the next SetCurrentAttribute tell
  // everything. Nothing is told from here.
  if (_toldLook == ToldLook::Holds) _toldLook = ToldLook::Changed;
}

QORGraphicAttributeSet QORRender::GetShownAttribute(const QORGraphicAttributeSet& own) const {
  const QORImposedLook& imposed = GetImposedLook();
  if (imposed.kinds == QORInheritNothing) return own;
  const auto isEdge = [this] {
    return _elementType == QORVizOutlines || _elementType == QORVizEdges ||
           _elementType == QORVizDefaultElements;
  };
  constexpr int ShadedFaces = QORViewFaces | QORViewEdges;
  // The second argument is true when a colour is imposed on an outline, an edge or a default
  // element while the view shows faces and edges and is not monochrome. With the monochrome bit
  // set as well, the masked mode differs from ShadedFaces and the test fails.
  return imposed.Apply(own, imposed.kinds & QORInheritASMColor && isEdge() &&
                                ViewMode(ShadedFaces | QORViewMonochromeFaces) == ShadedFaces);
}

void QORRender::SetForeground(const int&) {}
void QORRender::SetForegroundRGBA(int) {}
void QORRender::SetLineAttributes(const int&, const int&) {}
void QORRender::SetPointTypeAttribute(const unsigned& type) {
  _pointType = type;
}
void QORRender::SetPointSizeAttribute(const float& size) {
  _pointSize = size;
}
void QORRender::SetCurrentVisAttribute(VisAttribute&) {}
void QORRender::SetCurrentVisAttributeNumInstance(unsigned) {}
void QORRender::SetCurrentVisAttributeNumBoneInstance(unsigned) {}
void QORRender::SetCurrentVisAttributeInstanceBuffer(VisRawBuffer*) {}
void QORRender::SetCurrentVisAttributeBoneTransformationBuffer(VisRawBuffer*) {}
void QORRender::SetCurrentVisAttributeBonePositionsBuffer(VisRawBuffer*) {}

// Materials.

void QORRender::SetCurrentMaterial(QORGraphicMaterial* material) {
  // The fallback lends its properties only: the texture steps below and _currentMaterial still
  // treat the material as null.
  if (QORGraphicMaterial* const shown = material ? material : _fallbackMaterial)
    SetMaterialProperties(*shown);
  QORGraphicMaterial* const previous = _currentMaterial;
  const bool wasTextured = previous && previous->GetTexturedMaterialFlag();
  const bool isTextured = material && material->GetTexturedMaterialFlag();
  // When both materials share a texture that needs no update but differ in its parameters, the
  // parameters alone are sent.
  if (wasTextured && isTextured && HaveSameTexture(*previous, *material) &&
      !DoesMaterialsTextureRequireUpdating(*material) &&
      !DoMaterialTextureParametersEqual(*previous, *material)) {
    UpdateTextureParameters(*material);
  } else {
    // The old texture is switched off before the new one is switched on.
    if (wasTextured) SetTexture(0, *previous);
    if (isTextured) SetTexture(1, *material);
  }
  // Set before TellLook, so that the calls it makes find the new material in place.
  _currentMaterial = material;

  // The colour depends on such a texture.
  const QORVisuTexture* const texture = isTextured ? material->GetLetter().GetVisuTexture() : nullptr;
  if (!texture || !texture->IsTexturePreMultiplied()) return;
  TellLook();
}

void QORRender::SetCurrentVisMaterial(VisMaterial* material) {
  _currentVisMaterial = material;
}
VisMaterial* QORRender::GetCurrentVisMaterial() const {
  return _currentVisMaterial;
}
void QORRender::SetMaterialProperties(QORGraphicMaterial&) {}
void QORRender::SetTexture(int, QORGraphicMaterial&) {}
void QORRender::UpdateTextureParameters(QORGraphicMaterial&) {}
int QORRender::DoesMaterialsTextureRequireUpdating(QORGraphicMaterial&) {
  return 0;
}
int QORRender::DoMaterialTextureParametersEqual(QORGraphicMaterial&, QORGraphicMaterial&) {
  return 1;
}

// States.

void QORRender::InheritElementType(int, int) {}
void QORRender::SetInside(int inside) {
  _inside = inside;
}
void QORRender::SetPolygonOffset(int) {}
void QORRender::SetColorMask(int) {}
void QORRender::SetPolygonMode(int) {}
void QORRender::SetClippingMode(int) {}

void QORRender::SetClippingPlanes(int count, float* points, float* normals, int flag) {
  _clippingPlaneCount = count;
  // The arrays stay the caller's and are read again whenever the clipping viewport is rebuilt, so
  // they have to remain valid.
  _clippingPoints = points;
  _clippingNormals = normals;
  _clippingFlag = flag;
  // With a count of 0 the old clipping viewport stays, but BeginDraw looks at the count first and
  // leaves it out.
  if (count != 0) BuildClippingViewport();
}

// Clipping planes keep the side of their normals, viewports the other one.
void QORRender::BuildClippingViewport() {
  if (_clippingViewport) _clippingViewport->Release();
  _clippingViewport = nullptr;
  // The local arrays hold six planes: of eight given, the first six are used, and a negative count
  // becomes 0.
  _clippingPlaneCount = std::clamp(_clippingPlaneCount, 0, 6);
  if (_clippingPlaneCount == 0 || !_clippingPoints || !_clippingNormals) return;
  QORMathPointf points[6];
  QORMathDirectionf normals[6];
  for (int i = 0; i < _clippingPlaneCount; ++i) {
    const float* const p = _clippingPoints + 3 * i;
    const float* const n = _clippingNormals + 3 * i;
    points[i] = QORMathPointf(p[0], p[1], p[2]);
    // A plane with the normal (0, 0, 1) enters the viewport with (0, 0, -1).
    normals[i] = QORMathDirectionf(-n[0], -n[1], -n[2]);
  }
  _clippingViewport = new QOR3DViewport(_clippingPlaneCount, points, normals);
}

void QORRender::SetBackFaceCullingMode(unsigned) {}
void QORRender::SetTwoSidedLightingMode(unsigned) {}
void QORRender::SetRenderingMode(unsigned) {}
void QORRender::SetDialogFlag(int) {}
void QORRender::SetFurtive(int) {}
int QORRender::GetFurtive() const {
  return _furtive;
}
void QORRender::SetAllElementInZMode(int on) {
  _allElementInZMode = on;
}
int QORRender::ViewMode(int mask) const {
  // Answers the bits themselves, so with several bits in the mask compare the result with the mask
  // to learn whether all are set.
  return _viewMode & mask;
}
void QORRender::SetViewMode(int mask, int on) {
  // Changes the bits of the mask alone: mode 5 with mask 4 switched off becomes 1.
  _viewMode = on ? _viewMode | mask : _viewMode & ~mask;
}
void QORRender::DrawHighLight() {}
void QORRender::EndDrawHighLight() {}
void QORRender::DrawScissor(float*, const QORGraphicAttributeSet&) {}
void QORRender::EndDrawScissor() {}
void QORRender::AddCurveClipping(float*) {}
void QORRender::RemoveCurveClipping() {}
void QORRender::PushToleranceScale(float scale) {
  // No stack is kept. The caller reads the former scale with GetToleranceScale and hands it back
  // to PopToleranceScale.
  _toleranceScale = scale;
}
void QORRender::PopToleranceScale(float scale) {
  _toleranceScale = scale;
}
void QORRender::GetToleranceScale(float& scale) {
  scale = _toleranceScale;
}
void QORRender::ActivateRefinement(unsigned level) {
  _refinement = level;
}
unsigned QORRender::GetRefinement() {
  return _refinement;
}
void QORRender::SetQuality(float quality) {
  _quality = quality;
}
void QORRender::SetHRDOcclusionMapMode(unsigned) {}
unsigned QORRender::GetHRDOcclusionMapMode() {
  return 0;
}
int QORRender::IsMultiThreadMode() {
  return 0;
}
void QORRender::SetMultiThreadMode(int) {}
void QORRender::BeginMultipleDraw() {}
void QORRender::EndMultipleDraw() {}
void QORRender::BeginDrawSurfacicRep() {}
void QORRender::EndDrawSurfacicRep() {}
bool QORRender::IsAOutlineCullingRender() const {
  return false;
}
bool QORRender::IsA3DBoundingBoxRender() const {
  return false;
}

void QORRender::Set2DModeState(int state) {
  Lock2DMode();
  // Other values take the lock but leave the state as it is. Each call needs an Unlock2DMode.
  if (state == -1 || state == 1) _2DModeState = state;
}

void QORRender::Unlock2DMode() {
  // The state lasts until the last lock is gone: from 2 locks the first unlock leaves 1 and keeps
  // it, the second resets it to 0.
  if (--_2DModeLock == 0) _2DModeState = 0;
}

void QORRender::SetGPUStorageManager(QORVisGPUStorageManager* manager) {
  _gpuStorageManager = manager;
  // The delegate keeps a state of its own and has to be told as well. A delegate has none in turn,
  // which ends the passing on.
  if (_delegate) _delegate->SetGPUStorageManager(manager);
}

void QORRender::SetTexturesStorageManager(QORVisTexturesStorageManager*) {}
