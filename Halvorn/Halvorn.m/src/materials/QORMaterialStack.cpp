/*
 * Keeps the materials that a traversal is under and decides what each push changes. Materials and
 * applications pass through PushEntry, which weighs inheritance and layer against the current
 * entry. A refused application can still leave its mappings or light map on a copy of that entry,
 * while a face's material skips the contest. Null from a push means that nothing was added, so it
 * must not be matched by a Pop, which would take off an earlier entry.
 */
#include "materials/QORMaterialStack.h"

#include <algorithm>
#include <ranges>

#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialMapping.h"
#include "mesh/QORVisTextureCoordinateSet.h"

QORMappingOperator* QORMaterialStackEntry::FindMappingOperator() const {
  // An application is asked alone: if it answers null, the material's own operator isn't tried
  // here.
  if (application) return application->FindMappingOperator();
  return material ? material->GetMappingOperator() : nullptr;
}

const QORUnicodeString& QORMaterialStackEntry::FindMappedSet(int32_t slot) const {
  // The string is never destroyed, so the returned reference stays valid even while statics are
  // torn down at exit.
  static const auto& defaultSet = *new QORUnicodeString(QORVisTextureCoordinateSet::s_DefaultTCSet);
  const auto own = std::ranges::find(mappings, slot, &UVKeyPair::slot);
  return own != mappings.end() ? own->mapping : defaultSet;
}

QORMaterialStackEntry* QORMaterialStack::Add(QORMaterialStackEntry entry) {
  // The light map in effect is inherited from the entry below, or from the default if there is
  // none.
  entry.lit = Top().lit;
  return &_materials.emplace_back(entry);
}

QORMaterialStackEntry* QORMaterialStack::PushEntry(const QORMaterialStackEntry& entry) {
  if (!entry.material || entry.inheritance == 0) return nullptr;
  // Defaults take no part in the contest: on an empty stack, a material with nonzero inheritance
  // gets in whatever its layer.
  if (!_materials.empty()) {
    const QORMaterialStackEntry& top = _materials.back();
    if (!VisMaterialApplication::DoesNewMaterialWin(top.inheritance, top.layer, entry.inheritance,
                                                    entry.layer))
      return nullptr;
  }
  return Add(entry);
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
  // That of the light map isn't for the material.
  auto others = mappings | std::views::filter([](const UVKeyPair& each) {
                  return each.slot != VisMaterialEnum::eUVSlot_Lightmap;
                });
  // Mappings equal to the default ones count as none. An application with a pair for the light map
  // alone leaves others empty, so it has none either.
  const bool hasMappings =
      !application._IsDefaultMappingInfo() && !others.empty() &&
      !std::ranges::equal(others, VisMaterialMapping::GetDefault().GetExplicitMappings());
  if (!hasMappings && !application.GetLightMapTexture()) return nullptr;
  // The copy keeps the material, layer and inheritance of the current entry, so later pushes still
  // compete with the material that won.
  QORMaterialStackEntry shown = Top();
  if (hasMappings) shown.mappings = mappings;
  shown.applied = applied;
  return &_materials.emplace_back(shown);
}

QORMaterialStackEntry* QORMaterialStack::PushMaterialOfFace(const VisMaterialApplication* application,
                                                            uint32_t applied) {
  const VisMaterialApplication* const shown = VisMaterialApplication::ChooseForFace(application, nullptr);
  return shown ? Add(MakeEntry(*shown, applied)) : nullptr;
}

void QORMaterialStack::Pop() {
  if (!_materials.empty()) _materials.pop_back();
}

void QORMaterialStack::PushDefault(const VisMaterialApplication* application) {
  // Mappings, layer and inheritance keep their initial values here; just the application and its
  // material are taken.
  QORMaterialStackEntry& entry = _defaults.emplace_back();
  entry.application = application;
  if (application) entry.material = application->GetGraphicMaterial();
}

void QORMaterialStack::PopDefault() {
  // The first default must stay, because Top and TopDefault read the last element without checking
  // for an empty vector.
  if (_defaults.size() > 1) _defaults.pop_back();
}
