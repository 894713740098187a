/*
 * Replays a recorded display list on a render: a list is two parallel arrays that give each record
 * an opcode and a value, and the opcode says how to read the value. DrawDL resets the render and
 * starts a walk, in which Run drops what Traits, the dialog or the ray tracer rule out and hands
 * the rest to ReplayPrimitive or ReplayState. Matrices stack further renders on the first, and
 * records act on the top one. The walk may go backwards: clipping in several passes jumps to a
 * marked record, with marks and states kept in the render.
 */
#include "drawing/QORDisplayListReplay.h"

#include <algorithm>
#include <array>
#include <utility>

#include "Math/QORMathPoint.h"
#include "System/QORFatalError.h"
#include "culling/QORDisplayList.h"
#include "culling/QORMultipipe.h"
#include "drawinfo/vIndexBufferRange.h"
#include "filters/VisClipPlaneDesc.h"
#include "filters/l_QORVisClippingSectionsFilter.h"
#include "filters/l_QORVisClippingSphereFilter.h"
#include "filters/l_QORVisClippingVolumesFilter.h"
#include "filters/l_QORVisCurveClippingFilter.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORShownOnPath.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORVisMaterialApplication.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

using Opcode = QORDLOpcode;

namespace {

// Values of a material record that are no materials.
constexpr intptr_t NoMaterial = 1;
// Changes nothing by itself, so a material directly before it must still be set.
constexpr intptr_t SameMaterial = 2;

// Compared with the furtive state as a whole number, not as bits.
constexpr int ClippingFurtive = 3;

// Primitives that clipping sections cut.
bool IsCut(int opcode) {
  // Rests on the order of the opcodes: what lies below Mirror3D, or from DynamicGP to ArcCircle2D,
  // counts as geometry, save the two records named first. A new opcode placed in either range
  // makes HasGeometryBefore answer true for it.
  return opcode != Opcode::LightSource && opcode != Opcode::ShaderOption &&
         (opcode < Opcode::Mirror3D || (opcode >= Opcode::DynamicGP && opcode <= Opcode::ArcCircle2D));
}

// Circumstances under which a record is left out, and what else the replay must know of its kind.
enum Trait : uint8_t {
  // The first four bits are tested against GetCircumstances, and a record is left out if they
  // share one. IsPrimitive and UpdatesPass do not occur there and only steer the walk.
  Interrupted = 1,       // the draw is out of time
  InOtherWindow = 2,     // within a bracket that is not for this slave window
  BelowOtherWindow = 4,  // and under a matrix that began there
  Suppressed = 8,        // the driver wants no geometry
  IsPrimitive = 16,
  UpdatesPass = 32  // FxUpdatePass comes first
};

// Built at compile time and indexed by opcode; 0 means that no circumstance drops the record. The
// order of the statements matters: a later plain assignment replaces what a range has set, while
// |= adds to it.
constexpr auto Traits = [] {
  std::array<uint8_t, Opcode::GPGPUPrimitive> traits{};
  // Both ends are included, as the fill runs to one past last.
  const auto set = [&](int first, int last, int bits) { std::fill(&traits[first], &traits[last] + 1, bits); };
  constexpr int Geometry = Interrupted | InOtherWindow, State = Interrupted | BelowOtherWindow;
  constexpr int Drawn = Geometry | Suppressed | IsPrimitive;

  set(Opcode::Marker3D, Opcode::NewPrimitive, Drawn);
  set(Opcode::Marker2D, Opcode::ArcCircle2D, Drawn);
  set(Opcode::BufferedEdge3D, Opcode::CurvedPipe3D, Drawn | UpdatesPass);
  for (const int opcode : {Opcode::Edge3D, Opcode::PrimitiveSet, Opcode::NewPrimitive, Opcode::Polygon2D})
    traits[opcode] |= UpdatesPass;
  // Without Suppressed, so these are replayed even when the driver wants no geometry.
  for (const int opcode : {Opcode::LightSource, Opcode::VizUVLine3D, Opcode::Voxel})
    traits[opcode] = Geometry | IsPrimitive;
  traits[Opcode::VizUVEdge3D] = Geometry | IsPrimitive | UpdatesPass;
  traits[Opcode::VizIndexedMarker3D] = Interrupted | IsPrimitive;
  // Not a primitive by its traits, so it goes by way of ReplayState to ReplayBatchState.
  traits[Opcode::SimpleDraw] = Suppressed;

  set(Opcode::Reference, Opcode::OutlineComputation, State);
  set(Opcode::BufferIndex, Opcode::VertexBuffer, Geometry);
  set(Opcode::NewMaterial, Opcode::MaterialApplication, 0);
  traits[Opcode::TextCounter] = Geometry | Suppressed;
  for (const int opcode :
       {Opcode::Refinement, Opcode::RepViewMode, Opcode::BeginSlaveWindow, Opcode::EndSlaveWindow})
    traits[opcode] = Interrupted;
  set(Opcode::PushTextureMatrix, Opcode::RenderingMode, BelowOtherWindow);
  traits[Opcode::Depth] = BelowOtherWindow;
  set(Opcode::PointType, Opcode::PointSize, State);
  set(Opcode::BeginSurfacicRep, Opcode::EndSurfacicRep, State);
  set(Opcode::EndScissor, Opcode::ClippingSpheres, Geometry);
  traits[Opcode::OnPath] = traits[Opcode::MarkStep] = traits[Opcode::ImposedLook] = State;
  return traits;
}();

// The search for outlines knows no textures: the code of a textured primitive becomes the plain one.
int WithoutTexture(int opcode) {
  // The two opcodes after each of these are its versions with a 1D and a 2D texture, so Face3D + 2
  // comes back as Face3D.
  for (const int plain : {Opcode::Face3D, Opcode::VizFace3D, Opcode::BufferedFace3D, Opcode::PlanarFace3D,
                          Opcode::Cylinder3D, Opcode::CurvedPipe3D})
    if (opcode == plain + 1 || opcode == plain + 2) return plain;
  return opcode;
}

// The casts are unchecked: T must be the type that was recorded with the opcode.
template <class T>
T* To(void* value) {
  return static_cast<T*>(value);
}
template <class T>
T& As(void* value) {
  return *static_cast<T*>(value);
}

unsigned GetClippingFlags(int opcode, void* filter) {
  // Without a filter there are no flags, and IsClippingAllowed gets 0, as for an opcode not listed
  // here.
  if (!filter) return 0;
  switch (opcode) {
    case Opcode::ClippingSections:
    case Opcode::EndClippingSections:
    case Opcode::ElementSections:
    case Opcode::EndElementSections:
      return As<l_QORVisClippingSectionsFilter>(filter).GetClippingDescFlags();
    case Opcode::ClippingVolumes:
    case Opcode::EndClippingVolumes:
      return As<l_QORVisClippingVolumesFilter>(filter).GetClippingDescFlags();
    case Opcode::ClippingSpheres:
    case Opcode::EndClippingSpheres:
      return As<l_QORVisClippingSphereFilter>(filter).GetClippingDescFlags();
    case Opcode::CurveClipping:
    case Opcode::EndCurveClipping:
      return As<l_QORVisCurveClippingFilter>(filter).GetClippingDescFlags();
  }
  return 0;
}

// A highlight is cut where the element itself is.
QORVizElementType GetTypeForCuts(QORVizElementType type) {
  return type == QORVizHighlightedEdges      ? QORVizEdges
         : type == QORVizHighlightedElements ? QORVizDefaultElements
                                             : type;
}

// Numbers are decoded by QORDLValue, in contrast to a record such as TextCounter, whose value is
// read as a pointer to an int.
int Int(const void* value) {
  return QORDLValue::ToInt(value);
}
unsigned Unsigned(const void* value) {
  return QORDLValue::ToUnsigned(value);
}
float Float(const void* value) {
  return QORDLValue::ToFloat(value);
}

}  // namespace

