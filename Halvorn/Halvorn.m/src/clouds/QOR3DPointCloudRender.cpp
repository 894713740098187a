/*
 * Draws a point cloud that an engine hands over in blocks and coarse nodes, and rates the nodes
 * for the current view. UpdateViewState brings the camera into the cloud's coordinates;
 * IsBoxOutside and ComputeNodePriority read the result. BeginVisit must precede the drawing:
 * InCore then draws blocks from a cache and OutOfCore draws coarse levels, and both build what
 * they lack while the limit of new reps allows. SetEffect creates the cache and sets the layout of
 * the blocks, so InCore does nothing before it.
 */
#include "clouds/QOR3DPointCloudRender.h"

#include <algorithm>
#include <cstdlib>
#include <numbers>
#include <utility>

#include "Math/QORMathBox.h"
#include "System/QORGetEnv.h"
#include "clouds/OOCPCFrustumUtils.h"
#include "clouds/QORPointCloudEffect.h"
#include "graph/QORSGHelper.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialPropertiesHelper.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORRender.h"
#include "reps/QOR3DBagRep.h"
#include "reps/VisPrimitiveGroupBuilder.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr uint32_t UsualMaxNewReps = 30;
constexpr uint64_t LargeBudget = 45'875'200;
constexpr double HighestPriority = 1000;

using Box = const double[6];

QORMathPoint GetCenter(Box& box) {
  return {(box[0] + box[3]) / 2, (box[1] + box[4]) / 2, (box[2] + box[5]) / 2};
}

double GetHalfDiagonal(Box& box) {
  return QORMathPoint(box).DistanceTo(QORMathPoint(box + 3)) / 2;
}

// 0 from inside.
double GetDistance(const QORMathPoint& point, Box& box) {
  // Clamping finds the nearest point of the box: from (13, 5, 14) to a box from 0 to 10 the way is
  // (3, 0, 4), so the distance is 5. The max keeps the limits in the order that std::clamp
  // requires, even for a reversed box.
  QORMathVector way;
  for (int axis = 0; axis < 3; ++axis)
    way[axis] = point[axis] - std::clamp(point[axis], box[axis], std::max(box[axis], box[axis + 3]));
  return way.Norm();
}

}  // namespace

QOR3DPointCloudRender::QOR3DPointCloudRender()
    : _maxNewReps([] {
        const char* const count = QORGetEnv("OOC_MAX_NEW_REP");
        return count ? static_cast<uint32_t>(std::max(std::atoi(count), 0)) : UsualMaxNewReps;
      }()) {}
QOR3DPointCloudRender::~QOR3DPointCloudRender() = default;

// The view.

void QOR3DPointCloudRender::UpdateViewState(QOR3DViewpoint& viewpoint, QORSupport& support, QORRep* cloud) {
  float width, height;
  support.GetWidthAndHeight(width, height);
  viewpoint.SetNearFar(width, height, support.GetMMInSupportUnit());
  QOR4x4Matrix model, toCloud;
  // Once a visit has begun, the render gives the matrix. Before that the first matrix found in the
  // graph serves, and without any the model stays as constructed.
  if (_render) {
    _render->GetCurrentMatrix(model);
  } else if (const auto ways = QORSGHelper::GetMatricesUpward(cloud, QORSGHelper::GetRootRep(&viewpoint));
             !ways.empty()) {
    model = ways.front();
  }
  model.GetInvertedMatrix(toCloud);
  // Boxes and spacings of nodes are in the cloud's units, so lengths of the view are scaled to
  // them: in a model enlarged by 2 the scale is 0.5, and a near plane at 10 becomes 5.
  const double scale = toCloud.GetScaling();

  _view.projection = viewpoint.GetProjectionType();
  _view.eye = toCloud * viewpoint.GetEyePosition();
  _view.pixelWidth = width, _view.pixelHeight = height;
  _view.angle = viewpoint.GetAngle();
  _view.nearPlane = viewpoint.GetNearPlane() * scale, _view.farPlane = viewpoint.GetFarPlane() * scale;
  ComputeFrustum(viewpoint, support, toCloud);
  const QORMathDirection backwards(toCloud * (viewpoint.GetMatrix() * QORMathVector(0, 0, 1)));
  const auto* const rep = static_cast<const QOR3DRep*>(cloud);
  const QOR3DBoundingSphere sphere = rep ? rep->GetBoundingElement() : QOR3DBoundingSphere();
  _view.cloudSize = 2.0 * sphere.GetRadius();
  // Touches the cloud's sphere on the viewer's side, so the distance from this plane measures
  // depth.
  _view.back = QORMathPlane(QORMathPoint(sphere.GetCenter()) + backwards * sphere.GetRadius(), backwards);
  ComputePointSizes(_view.cloudSize);
}

