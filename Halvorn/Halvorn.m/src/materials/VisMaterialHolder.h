#pragma once

#include "materials/QORGraphicMaterial.h"

class VisJSONValue;
class VisMaterial;

// Carries a physically based material where only legacy materials are known. It tells renders whether the
// material is transparent, alpha-tested or shows the colour of the attributes, and passes its changes on.
class QOR_EXPORT VisMaterialHolder : public QORGraphicMaterial {
  QORDeclareClass;

  explicit VisMaterialHolder(VisMaterial* material = nullptr);
  // A copy shares the material, a clone has a copy of it.
  VisMaterialHolder(const VisMaterialHolder& source);
  VisMaterialHolder& operator=(const VisMaterialHolder&) = delete;
  QORGraphicMaterial* Clone() const override;

  VisMaterial* GetVisMaterial() const { return m_pVisMaterial; }
  void SetVisMaterial(VisMaterial* material);
  // What is drawn; null only without a material.
  const VisMaterial* GetPerformanceMaterial() const;
  HRESULT Serialize(VisJSONValue& json) const;

  QORGraphicMaterialType GetMatType() const override { return REVisMaterial; }
  // 0, but for the transparency of a transparent material.
  float GetCoefficient(QORCoefficientType type) const override;
  bool IsAlphaTestEnabled() const override;
  // Sets "UseGASColor" of the material.
  void SetMaterialPropertiesActivation(int on) override;

  void SetAnimatedTextureImage(QORVizAnimatedTexture*) override {}
  QORVizAnimatedTexture* GetAnimatedTextureImage() const override { return nullptr; }
  void SetMaterialApplication(QORVisMaterialApplication*) override {}
  QORVisMaterialApplication* GetMaterialApplication() const override { return nullptr; }
  HRESULT Add(QORGraphicMaterial*) override { return E_FAIL; }
  HRESULT Remove(QORGraphicMaterial*) override { return E_FAIL; }
  QORVisMaterialIterator* CreateIterator() override { return nullptr; }

  // The document of the performance material; before this version the legacy material that comes nearest.
  static constexpr int DocumentVersion = 210042100;
  void Stream(QORStreamer& streamer, int unused) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~VisMaterialHolder() override;

 private:
  void StreamAsLegacy(QORStreamer& streamer) const;
  void Follow(VisMaterial* material);
  void OnVisMaterialModifiedCB(const char*, void*, QORNotification* notification, void*, int);

  int _callback = 0;
  QORHandler<VisMaterial> m_pVisMaterial;
};
