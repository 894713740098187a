/*
 * Records changes to the display of a point cloud as closures and replays them later on a rep. The
 * setters capture their arguments by value, so nothing here refers to the caller's strings or
 * arrays once a setter has returned. An operation works on the rep itself, on its engine through
 * AddForEngine, or on the effect through AddForEffect, which is built on the former. Engine and
 * effect are looked up at the time of application, so one notification can serve several reps in
 * turn.
 */
#include "clouds/QORModify3DPointCloudRep.h"

#include <algorithm>

#include "clouds/QOR3DBlockCloudRep.h"
#include "clouds/QOR3DPointCloudRepImpl.h"
#include "clouds/QORPointCloudEffect.h"

QORImplementClass(QORModify3DPointCloudRep, QORModify);

using Effect = QORPointCloudEffect;

namespace {

constexpr int ModificationKind = 1;

}  // namespace

QORModify3DPointCloudRep::QORModify3DPointCloudRep(QORBaseUnknown* sender)
    : QORModify(sender, QORBaseUnknown::ClassId(), ModificationKind) {}

// The copy has a list of its own, so operations noted later in one of the two don't turn up in the
// other.
QORModelNotification* QORModify3DPointCloudRep::Clone() const {
  return new QORModify3DPointCloudRep(*this);
}

void QORModify3DPointCloudRep::ApplyTo(QOR3DPointCloudRep& cloud) const {
  for (const Operation& operation : _operations) operation(cloud);
}

void QORModify3DPointCloudRep::AddForEngine(std::function<void(QOR3DPointCloudRepImpl&)> operation) {
  _operations.push_back([operation = std::move(operation)](QOR3DPointCloudRep& cloud) {
    // Without an engine this operation is skipped, and ApplyTo goes on with the next one.
    if (QOR3DPointCloudRepImpl* const impl = cloud.GetImplementation()) operation(*impl);
  });
}

void QORModify3DPointCloudRep::AddForEffect(std::function<void(QORPointCloudEffect&)> operation) {
  AddForEngine([operation = std::move(operation)](QOR3DPointCloudRepImpl& impl) {
    if (Effect* const effect = impl.GetEffect()) operation(*effect);
  });
}

// The effect.

void QORModify3DPointCloudRep::SetMinPointSize(float size) {
  AddForEffect([size](Effect& effect) { effect.SetMinPointSize(size); });
}
void QORModify3DPointCloudRep::SetMaxPointSize(float size) {
  AddForEffect([size](Effect& effect) { effect.SetMaxPointSize(size); });
}
void QORModify3DPointCloudRep::SetImpostorMinPointSize(float size) {
  AddForEffect([size](Effect& effect) { effect.SetImpostorMinPointSize(size); });
}
void QORModify3DPointCloudRep::SetImpostorMaxPointSize(float size) {
  AddForEffect([size](Effect& effect) { effect.SetImpostorMaxPointSize(size); });
}

// The effect merely stores the threshold, and no shader hears of it, so a traversal is noted
// behind it. These are two operations: the traversal is forced even if the cloud has no effect.
void QORModify3DPointCloudRep::SetPixelAreaThreshold(float pixels) {
  AddForEffect([pixels](Effect& effect) { effect.SetPixelAreaThreshold(pixels); });
  ForceUpdate();
}

void QORModify3DPointCloudRep::SetSplattingFactor(float factor) {
  AddForEffect(
      [factor](Effect& effect) { effect.SetParameter(factor, "u_SplattingFactor", Effect::PointShader); });
}

void QORModify3DPointCloudRep::EnableSplatting(bool on) {
  AddForEngine([on](QOR3DPointCloudRepImpl& impl) {
    Effect* const effect = impl.GetEffect();
    // Clouds whose effect did not request "DEF_COLOR" keep their values, also when splatting is
    // switched off.
    if (!effect || !std::ranges::count(effect->GetRequestedData(), "DEF_COLOR")) return;
    // The spacing belongs to the cloud, so it is read at application and not when the change is
    // noted. Zero stands for off.
    const float spacing = on ? impl.GetPointCloudProxy().GetMaximumSpacing() : 0;
    effect->SetParameter(spacing, "u_MaximumSpacing", Effect::PointShader);
    // The impostors get an explicit zero in both cases. As the name is then known for them too,
    // GetShadersWith answers BothShaders for it.
    effect->SetParameter(0, "u_MaximumSpacing", Effect::ImpostorShader);
  });
}