// In doubles, as a cloud may lie far from the origin. The planes look at what lies within, also in a mirror.
void QOR3DPointCloudRender::ComputeFrustum(QOR3DViewpoint& viewpoint, const QORSupport& support,
                                           const QOR4x4Matrix& toCloud) {
  float width, height, left, right, bottom, top, nearPlane, farPlane;
  support.GetWidthAndHeight(width, height);
  viewpoint.GetFrustum(width, height, support.GetMMInSupportUnit(), support.GetRatioWH(), &left, &right,
                       &bottom, &top, &nearPlane, &farPlane);
  // Set before the early exits, since point sizes and parallel priorities need it even when the
  // planes aren't computed.
  _view.width = (double{right} - left) * toCloud.GetScaling();
  const bool isConic = _view.projection != QORProjectionParallel;
  if (isConic && !(nearPlane > 0 && farPlane > 0)) return;
  QORMathPoint corners[8];
  QORMathVector middle;
  for (int k = 0; k < 8; ++k) {
    // The sides hold at the near plane and widen with distance in a conic view: with planes at 1
    // and 100, a right side of 0.5 becomes 50 at the far one. Bit 1 of k picks far, bit 2 bottom
    // and bit 4 left, so corner 5 is far, top and left.
    const double spread = isConic && k & 1 ? double{farPlane} / nearPlane : 1;
    const QORMathPoint corner((k & 4 ? left : right) * spread, (k & 2 ? bottom : top) * spread,
                              -double{k & 1 ? farPlane : nearPlane});
    corners[k] = toCloud * (viewpoint.GetMatrix() * corner);
    middle += QORMathVector(corners[k]) / 8;
  }
  if (FAILED(OOCPCFrustumUtils::SetFrustumFromCorners(corners, _view.planes))) return;
  // The average of the corners lies within, so a plane that gives it a negative value looks
  // outwards. Changing all four signs keeps the plane and turns it round.
  for (double(&plane)[4] : _view.planes) {
    if (plane[0] * middle.x + plane[1] * middle.y + plane[2] * middle.z + plane[3] < 0)
      for (double& coefficient : plane) coefficient = -coefficient;
  }
}

// A parallel view that shows the whole cloud has smaller points.
void QOR3DPointCloudRender::ComputePointSizes(double cloudSize) {
  if (!_effect) return;
  _pixelAreaThreshold = _effect->GetPixelAreaThreshold();
  _impostorMin = _effect->GetImpostorMinPointSize(), _impostorMax = _effect->GetImpostorMaxPointSize();
  // A cloud of size 50 in a view 200 wide shrinks the points to a quarter, so 20 becomes 5. A
  // cloud larger than the view leaves them as they are.
  const auto shrink = cloudSize <= _view.width ? static_cast<float>(cloudSize / _view.width) : 1.0f;
  _impostorOrtho = _impostorMax * shrink;
  if (_impostorOrtho < _impostorMin) _impostorOrtho = _impostorMax;
  if (_view.projection == QORProjectionParallel) {
    _effect->SetImpostorOrthoPointSize(_impostorOrtho);
    _effect->SetOrthoPointSize(std::max(_effect->GetMinPointSize(), _effect->GetMaxPointSize() * shrink));
  }
  _effect->SetProjectionConic(_view.projection == QORProjectionPerspective);
}

int QOR3DPointCloudRender::IsBoxOutside(const double box[6]) {
  const double min[] = {box[0], box[1], box[2]}, max[] = {box[3], box[4], box[5]};
  return QORSGHelper::FastBoxOutsideFrustum(_view.planes, min, max);
}

// The priority counts only with S_OK. E_ABORT means that the node shows too little at this view,
// E_FAIL that the projection is neither parallel nor perspective; both leave 0.
HRESULT QOR3DPointCloudRender::ComputeNodePriority(const double box[6], double spacing, int& priority) {
  priority = 0;
  if (_view.projection == QORProjectionParallel) return ComputeParallelPriority(box, spacing, priority);
  if (_view.projection == QORProjectionPerspective) return ComputeConicPriority(box, spacing, priority);
  return E_FAIL;
}

