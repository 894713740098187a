/*
 * Builds the message that a material changes on an object or on some of its sub-elements. All
 * constructors end in the first one, which fills the application, the action and the list of
 * sub-elements; the others supply what their caller left out. An empty list stands for the whole
 * object.
 */
#include "materials/QORModifyVisMaterial.h"

#include "materials/VisMaterialApplication.h"

QORImplementClass(QORModifyVisMaterial, QORModify);

namespace {

constexpr int ModificationKind = 1;

}  // namespace

QORModifyVisMaterial::QORModifyVisMaterial(QORBaseUnknown* object, const QORMaterialApplication& application,
                                           const list<QORBaseUnknown>& subElements, ActionToDo action)
    : QORModify(object, QORBaseUnknown::ClassId(), ModificationKind),
      _application(application),
      _action(action) {
  // No size is asked for, so the list has to give null at the index after its last element.
  for (int i = 0; QORBaseUnknown* const element = subElements[i]; ++i) _subElements.emplace_back(element);
}

// Material, inheritance and layer are wrapped in a temporary application, from which the member is
// constructed.
QORModifyVisMaterial::QORModifyVisMaterial(QORBaseUnknown* object, QORGraphicMaterial* material,
                                           const list<QORBaseUnknown>& subElements, uint32_t inheritance,
                                           uint32_t layer, ActionToDo action)
    : QORModifyVisMaterial(object, QORMaterialApplication(material, inheritance, layer), subElements,
                           action) {}

QORModifyVisMaterial::QORModifyVisMaterial(QORBaseUnknown* object, QORGraphicMaterial* material,
                                           const list<QORBaseUnknown>& subElements, uint32_t inheritance)
    : QORModifyVisMaterial(object, material, subElements, inheritance, VisMaterialApplication::NoLayer,
                           DefaultAction) {}

QORModifyVisMaterial::QORModifyVisMaterial(QORBaseUnknown* object, QORGraphicMaterial* material,
                                           QORBaseUnknown* subElement, uint32_t inheritance)
    : QORModifyVisMaterial(object, material, inheritance) {
  // This runs after the form for the whole object has left the list empty, so a null sub-element
  // means the whole object.
  if (subElement) _subElements.emplace_back(subElement);
}

QORModifyVisMaterial::QORModifyVisMaterial(QORBaseUnknown* object, QORGraphicMaterial* material,
                                           uint32_t inheritance)
    : QORModifyVisMaterial(object, material, list<QORBaseUnknown>(), inheritance) {}

QORModelNotification* QORModifyVisMaterial::Clone() const {
  return new QORModifyVisMaterial(*this);
}
