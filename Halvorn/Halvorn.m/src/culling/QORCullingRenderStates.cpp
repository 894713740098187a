// Matrices and drawing states that the culling render passes on through the display list.

#include <algorithm>
#include <cstdlib>

#include "culling/QORCullingRender.h"
#include "culling/QORDisplayList.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QORViewport.h"
#include "graph/QORRep.h"
#include "graph/QORShownOnPath.h"
#include "support/QORSupport.h"
#include "viewpoint/QORViewpoint.h"

namespace {

// The value of _elementTypeMode for which RecordPolygon covers the lists from QORVizFirstPriority
// to QORVizFurtiveElements instead of the display list's own range.
constexpr int PriorityTypes = 2;

// Whether this is the rep's own matrix, which nobody writes while lists refer to it.
bool StaysPlaced(const QORRep& rep, const QOR4x4Matrix& matrix) {
  // Compares addresses, not values: an equal matrix elsewhere could change or vanish while the
  // list still refers to it.
  return rep.GetPlacement() == &matrix;
}

// Polygon offsets that impose themselves until one with either bit comes.
enum PolygonOffset { RestoredOffset = 1 << 28, ImposedOffset = 1 << 29 };

}  // namespace

// Into the list of the next element.
void QORCullingRender::RecordState(void* value, int opcode) {
  if (_displayList) _displayList->AddState(_currentElementType, value, opcode);
}

void QORCullingRender::RecordStateOfAll(void* value, int opcode) {
  if (_displayList) _displayList->AddState(value, opcode);
}

// Matrices.

QORRender* QORCullingRender::PushMatrix(QOR4x4Matrix& matrix) {
  // The stack of the base class is pushed even without a display list, since GetTopMatrix serves
  // queries too.
  QORRepRender::PushMatrix(matrix);
  if (!_displayList) return this;
  // The cached column belongs to the old matrix. If it stayed, RecordNormalColumn would return it
  // for primitives under the new one.
  _normalColumn = nullptr;
  if (_outlineMode) {
    for (const int type : {QORVizVolumeOutlines, QORVizSkinOutlines}) {
      // The outline lists keep their own sequence of matrices, and each gets a copy in the list's
      // memory.
      _displayList->AddSpecialGeometry(type, _displayList->Duplicate(matrix), QORDLOpcode::PushMatrix);
    }
  }
  // The flag is true just for the rep's own placement.
  _displayList->PushMatrix(matrix, _currentRep && StaysPlaced(*_currentRep, matrix));
  return this;
}

QORRender* QORCullingRender::PushMatrix(QOR3x3Matrix& matrix) {
  const QORViewport* const viewport = GetUnmovedViewport();
  if (viewport && viewport->Is3D()) {
    // On a 3D viewport a flat matrix becomes one in space and takes the path above. inSpace is a
    // local whose address can't be the rep's placement, so StaysPlaced is false for it, as it has
    // to be.
    QOR4x4Matrix inSpace = ToSpace(matrix);
    return PushMatrix(inSpace);
  }
  QORRepRender::PushMatrix(matrix);
  if (!_displayList) return this;
  _displayList->PushMatrix(matrix);
  return this;
}

void QORCullingRender::PopMatrix(QORRender* render) {
  // A pop without a push is ignored, which keeps the lists from getting more pops than pushes.
  if (GetMatrixDepth() == 0) return;
  // Read before the base class pops, while the entry is still on top, and made current again once
  // the list has its own pop.
  const QORGraphicAttributeSet attributes = GetTopAttribute();
  QORRepRender::PopMatrix(render);
  if (!_displayList) return;
  _normalColumn = nullptr;
  if (_outlineMode) {
    // Mirrors PushMatrix: the outline lists must get a pop for each push, or later outlines would
    // be placed by the wrong matrix.
    for (const int type : {QORVizVolumeOutlines, QORVizSkinOutlines}) {
      _displayList->AddSpecialState(type, nullptr, QORDLOpcode::PopMatrix);
    }
  }
  _displayList->PopMatrix();
  SetCurrentAttribute(attributes);
}

