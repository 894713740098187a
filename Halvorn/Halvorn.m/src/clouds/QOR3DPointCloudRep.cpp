/*
 * Shows a point cloud whose points stay with an out-of-core engine, by passing work on to an
 * implementation that is null when the rep has no engine. An effect comes from a BuildEffect
 * overload, goes through SetEffect to the implementation, and is then made known by a material on
 * the rep itself. Drawing enters at DrawShading: culling renders go on to DrawInFrame and visit
 * the cloud, while picking and bounding box renders get the rep and work from its box. That box
 * also decides whether the cloud counts as having points. Files keep only an empty placeholder for
 * the data.
 */
#include "clouds/QOR3DPointCloudRep.h"

#include <cstring>
#include <limits>

#include "bounds/QOR3DBoundingBoxRender.h"
#include "clouds/QOR3DBlockCloudRep.h"
#include "clouds/QOR3DPointCloudRepImpl.h"
#include "clouds/QORPointCloudEffect.h"
#include "culling/QORCullingRender.h"
#include "culling/QORPrimitivesScope.h"
#include "graph/QORRepChange.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "picking/QORPickingInsideRender.h"
#include "render/QORShowMaterials.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DPointCloudRep, QOR3DRep);

using Effect = QORPointCloudEffect;

namespace {

// ApplyEffectMaterial both adds its application with these values and recognises it by them later,
// so the two uses must agree.
constexpr unsigned EffectInheritance = 1, EffectLayer = 1;
constexpr float Largest = std::numeric_limits<float>::max();

constexpr const char* EffectName = "PointCloudEffect";
constexpr Effect::Request Positions{oocpc::visu::LayoutPosition, "DEF_POSITION"},
    Colors{oocpc::visu::LayoutColor, "DEF_COLOR"};

// Hands back the effect it was given, so that a builder can end with this call. Ownership stays
// with the caller. The request must go with a technique that shades, which is why the builders
// pick both by the same flag.
Effect* WithHillshade(Effect* effect, bool on) {
  if (on) effect->RequestData(oocpc::visu::LayoutFloat2, "DynamicHillshade", oocpc::visu::TypeNative);
  return effect;
}

}  // namespace

QOR3DPointCloudRep::QOR3DPointCloudRep() {
  // This is a copy, so the type takes effect only once the set is written back; its other
  // attributes stay as they were.
  QORGraphicAttributeSet attributes = GetRepGAS();
  attributes.SetType(QORTypeVolume);
  SetGraphicAttributeSet(attributes);
  SetInvalid();
}

QOR3DPointCloudRep::QOR3DPointCloudRep(OOCPointCloudVisuProxy& proxy, QOR3DPointCloudRender* render,
                                       bool isMovable)
    : QOR3DPointCloudRep() {
  // Shared, so that the callback in BuildLOD can hold a weak reference to it.
  _impl = std::make_shared<QOR3DPointCloudRepImpl>(proxy, render, isMovable);
}

QOR3DPointCloudRep::~QOR3DPointCloudRep() = default;

QOR3DPointCloudRep* QOR3DPointCloudRep::CreateRep() {
  return new QOR3DPointCloudRep;
}
QOR3DPointCloudRep* QOR3DPointCloudRep::CreateRep(OOCPointCloudVisuProxy& proxy, bool isMovable) {
  return new QOR3DPointCloudRep(proxy, new QOR3DPointCloudRender, isMovable);
}

// Effects.

