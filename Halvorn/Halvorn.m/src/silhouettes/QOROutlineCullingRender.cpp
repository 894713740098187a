/*
 * Draws a scene as the culling render does and adds the silhouettes of its reps. After
 * DrawRepresentation the faces of a rep go to its outline builder, through PrepareBuilder, besides
 * being recorded; AddInstance, called for the rep or by EndRep, then draws the segments.
 * _outlineRep, _isBuilderReady and _hasOutlines carry the state from call to call. Faces that are
 * refined while they are drawn take another way: they are recorded once more in the display list,
 * for the driver to find their outlines.
 */
#include "silhouettes/QOROutlineCullingRender.h"

#include <cmath>
#include <string_view>
#include <utility>

#include "culling/QORDisplayList.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QORMeshArrays.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QORPlainReps.h"
#include "settings/QORVisualizationSettings.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "silhouettes/QOR3DCurvedPipeOutlineBuilder.h"
#include "silhouettes/QOR3DCylinderOutlineBuilder.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORVizUVShapePrimitives.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QOROutlineCullingRender, QORCullingRender);

namespace {

// The bag lets no engine draw it as a whole.
bool IsUnobservedFilterBag(QORRep& rep) {
  return rep.GetMetaObject()->IsAKindOf(QOR3DFilterBagRep::MetaObject()) && !rep.IsObserved();
}

}  // namespace

QOROutlineCullingRender::QOROutlineCullingRender(const QORSupport& support) : QORCullingRender(support) {
  ReadSupport();
}

QOROutlineCullingRender::~QOROutlineCullingRender() = default;

void QOROutlineCullingRender::Clean(const QORSupport& support) {
  // The base class comes first, as ReadSupport reads _support and not the argument.
  QORCullingRender::Clean(support);
  _outlineRep = nullptr;
  _nesting = 0;
  _lastFaceNumber = 0;
  _filtersOutlines = _forcesRepOutlines = false;
  ReadSupport();
}

// A view that moves may do without outlines.
void QOROutlineCullingRender::ReadSupport() {
  // Comes first, so that the next line works with the mode that then holds.
  if (!_support->GetLetter().IsOutlineAllowed()) SetViewMode(QORViewOutlines, 0);
  _numbersFaces = ShowsOutlines() && ViewMode(QORViewMonochromeFaces) && !ViewMode(QORViewHiddenEdges);
}

int QOROutlineCullingRender::IsAKindOf(const char* className) const {
  return (_isLineDrawing && std::string_view(className) == "QORHardHLRCullingRender") ||
         QORCullingRender::IsAKindOf(className);
}

// Traversal.

// The driver needs all that hides lines, and all that shows them.
void QOROutlineCullingRender::BeginDraw(QORViewpoint& viewpoint, unsigned pass) {
  // Kept whole for EndDraw to put back. There is room for one mode, so frames can't nest.
  _viewModeOfFrame = _viewMode;
  _isLineDrawing = viewpoint.IsLineDrawing();
  if (_isLineDrawing || _viewMode & QORViewHiddenLines) {
    // Must be read before the next line clears QORViewHiddenEdges. In a line drawing that bit
    // survives and outlines are added; otherwise both hidden bits go, and only faces and edges are
    // added.
    const int lines = _isLineDrawing ? QORViewOutlines | (_viewMode & QORViewHiddenEdges) : 0;
    _viewMode &= ~(QORViewHiddenLines | QORViewHiddenEdges);
    _viewMode |= QORViewFaces | QORViewEdges | lines;
  }
  QORCullingRender::BeginDraw(viewpoint, pass);
}

void QOROutlineCullingRender::EndDraw(QORViewpoint& viewpoint) {
  QORCullingRender::EndDraw(viewpoint);
  _viewMode = _viewModeOfFrame;
  _isLineDrawing = false;
}

void QOROutlineCullingRender::DrawFurtive(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  // A nesting above zero lets PushSimpleDraw pass ranges on although _forcesRepOutlines is set.
  ++_nesting;
  QORCullingRender::DrawFurtive(viewpoints, stereoMode, stereoValue);
  --_nesting;
}