HRESULT QOR3DPointCloudRender::ComputeParallelPriority(const double box[6], double spacing,
                                                       int& priority) const {
  const double pixel = _view.width / _view.pixelWidth;
  // The spacing in pixels must exceed the size of a point: at 2 units a pixel, a spacing of 10 is
  // 5 pixels, so points of size 5 end it here. The negated comparison does the same for NaN.
  if (!(_impostorOrtho < spacing / pixel)) return E_ABORT;
  QORMathPoint2D seen[8];
  for (int k = 0; k < 8; ++k) {
    double u, v;
    _view.back.Project({box[k & 1 ? 3 : 0], box[k & 2 ? 4 : 1], box[k & 4 ? 5 : 2]}, u, v);
    seen[k] = QORMathPoint2D(u, v);
  }
  const QORMathOBB2D outline(seen, 8);
  const double smallerSide = outline.GetCornerCount() > 2
                                 ? std::min(outline.GetCorner(1).DistanceTo(outline.GetCorner(2)),
                                            outline.GetCorner(2).DistanceTo(outline.GetCorner(3)))
                                 : 0;
  // The node must also look at least two points wide: points of size 5 at 2 units a pixel ask for
  // 20 units.
  if (!(2 * _impostorOrtho * pixel <= smallerSide)) return E_ABORT;
  // The priority falls from 1000 at the front plane to 1 at half the cloud's size and beyond: in a
  // cloud of 200, a distance of 25 gives a depth of 0.25 and so 750.
  const double depth = 2 * _view.back.DistanceTo(GetCenter(*reinterpret_cast<Box*>(box))) / _view.cloudSize;
  priority = static_cast<int>(HighestPriority - std::min(std::trunc(depth * HighestPriority), 999.0));
  return S_OK;
}

HRESULT QOR3DPointCloudRender::ComputeConicPriority(const double box[6], double spacing,
                                                    int& priority) const {
  const auto& bounds = *reinterpret_cast<Box*>(box);
  constexpr double WideAngle = 30, Margin = 1.1;
  const double slope = std::tan(_view.angle * std::numbers::pi / 180);
  if (!(spacing > 0) || _view.angle >= WideAngle) {
    // Half the diagonal as seen in pixels. It becomes the priority, which may pass 1000 here: a
    // height of 1000 pixels, a slope of 0.5, a distance of 100 and half a diagonal of 10 give 500
    // / 50 * 10 = 100. The cap below keeps the cast to int valid when the eye is at the centre and
    // the radius is infinite.
    const double radius =
        _view.pixelHeight / 2 / (slope * _view.eye.DistanceTo(GetCenter(bounds))) * GetHalfDiagonal(bounds);
    if (!(_pixelAreaThreshold <= radius)) return E_ABORT;
    priority = static_cast<int>(std::min(radius + 0.5, 1e9));
    return S_OK;
  }
  const double distance = GetDistance(_view.eye, bounds);
  // From inside the box the node ranks highest, and the division by the distance is avoided.
  if (distance == 0) {
    priority = static_cast<int>(HighestPriority);
    return S_OK;
  }
  // 1 at the near plane and 0 at the far one: with planes at 10 and 110, a distance of 35 gives
  // 0.75. Point sizes from 4 to 20 then blend to 4 * 0.25 + 20 * 0.75 = 16, and the node passes
  // only if its spacing in pixels, with a tenth added, is larger.
  const double nearness = 1 - (distance - _view.nearPlane) / (_view.farPlane - _view.nearPlane);
  const double size = _impostorMin * (1 - nearness) + _impostorMax * nearness;
  if (!(size < spacing / (2 * slope * distance) * _view.pixelHeight * Margin)) return E_ABORT;
  priority = static_cast<int>(std::clamp(nearness, 0.0, 1.0) * HighestPriority);
  return S_OK;
}

// A visit.

void QOR3DPointCloudRender::BeginVisit(QORRender& render) {
  // The counts start anew, so the limit of new reps holds for one visit. The render is kept as a
  // pointer and must stay alive while blocks and nodes are drawn.
  _drawnNodes.clear();
  _newReps = _skippedBlocks = 0;
  if (_cache) _cache->BeginFrame();
  _render = &render;
}

