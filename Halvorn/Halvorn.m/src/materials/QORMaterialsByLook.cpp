/*
 * Maps each application to the first one met with an equal look, layer and inheritance. Pointers
 * are kept and the look is read once, so applications must stay alive and unchanged meanwhile.
 */
#include "materials/QORMaterialsByLook.h"

#include "materials/QORKeyOfMaterialLook.h"
#include "materials/VisMaterialApplication.h"

const VisMaterialApplication& QORMaterialsByLook::Unify(const VisMaterialApplication& application) {
  const auto [known, isNew] = _known.try_emplace(&application);
  if (isNew)
    known->second = _first
                        .try_emplace({QORKeyOfMaterialLook(application), application.GetLayer(),
                                      application.GetInheritance()},
                                     &application)
                        .first->second;
  return *known->second;
}