HRESULT QOR3DPointCloudRep::SetRenderingEffect(Rendering mode, const char* dataName, oocpc::visu::Type type) {
  // A std::string can't be made from null, so a null name becomes an empty one.
  const std::string name = dataName ? dataName : "";
  // A mode alone says nothing of palettes and ranges: those that are there stay.
  const auto set = [this](Effect* effect) {
    // Owns the new effect while it is compared: if the current one is of the same kind, the new
    // one is deleted on return. A null effect is not compared but goes on to SetEffect, which
    // answers E_FAIL.
    std::unique_ptr<Effect> owned(effect);
    const Effect* const current = GetEffect();
    const bool isCurrent = effect && current && current->IsOfSameKind(*effect);
    return isCurrent ? HRESULT{S_FALSE} : SetEffect(owned.release());
  };
  switch (mode) {
    case ColorRendering:
      return set(BuildEffect(ColorEffect{_dynamicHillshade}));
    case ScalarFieldRendering:
      return set(BuildEffect(ScalarFieldEffect{name, type, -Largest, Largest, _dynamicHillshade}));
    case PaletteRendering:
      return set(BuildEffect(PaletteEffect{name, type, _dynamicHillshade, false, {}}));
    case CollisionRendering:
      // Tests dataName itself and not name, so only null falls back on "Collision"; an empty
      // string is passed on as it is.
      return set(BuildEffect(CollisionEffect{dataName ? dataName : "Collision", -Largest, 0, true}));
    case HillshadeRendering:
      // The one builder here that can give null, for a cloud without points; the answer is then
      // E_FAIL.
      return set(BuildEffect(HillshadeEffect()));
    case DynamicHillshadeRendering:
      return set(BuildEffect(DynamicHillshadeEffect()));
    case ClassificationRendering:
      return set(BuildEffect(ClassificationEffect()));
    case HideAndColorRendering:
      return set(BuildEffect(HideAndColorEffect()));
  }
  // Reached only by a value outside the enumeration, since each case returns.
  return E_NOTIMPL;
}

Effect* QOR3DPointCloudRep::BuildEffect(const ColorEffect& description) {
  const bool isShaded = description.dynamicHillshade;
  return WithHillshade(
      new Effect(EffectName, isShaded ? "RGBColorDynamicHillshade" : "RGBColor", {Positions, Colors}),
      isShaded);
}

Effect* QOR3DPointCloudRep::BuildEffect(const ScalarFieldEffect& description) {
  const bool isShaded = description.dynamicHillshade;
  auto* const effect =
      new Effect(EffectName, isShaded ? "ScalarColorDynamicHillshade" : "ScalarColor",
                 {Positions, {oocpc::visu::LayoutFloat, description.dataName.c_str(), description.dataType}});
  effect->SetParameter(description.min, "u_ScalarMinValue", Effect::BothShaders);
  effect->SetParameter(description.max, "u_ScalarMaxValue", Effect::BothShaders);
  return WithHillshade(effect, isShaded);
}

Effect* QOR3DPointCloudRep::BuildEffect(const PaletteEffect& description) {
  // The name grows by its options, colour first: with both it is "PaletteColorDynamicHillshade",
  // with none "Palette". The data requested below follows the same two flags.
  const std::string technique = std::string("Palette") + (description.withColor ? "Color" : "") +
                                (description.dynamicHillshade ? "DynamicHillshade" : "");
  auto* const effect =
      new Effect(EffectName, technique.c_str(),
                 {Positions, {oocpc::visu::LayoutFloat, description.dataName.c_str(), description.dataType}});
  if (description.withColor) effect->RequestData(Colors.layout, Colors.name, Colors.type);
  // Packs the first component into the lowest byte: {255, 128, 0} gives 255 + 128 * 256 = 33023,
  // or 0x0080FF.
  for (const auto& [min, max, color] : description.entries)
    effect->AddPaletteElement(min, max, color[0] | color[1] << 8 | color[2] << 16);
  return WithHillshade(effect, description.dynamicHillshade);
}

Effect* QOR3DPointCloudRep::BuildEffect(const CollisionEffect& description) {
  auto* const effect = new Effect(
      EffectName, "Collision",
      {Positions, Colors, {oocpc::visu::LayoutFloat, description.dataName.c_str(), oocpc::visu::TypeFloat}});
  effect->SetParameter(description.computesClash, "u_ClashComputingMode", Effect::BothShaders);
  effect->SetParameter(description.min, "u_ScalarMinValue", Effect::BothShaders);
  effect->SetParameter(description.max, "u_ScalarMaxValue", Effect::BothShaders);
  return effect;
}

