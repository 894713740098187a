#pragma once

#include "materials/l_VisMaterialModel.h"

// "Visu.ShaderOverride": the model of one effect file. Its parameters are those of the built-in model that
// the effect inherits, if any, and then the effect's own.
class QOR_EXPORT l_VisShaderMaterialModel : public l_VisMaterialModel {
 public:
  // With an effect of the graphics driver.
  explicit l_VisShaderMaterialModel(const QORUnicodeString& path);
  // The effect loads the file. It must outlive the letter, and is never deleted: its driver may go first.
  l_VisShaderMaterialModel(const QORUnicodeString& path, QORIShader* effect);

  const QORIShader* GetCustomShader() const override { return m_pShader; }
  const VisMaterialModel* GetBaseMaterialModel() const override { return m_pBaseModel; }
  unsigned char IsTransparent(const VisMaterial* material) const override;
  bool IsTransparencyInTexels(const VisMaterial& material) const override;
  // With the values of the legacy material's effect, else of the model's own.
  void InitMaterial(VisMaterial* pMat, const QORGraphicMaterial* ipOriginMat) const override;

 protected:
  void DrvInitLegacyMaterial(const VisMaterial* pVisMat, QORGraphicMaterial* iopMat) const override;

 private:
  void DeclareEffect();
  void TakeParameter(const QORIShader& effect, int parameter, VisMaterial& material) const;

  const VisMaterialModel* m_pBaseModel = nullptr;
  QORIShader* const m_pShader;
};
