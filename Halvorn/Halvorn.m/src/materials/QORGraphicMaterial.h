#pragma once

#include <memory>

#include "System/QOREventSubscriber.h"
#include "System/QORHandler.h"
#include "materials/QORIShader.h"
#include "materials/QORMaterialNotification.h"
#include "textures/QORVisuTextureParameters.h"

class IVisTexture;
class QORMappingOperator;
class QORPixelImage;
class QORStreamer;
class QORTexturePixelImage;
class QORVisMaterialApplication;
class QORVisMaterialCollection;
class QORVisMaterialIterator;
class QORVizAnimatedTexture;
class l_QORGraphicMaterial;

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
// How the texture is combined with the colour of the surface.
enum QORTextureFunction : int {
  QORTextureDecal = 0,  // its alpha does not make the surface transparent
  QORTextureModulate = 1,
  QORTextureBlend = 2,
  QORTextureReplace = 3
};
// How a driver generates texture coordinates.
enum QORMappingFunction : int {
  QORNoMapping = 0,
  QORPlanarMapping = 1,
  QORSphericalMapping = 2,
  QORSphericalNormalizedMapping = 3
};
enum QORShaderType : int { QORNoShader = 0, QORShaderFromFile = 7 };
enum QORGraphicMaterialType : int {
  QORPlainMaterial = 0,
  QORFrontBackMaterial = 1,
  REPhysicalMaterial = 4,
  QORGASLookMaterial = 5,  // shows the colours of the graphic attributes
  REVisMaterial = 9
};

// How a surface answers light: colours and coefficients between 0 and 1, and a texture with the way in which
// it is laid on. Shared by whoever draws with it. Every change is sent as a QORMaterialNotification, to the
// material's subscribers and to the VisMaterialNotifDispatcher.
//
// Parts show its colours in place of their own once SetMaterialPropertiesActivation(1) was called, and the
// view has QORViewMaterials.
class QOR_EXPORT QORGraphicMaterial : public QOREventSubscriber {
  QORDeclareClass;

  QORGraphicMaterial();
  // A null colour is white.
  QORGraphicMaterial(QORTexturePixelImage* image, QORTextureFunction function, QORTextureFilter magnification,
                     QORTextureFilter minification, QORMappingFunction mappingFunction,
                     QORTextureWrapping wrappingS, QORTextureWrapping wrappingT, const float* textureColor,
                     QORMappingOperator* mappingOperator);
  QORGraphicMaterial(const float* ambient, const float* diffuse, const float* specular, float shininess,
                     float ambientCoefficient, float diffuseCoefficient, float specularCoefficient,
                     float transparency, float reflectivity);
  QORGraphicMaterial(const QORGraphicMaterial& source);
  // Leaves the type and the two marks.
  QORGraphicMaterial& operator=(const QORGraphicMaterial& source);
  virtual QORGraphicMaterial* Clone() const;

  // The material outlives its last reference until the frames that may show it are drawn.
  uint32_t Release() override;

  // Back to the defaults, without a notification.
  void Clean();
  void InitializeNoTexture();
  void InitializeMaterialProperties();

  virtual void SetColor(QORColorType type, float r, float g, float b);
  // Leaves the outputs alone when there is no such colour.
  virtual void GetColor(QORColorType type, float& r, float& g, float& b) const;
  virtual void SetCoefficient(QORCoefficientType type, float value);
  virtual float GetCoefficient(QORCoefficientType type) const;
  // Off, an element is drawn in the colour of its attributes.
  virtual void SetMaterialPropertiesActivation(int on);
  int GetMaterialPropertiesActivation() const { return _propertiesActivation; }

