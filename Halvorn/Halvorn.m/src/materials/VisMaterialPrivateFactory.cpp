/*
 * Converts legacy materials, puts such conversions into applications, and supplies the material
 * that is drawn in place of another. ConvertMaterialApplication wraps what ConvertGraphicMaterial
 * returns. GetPerformanceMaterial makes a translation at the first request and leaves it with the
 * source material, where later calls find it. SetCustomPerformanceMaterial fills the same two
 * places with a given material.
 */
#include "materials/VisMaterialPrivateFactory.h"

#include <mutex>

#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "base/QORVisBaseEnv.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materialmodels/VisPhysicalMaterialReader.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialHolder.h"
#include "materials/VisMaterialMapping.h"
#include "materials/VisMaterialModel.h"
#include "materials/l_VisMaterialModel.h"

using namespace VisMaterialModelVersion;

namespace {

constexpr const char* DefaultCoordinateSet = "DEFAULT_TC_SET";

// Shared by all materials, so translations are made one at a time, even those of unrelated
// materials.
constinit std::mutex translationMutex;

// Passes null through, so a failed creation reaches the caller as null.
VisMaterial* Initialize(VisMaterial* material, const QORGraphicMaterial* origin) {
  if (material) material->GetMaterialModel()->GetLetter()->InitMaterial(material, origin);
  return material;
}

// Puts the material's mapping on the default slot.
bool TakeMapping(const QORIPhysicalMaterial* material, VisMaterialApplication& application) {
  constexpr int InvalidMappingID = VisMaterialMapping::InvalidMappingID;
  constexpr VisMaterialEnum::UVSlot Slot = VisMaterialEnum::eUVSlot_Default;
  // The mapping already on the slot stays in force if the material has no operator or one of its
  // two transformations can't be read.
  VisMappingOperatorInfo mapping = application.GetMapping(application.GetMappingOnUVSlot(Slot));
  if (material && material->GetMappingOperator() != KLT::MappingOperator::eNone) {
    // Filled apart from the mapping, so that a failure at the second matrix doesn't leave it half
    // replaced.
    VisMappingOperatorInfo own(DefaultCoordinateSet);
    own.m_ImplicitMOP = VisPhysicalMaterialReader::Convert(material->GetMappingOperator());
    if (SUCCEEDED(material->GetObjectTransformation(own.m_Projection)) &&
        SUCCEEDED(material->GetUvTransformation(own.m_UVTransform)))
      mapping = own;
  }
  const int mappingID = application.AddMapping(mapping, InvalidMappingID);
  if (!QORCheckTrue(mappingID != InvalidMappingID)) return false;
  application.SetMappingOnUVSlot(Slot, mappingID);
  return true;
}

}  // namespace

VisMaterial* VisMaterialPrivateFactory::ConvertGraphicMaterial(const QORGraphicMaterial* ipOriginMat) const {
  if (!QORCheckPointer(ipOriginMat)) return nullptr;
  const QORGraphicMaterialType type = ipOriginMat->GetMatType();
  // Comes before the switch, which would convert a material with a shader by its type alone and
  // ignore the shader's file.
  if ((type == QORPlainMaterial || type == REPhysicalMaterial) && ipOriginMat->IsShader())
    return Initialize(CreateMaterialShader(ipOriginMat->GetFileName().CastToCharPtr()), ipOriginMat);
  switch (type) {
    case QORPlainMaterial:
      return Initialize(CreateMaterial(GetBasicMaterialModel()), ipOriginMat);
    case REPhysicalMaterial:
      return Initialize(CreateMaterialFromREPhysicalMaterial(GetSpecularGlossinessModel()), ipOriginMat);
    case REVisMaterial:
      // Hands out the held material itself, not a copy. The reference taken here becomes the
      // caller's, so that it is released like a newly created one.
      return QORHold(static_cast<const VisMaterialHolder*>(ipOriginMat)->GetVisMaterial()).release();
    default:
      const bool isKnown = type > QORPlainMaterial && type < REVisMaterial;
      CheckFailure__(isKnown ? "Not implemented yet" : "Unknown material type", __FILE__, __LINE__);
      return nullptr;
  }
}

