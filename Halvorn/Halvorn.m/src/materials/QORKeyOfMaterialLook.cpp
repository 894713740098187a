/*
 * Builds a binary key from the raw bytes of what decides the look: the material's address, the UV
 * values and, unless the mapping is the default one, the mappings of the slots and the changed
 * slots of parameters. As it holds addresses, a key means something only within the process and
 * while those objects live.
 */
#include "materials/QORKeyOfMaterialLook.h"

#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"

std::string QORKeyOfMaterialLook(const VisMaterialApplication& application, bool withProjectors) {
  std::string key;
  const auto addBytes = [&](const void* bytes, size_t count) {
    key.append(static_cast<const char*>(bytes), count);
  };
  const auto add = [&](const auto& value) { addBytes(&value, sizeof value); };
  add(application.GetGraphicMaterial());
  // Those with projectors of their own are alike only to themselves.
  if (withProjectors && application.GetNumberOfTCProjectors() != 0) add(&application);
  float u, v, rotation, scale;
  application.GetUVTranslation(u, v);
  application.GetUVRotation(rotation);
  application.GetUVScale(scale);
  add(u), add(v), add(rotation), add(scale);
  if (application._IsDefaultMappingInfo()) return key;
  add(application.GetUVTrfSemantic());
  for (int slot = VisMaterialEnum::eUVSlot_Default; slot < VisMaterialEnum::NB_UV_SLOTS; ++slot) {
    const int id = application.GetMappingOnUVSlot(VisMaterialEnum::UVSlot{slot});
    add(id);
    // The negative ID is in the key already, and there is no mapping to add for it.
    if (id < 0) continue;
    const VisMappingOperatorInfo& mapping = application.GetMapping(id);
    add(mapping.m_ImplicitMOP);
    addBytes(mapping.m_Projection.GetElements(), 16 * sizeof(double));
    addBytes(mapping.m_UVTransform.GetMatrix(), 16 * sizeof(float));
    // The zero ends the name, so that it can't run into the bytes after it.
    key.append(mapping.m_TCName.ConvertToChar()).push_back(0);
  }
  for (const int parameter : application.GetParameterListWithModifiedUVSlot())
    add(parameter), add(application.GetParameterUVSlot(parameter));
  return key;
}
