// Each primitive becomes a record in the list that the attributes have chosen.

#include "culling/QORCullingRender.h"
#include "culling/QORDisplayList.h"
#include "drawinfo/vIVertexAssembly.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QORViewport.h"
#include "graph/QORSupportTypes.h"
#include "graph/VisAttribute.h"
#include "materials/QORGraphicMaterial.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "reps/QOR3DRep.h"
#include "reps/QORPlainReps.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "surfacic/QORServesAnyThread.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "viewpoint/QOR3DViewpoint.h"

using Code = QORDLOpcode;

// Transparent elements are drawn from back to front, rep by rep.
void QORCullingRender::PushDepth(const float* center) {
  // One depth is recorded while _depthRecorded is set, so the first primitive that gets here
  // decides it and the centres of later ones are ignored. Other element types need no order by
  // depth and leave the flag alone.
  if (_currentElementType != QORVizTransparentElements || _depthRecorded || !_currentRep) return;
  _depthRecorded = true;
  // The centre comes from the caller if it has one, else from the bounding element of a 3D rep,
  // else from the middle of a 2D box. A 2D rep without bounds keeps the default point.
  QORMathPointf point;
  if (center) {
    point = QORMathPointf(center[0], center[1], center[2]);
  } else if (_currentRep->IsA3DRep()) {
    point = static_cast<const QOR3DRep*>(_currentRep)->GetBoundingElement().GetCenter();
  } else if (const QORBoundingElement* const bounds = _currentRep->GetBoundingCube()) {
    // The cast holds because the rep is not a 3D one here. A box from xmin 2 to xmax 6 gives x =
    // 4, and z is 0 on a sheet.
    const QOR2DBoundingBox& box = static_cast<const QOR2DBoundingBox&>(*bounds);
    point = QORMathPointf((box.xmin + box.xmax) * 0.5f, (box.ymin + box.ymax) * 0.5f, 0);
  }
  // The point goes through the top matrix first and the view projection second; without a matrix
  // on the stack it is projected as it is. The z that comes out is the sort key, stored by value
  // in the state.
  QORMathPoint seen(point);
  if (const QOR4x4Matrix* const top = GetTopMatrix()) seen = *top * seen;
  seen = _viewProjection * seen;
  _displayList->AddState(QORVizTransparentElements, QORDLValue::From(static_cast<float>(seen.z)),
                         Code::Depth);
}

// Most primitives pass through here. The depth must enter the list before the geometry it belongs
// to, and with capping clippings active RecordCapped takes over, so that AddGeometry is not called
// here as well.
void QORCullingRender::Record(const void* gp, int opcode, const float* center) {
  if (!Records() || IsCutAway()) return;
  PushDepth(center);
  if (_cappingClippings > 0) return RecordCapped(gp, opcode);
  _displayList->AddGeometry(_currentElementType, const_cast<void*>(gp), opcode);
}

// Only cylinders and the search for outlines need it, and it would cost every part of a scene the inverse of
// a matrix.
const float* QORCullingRender::RecordNormalColumn() {
  // The column depends on the top matrix. PushMatrix and PopMatrix clear the pointer, and the next
  // call then computes and records a new one.
  if (_normalColumn) return _normalColumn;
  const QOR4x4Matrix* const top = GetTopMatrix();
  // The four floats live in the memory of the display list, because the states recorded below keep
  // their address and the cached pointer shares it.
  float* const column = static_cast<float*>(_displayList->AllocateElem(4 * sizeof(float)));
  (top ? *top * _viewProjection : _viewProjection).ComputeInverseTransposeThirdColumnNormalized(column);
  // All lists that may need the column get it at once. Later calls under the same matrix return
  // early, even when the element type has changed, and would leave another list without it.
  for (const int type : {QORVizVolumeOutlines, QORVizSkinOutlines, QORVizVolumes, QORVizSkins,
                         QORVizAlphaTestedElements, QORVizSparseElements}) {
    // The outline lists are numbered below QORVizVolumes and get the column only when there is an
    // outline mode.
    if (type >= QORVizVolumes || _outlineMode) _displayList->AddState(type, column, Code::NormalColumn);
  }
  return _normalColumn = column;
}

