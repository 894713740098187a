#include "materials/VisMaterialHolder.h"

#include "System/QORCallbackManager.h"
#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "base/QORVisBaseEnv.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialNotification.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "materials/VisMaterialValues.h"
#include "materials/l_QORGraphicMaterial.h"
#include "materials/l_VisMaterialModel.h"
#include "stream/QORStreamer.h"

QORImplementClass(VisMaterialHolder, QORGraphicMaterial);

VisMaterialHolder::VisMaterialHolder(VisMaterial* material) {
  _propertiesActivation = 1;
  SetMaterialType(REVisMaterial);
  SetVisMaterial(material);
}

VisMaterialHolder::VisMaterialHolder(const VisMaterialHolder& source) : QORGraphicMaterial(source) {
  _propertiesActivation = 1;
  SetVisMaterial(source.m_pVisMaterial);
}

VisMaterialHolder::~VisMaterialHolder() {
  Follow(nullptr);
}

QORGraphicMaterial* VisMaterialHolder::Clone() const {
  const QORHolder<VisMaterial> copy(m_pVisMaterial ? m_pVisMaterial->Copy() : nullptr);
  return new VisMaterialHolder(copy.get());
}

void VisMaterialHolder::Follow(VisMaterial* material) {
  if (m_pVisMaterial) RemoveCallback(m_pVisMaterial->GetCallbackManager(), _callback);
  m_pVisMaterial = material;
  if (!material) return;
  _callback = AddCallback(this, material->GetCallbackManager(), QORMaterialNotification::ClassName(),
                          &VisMaterialHolder::OnVisMaterialModifiedCB);
}

void VisMaterialHolder::SetVisMaterial(VisMaterial* material) {
  if (material == m_pVisMaterial) return;
  Follow(material);
  const VisMaterialModel* const model = material ? material->GetMaterialModel() : nullptr;
  SetStreamable(l_QORGraphicMaterial::IsStreamable(model ? model->GetCustomShader() : nullptr));
  SendMaterialNotification(QORMaterialChanged);
}

void VisMaterialHolder::OnVisMaterialModifiedCB(const char*, void*, QORNotification* notification, void*,
                                                int) {
  _propertiesActivation = VisMaterialValues::GetInt(*m_pVisMaterial, l_VisMaterialModel::eUseGASColor) == 0;
  const auto* const change = QORSysDynamicCast<VisMaterialNotification>(notification);
  if (!change) return;
  if (change->GetIsSparse()) GetLetter().SetContainsSparseTexture(true);
  SendMaterialNotification(change->GetMaterialNotificationType());
}

const VisMaterial* VisMaterialHolder::GetPerformanceMaterial() const {
  static const unsigned renderOriginal = QORVisBaseEnv::GetVisMaterialDebugBit("RenderOriginalMat");
  if (QORVisBaseEnv::GetVisMaterialDebugBits() & renderOriginal) return m_pVisMaterial;
  if (!QORCheckPointer(m_pVisMaterial)) return nullptr;
  return VisMaterialPrivateFactory().GetPerformanceMaterial(*m_pVisMaterial, false);
}

HRESULT VisMaterialHolder::Serialize(VisJSONValue& json) const {
  return m_pVisMaterial ? m_pVisMaterial->Serialize(json) : S_OK;
}

float VisMaterialHolder::GetCoefficient(QORCoefficientType type) const {
  constexpr float HalfTransparent = 0.5f;
  if (type != QORTransparency) return 0;
  const VisMaterial* const pPerfMat = GetPerformanceMaterial();
  return QORCheckPointer(pPerfMat) && pPerfMat->IsTransparent() ? HalfTransparent : 0;
}

bool VisMaterialHolder::IsAlphaTestEnabled() const {
  const VisMaterial* const pPerfMat = GetPerformanceMaterial();
  const VisMaterialModel* const model = QORCheckPointer(pPerfMat) ? pPerfMat->GetMaterialModel() : nullptr;
  return model && model->GetLetter()->IsAlphaTestEnabled(pPerfMat);
}

void VisMaterialHolder::SetMaterialPropertiesActivation(int on) {
  VisMaterial* const pMat = m_pVisMaterial;
  if (on == _propertiesActivation || !QORCheckPointer(pMat)) return;
  // The setter that always notifies: a new holder is active whatever its material says.
  const int useGASColor = on == 0;
  QORCheckTrue(SUCCEEDED(pMat->SetParameterValuesi(l_VisMaterialModel::eUseGASColor, &useGASColor, 1)));
}

void VisMaterialHolder::Stream(QORStreamer& streamer, int unused) {
  if (!GetStreamable()) return;
  streamer.ReportLoss("A physically based material is written as the legacy material that comes nearest");
  const QORHolder<QORGraphicMaterial> legacy(new QORGraphicMaterial);
  if (m_pVisMaterial) GetPerformanceMaterial()->ConvertToLegacyMaterial(legacy.get());
  legacy->SetPLMMaterial(IsPLMMaterial());
  legacy->Stream(streamer, unused);
}
