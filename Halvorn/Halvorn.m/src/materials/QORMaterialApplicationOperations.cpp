/*
 * Static access to what an application holds beyond material and layer: decals, image based
 * lighting, light maps and the mapping of texture coordinates. Most calls resolve the
 * implementation with GetImpl and do nothing, or return a failure or a default, for a null
 * application. Mappings of slots are read through GetMappingOf and written through
 * ChangeMappingOf, which keeps slots that share a mapping apart. What concerns a single material
 * parameter goes through WithTexturable, which checks the material first.
 */
#include "materials/QORMaterialApplicationOperations.h"

#include <algorithm>
#include <cmath>

#include "System/QORCheck.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialHolder.h"
#include "materials/VisMaterialMapping.h"
#include "materials/VisMaterialModel.h"

using Operations = QORMaterialApplicationOperations;

namespace {

// Yields a reference in every case, so that the getters needn't test for null: without an
// application it is what the default mapping has for the invalid ID.
const VisMappingOperatorInfo& GetMappingOf(Operations::Application* application,
                                           VisMaterialEnum::UVSlot slot) {
  const VisMaterialApplication* const impl = Operations::GetImpl(application);
  return impl ? impl->GetMapping(impl->GetMappingOnUVSlot(slot))
              : VisMaterialMapping::GetDefault().GetMapping(VisMaterialMapping::InvalidMappingID);
}

// Edits one slot without touching the others, although several may refer to one mapping by the
// same ID. The change is made on a copy, which is then stored and assigned to the slot. A null
// implementation or an invalid slot is ignored.
void ChangeMappingOf(VisMaterialApplication* impl, VisMaterialEnum::UVSlot slot, auto&& change) {
  if (!impl || !VisMaterialMapping::IsSlot(slot)) return;
  int id = impl->GetMappingOnUVSlot(slot);
  VisMappingOperatorInfo info = impl->GetMapping(id);
  change(info);
  // If another slot uses the ID as well, the copy must not replace the shared entry. With slots 0
  // and 1 both on ID 3, a change of slot 0 passes the invalid ID to AddMapping, and slot 1 stays
  // on 3 as it was.
  for (int other = 0; other < VisMaterialEnum::NB_UV_SLOTS; ++other) {
    if (other != slot && impl->GetMappingOnUVSlot(static_cast<VisMaterialEnum::UVSlot>(other)) == id)
      id = VisMaterialMapping::InvalidMappingID;
  }
  impl->SetMappingOnUVSlot(slot, impl->AddMapping(info, id));
}

VisMaterial* GetVisMaterial(const QORGraphicMaterial* pMat) {
  // The cast below is valid only for a material of this type, so the type is checked before it.
  if (!QORCheckPointer(pMat) || !QORCheckTrue(pMat->GetMatType() == REVisMaterial)) return nullptr;
  return static_cast<const VisMaterialHolder*>(pMat)->GetVisMaterial();
}

bool _CheckTexturable(const VisMaterial* pVisMat, int iParamID) {
  VisMaterialParameter oParam;
  // The parameter's description is read only after the model has filled it in; an unknown ID ends
  // here.
  return QORCheckTrue(SUCCEEDED(pVisMat->GetMaterialModel()->GetParameter(iParamID, oParam))) &&
         QORCheckTrue(oParam.IsTexturable());
}

// Calls the action with the material, if it has this parameter and that takes a texture.
HRESULT WithTexturable(Operations::Application* application, int iParamID, auto&& action) {
  // Results differ by cause: E_FAIL without an application, E_INVALIDARG without a suitable
  // material, S_FALSE for a parameter that takes no texture. S_FALSE passes the SUCCEEDED macro,
  // so callers who need to know that the action ran compare with S_OK.
  if (!Operations::GetImpl(application)) return E_FAIL;
  VisMaterial* const pVisMat = GetVisMaterial(application->GetGraphicMaterial());
  if (!QORCheckPointer(pVisMat)) return E_INVALIDARG;
  return QORCheckTrue(_CheckTexturable(pVisMat, iParamID)) ? action(pVisMat) : S_FALSE;
}

}  // namespace

