/*
 * Runs a translation that is described by tables: fixed settings first, then steps that read the
 * input by name and write the output by enumerator. VisTranslation does the reading and writing,
 * and picks the setter by parameter type and element count. Output of another model is reached by
 * translating into a temporary specular-glossiness material and letting that material's letter do
 * the rest.
 */
#include "materialmodels/VisTranslatedModel.h"

#include <algorithm>

#include "System/QORHolder.h"
#include "materialmodels/VisMaterialPerformanceTranslator.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialValues.h"
#include "textures/IVisTexture.h"

namespace Translator = VisMaterialPerformanceTranslator;
namespace Values = VisMaterialValues;

namespace {

const l_VisMaterialModel& GetLetter(const VisMaterial& material) {
  return *material.GetMaterialModel()->GetLetter();
}

// For a modifier, values[0] is the multiplier and values[1] the addend.
void Apply(const VisTranslatedModel::Setting& setting, const VisTranslation& translation) {
  VisMaterial& output = translation.output;
  const int index = translation._pId(setting.target);
  if (setting.what == setting.Value) return Values::Set(output, index, setting.values);
  Values::Check(output.SetParameterMADModifier1f(index, setting.values[0], setting.values[1]),
                "SetParameterMADModifier1f", output, index);
}

}  // namespace

int VisTranslation::GetIndex(const char* name) const {
  return GetLetter(input).GetParamIndex(name);
}

int VisTranslation::_pId(Target target) const {
  return GetLetter(output).GetId(target);
}

int VisTranslation::GetInt(const char* name) const {
  return Values::GetInt(input, GetIndex(name));
}

float VisTranslation::GetFloat(const char* name, float preset) const {
  return Values::GetFloat(input, GetIndex(name), preset);
}

QORMathVectorf VisTranslation::GetStoredColor(const char* name) const {
  return Values::GetColor(input, GetIndex(name));
}

QORMathVectorf VisTranslation::GetColor(const char* name) const {
  const QORMathVectorf stored = GetStoredColor(name);
  // Gamma correction works in place on an array, so the stored colour is copied out and the input
  // stays as it is.
  float color[] = {stored.x, stored.y, stored.z};
  Translator::ApplyGammaCorrection(input, GetIndex(name), color);
  return QORMathVectorf(color);
}

void VisTranslation::SetInt(Target target, int value) const {
  Values::SetInt(output, _pId(target), value);
}

void VisTranslation::SetFloat(Target target, float value) const {
  Values::SetFloat(output, _pId(target), value);
}

void VisTranslation::SetColor(Target target, const QORMathVectorf& color) const {
  Values::SetColor(output, _pId(target), color);
}

void VisTranslation::SetValue(Target target, const QORMathVectorf& value) const {
  const VisMaterialParameter& parameter = GetLetter(output).GetParam(_pId(target));
  if (parameter.GetType() == VisMaterialParameter::eTexture) return;
  // The fraction is cut off: 2.9 becomes 2.
  if (parameter.GetType() == VisMaterialParameter::eInt) return SetInt(target, static_cast<int>(value.x));
  parameter.GetNumberOfElements() == 1 ? SetFloat(target, value.x) : SetColor(target, value);
}

// The input's type is looked at here and the target's in SetValue. An integer skips that second
// look and goes straight to SetInt.
void VisTranslation::PassValue(const char* name, Target target) const {
  const VisMaterialParameter& parameter = GetLetter(input).GetParam(GetIndex(name));
  if (parameter.GetType() == VisMaterialParameter::eTexture) return;
  if (parameter.GetType() == VisMaterialParameter::eInt) return SetInt(target, GetInt(name));
  using Factor = VisTranslatedModel::Step::Factor;
  // Factor gives both branches one type and spreads a single number: 0.4 becomes (0.4, 0.4, 0.4).
  // Colours are gamma corrected on the way, single numbers are not.
  SetValue(target, parameter.GetNumberOfElements() == 1 ? Factor(GetFloat(name)) : Factor(GetColor(name)));
}