// Asks and counts at once: a refusal adds a skipped block, so call it only when something is to be
// built. MustSkipBlock, which only asks, compares the numbers itself.
bool QOR3DPointCloudRender::MayBuild() {
  if (_newReps < _maxNewReps) return true;
  ++_skippedBlocks;
  return false;
}

OOCPlacedPoints QOR3DPointCloudRender::Place(Rep rep, QORGraphicMaterial* material) const {
  // A null rep is allowed, and Draw passes over it. The origin goes along because the vertices are
  // relative to it, and Draw needs it to put them in place.
  if (rep) rep->AddMaterialApplication(QORMaterialApplication(material, 1, VisMaterialApplication::NoLayer));
  return {std::move(rep), _origin};
}

void QOR3DPointCloudRender::Draw(OOCPlacedPoints& points, QORGraphicMaterial* material) {
  if (!points.rep) return;
  _render->SetCurrentMaterial(material);
  QORRender* const target = _render->PushMatrix(points.origin);
  if (!target) return;
  points.rep->Draw(*target, 1);
  _render->PopMatrix(target);
}

HRESULT QOR3DPointCloudRender::InCore(uint64_t block, const BlockData& data, const double box[6]) {
  if (!_cache) return S_FALSE;
  // A block in the cache needs neither data nor a share of the limit, so this test comes before
  // those. There is an effect whenever there is a cache, as SetEffect makes the cache.
  if (_cache->Touch(block)) {
    OOCPlacedPoints* const points = _cache->Get(block);
    if (_render) Draw(*points, _effect->GetMaterial());
    return S_FALSE;
  }
  if (!_render) return S_FALSE;
  if (!data.points || !_isLoadingAllowed) {
    ++_skippedBlocks;
    return S_FALSE;
  }
  // BuildInCoreRep asks as well, but its refusal is a null rep. Without this test that null would
  // enter the cache, and later frames would find it there and draw nothing for the block.
  if (!MayBuild()) return S_FALSE;
  if (!_cache->Insert(block, Place(BuildInCoreRep(data, box, box + 3), _effect->GetMaterial()), data.count)) {
    ++_skippedBlocks;
    return E_ABORT;
  }
  Draw(*_cache->Get(block), _effect->GetMaterial());
  return S_FALSE;
}

HRESULT QOR3DPointCloudRender::UpdateInCore(uint64_t block, const BlockData& data, const double box[6]) {
  if (!_render || !_cache) return S_FALSE;
  // Nothing has been removed at this point, so an old block stays until a later call can build the
  // new one.
  if (!_isLoadingAllowed || !MayBuild()) return E_PENDING;
  if (_cache->Touch(block) && data.points) _cache->Remove(block);
  Rep rep = data.points && data.count != 0 ? BuildInCoreRep(data, box, box + 3) : nullptr;
  _cache->Insert(block, Place(std::move(rep), _effect->GetMaterial()), data.count);
  return S_OK;
}

bool QOR3DPointCloudRender::MustSkipBlock(uint64_t block, uint32_t pointCount, bool force) {
  // These reasons hold even with `force`, which overrides only the state of the cache.
  if (_newReps >= _maxNewReps || !_render || !_isLoadingAllowed) return true;
  if (force || !_cache) return false;
  return _cache->Touch(block) || (QORGetEnv("VIS_OOC_MAX_BLOCK") && !_cache->HasRoom(pointCount));
}

void QOR3DPointCloudRender::DrawAllCached() {
  if (!_cache || !_render) return;
  _cache->ForEach([this](OOCPlacedPoints& points) { Draw(points, _effect->GetMaterial()); });
}

// The effect finds what is highlighted, by a volume; all that it needs is something to draw.
void QOR3DPointCloudRender::DrawHighlightRep() {
  if (!_highlighted.rep) {
    if (!_effect || !_effect->GetMaterial()) return;
    uint32_t size = 0;
    for (const oocpc::visu::MetaData& element : _inCoreLayout) size += element.size;
    // One record of zero bytes is enough for a rep. The call that builds it doesn't draw; when the
    // limit of new reps is reached the rep stays null, and the next call tries again.
    const std::vector<uint8_t> point(size);
    const double nowhere[3] = {};
    _highlighted = Place(BuildInCoreRep({point.data(), 1, size}, nowhere, nowhere), _effect->GetMaterial());
    return;
  }
  Draw(_highlighted, _effect->GetMaterial());
}