// Draws the part of the list that belongs to one type of element. The first walk starts with an
// empty cutFaces; where highlighted elements lie in cuts that are spared them, IsOfOtherWalk notes
// their indices there instead of drawing them. If it has noted some, a second walk draws just
// those with the cuts in force. State records are replayed in both walks, so the resets come
// before each.
void QORDrawRender::DrawDL(QORDisplayList& displayList, QORVizElementType type) {
  if (!_support) return;
  _elementType = type;
  if ((_hasTypeFilter && _typeFilter[type] == 1) || !displayList.ContainsGeometry(type)) return;
  const auto replay = [&](std::set<int>& cutFaces) {
    _normalColumn = nullptr;
    _alphaTransparency = false;
    ForgetToldLook();  // colours go by the type
    // Another list ended with what its last element wanted.
    ActivateRefinement(0);
    SetShownOnPath(QORNotOnPath);
    // SetRepViewMode overwrites this member of the render it runs on, so it is put back after the
    // walk.
    const int viewMode = _viewMode;
    QORDisplayListReplay(*this, type, cutFaces).Run(displayList);
    // MarkStep records are dropped once time is up, so the step could otherwise stay where the
    // walk broke off.
    if (type == QORVizHighlightedEdges || type == QORVizEdges)
      SetMarkStep(QORMarkEnds);  // also when the draw was out of time
    _viewMode = viewMode;
    SetImposedLook({});
  };
  std::set<int> cutFaces;
  replay(cutFaces);
  // The set is no longer empty, and this is what makes the constructor choose the second walk.
  if (!cutFaces.empty()) replay(cutFaces);
}

// _drawsCutFaces is fixed here, before Run adds to the set, so the first walk does not turn into
// the second halfway. The bottom entry of renderStack is the render itself, without a matrix, and
// PopMatrix asserts that it stays. The view is moved along with the matrices only if the render
// does not do so itself and has both an unmoved viewpoint and an unmoved viewport.
QORDisplayListReplay::QORDisplayListReplay(QORDrawRender& render, QORVizElementType type,
                                           std::set<int>& cutFaces)
    : _render(render),
      _type(type),
      _viewMode(render._viewMode),
      renderStack{{&render}},
      _cutFaces(cutFaces),
      _drawsCutFaces(!cutFaces.empty()),
      _movesView(!render._movesViews && render.GetUnmovedViewpoint() && render.GetUnmovedViewport()) {}

// Handlers may change _index during the loop. As the loop then steps on by one, a jump to record i
// goes on with i + 1; to replay a record again, one must move to the one before it.
void QORDisplayListReplay::Run(QORDisplayList& displayList) {
  const QORSupport& support = *_render._support;
  QOR3DViewpoint* const viewpoint = _render.Get3DViewpoint();
  // Only the main 3D viewpoint, and only with the timer in use, can run out of time; elsewhere
  // GetCircumstances does not ask for it.
  _isTimed = viewpoint && viewpoint->IsMain3DViewpoint() && support.GetUseTimer();
  // Edges cost more than they tell while the view moves over shaded faces.
  if (_isTimed && _type == QORVizEdges && support.ViewMode(QORViewFaces) &&
      !support.ViewMode(QORViewMonochromeFaces))
    return;

  _slaveWindow = QORMultipipe::GetSlaveWindowIndex(support);
  _geometryState = displayList.ContainsGeometry(_type);
  _count = displayList.GetNbElem(_type);
  _opcodes = displayList.GetTypes(_type, 0);
  _values = displayList.GetList(_type, 0);
  for (_index = 0; _index < _count; MoveTo(_index + 1)) {
    if (_index % 8 == 0) {  // as many values as a cache line holds
      // Looks 128 records ahead, or less near the end: at record 960 of 1000 it asks for 1000, one
      // past the last. A prefetch is only a hint and does not fault there.
      const int ahead = std::min(_count - _index, 128);
      __builtin_prefetch(_opcodes + ahead);
      __builtin_prefetch(_values + ahead);
    }
    const int opcode = *_opcodes;
    // The cast makes a negative opcode a huge number, so one comparison rejects both ends. It must
    // come first, because IsLeftOut indexes Traits with the opcode too.
    if (static_cast<size_t>(opcode) >= Traits.size() || IsHidden(opcode, *_values)) continue;
    const int traits = Traits[opcode];
    // Asked anew for each record, because records themselves open and close brackets and time may
    // run out between two of them.
    if (traits & GetCircumstances()) continue;
    if (traits & UpdatesPass) FxUpdatePass(true);
    // IsOfOtherWalk does more than answer, it also notes the index. The test before it is
    // therefore no mere shortcut: outside spared cuts a primitive must not be noted, or it would
    // wait for the second walk.
    if (!(traits & IsPrimitive))
      ReplayState(opcode, *_values);
    else if ((_sparingCuts == 0 && !_drawsCutFaces) || !IsOfOtherWalk())
      ReplayPrimitive(_type < QORVizLightSources ? WithoutTexture(opcode) : opcode, *_values);
  }
}

