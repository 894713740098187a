#pragma once

#include <optional>
#include <span>

#include "System/QORNumericLocale.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/QORIShaderDesc.h"

class ZMOSysTrace;

// One translation of a shader description into a physical material: its catalog, its trace, and what its two
// passes share. While it lives, this thread reads and prints numbers with ".".
class TranslationContext {
 public:
  TranslationContext(const QORIShaderDesc& description, QORIPhysicalMaterial& material);
  ~TranslationContext();

  // In the catalog, or in those from which it inherits.
  std::optional<std::string> LookupCatalogValue(const std::string& key) const;
  // Empty when there is none.
  std::string Get(const std::string& key) const { return LookupCatalogValue(key).value_or(""); }
  // The first of this name, or null.
  const ShaderDescParameter* FindShaderParameter(const std::string& name) const;

  [[gnu::format(printf, 2, 3)]] void Info(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void Warning(const char* format, ...) const;
  [[gnu::format(printf, 2, 3)]] void Error(const char* format, ...) const;
  // As information or as an error.
  [[gnu::format(printf, 3, 4)]] void Report(bool succeeded, const char* format, ...) const;

  // These set something of the material, and report it.
  void SetAlphaMode(KLT::AlphaMode::Type mode, const char* how = "updated") const;
  void SetMappingOperator(KLT::MappingOperator::Type type) const;
  template <class Channel>
  void SetValue(Channel channel, const KLT::Numbers<Channel>& value, bool isValid = true) const {
    Report(SUCCEEDED(material.SetParameter(channel, KLT::ToValue(value))) && isValid,
           "Parameter %s value updated to %s", KLT::GetName(channel), Print(value).c_str());
  }
  template <class Channel>
  void SetMode(Channel channel, KLT::ParameterMode::Type mode) const {
    Report(SUCCEEDED(material.SetParameterMode(channel, mode)), "Parameter %s mode updated to %s",
           KLT::GetName(channel), KLT::GetName(mode));
  }
  template <class Channel>
  void SetModifier(Channel channel, const KLT::Numbers<Channel>& m, const KLT::Numbers<Channel>& a) const {
    Report(SUCCEEDED(material.SetMadModifier(channel, KLT::ToValue(m), KLT::ToValue(a))),
           "Parameter %s MAD updated to ( m = %s, a = %s )", KLT::GetName(channel), Print(m).c_str(),
           Print(a).c_str());
  }

  // Where textures lie. The rotation is in radians.
  struct Placement {
    std::array<float, 2> flip = {1, 1}, scale = {1, 1}, offset = {0, 0};
    std::array<float, 1> rotation = {0};
  };
  // Multiplies the scale.
  void Rescale(Placement& placement, const std::array<float, 2>& size) const;
  void SetPlacement(const Placement& placement) const;

  // Whether the text begins with all of them. Those that it has are taken in any case.
  static bool ReadNumbers(const std::string& text, std::span<float> numbers);
  // "( 1.000, 2.000 )"; the second prints a single number bare.
  static std::string PrintList(std::span<const float> numbers);
  static std::string Print(std::span<const float> numbers);

  const QORIShaderDesc& description;
  QORIPhysicalMaterial& material;
  const std::string catalog;

 private:
  const QORNumericLocaleC _locale;
  ZMOSysTrace* _trace = nullptr;
};

// What catalogs call the layers and the maps of a material.
struct TranslatedLayer {
  const char* name;
  const char* lowerName;
  void (QORIPhysicalMaterial::*set)(bool);
};
inline constexpr TranslatedLayer TranslatedLayers[] = {
    {"Coating", "coating", &QORIPhysicalMaterial::SetCoating},
    {"Flakes", "flakes", &QORIPhysicalMaterial::SetFlakes}};
inline constexpr std::pair<const char*, KLT::ParameterMap::Type> TranslatedMaps[] = {
    {"Normal", KLT::ParameterMap::eNormalMap}, {"Height", KLT::ParameterMap::eHeightMap}};

// The two passes: what the catalog gives every material of the template, then what the description says.
void TranslateDefaults(const TranslationContext& context);
void TranslateActualValues(const TranslationContext& context);