void QOROutlineCullingRender::DrawDialog(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  ++_nesting;
  QORCullingRender::DrawDialog(viewpoints, stereoMode, stereoValue);
  --_nesting;
}

int QOROutlineCullingRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  if (ShowsOutlines()) {
    BeginRep(rep);
    // EndDrawRepresentation counts down by the same tests, so neither the mode nor the state of
    // the bag may change in between, or the count wouldn't return to where it was.
    if (IsUnobservedFilterBag(rep)) ++_nesting;
  }
  return QORCullingRender::DrawRepresentation(rep, mode, data);
}

int QOROutlineCullingRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  if (ShowsOutlines()) EndRep();
  const int result = QORCullingRender::EndDrawRepresentation(rep, data);
  if (ShowsOutlines() && IsUnobservedFilterBag(rep)) --_nesting;
  return result;
}

bool QOROutlineCullingRender::IsWithoutTransparentFace(const QORGraphicAttributeSet& attributes) const {
  // Relies on the order of the attribute types: those from QORTypeSkin on count as faces. A
  // transparent one is refused in a monochrome view, unless _mainDialog or _opaqueFaces is set.
  return _viewMode & QORViewMonochromeFaces && !_mainDialog && attributes.GetTransparentMode() &&
         attributes.GetType() >= QORTypeSkin && !_opaqueFaces;
}

int QOROutlineCullingRender::IsDrawable(const QORGraphicAttributeSet& attributes) {
  return !IsWithoutTransparentFace(attributes) && QORCullingRender::IsDrawable(attributes);
}

int QOROutlineCullingRender::IsDrawable(const QORGraphicAttributeSet& attributes, int index) {
  return !IsWithoutTransparentFace(attributes) && QORCullingRender::IsDrawable(attributes, index);
}

int QOROutlineCullingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const float* center,
                                        float radius, int option) {
  return !IsWithoutTransparentFace(attributes) &&
         QORCullingRender::IsDrawable(attributes, center, radius, option);
}

// Faces.

QOROutlineBuilder* QOROutlineCullingRender::FindBuilder() const {
  return _outlineRep && _outlineRep->IsA3DRep() ? &static_cast<QOR3DRep*>(_outlineRep)->FindOutlineBuilder()
                                                : nullptr;
}

QOROutlineBuilder* QOROutlineCullingRender::PrepareBuilder() {
  // While _hasOutlines is set, the segments of the first pass wait for the second, so faces get no
  // builder.
  const QOR3DViewpoint* const viewpoint = _hasOutlines ? nullptr : Get3DViewpoint();
  QOROutlineBuilder* const builder = viewpoint ? FindBuilder() : nullptr;
  // Only the first face of a rep sets the view. Were it set for each, the builder would start over
  // and compare every face with the first one of its table. The look of that first face is kept,
  // as the look of the outlines is derived from it.
  if (!builder || std::exchange(_isBuilderReady, true)) return builder;
  _lookOfFaces = GetCurrentAttribute();
  builder->SetView(*this, *viewpoint);
  return builder;
}

void QOROutlineCullingRender::FeedFace(const QORViz3DFace* face, const QORVizVertexBuffer* buffer,
                                       const void* tag) {
  QORViz3DFaceView view;
  if (!face || !buffer || !face->GetView(view)) return;
  if (QOROutlineBuilder* const builder = PrepareBuilder())
    builder->AddTesselation(buffer->GetVerticesReadOnly(), buffer->GetNumberOfVertices(), view, tag);
}

void QOROutlineCullingRender::FeedFace(const QOR3DFaceGP& gp) {
  int isOwned;
  FeedFace(gp.GetVizPrimitive(isOwned), gp.GetVertexBuffer(), &gp);
}