// Tells whether a primitive is left to the other walk. If the first walk noted records 4 and 7,
// the second gets false for these two and true for the rest.
bool QORDisplayListReplay::IsOfOtherWalk() {
  if (_drawsCutFaces) return !_cutFaces.contains(_index);
  // Overlays are not put off: they are drawn in the first walk, without the spared cuts.
  if (_render._toldAttribute.GetType() == QORTypeOverlay) return false;
  _cutFaces.insert(_index);
  return true;
}

// _skipping holds bits of Trait as well, so it can be joined with the wishes of the driver and the
// timer, and Run tests them together with one &.
int QORDisplayListReplay::GetCircumstances() const {
  return _skipping | (_render._geometrySuppressed ? Suppressed : 0) |
         (_isTimed && _render._support->IsReplayInterrupted(_type) ? Interrupted : 0);
}

// Keeps the index and both pointers in step, forwards or backwards. Changing _index alone would
// pair it with the opcode and value of another record.
void QORDisplayListReplay::MoveTo(int index) {
  _opcodes += index - _index;
  _values += index - _index;
  _index = index;
}

// It counts for each record of a frame: nearly always it ends here.
bool QORDisplayListReplay::IsHidden(int opcode, const void* value) const {
  return (_dialog != 0 || _render._rayTracingHide | _render._rayTracingExclusive) && IsLeftOut(opcode, value);
}

// The ray tracer knows nothing of it.
bool QORDisplayListReplay::IsMarked() const {
  using Set = QORGraphicAttributeSet;
  return _render._toldAttribute.Has(Set::Highlighted) || _render._toldAttribute.Has(Set::Lowlighted);
}

bool QORDisplayListReplay::IsLeftOut(int opcode, const void* value) const {
  // While a filtered dialog is open, everything is dropped but the Dialog record with 0. Without
  // that exception the end would be dropped too and the rest of the list would stay hidden.
  if (_dialog != 0 && _render._dialogFilter && !(opcode == Opcode::Dialog && Int(value) == 0)) return true;
  // Here states are still replayed and only geometry is left out. Suppressed is tested beside
  // IsPrimitive because SimpleDraw and TextCounter have only the former. Marked geometry is drawn
  // all the same.
  if (_render._rayTracingExclusive && _render._rayTraced == QORDrawRenderState::RayTraced::States)
    return Traits[opcode] & (IsPrimitive | Suppressed) && !IsMarked();
  // RayTracingFilter must get through, as it is the record that lifts the hiding.
  return (_render._rayTracingHide || _render._rayTracingExclusive) && opcode != Opcode::RayTracingFilter;
}

// Opcodes without a case here go on to ReplayWithView, and one without a case there draws nothing.
void QORDisplayListReplay::ReplayPrimitive(int opcode, void* value) {
  QORDrawRender& render = Current();
  switch (opcode) {
    case Opcode::LightSource:
      return render.DrawLightSource(As<QOR3DLightSourceGP>(value));
    case Opcode::Marker3D:
      return render.Draw3DMarker(As<QOR3DMarkerGP>(value));
    case Opcode::VizMarker3D:
      return render.DrawQORViz3DMarker(To<QORViz3DMarker>(value));
    case Opcode::VizIndexedMarker3D:
      return render.DrawQORVizIndexed3DMarker(To<QORVizIndexed3DMarker>(value));
    case Opcode::Line3D:
      return render.Draw3DLine(As<QOR3DLineGP>(value));
    case Opcode::VizLine3D:
      return render.DrawQORViz3DLine(To<QORViz3DLine>(value));
    case Opcode::IndexedLine3D:
      return render.Draw3DIndexedLine(As<QOR3DIndexedLineGP>(value));
    case Opcode::BufferedIndexedLine3D:
      return render.Draw3DBufferedIndexedLine(As<QOR3DIndexedLineGPVBO>(value));
    case Opcode::Edge3D:
      return render.Draw3DEdge(As<QOR3DEdgeGP>(value));
    case Opcode::VizEdge3D:
      return render.DrawQORViz3DEdge(To<QORViz3DEdge>(value));
    case Opcode::BufferedEdge3D:
      return render.Draw3DBufferedEdge(As<QOR3DEdgeGP>(value));
    case Opcode::Face3D:
      return render.Draw3DFace(As<QOR3DFaceGP>(value));
    case Opcode::Face3D + 1:
      return render.Draw3DFace1DTexture(As<QOR3DFaceGP>(value));
    case Opcode::Face3D + 2:
      return render.Draw3DFace2DTexture(As<QOR3DFaceGP>(value));
    case Opcode::VizFace3D:
      return render.DrawQORViz3DFace(To<QORViz3DFace>(value));
    case Opcode::VizFace3D + 1:
      return render.DrawQORViz3DFace1DTexture(To<QORViz3DFace>(value));
    case Opcode::VizFace3D + 2:
      return render.DrawQORViz3DFace2DTexture(To<QORViz3DFace>(value));
    case Opcode::BufferedFace3D:
      // A buffer index serves one face: the exchange resets it to -1, so the next buffered face
      // does not inherit it unless a BufferIndex record comes first.
      return render.Draw3DBufferedFace(As<QOR3DFaceGP>(value), std::exchange(_bufferIndex, -1));
    case Opcode::BufferedFace3D + 1:
      return render.Draw3DBufferedFace1DTexture(As<QOR3DFaceGP>(value), std::exchange(_bufferIndex, -1));
    case Opcode::BufferedFace3D + 2:
      return render.Draw3DBufferedFace2DTexture(As<QOR3DFaceGP>(value), std::exchange(_bufferIndex, -1));
    case Opcode::PlanarFace3D:
      return render.Draw3DPlanarFace(As<QOR3DPlanarFaceGP>(value));
    case Opcode::PlanarFace3D + 1:
      return render.Draw3DPlanarFace1DTexture(As<QOR3DPlanarFaceGP>(value));
    case Opcode::PlanarFace3D + 2:
      return render.Draw3DPlanarFace2DTexture(As<QOR3DPlanarFaceGP>(value));
    case Opcode::Cylinder3D:
      return render.Draw3DCylinder(As<QOR3DCylinderGP>(value), renderStack.back().value);
    case Opcode::Cylinder3D + 1:
      return render.Draw3DCylinder1DTexture(As<QOR3DCylinderGP>(value), renderStack.back().value);
    case Opcode::Cylinder3D + 2:
      return render.Draw3DCylinder2DTexture(As<QOR3DCylinderGP>(value), renderStack.back().value);
    case Opcode::CurvedPipe3D:
      return render.Draw3DCurvedPipe(As<QOR3DCurvedPipeGP>(value));
    case Opcode::CurvedPipe3D + 1:
      return render.Draw3DCurvedPipe1DTexture(As<QOR3DCurvedPipeGP>(value));
    case Opcode::CurvedPipe3D + 2:
      return render.Draw3DCurvedPipe2DTexture(As<QOR3DCurvedPipeGP>(value));
    case Opcode::Voxel:
      return DrawVoxel(value);
    case Opcode::NewPrimitive:
      return render.DrawVisPrimitive(As<VisPrimitive>(value));
    case Opcode::Marker2D:
      return render.Draw2DMarker(As<QOR2DMarkerGP>(value));
    case Opcode::Line2D:
      return render.Draw2DLine(As<QOR2DLineGP>(value));
    case Opcode::Rectangle2D:
      return render.Draw2DRectangle(As<QOR2DRectangleGP>(value));
    case Opcode::Polygon2D:
      return render.Draw2DPolygon(As<QOR2DPolygonGP>(value));
    case Opcode::QuadStrip2D:
      return render.Draw2DQuadStrip(As<QOR2DQuadStripGP>(value));
    default:
      return ReplayWithView(opcode, value);
  }
}

