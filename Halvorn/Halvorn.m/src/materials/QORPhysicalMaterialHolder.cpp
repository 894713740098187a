/*
 * Presents a physical material through the interface of a graphic material, and reads single
 * values out of configuration text. The constructors create or copy the physical material for the
 * new holder; loading, saving and the transparency queries then go through _material, which may be
 * null. The GetParameterFromConfig methods work on the text alone, apart from the sampler defaults
 * that one of them takes from this object: FindValue cuts out the piece behind a key, and the Take
 * functions turn it into values.
 */
#include "materials/QORPhysicalMaterialHolder.h"

#include <charconv>
#include <mutex>
#include <optional>

#include "System/QORCheck.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "System/QORMutex.h"
#include "base/QORVizBaseCodeExtension.h"
#include "drawing/QORGraphicsDriver.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/VisMaterialHelper.h"

QORImplementClass(QORPhysicalMaterialHolder, QORGraphicMaterial);

namespace {

using Text = std::string_view;

QORPhysicalMaterialHolder* Create(const char* source,
                                  HRESULT (QORPhysicalMaterialHolder::*load)(const char*)) {
  QORHolder<QORPhysicalMaterialHolder> holder(new QORPhysicalMaterialHolder);
  // A null source skips loading and gives a material with its initial settings. After a failed
  // load the holder isn't released, so the caller gets null and owns nothing.
  return source && FAILED((*holder.*load)(source)) ? nullptr : holder.release();
}

bool Differs(const QORIPhysicalMaterial& material, KLT::ParameterFloat::Type channel, float expected) {
  // Starting from the expected value makes a parameter that GetParameter leaves unset count as not
  // different.
  float value = expected;
  material.GetParameter(channel, value);
  // A texture or a modifier can change the result from place to place or shift it, so either
  // counts as a difference even if the plain value matches.
  return value != expected || material.GetParameterMode(channel) == KLT::ParameterMode::eTexture ||
         GetModifier(material, channel) != KLT::Modifier<KLT::ParameterFloat::Type>();
}

bool MayBeTransparent(const QORIPhysicalMaterial& material) {
  // Alpha from the diffuse channel matters just when that channel is textured. Otherwise opacity
  // must be a plain 1 and transparency a plain 0 to count as opaque; an opacity of 0.8 answers
  // true.
  return (material.GetAlphaMode() == KLT::AlphaMode::eDiffuseChannel &&
          material.GetParameterMode(KLT::ParameterFloat3::eDiffuse) == KLT::ParameterMode::eTexture) ||
         Differs(material, KLT::ParameterFloat::eOpacity, 1) ||
         Differs(material, KLT::ParameterFloat::eTransparency, 0);
}

// From the first marker behind the key up to `end`.
std::optional<Text> FindValue(Text config, Text key, Text marker, char end) {
  // If the key is missing, the inner find gives npos, the outer search starts there and fails too,
  // and the result is empty.
  const size_t at = config.find(marker, config.find(key));
  if (at == Text::npos) return {};
  const Text rest = config.substr(at + marker.size());
  // Without the end character the piece runs to the end of the text. It is a view into config and
  // is valid no longer than that text.
  return rest.substr(0, rest.find(end));
}

// Takes it off a list; 0 for what is none.
float TakeNumber(Text& list) {
  float number = 0;
  // from_chars doesn't skip leading blanks, so they go first; min covers a list of nothing but
  // blanks, where the find gives npos.
  list.remove_prefix(std::min(list.find_first_not_of(' '), list.size()));
  std::from_chars(list.data(), list.data() + list.size(), number);
  const size_t comma = list.find(',');
  // The comma goes with the number: "0.2, 0.4" returns 0.2 and leaves " 0.4". After the last
  // number the list is empty, and further calls return 0.
  list.remove_prefix(comma == Text::npos ? list.size() : comma + 1);
  return number;
}

void TakeFilter(Text name, QORTextureFilter& filter) {
  // eNone is both the fallback and the sign of no usable name; the caller's filter then stays.
  const auto found = KLT::FromName(name, KLT::Filtering::eNone);
  if (found != KLT::Filtering::eNone)
    filter = VisMaterialHelper::ToLegacyTextureFilter(found, KLT::Filtering::eNone);
}

void TakeWrapping(Text name, QORTextureWrapping& wrapping) {
  // eMirrorOnce plays that part here, so a name that yields it leaves the wrapping alone.
  const auto found = KLT::FromName(name, KLT::Wrapping::eMirrorOnce);
  if (found != KLT::Wrapping::eMirrorOnce) wrapping = VisMaterialHelper::ToLegacyTextureWrapping(found);
}

}  // namespace

QORPhysicalMaterialHolder::QORPhysicalMaterialHolder() : QORPhysicalMaterialHolder(CreatePhysicalMaterial) {}

QORPhysicalMaterialHolder::QORPhysicalMaterialHolder(
    QORIPhysicalMaterial* create(QORPhysicalMaterialHolder*)) {
  {
    // The lock is taken just in multiprocessor mode, and the block frees it before the properties
    // are activated.
    std::unique_lock lock(s_MutexForCreateKVFX0Effect, std::defer_lock);
    if (QORVizBaseCodeExtension::GetCodeExtensionUseMultiPro()) lock.lock();
    // The creating function gets this holder while its constructor is still running, with
    // _material not yet set.
    _material.reset(create(this));
  }
  SetMaterialPropertiesActivation(1);
}

