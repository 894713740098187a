/*
 * Copies, compares and releases the settings of local image-based lighting, with the revision and
 * reference count kept out of both copy and comparison.
 */
#include "materials/QORMaterialIBLParameters.h"

#include "base/QORVisualizationScheduler.h"

QORMaterialIBLParameters& QORMaterialIBLParameters::operator=(const QORMaterialIBLParameters& source) {
  // Assigning an object to itself leaves the revision alone, so holders see no change.
  if (this != &source) Change() = source._settings;
  return *this;
}

bool QORMaterialIBLParameters::operator==(const QORMaterialIBLParameters& other) const {
  const Settings &a = _settings, &b = other._settings;
  return a.diffuseFactor == b.diffuseFactor && a.specularFactor == b.specularFactor &&
         a.correction == b.correction && a.shapeSize == b.shapeSize && a.shapeProperty == b.shapeProperty &&
         a.transformation.IsEqualTo(b.transformation) && a.shapeSpace.IsEqualTo(b.shapeSpace) &&
         a.diffuseTexture == b.diffuseTexture && a.specularTexture == b.specularTexture;
}

void QORMaterialIBLParameters::Release() const {
  // The count is atomic, so just one thread sees it reach zero.
  if (--m_RefCount != 0) return;
  // False means that the scheduler didn't take the object over, so it is deleted here.
  if (!QORVisualizationScheduler::DestroyIBLParameters(const_cast<QORMaterialIBLParameters*>(this)))
    delete this;
}

bool QORMaterialIBLParameters::SetCorrectionShapeProperty(uint32_t index, float value) {
  if (index == 0) Change().shapeProperty = value;
  return index == 0;
}

bool QORMaterialIBLParameters::GetCorrectionShapeProperty(uint32_t index, float& value) const {
  // For another index the caller's value stays as it was.
  if (index == 0) value = _settings.shapeProperty;
  return index == 0;
}