// What may measure itself by the view gets it as it lies from there.
void QORDisplayListReplay::ReplayWithView(int opcode, void* value) {
  QORDrawRender& render = Current();
  // To move it takes as long as to draw a small set, of which only refined primitives look at it.
  const bool isMoved = _movesView && (opcode != Opcode::PrimitiveSet || render.GetRefinement() != 0);
  // Done at the first primitive that needs it after a matrix was pushed or popped; later ones
  // under the same matrix share the result.
  if (isMoved && _movedViewIsStale) MoveView();
  QORViewpoint* const viewpoint = isMoved ? _movedView.viewpoint : _viewpoint;
  QORViewport* const viewport = isMoved ? _movedView.viewport : _viewport;
  // The casts are unchecked: the primitives below that take a 3D view count on the list having
  // given one.
  auto* const viewpoint3D = static_cast<QOR3DViewpoint*>(viewpoint);
  auto* const viewport3D = static_cast<QOR3DViewport*>(viewport);
  switch (opcode) {
    case Opcode::VizUVLine3D:
      return render.DrawQORVizUV3DLine(To<QORVizUV3DLine>(value), viewpoint3D, viewport3D);
    case Opcode::VizUVEdge3D:
      return render.DrawQORVizUV3DEdge(To<QORVizUV3DEdge>(value), viewpoint3D, viewport3D);
    case Opcode::VizUVFace3D:
      if (_type == QORVizOutlines)
        return render.DrawQORVizUV3DFace_Outline(To<QORVizUV3DFace>(value), viewpoint3D, viewport3D);
      return render.DrawQORVizUV3DFace(To<QORVizUV3DFace>(value));
    case Opcode::DynamicGP:
      return render.DrawDynamicGP(As<QORDynamicGP>(value), viewpoint, viewport);
    case Opcode::VizDynamicPrimitive:
      return render.DrawQORVizDynamicPrimitive(As<QORVizDynamicPrimitive>(value), viewpoint, viewport);
    case Opcode::PrimitiveSet:
      return render.DrawPrimitiveSet(To<QORVizPrimitiveSet>(value), viewpoint3D, viewport3D);
    case Opcode::GeometricText2D:
      return render.Draw2DGeometricText(As<QOR2DGeometricTextGP>(value), viewpoint, viewport);
    case Opcode::ArcEllipse2D:
      return render.Draw2DArcEllipse(As<QOR2DArcEllipseGP>(value), viewpoint, viewport);
    case Opcode::ArcCircle2D:
      return render.Draw2DArcCircle(As<QOR2DArcCircleGP>(value), viewpoint, viewport);
  }
}

// That of the frame: the one that is recorded lies where the first of them stands.
void QORDisplayListReplay::MoveView() {
  // Computed afresh from the bottom of the stack and applied to the unmoved view of the frame, so
  // nothing adds up over repeated moves.
  QOR4x4Matrix inSpace;
  QOR3x3Matrix onSheet;
  for (const Level& level : renderStack) {
    // A deeper matrix multiplies from the left: with A pushed first and B within it, B stands to
    // the left of A. Matrices on the sheet are gathered apart in the same way, and the bottom
    // level has neither.
    if (level.inSpace) inSpace = *level.inSpace * inSpace;
    if (level.onSheet) onSheet = *level.onSheet * onSheet;
  }
  _movedView.Move(*_render.GetUnmovedViewpoint(), _render.GetUnmovedViewport(), inSpace, onSheet);
  _movedViewIsStale = false;
}

// The eye's point, its sight and the scale follow in records of their own.
void QORDisplayListReplay::DrawVoxel(void* value) {
  // Three records must follow: in a list of 10, a voxel at 6 reads 7 to 9, while one at 7 draws
  // nothing.
  if (_index + 3 >= _count) return;
  Current().ImmediateDrawVoxelTree(To<QORVizVoxelGP>(value), To<QORMathPointf>(_values[1]),
                                   To<QORMathDirectionf>(_values[2]), Float(_values[3]));
  // Steps over the three records just read, which would otherwise be replayed under their own
  // opcodes. It comes after the draw, since _values moves too.
  MoveTo(_index + 3);
}