// The copied material is tied to the new holder, not to the source; a source without one gives a
// copy without one.
QORPhysicalMaterialHolder::QORPhysicalMaterialHolder(const QORPhysicalMaterialHolder& source)
    : QORGraphicMaterial(source), _material(source._material ? source._material->Copy(this) : nullptr) {}

QORPhysicalMaterialHolder::~QORPhysicalMaterialHolder() = default;

QORGraphicMaterial* QORPhysicalMaterialHolder::Clone() const {
  return new QORPhysicalMaterialHolder(*this);
}

QORPhysicalMaterialHolder* QORPhysicalMaterialHolder::CreateInstance(const char* path) {
  return Create(path, &QORPhysicalMaterialHolder::SetConfigurationFromFile);
}

QORPhysicalMaterialHolder* QORPhysicalMaterialHolder::CreateInstanceFromBuffer(const char* text) {
  return Create(text, &QORPhysicalMaterialHolder::SetConfigurationFromBuffer);
}

HRESULT QORPhysicalMaterialHolder::SetConfigurationFromFile(const char* path) {
  // The loader requires a place for the version, which isn't passed on.
  float version;
  return _material ? _material->LoadConfiguration(path, version) : E_FAIL;
}

HRESULT QORPhysicalMaterialHolder::SetConfigurationFromBuffer(const char* text) {
  float version;
  return _material ? _material->LoadConfigurationFromBuffer(text, version) : E_FAIL;
}

HRESULT QORPhysicalMaterialHolder::Save(const char* path) const {
  QORUnicodeString text;
  // Serializing comes first, so a failure there leaves the existing file untouched.
  if (!_material || FAILED(_material->Serialize(text))) return E_FAIL;
  return QORReplaceFile(path, text.ConvertToChar(), text.GetLengthInByte()) == 0 ? S_OK : E_FAIL;
}

float QORPhysicalMaterialHolder::GetCoefficient(QORCoefficientType type) const {
  constexpr float HalfTransparent = 0.5f;
  // The value is a flag rather than a measure: opacities of 0.9 and 0.1 both give 0.5. Types other
  // than transparency give 0.
  return type == QORTransparency && _material && MayBeTransparent(*_material) ? HalfTransparent : 0;
}

void QORPhysicalMaterialHolder::SetCoefficient(QORCoefficientType, float) {
  CheckFailure__("", __FILE__, __LINE__);
}

bool QORPhysicalMaterialHolder::IsAlphaTestEnabled() const {
  return _material && _material->IsAlphaTestEnabled();
}

HRESULT QORPhysicalMaterialHolder::GetParameterFromConfig(Text config, Text key, float& r, float& g,
                                                          float& b) {
  std::optional list = FindValue(config, key, "\"Value\" : [", ']');
  if (!list) return E_FAIL;
  // Each call takes one number off the list, so the order of the pointers matters. "[0.2, 0.4, 1]"
  // gives r 0.2, g 0.4 and b 1; components missing from the text become 0.
  for (float* const component : {&r, &g, &b}) *component = TakeNumber(*list);
  return S_OK;
}

HRESULT QORPhysicalMaterialHolder::GetParameterFromConfig(Text config, Text key, float& value) {
  constexpr Text Value = "\"Value\" : ", Multiplier = "\"MADCoefficients\" : [";
  // Each key is paired with the text right before its number. For multipliers that is the opening
  // bracket, so cutting at the comma leaves the first coefficient: "[0.5, 0]" gives 0.5. Keys not
  // listed here fail.
  constexpr std::pair<Text, Text> Markers[] = {{"Version", "\" : "},
                                               {"transparency", Value},
                                               {"reflectivity", Value},
                                               {"glossiness", Value},
                                               {"ambient", Multiplier},
                                               {"diffuse", Multiplier},
                                               {"fresnelCoefficient", Multiplier}};
  const auto marker = std::ranges::find(Markers, key, &std::pair<Text, Text>::first);
  std::optional text =
      marker == std::end(Markers) ? std::nullopt : FindValue(config, key, marker->second, ',');
  if (!text) return E_FAIL;
  value = TakeNumber(*text);
  return S_OK;
}

HRESULT QORPhysicalMaterialHolder::GetParameterFromConfig(Text config, Text key,
                                                          QORTextureFilter& minification,
                                                          QORTextureFilter& magnification,
                                                          QORTextureWrapping& wrapU,
                                                          QORTextureWrapping& wrapV) const {
  const auto find = [&](const char* name) {
    return FindValue(config, key, '"' + std::string(name) + "\" : \"", '"');
  };
  const std::optional min = find("MinFilter"), mag = find("MagFilter"), u = find("TexCoordUWrap"),
                      v = find("TexCoordVWrap");
  // All checks come before the first write, so on failure the four outputs keep their values. A
  // missing "AsTexture" compares unequal to "true" and fails as well.
  if (FindValue(config, key, "\"AsTexture\" : ", ',') != "true" || !min || !mag || !u || !v) return E_FAIL;
  // The holder's own sampler state is filled in first, as the Take functions write nothing for a
  // name they can't use.
  GetTextureFilter(magnification, minification);
  wrapU = GetTextureWrapping(QORComposanteS);
  wrapV = GetTextureWrapping(QORComposanteT);
  TakeFilter(*min, minification);
  TakeFilter(*mag, magnification);
  TakeWrapping(*u, wrapU);
  TakeWrapping(*v, wrapV);
  return S_OK;
}