int QORCullingRender::GetCurrentMatrix(QOR4x4Matrix& matrix) {
  const QOR4x4Matrix* const top = GetTopMatrix();
  // An empty stack gives a default matrix, and the result is 0 in either case.
  matrix = top ? *top : QOR4x4Matrix();
  return 0;
}

void QORCullingRender::SetWorldScale(const QORMathVector& scale) {
  if (_displayList) _displayList->AddSpecialGeometry(_displayList->Duplicate(scale), QORDLOpcode::WorldScale);
  QORRepRender::SetWorldScale(scale);
}

void QORCullingRender::PushReference() {
  QORRepRender::PushReference();
  // Recorded after the base class has moved the depth, so that the reference now on top is the one
  // that goes into the list. PopReference does the same and thereby brings back the one below.
  RecordReference();
}

void QORCullingRender::PopReference() {
  QORRepRender::PopReference();
  RecordReference();
}

void QORCullingRender::RecordReference() {
  // Lists of 3D elements take no references.
  if (!_displayList || _displayList->GetDisplayListType() == DisplayList3D) return;
  // The cast turns a negative depth into a huge number, so this one comparison refuses depths both
  // below and above the range.
  if (static_cast<size_t>(_referenceDepth) >= _references.size()) return;
  _displayList->AddSpecialState(QORDLValue::From(_references[_referenceDepth]), QORDLOpcode::Reference);
}

// Textures.

void QORCullingRender::PushTextureMatrix(QOR4x4Matrix& matrix) {
  // The display list is tested here although RecordStateOfAll does so too, because Duplicate needs
  // it first. PopTextureMatrix has the same condition, so pushes and pops match as long as the
  // outline mode doesn't change between them.
  if (_displayList && !_outlineMode)
    RecordStateOfAll(_displayList->Duplicate(matrix), QORDLOpcode::PushTextureMatrix);
}

void QORCullingRender::PopTextureMatrix() {
  if (_displayList && !_outlineMode) RecordStateOfAll(nullptr, QORDLOpcode::PopTextureMatrix);
}

void QORCullingRender::SetUVTransform(const float* transform) {
  // Four floats are read from transform and copied, so the caller may reuse its array at once.
  if (_displayList && !_outlineMode)
    RecordStateOfAll(_displayList->DuplicateElem(transform, 4 * sizeof(float)), QORDLOpcode::UVTransform);
}

// Other states.

void QORCullingRender::PushToleranceScale(float scale) {
  QORRepRender::PushToleranceScale(scale);
  RecordStateOfAll(QORDLValue::FromToleranceScale(scale), QORDLOpcode::ToleranceScale);
}

void QORCullingRender::PopToleranceScale(float scale) {
  QORRepRender::PopToleranceScale(scale);
  // The same opcode as for a push: the list is told the scale to go back to, not that something
  // was popped. The caller must therefore pass the scale that applies from now on.
  RecordStateOfAll(QORDLValue::FromToleranceScale(scale), QORDLOpcode::ToleranceScale);
}

void QORCullingRender::SetPolygonMode(int mode) {
  if (_displayList) _displayList->SetSharedState(QORDisplayList::PolygonMode, QORDLValue::From(mode));
}

void QORCullingRender::SetInside(int inside) {
  // Without a display list _inside stays as it was; otherwise the first call with a list could be
  // taken for a repetition and be lost. Nothing is recorded when the support finds the inside by
  // itself.
  if (inside == _inside || !_displayList || _support->HasDrawFeature(QORFindsInside)) return;
  _inside = inside;
  _displayList->SetSharedState(QORDisplayList::Inside, QORDLValue::From(inside));
}

