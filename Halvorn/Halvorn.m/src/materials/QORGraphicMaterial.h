#pragma once

#include <memory>

#include "System/QOREventSubscriber.h"
#include "composites/QORCompositePtr.h"
#include "materials/QORIShader.h"

class QORMappingOperator;
class QORStreamer;
class QORTexturePixelImage;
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

  QORGraphicMaterial();
  QORGraphicMaterial(const QORGraphicMaterial& source);
  QORGraphicMaterial& operator=(const QORGraphicMaterial& source);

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

  // The material holds a reference on each; both may be null.
  virtual void SetTextureImage(QORTexturePixelImage* image);
  virtual QORTexturePixelImage* GetTextureImage() const { return _textureImage.Get(); }
  virtual void SetMappingOperator(QORMappingOperator* mapping);
  virtual QORMappingOperator* GetMappingOperator() const { return _mappingOperator.Get(); }

  // One that is not streamable writes nothing: its owner must say whether a material follows.
  virtual void Stream(QORStreamer& streamer, int unused);
  virtual void UnStream(QORStreamer& streamer);
  bool GetStreamable() const { return _isStreamable; }
  void SetStreamable(bool on) { _isStreamable = on; }

  // The effect that draws the material. It stays without one where the graphics driver has no effects; then
  // there are no parameters either.
  void setShaderFileName(const QORString& path, const char* unused);
  // The material takes it over.
  void SetShaderTex(QORIShader* shader) { _shader.reset(shader); }
  // -1 for an unknown name.
  int getParameter(const char* name) const;
  int setParameterColor(int index, float r, float g, float b, float a);
  void SetParameterTexture(int index, const IVisTexturePtr& texture);

 protected:
  ~QORGraphicMaterial() override;

 private:
  static constexpr int ColorCount = 4;
  static constexpr int CoefficientCount = 6;

  // How the texture is laid on, in the order of streams.
  struct Texturing {
    int32_t imageComponent = 0;
    int32_t function = 1;
    int32_t filters[2] = {1, 5};  // to magnify and to minify
    int32_t mappingFunction = 0;
    int32_t wrappings[2] = {};
    int32_t addedComponents = 0;
    float planes[4][4] = {{1, 0, 0, 0}, {1, 0, 0, 0}, {1, 0, 0, 0}, {1, 0, 0, 0}};
  };

  // Copies get an effect of their own.
  struct Shader : std::unique_ptr<QORIShader> {
    Shader() = default;
    Shader(const Shader& other) : unique_ptr(other ? other->Clone() : nullptr) {}
    Shader& operator=(const Shader& other) { return reset(other ? other->Clone() : nullptr), *this; }
  };

  Shader _shader;
  int32_t _propertiesActivation = 0;
  float _colors[ColorCount][3] = {{0.7f, 0.7f, 0.7f}, {0.5f, 0.5f, 0.5f}, {0.8f, 0.8f, 0.8f}, {1, 1, 1}};
  float _coefficients[CoefficientCount] = {1, 1, 1, 0, 0x1.2c001p-1f, 0};
  bool _isStreamable = true;
  bool _isPLMMaterial = false;
  QORCompositeTPtr<QORTexturePixelImage> _textureImage;
  QORCompositeTPtr<QORMappingOperator> _mappingOperator;
  Texturing _texturing;
};