[[gnu::always_inline]] inline void QORCullingRender::RecordFace(const void* gp, int opcode,
                                                                const float* center) {
  // Without outlines a face is an ordinary record. The tests of Record are repeated below because
  // the normal column must not be computed or recorded for a face that is then dropped.
  if (!_outlineMode) return Record(gp, opcode, center);
  if (!Records() || IsCutAway()) return;
  // The column has to stand in the list before the face that reads it.
  RecordNormalColumn();
  Record(gp, opcode, center);
  // Mode 2 puts volumes and skins a second time into an outline list. Subtracting QORVizVolumes
  // turns volumes into list 0 and keeps the distance from volumes to skins, so it relies on the
  // outline lists being numbered from 0 in the same order.
  const int type = _currentElementType;
  if (_outlineMode == 2 && (type == QORVizVolumes || type == QORVizSkins))
    _displayList->AddGeometry(type - QORVizVolumes, const_cast<void*>(gp), opcode);
}

// Callers add the result to an opcode: Face3D + 2 stands for a face with a texture of two
// dimensions. The opcodes after each base must therefore stay in the order of the dimensions.
int QORCullingRender::GetTextureDimension(int forShader) const {
  if (!_currentMaterial) return 0;
  // A material without a texture counts as 0, unless it is a shader; then the caller's forShader
  // decides.
  if (!_currentMaterial->GetTexturedMaterialFlag()) return _currentMaterial->IsShader() ? forShader : 0;
  // The coordinates are looked up in the current vertex buffer, so callers set the buffer of the
  // primitive first. A textured material still gives 0 when the buffer has no coordinates or a
  // mapping function is in use.
  const bool hasCoordinates = _currentVertexBuffer && _currentVertexBuffer->GetTexturesReadOnly();
  return hasCoordinates && _currentMaterial->GetMappingFunction() == QORNoMapping
             ? _currentMaterial->GetDimTextureImage()
             : 0;
}

void QORCullingRender::SaveViewpointViewport() {
  // The view is recorded once, however many primitives ask for it. When the viewpoint or the
  // viewport is missing the flag stays clear, so a later call tries again.
  if (_viewRecorded || !_displayList) return;
  QORViewpoint* const viewpoint = GetViewpoint();
  QORViewport* const viewport = GetViewport();
  if (!viewpoint || !viewport) return;
  _viewRecorded = true;
  // Copies are recorded, so that later changes to the live objects don't reach the list. SizeOf
  // gives the size of the actual class, which may be larger than QORViewpoint, and Clone receives
  // the address of that memory. IsMalloced(0) tells the copy that it has no allocation of its own.
  QORViewpoint* viewpointCopy = static_cast<QORViewpoint*>(_displayList->AllocateElem(viewpoint->SizeOf()));
  viewpointCopy = viewpoint->Clone(&viewpointCopy);
  viewpointCopy->IsMalloced(0);
  QORViewport* viewportCopy = static_cast<QORViewport*>(_displayList->AllocateElem(viewport->SizeOf()));
  viewportCopy = viewport->Clone(&viewportCopy);
  viewportCopy->IsMalloced(0);
  // Both states are added without an element type, unlike those that go to the current list alone.
  _displayList->AddState(viewpointCopy, Code::Viewpoint);
  _displayList->AddState(viewportCopy, Code::Viewport);
}

// 3D primitives.

// Drivers may have several threads read a run of faces or lines. Before one of a host's class the run ends,
// by a state that only tubes look at.
void QORCullingRender::SetApart(const QORGraphicPrimitive& gp) {
  if (QORServesAnyThread(&gp) || !Records()) return;
  // Pending colours go first, for the same reason as with cylinders. The value 0 differs from the
  // facings 1 and 2 that cylinders record in this place.
  _displayList->UpdateStateInheritAttribute(_currentElementType);
  _displayList->AddValue(_currentElementType, 0);
}

void QORCullingRender::Draw3DMarker(QOR3DMarkerGP& gp) {
  if (!Has(NoMarkerElements)) Record(&gp, Code::Marker3D);
}

void QORCullingRender::Draw3DLine(QOR3DLineGP& gp) {
  // Record would drop a line that is cut away, but by then SetApart would have ended the run for
  // nothing. Hence the test up here.
  if (Has(NoLineicElements) || IsCutAway()) return;
  SetApart(gp);
  Record(&gp, Code::Line3D);
}