void QORCullingRender::SetPolygonOffset(int offset) {
  // While an imposed offset is in force, a plain one such as 3 is dropped. An offset with the
  // RestoredOffset bit gets through, and as it lacks the other bit, plain offsets count again
  // after it.
  if (!(offset & (ImposedOffset | RestoredOffset)) && _polygonOffset & ImposedOffset) return;
  RecordStateOfAll(QORDLValue::From(offset), QORDLOpcode::PolygonOffset);
  QORRepRender::SetPolygonOffset(offset);
}

void QORCullingRender::SetClippingMode(int mode) {
  RecordStateOfAll(QORDLValue::From(mode), QORDLOpcode::ClippingMode);
}

void QORCullingRender::SetRenderingMode(unsigned mode) {
  RecordStateOfAll(QORDLValue::From(mode), QORDLOpcode::RenderingMode);
}

void QORCullingRender::SetDrawLayer(int layer) {
  RecordStateOfAll(QORDLValue::From(layer), QORDLOpcode::DrawLayer);
}

void QORCullingRender::SetDrawGeomIndex() {
  // Takes no argument: what is recorded is _drawOrder as it stands at the call.
  if (_displayList) _displayList->SetSharedState(QORDisplayList::GeomIndex, QORDLValue::From(_drawOrder));
}

void QORCullingRender::SetRepLayerNumber(int layer) {
  RecordStateOfAll(QORDLValue::From(layer), QORDLOpcode::RepLayerNumber);
}

void QORCullingRender::SetDrawPriority(unsigned priority) {
  if (!_displayList) return;
  // The priority goes into the lists of this range alone, both ends included.
  for (int type = QORVizFirstPriority; type <= QORVizLastPriority; ++type) {
    _displayList->AddState(type, QORDLValue::From(priority), QORDLOpcode::DrawPriority);
  }
}

void QORCullingRender::SetColorMask(int mask) {
  RecordState(QORDLValue::From(mask), QORDLOpcode::ColorMask);
}

void QORCullingRender::SetBackFaceCullingMode(unsigned mode) {
  RecordState(QORDLValue::From(mode), QORDLOpcode::BackFaceCullingMode);
}

void QORCullingRender::SetTwoSidedLightingMode(unsigned mode) {
  RecordState(QORDLValue::From(mode), QORDLOpcode::TwoSidedLightingMode);
}

void QORCullingRender::ActivateRefinement(unsigned level) {
  if (_displayList) _displayList->SetSharedState(QORDisplayList::Refinement, QORDLValue::From(level));
  QORRepRender::ActivateRefinement(level);
}

void QORCullingRender::SetQuality(float quality) {
  if (_displayList) _displayList->SetSharedState(QORDisplayList::Quality, QORDLValue::From(quality));
  QORRepRender::SetQuality(quality);
}

void QORCullingRender::SetShownOnPath(QORShownOnPath how) {
  // The render itself keeps just whether the rep is on the path; in which way it is goes to the
  // list.
  _isOnPath = how != QORNotOnPath;
  if (_displayList) _displayList->SetSharedState(QORDisplayList::OnPath, QORDLValue::From(int{how}));
}

void QORCullingRender::SetMarkStep(QORMarkStep step, QORVizElementType list) {
  // The caller names the list, so the current element type doesn't matter.
  if (_displayList) _displayList->AddState(list, QORDLValue::From(int{step}), QORDLOpcode::MarkStep);
}

void QORCullingRender::SetAlphaFilterRatio(float ratio) {
  QORRepRender::SetAlphaFilterRatio(ratio);
  // The ratio concerns transparent elements, so no other list gets it.
  if (_displayList)
    _displayList->AddState(QORVizTransparentElements, QORDLValue::From(ratio), QORDLOpcode::AlphaFilterRatio);
}

void QORCullingRender::SetDialogFlag(int on) {
  if (_displayList) _displayList->AddDialogState(on);
}

void QORCullingRender::SetMultiThreadMode(int) {
  // The argument is ignored and the mode stays 0.
  _multiThreadMode = 0;
}

