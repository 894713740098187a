/*
 * Presents a point cloud as blocks and keeps their dimensions and clipping planes. A change of
 * size goes to the render and to the engine's proxy, and is then announced; a single clipping
 * plane goes to the proxy. The effects built here share one name and carry the block's dimensions,
 * and SetEffect gives the render these dimensions before the base class sets the effect.
 */
#include "clouds/QOR3DBlockCloudRep.h"

#include <algorithm>

#include "clouds/OOCPointCloudVisuProxy.h"
#include "clouds/QOR3DBlockCloudRender.h"
#include "clouds/QOR3DPointCloudRepImpl.h"
#include "clouds/QORPointCloudEffect.h"
#include "culling/QORCullingRender.h"
#include "graph/QORRepChange.h"

QORImplementClass(QOR3DBlockCloudRep, QOR3DPointCloudRep);

using Effect = QORPointCloudEffect;

namespace {

constexpr const char* EffectName = "BlockCloudEffect";
constexpr Effect::Request Positions{oocpc::visu::LayoutPosition, "DEF_POSITION"},
    Colors{oocpc::visu::LayoutColor, "DEF_COLOR"};

}  // namespace

QOR3DBlockCloudRep::QOR3DBlockCloudRep(OOCPointCloudVisuProxy& proxy)
    : QOR3DPointCloudRep(proxy, new QOR3DBlockCloudRender, false) {}
QOR3DBlockCloudRep::~QOR3DBlockCloudRep() = default;

QOR3DBlockCloudRep* QOR3DBlockCloudRep::CreateRep(OOCPointCloudVisuProxy& proxy) {
  return new QOR3DBlockCloudRep(proxy);
}

// The cast holds because the constructor hands the base class a QOR3DBlockCloudRender. Null
// without an implementation, so callers check the result.
QOR3DBlockCloudRender* QOR3DBlockCloudRep::GetRender() const {
  return GetImplementation() ? static_cast<QOR3DBlockCloudRender*>(GetImplementation()->GetRender())
                             : nullptr;
}

// Blocks.

void QOR3DBlockCloudRep::SetBlockDimension(float x, float y, float z) {
  _dimension[0] = x, _dimension[1] = y, _dimension[2] = z;
  if (QOR3DBlockCloudRender* const render = GetRender()) {
    render->SetBlockDimension(x, y, z);
    GetPointCloudProxy()->SetBlockDimension(x, y, z);
  }
  // Told even without a render, as the bounding box depends on the dimensions just stored.
  QORTellChange(*this, QORChange::Size);
}

void QOR3DBlockCloudRep::GetBlockDimension(float& x, float& y, float& z) const {
  x = _dimension[0], y = _dimension[1], z = _dimension[2];
}

void QOR3DBlockCloudRep::ToggleBlockOcclusion(bool on) {
  if (QOR3DBlockCloudRender* const render = GetRender()) render->SetBlockOcclusion(on);
}

QORMathBox QOR3DBlockCloudRep::GetBoundingBox() const {
  const QORMathBox box = QOR3DPointCloudRep::GetBoundingBox();
  // A whole block on each side, where a cube centred on an outermost point needs half of one.
  const QORMathVector margin(_dimension[0], _dimension[1], _dimension[2]);
  return {box.GetLowLimit() - margin, box.GetHighLimit() + margin};
}

// Clipping.