void QORCullingRender::Draw3DIndexedLine(QOR3DIndexedLineGP& gp) {
  if (!Has(NoLineicElements)) Record(&gp, Code::IndexedLine3D);
}

void QORCullingRender::Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) {
  if (!Has(NoLineicElements)) Record(&gp, Code::BufferedIndexedLine3D);
}

void QORCullingRender::Draw3DEdge(QOR3DEdgeGP& gp) {
  if (Has(NoLineicElements) || IsCutAway()) return;
  // The buffer becomes current before the edge is recorded, so that the shared state is in place
  // when the edge is read.
  SetCurrentVertexBuffer(gp.GetVertexBuffer());
  // Objects of exactly this class can't come from a host, so they skip the question that SetApart
  // asks.
  if (!QORIsExactly<QOR3DEdgeGP>(gp)) SetApart(gp);
  Record(&gp, Code::Edge3D);
}

// A whole array becomes one addition to the list. Since this goes past Record, its tests and the
// depth have to be repeated here.
void QORCullingRender::Draw3DEdges(QOR3DEdgeGP** gps, int count, int) {
  if (Has(NoLineicElements) || !Records() || IsCutAway()) return;
  // These edges are recorded with no current buffer; one left from an earlier primitive must not
  // apply to them.
  SetCurrentVertexBuffer(nullptr);
  PushDepth(nullptr);
  for (int i = 0; i < count; ++i) SetApart(*gps[i]);
  _displayList->AddGeometries(_currentElementType, reinterpret_cast<void**>(gps), count, Code::Edge3D);
}

void QORCullingRender::Draw3DBufferedEdge(QOR3DEdgeGP& gp) {
  if (Has(NoLineicElements)) return;
  SetCurrentVertexBuffer(gp.GetVertexBuffer());
  Record(&gp, Code::BufferedEdge3D);
}

void QORCullingRender::Draw3DFace(QOR3DFaceGP& gp) {
  // Tested before anything changes, so that a face that is cut away neither switches the vertex
  // buffer nor ends a run.
  if (IsCutAway()) return;
  SetCurrentVertexBuffer(gp.GetVertexBuffer());
  // A shader without a texture gets the opcode for two dimensions only if the buffer has both
  // texture coordinates and UV. With both the face is recorded as Face3D + 2, and with one of them
  // missing as Face3D + 0.
  const bool feedsShader = _currentMaterial && _currentVertexBuffer &&
                           _currentVertexBuffer->GetTexturesReadOnly() &&
                           _currentVertexBuffer->GetUVReadOnly();
  if (!QORIsExactly<QOR3DFaceGP>(gp)) SetApart(gp);
  // The centre of the face's own sphere is used for the depth, which is closer than the centre of
  // the whole rep.
  RecordFace(&gp, Code::Face3D + GetTextureDimension(feedsShader ? 2 : 0), gp.GetSphereCenter());
}

void QORCullingRender::Draw3DBufferedFace(QOR3DFaceGP& gp, int index) {
  SetCurrentVertexBuffer(gp.GetVertexBuffer());
  if (!Records()) return;
  // A record holds a pointer and an opcode and has no room for the index, which therefore goes
  // ahead as a state of its own.
  RecordState(QORDLValue::From(index), Code::BufferIndex);
  // Shaders count as two dimensions here whatever the buffer holds, unlike in Draw3DFace.
  RecordFace(&gp, Code::BufferedFace3D + GetTextureDimension(2), gp.GetSphereCenter());
}

void QORCullingRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  if (IsCutAway()) return;
  SetCurrentVertexBuffer(gp.GetVertexBuffer());
  if (!QORIsExactly<QOR3DPlanarFaceGP>(gp)) SetApart(gp);
  RecordFace(&gp, Code::PlanarFace3D + GetTextureDimension(2), gp.GetSphereCenter());
}