void QORCullingRender::ActivateRayTracingFilter(ERaytracingFilterMode mode) {
  if (_rayTracingFilter)
    RecordStateOfAll(QORDLValue::From(static_cast<int>(mode)), QORDLOpcode::RayTracingFilter);
}

void QORCullingRender::BeginDrawSurfacicRep() {
  // Marks the stretch of the volumes list that holds a surfacic rep, and only if planes cut such
  // reps. EndDrawSurfacicRep tests the same flag and undoes the two steps in reverse order, so the
  // flag must not change between the calls.
  if (_displayList && _planesCutSurfacicReps)
    _displayList->AddState(QORVizVolumes, nullptr, QORDLOpcode::BeginSurfacicRep);
  RecordRayTracing(2);
}

void QORCullingRender::EndDrawSurfacicRep() {
  // Mode 0 ends what mode 2 began in BeginDrawSurfacicRep.
  RecordRayTracing(0);
  if (_displayList && _planesCutSurfacicReps)
    _displayList->AddState(QORVizVolumes, nullptr, QORDLOpcode::EndSurfacicRep);
}

void QORCullingRender::RecordRayTracing(int mode) {
  if (!_displayList || !_rayTracingFilter) return;
  // Volumes and skins get the mode, whichever of them is current, as a rep may record into both.
  for (const int type : {QORVizVolumes, QORVizSkins}) {
    _displayList->AddState(type, QORDLValue::From(mode), QORDLOpcode::RayTracingFilter);
  }
}

void QORCullingRender::BeginMultipleDraw() {
  RecordStateOfAll(nullptr, QORDLOpcode::BeginMultipleDraw);
}

void QORCullingRender::EndMultipleDraw() {
  RecordStateOfAll(nullptr, QORDLOpcode::EndMultipleDraw);
}

void QORCullingRender::DrawHighLight() {
  RecordStateOfAll(nullptr, QORDLOpcode::Highlight);
}

void QORCullingRender::EndDrawHighLight() {
  RecordStateOfAll(nullptr, QORDLOpcode::EndHighlight);
}

// Scissors.

void QORCullingRender::SetScissor(int x, int y, int width, int height) {
  QORRepRender::SetScissor(x, y, width, height);
  // Duplicate needs the list, so the test can't be left to RecordStateOfAll.
  if (_displayList)
    RecordStateOfAll(_displayList->Duplicate(QORScissorStruct{x, y, width, height}), QORDLOpcode::SetScissor);
}

void QORCullingRender::UnsetScissor() {
  QORRepRender::UnsetScissor();
  RecordStateOfAll(nullptr, QORDLOpcode::UnsetScissor);
}

// Outlines are drawn at the end. They look as what is around the polygons wants it, not what is within.
void QORCullingRender::RecordPolygon(void* value, int opcode, bool isOutlined) {
  // The caller has to make sure that there is a display list.
  int first = _displayList->FirstList(), last = _displayList->LastList();
  if (_elementTypeMode == PriorityTypes) {
    first = QORVizFirstPriority;
    last = QORVizFurtiveElements;
  }
  for (int type = first; type <= last; ++type) {
    // Attributes matter only for outlines. They must be in each list before the polygon, and
    // _currentAttribute must already be the one meant for them.
    if (isOutlined) _displayList->SetAttribute(type, _currentAttribute);
    _displayList->AddRepViewMode(type);
    _displayList->AddSpecialGeometry(type, value, opcode);
  }
}

