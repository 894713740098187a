// The five quality tools: one class, by render mode.

#include "Presets.h"
#include "System/QORInstantiateComponent.h"
#include "quality/VisQualityRepository.h"
#include "quality/VisQualityTools.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

using Repository = VisQualityRepository;

// Answers for one render mode what values a preset has and applies them to a viewer's support.
// Find settles where the values come from: the repository, the built-in tables, or custom values
// laid over a built-in preset.
class PresetTools final : public VisQualityTools {
 public:
  explicit PresetTools(RenderMode mode)
      : VisQualityTools(QORString("VisQualityTools" + VisQuality::Convert(mode)), mode) {}

  // Returns 0 when the preset was found and 1 when not.
  int GetQualityData(PresetID preset, VisQualityData& data, const QORString& overrideMode) override {
    if (!Find(preset, data)) return 1;
    PresetID imposed;
    VisQuality::Convert(overrideMode.ConvertToUnicode(), imposed);
    // The preset of the override mode replaces the one asked for. Where Find knows no such preset
    // it leaves the data alone, and the values found above stand.
    Find(imposed, data);
    return 0;
  }

  bool IsParamDisabled(const QORUnicodeString& parameter) override {
    return (GetRenderMode() == VisQuality::Dynamic || GetRenderMode() == VisQuality::GIDynamic) &&
           IsSharedByBothViews(parameter);
  }

  VisQualityData ApplyOverrideOnData(const VisQualityData& data) const override {
    const QORListValQORUnicodeString overridden = Repository::GetOverrideParameters(GetRenderMode());
    if (overridden.Size() == 0) return data;
    // Both start as copies of the data, so parameters outside the list of overridden ones come
    // back as they were given.
    VisQualityData result = data, overrides = data;
    Repository::GetOverrideData(GetRenderMode(), overrides);
    for (const QORUnicodeString& parameter : overridden) result.CopyValue(parameter, overrides);
    return result;
  }

  void UpdateVQMUserPreset(PresetID preset, RenderMode mode) override {
    _SetPresetName(preset,
                   VisQuality::IsUserPreset(preset) ? Repository::GetPresetName(preset, mode)
                                                    : Repository::GetVQMPresetName(preset, mode),
                   mode);
  }

  void ApplyQuality(QORVizViewer* viewer, PresetID preset, const VisQualityData& data) override {
    l_QORSupport* const letter = GetLetter(viewer);
    // A support that was never given a preset has none to be applied anew, and keeps what its host has set.
    if (VisQualityData unused; !letter || (preset != VisQuality::Modified && !Find(preset, unused))) return;
    const RenderMode mode = GetRenderMode();
    letter->SetCurrentQuality(mode, preset, data, true);
    // A still mode that is linked passes the same preset and values to its moving counterpart,
    // Static to Dynamic and GIStatic to GIDynamic. Applying to a moving mode never goes the other
    // way.
    if ((mode == VisQuality::Static || mode == VisQuality::GIStatic) && letter->IsRenderModeLinked(mode)) {
      letter->SetCurrentQuality(mode == VisQuality::Static ? VisQuality::Dynamic : VisQuality::GIDynamic,
                                preset, data, true);
    }
    letter->TakePrecisionFromQuality();
    letter->ComputeDeferredDraw();
    letter->GetSupport().InvalidInfiniteEnv(1);
    letter->GetSupport().SetUpdatePassAlgoFlag(1);
    // Values under an override mode, or modified by hand, aren't remembered as the last choice. In
    // VR a mode without path tracing is remembered under VirtualReality, so it leaves the
    // desktop's entry as it was.
    if (letter->GetOverrideMode().IsEmpty() && preset != VisQuality::Modified) {
      Remember(letter->IsRenderModeVR() && !VisQuality::IsGI(mode) ? VisQuality::VirtualReality : mode,
               preset, data);
    }
  }

 private:
  void _Initialize() override {
    const RenderMode mode = GetRenderMode();
    if (mode == VisQuality::Static) _SetParameterLists(GetClassicParameters(), GetTracedParameters());
    // Names are set for the two still modes, the same two under which Find looks up whether a
    // preset is active.
    if (mode != VisQuality::Static && mode != VisQuality::GIStatic) return;
    for (int preset = VisQuality::Low; preset < VisQuality::MAX_ID; ++preset)
      UpdateVQMUserPreset(PresetID(preset), mode);
  }

  // Leaves the set alone where there is no such preset.
  bool Find(PresetID preset, VisQualityData& data) const {
    const RenderMode mode = GetRenderMode();
    const RenderMode family = VisQuality::IsGI(mode) ? VisQuality::GIStatic : VisQuality::Static;
    // The order decides who wins: an active preset of the repository comes before a built-in one
    // of the same number.
    if (Repository::GetIsActive(preset, family)) {
      data = Repository::GetPresetData(preset, mode);
      return true;
    }
    if (preset != VisQuality::Custom && !Repository::GetIsVQMPresetActive(preset, family))
      return GetBuiltInPreset(preset, mode, data);
    // Custom values need a base below them. A path tracing mode takes the built-in preset its
    // custom profile names, and Default if there is none; other modes take Default at once.
    if (!VisQuality::IsGI(mode) || !GetBuiltInPreset(Repository::GetCustomProfilePresetID(mode), mode, data))
      GetBuiltInPreset(VisQuality::Default, mode, data);
    Repository::GetCustomPresetData(mode, data, preset);
    // GetBuiltInPreset has marked the groups with the preset of the base, so they are marked anew
    // with the one asked for.
    data.GroupPresets.fill(preset);
    return true;
  }

  static void Remember(RenderMode mode, PresetID preset, const VisQualityData& data) {
    // Other presets can be found again by their number, but custom values exist nowhere else and
    // are stored themselves.
    if (preset == VisQuality::Custom) Repository::SetCustomPresetData(mode, data);
    if (preset != Repository::GetLastPreset(mode)) Repository::SetLastPreset(preset, mode);
  }
};

// Registration takes a plain function without arguments, so the mode has to be part of the type.
template <VisQuality::RenderMode mode>
QORBaseUnknown* Make() {
  return new PresetTools(mode);
}

// Runs when the library is loaded, before anything could ask for the components by name.
[[gnu::constructor]] void Register() {
  QORRegisterComponent("VisQualityToolsStatic", Make<VisQuality::Static>);
  QORRegisterComponent("VisQualityToolsDynamic", Make<VisQuality::Dynamic>);
  QORRegisterComponent("VisQualityToolsGIStatic", Make<VisQuality::GIStatic>);
  QORRegisterComponent("VisQualityToolsGIDynamic", Make<VisQuality::GIDynamic>);
  QORRegisterComponent("VisQualityToolsGIBatch", Make<VisQuality::GIBatch>);
}

}  // namespace