// Which of its two caps looks at the eye.
int QORCullingRender::GetFacing(QOR3DCylinderGP& gp) {
  // The sign of axis * (column - column[3] * first point) tells the side. With axis (0, 0, 1),
  // first point (0, 0, 2) and column (0, 0, 5, 1) it is 5 - 2 = 3, so the answer is 1; with column
  // (0, 0, 1, 1) it is -1, so the answer is 2. When column[3] is 0, as in a parallel view, the
  // position of the cylinder drops out.
  float *points, *normals, axis[3], unitAxis[3];
  int count;
  gp.Get(&points, &count, &normals, axis, unitAxis);
  // This call may also add states to the lists, so GetFacing is no mere query and must run only
  // when something is being recorded.
  const float* const column = RecordNormalColumn();
  const QORMathVectorf along(axis), base = count > 0 ? QORMathVectorf(points) : QORMathVectorf();
  return along * QORMathVectorf(column) - column[3] * (along * base) >= 0 ? 1 : 2;
}

void QORCullingRender::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  // Has to come before GetFacing, which writes to the display list.
  if (!Records()) return;
  const int facing = GetFacing(gp);
  // The replay keeps this value where it keeps colours: those come first.
  _displayList->UpdateStateInheritAttribute(_currentElementType);
  _displayList->AddValue(_currentElementType, facing);
  // In mode 2 RecordTube puts the cylinder into the outline list too, and there it needs its
  // facing just as much.
  if (_outlineMode == 2) _displayList->AddValue(QORVizVolumeOutlines, facing);
  RecordTube(gp, Code::Cylinder3D);
}

void QORCullingRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  if (Records()) RecordTube(gp, Code::CurvedPipe3D);
}

void QORCullingRender::RecordTube(const QOR3DBoundingGP& gp, int opcode) {
  // Unlike RecordFace, the second record always goes to the outlines of volumes, whatever the
  // current element type is.
  Record(&gp, opcode, gp.GetSphereCenter());
  if (_outlineMode == 2)
    _displayList->AddGeometry(QORVizVolumeOutlines, const_cast<QOR3DBoundingGP*>(&gp), opcode);
}

void QORCullingRender::Draw3DMirror(QOR3DMirrorGP& gp) {
  RecordFace(&gp, Code::Mirror3D);
}

void QORCullingRender::DrawDynamicGP(QORDynamicGP& gp) {
  // In the main dialog the primitive goes to the transparent list whatever the current element
  // type, and NoDynamicElements doesn't hide it. Elsewhere it follows the attributes like other
  // primitives. Either way the view is recorded first.
  if (!_mainDialog) {
    if (Has(NoDynamicElements) || !Records()) return;
    SaveViewpointViewport();
    return Record(&gp, Code::DynamicGP);
  }
  SaveViewpointViewport();
  if (Records()) _displayList->AddGeometry(QORVizTransparentElements, &gp, Code::DynamicGP);
}

void QORCullingRender::DrawOOCPointCloudGP(QOR3DOOCPointCloudGP& gp) {
  // Goes to the volumes whatever the attributes have chosen, so the current element type is not
  // consulted.
  if (_displayList) _displayList->AddGeometry(QORVizVolumes, &gp, Code::OOCPointCloud);
}

void QORCullingRender::DrawLightSource(QOR3DLightSourceGP& gp) {
  if (_displayList) _displayList->AddGeometry(QORVizLightSources, &gp, Code::LightSource);
}

// Its edges are recorded as such, and need no search for outlines.
void QORCullingRender::Draw3DCanonicalRep(QOR3DCanonicalRep& rep) {
  // It has nothing but faces and edges.
  if (_cutSide == QORBallSide::Outside && _elementTypeMode == 0 && !Draws2DMode() && !_furtive) return;
  // When the rep has draw information and there is a manager for GPU storage, this path replaces
  // the walk through its primitives below.
  if (IsVDrawInfoEnabled() && GetGPUStorageManager() && rep.GetDrawInformation())
    return vImplDrawableUtils::RenderDrawInformation(*this, rep);
  // The mode is put back afterwards, so that the reps that follow search for outlines as before.
  const int wasOn = ViewMode(QORViewOutlines);
  SetViewMode(QORViewOutlines, 0);
  QORRepRender::Draw3DCanonicalRep(rep);
  SetViewMode(QORViewOutlines, wasOn);
}

// Batches.

