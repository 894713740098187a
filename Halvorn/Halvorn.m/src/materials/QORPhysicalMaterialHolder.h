#pragma once

#include <string_view>

#include "materials/QORGraphicMaterial.h"

class QORIPhysicalMaterial;

// Carries a physical material, which it owns, where only legacy materials are known. The graphics driver
// makes that material; with a driver that has none it is null, and all that needs it fails.
class QOR_EXPORT QORPhysicalMaterialHolder : public QORGraphicMaterial {
  QORDeclareClass;

  QORPhysicalMaterialHolder();
  QORPhysicalMaterialHolder(const QORPhysicalMaterialHolder& source);
  QORPhysicalMaterialHolder& operator=(const QORPhysicalMaterialHolder&) = delete;
  QORGraphicMaterial* Clone() const override;
  // With this configuration, or with none for null. Null when it is refused.
  static QORPhysicalMaterialHolder* CreateInstance(const char* path);
  static QORPhysicalMaterialHolder* CreateInstanceFromBuffer(const char* text);

  QORIPhysicalMaterial* GetMaterial() { return _material.get(); }
  const QORIPhysicalMaterial* GetMaterial() const { return _material.get(); }

  HRESULT SetConfigurationFromFile(const char* path);
  HRESULT SetConfigurationFromBuffer(const char* text);
  // A file that can't be written whole stays as it was.
  HRESULT Save(const char* path) const;

  QORGraphicMaterialType GetMatType() const override { return REPhysicalMaterial; }
  // 0, but for the transparency of a material that may be transparent.
  float GetCoefficient(QORCoefficientType type) const override;
  // Reported, and without effect.
  void SetCoefficient(QORCoefficientType type, float value) override;
  bool IsAlphaTestEnabled() const override;

  // The legacy record and the QORPhysicalSection; in old versions the legacy material that comes nearest.
  void Stream(QORStreamer& streamer, int unused) override;
  void UnStream(QORStreamer& streamer) override;
  // While it is on, this thread reads sections that stand alone.
  static void SetSkipLegacyUnStream(bool on);

 protected:
  // With the material that this function makes.
  explicit QORPhysicalMaterialHolder(QORIPhysicalMaterial* create(QORPhysicalMaterialHolder*));
  ~QORPhysicalMaterialHolder() override;

  // What a legacy material can show of a channel, picked from a configuration as the material writes it:
  // a colour; the value or multiplier of the few keys that have a coefficient; the sampler of a texture.
  static HRESULT GetParameterFromConfig(std::string_view config, std::string_view key, float& r, float& g,
                                        float& b);
  static HRESULT GetParameterFromConfig(std::string_view config, std::string_view key, float& value);
  HRESULT GetParameterFromConfig(std::string_view config, std::string_view key,
                                 QORTextureFilter& minification, QORTextureFilter& magnification,
                                 QORTextureWrapping& wrapU, QORTextureWrapping& wrapV) const;

 private:
  void _AdaptGraphicMaterial(const QORIPhysicalMaterial* material, QORStreamer& streamer) const;

  std::unique_ptr<QORIPhysicalMaterial> _material;
};