// Turns about the origin, as the factor has no offset. It is combined with what the matrix holds
// already, so the order of the Apply calls matters.
void Operations::UVTransformation::ApplyRotation(float radians) {
  const float c = std::cos(radians), s = std::sin(radians);
  _matrix *= QOR3x3Matrix(QORMathVector2Df(c, s), QORMathVector2Df(-s, c), QORMathPoint2Df());
}

void Operations::UVTransformation::ApplyScale(float scale) {
  // Can only shrink: 2.5 counts as 1 and leaves the matrix as it is, and a negative factor counts
  // as 0, which maps all coordinates to one point.
  scale = std::clamp(scale, 0.0f, 1.0f);
  _matrix *= QOR3x3Matrix(QORMathVector2Df(scale, 0), QORMathVector2Df(0, scale), QORMathPoint2Df());
}

// Adds to the offset directly instead of multiplying, so earlier rotations and scales don't turn
// or shrink the step itself.
void Operations::UVTransformation::ApplyTranslation(float du, float dv) {
  _matrix.SetTranslation(_matrix.GetTranslation() + QORMathVector2Df(du, dv));
}

VisMaterialApplication* Operations::GetImpl(Application* pMatApp) {
  return QORCheckPointer(pMatApp) ? pMatApp->GetVisuImpl() : nullptr;
}

// The caller owns the result. The rep is not used, and the application is not added to it.
QORMaterialApplication* Operations::CreateMaterialApplication(QOR3DRep&) {
  return new QORMaterialApplication;
}

void Operations::SetMaterial(Application* application, QORGraphicMaterial* material) {
  if (VisMaterialApplication* const impl = GetImpl(application)) impl->SetGraphicMaterial(material);
}

QORGraphicMaterial* Operations::GetMaterial(Application* application) {
  return GetImpl(application) ? application->GetGraphicMaterial() : nullptr;
}

void Operations::SetInheritance(Application* application, int inheritance, uint32_t layer) {
  VisMaterialApplication* const impl = GetImpl(application);
  if (!impl) return;
  impl->SetInheritance(inheritance);
  impl->SetLayer(layer);
}

// Sets both outputs even for a null application, to 0 and NoLayer.
void Operations::GetInheritance(Application* application, int& inheritance, uint32_t& layer) {
  const VisMaterialApplication* const impl = GetImpl(application);
  inheritance = impl ? impl->GetInheritance() : 0;
  layer = impl ? impl->GetLayer() : VisMaterialApplication::NoLayer;
}

void Operations::AddDecalProjector(Application* application, const QORDecalProjector* projector, bool applied,
                                   bool attached, QORRep*) {
  if (VisMaterialApplication* const impl = GetImpl(application))
    impl->SetDecalProjector(projector, applied, attached);
}

// A null projector with both flags off stands for none, so removal takes the same path as setting.
void Operations::RemoveDecalProjector(Application* application) {
  AddDecalProjector(application, nullptr, false, false, nullptr);
}

const QORDecalProjector* Operations::GetDecalProjector(Application* application) {
  return application ? application->GetVisuImpl()->GetDecalProjector() : nullptr;
}

bool Operations::IsDecalApplied(Application* application) {
  return application && application->GetVisuImpl()->IsDecalApplied();
}

bool Operations::IsDecalAttached(Application* application) {
  return application && application->GetVisuImpl()->IsDecalAttached();
}

void Operations::AddIBLParameters(Application* application, const QORMaterialIBLParameters* parameters,
                                  QORRep*) {
  if (VisMaterialApplication* const impl = GetImpl(application)) impl->SetIBLParameters(parameters);
}

// As with decals, setting null is the removal.
void Operations::RemoveIBLParameters(Application* application) {
  AddIBLParameters(application, nullptr, nullptr);
}

const QORMaterialIBLParameters* Operations::GetIBLParameters(Application* application) {
  const VisMaterialApplication* const impl = GetImpl(application);
  return impl ? impl->GetIBLParameters() : nullptr;
}

