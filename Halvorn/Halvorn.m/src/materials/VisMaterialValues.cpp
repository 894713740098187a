/*
 * Reads and writes parameters of a material by index, and carries its texture and base colour over
 * to a legacy material. The plain getters and the setters pass the result of their call through
 * Check, which reports a failure under the parameter's name while the caller goes on. The modified
 * getters build on the plain ones, and CopyBaseColorToLegacy builds on CopyTextureToLegacy.
 * Texture lookups stay outside Check, so a parameter without a texture is not reported. Nothing is
 * kept between calls.
 */
#include "materials/VisMaterialValues.h"

#include <algorithm>
#include <string>

#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialHelper.h"
#include "materials/VisMaterialModel.h"
#include "materials/l_VisMaterialModel.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORTexturePixelImage.h"

namespace VisMaterialValues {
namespace {

bool TakesModifier(const VisMaterial& material, int index) {
  bool supported = false;
  // The result of the call is ignored: the preset false stands when it fails.
  material.IsMADSupported(index, supported);
  return supported;
}

}  // namespace

// The text is built only after a failure: GetParameterValue1f failing on AlphaCoefficient is
// reported as SUCCEEDED(GetParameterValue1f(AlphaCoefficient)). Without a model the type is passed
// as null.
bool Check(HRESULT result, const char* call, const VisMaterial& material, int index) {
  if (SUCCEEDED(result)) return true;
  const std::string text =
      std::string("SUCCEEDED(") + call + "(" + material.GetParameterName(index).ConvertToChar() + "))";
  const VisMaterialModel* const model = material.GetMaterialModel();
  return Check_TRUE_Failed__(text.c_str(), __FILE__, __LINE__,
                             model ? model->GetType().ConvertToChar() : nullptr);
}

// The by-value preset doubles as the output of the call, so a failed read returns it as long as
// the call leaves its output alone.
int GetInt(const VisMaterial& material, int index, int preset) {
  Check(material.GetParameterValue1i(index, preset), "GetParameterValue1i", material, index);
  return preset;
}

float GetFloat(const VisMaterial& material, int index, float preset) {
  Check(material.GetParameterValue1f(index, preset), "GetParameterValue1f", material, index);
  return preset;
}

QORMathVectorf GetColor(const VisMaterial& material, int index, const QORMathVectorf& preset) {
  QORMathVectorf color = preset;
  Check(material.GetParameterValue3f(index, color.x, color.y, color.z), "GetParameterValue3f", material,
        index);
  return color;
}

float GetModifiedFloat(const VisMaterial& material, int index) {
  // 1 and 0 leave a parameter without a modifier unchanged. With multiplier 2 and addend 0.5, a
  // value of 0.25 gives 1.
  float multiplier = 1, addend = 0;
  if (TakesModifier(material, index)) material.GetParameterMADModifier1f(index, multiplier, addend);
  return GetFloat(material, index) * multiplier + addend;
}

QORMathVectorf GetModifiedColor(const VisMaterial& material, int index) {
  QORMathVectorf m(1, 1, 1), a(0, 0, 0);
  if (TakesModifier(material, index)) material.GetParameterMADModifier3f(index, m, a);
  // Black instead of GetColor's default white, so that a failed read leaves just the addend, as in
  // GetModifiedFloat.
  const QORMathVectorf c = GetColor(material, index, {0, 0, 0});
  return {c.x * m.x + a.x, c.y * m.y + a.y, c.z * m.z + a.z};
}

IVisTexturePtr GetDrawnTexture(const VisMaterial& material, int index) {
  IVisTexturePtr texture;
  if (FAILED(material.GetParameterPerformanceTexture(index, texture)))
    material.GetParameterTexture(index, texture);
  return texture;
}

void SetInt(VisMaterial& material, int index, int value) {
  Check(material.SetParameterValue1i(index, value), "SetParameterValue1i", material, index);
}

void SetFloat(VisMaterial& material, int index, float value) {
  Check(material.SetParameterValue1f(index, value), "SetParameterValue1f", material, index);
}

void SetColor(VisMaterial& material, int index, const QORMathVectorf& color) {
  Check(material.SetParameterValue3f(index, color.x, color.y, color.z), "SetParameterValue3f", material,
        index);
}

void Set(VisMaterial& material, int index, const VisMaterialKind::Values& values) {
  const VisMaterialModel* const pModel = material.GetMaterialModel();
  if (!QORCheckPointer(pModel)) return;
  const VisMaterialParameter& parameter = pModel->GetLetter()->GetParam(index);
  constexpr int MaxElementCount = 64;
  // The count comes from the parameter, not from the values: a single 3 for a parameter of four
  // elements is sent as 3, 0, 0, 0. Elements beyond the 64th are not sent.
  const int count = std::min(parameter.GetNumberOfElements(), MaxElementCount);
  // Integers have their own call; the other types go as floats, except a texture, for which
  // nothing is set.
  if (parameter.GetType() == VisMaterialParameter::eInt) {
    int numbers[MaxElementCount] = {};
    std::ranges::copy(values, numbers);
    Check(material.SetParameterValuesi(index, numbers, count), "SetParameterValuesi", material, index);
  } else if (parameter.GetType() != VisMaterialParameter::eTexture) {
    float numbers[MaxElementCount] = {};
    std::ranges::copy(values, numbers);
    Check(material.SetParameterValuesf(index, numbers, count), "SetParameterValuesf", material, index);
  }
}

// Each step that can return false comes before the first change to the legacy material.
bool CopyTextureToLegacy(const VisMaterial& material, int index, bool keepAlpha, QORGraphicMaterial& legacy) {
  IVisTexturePtr texture;
  VisMaterialTextureSampler sampler;
  if (FAILED(material.GetParameterTexture(index, texture)) ||
      FAILED(material.GetParameterSampler(index, sampler)))
    return false;
  const QORHolder<QORPixelImage> exported(IVisTextureExporter::Export(texture));
  if (!exported) return false;
  auto* const withLevels = QORSysDynamicCast<QORTexturePixelImage>(exported.get());
  // An export that already is a QORTexturePixelImage is used as it is; from another kind of image
  // a new one is built.
  const QORHolder<QORTexturePixelImage> image =
      withLevels ? QORHold(withLevels) : QORHolder<QORTexturePixelImage>(new QORTexturePixelImage(*exported));
  if (!keepAlpha && image->GetFormat() == RGBA) image->ChangeFormat(RGB);
  legacy.SetTextureImage(image.get());
  VisMaterialHelper::SetLegacySampler(legacy, sampler);
  return true;
}

void CopyBaseColorToLegacy(const VisMaterial& material, int index, const QORMathVectorf& color,
                           QORGraphicMaterial& legacy) {
  const bool isTextured = CopyTextureToLegacy(material, index, false, legacy);
  // The texture is modulated by this colour, and white keeps the texels as they are: 0.8 * 1 =
  // 0.8. The given colour is then not used at all.
  const QORMathVectorf shown = isTextured ? QORMathVectorf(1, 1, 1) : color;
  for (const QORColorType type : {QORDiffuseColor, QORAmbientColor})
    legacy.SetColor(type, shown.x, shown.y, shown.z);
  if (!isTextured) return;
  legacy.SetTextureFunction(QORTextureModulate);
  legacy.SetMappingFunction(QORNoMapping);
}

}  // namespace VisMaterialValues