  // The image of an animated texture is its first frame. One that is named like an effect file loads that
  // effect.
  virtual void SetTextureImage(QORTexturePixelImage* image);
  virtual QORTexturePixelImage* GetTextureImage() const;
  virtual void SetAnimatedTextureImage(QORVizAnimatedTexture* texture);
  virtual QORVizAnimatedTexture* GetAnimatedTextureImage() const;
  // By an image, or by a texture of the driver in the letter.
  virtual int GetTexturedMaterialFlag() const;
  // 1 or 2; 0 without a texture.
  virtual int GetDimTextureImage() const;
  // Texture coordinates beyond the texture's own, up to four in all.
  void AddComposantInTextEnv(int count);
  int GetComposantNumber() const { return GetDimTextureImage() + _sampling.addedComponents; }

  void SetTextureFunction(QORTextureFunction function);
  QORTextureFunction GetTextureFunction() const { return _sampling.function; }
  void SetTextureFilter(QORTextureFilter magnification, QORTextureFilter minification);
  void GetTextureFilter(QORTextureFilter& magnification, QORTextureFilter& minification) const;
  // For S and T.
  void SetTextureWrapping(QORComposanteName component, QORTextureWrapping wrapping);
  QORTextureWrapping GetTextureWrapping(QORComposanteName component) const;
  void SetTextureImageComponent(int component);
  int GetTextureImageComponent() const { return _sampling.imageComponent; }

  // Texture coordinates come from the driver's function with its planes, or from an operator.
  virtual void SetMappingFunction(QORMappingFunction function);
  virtual QORMappingFunction GetMappingFunction() const;
  virtual void SetPlanar(QORComposanteName component, float a, float b, float c, float d);
  virtual void GetPlanar(QORComposanteName component, float& a, float& b, float& c, float& d) const;
  virtual void SetMappingOperator(QORMappingOperator* mappingOperator);
  virtual QORMappingOperator* GetMappingOperator() const;

  // Channel, coordinate set and side.
  virtual void SetMaterialApplication(QORVisMaterialApplication* application);
  virtual QORVisMaterialApplication* GetMaterialApplication() const;

  // Materials made of others; this one takes none. The caller owns the iterator.
  virtual HRESULT Add(QORGraphicMaterial* material);
  virtual HRESULT Remove(QORGraphicMaterial* material);
  virtual QORVisMaterialIterator* CreateIterator();
  virtual QORVisMaterialCollection* GetChildren() { return nullptr; }

  // The kind of the class, and a kind that the application noted.
  virtual QORGraphicMaterialType GetMatType() const;
  void SetMaterialType(QORGraphicMaterialType type) { _materialType = type; }
  void GetMaterialType(QORGraphicMaterialType& type) const { type = _materialType; }
  void SetStreamable(unsigned char on) { _streamable = on; }
  unsigned char GetStreamable() const { return _streamable; }
  // It comes from the product model.
  void SetPLMMaterial(unsigned char on) { _isPLMMaterial = on; }
  unsigned char IsPLMMaterial() const { return _isPLMMaterial; }

  // One that is not streamable writes nothing: its owner must say whether a material follows.
  virtual void Stream(QORStreamer& streamer, int unused);
  virtual void UnStream(QORStreamer& streamer);

  // The effect that draws the material. It stays without one where the graphics driver has no effects; then
  // there are no parameters either.
  void setShaderFileName(const QORString& path, const char* unused);
  // Makes the effect ready, or drops it. Answers it, as does setShaderMode.
  QORIShader* GenerateShader();
  // QORNoShader drops the effect.
  QORIShader* setShaderMode(QORShaderType mode);
  QORShaderType getShaderMode() const { return _shaderMode; }
  static QORShaderType GetShaderImplementation() { return QORShaderFromFile; }
  // The material takes it over.
  void SetShaderTex(QORIShader* shader);
  // Null unless it can be used.
  virtual QORIShader* IsShader() const { return _shader && _shader->IsUsable() ? _shader.get() : nullptr; }
  const QORString& GetFileName() const;
  const char* getShaderBuffer() const;
  void setShaderManualEnvironmentMap(const char* path);
  bool HasAutomaticEnvironmentMap() const;
  virtual bool IsAlphaTestEnabled() const { return _shader && _shader->IsAlphaTestEnabled(); }
  virtual bool IsPostOpaque() const { return false; }

