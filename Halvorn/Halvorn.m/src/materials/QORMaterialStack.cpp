#include "materials/QORMaterialStack.h"

#include <algorithm>

#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialEnum.h"
#include "materials/VisMaterialMapping.h"
#include "mesh/QORVisTextureCoordinateSet.h"

QORMappingOperator* QORMaterialStackEntry::FindMappingOperator() const {
  if (application) return application->FindMappingOperator();
  return material ? material->GetMappingOperator() : nullptr;
}

const QORUnicodeString& QORMaterialStackEntry::FindMappedSet() const {
  static const auto& defaultSet = *new QORUnicodeString(QORVisTextureCoordinateSet::s_DefaultTCSet);
  const auto own = std::ranges::find(mappings, VisMaterialEnum::eUVSlot_Default, &UVKeyPair::slot);
  return own != mappings.end() ? own->mapping : defaultSet;
}

QORMaterialStackEntry* QORMaterialStack::PushEntry(const QORMaterialStackEntry& entry) {
  if (!entry.material || entry.inheritance == 0) return nullptr;
  if (!_materials.empty()) {
    const QORMaterialStackEntry& top = _materials.back();
    if (!VisMaterialApplication::DoesNewMaterialWin(top.inheritance, top.layer, entry.inheritance,
                                                    entry.layer))
      return nullptr;
  }
  return &_materials.emplace_back(entry);
}

QORMaterialStackEntry* QORMaterialStack::Push(QORGraphicMaterial* material, uint32_t inheritance,
                                              uint32_t layer, uint32_t applied) {
  return PushEntry({{}, material, nullptr, layer, inheritance, applied});
}

static QORMaterialStackEntry MakeEntry(const VisMaterialApplication& application, uint32_t applied) {
  return {application._GetMapping().GetExplicitMappings(),
          application.GetGraphicMaterial(),
          &application,
          application.GetLayer(),
          application.GetInheritance(),
          applied};
}

QORMaterialStackEntry* QORMaterialStack::PushMaterialApplication(const VisMaterialApplication* application,
                                                                 uint32_t applied) {
  if (!application) return nullptr;
  if (QORMaterialStackEntry* const pushed = PushEntry(MakeEntry(*application, applied))) return pushed;
  return PushCoveredApplication(*application, applied);
}

QORMaterialStackEntry* QORMaterialStack::PushCoveredApplication(const VisMaterialApplication& application,
                                                                uint32_t applied) {
  const std::span<const UVKeyPair> mappings = application._GetMapping().GetExplicitMappings();
  const bool hasMappings =
      !application._IsDefaultMappingInfo() && !mappings.empty() &&
      !std::ranges::equal(mappings, VisMaterialMapping::GetDefault().GetExplicitMappings());
  if (!hasMappings && !application.GetLightMapTexture()) return nullptr;
  QORMaterialStackEntry shown = Top();
  shown.mappings = mappings;
  shown.applied = applied;
  return &_materials.emplace_back(shown);
}

QORMaterialStackEntry* QORMaterialStack::PushMaterialOfFace(const VisMaterialApplication* application,
                                                            uint32_t applied) {
  const VisMaterialApplication* const shown = VisMaterialApplication::ChooseForFace(application, nullptr);
  return shown ? &_materials.emplace_back(MakeEntry(*shown, applied)) : nullptr;
}

void QORMaterialStack::Pop() {
  if (!_materials.empty()) _materials.pop_back();
}

void QORMaterialStack::PushDefault(const VisMaterialApplication* application) {
  QORMaterialStackEntry& entry = _defaults.emplace_back();
  entry.application = application;
  if (application) entry.material = application->GetGraphicMaterial();
}

void QORMaterialStack::PopDefault() {
  if (_defaults.size() > 1) _defaults.pop_back();
}
