/*
 * Builds the parameter table of a material model and uses it to fill, copy and convert materials.
 * The constructor declares the common parameters and then those of the kind, giving each an index
 * and an offset among the values. InitMaterial writes the initial values of both tables,
 * UpdatePerformanceMaterial copies the common ones to the drawn form, and InitLegacyMaterial goes
 * back to a legacy material. Values of materials are reached through VisMaterialValues, so
 * failures there are reported and work goes on.
 */
#include "materials/l_VisMaterialModel.h"

#include <algorithm>
#include <cstring>

#include "System/QORCheck.h"
#include "drawing/QORGraphicsDriver.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialValues.h"

namespace {

using enum VisMaterialParameter::Type;

constexpr int PLMIDSize = 4;
// The rows must stand in the order of the enum CommonParameter, because its values are used
// directly as indices. AlphaCoefficient starts at 1, which IsTransparent takes as opaque.
constexpr VisMaterialKind::Parameter CommonParameters[l_VisMaterialModel::NB_COMMON_PARAMETERS] = {
    {"UseGASColor", eInt},
    {"IsAlphaTestEnabled", eInt},
    {"UseAlphaDiffuseChannel", eInt},
    {"IsPLMMaterial", eInt},
    {"AlphaCoefficient", eFloat, 1, VisMaterialKind::Plain, {1}},
    {"BackFaceCullingForced", eInt},
    {"MateriaUID", eInt},
    {"PLMID", eInt, PLMIDSize}};

}  // namespace

l_VisMaterialModel::l_VisMaterialModel(const TypeDesc& desc, const VisMaterialKind& kind)
    : _desc(desc), _label(desc.GetLabel()), _kind(kind) {
  // The common rows go first so that their indices match the enum. Each row of the kind adds an
  // entry to _ids, even -1, so that _ids and the kind's table stay parallel.
  for (const VisMaterialKind::Parameter& row : CommonParameters) Declare(row);
  for (const VisMaterialKind::Parameter& row : kind.parameters) _ids.push_back(Declare(row));
}

l_VisMaterialModel::~l_VisMaterialModel() = default;

int l_VisMaterialModel::Declare(const VisMaterialKind::Parameter& row) {
  // Both ends of the range belong to it: a row from 3 to 5 exists in releases 3, 4 and 5, and
  // gives -1 in 6.
  if (_desc.GetRelease() < row.first || _desc.GetRelease() > row.last) return -1;
  const int index =
      AddParamDesc({row.name, row.type, row.elementCount, (row.flags & VisMaterialKind::Gamma) != 0,
                    (row.flags & VisMaterialKind::MAD) != 0});
  if (index >= 0) SetParamMinMax(index, row.min, row.max);
  return index;
}

int l_VisMaterialModel::AddParamDesc(const VisMaterialParameter& iParam) {
  // An empty name or an invalid type is reported; a name already in use is refused without a
  // report.
  if (!QORCheckTrue(iParam.GetName().GetLengthInChar() > 0) ||
      !QORCheckTrue(iParam.GetType() != VisMaterialParameter::eInvalid) ||
      GetParamIndex(iParam.GetName()) >= 0)
    return -1;
  // The offset is the count of values so far: after a parameter of four elements at offset 7, the
  // next one starts at 11. One with no elements still takes a place. Growth of the vector can
  // invalidate pointers from FindParam and references from GetParam.
  m_paramList.emplace_back(iParam, _valueCount);
  _valueCount += std::max(iParam.GetNumberOfElements(), 1);
  return GetNbParams() - 1;
}

int l_VisMaterialModel::AddTech(const QORUnicodeString& iTechnique) {
  if (!QORCheckTrue(iTechnique.GetLengthInChar() > 0) || GetTechIndex(iTechnique) >= 0) return -1;
  _techniques.push_back(iTechnique);
  return GetNbTechs() - 1;
}

void l_VisMaterialModel::SetParamMinMax(int index, float min, float max) {
  // The range 0 to 1 is not stored; GetParamMinMax answers false for it.
  if (min != 0 || max != 1) _ranges[index] = {min, max};
}

void l_VisMaterialModel::SetParamGammaCorrection(int index, unsigned char on) {
  if (FindParam(index)) m_paramList[index].SetGammaCorrection(on);
}

const VisMaterialParameter& l_VisMaterialModel::GetParam(int index) const {
  const VisMaterialParameter* const pInfo = FindParam(index);
  return QORCheckPointer(pInfo) ? *pInfo : _invalid;
}