// The elevation range is read from the box once, here. If the box changes later, the effect keeps
// the old range until another is built.
Effect* QOR3DPointCloudRep::BuildEffect(const HillshadeEffect&) {
  QORMathPoint low, high;
  if (FAILED(GetBoundingBox().GetLimits(low, high))) return nullptr;
  auto* const effect =
      new Effect(EffectName, "Hillshade", {Positions, {oocpc::visu::LayoutFloat, "Hillshade"}});
  effect->SetParameter(static_cast<float>(low.z), "u_ElevationMin", Effect::BothShaders);
  effect->SetParameter(static_cast<float>(high.z), "u_ElevationMax", Effect::BothShaders);
  return effect;
}

Effect* QOR3DPointCloudRep::BuildEffect(const DynamicHillshadeEffect&) {
  return WithHillshade(new Effect(EffectName, "DynamicHillshadeSimple", {Positions}), true);
}

Effect* QOR3DPointCloudRep::BuildEffect(const ClassificationEffect&) {
  return new Effect(EffectName, "Classification",
                    {Positions, Colors, {oocpc::visu::LayoutFloat, "Classification", oocpc::visu::TypeInt8}});
}

Effect* QOR3DPointCloudRep::BuildEffect(const HideAndColorEffect&) {
  return new Effect(EffectName, "Hide", {Positions, Colors, {oocpc::visu::LayoutFloat, "Hidden"}});
}

HRESULT QOR3DPointCloudRep::SetEffect(QORPointCloudEffect* effect) {
  // Owned from the first line on, so that both early returns delete the effect, as callers rely on
  // when they release it.
  std::unique_ptr<QORPointCloudEffect> owned(effect);
  if (!_impl || !effect) return E_FAIL;
  if (!_impl->SetEffect(effect)) return S_FALSE;
  // The implementation has taken the effect over by now; without the release it would be deleted
  // twice.
  static_cast<void>(owned.release());
  ApplyEffectMaterial();
  // Levels drawn with the former effect have to be drawn anew. While they are still pending this
  // is left out, and BuildLOD makes the same distinction.
  if (!_impl->GetPointCloudProxy().IsLODPending()) _impl->DirtifyLOD();
  return S_OK;
}

void QOR3DPointCloudRep::ApplyEffectMaterial() {
  if (!_effectMaterial) _effectMaterial.reset(new QORGraphicMaterial);
  const QORMaterialApplication* const own = GetMaterialApplication();
  // A single difference in material, inheritance or layer is enough to replace the application.
  // All others on the rep are then removed with it.
  if (!own || own->GetGraphicMaterial() != _effectMaterial.get() ||
      own->GetMaterialInheritance() != EffectInheritance || own->GetLayer() != EffectLayer) {
    RemoveAllMaterialApplication();
    AddMaterialApplication(QORMaterialApplication(_effectMaterial.get(), EffectInheritance, EffectLayer));
  }
  // Told even when the application was already right, because a change of effect alone alters
  // nothing else on the rep.
  QORTellChange(*this, QORChange::Materials);
}

QORPointCloudEffect* QOR3DPointCloudRep::GetEffect() const {
  return _impl ? _impl->GetEffect() : nullptr;
}

HRESULT QOR3DPointCloudRep::SetParameterFloat(const char* name, float value) {
  QORPointCloudEffect* const effect = GetEffect();
  // The effect itself says which shaders use the name, so callers needn't know.
  return effect ? effect->SetParameter(value, name, effect->GetShadersWith(name)) : E_FAIL;
}