void QORCullingRender::SetVertexAssembly(const vIVertexAssembly* assembly) {
  QORRepRender::SetVertexAssembly(assembly);
  // The list remembers an assembly for each element type. Setting the same one again adds nothing,
  // while a change of element type compares with what that list had last.
  if (!_displayList || _displayList->GetCurVAssembly(_currentElementType) == assembly) return;
  _displayList->SetCurVAssembly(_currentElementType, assembly);
  RecordState(const_cast<vIVertexAssembly*>(assembly), Code::VertexAssembly);
  // Options follow their assembly, and a null assembly sets them back to 0.
  SetDrawInfoShaderOption(assembly ? assembly->GetShaderOptionsFlags() : 0);
}

void QORCullingRender::SetDrawInfoShaderOption(unsigned option) {
  RecordState(QORDLValue::From(option), Code::ShaderOption);
}

void QORCullingRender::PushSimpleDraw(const vIndexBufferRange& range) {
  // A range has a meaning only together with an assembly, so without one in the list of the
  // current element type it is dropped. The address of the range is handed on, not a copy made
  // here.
  if (_displayList && _displayList->GetCurVAssembly(_currentElementType)) Record(&range, Code::SimpleDraw);
}

void QORCullingRender::PushDrawWithGP(const vIndexBufferRange& range, QORGraphicPrimitive&,
                                      const QORVizMetaClass&) {
  // The primitive and its class play no part: the range alone is recorded.
  PushSimpleDraw(range);
}

// Packed primitives.

QORVizVertexBuffer* QORCullingRender::SetCurrentVertexBuffer(QORVizVertexBuffer* buffer) {
  // Many primitives in a row share a buffer, and then no state changes. Null counts as a buffer
  // like any other, so going back to none is recorded too.
  if (buffer == _currentVertexBuffer) return buffer;
  if (_displayList) _displayList->SetSharedState(QORDisplayList::VertexBuffer, buffer);
  return QORRepRender::SetCurrentVertexBuffer(buffer);
}

void QORCullingRender::DrawQORViz3DFace(QORViz3DFace* face) {
  // With 0 a shader without a texture gets the plain opcode.
  RecordFace(face, Code::VizFace3D + GetTextureDimension(0));
}

void QORCullingRender::DrawQORViz3DEdge(QORViz3DEdge* edge) {
  if (!Has(NoLineicElements)) Record(edge, Code::VizEdge3D);
}

void QORCullingRender::DrawQORViz3DLine(QORViz3DLine* line) {
  if (!Has(NoLineicElements)) Record(line, Code::VizLine3D);
}

void QORCullingRender::DrawQORViz3DMarker(QORViz3DMarker* marker) {
  if (!Has(NoMarkerElements)) Record(marker, Code::VizMarker3D);
}

void QORCullingRender::DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker* marker) {
  Record(marker, Code::VizIndexedMarker3D);
}

void QORCullingRender::DrawQORVizUV3DFace(QORVizUV3DFace* face) {
  RecordWithView(face, Code::VizUVFace3D);
}

void QORCullingRender::DrawQORVizUV3DEdge(QORVizUV3DEdge* edge) {
  RecordWithView(edge, Code::VizUVEdge3D);
}

// Only a refined line depends on the view.
void QORCullingRender::DrawQORVizUV3DLine(QORVizUV3DLine* line) {
  if (_refinement == 0) return QORRepRender::DrawQORVizUV3DLine(line);
  RecordWithView(line, Code::VizUVLine3D);
}

void QORCullingRender::RecordWithView(const void* gp, int opcode) {
  // Comes first so that no copies of the view are made for a primitive that isn't recorded.
  if (!Records()) return;
  SaveViewpointViewport();
  Record(gp, opcode);
}

void QORCullingRender::DrawPrimitiveSet(QORVizPrimitiveSet* set) {
  RecordWithView(set, Code::PrimitiveSet);
}

void QORCullingRender::DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) {
  if (!Has(NoDynamicElements)) RecordWithView(&primitive, Code::VizDynamicPrimitive);
}