  // The parameters of the effect, see QORIShader. Setters notify before the change.
  int getNumParameters() const;
  // -1 for an unknown name.
  int getParameter(const char* name) const;
  QORShaderParameterType getParameterType(int index) const;
  const char* getParameterName(int index) const;
  int getParameterFloat(int index, float& x) const;
  int getParameterFloat2(int index, float& x, float& y) const;
  int getParameterFloat3(int index, float& x, float& y, float& z) const;
  int getParameterColor(int index, float& r, float& g, float& b, float& a) const;
  int getParameterMatrix(int index, float* values) const;
  int getParameterString(int index, const char*& text) const;
  int getParameterFloatMinMaxStep(int index, float& min, float& max, float& step, char** label,
                                  char** help) const;
  int setParameterFloat(int index, float x);
  int setParameterFloat2(int index, float x, float y);
  int setParameterFloat3(int index, float x, float y, float z);
  int setParameterColor(int index, float r, float g, float b, float a);
  int setParameterMatrix(int index, const float* values);
  int setParameterString(int index, const char* text, int reuse);
  // After these two the material is not streamable.
  void SetParameterTexture(int index, const IVisTexturePtr& texture);
  void SetParameterTexture(int index, IVisTexture* texture);
  // Gives the QORPixelImageManager a copy under the name, and the effect the name. Only with `reuse` does it
  // replace an image of that name.
  void SetParameterTexture(int index, const QORPixelImage* image, const char* name, int reuse);

  // For older applications; they do nothing.
  void setShaderBuffer(const char*) {}
  void setShaderBuffer(const char*, const char*, const char*) {}
  QORIShader* GetShaderTex(const int*) const { return nullptr; }
  static void Reset() {}

  l_QORGraphicMaterial& GetLetter() const { return *_letter; }
  virtual void SendMaterialNotification(QORMaterialNotificationType type);

 protected:
  ~QORGraphicMaterial() override;

  int32_t _propertiesActivation = 0;

 private:
  static constexpr int LightingColorCount = 3;
  static constexpr int CoefficientCount = 6;
  static constexpr int ComponentCount = 4;

  struct Lighting {
    float colors[LightingColorCount][3] = {{0.7f, 0.7f, 0.7f}, {0.5f, 0.5f, 0.5f}, {0.8f, 0.8f, 0.8f}};
    float coefficients[CoefficientCount] = {1, 1, 1, 0, 0x1.2c001p-1f, 0};
  };
  struct Sampling {
    int imageComponent = 0;
    int addedComponents = 0;
    QORTextureFunction function = QORTextureModulate;
    QORTextureFilter magnification = QORTextureLinear;
    QORTextureFilter minification = QORTextureLinearMipMapLinear;
    QORMappingFunction mappingFunction = QORNoMapping;
    QORTextureWrapping wrappings[2] = {};
    float color[3] = {1, 1, 1};
    float planes[ComponentCount][4] = {{1}, {1}, {1}, {1}};
  };

  void AnalysisCB(const char*, void*, QORNotification* notification, void*, int);
  template <class Part>
  bool Hold(QORHandler<Part>& held, Part* part);
  void TakeTexture(const QORGraphicMaterial& source);
  void TextureChanged();
  bool AnnounceShaderChange();

  Lighting _lighting;
  Sampling _sampling;
  QORGraphicMaterialType _materialType = QORPlainMaterial;
  QORShaderType _shaderMode = QORNoShader;
  unsigned char _streamable = 1;
  unsigned char _isPLMMaterial = 0;
  QORHandler<QORTexturePixelImage> _textureImage;
  QORHandler<QORVizAnimatedTexture> _animatedTexture;
  QORHandler<QORMappingOperator> _mappingOperator;
  QORHandler<QORVisMaterialApplication> _application;
  std::unique_ptr<QORIShader> _shader;
  const std::unique_ptr<l_QORGraphicMaterial> _letter;
};
