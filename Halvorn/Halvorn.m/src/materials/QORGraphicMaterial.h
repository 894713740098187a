#pragma once

#include "System/QOREventSubscriber.h"

class QORVisMaterialIterator;

enum QORColorType : int {
  QORAmbientColor = 0,
  QORDiffuseColor = 1,
  QORSpecularColor = 2,
  QORTextureColor = 3
};
enum QORCoefficientType : int {
  QORAmbientCoefficient = 0,
  QORDiffuseCoefficient = 1,
  QORSpecularCoefficient = 2,
  QORTransparency = 3,
  QORShininess = 4,
  QORReflectivity = 5
};

// How a surface answers light: colours and coefficients between 0 and 1. Shared by whoever draws with it.
class QOR_EXPORT QORGraphicMaterial : public QOREventSubscriber {
  QORDeclareClass;

  QORGraphicMaterial() = default;
  QORGraphicMaterial(const QORGraphicMaterial&) = default;
  QORGraphicMaterial& operator=(const QORGraphicMaterial&) = default;

  virtual void SetColor(QORColorType type, float r, float g, float b);
  // Leaves the outputs alone when there is no such colour.
  virtual void GetColor(QORColorType type, float& r, float& g, float& b) const;
  virtual void SetCoefficient(QORCoefficientType type, float value);
  virtual float GetCoefficient(QORCoefficientType type) const;
  // Off, an element is drawn in the colour of its attributes.
  virtual void SetMaterialPropertiesActivation(int on);
  int GetMaterialPropertiesActivation() const { return _propertiesActivation; }
  // The caller owns the iterator.
  virtual QORVisMaterialIterator* CreateIterator();

 protected:
  ~QORGraphicMaterial() override;

 private:
  static constexpr int ColorCount = 4;
  static constexpr int CoefficientCount = 6;

  int32_t _propertiesActivation = 0;
  float _colors[ColorCount][3] = {{0.7f, 0.7f, 0.7f}, {0.5f, 0.5f, 0.5f}, {0.8f, 0.8f, 0.8f}, {1, 1, 1}};
  float _coefficients[CoefficientCount] = {1, 1, 1, 0, 0x1.2c001p-1f, 0};
};