void QORModify3DPointCloudRep::AddParameter(const char* name, std::vector<float> values) {
  if (!name) return;
  AddForEffect([name = std::string(name), values = std::move(values)](Effect& effect) {
    // The layouts are consecutive, so the number of values selects one: a single value gives 12 +
    // 1 - 1 = 12, Float, and four give 12 + 4 - 1 = 15, Color. The callers pass one to four
    // values.
    const auto layout = static_cast<Effect::eLayout>(Effect::Float + values.size() - 1);
    // SetParameter copies the floats before it returns, so the pointer into the captured vector
    // need not live longer.
    effect.SetParameter(reinterpret_cast<const char*>(values.data()), layout, name.c_str(),
                        Effect::BothShaders);
  });
}

void QORModify3DPointCloudRep::SetParameterFloat(const char* name, float value) {
  AddParameter(name, {value});
}
void QORModify3DPointCloudRep::SetParameterFloat2(const char* name, const float (&values)[2]) {
  AddParameter(name, {values, values + 2});
}
void QORModify3DPointCloudRep::SetParameterFloat3(const char* name, const float (&values)[3]) {
  AddParameter(name, {values, values + 3});
}
void QORModify3DPointCloudRep::SetParameterFloat4(const char* name, const float (&values)[4]) {
  AddParameter(name, {values, values + 4});
}

void QORModify3DPointCloudRep::SetShader(const char* name) {
  // A null name notes nothing, so the effect stays as it is.
  if (!name) return;
  AddForEffect([name = QORUnicodeString(name)](Effect& effect) { effect.SetRORIZEffect(name); });
}

void QORModify3DPointCloudRep::SetRenderingEffect(QOR3DPointCloudRep::Rendering mode, const char* dataName,
                                                  oocpc::visu::Type type, bool dynamicHillshade) {
  // A null data name becomes an empty string, because std::string can't be built from null. The
  // operation addresses the rep and not its engine, so a missing engine doesn't skip it here.
  _operations.push_back([mode, name = std::string(dataName ? dataName : ""), type,
                         dynamicHillshade](QOR3DPointCloudRep& cloud) {
    cloud.ToggleDynamicHillshade(dynamicHillshade);
    cloud.SetRenderingEffect(mode, name.c_str(), type);
  });
}

void QORModify3DPointCloudRep::AddPaletteElement(float min, float max, unsigned color) {
  AddForEffect([=](Effect& effect) { effect.AddPaletteElement(min, max, color); });
}
void QORModify3DPointCloudRep::ClearPalette() {
  AddForEffect([](Effect& effect) { effect.ClearPalette(); });
}

void QORModify3DPointCloudRep::HighlightTrap(bool on) {
  AddForEffect([on](Effect& effect) {
    constexpr float nothing[6][4] = {};
    effect.HighlightTrap(static_cast<unsigned char>(on));
    // Switching off also overwrites the frustum, both the stored one and that of the materials.
    // With all normals zero the shift in FrustumQuery adds nothing, so six zero planes arrive.
    // Switching on leaves the frustum alone.
    if (!on) effect.FrustumQuery(nothing);
  });
}

// The engine.

void QORModify3DPointCloudRep::DisplayLODOnly(bool on) {
  AddForEngine([on](QOR3DPointCloudRepImpl& impl) { impl.SetLODOnly(on); });
}
void QORModify3DPointCloudRep::SetMovable(bool on) {
  AddForEngine([on](QOR3DPointCloudRepImpl& impl) { impl.SetIsMovable(on); });
}
void QORModify3DPointCloudRep::BuildLOD(bool on) {
  _operations.push_back([on](QOR3DPointCloudRep& cloud) { cloud.BuildLOD(on); });
}
void QORModify3DPointCloudRep::DirtyAll() {
  AddForEngine([](QOR3DPointCloudRepImpl& impl) { impl.DirtyAllNodes(); });
}
void QORModify3DPointCloudRep::ForceUpdate() {
  AddForEngine([](QOR3DPointCloudRepImpl& impl) { impl.ForceTraverse(); });
}
void QORModify3DPointCloudRep::SetVersion(uint64_t version) {
  AddForEngine(
      [version](QOR3DPointCloudRepImpl& impl) { impl.GetPointCloudProxy().SetUpdateIteration(version); });
}

void QORModify3DPointCloudRep::SetBlockCloudOcclusion(bool on) {
  _operations.push_back([on](QOR3DPointCloudRep& cloud) {
    auto* const blocks = QORSysDynamicCast<QOR3DBlockCloudRep>(&cloud);
    // Other kinds of clouds, and block clouds without an engine, are left as they are; the flag
    // isn't toggled for them either.
    if (!blocks || !blocks->GetImplementation()) return;
    blocks->GetImplementation()->DirtyAllNodes();
    blocks->ToggleBlockOcclusion(on);
  });
}