// The number of polygons, positive when their outlines are drawn; the size of each; two floats for each
// point.
void QORCullingRender::DrawScissor(float* polygon, const QORGraphicAttributeSet& attributes) {
  if (!_displayList || !polygon) return;
  // The sign of the first number speaks of outlines only, so the count is its absolute value.
  const int polygons = std::abs(static_cast<int>(polygon[0]));
  int length = 1 + polygons;
  // For two polygons of 3 and 4 points the array is 1 + 2 + 6 + 8 = 17 floats long. A negative
  // size counts as 0 and adds nothing.
  for (int i = 1; i <= polygons; ++i) length += 2 * std::max(0, static_cast<int>(polygon[i]));
  void* const copy = _displayList->DuplicateElem(polygon, length * sizeof(float));
  // A count of 0 or below means no outlines, and then the attributes passed in are not used.
  const bool outlined = polygon[0] >= 1;
  // Must precede RecordPolygon, which hands _currentAttribute to each list.
  if (outlined) SetCurrentAttribute(attributes);
  RecordPolygon(copy, QORDLOpcode::Scissor, outlined);
  // Marks the default list as holding geometry even if the scissor is all it gets.
  _displayList->SetContainsGeometry(QORVizDefaultElements, 1);
}

void QORCullingRender::EndDrawScissor() {
  // Covers the same lists as DrawScissor, provided that _elementTypeMode is the same in both
  // calls.
  if (_displayList) RecordPolygon(nullptr, QORDLOpcode::EndScissor, false);
}

// Properties of primitives with attributes of their own.

void QORCullingRender::SetCurrentVisAttribute(VisAttribute& attribute) {
  // The values are not read now but by DrawVisPrimitive, so the attributes must be set before the
  // primitive is drawn.
  if (_displayList) _currentVisAttribute = &attribute;
}

void QORCullingRender::SetPointTypeAttribute(const unsigned& type) {
  QORRepRender::SetPointTypeAttribute(type);
  // Records the member and not the argument, so the base class has to be called first.
  // SetPointSizeAttribute works in the same way.
  RecordState(QORDLValue::From(_pointType), QORDLOpcode::PointType);
}

void QORCullingRender::SetPointSizeAttribute(const float& size) {
  QORRepRender::SetPointSizeAttribute(size);
  RecordState(QORDLValue::From(_pointSize), QORDLOpcode::PointSize);
}

void QORCullingRender::SetCurrentVisAttributeNumInstance(unsigned count) {
  // Applies to the list of the current element type. DrawVisPrimitive records 0 after an instanced
  // primitive to end it.
  RecordState(QORDLValue::From(count), QORDLOpcode::InstanceCount);
}

void QORCullingRender::SetCurrentVisAttributeInstanceBuffer(VisRawBuffer* buffer) {
  // The pointer goes into the list as it is, and null takes the buffer away again.
  RecordState(buffer, QORDLOpcode::InstanceBuffer);
}

void QORCullingRender::SetCurrentVisAttributeNumBone(unsigned count) {
  // DrawVisPrimitive resets point and instance states but none for bones, so it is for the caller
  // to record 0 when the bones no longer apply.
  RecordState(QORDLValue::From(count), QORDLOpcode::BoneCount);
}

void QORCullingRender::SetCurrentVisAttributeNumBoneInstance(unsigned count) {
  RecordState(QORDLValue::From(count), QORDLOpcode::BoneInstanceCount);
}

void QORCullingRender::SetCurrentVisAttributeBoneTransformationBuffer(VisRawBuffer* buffer) {
  RecordState(buffer, QORDLOpcode::BoneTransformations);
}

void QORCullingRender::SetCurrentVisAttributeBonePositionsBuffer(VisRawBuffer* buffer) {
  RecordState(buffer, QORDLOpcode::BonePositions);
}

void QORCullingRender::SetCurrentDrawIndirectDrawCount(unsigned count) {
  // Count and buffer of an indirect draw are two separate states. Both go to the list of the
  // element type current at the call, which has to be the one that the primitive is recorded in.
  RecordState(QORDLValue::From(count), QORDLOpcode::IndirectDrawCount);
}

void QORCullingRender::SetCurrentDrawIndirectBuffer(VisRawBuffer* buffer) {
  RecordState(buffer, QORDLOpcode::IndirectDrawBuffer);
}