void VisTranslation::PassModifier(const char* name, Target target, const QORMathVectorf& factor) const {
  const int index = GetIndex(name);
  // The target's element count decides, so a colour modifier is used even when the source is a
  // single number.
  if (GetLetter(output).GetParam(_pId(target)).GetNumberOfElements() == 1)
    Translator::TranslateMADModifier1f(input, output, index, _pId(target), factor.x, 0);
  else
    Translator::TranslateMADModifier3f(input, output, index, _pId(target), factor, {0, 0, 0});
}

void VisTranslation::PassTexture(const char* name, Target target) const {
  Translator::TranslateTexture(input, output, GetIndex(name), _pId(target));
}

// A step without a source must supply a value function and ask for neither factor nor texture,
// because each of the other paths looks the source up by name.
void VisTranslatedModel::Step::Pass(const VisTranslation& translation) const {
  if (factor) translation.PassModifier(source, target, factor(translation));
  if (passing == WithTexture) translation.PassTexture(source, target);
  value ? translation.SetValue(target, value(translation)) : translation.PassValue(source, target);
}

// The factor is called without a test, so a step that runs this must have one.
void VisTranslatedModel::Step::PassGlossinessUpTo(float full, const VisTranslation& t) const {
  const l_VisMaterialModel& letter = GetLetter(t.input);
  // A colour parameter without gamma correction marks the older glossiness scale.
  const bool isLegacy = !letter.GetParam(letter.GetColorParameterIndex()).IsGammaCorrection();
  t.PassModifier(source, target, factor(t));
  const float glossiness = t.GetFloat(source);
  // The remapping works on a share of the full value: if full is 100, a glossiness of 50 is
  // remapped as 0.5 and multiplied by 100 again.
  t.SetFloat(target, isLegacy ? full * Translator::RemapLegacyGlossiness(glossiness / full) : glossiness);
  if (!isLegacy) return t.PassTexture(source, target);
  const int index = t.GetIndex(source);
  // The texels need the same remapping as the value, so a remapped image takes the place of the
  // input's texture.
  Translator::TranslateOverrideTexture(
      t.input, t.output, index, t._pId(target),
      Translator::RemapLegacyGlossinessImage(Values::GetDrawnTexture(t.input, index)));
}

HRESULT VisTranslatedModel::UpdatePerformanceMaterial(const VisMaterial& ipMat, VisMaterial& opPerfMat,
                                                      int iParamIndex) const {
  l_VisMaterialModel::UpdatePerformanceMaterial(ipMat, opPerfMat, AllParameters);
  if (GetLetter(opPerfMat).GetTypeDesc().GetType() != VisMaterialModelVersion::eSpecularGlossiness) {
    const VisMaterialFactory factory;
    // The temporary material starts without the input's values, so both halves run in full
    // whatever iParamIndex says. The inner call finds a specular-glossiness output and doesn't
    // come back here. The holder releases the material on return.
    const QORHolder<VisMaterial> between(factory.CreateMaterial(factory.GetSpecularGlossinessModel()));
    UpdatePerformanceMaterial(ipMat, *between, AllParameters);
    GetLetter(*between).UpdatePerformanceMaterial(*between, opPerfMat, AllParameters);
    return S_OK;
  }

  const VisTranslation translation(ipMat, opPerfMat, iParamIndex);
  // Settings come before the steps, so a step that writes the same target has the last word.
  if (translation.IsFull())
    for (const Setting& setting : _tables.settings) Apply(setting, translation);
  // Unused trigger slots are null and must not be looked up. A step with neither source nor
  // triggers therefore runs only with runsAlways, even in a full translation.
  const auto triggers = [&](const char* name) { return name && translation.HasChanged(name); };
  for (const Step& step : _tables.steps) {
    // runsAlways matters in partial runs, where the base class call above has just written the
    // common parameters again.
    if (!step.runsAlways && !triggers(step.source) && std::ranges::none_of(step.otherTriggers, triggers))
      continue;
    step.run ? step.run(translation, step) : step.Pass(translation);
  }
  return S_OK;
}