// What the attributes don't say must not come from the primitive before.
void QORCullingRender::DrawVisPrimitive(VisPrimitive& primitive) {
  if (!Records()) return;
  // Without current attributes each read fails and the primitive is recorded with no states of its
  // own. The value may be used only when the read succeeds.
  const auto read = [this](_VisAttributeID id, _VisDataType type, void* value) {
    return _currentVisAttribute && SUCCEEDED(_currentVisAttribute->GetValue(id, type, value));
  };
  // One variable serves three reads in turn, so each value has to be passed on before the next
  // read.
  unsigned number = 0;
  const bool hasPointType = read(VisAttributeID_PointType, VisDataType_UInt32, &number);
  if (hasPointType) SetPointTypeAttribute(number);
  const bool hasPointSize = read(VisAttributeID_PointSize, VisDataType_UInt32, &number);
  if (hasPointSize) SetPointSizeAttribute(static_cast<float>(number));
  const bool hasInstances = read(VisAttributeID_InstanceCount, VisDataType_UInt32, &number);
  if (hasInstances) {
    // A count alone is enough; the buffer is optional. It is asked for only when there is a count.
    SetCurrentVisAttributeNumInstance(number);
    VisRawBuffer* buffer = nullptr;
    if (read(VisAttributeID_InstanceBuffer, VisDataType_Pointer, &buffer) && buffer) {
      SetCurrentVisAttributeInstanceBuffer(buffer);
      buffer->Release();  // it lives on until the frame ends
    }
  }
  // The states above precede the record and the resets below follow it, so they enclose just this
  // primitive. What was not set is not reset.
  RecordFace(&primitive, Code::NewPrimitive);
  if (hasPointType) SetPointTypeAttribute(0);
  if (hasPointSize) SetPointSizeAttribute(0);
  if (!hasInstances) return;
  // Both are cleared even if no buffer was found, which does no more than repeat null.
  SetCurrentVisAttributeNumInstance(0);
  SetCurrentVisAttributeInstanceBuffer(nullptr);
}

void QORCullingRender::DrawVisGPGPUPrimitive(VisGPGPUPrimitive& primitive) {
  // Goes to AddGPGPU, with no element type, rather than into one of the lists of elements.
  if (_displayList) _displayList->AddGPGPU(&primitive, Code::GPGPUPrimitive);
}

void QORCullingRender::DrawQORVizVoxel(QORVizVoxelGP* gp) {
  QOR3DViewpoint* const viewpoint = Get3DViewpoint();
  if (!_displayList || !viewpoint) return;
  // The records below don't pass through Record, so the depth is added here.
  PushDepth(nullptr);
  // A voxel takes four records with the same opcode, in a fixed order: primitive, eye, sight
  // direction, pixel size. The replay can tell them apart only by that order. Eye and direction
  // are duplicated because the viewpoint may move on.
  for (void* const value :
       {static_cast<void*>(gp), static_cast<void*>(_displayList->Duplicate(viewpoint->GetOrigin())),
        static_cast<void*>(_displayList->Duplicate(viewpoint->GetSightDirection())),
        QORDLValue::From(_pixelSize)}) {
    _displayList->AddGeometry(_currentElementType, value, Code::Voxel);
  }
}

// 2D primitives.

void QORCullingRender::Draw2DMarker(QOR2DMarkerGP& gp) {
  if (!Has(NoMarkerElements)) Record(&gp, Code::Marker2D);
}

void QORCullingRender::Draw2DRectangle(QOR2DRectangleGP& gp) {
  // A filled rectangle is more than its lines and stays when lines are hidden.
  if (!Has(NoLineicElements) || gp.IsFilled()) Record(&gp, Code::Rectangle2D);
}

void QORCullingRender::Draw2DQuadStrip(QOR2DQuadStripGP& gp) {
  Record(&gp, Code::QuadStrip2D);
}

void QORCullingRender::Draw2DGeometricText(QOR2DGeometricTextGP& gp) {
  if (Has(NoDynamicElements) || !Records()) return;
  int length;
  const char16_t* text;
  QORFont* font;
  QOR2DGeomTextAttributeSet* attributes;
  QOR2DGeomTextBoundingBox* box;
  gp.Get(length, text, font, attributes, box);
  // The draw render gets the number before the first text.
  if (!_characterCount) {
    // The state holds the address of one number in the list, which grows after the state is
    // recorded. Texts of 5 and 7 characters leave 12 there, and the replay reads that total at the
    // first text.
    _characterCount = _displayList->Duplicate(0);
    _displayList->AddState(_currentElementType, _characterCount, Code::TextCounter);
  }
  *_characterCount += length;
  RecordWithView(&gp, Code::GeometricText2D);
}