void QOROutlineCullingRender::FeedMesh(const QOR3DBoundingGP& gp, QOROutlineBuilder& builder) {
  const QORMeshOfPrimitive mesh(gp);
  builder.AddTesselation(mesh.vertices, mesh.triangles, mesh.triangleCount, mesh.strips, mesh.stripLengths,
                         mesh.stripCount, mesh.fans, mesh.fanLengths, mesh.fanCount, &gp);
}

// The builder of a rep of another kind gets the mesh.
template <class Builder>
void QOROutlineCullingRender::FeedTube(auto& gp) {
  QOROutlineBuilder* const builder = ShowsOutlines() ? PrepareBuilder() : nullptr;
  if (!builder) return;
  if (auto* const own = dynamic_cast<Builder*>(builder))
    own->AddTesselation(gp);
  else
    FeedMesh(gp, *builder);
}

void QOROutlineCullingRender::Draw3DFace(QOR3DFaceGP& gp) {
  // Feeding and recording don't depend on each other: a view may show the outlines of faces that
  // it doesn't record.
  if (ShowsOutlines()) FeedFace(gp);
  if (RecordsFaces()) QORCullingRender::Draw3DFace(gp);
}

void QOROutlineCullingRender::Draw3DBufferedFace(QOR3DFaceGP& gp, int index) {
  if (RecordsFaces()) QORCullingRender::Draw3DBufferedFace(gp, index);
}

void QOROutlineCullingRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  if (ShowsOutlines()) FeedFace(gp);
  if (RecordsFaces()) QORCullingRender::Draw3DPlanarFace(gp);
}

void QOROutlineCullingRender::DrawQORViz3DFace(QORViz3DFace* face) {
  if (ShowsOutlines()) FeedFace(face, GetCurrentVertexBuffer(), face);
  if (RecordsFaces()) QORCullingRender::DrawQORViz3DFace(face);
}

void QOROutlineCullingRender::Draw3DCylinder(QOR3DCylinderGP& gp, int facing) {
  FeedTube<QOR3DCylinderOutlineBuilder>(gp);
  if (RecordsFaces()) QORCullingRender::Draw3DCylinder(gp, facing);
}

void QOROutlineCullingRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  FeedTube<QOR3DCurvedPipeOutlineBuilder>(gp);
  if (RecordsFaces()) QORCullingRender::Draw3DCurvedPipe(gp);
}

// Its members come one by one where each matters.
void QOROutlineCullingRender::DrawPrimitiveSet(QORVizPrimitiveSet* set) {
  ShowsOutlines() ? QORRender::DrawPrimitiveSet(set) : QORCullingRender::DrawPrimitiveSet(set);
}

void QOROutlineCullingRender::PushSimpleDraw(const vIndexBufferRange& range) {
  // With _forcesRepOutlines, ranges outside any nested drawing are held back. The others pass,
  // unless outlines are shown without faces.
  if (_forcesRepOutlines && _nesting == 0) return;
  if (!ShowsOutlines() || ViewMode(QORViewFaces)) QORCullingRender::PushSimpleDraw(range);
}

// Outlines.

void QOROutlineCullingRender::AddInstance(QORRep* rep) {
  // _isBuilderReady is false when no face of the rep reached a builder, so there is nothing to
  // draw.
  if (!rep || rep != _outlineRep || !_isBuilderReady) return;
  if (static_cast<QOR3DRep*>(rep)->GetOutlineBuilder()) return DrawOutlines();
  // Its class knows nothing of outlines, and leaves their look to the render.
  const QORGraphicAttributeSet look = QORBodyLook::GetOutlineLook(*this, _lookOfFaces);
  SetCurrentAttribute(look);
  DrawOutlines();
  // With hidden edges on, the call above kept the segments; the one below draws them once more in
  // the hidden look and lets them go.
  if (!ViewMode(QORViewHiddenEdges)) return;
  const QORBodyLook::ElementType hidden(*this, QORVizHiddenEdges);
  SetCurrentAttribute(QORBodyLook::AsHidden({look}).attributes);
  DrawOutlines();
}