// What has no case here is sorted by the order of the opcodes: those from EndScissor on belong to
// clipping, the others go to ReplayRareState and from there to the material or the batch switch.
// An opcode unknown to the last switch is passed over silently.
void QORDisplayListReplay::ReplayState(int opcode, void* value) {
  QORDrawRender& render = Current();
  switch (opcode) {
    case Opcode::PushMatrix:
    case Opcode::PushMatrix2D:
      return PushMatrix(opcode, value);
    case Opcode::PopMatrix:
      return PopMatrix();
    case Opcode::NormalColumn:
      render._normalColumn = To<float>(value);
      return;
    case Opcode::AttributeColor:
    case Opcode::Facing:
      // Kept with the level, so after PopMatrix the value of the outer level counts again.
      // SetAttribute passes it as the second word, so it must come before the Attribute record it
      // belongs to.
      renderStack.back().value = Int(value);
      return;
    case Opcode::Attribute:
      return SetAttribute(Int(value));
    case Opcode::ImposedLook:
      // Remembered because PopMatrix may have to impose it again on the render it returns to.
      _imposed = To<QORImposedLook>(value);
      return render.SetImposedLook(*_imposed);
    case Opcode::VertexBuffer:
      render.SetCurrentVertexBuffer(To<QORVizVertexBuffer>(value));
      return;
    case Opcode::BufferIndex:
      _bufferIndex = Int(value);
      return;
    case Opcode::Reference:
      render._reference = Int(value);
      return;
    case Opcode::TextCounter:
      render._geomTextNumber = As<int>(value);
      return;
    case Opcode::Refinement:
      return render.ActivateRefinement(Unsigned(value));
    case Opcode::OnPath:
      return render.SetShownOnPath(static_cast<QORShownOnPath>(Int(value)));
    case Opcode::MarkStep:
      return render.SetMarkStep(static_cast<QORMarkStep>(Int(value)));
    case Opcode::Quality:
      return render.SetQuality(Float(value));
    case Opcode::ToleranceScale:
      render._toleranceScale = QORDLValue::ToToleranceScale(value);
      return;
    case Opcode::Viewpoint:
      _viewpoint = To<QORViewpoint>(value);
      return;
    case Opcode::Viewport:
      _viewport = To<QORViewport>(value);
      return;
    case Opcode::PointType:
      return render.SetCurrentVisAttributePointType(Unsigned(value));
    case Opcode::PointSize:
      return render.SetCurrentVisAttributePointSize(Float(value));
    case Opcode::AlphaFilterRatio:
      return render.SetAlphaFilterValue(Float(value));
    case Opcode::Dialog:
      return SetDialog(Int(value));
    case Opcode::RayTracingFilter:
      return FilterRayTracing(Int(value));
    default:
      if (opcode >= Opcode::EndScissor)
        ReplayClipping(opcode, value);
      else
        ReplayRareState(opcode, value);
  }
}

void QORDisplayListReplay::ReplayRareState(int opcode, void* value) {
  QORDrawRender& render = Current();
  switch (opcode) {
    case Opcode::PolygonMode:
      return render.SetPolygonMode(Int(value));
    case Opcode::PolygonOffset:
      return render.SetPolygonOffset(Int(value));
    case Opcode::ClippingMode:
      return render.SetClippingMode(Int(value));
    case Opcode::AllElementInZMode:
      return render.SetAllElementInZMode(Int(value));
    case Opcode::Furtive:
      render._furtive = Int(value);
      return;
    case Opcode::ColorMask:
      return render.SetColorMask(Int(value));
    case Opcode::BackFaceCullingMode:
      return render.SetBackFaceCullingMode(Unsigned(value));
    case Opcode::TwoSidedLightingMode:
      return render.SetTwoSidedLightingMode(Unsigned(value));
    case Opcode::RepViewMode:
      return SetRepViewMode(Int(value));
    case Opcode::OutlineComputation:
      return render.ActivateOutlineComputation(Unsigned(value));
    case Opcode::RenderingMode:
      return render.SetRenderingMode(Unsigned(value));
    case Opcode::WorldScale:
      return render.SetWorldScale(As<QORMathVector>(value));
    case Opcode::Depth:
      return render.SetCurrentDepth(Float(value));
    case Opcode::DrawLayer:
      return render.SetDrawLayer(Int(value));
    case Opcode::DrawPriority:
      return render.SetDrawPriority(static_cast<unsigned short>(Unsigned(value)));
    case Opcode::GeomIndex:
      return render.SetDrawGeomIndex(Unsigned(value));
    case Opcode::RepLayerNumber:
      return render.SetRepLayerNumber(Int(value));
    case Opcode::BeginSlaveWindow:
    case Opcode::EndSlaveWindow:
      return SkipSlaveWindow(opcode == Opcode::BeginSlaveWindow, Int(value));
    case Opcode::BeginSurfacicRep:
      render._solid = To<QORDLSolid>(value);
      return render.BeginDrawSurfacicRep();
    case Opcode::EndSurfacicRep:
      return render.EndDrawSurfacicRep();
    default:
      // Material records must stay together in this range of opcodes, or they would end in
      // ReplayBatchState and have no effect.
      if (opcode >= Opcode::Material && opcode <= Opcode::UVAssociation)
        ReplayMaterialState(opcode, value);
      else
        ReplayBatchState(opcode, value);
  }
}

void QORDisplayListReplay::ReplayMaterialState(int opcode, void* value) {
  QORDrawRender& render = Current();
  switch (opcode) {
    case Opcode::Material:
      return SetMaterial(value);
    case Opcode::NewMaterial:
      return render.SetCurrentVisMaterial(To<VisMaterial>(value));
    case Opcode::MaterialApplication:
      return render.SetCurrentVisMaterialApplication(To<VisMaterialApplication>(value));
    case Opcode::PushTextureMatrix:
      return render.PushTextureMatrix(As<QOR4x4Matrix>(value));
    case Opcode::PopTextureMatrix:
      return render.PopTextureMatrix();
    case Opcode::UVTransform:
      return render.SetUVTransform(To<float>(value));
    case Opcode::IBLParameters:
      return render.SetIBLParameters(To<QORMaterialIBLParameters>(value));
    case Opcode::LightingProperties: {
      const auto& properties = As<QORDLLightingProperties>(value);
      return render.SetLightingProperties(properties.value, properties.flags);
    }
    case Opcode::ChannelTexture: {
      const auto& channel = As<QORDLChannelTexture>(value);
      return render.SetChannelTexture(channel.channel, channel.texture);
    }
    case Opcode::PushDecal: {
      // A record without a decal has nothing to push, and its null value must not be made a
      // reference.
      if (!value) return;
      const auto& decal = As<QORDLDecal>(value);
      return render.PushDecal(decal.projector, decal.material, decal.matrix, decal.placement);
    }
    case Opcode::PopDecal:
      return render.PopDecal(To<QORDecalProjector>(value));
    case Opcode::UVAssociation: {
      // Two 32-bit numbers lie in the value itself, not behind it: 0x0000000300000001 gives 1 as
      // the first and 3 as the second.
      const uint64_t association = reinterpret_cast<uintptr_t>(value);
      return render.SetUVAssoc(static_cast<unsigned>(association), static_cast<unsigned>(association >> 32));
    }
  }
}

