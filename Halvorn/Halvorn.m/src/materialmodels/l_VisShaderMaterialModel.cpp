/*
 * Builds a material model from an effect file and carries values from effects into materials. The
 * constructor lets the effect load its file, looks up the built-in model that it inherits and
 * lists the parameters of that model before the effect's own. InitMaterial then lets the base
 * model fill the material first and lays the effect's values over it, matching them by parameter
 * name. The effect in m_pShader is shared, so InitMaterial holds a mutex while effects are read
 * and written.
 */
#include "materialmodels/l_VisShaderMaterialModel.h"

#include "System/QORCheck.h"
#include "System/QORMutex.h"
#include "drawing/QORGraphicsDriver.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORShaderAbstractionManager.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialValues.h"
#include "textures/IVisTexture.h"
#include "textures/QORPixelImageManager.h"
#include "textures/QORVisPixelImage.h"
#include "textures/l_QORVisPixelImage.h"

namespace {

constexpr VisMaterialKind NoTables;
constexpr int FirstParameter = 1;  // behind the technique
constexpr const char* Unsupported = "Unsupported RORIZ1-inherited effect";

// Null stands for no base model: when the effect names none, when it names GASLook0 and, after a
// reported failure, when the name is not known here.
const VisMaterialModel* FindBaseModel(const QORIShader& effect) {
  QORString name;
  if (effect.GetInheritedEffect(name) != S_OK || name == "GASLook0") return nullptr;
  if (name == "EVisuPBR") return VisMaterialFactory().GetEVisuPBRModel();
  if (name == "BaseShaded") return VisMaterialFactory().GetBasicMaterialModel();
  CheckFailure__(Unsupported, __FILE__, __LINE__);
  return nullptr;
}

// The suffix decides who makes the texture, and its case counts. The path must not be null; an
// image that is missing or has no letter gives an empty pointer.
IVisTexturePtr GetTexture(const char* path) {
  const std::string_view name = path;
  if (!name.ends_with(".procedural") && !name.ends_with(".proc"))
    return QORShaderAbstractionManager::CreateTexture(path);
  const auto image = QORPixelImageManager::HoldVisImage(path);
  return image && image->GetLetter() ? image->GetLetter()->GetTexture() : IVisTexturePtr();
}

}  // namespace

l_VisShaderMaterialModel::l_VisShaderMaterialModel(const QORUnicodeString& path)
    : l_VisShaderMaterialModel(path, CreateKVFX0Effect()) {}

l_VisShaderMaterialModel::l_VisShaderMaterialModel(const QORUnicodeString& path, QORIShader* effect)
    : l_VisMaterialModel({VisMaterialModelVersion::eShaderOverride, VisMaterialModelVersion::e19x}, NoTables),
      m_pShader(effect) {
  // Without an effect the model gets no base model and declares nothing here, which is why later
  // methods test m_pShader.
  if (!QORCheckPointer(m_pShader, Unsupported)) return;
  m_pShader->SetFileName(QORString(path));
  m_pBaseModel = FindBaseModel(*m_pShader);
  // They keep their indices, on which the base's letter relies.
  for (int i = 0; m_pBaseModel && i < m_pBaseModel->GetNumberOfParameters(); ++i)
    AddParamDesc(m_pBaseModel->GetLetter()->GetParam(i));
  DeclareEffect();
}

void l_VisShaderMaterialModel::DeclareEffect() {
  for (int i = 0; i < m_pShader->GetNbTechniques(); ++i)
    if (QORUnicodeString name; m_pShader->GetTechniqueName(i, name) == S_OK) AddTech(name);
  for (int i = FirstParameter; i < m_pShader->GetNumParameters(); ++i) {
    const char* const name = m_pShader->GetParameterName(i);
    const QORShaderParameterType type = m_pShader->GetParameterType(i);
    if (type == QORShaderString)
      AddParamDesc({name, VisMaterialParameter::eTexture, 3});
    else if (const int count = QORIShader::GetValueCount(type))
      AddParamDesc({name, VisMaterialParameter::eFloat, count});
    else
      CheckFailure__("Unsupported shader parameter type", __FILE__, __LINE__);
  }
}

void l_VisShaderMaterialModel::InitMaterial(VisMaterial* pMat, const QORGraphicMaterial* ipOriginMat) const {
  if (!QORCheckPointer(pMat)) return;
  if (m_pBaseModel)
    m_pBaseModel->GetLetter()->InitMaterial(pMat, ipOriginMat);
  else
    l_VisMaterialModel::InitMaterial(pMat, nullptr);
  // A legacy material counts only through its effect: if it has none, the check below ends the
  // method and the values set above stay.
  const QORIShader* const pShader = ipOriginMat ? ipOriginMat->IsShader() : m_pShader;
  if (!QORCheckPointer(pShader)) return;
  const std::lock_guard lock(s_MutexForCreateKVFX0Effect);  // all materials of the model share its effect
  VisMaterialValues::SetInt(*pMat, eIsAlphaTestEnabled, pShader->IsAlphaTestEnabled());
  for (int i = FirstParameter; i < pShader->GetNumParameters(); ++i) TakeParameter(*pShader, i, *pMat);
}

void l_VisShaderMaterialModel::TakeParameter(const QORIShader& effect, int parameter,
                                             VisMaterial& material) const {
  const int index = GetParamIndex(effect.GetParameterName(parameter));
  if (index < 0) return;
  const QORShaderParameterType type = effect.GetParameterType(parameter);
  // Three floats for a parameter that the model declares with one element are dropped, so the
  // count handed on always fits the parameter.
  if (const int count = QORIShader::GetValueCount(type)) {
    float values[QORIShader::MaxValueCount] = {};
    if (effect.GetParameterValues(parameter, type, values) && count == GetParam(index).GetNumberOfElements())
      material.SetParameterValuesf(index, values, count);
    return;
  }
  const char* text = nullptr;
  if (type == QORShaderString) effect.GetParameterString(parameter, text);
  if (!text || !*text) return;
  const std::string path = text;  // the effect's own text ends with the next change
  material.SetParameterTexture(index, GetTexture(path.c_str()));
  // Keeps the model's own effect on the path just taken, even if the value came from the effect of
  // a legacy material.
  if (m_pShader) m_pShader->SetParameterString(parameter, path.c_str(), 0);
}

void l_VisShaderMaterialModel::DrvInitLegacyMaterial(const VisMaterial* pVisMat,
                                                     QORGraphicMaterial* iopMat) const {
  // With another base model, or none, the legacy material stays as it came.
  if (m_pBaseModel && m_pBaseModel->GetTypeDesc().GetType() == VisMaterialModelVersion::eBasic)
    m_pBaseModel->GetLetter()->InitLegacyMaterial(pVisMat, iopMat);
}

unsigned char l_VisShaderMaterialModel::IsTransparent(const VisMaterial* material) const {
  // The effect can decide alone, whatever the values of the material.
  return (m_pShader && m_pShader->IsTransparent()) ||
         (m_pBaseModel && m_pBaseModel->GetLetter()->IsTransparent(material)) ||
         l_VisMaterialModel::IsTransparent(material);
}

bool l_VisShaderMaterialModel::IsTransparencyInTexels(const VisMaterial& material) const {
  return m_pBaseModel && m_pBaseModel->GetLetter()->IsTransparencyInTexels(material);
}
