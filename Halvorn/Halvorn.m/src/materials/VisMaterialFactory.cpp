/*
 * Finds material models in VisMaterialModelPool, builds materials on them, and puts materials into
 * legacy wrappers or takes them out again. The getters for particular models end in
 * GetMaterialModel with a type and a release, and a null from the pool travels on through
 * CreateMaterial as a null material. A new material passes through its model's InitMaterial before
 * it is returned. On the way back out of a wrapper, the kind of wrapper and the type of model
 * decide whether the caller gets the material.
 */
#include "materials/VisMaterialFactory.h"

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "System/QORNewOrThrow.h"
#include "materialmodels/VisMaterialModelPool.h"
#include "materials/VisMaterialHolder.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisSpecularGlossinessMaterial.h"
#include "materials/l_VisMaterialModel.h"

using namespace VisMaterialModelVersion;

namespace {

// Uses the material's model without a test, so callers must rule out a null model before they
// construct the material.
VisMaterial* WithDefaults(VisMaterial* material) {
  material->GetMaterialModel()->GetLetter()->InitMaterial(material, nullptr);
  return material;
}

bool IsPublic(Type type) {
  // Read once, at the first call; a later change of the environment variable has no effect in the
  // running process.
  static const bool allowsSpecularGlossiness = QORGetEnv("VisMaterial_AllowSpecGlossReturn");
  return type == eBasic || type == eKVPBR || type == eShaderOverride ||
         (type == eSpecularGlossiness && allowsSpecularGlossiness);
}

}  // namespace

const VisMaterialModel* VisMaterialFactory::GetMaterialModel(const TypeDesc& desc) const {
  return VisMaterialModelPool::GetModel(desc);
}

const VisMaterialModel* VisMaterialFactory::GetMaterialModel(const QORUnicodeString& label) const {
  TypeDesc desc;
  // A label that cannot be parsed gives null without asking the pool, since desc is then not
  // usable.
  return SUCCEEDED(TypeDesc::FromString(label, desc)) ? GetMaterialModel(desc) : nullptr;
}

const VisMaterialModel* VisMaterialFactory::GetBasicMaterialModel() const {
  return GetMaterialModel({eBasic, e19x});
}

const VisMaterialModel* VisMaterialFactory::GetKVPBRModel_Latest() const {
  return GetKVPBRModel_Versioned(e22x);
}

const VisMaterialModel* VisMaterialFactory::GetKVPBRModel_Versioned(const Release& release) const {
  return GetMaterialModel({eKVPBR, release});
}

const VisMaterialModel* VisMaterialFactory::GetEVisuPBRModel() const {
  return GetKVPBRModel_Versioned(e19x);
}

const VisMaterialModel* VisMaterialFactory::GetSpecularGlossinessModel() const {
  return GetSpecularGlossinessModel_Versioned(e19x);
}

const VisMaterialModel* VisMaterialFactory::GetSpecularGlossinessModel_Versioned(
    const Release& release) const {
  return GetMaterialModel({eSpecularGlossiness, release});
}

const QORListValQORUnicodeString& VisMaterialFactory::GetMaterialModelNames() const {
  // Built at the first call, which C++ makes thread-safe for a local static. The list is never
  // deleted, so the returned reference stays valid even while other statics are being destroyed.
  static const auto* const m_MaterialModelNames = [] {
    auto* const names = new QORListValQORUnicodeString;
    for (const TypeDesc& desc : TypeDesc::supportedMaterialModelVersions) names->Append(desc.GetLabel());
    return names;
  }();
  return *m_MaterialModelNames;
}

VisMaterial* VisMaterialFactory::CreateMaterial(const VisMaterialModel* model) const {
  if (!model) return nullptr;
  if (model->GetTypeDesc().GetType() != eSpecularGlossiness) return WithDefaults(new VisMaterial(model));
  // This type needs its own subclass. The flag is all that differs from what
  // CreateMaterialFromREPhysicalMaterial constructs for the same model.
  return WithDefaults(new VisSpecularGlossinessMaterial(model, false));
}

VisMaterial* VisMaterialFactory::CreateMaterialShader(const QORUnicodeString& effect) const {
  return CreateMaterial(VisMaterialModelPool::GetShaderModel(effect));
}

VisMaterial* VisMaterialFactory::CreateMaterialFromREPhysicalMaterial(const VisMaterialModel* model) const {
  if (!model || model->GetTypeDesc().GetType() != eSpecularGlossiness) return nullptr;
  return WithDefaults(new VisSpecularGlossinessMaterial(model, true));
}

QORGraphicMaterial* VisMaterialFactory::CreateGraphicMaterialWrapper(VisMaterial* ipMat) const {
  return QORCheckPointer(ipMat) ? QORNewOrThrow<VisMaterialHolder>(ipMat) : nullptr;
}

VisMaterial* VisMaterialFactory::GetVisMaterialFromWrapper(const QORGraphicMaterial* ipMat) const {
  // The kind must be tested before the static_cast below, which checks nothing itself:
  // REVisMaterial is the type VisMaterialHolder gives itself.
  if (!QORCheckPointer(ipMat) || !QORCheckTrue(ipMat->GetMatType() == REVisMaterial)) return nullptr;
  VisMaterial* const pRcMaterial = static_cast<const VisMaterialHolder*>(ipMat)->GetVisMaterial();
  if (!QORCheckPointer(pRcMaterial)) return nullptr;
  const VisMaterialModel* const pModel = pRcMaterial->GetMaterialModel();
  if (!QORCheckPointer(pModel)) return nullptr;
  // A derived factory can lift this restriction by overriding AcceptsAllMaterialModels. The
  // refusal comes before AddRef, so a null result leaves no reference to release.
  if (!AcceptsAllMaterialModels() && !IsPublic(pModel->GetTypeDesc().GetType())) return nullptr;
  pRcMaterial->AddRef();
  return pRcMaterial;
}

HRESULT VisMaterialFactory::SetVisMaterialOnWrapper(QORGraphicMaterial* ipWrapper,
                                                    VisMaterial* ipVisMat) const {
  if (!QORCheckPointer(ipWrapper) || !QORCheckPointer(ipVisMat)) return E_INVALIDARG;
  if (ipWrapper->GetMatType() != REVisMaterial) return E_FAIL;
  auto* const holder = static_cast<VisMaterialHolder*>(ipWrapper);
  // SetVisMaterial would ignore the same pointer anyway; the test here lets the caller see that
  // nothing changed. SUCCEEDED is true for S_FALSE as well, so compare with S_OK to tell them
  // apart.
  if (holder->GetVisMaterial() == ipVisMat) return S_FALSE;
  holder->SetVisMaterial(ipVisMat);
  return S_OK;
}
