/*
 * Lets a VisMaterial be used where a QORGraphicMaterial is expected. Follow exchanges the held
 * material together with the callback on it, and the callback passes the material's changes on as
 * notifications of the holder. Questions about transparency and alpha test are answered by the
 * performance material, not directly by the held one. Stream writes a legacy substitute for old
 * document versions and otherwise a shared VisMaterial, which UnStream reads back and installs
 * through SetVisMaterial.
 */
#include "materials/VisMaterialHolder.h"

#include "System/QORCallbackManager.h"
#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "base/QORVisBaseEnv.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialNotification.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "materials/VisMaterialSerializer.h"
#include "materials/VisMaterialValues.h"
#include "materials/l_QORGraphicMaterial.h"
#include "materials/l_VisMaterialModel.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"

QORImplementClass(VisMaterialHolder, QORGraphicMaterial);

VisMaterialHolder::VisMaterialHolder(VisMaterial* material) {
  // Must precede SetVisMaterial, which replaces it by what the material says. With a null material
  // SetVisMaterial returns at once and the 1 stays.
  _propertiesActivation = 1;
  SetMaterialType(REVisMaterial);
  SetVisMaterial(material);
}

// The copy shares the source's material, whereas Clone duplicates it. Going through SetVisMaterial
// gives the copy a callback of its own.
VisMaterialHolder::VisMaterialHolder(const VisMaterialHolder& source) : QORGraphicMaterial(source) {
  _propertiesActivation = 1;
  SetVisMaterial(source.m_pVisMaterial);
}

VisMaterialHolder::~VisMaterialHolder() {
  // The material can outlive this holder, so the callback has to go or it would reach a destroyed
  // object. Follow is used instead of SetVisMaterial because it sends no notification.
  Follow(nullptr);
}

QORGraphicMaterial* VisMaterialHolder::Clone() const {
  // This reference to the copy ends on return, so the new holder must keep the copy alive by
  // itself. Without a material the clone is an empty holder.
  const QORHolder<VisMaterial> copy(m_pVisMaterial ? m_pVisMaterial->Copy() : nullptr);
  return new VisMaterialHolder(copy.get());
}

void VisMaterialHolder::Follow(VisMaterial* material) {
  // Has to happen before the assignment, while m_pVisMaterial still leads to the callback manager
  // with which _callback was registered.
  if (m_pVisMaterial) RemoveCallback(m_pVisMaterial->GetCallbackManager(), _callback);
  m_pVisMaterial = material;
  if (!material) return;
  // The activation is the inverse of eUseGASColor: 0 gives 1, and another value gives 0.
  _propertiesActivation = VisMaterialValues::GetInt(*material, l_VisMaterialModel::eUseGASColor) == 0;
  _callback = AddCallback(this, material->GetCallbackManager(), QORMaterialNotification::ClassName(),
                          &VisMaterialHolder::OnVisMaterialModifiedCB);
}

void VisMaterialHolder::SetVisMaterial(VisMaterial* material) {
  if (material == m_pVisMaterial) return;
  Follow(material);
  const VisMaterialModel* const model = material ? material->GetMaterialModel() : nullptr;
  SetStreamable(l_QORGraphicMaterial::IsStreamable(model ? model->GetCustomShader() : nullptr));
  // Sent last, so that listeners already find the new material and the matching streamable state.
  SendMaterialNotification(QORMaterialChanged);
}

void VisMaterialHolder::OnVisMaterialModifiedCB(const char*, void*, QORNotification* notification, void*,
                                                int) {
  // Done before the cast, so the activation is refreshed even for a notification of another class,
  // which is not passed on.
  _propertiesActivation = VisMaterialValues::GetInt(*m_pVisMaterial, l_VisMaterialModel::eUseGASColor) == 0;
  const auto* const change = QORSysDynamicCast<VisMaterialNotification>(notification);
  if (!change) return;
  // Only ever set here: a later change that is not sparse does not clear it.
  if (change->GetIsSparse()) GetLetter().SetContainsSparseTexture(true);
  SendMaterialNotification(change->GetMaterialNotificationType());
}

