#include "materials/QORGraphicMaterial.h"

#include <algorithm>

#include "materials/QORMappingOperator.h"
#include "materials/QORVisMaterialIterator.h"
#include "textures/QORTexturePixelImage.h"

QORImplementClass(QORGraphicMaterial, QOREventSubscriber);

QORGraphicMaterial::QORGraphicMaterial() = default;
QORGraphicMaterial::QORGraphicMaterial(const QORGraphicMaterial&) = default;
QORGraphicMaterial& QORGraphicMaterial::operator=(const QORGraphicMaterial&) = default;
QORGraphicMaterial::~QORGraphicMaterial() = default;

void QORGraphicMaterial::SetColor(QORColorType type, float r, float g, float b) {
  if (type < 0 || type >= ColorCount) return;
  const float color[] = {r, g, b};
  for (int i = 0; i < 3; ++i) _colors[type][i] = std::clamp(color[i], 0.0f, 1.0f);
}

void QORGraphicMaterial::GetColor(QORColorType type, float& r, float& g, float& b) const {
  if (type < 0 || type >= ColorCount) return;
  r = _colors[type][0];
  g = _colors[type][1];
  b = _colors[type][2];
}

void QORGraphicMaterial::SetCoefficient(QORCoefficientType type, float value) {
  if (type >= 0 && type < CoefficientCount) _coefficients[type] = std::clamp(value, 0.0f, 1.0f);
}

float QORGraphicMaterial::GetCoefficient(QORCoefficientType type) const {
  return type >= 0 && type < CoefficientCount ? _coefficients[type] : 0;
}

void QORGraphicMaterial::SetMaterialPropertiesActivation(int on) {
  _propertiesActivation = on;
}

QORVisMaterialIterator* QORGraphicMaterial::CreateIterator() {
  return new QORVisMaterialIterator(this);
}

void QORGraphicMaterial::SetTextureImage(QORTexturePixelImage* image) {
  _textureImage = image;
}

void QORGraphicMaterial::SetMappingOperator(QORMappingOperator* mapping) {
  _mappingOperator = mapping;
}