// The slot only decides whether the call is accepted: an application has one such texture, its
// light map. A slot that doesn't support it gives E_INVALIDARG even when the application is null.
HRESULT Operations::SetChannelTexture(Application* application, UVSlot iSlot, const IVisTexturePtr& texture) {
  if (!QORCheckTrue(IsChannelTextureSupported(iSlot))) return E_INVALIDARG;
  VisMaterialApplication* const impl = GetImpl(application);
  if (!impl) return E_FAIL;
  impl->SetLightMapTexture(texture);
  return S_OK;
}

// Returns a reference, so the answer for no texture is the shared null pointer object and not a
// temporary.
const IVisTexturePtr& Operations::GetChannelTexture(Application* application, UVSlot slot) {
  const VisMaterialApplication* const impl = GetImpl(application);
  return impl && IsChannelTextureSupported(slot) ? impl->GetLightMapTexture() : IVisTexturePtr::kNullPtr;
}

// The light map mode is the only property accepted. E_INVALIDARG therefore means either another
// property or a value that the implementation refuses.
HRESULT Operations::SetPropertyValue(Application* application, VisMaterialEnum::Property property,
                                     uint32_t value) {
  if (property != VisMaterialEnum::ePropertyLightMapMode) return E_INVALIDARG;
  VisMaterialApplication* const impl = GetImpl(application);
  if (!impl) return E_FAIL;
  return impl->SetLightMapMode(VisMaterialEnum::LightMapMode{value}) ? S_OK : E_INVALIDARG;
}

// On failure the output keeps its former value.
HRESULT Operations::GetPropertyValue(Application* application, VisMaterialEnum::Property property,
                                     uint32_t& value) {
  if (property != VisMaterialEnum::ePropertyLightMapMode) return E_INVALIDARG;
  const VisMaterialApplication* const impl = GetImpl(application);
  if (!impl) return E_FAIL;
  value = impl->GetLightMapMode();
  return S_OK;
}

// A mapping stores just the name, and the operator is kept by the application under that name.
// Slots with the same name thus share one operator, and adding another under it changes them all.
// With a null operator only the slot's name changes, and what is registered under it stays.
void Operations::SetExplicitMapping(Application* application, UVSlot slot, const QORUnicodeString& iName,
                                    QORMappingOperator* mappingOperator) {
  VisMaterialApplication* const impl = GetImpl(application);
  if (!impl || !QORCheckTrue(iName.GetLengthInChar() > 0)) return;
  if (mappingOperator) impl->AddTCProjector(VisTCProjector(iName, mappingOperator));
  ChangeMappingOf(impl, slot, [&](VisMappingOperatorInfo& info) { info.m_TCName = iName; });
}

QORMappingOperator* Operations::GetExpliciteMappingInfo(Application* application, UVSlot slot,
                                                        QORUnicodeString& name) {
  // The name is set even when no operator is found for it; for a null application it is that of
  // the default mapping.
  name = GetMappingOf(application, slot).m_TCName;
  return application ? application->GetVisuImpl()->GetTCProjector(name).GetApplicativeMOP() : nullptr;
}

void Operations::SetMappingOperator(Application* application, UVSlot slot,
                                    VisMaterialEnum::MappingOperator kind, const QOR4x4Matrix& projection) {
  // Replaces kind and projection together, and leaves the slot's UV transform and the name of its
  // explicit operator as they are.
  ChangeMappingOf(GetImpl(application), slot, [&](VisMappingOperatorInfo& info) {
    info.m_ImplicitMOP = kind;
    info.m_Projection = projection;
  });
}

VisMaterialEnum::MappingOperator Operations::GetMappingOperatorInfo(Application* application, UVSlot slot,
                                                                    QOR4x4Matrix& projection) {
  const VisMappingOperatorInfo& info = GetMappingOf(application, slot);
  projection = info.m_Projection;
  return info.m_ImplicitMOP;
}

// Changes only the transform within the slot's mapping. The overload with four floats sets values
// of the application as a whole instead.
void Operations::SetUVTransform(Application* application, UVSlot slot,
                                const UVTransformation& transformation) {
  ChangeMappingOf(GetImpl(application), slot,
                  [&](VisMappingOperatorInfo& info) { info.m_UVTransform = transformation.GetMatrix(); });
}