// Geometry in the storage of a graphics device.
void QORDisplayListReplay::ReplayBatchState(int opcode, void* value) {
  QORDrawRender& render = Current();
  switch (opcode) {
    case Opcode::VertexAssembly:
      return render.SetVertexAssembly(To<const vIVertexAssembly>(value));
    case Opcode::ShaderOption:
      return render.SetDrawInfoShaderOption(Unsigned(value));
    case Opcode::SimpleDraw:
      return render.PushSimpleDraw(As<vIndexBufferRange>(value));
    case Opcode::BeginMultipleDraw:
      return render.BeginMultipleDraw();
    case Opcode::EndMultipleDraw:
      return render.EndMultipleDraw();
    case Opcode::OOCPointCloud:
      return render.DrawOOCPointCloudGP(As<QOR3DOOCPointCloudGP>(value));
    case Opcode::InstanceCount:
      return render.SetCurrentVisAttributeNumInstance(Unsigned(value));
    case Opcode::InstanceBuffer:
      return render.SetCurrentVisAttributeInstanceBuffer(To<VisRawBuffer>(value));
    case Opcode::BoneTransformations:
      return render.SetCurrentVisAttributeBoneTransformationBuffer(To<VisRawBuffer>(value));
    case Opcode::BoneCount:
      return render.SetCurrentVisAttributeNumBone(Unsigned(value));
    case Opcode::BonePositions:
      return render.SetCurrentVisAttributeBonePositionsBuffer(To<VisRawBuffer>(value));
    case Opcode::BoneInstanceCount:
      return render.SetCurrentVisAttributeNumBoneInstance(Unsigned(value));
    case Opcode::IndirectDrawCount:
      return render.SetCurrentDrawIndirectDrawCount(Unsigned(value));
    case Opcode::IndirectDrawBuffer:
      return render.SetCurrentDrawIndirectBuffer(To<VisRawBuffer>(value));
  }
}

// Starts a level on which the following records act until PopMatrix. There is none if FxUpdatePass
// gives 0, or if the walk had passed the record before a rewind: after RewindTo at record 40,
// _rewoundFrom is 41, and pushes up to 40 start no level.
void QORDisplayListReplay::PushMatrix(int opcode, void* value) {
  const bool isPushed = FxUpdatePass(false) != 0 && _index >= _rewoundFrom;
  // Noted even without a level, so that the matching PopMatrix knows whether it has one to take
  // off.
  isPushedMatrixStack.push_back({isPushed});
  if (!isPushed) return;
  const bool isInSpace = opcode == Opcode::PushMatrix;
  QORRender* const currentRender = isInSpace ? Current().PushMatrix(As<QOR4x4Matrix>(value))
                                             : Current().PushMatrix(As<QOR3x3Matrix>(value));
  QORAssertFatal(currentRender);
  renderStack.push_back({static_cast<QORDrawRender*>(currentRender),
                         isInSpace ? To<QOR4x4Matrix>(value) : nullptr,
                         isInSpace ? nullptr : To<QOR3x3Matrix>(value)});
  _movedViewIsStale = true;
  // This matrix began within the skipped bracket, so records with BelowOtherWindow are dropped
  // from here until the stack is back at _skipDepth.
  if (_skipping) _skipping |= BelowOtherWindow;
}

void QORDisplayListReplay::PopMatrix() {
  QORAssertFatal(!isPushedMatrixStack.empty());
  const bool wasPushed = isPushedMatrixStack.back();
  isPushedMatrixStack.pop_back();
  if (!wasPushed) return;
  // Taken before pop_back: afterwards Current is the outer render, whose PopMatrix needs the inner
  // one.
  QORDrawRender* const render = &Current();
  renderStack.pop_back();
  _movedViewIsStale = true;
  QORAssertFatal(!renderStack.empty());
  Current().PopMatrix(render);
  // A copy may have learnt since what is imposed.
  if (_imposed && render != &Current()) Current().SetImposedLook(*_imposed);
  // If the bracket began at depth 2, a push makes 3 and its pop brings back 2: the bracket's own
  // matrix is gone, and only InOtherWindow remains.
  if (_skipping && renderStack.size() == _skipDepth) _skipping = InOtherWindow;
}

// Within a skipped bracket an attribute is only kept, each replacing the one before, until
// SkipSlaveWindow sets the last at the end.
void QORDisplayListReplay::SetAttribute(int firstWord) {
  if (_skipping)
    _skippedAttribute = QORGraphicAttributeSet(firstWord, renderStack.back().value);
  else
    Current().SetCurrentAttribute(firstWord, renderStack.back().value);
}

// What follows the bracket counts on the last attributes within it.
void QORDisplayListReplay::SkipSlaveWindow(bool begin, int window) {
  // The record names the window that must leave the bracket out: with 2 recorded, slave window 2
  // skips it and the others take no notice.
  if (window != _slaveWindow) return;
  // Emptied at both ends, so attributes from an earlier bracket do not reach a later one. A first
  // word of 0 means that no attribute was kept, and then nothing is set.
  const QORGraphicAttributeSet skipped = std::exchange(_skippedAttribute, {0, 0});
  if (!begin && skipped.GetFirstWord() != 0)
    Current().SetCurrentAttribute(skipped.GetFirstWord(), skipped.GetSecondWord());
  _skipping = begin ? InOtherWindow : 0;
  _skipDepth = renderStack.size();
}

// What an assembly imposes on edges depends on the faces beside them. Materials may come from above the rep.
void QORDisplayListReplay::SetRepViewMode(int mode) {
  constexpr int Shown = QORViewFaces | QORViewEdges | QORViewMaterials | QORViewMonochromeFaces;
  QORDrawRender& render = Current();
  // A negative mode goes back to the view mode the render had when the replay was built.
  // SetRepViewMode of the render still gets the negative number itself.
  const int shown = mode < 0 ? _viewMode : mode;
  // Only the four bits of Shown are replaced; the rest of the view mode stays.
  render._viewMode = (render._viewMode & ~Shown) | (shown & Shown);
  render.SetRepViewMode(_type, mode);
  render.TellLook();  // the next element may have the same attributes
}