void VisMaterialPrivateFactory::ConvertMaterialApplication(VisMaterialApplication* application) const {
  const QORGraphicMaterial* const legacy = application ? application->GetGraphicMaterial() : nullptr;
  // A wrapper needs no conversion, so a second call on the same application changes nothing.
  if (!legacy || legacy->GetMatType() == REVisMaterial) return;
  const bool isPhysical = legacy->GetMatType() == REPhysicalMaterial;
  if (!isPhysical && QORVisBaseEnv::GetVisMaterialDebugMode("ConvertOnlyPhysical")) return;
  const QORHolder<VisMaterial> converted(ConvertGraphicMaterial(legacy));
  if (!converted) return;
  // Everything needed from the legacy material is read before SetGraphicMaterial replaces it, as
  // the application may hold the last reference.
  if (QORMappingOperator* const mappingOperator = legacy->GetMappingOperator())
    application->AddTCProjector({DefaultCoordinateSet, mappingOperator});
  // If the mapping can't be added, the application keeps its legacy material.
  if (isPhysical &&
      !TakeMapping(static_cast<const QORPhysicalMaterialHolder*>(legacy)->GetMaterial(), *application))
    return;
  const QORHolder<QORGraphicMaterial> wrapper(CreateGraphicMaterialWrapper(converted.get()));
  application->SetGraphicMaterial(wrapper.get());
}

const VisMaterial* VisMaterialPrivateFactory::GetPerformanceMaterial(const VisMaterial& material,
                                                                     bool alternative) const {
  // Read once per process; changing the debug mode later has no effect.
  static const bool alwaysAlternative = QORVisBaseEnv::GetVisMaterialDebugMode("EVisuPBRAsPerfMat");
  alternative |= alwaysAlternative;
  const auto kept = [&] {
    return alternative ? material.GetEvisuPerformanceMaterial() : material.GetPerformanceMaterial();
  };
  // The usual case ends here without taking the lock.
  if (const VisMaterial* const translation = kept()) return translation;
  const VisMaterialModel* const model = material.GetMaterialModel();
  if (!model) return &material;
  const TypeDesc& desc = model->GetTypeDesc();
  // A material that already has the wanted form is drawn as it is: any of the eVisu family
  // normally, eKVPBR or eBasic for the alternative.
  if (alternative ? desc.GetType() == eKVPBR || desc.GetType() == eBasic : desc.GetFamily() == eVisu)
    return &material;

  const std::lock_guard lock(translationMutex);
  // Another thread may have made the translation while this one waited for the lock; a second one
  // would replace it while the first is in use.
  if (const VisMaterial* const translation = kept()) return translation;
  // An e21x material keeps its release; all other releases are translated to e19x.
  const QORHolder<VisMaterial> translation(CreateMaterial(
      alternative ? GetKVPBRModel_Latest()
                  : GetSpecularGlossinessModel_Versioned(desc.GetRelease() == e21x ? e21x : e19x)));
  // Fills in all parameters before the translation is stored, since other threads look for it
  // without the lock.
  model->GetLetter()->UpdatePerformanceMaterial(material, *translation, l_VisMaterialModel::AllParameters);
  alternative ? material.SetEvisuPerformanceMaterial(translation.get())
              : material.SetPerformanceMaterial(translation.get());
  // The local reference ends with this return. The pointer is borrowed and relies on the reference
  // that the source material keeps.
  return translation.get();
}

HRESULT VisMaterialPrivateFactory::SetCustomPerformanceMaterial(const VisMaterial& material,
                                                                VisMaterial* performance) const {
  // Releases the caller's reference on leaving, after both setters have seen the material.
  const QORHolder<VisMaterial> given(performance);
  material.SetEvisuPerformanceMaterial(performance);
  return material.SetPerformanceMaterial(performance);
}