// Coarse levels.

HRESULT QOR3DPointCloudRender::OutOfCore(uint32_t node, const BlockData& data) {
  if (!_render || !_effect) return S_FALSE;
  // A node is handled once in a visit; a second call returns here.
  if (!_drawnNodes.insert(node).second) return S_OK;
  auto found = _levels.find(node);
  // Without new data the old ones are better than nothing.
  if (found != _levels.end() && found->second.isDirty && _buildsLevels && data.points) {
    _levels.erase(found);
    found = _levels.end();
  }
  if (found == _levels.end()) {
    if (!_buildsLevels || !data.points || data.count == 0) return S_OK;
    Rep rep = BuildLODRep(data);
    if (!rep) {
      // Takes back the mark set above, so that a failed node doesn't count as drawn.
      _drawnNodes.erase(node);
      return E_FAIL;
    }
    found = _levels.emplace(node, Level{Place(std::move(rep), _effect->GetImpostorMaterial()), false}).first;
  }
  Draw(found->second.points, _effect->GetImpostorMaterial());
  return S_OK;
}

HRESULT QOR3DPointCloudRender::DrawDirtyLOD(uint32_t node) {
  if (!_render) return S_FALSE;
  if (_drawnNodes.contains(node)) return S_OK;
  const auto found = _levels.find(node);
  // S_FALSE tells that there is no outdated level to show; a level that is up to date isn't drawn
  // here either.
  if (found == _levels.end() || !found->second.isDirty) return S_FALSE;
  _drawnNodes.insert(node);
  Draw(found->second.points, _effect->GetImpostorMaterial());
  return S_OK;
}

void QOR3DPointCloudRender::ClearLOD() {
  _levels.clear();
}

void QOR3DPointCloudRender::DirtyAllLOD() {
  // Only marked: the levels can still be drawn until OutOfCore gets data to replace them.
  for (auto& [node, level] : _levels) level.isDirty = true;
}

void QOR3DPointCloudRender::DirtyLOD(const std::vector<uint32_t>& nodes) {
  for (const uint32_t node : nodes)
    if (const auto found = _levels.find(node); found != _levels.end()) found->second.isDirty = true;
}

// Settings.

void QOR3DPointCloudRender::SetBudget(uint64_t points) {
  _budget = points;
  if (_cache) _cache->SetCapacity(points);
}

void QOR3DPointCloudRender::UseLargeBudget() {
  SetBudget(LargeBudget);
}

void QOR3DPointCloudRender::SetInCoreLayout(int, uint32_t vertexSize, bool isLoadingAllowed) {
  _vertexSize = vertexSize;
  _isLoadingAllowed = isLoadingAllowed;
}

void QOR3DPointCloudRender::SetLODOptions(uint8_t option, uint8_t buildsLevels) {
  _levelOption = option;
  _buildsLevels = buildsLevels;
}

const std::vector<std::string>& QOR3DPointCloudRender::GetRequestedData() {
  // An effect made here brings no cache, so InCore still does nothing until SetEffect is called.
  if (!_effect) _effect = std::make_unique<QORPointCloudEffect>();
  return _effect->GetRequestedData();
}

void QOR3DPointCloudRender::SetOrigin(const double point[3]) {
  _origin = QOR4x4Matrix();
  _origin.SetTranslation(QORMathPoint(point));
  if (_effect) _effect->SetTransformation(true, _origin);
}

QORMathPoint QOR3DPointCloudRender::GetOrigin() const {
  QORMathVector translation;
  _origin.GetTranslation(translation);
  return QORMathPoint(translation);
}

// Takes over the effect only when it returns true. For null, or an effect that shows the same,
// nothing changes and the blocks built so far stay.
bool QOR3DPointCloudRender::SetEffect(QORPointCloudEffect* effect) {
  if (!effect) return false;
  if (_effect && _effect->ShowsTheSame(*effect)) return false;
  _effect.reset(effect);
  // The new effect hasn't been told this colour, so the next OverrideEffectColor must send it
  // again.
  _colorFromAbove.reset();
  _inCoreLayout = effect->GetRequestedDataLayout();
  effect->SetTransformation(true, _origin);
  _highlighted.rep.reset();
  DirtyAllLOD();
  // Blocks go at once with the old cache, as their vertices follow the old layout; coarse levels
  // remain, marked as outdated.
  _cache = std::make_unique<OOCPointBlockCache>(_budget);
  return true;
}

