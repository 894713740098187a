/*
 * Copies and compares annotation values and manages the material they carry: a counted reference
 * to a plain material, or an owned copy of a material application. Assignment goes through the two
 * setters, so that reference counts and ownership are settled in one place; the copy constructor
 * relies on assignment, the destructor on SetMaterial. An application without a graphic material
 * counts as none.
 */
#include "filters/QORVisAnnotationValue.h"

#include <utility>

#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"

QORVisAnnotationValue::QORVisAnnotationValue() = default;

QORVisAnnotationValue::QORVisAnnotationValue(const QORVisAnnotationValue& other) {
  *this = other;
}

QORVisAnnotationValue& QORVisAnnotationValue::operator=(const QORVisAnnotationValue& other) {
  if (this == &other) return *this;
  _properties = other._properties;
  _yielding = other._yielding;
  _overruling = other._overruling;
  _rgba = other._rgba;
  SetMaterial(other._material);
  // Cleared first, since the setter compares with what is there: an empty application of the other
  // is then answered with S_FALSE, and none is kept.
  _application.reset();
  if (other._application) SetMaterialApplication(*other._application);
  return *this;
}

QORVisAnnotationValue::~QORVisAnnotationValue() {
  SetMaterial(nullptr);
}

bool QORVisAnnotationValue::operator==(const QORVisAnnotationValue& other) const {
  if (_properties != other._properties || _yielding != other._yielding || _overruling != other._overruling ||
      _rgba != other._rgba)
    return false;
  if (!_application && !other._application) return _material == other._material;
  return IsMaterialAppEqual(other._application.get());
}

// Two applications are equal only when they share a VisuImpl; one alone equals none when it has no
// graphic material.
bool QORVisAnnotationValue::IsMaterialAppEqual(const QORMaterialApplication* other) const {
  if (_application && other) return _application->GetVisuImpl() == other->GetVisuImpl();
  const QORMaterialApplication* const only = other ? other : _application.get();
  return !only || !only->GetGraphicMaterial();
}

void QORVisAnnotationValue::SetMaterial(QORGraphicMaterial* material) {
  if (material == _material) return;
  // The new reference is taken before the old one goes; setting the same material again changes no
  // count.
  if (material) material->AddRef();
  if (QORGraphicMaterial* const former = std::exchange(_material, material)) former->Release();
}

HRESULT QORVisAnnotationValue::SetMaterialApplication(const QORMaterialApplication& application) {
  if (_material) return E_FAIL;
  auto copy = std::make_unique<QORMaterialApplication>(application);
  if (IsMaterialAppEqual(copy.get())) return S_FALSE;
  _application = std::move(copy);
  return S_OK;
}

HRESULT QORVisAnnotationValue::GetMaterialApplication(QORMaterialApplication& application) const {
  if (!FindMaterialApplication()) return E_FAIL;
  application = *_application;
  return S_OK;
}

const QORMaterialApplication* QORVisAnnotationValue::FindMaterialApplication() const {
  return _application && _application->GetGraphicMaterial() ? _application.get() : nullptr;
}