void QORDisplayListReplay::SetMaterial(void* value) {
  if (_render._materialLock == 1 || FxUpdatePass(false) == 0) return;
  // Changing a shader is dear: of several materials in a row only the last one counts.
  const bool isReplaced = _index + 1 < _count && _opcodes[1] == Opcode::Material && QORGetShaderMode();
  // If SameMaterial follows, this one counts after all. For A, B, SameMaterial in shader mode: A
  // is passed over, B is set, and the last record changes nothing.
  if (isReplaced && reinterpret_cast<intptr_t>(_values[1]) != SameMaterial) return;
  const intptr_t code = reinterpret_cast<intptr_t>(value);
  if (code == SameMaterial) return;
  // Leaves the lists of channels as they were, unlike a null value, which goes on to ListChannels
  // and gives channel 0 with set 0.
  if (code == NoMaterial) return Current().SetCurrentMaterial(nullptr);
  Current().SetCurrentMaterial(To<QORGraphicMaterial>(value));
  ListChannels(To<QORGraphicMaterial>(value));
}

// Tells the driver which channels and sets of texture coordinates the material uses.
void QORDisplayListReplay::ListChannels(const QORGraphicMaterial* material) {
  // Adds to both lists at once, so that entry i of one belongs to entry i of the other.
  const auto append = [this](int channel, int set) {
    _render._channels.Append(channel);
    _render._textureCoordinateSets.Append(set);
  };
  const QORVisMaterialApplication* const application =
      material ? material->GetMaterialApplication() : nullptr;
  const bool isShader = material && material->IsShader();
  const bool usesShaders = (isShader || application) && QORGetShaderMode();
  // A shader that has a material application, while shader mode is off: the lists stay as they
  // are, so this must come before they are emptied.
  if (isShader && application && !usesShaders) return;
  _render._channels.RemoveAll();
  _render._textureCoordinateSets.RemoveAll();
  if (!usesShaders) return append(0, 0);
  // The application is not null here: without a shader, usesShaders can only be true because of
  // it.
  if (!isShader) return append(application->GetChannel(), application->GetTexCoordSet());
  for (const int channel : {0, 1, 2}) append(channel, channel);
}

void QORDisplayListReplay::SetDialog(int dialog) {
  // For a list whose ContainsGeometry answer is 1 or less, dialog records have no effect, neither
  // hiding nor transparency.
  if (_geometryState <= 1) return;
  _dialog = dialog;
  // With the filter on, IsLeftOut hides what the dialog encloses; otherwise it is drawn with alpha
  // transparency until the record with 0.
  if (_render._dialogFilter) return;
  Current().SetAlphaTransparency(dialog);
  _render._alphaTransparency = dialog != 0;
}

void QORDisplayListReplay::FilterRayTracing(int mode) {
  enum { ShowAll, HideBoundingGPs, HideAll, BeginRayTraced, EndRayTraced };
  // The bracket is noted ahead of the test below, whatever that test says. Otherwise an end could
  // be missed and _rayTracingExclusive would stay set.
  if (mode == BeginRayTraced || mode == EndRayTraced)
    _render._rayTracingExclusive =
        mode == BeginRayTraced && _render._rayTraced != QORDrawRenderState::RayTraced::Everything;
  if (!_render._rayTracingFilter || GetCircumstances() & (Interrupted | BelowOtherWindow)) return;
  // Lifts both kinds of hiding. The filter for bounding primitives is a switch of the top render,
  // while _rayTracingHide is kept in the first one, where IsHidden looks for it.
  if (mode == ShowAll) _render._rayTracingHide = Current()._boundingGPFilter = false;
  if (mode == HideBoundingGPs) Current()._boundingGPFilter = true;
  if (mode == HideAll) _render._rayTracingHide = true;
}

// Clipping. Faces are always clipped, what is painted over them as the filter's flags say.

bool QORDisplayListReplay::IsSpared(int opcode, void* value) {
  const QORVizElementType type = GetTypeForCuts(_type);
  // The second walk spares no cut, since it is there to draw with cuts what the first walk put
  // off.
  if (type < QORViz2DModeElements || _drawsCutFaces) return false;
  // Read at the start and again at the end of a cut: if _furtive changed between the two, the
  // answers could differ and _sparingCuts would not come back to 0.
  const bool isFurtive = Current()._furtive == ClippingFurtive;
  const bool arePlanes = opcode == Opcode::ClippingPlanes || opcode == Opcode::EndClippingPlanes;
  return arePlanes ? !QORDrawRender::IsClippingPlanesAllowed(type, To<VisClipPlaneDesc>(value), isFurtive)
                   : !QORDrawRender::IsClippingAllowed(type, GetClippingFlags(opcode, value), isFurtive);
}

// Scissors are dealt with first, as IsSpared has no say in them. A spared cut is neither begun nor
// ended on the render.
void QORDisplayListReplay::ReplayClipping(int opcode, void* value) {
  QORDrawRender& render = Current();
  switch (opcode) {
    case Opcode::Scissor:
      return render.DrawScissor(To<float>(value), render.GetCurrentAttribute());
    case Opcode::EndScissor:
      return render.EndDrawScissor();
    case Opcode::SetScissor:
      return render.SetScissor(As<QORScissorStruct>(value));
    case Opcode::UnsetScissor:
      return render.UnsetScissor();
  }
  if (IsSpared(opcode, value)) {
    const bool isEnd = opcode < Opcode::Scissor;  // the first that begins one
    // A depth, as spared cuts can nest: with two open it is 2, and primitives are noted until both
    // have ended. For other types the cut is left out without noting anything, so they have no
    // second walk.
    if (_type == QORVizHighlightedElements) _sparingCuts += isEnd ? -1 : 1;
    return;
  }
  switch (opcode) {
    case Opcode::ClippingPlanes:
      return render.DrawClippingPlanes(To<float>(value));
    case Opcode::EndClippingPlanes:
      return EndPlanes(To<float>(value));
    case Opcode::ClippingSections:
      return BeginSections(To<l_QORVisClippingSectionsFilter>(value));
    case Opcode::EndClippingSections:
      return EndSections(To<l_QORVisClippingSectionsFilter>(value));
    case Opcode::ElementSections:
      return BeginElementSections(To<l_QORVisClippingSectionsFilter>(value));
    case Opcode::EndElementSections:
      return EndElementSections(To<l_QORVisClippingSectionsFilter>(value));
    case Opcode::ClippingVolumes:
      return render.DrawClippingVolumes(To<l_QORVisClippingVolumesFilter>(value));
    case Opcode::EndClippingVolumes:
      return render.EndDrawClippingVolumes(To<l_QORVisClippingVolumesFilter>(value));
    case Opcode::ClippingSpheres:
      return render.DrawClippingSpheres(To<l_QORVisClippingSphereFilter>(value));
    case Opcode::EndClippingSpheres:
      return render.EndDrawClippingSpheres(To<l_QORVisClippingSphereFilter>(value));
    case Opcode::CurveClipping:
      return render.DrawCurveClipping(To<l_QORVisCurveClippingFilter>(value));
    case Opcode::EndCurveClipping:
      return render.EndDrawCurveClipping();
  }
}