void QOR3DPointCloudRep::SetGraphicMaterial(QORGraphicMaterial* material) {
  if (!material || material == _effectMaterial.get()) return;
  // From here on the given material counts as the rep's own, so CheckEffectColorOverride resets
  // the colour for it instead of overriding.
  _effectMaterial = QORHold(material);
  QOR3DRep::SetGraphicMaterial(material);
}

void QOR3DPointCloudRep::CheckEffectColorOverride(QORRender& render) {
  // For a render that is no QORRepRender the material counts as null, which leads to a reset
  // below.
  QORGraphicMaterial* const material =
      dynamic_cast<QORRepRender*>(&render) ? render.GetCurrentMaterial() : nullptr;
  if (!_impl || !_impl->GetRender()) return;
  // DrawInFrame comes here before each visit, so a colour from an earlier frame is undone once no
  // foreign material applies.
  if (!material || material == _effectMaterial.get())
    _impl->GetRender()->ResetEffectColor();
  else
    _impl->GetRender()->OverrideEffectColor(*material);
}

// Highlight and selection.

void QOR3DPointCloudRep::ResetHighlight() {
  constexpr float nothing[6][4] = {};
  QORPointCloudEffect* const effect = GetEffect();
  if (!effect) return;
  // The frustum and the trap are set separately, so both have to be cleared.
  effect->FrustumQuery(nothing);
  effect->HighlightTrap(0);
}

void QOR3DPointCloudRep::FrustumQuery(const float planes[6][4]) {
  // The parameter is really a pointer to rows of four floats, so the compiler doesn't check their
  // number: callers must pass all six planes.
  if (QORPointCloudEffect* const effect = GetEffect())
    effect->FrustumQuery(*reinterpret_cast<const QORPointCloudEffect::Planes*>(planes));
}

void QOR3DPointCloudRep::SetSelectionFrustum(const double (&planes)[6][4]) {
  // Only stores the planes, 6 * 4 doubles or 192 bytes; the effect isn't told. The reference
  // parameter makes the compiler check the size, so sizeof fits both sides.
  std::memcpy(_selection, planes, sizeof _selection);
}
void QOR3DPointCloudRep::GetSelectionFrustum(double (&planes)[6][4]) const {
  std::memcpy(planes, _selection, sizeof _selection);
}

// The engine.

OOCPointCloudVisuProxy* QOR3DPointCloudRep::GetPointCloudProxy() const {
  return _impl ? &_impl->GetPointCloudProxy() : nullptr;
}

int QOR3DPointCloudRep::Loading() const {
  return _impl ? _impl->Loading() : 0;
}

HRESULT QOR3DPointCloudRep::BuildLOD(bool on) {
  if (!_impl) return E_FAIL;
  OOCPointCloudVisuProxy& proxy = _impl->GetPointCloudProxy();
  // The engine outlives the rep and may call this after the rep is gone. The weak reference then
  // yields nothing, and it doesn't keep the implementation alive meanwhile.
  const auto markDirty = [own = std::weak_ptr(_impl)] {
    if (const auto impl = own.lock()) impl->DirtifyLOD();
  };
  const HRESULT result = proxy.BuildLOD(on, markDirty, 0);
  // With nothing pending the levels are marked at once; otherwise that is left to the callback.
  if (SUCCEEDED(result) && !proxy.IsLODPending()) _impl->DirtifyLOD();
  return result;
}

void QOR3DPointCloudRep::Traverse(QOR3DViewpoint& viewpoint, QORSupport* support) {
  if (_impl) _impl->Traverse(viewpoint, support, this);
}

void QOR3DPointCloudRep::StartLoadingAnimation(QORViewer* viewer) {
  if (_impl) _impl->StartLoadingAnimation("QOR3DPointCloudAnimation", viewer, *this);
}
void QOR3DPointCloudRep::StopLoadingAnimation() {
  if (_impl) _impl->StopLoadingAnimation();
}

// Bounds and drawing.

