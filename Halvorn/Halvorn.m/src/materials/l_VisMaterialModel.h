#pragma once

#include <map>
#include <mutex>
#include <vector>

#include "materials/VisMaterialKind.h"

class QORGraphicMaterial;
class QORIShader;
class VisMaterial;
class VisMaterialBuilder;
class VisMaterialModel;

// What stands behind a VisMaterialModel: the table of parameters, where their values lie in a material, and
// what differs from kind to kind. A kind passes its tables to the constructor and overrides what they can't
// say. Once the pool has published a letter it is only read, by any thread.
class QOR_EXPORT l_VisMaterialModel {
 public:
  using TypeDesc = VisMaterialModelVersion::TypeDesc;
  // The indices of the parameters with which every model begins.
  enum CommonParameter : int {
    eUseGASColor,  // the colour of the graphic attributes replaces the material's own
    eIsAlphaTestEnabled,
    eUseAlphaDiffuseChannel,
    eIsPLMMaterial,
    eAlphaCoefficent,
    eBackFaceCullingForced,
    eMateriaUID,
    ePLMID,
    NB_COMMON_PARAMETERS
  };
  // In place of the index of a parameter that changed.
  static constexpr int AllParameters = -1;

  // A parameter with the place of its first value among those of a material.
  struct ParamInfo : VisMaterialParameter {
    ParamInfo(const VisMaterialParameter& parameter, int offset)
        : VisMaterialParameter(parameter), offset(offset) {}
    int offset;
  };

  // The kind must outlive the letter.
  l_VisMaterialModel(const TypeDesc& desc, const VisMaterialKind& kind);
  l_VisMaterialModel(const l_VisMaterialModel&) = delete;
  l_VisMaterialModel& operator=(const l_VisMaterialModel&) = delete;
  virtual ~l_VisMaterialModel();

  // While the letter is built. The new index; -1 for what is invalid or has the name of another.
  int AddParamDesc(const VisMaterialParameter& iParam);
  int AddTech(const QORUnicodeString& iTechnique);
  void SetParamMinMax(int index, float min, float max);
  void SetParamGammaCorrection(int index, unsigned char on);

  const TypeDesc& GetTypeDesc() const { return _desc; }
  const QORUnicodeString& GetType() const { return _label; }
  bool operator==(const l_VisMaterialModel& other) const { return _desc == other._desc; }

  int GetNbParams() const { return static_cast<int>(m_paramList.size()); }
  int GetValueCount() const { return _valueCount; }
  // Null for what is none.
  const ParamInfo* FindParam(int index) const {
    return index >= 0 && index < GetNbParams() ? &m_paramList[index] : nullptr;
  }
  // These three report what is none, and answer an invalid parameter or 0.
  const VisMaterialParameter& GetParam(int index) const;
  const VisMaterialParameter& GetParam(const QORUnicodeString& name) const {
    return GetParam(GetParamIndex(name));
  }
  int GetParamOffset(int index) const;
  // -1 and an empty name for what is none.
  int GetParamIndex(const QORUnicodeString& name) const { return GetParamIndex(name.ConvertToChar()); }
  int GetParamIndex(const char* name) const;
  const QORUnicodeString& GetParamName(int index) const;
  // The index of the parameter in this row of the kind's table; -1 when the release lacks it.
  int GetId(int row) const { return row >= 0 && row < std::ssize(_ids) ? _ids[row] : -1; }
  // False, and no change, for the implied range 0 to 1.
  bool GetParamMinMax(int index, float& min, float& max) const;

  int GetNbTechs() const { return static_cast<int>(_techniques.size()); }
  int GetTechIndex(const QORUnicodeString& name) const;
  const QORUnicodeString& GetTechName(int index) const;

  // The graphics driver's, if it has one.
  const VisMaterialBuilder* GetMaterialBuilder() const;

  // All false for null.
  virtual unsigned char IsTransparent(const VisMaterial* material) const;
  virtual unsigned char IsAlphaTestEnabled(const VisMaterial* material) const;
  virtual unsigned char IsEmissive(const VisMaterial*) const { return false; }
  // Whether IsTransparent looks at texels, which change without the material's knowledge.
  virtual bool IsTransparencyInTexels(const VisMaterial&) const { return false; }

  virtual const QORIShader* GetCustomShader() const { return nullptr; }
  virtual const VisMaterialModel* GetBaseMaterialModel() const { return nullptr; }

  // -1 when the kind has none.
  virtual int GetColorParameterIndex() const { return GetParamIndex(_kind.color); }
  virtual int GetColorTextureParameterIndex() const { return GetParamIndex(_kind.colorTexture); }
  virtual int GetTransparencyParameterIndex() const { return GetParamIndex(_kind.transparency); }

  // Brings the form in which a material is drawn up to date, after a change of this parameter. Here: copies
  // the common parameters.
  virtual HRESULT UpdatePerformanceMaterial(const VisMaterial& ipMat, VisMaterial& opPerfMat,
                                            int iParamIndex) const;
  // Gives a material the values of the tables, and what the kind takes from a legacy material.
  virtual void InitMaterial(VisMaterial* pMat, const QORGraphicMaterial* ipOriginMat) const;
  void InitLegacyMaterial(const VisMaterial* pVisMat, QORGraphicMaterial* iopMat) const;

 protected:
  // Neither is null.
  virtual void DrvInitLegacyMaterial(const VisMaterial*, QORGraphicMaterial*) const {}

  std::vector<int> _ids;

 private:
  int Declare(const VisMaterialKind::Parameter& row);

  const TypeDesc _desc;
  const QORUnicodeString _label;
  const VisMaterialKind& _kind;
  const VisMaterialParameter _invalid;
  std::vector<ParamInfo> m_paramList;
  std::vector<QORUnicodeString> _techniques;
  std::map<int, std::pair<float, float>> _ranges;
  int _valueCount = 0;
  mutable std::once_flag _builderAsked;
  mutable const VisMaterialBuilder* _builder = nullptr;  // stays: its driver may go before the letter
};