void QORDisplayListReplay::EndPlanes(float* planes) {
  FxUpdatePass(false);
  QORDrawRender& render = Current();
  if (render._planesMark < 0) return render.EndDrawClippingPlanes(planes);
  render.DrawClippingPlanesPass2(planes);
  // A mark of 0 or more asks for a second pass. With the mark at 5 and this record at 12, the walk
  // goes on at 6; the exchange has reset the mark to -1, so the next arrival at 12 ends the
  // planes.
  MoveTo(std::exchange(render._planesMark, -1));
}

// The passes of clipping sections. Without a second pass: Sections, and ElementsDone behind the sections of
// elements.
namespace {

// The order counts, as EndElementSections takes the states from Elements on as its own. Plain
// sections with a second pass go from Idle to Sections, SecondPass and back to Idle.
enum SectionsState { Idle, Sections, SecondPass, Elements, ElementsAgain, ElementsFirstSide, ElementsDone };
// Both marks are negative, so they cannot be taken for the index of a record. This one says that
// no sections are open, the next that sections are open but none of an element.
constexpr int NoSections = -2;  // a mark, like the next
constexpr int NoElementSections = -1;

}  // namespace

// Looks ahead from the record that begins a bracket to its matching end, so that no passes are
// spent on an empty one.
bool QORDisplayListReplay::HasGeometryBefore(int opcode, bool orImpositions) const {
  // nested counts further brackets of the same kind: in begin, begin, end, primitive, end, the
  // first end takes it from 1 to 0, and the search goes on to the primitive and returns true.
  // Without a matching end it runs to the end of the list.
  for (int i = 1, nested = 0; i < _count - _index; ++i) {
    if (_opcodes[i] == *_opcodes) ++nested;
    if (_opcodes[i] == opcode && nested-- == 0) break;
    if (IsCut(_opcodes[i])) return true;
    if (orImpositions && _opcodes[i] == Opcode::ImposedLook) return true;
  }
  return false;
}

// The matrices up to here are in force already.
void QORDisplayListReplay::RewindTo(int index) {
  // PushMatrix compares its index with this. It must be set before MoveTo changes _index.
  _rewoundFrom = _index + 1;
  MoveTo(index);
}

void QORDisplayListReplay::BeginSections(l_QORVisClippingSectionsFilter* filter) {
  int& mark = _render._sectionsMark;
  int& state = _render._sectionsState;
  // Sections within others have one pass.
  if (mark != NoSections && !Current().IsClippingSectionsPass2Activated()) {
    // EndSections puts this filter back. The entry also tells it that the end it meets belongs to
    // inner sections, not to those with the mark.
    _outerSections.push_back(Current()._sectionsFilter);
    return Current().DrawClippingSections(filter);
  }
  if (mark != NoSections || state != Idle || !HasGeometryBefore(Opcode::EndClippingSections, false)) return;
  mark = _index;
  Current().DrawClippingSections(filter);
  // mark refers to the member of the render, which is why it is set before the call and looked at
  // again after it: if it has been reset there, the state stays Idle.
  state = mark == NoSections ? Idle : Sections;
}

void QORDisplayListReplay::EndSections(l_QORVisClippingSectionsFilter* filter) {
  int& mark = _render._sectionsMark;
  int& state = _render._sectionsState;
  if (!_outerSections.empty()) {
    Current().EndDrawClippingSections(filter);
    Current()._sectionsFilter = _outerSections.back();
    return _outerSections.pop_back();
  }
  if (mark == NoSections || (state != Sections && state != SecondPass && state != ElementsDone)) return;
  // First arrival at the end with a second pass wanted: if the sections began at 10, the walk goes
  // on at 11 without beginning them again. The next arrival finds SecondPass and ends them.
  // ElementsDone ends them at once.
  if (state == Sections && Current().IsClippingSectionsPass2Activated()) {
    Current().DrawClippingSectionsPass2(filter);
    MoveTo(mark);
    state = SecondPass;
    return;
  }
  Current().EndDrawClippingSections(filter);
  mark = NoSections;
  state = Idle;
}

void QORDisplayListReplay::BeginElementSections(l_QORVisClippingSectionsFilter* filter) {
  int& mark = _render._sectionsMark;
  int& state = _render._sectionsState;
  // In state SecondPass the sections of elements are passed over. ElementsDone lets a further
  // element within the same sections begin its own.
  if (mark == NoSections || (state != Sections && state != Elements && state != ElementsDone)) return;
  if (!HasGeometryBefore(Opcode::EndElementSections, true)) {
    mark = NoElementSections;
    return;
  }
  mark = _index;
  // With a second pass this runs twice for one bracket: the flag is true at the first arrival and
  // false after the rewind, which comes back in state Elements.
  Current().DrawSubClippingSections(filter, state != Elements);
  state = state == Elements ? ElementsAgain : Elements;
}

// With a second pass the bracket is walked four times. If it begins at 20 and ends at 30, the
// first arrival at 30 moves to 19, so 20 is replayed and sets ElementsAgain. The second and third
// move to 20 and go on at 21, as ElementsFirstSide and then ElementsDone. The fourth ends it.
// Without a second pass the first arrival does.
void QORDisplayListReplay::EndElementSections(l_QORVisClippingSectionsFilter* filter) {
  int& mark = _render._sectionsMark;
  int& state = _render._sectionsState;
  // Passes over the end of a bracket that was not begun: the mark is then negative or the state
  // lies before Elements.
  if (mark < 0 || state < Elements) return;
  if (state == ElementsDone || !Current().IsClippingSectionsPass2Activated()) {
    Current().EndDrawSubClippingSections(filter);
    mark = NoElementSections;
    state = ElementsDone;
  } else if (state == Elements) {
    // One record further back than in the other branch, because here the begin record itself must
    // be replayed.
    RewindTo(mark - 1);
  } else {
    // The flag is true in the first of the two calls and false in the second, so it must be read
    // before the state moves on.
    Current().DrawSubClippingSectionsPass2(filter, state == ElementsAgain);
    RewindTo(mark);
    state = state == ElementsAgain ? ElementsFirstSide : ElementsDone;
  }
}