QOR3x3Matrix Operations::GetUVTransform(Application* application, UVSlot slot) {
  return GetMappingOf(application, slot).m_UVTransform;
}

void Operations::ResetMapping(Application* application, UVSlot iSlot) {
  VisMaterialApplication* const impl = GetImpl(application);
  // Both ends are excluded: eUVSlot_None is no slot, and NB_UV_SLOTS is one past the last.
  if (impl && QORCheckTrue(VisMaterialEnum::eUVSlot_None < iSlot && iSlot < VisMaterialEnum::NB_UV_SLOTS))
    impl->ResetMappingOnUVSlot(iSlot);
}

// These values belong to the application and not to a slot, so the mappings stay untouched. The
// rep is not used.
void Operations::SetUVTransform(Application* application, float u, float v, float rotation, float scale,
                                QORRep*) {
  VisMaterialApplication* const impl = GetImpl(application);
  if (!impl) return;
  impl->SetUVTranslation(u, v);
  impl->SetUVRotation(rotation);
  impl->SetUVScale(scale);
}

HRESULT Operations::SetUVTrfSemantic(Application* application,
                                     const VisMaterialEnum::UVTrfSemantic& semantic) {
  VisMaterialApplication* const impl = GetImpl(application);
  if (impl) impl->SetUVTrfSemantic(semantic);
  return impl ? S_OK : E_FAIL;
}

// For a null application the output is left alone, and E_FAIL tells the caller not to use it.
HRESULT Operations::GetUVTrfSemantic(Application* application, VisMaterialEnum::UVTrfSemantic& semantic) {
  const VisMaterialApplication* const impl = GetImpl(application);
  if (impl) semantic = impl->GetUVTrfSemantic();
  return impl ? S_OK : E_FAIL;
}

// The slot is kept in the application, so other applications of the same material are not
// affected. The action needs no null check, since WithTexturable has made it before calling.
HRESULT Operations::SetParameterUVSlot(Application* application, int parameter, UVSlot slot) {
  return WithTexturable(application, parameter, [&](VisMaterial*) {
    application->GetVisuImpl()->SetParameterUVSlot(parameter, slot);
    return S_OK;
  });
}

// The output is written only when the result is S_OK.
HRESULT Operations::GetParameterUVSlot(Application* application, int parameter, UVSlot& slot) {
  return WithTexturable(application, parameter, [&](VisMaterial*) {
    slot = application->GetVisuImpl()->GetParameterUVSlot(parameter);
    return S_OK;
  });
}

// Unlike the slot, the transform is kept in the material's own sampler, so it changes for every
// application that shares the material.
HRESULT Operations::SetParameterUVTransform(Application* application, int iParamID,
                                            const UVTransformation& transformation) {
  return WithTexturable(application, iParamID, [&](VisMaterial* pVisMat) {
    VisMaterialTextureSampler oldSampler;
    if (!QORCheckTrue(SUCCEEDED(pVisMat->GetParameterSampler(iParamID, oldSampler)))) return E_FAIL;
    // Starts from the present sampler, so that its other settings survive and only the transform
    // is replaced.
    VisMaterialTextureSamplerWithTransform iSampler(oldSampler);
    iSampler.SetTransform(transformation.GetMatrix());
    return QORCheckTrue(SUCCEEDED(pVisMat->SetParameterSampler(iParamID, iSampler))) ? S_OK : E_FAIL;
  });
}

// S_OK means that there is a transform worth applying. S_FALSE comes in three cases: the parameter
// takes no texture, its sampler can't be read, or the transform is the identity. Only in the last
// of them has the matrix been written.
HRESULT Operations::GetParameterUVTransform(Application* application, int iParamID, QOR3x3Matrix& matrix) {
  return WithTexturable(application, iParamID, [&](VisMaterial* pVisMat) {
    VisMaterialTextureSampler oSampler;
    if (!QORCheckTrue(SUCCEEDED(pVisMat->GetParameterSampler(iParamID, oSampler)))) return S_FALSE;
    matrix = oSampler.GetTransform();
    return matrix.IsIdentity() ? S_FALSE : S_OK;
  });
}