const VisMaterial* VisMaterialHolder::GetPerformanceMaterial() const {
  // The mask is looked up once, but the bits are fetched at each call. With the bit set, the held
  // material is returned as it is, even if null.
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
  // Transparency is a yes or no here: 0.5 marks a transparent material whatever its actual
  // opacity, and the other coefficients are 0.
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
  // _propertiesActivation is not written here; the callback derives it again from eUseGASColor.
  // Switching off (on is 0) stores 1, which reads back as activation 0.
  QORCheckTrue(SUCCEEDED(pMat->SetParameterValue1i(l_VisMaterialModel::eUseGASColor, on == 0)));
}

void VisMaterialHolder::StreamAsLegacy(QORStreamer& streamer) const {
  streamer.ReportLoss(
      "Files of this old version hold no physically based materials, but the legacy ones that come nearest: "
      "with 0 as the target version they are kept");
  // A default legacy material is streamed even when there is nothing to convert, so that the file
  // still gets its material. The PLM flag belongs to the holder and is copied separately.
  const QORHolder<QORGraphicMaterial> legacy(new QORGraphicMaterial);
  if (m_pVisMaterial) GetPerformanceMaterial()->ConvertToLegacyMaterial(legacy.get());
  legacy->SetPLMMaterial(IsPLMMaterial());
  legacy->Stream(streamer, 0);
}

void VisMaterialHolder::Stream(QORStreamer& streamer, int) {
  if (!GetStreamable()) return;
  if (streamer.GetCurrentVersion() < DocumentVersion) return StreamAsLegacy(streamer);
  constexpr int None = -1;
  if (!QORCheckPointer(m_pVisMaterial)) return streamer.WriteInt(None);
  // The flag is kept in the wrapper, but UnStream takes it from the material, so it is copied
  // there before the material to write is chosen. This changes the held material although Stream
  // is const.
  VisMaterialValues::SetInt(*m_pVisMaterial, l_VisMaterialModel::eIsPLMMaterial, IsPLMMaterial() != 0);
  static const unsigned streamOriginal = QORVisBaseEnv::GetVisMaterialDebugBit("StreamOriginalMat");
  const VisMaterial* const pMatToStream = QORVisBaseEnv::GetVisMaterialDebugBits() & streamOriginal
                                              ? m_pVisMaterial.Get()
                                              : GetPerformanceMaterial();
  if (pMatToStream != m_pVisMaterial.Get())
    streamer.ReportLoss("A material of another family than Visu is written as its performance material");
  constexpr int LongForm = 1;
  // A material already written, perhaps for another holder, is stored as its index alone, so
  // sharing survives in the document.
  if (const int known = streamer.FindIndex(pMatToStream); known >= 0)
    return streamer.WriteInt(known, LongForm);
  // The order is part of the format: index, charge, then the content. The function given to
  // ReadShared in UnStream takes charge and content in the same order.
  streamer.WriteInt(streamer.RegisterObject(const_cast<VisMaterial*>(pMatToStream)));
  streamer.Charge(QmvCharges::Material);
  std::unique_ptr<VisMaterialSerializer>(VisMaterialSerializer::ForQMV(&streamer))->Stream(pMatToStream);
}

void VisMaterialHolder::UnStream(QORStreamer& streamer) {
  if (streamer.GetCurrentVersion() < DocumentVersion) return QORGraphicMaterial::UnStream(streamer);
  SetVisMaterial(streamer.ReadShared<VisMaterial>([](QORStreamer& from) {
    VisMaterial* material = nullptr;
    // If the charge is refused, material stays null and the holder ends up without one.
    if (from.Charge(QmvCharges::Material))
      std::unique_ptr<VisMaterialSerializer>(VisMaterialSerializer::ForQMV(&from))->UnStream(material);
    return material;
  }));
  if (!m_pVisMaterial) return;
  // Must follow SetVisMaterial, since the flag arrives inside the material. Stream writes it as 0
  // or 1, and only 1 counts as set.
  SetPLMMaterial(VisMaterialValues::GetInt(*m_pVisMaterial, l_VisMaterialModel::eIsPLMMaterial) == 1);
}