bool QOROutlineCullingRender::TakesPlainParts() const {
  return QORIsExactly<QOROutlineCullingRender>(*this) && HasPlainViewMode() &&
         (!ShowsOutlines() || !_forcesRepOutlines);
}

// Not every class asks for its outlines.
void QOROutlineCullingRender::EndRep() {
  // HasFaces keeps outlines from being drawn twice: where AddInstance was called for the rep
  // before, ComputeOutlines has set the count of faces back to zero. The cast holds because
  // _isBuilderReady is set for 3D reps only.
  if (_isBuilderReady && !static_cast<QOR3DRep*>(_outlineRep)->GetOutlineBuilder() &&
      FindBuilder()->HasFaces()) {
    const bool isMark = _elementTypeMode != 0;  // on a path, whose lines faces hide as well
    if (isMark) InheritElementType(GetFurtive() ? QORVizFurtiveEdges : QORVizHighlightedEdges, 1);
    AddInstance(_outlineRep);
    if (isMark) InheritElementType(QORBodyLook::AnyElement, 1);
  }
  _outlineRep = nullptr;
  _isBuilderReady = false;
}

void QOROutlineCullingRender::DrawOutlines() {
  QOROutlineBuilder& builder = *FindBuilder();
  // Outlines take one pass, or two with hidden edges. The first computes the segments; in the
  // second _hasOutlines is true, so they are used again, as chains for the sake of dashes. After
  // the first of two passes the flag turns true and the segments stay; after the last it is false
  // and they are cleared.
  if (!_hasOutlines) builder.ComputeOutlines();
  const bool hasOwnList = _elementTypeMode == 0;
  if (hasOwnList) InheritElementType(QORVizOutlines, 1);
  if (QORHolder<QOR3DLineGP> lines = builder.MakeOutlines(_hasOutlines)) {
    lines->Draw(*this);
    // What is let go here lives on until the frame ends.
    if (IsHelping()) _helperOutlines.push_back(std::move(lines));
  }
  if (hasOwnList) InheritElementType(QORVizOutlines, 0);
  _hasOutlines = !_hasOutlines && ViewMode(QORViewHiddenEdges);
  if (!_hasOutlines) builder.ClearOutlines();
}

void QOROutlineCullingRender::Draw3DCanonicalRep(QOR3DCanonicalRep& rep) {
  QORCullingRender::Draw3DCanonicalRep(rep);
  if (!ShowsOutlines()) return;
  // This second way past the culling render is taken for the outlines alone. AddInstance then
  // draws them, and does nothing if no face reached the builder.
  QORRepRender::Draw3DCanonicalRep(rep);
  AddInstance(&rep);
}

std::unique_ptr<QORCullingRender> QOROutlineCullingRender::MakeHelper() const {
  return std::make_unique<QOROutlineCullingRender>(*_support);
}

void QOROutlineCullingRender::EndHelp() {
  QORCullingRender::EndHelp();
  _helperOutlines.clear();  // they live on until the frame ends
  _outlineRep = nullptr;
}

// The outlines of faces that are refined when they are drawn.

void QOROutlineCullingRender::StartDynamicInstance(const QORGraphicAttributeSet& attributes) {
  if (!Records() || !_outlineRep ||
      !_outlineRep->GetMetaObject()->IsAKindOf(QORVizVertexBufferRep::MetaObject()))
    return;
  SetDynOutlineFiltering(static_cast<QOR3DRep&>(*_outlineRep));
  constexpr unsigned WithVertexBuffer = 1, WithoutVertexBuffer = 2;
  const bool hasBuffer = static_cast<QORVizVertexBufferRep*>(_outlineRep)->GetVertexBuffer() != nullptr;
  _displayList->SetAttribute(QORVizOutlines, attributes);
  // The state is 1 or 2 while the faces of the rep are recorded; the 0 of StopDynamicInstance ends
  // it.
  _displayList->AddState(QORVizOutlines, QORDLValue::From(hasBuffer ? WithVertexBuffer : WithoutVertexBuffer),
                         QORDLOpcode::OutlineComputation);
}

