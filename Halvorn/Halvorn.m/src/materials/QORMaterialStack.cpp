#include "materials/QORMaterialStack.h"

QORMaterialStackEntry* QORMaterialStack::Push(QORGraphicMaterial* material, uint32_t inheritance,
                                              uint32_t layer, uint32_t applied) {
  if (!material || inheritance == 0) return nullptr;
  if (!_materials.empty()) {
    const QORMaterialStackEntry& top = _materials.back();
    if (!VisMaterialApplication::DoesNewMaterialWin(top.inheritance, top.layer, inheritance, layer))
      return nullptr;
  }
  QORMaterialStackEntry& entry = _materials.emplace_back();
  entry.material = material;
  entry.layer = layer;
  entry.inheritance = inheritance;
  entry.applied = applied;
  return &entry;
}

QORMaterialStackEntry* QORMaterialStack::PushMaterialApplication(const VisMaterialApplication* application,
                                                                 uint32_t applied) {
  if (!application) return nullptr;
  QORMaterialStackEntry* const entry = Push(application->GetGraphicMaterial(), application->GetInheritance(),
                                            application->GetLayer(), applied);
  if (entry) entry->application = application;
  return entry;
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