QORMathBox QOR3DPointCloudRep::GetBoundingBox() const {
  QORMathBox box;
  if (_impl) _impl->GetBoundingBox(box);
  return box;
}

bool QOR3DPointCloudRep::HasPoints() const {
  QORMathPoint low, high;
  // An empty box has no limits, so GetLimits fails for it; no points are counted.
  return SUCCEEDED(GetBoundingBox().GetLimits(low, high));
}

void QOR3DPointCloudRep::ComputeBoundingElement(int show) {
  if (HasPoints()) {
    const QORMathBox box = GetBoundingBox();
    // The sphere around the box: its radius is half the diagonal. A box from (0, 0, 0) to (3, 4,
    // 12) has a diagonal of 13 and so a radius of 6.5. Without points the sphere is left alone,
    // and the base class runs in both cases.
    GetSphere() =
        QOR3DBoundingSphere(QORMathPointf(box.GetBoxCenter()),
                            static_cast<float>(box.GetLowLimit().DistanceTo(box.GetHighLimit()) / 2));
  }
  QOR3DRep::ComputeBoundingElement(show);
}

bool QOR3DPointCloudRep::IsDrawnBy(const QORCullingRender& render) const {
  constexpr int WithoutClouds = 1;
  return render.GetDrawType() != WithoutClouds;
}

// Needs an implementation, which DrawShading checks before it calls.
void QOR3DPointCloudRep::DrawInFrame(QORCullingRender& render) {
  CheckEffectColorOverride(render);
  // This and the next are named objects so that they last until Visit has returned.
  const QORShowMaterials shown(render);
  const QORPrimitivesScope primitives(render);  // whose points an effect can size
  _impl->Visit(render, this);
}

void QOR3DPointCloudRep::DrawShading(QORRender& render, int inside) {
  if (auto* const culling = dynamic_cast<QORCullingRender*>(&render)) {
    if (_impl && IsDrawnBy(*culling)) DrawInFrame(*culling);
    // Returns even if nothing was drawn, so that a culling render can't reach the box handling
    // below.
    return;
  }
  const bool isPicked = render.GetMetaObject()->IsAKindOf(QORPickingRender::MetaObject());
  if (!(isPicked || render.IsA3DBoundingBoxRender()) || !HasPoints()) return;
  // This render looks at the box itself, to select what lies in the window of it.
  const bool isSelected = render.GetMetaObject()->IsAKindOf(QORPickingInsideRender::MetaObject());
  if (!isSelected && !OkToDraw(render, &inside)) return;
  // Block clouds have their own entry in both renders; null means a plain point cloud.
  auto* const blocks = QORSysDynamicCast<QOR3DBlockCloudRep>(this);
  if (isPicked) {
    QORPickingRender& picking = static_cast<QORPickingRender&>(render);
    blocks ? picking.DrawBlockCloud(*blocks, GetBoundingBox())
           : picking.DrawPointCloud(*this, GetBoundingBox());
  } else {
    // The cast holds because the test above lets through only picking and bounding box renders,
    // and picking is dealt with first.
    QOR3DBoundingBoxRender& box = static_cast<QOR3DBoundingBoxRender&>(render);
    blocks ? box.DrawBlockCloud(*blocks) : box.DrawPointCloud(*this);
  }
}

// Files. After the rep: a number without meaning, and whether a block of data follows.

void QOR3DPointCloudRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  streamer.WriteInt(0);
  // Tells UnStream that no block follows. The order of these writes must match its reads.
  streamer.WriteBoolean(false);
  if (HasPoints()) streamer.ReportLoss("Files hold clouds without their points", IsA());
}

void QOR3DPointCloudRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  int unused;
  streamer.ReadInt(unused);
  // When a block does follow, its length comes first and its content is passed over, so that the
  // next read starts behind it.
  if (!streamer.ReadBoolean()) return;
  unsigned length;
  streamer.ReadULong(length);
  streamer.Advance(length);
}
