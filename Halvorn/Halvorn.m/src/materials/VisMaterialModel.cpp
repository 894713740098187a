/*
 * Forwards the questions about a material model to its letter, which holds the parameters and
 * techniques. What is added here is the translation of the letter's answers into HRESULTs, the
 * implied range of parameters and the rule for UV slots. The letter must not be null, as no method
 * tests it.
 */
#include "materials/VisMaterialModel.h"

#include "System/QORCheck.h"
#include "materials/l_VisMaterialModel.h"

using namespace VisMaterialModelVersion;

VisMaterialModel::VisMaterialModel(std::unique_ptr<l_VisMaterialModel> letter)
    : _pLetter(std::move(letter)) {}

// Defined here because the unique_ptr needs the complete type of the letter, which the header only
// declares.
VisMaterialModel::~VisMaterialModel() = default;

const TypeDesc& VisMaterialModel::GetTypeDesc() const {
  return _pLetter->GetTypeDesc();
}

const QORUnicodeString& VisMaterialModel::GetType() const {
  return _pLetter->GetType();
}

int VisMaterialModel::GetNumberOfParameters() const {
  return _pLetter->GetNbParams();
}

int VisMaterialModel::GetParameterIndex(const QORUnicodeString& name) const {
  return _pLetter->GetParamIndex(name);
}

const QORUnicodeString& VisMaterialModel::GetParameterName(int index) const {
  return _pLetter->GetParamName(index);
}

HRESULT VisMaterialModel::GetParameter(int index, VisMaterialParameter& oParam) const {
  // Written on failure too: the caller's value is then replaced by one of type eInvalid.
  oParam = _pLetter->GetParam(index);
  return oParam.GetType() == VisMaterialParameter::eInvalid ? E_FAIL : S_OK;
}

HRESULT VisMaterialModel::GetParameter(const QORUnicodeString& name, VisMaterialParameter& oParam) const {
  // An unknown name arrives as index -1 and fails there through the type of the parameter.
  return GetParameter(GetParameterIndex(name), oParam);
}

// Asks the letter first, and falls back to 0 to 1 only for an existing parameter that is no
// texture. As S_FALSE passes SUCCEEDED, only a comparison with S_OK tells a stated range from the
// implied one.
HRESULT VisMaterialModel::GetParameterRange(int iIndex, float& min, float& max) const {
  min = max = 0;
  if (_pLetter->GetParamMinMax(iIndex, min, max)) return S_OK;
  VisMaterialParameter oParam;
  if (!QORCheckTrue(SUCCEEDED(GetParameter(iIndex, oParam)))) return E_FAIL;
  if (oParam.GetType() == VisMaterialParameter::eTexture) return E_FAIL;
  max = 1;
  return S_FALSE;
}

bool VisMaterialModel::IsUvSlotSupported() const {
  // Type and release must both match, so the same type with e21x gives false.
  return GetTypeDesc() == TypeDesc(eKVPBR, e19x);
}

int VisMaterialModel::GetNumberOfTechniques() const {
  return _pLetter->GetNbTechs();
}

int VisMaterialModel::GetTechniqueIndex(const QORUnicodeString& name) const {
  return _pLetter->GetTechIndex(name);
}

const QORUnicodeString& VisMaterialModel::GetTechniqueName(int index) const {
  return _pLetter->GetTechName(index);
}

const QORIShader* VisMaterialModel::GetCustomShader() const {
  return _pLetter->GetCustomShader();
}

const VisMaterialModel* VisMaterialModel::GetBaseMaterialModel() const {
  return _pLetter->GetBaseMaterialModel();
}

const VisMaterialBuilder* VisMaterialModel::GetMaterialBuilder() const {
  return _pLetter->GetMaterialBuilder();
}