int l_VisMaterialModel::GetParamOffset(int index) const {
  const ParamInfo* const pInfo = FindParam(index);
  return QORCheckPointer(pInfo) ? pInfo->offset : 0;
}

int l_VisMaterialModel::GetParamIndex(const char* name) const {
  for (int index = 0; name && index < GetNbParams(); ++index)
    if (std::strcmp(m_paramList[index].GetName().ConvertToChar(), name) == 0) return index;
  return -1;
}

const QORUnicodeString& l_VisMaterialModel::GetParamName(int index) const {
  // Unlike GetParam, an unknown index is not reported here.
  return FindParam(index) ? m_paramList[index].GetName() : _invalid.GetName();
}

bool l_VisMaterialModel::GetParamMinMax(int index, float& min, float& max) const {
  const auto found = _ranges.find(index);
  if (found == _ranges.end()) return false;
  std::tie(min, max) = found->second;
  return true;
}

int l_VisMaterialModel::GetTechIndex(const QORUnicodeString& name) const {
  const auto found = std::ranges::find(_techniques, name);
  return found == _techniques.end() ? -1 : static_cast<int>(found - _techniques.begin());
}

const QORUnicodeString& l_VisMaterialModel::GetTechName(int index) const {
  return index >= 0 && index < GetNbTechs() ? _techniques[index] : _invalid.GetName();
}

const VisMaterialBuilder* l_VisMaterialModel::GetMaterialBuilder() const {
  // The driver is asked once, even when several threads come together, and a null answer is kept
  // as well.
  std::call_once(_builderAsked, [this] { _builder = GetVisMaterialBuilder(_desc); });
  return _builder;
}

unsigned char l_VisMaterialModel::IsTransparent(const VisMaterial* material) const {
  // A failed read gives the preset 1 and so counts as opaque; 0.99 is already transparent.
  return material && VisMaterialValues::GetFloat(*material, eAlphaCoefficent, 1) < 1;
}

unsigned char l_VisMaterialModel::IsAlphaTestEnabled(const VisMaterial* material) const {
  return material && VisMaterialValues::GetInt(*material, eIsAlphaTestEnabled) > 0;
}

HRESULT l_VisMaterialModel::UpdatePerformanceMaterial(const VisMaterial& ipMat, VisMaterial& opPerfMat,
                                                      int) const {
  using namespace VisMaterialValues;
  // Stops before ePLMID, the one common parameter with several values, so that single-value calls
  // suffice. The changed index is ignored: all are copied each time.
  for (int index = 0; index < ePLMID; ++index) {
    if (CommonParameters[index].type == eFloat)
      SetFloat(opPerfMat, index, GetFloat(ipMat, index));
    else
      SetInt(opPerfMat, index, GetInt(ipMat, index));
  }
  int id[PLMIDSize] = {};
  // Not passed through Check, so a failure here goes unreported, and after a failed read the
  // target keeps its identifier.
  if (SUCCEEDED(ipMat.GetParameterValuesi(ePLMID, id, PLMIDSize)))
    opPerfMat.SetParameterValuesi(ePLMID, id, PLMIDSize);
  return S_OK;
}

void l_VisMaterialModel::InitMaterial(VisMaterial* pMat, const QORGraphicMaterial* ipOriginMat) const {
  using namespace VisMaterialValues;
  if (!QORCheckPointer(pMat)) return;
  // The initial values come first, or they would overwrite what is taken from the legacy material
  // below.
  for (int index = 0; index < NB_COMMON_PARAMETERS; ++index)
    Set(*pMat, index, CommonParameters[index].initial);
  for (size_t row = 0; row < _kind.parameters.size(); ++row)
    if (_ids[row] >= 0) Set(*pMat, _ids[row], _kind.parameters[row].initial);
  if (!ipOriginMat) return;
  // The two settings are opposites: activation 0 gives UseGASColor 1, and InitLegacyMaterial turns
  // that back into activation 0.
  SetInt(*pMat, eUseGASColor, ipOriginMat->GetMaterialPropertiesActivation() == 0);
  SetInt(*pMat, eIsAlphaTestEnabled, ipOriginMat->IsAlphaTestEnabled());
}

void l_VisMaterialModel::InitLegacyMaterial(const VisMaterial* pVisMat, QORGraphicMaterial* iopMat) const {
  if (!QORCheckPointer(iopMat) || !QORCheckPointer(pVisMat)) return;
  iopMat->SetMaterialPropertiesActivation(VisMaterialValues::GetInt(*pVisMat, eUseGASColor) == 0);
  // Comes last, so a kind can still change the activation set above.
  DrvInitLegacyMaterial(pVisMat, iopMat);
}