// The material may have changed since the last frame.
void QOR3DPointCloudRender::OverrideEffectColor(QORGraphicMaterial& material) {
  std::array<float, 3> color = {};
  auto& [r, g, b] = color;
  material.GetColor(QORDiffuseColor, r, g, b);
  VisMaterialPropertiesHelper properties;
  if (material.GetMatType() != QORPlainMaterial && SUCCEEDED(properties.SetMaterial(&material)))
    properties.GetColor(r, g, b);
  // An unset _colorFromAbove equals no colour, so the first one is sent even if it is black; an
  // unchanged one isn't sent again.
  if (!_effect || color == _colorFromAbove) return;
  _colorFromAbove = color;
  constexpr auto Both = QORPointCloudEffect::BothShaders;
  _effect->SetParameter(1, "u_EnablePLMDiffuseColor", Both);
  _effect->SetParameter(reinterpret_cast<const char*>(color.data()), QORPointCloudEffect::Float3,
                        "u_PLMDiffuseColor", Both);
}

void QOR3DPointCloudRender::ResetEffectColor() {
  // A stored colour implies an effect, since OverrideEffectColor stores one only when there is an
  // effect.
  if (std::exchange(_colorFromAbove, std::nullopt))
    _effect->SetParameter(0, "u_EnablePLMDiffuseColor", QORPointCloudEffect::BothShaders);
}

// Reps.

auto QOR3DPointCloudRender::BuildInCoreRep(const BlockData& data, const double*, const double*) -> Rep {
  if (!MayBuild()) return nullptr;
  if (data.count != 0) return Finish(BuildPointRep(data, _inCoreLayout).release());
  // An empty block also counts against the limit, and InCore keeps the null in the cache as its
  // result.
  ++_newReps;
  return nullptr;
}

auto QOR3DPointCloudRender::BuildLODRep(const BlockData& data) -> Rep {
  return MayBuild() ? Finish(BuildPointRep(data, _levelLayout).release()) : nullptr;
}

// Counts the rep and takes over the pointer. The infinite sphere keeps tests against bounds from
// leaving the rep out; IsBoxOutside tests the boxes of nodes instead.
auto QOR3DPointCloudRender::Finish(QOR3DRep* rep) -> Rep {
  if (!rep) return nullptr;
  ++_newReps;
  QOR3DBoundingSphere everywhere;
  everywhere.SetInfinite();
  rep->SetBoundingElement(everywhere);
  return Rep(rep);
}

auto QOR3DPointCloudRender::BuildPointRep(const BlockData& data, const Layouts& layout) const -> Rep {
  VisPrimitiveGroupBuilder builder;
  const auto vertices = builder.MakeBuffer(ConvertPoints(data, layout, _vertexSize, GetOrigin()),
                                           size_t{data.count} * _vertexSize, VisRawBufferContent_Vertices);
  struct Component {
    _VisVertexComponent id;
    unsigned dimension;
    _VisDataType type;
  };
  // The value of an element's layout is the index, so the order here must follow that enum.
  // Elements with a larger value are still converted into the buffer but get no component.
  constexpr Component Components[] = {{VisVertexComponent_Position, 3, VisDataType_Float},
                                      {VisVertexComponent_Color, 4, VisDataType_UInt8},
                                      {VisVertexComponent_TexCoord2, 1, VisDataType_Float},
                                      {VisVertexComponent_TexCoord1, 2, VisDataType_Float}};
  for (const oocpc::visu::MetaData& element : layout) {
    if (static_cast<size_t>(element.layout) >= std::size(Components)) continue;
    const auto& [id, dimension, type] = Components[element.layout];
    builder.AddComponent(id, vertices, data.count, dimension, type, element.destinationOffset, _vertexSize);
  }
  builder.SetAttribute(VisAttributeID_ElementKind, QORTypeSkin);
  builder.SetAttribute(VisAttributeID_PointType, 0);
  Rep rep(builder.CreateRep(VisDrawType_Points, {}));  // its sphere comes when it is finished
  if (rep) VisSGObservableStatus::SetObservable(*rep, 0);
  return rep;
}
