#pragma once

#include "System/QORListVal.h"
#include "materials/VisMaterialModelVersion.h"

class QORGraphicMaterial;
class VisMaterial;
class VisMaterialModel;

// Hands out material models, makes materials of them and wraps those for reps and material applications,
// which know only legacy materials. It has no state: make one where it is needed, on any thread.
// The caller releases the materials and wrappers, never a model. Null stands for a model that does not exist.
class QOR_EXPORT VisMaterialFactory {
 public:
  using Release = VisMaterialModelVersion::Release;
  using TypeDesc = VisMaterialModelVersion::TypeDesc;

  virtual ~VisMaterialFactory() = default;

  const VisMaterialModel* GetBasicMaterialModel() const;
  const VisMaterialModel* GetKVPBRModel_Latest() const;
  const VisMaterialModel* GetKVPBRModel_Versioned(const Release& release) const;
  const VisMaterialModel* GetEVisuPBRModel() const;
  const VisMaterialModel* GetSpecularGlossinessModel() const;
  const VisMaterialModel* GetSpecularGlossinessModel_Versioned(const Release& release) const;
  // The labels of all models.
  const QORListValQORUnicodeString& GetMaterialModelNames() const;

  // With the defaults of the model.
  VisMaterial* CreateMaterial(const VisMaterialModel* model) const;
  // Of the model of this effect file, with the effect's values. Where the graphics driver has no effects, the
  // model has no custom shader and only the common parameters.
  VisMaterial* CreateMaterialShader(const QORUnicodeString& effect) const;
  // Only of the specular-glossiness model.
  VisMaterial* CreateMaterialFromREPhysicalMaterial(const VisMaterialModel* model) const;

  QORGraphicMaterial* CreateGraphicMaterialWrapper(VisMaterial* ipMat) const;
  // Null for the models that are the library's own business.
  VisMaterial* GetVisMaterialFromWrapper(const QORGraphicMaterial* ipMat) const;
  // S_FALSE when it holds this material already.
  HRESULT SetVisMaterialOnWrapper(QORGraphicMaterial* ipWrapper, VisMaterial* ipVisMat) const;

 protected:
  const VisMaterialModel* GetMaterialModel(const TypeDesc& desc) const;
  const VisMaterialModel* GetMaterialModel(const QORUnicodeString& label) const;

 private:
  virtual bool AcceptsAllMaterialModels() const { return false; }
};
