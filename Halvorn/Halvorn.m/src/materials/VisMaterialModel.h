#pragma once

#include <memory>

#include "materials/VisMaterialModelVersion.h"
#include "materials/VisMaterialParameter.h"

class QORIShader;
class VisMaterialBuilder;
class l_VisMaterialModel;

// One kind of physically based material in one release: its parameters and techniques. VisMaterialFactory
// hands them out; they never change, live as long as the process and are not counted.
class QOR_EXPORT VisMaterialModel {
 public:
  // Values of the parameter "BackFaceCullingForced".
  enum EBackFaceCullingForced : int32_t {
    BACK_FACE_CULLING_DONTFORCE = 0,
    BACK_FACE_CULLING_FORCE_ON = 1,
    BACK_FACE_CULLING_FORCE_OFF = 2
  };

  explicit VisMaterialModel(std::unique_ptr<l_VisMaterialModel> letter);
  virtual ~VisMaterialModel();

  const VisMaterialModelVersion::TypeDesc& GetTypeDesc() const;
  // The label.
  const QORUnicodeString& GetType() const;
  bool operator==(const VisMaterialModel& other) const { return GetTypeDesc() == other.GetTypeDesc(); }

  int GetNumberOfParameters() const;
  // -1 and an empty name for what is none; the same holds for techniques.
  int GetParameterIndex(const QORUnicodeString& name) const;
  const QORUnicodeString& GetParameterName(int index) const;
  HRESULT GetParameter(int index, VisMaterialParameter& oParam) const;
  HRESULT GetParameter(const QORUnicodeString& name, VisMaterialParameter& oParam) const;
  // For user interfaces: nothing is clamped. S_FALSE for the implied range, 0 to 1.
  HRESULT GetParameterRange(int iIndex, float& min, float& max) const;
  bool IsUvSlotSupported() const;

  int GetNumberOfTechniques() const;
  int GetTechniqueIndex(const QORUnicodeString& name) const;
  const QORUnicodeString& GetTechniqueName(int index) const;

  // Only the models of effects have these two.
  virtual const QORIShader* GetCustomShader() const;
  virtual const VisMaterialModel* GetBaseMaterialModel() const;
  const VisMaterialBuilder* GetMaterialBuilder() const;

  // Never null.
  const l_VisMaterialModel* GetLetter() const { return _pLetter.get(); }

 private:
  const std::unique_ptr<const l_VisMaterialModel> _pLetter;
};