void QOR3DBlockCloudRep::SetClippingPlanes(const float* points, const float* normals, int count) {
  const size_t size = 3 * static_cast<size_t>(std::max(count, 0));
  // The arrays only grow: after three planes and then one they still hold nine floats each, so a
  // reader needs the count too.
  if (_clippingPoints.size() < size) _clippingPoints.resize(size), _clippingNormals.resize(size);
  const int formerCount = std::exchange(_clippingPlaneCount, count);
  OOCPointCloudVisuProxy* const proxy = GetPointCloudProxy();
  if (count == 1 && points && normals) {
    // Compared before the copies below overwrite the stored plane. The former count matters as
    // well: once clipping was removed, the same plane must reach the proxy again, although the
    // arrays still hold it.
    const bool isSame = formerCount == 1 && std::equal(points, points + 3, _clippingPoints.begin()) &&
                        std::equal(normals, normals + 3, _clippingNormals.begin());
    std::copy_n(points, 3, _clippingPoints.begin());
    std::copy_n(normals, 3, _clippingNormals.begin());
    if (isSame || !proxy) return;
    const double normal[] = {normals[0], normals[1], normals[2]};
    const double blocks[] = {_dimension[0], _dimension[1], _dimension[2]};
    // The second argument is the dot product of normal and point: the normal (0, 0, 1) with the
    // point (5, 5, 20) gives 20.
    proxy->ClipByPlane(normal, normal[0] * points[0] + normal[1] * points[1] + normal[2] * points[2], blocks);
  } else if (count == 0 && proxy) {
    proxy->RemoveClipping();
  }
}

void QOR3DBlockCloudRep::DrawInFrame(QORCullingRender& render) {
  QOR3DPointCloudRep::DrawInFrame(render);
  render.DrawBlockCloud(*this);
}

// Effects.

void QOR3DBlockCloudRep::SetBlockSize(QORPointCloudEffect& effect) const {
  effect.SetParameter(reinterpret_cast<const char*>(_dimension), Effect::Float3, "u_BlockDim",
                      Effect::PointShader);
}

// The last step of the BuildEffect methods, which lets them return the effect at once. The effect
// must not be null.
Effect* QOR3DBlockCloudRep::WithBlockSize(QORPointCloudEffect* effect) const {
  SetBlockSize(*effect);
  return effect;
}

HRESULT QOR3DBlockCloudRep::SetEffect(QORPointCloudEffect* effect) {
  // The render starts with dimensions of its own, 10, 10 and 4, while the rep starts with 10, 10
  // and 10. Without this call, culling and the grid could use another height than the bounding box
  // does.
  if (QOR3DBlockCloudRender* const render = GetRender())
    render->SetBlockDimension(_dimension[0], _dimension[1], _dimension[2]);
  return QOR3DPointCloudRep::SetEffect(effect);
}

Effect* QOR3DBlockCloudRep::BuildEffect(const ColorEffect& description) {
  // Comes before the allocation, so a refused description leaves nothing to free.
  if (description.dynamicHillshade) return nullptr;
  return WithBlockSize(new Effect(EffectName, "RGBColor", {Positions, Colors}));
}

Effect* QOR3DBlockCloudRep::BuildEffect(const ScalarFieldEffect& description) {
  if (description.dynamicHillshade) return nullptr;
  auto* const effect =
      new Effect(EffectName, "ScalarColor",
                 {Positions, {oocpc::visu::LayoutFloat, description.dataName.c_str(), description.dataType}});
  effect->SetParameter(description.min, "u_ScalarMinValue", Effect::BothShaders);
  effect->SetParameter(description.max, "u_ScalarMaxValue", Effect::BothShaders);
  return WithBlockSize(effect);
}

Effect* QOR3DBlockCloudRep::BuildEffect(const PaletteEffect& description) {
  if (description.dynamicHillshade) return nullptr;
  auto* const effect =
      new Effect(EffectName, description.withColor ? "PaletteColor" : "Palette",
                 {Positions, {oocpc::visu::LayoutFloat, description.dataName.c_str(), description.dataType}});
  // Colours are a third request, after positions and the scalar, and only the variant named
  // PaletteColor gets them.
  if (description.withColor) effect->RequestData(Colors.layout, Colors.name, Colors.type);
  return WithBlockSize(effect);
}

void QOR3DBlockCloudRep::StartLoadingAnimation(QORViewer* viewer) {
  if (GetImplementation())
    GetImplementation()->StartLoadingAnimation("QOR3DBlockCloudAnimation", viewer, *this);
}