void QOROutlineCullingRender::StopDynamicInstance() {
  if (Records()) _displayList->AddState(QORVizOutlines, QORDLValue::From(0), QORDLOpcode::OutlineComputation);
}

// A colour by which the driver may tell the face from its neighbours.
void QOROutlineCullingRender::RecordFaceNumber() {
  const unsigned number = ++_lastFaceNumber;
  // The lowest byte of the number goes to the top: 258, which is 0x102, becomes 0x02010000. The
  // lowest byte of the colour stays 0. Bits above the 24th are lost, so colours repeat after
  // 16777216 faces.
  const uint32_t color = (number & 0xFF) << 24 | (number >> 8 & 0xFF) << 16 | (number >> 16 & 0xFF) << 8;
  _displayList->SetAttribute(
      _currentElementType,
      {_currentAttribute.GetFirstWord() | QORGraphicAttributeSet::RGBAColor << 24, color});
}

void QOROutlineCullingRender::DrawQORVizUV3DFace(QORVizUV3DFace* face) {
  if (!ShowsOutlines()) return QORCullingRender::DrawQORVizUV3DFace(face);
  if (!Records()) return;
  if (_numbersFaces) RecordFaceNumber();
  // A numbered face is recorded even where faces aren't shown, since its colour is what tells it
  // apart. The attributes are put back afterwards, or the next geometry would carry the number.
  if (_numbersFaces || ViewMode(QORViewFaces)) QORCullingRender::DrawQORVizUV3DFace(face);
  if (_numbersFaces) _displayList->SetAttribute(_currentElementType, _currentAttribute);
  // The face itself is dealt with by now; only its outline is left out.
  if (_filtersOutlines) return;
  SaveViewpointViewport();
  _displayList->AddGeometry(QORVizOutlines, face, QORDLOpcode::VizUVFace3D);
}

HRESULT QOROutlineCullingRender::ComputeBEOnScreen(const QOR3DBoundingSphere& sphere, QORMathPoint2Df& center,
                                                   unsigned& size) {
  QOR3DViewpoint* const viewpoint = Get3DViewpoint();
  if (!viewpoint) return E_FAIL;
  const auto project = [&](const QORMathPointf& point) {
    QORMathPoint2Df pixel;
    viewpoint->ComputePixelFromModel(point, pixel, _width, _height, 0, _pixelRatioWH);
    return pixel;
  };
  center = project(sphere.GetCenter());
  const float side = project(sphere.GetCenter() + viewpoint->GetRightDirection() * sphere.GetRadius()).x;
  // The size is the radius in whole pixels and one more: a centre at 100.4 and a side at 104.9
  // give 104 - 100 + 1 = 5. Without a 3D viewpoint neither result is written.
  size = static_cast<int>(side) - static_cast<int>(center.x) + 1;
  return S_OK;
}

// Small ones go first, and those far from the centre.
void QOROutlineCullingRender::SetDynOutlineFiltering(QOR3DRep& rep) {
  constexpr float LargestAtCorner = 10;
  const QORViewpoint* const viewpoint = GetViewpoint();
  _filtersOutlines = viewpoint && viewpoint->IsAnimated() && !_numbersFaces && !_isLineDrawing;
  if (!_filtersOutlines) return;
  QORMathPoint2Df center;
  unsigned size = 0;
  ComputeBEOnScreen(rep.GetBoundingElement(), center, size);
  const float x = _width / 2, y = _height / 2;
  const float distance = std::hypot(center.x - x, center.y - y) / std::hypot(x, y);
  // The limit grows from 5 pixels at the centre to 10 at a corner. In a picture of 800 by 600, a
  // rep at (700, 300) lies 300 of 500 away, which is 0.6, and (0.6 + 1) * 0.5 * 10 = 8: a size of
  // 8 is filtered, one of 9 is kept.
  _filtersOutlines = size <= static_cast<unsigned>((distance + 1) * 0.5f * LargestAtCorner);
}
