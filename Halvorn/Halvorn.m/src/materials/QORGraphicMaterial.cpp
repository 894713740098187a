/*
 * Holds the look of a surface: lighting colors and coefficients, and the texture with its sampling
 * values, shader and mapping operator. Setters bring values into range, store them and call
 * SendMaterialNotification, which tells the global dispatcher and then the material's own
 * subscribers. Image and operator are exchanged through Hold, which also subscribes to them, so
 * that AnalysisCB can pass their changes on as changes of the material. Copying and assigning
 * share TakeTexture for the texture side.
 */
#include "materials/QORGraphicMaterial.h"

#include <algorithm>
#include <array>
#include <new>

#include "System/QORCallbackManager.h"
#include "System/QORReferenceCount.h"
#include "base/QORVisualizationScheduler.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORVisMaterialApplication.h"
#include "materials/QORVisMaterialIterator.h"
#include "materials/VisMaterialNotifDispatcher.h"
#include "materials/l_QORGraphicMaterial.h"
#include "textures/QORVisuTexture.h"
#include "textures/QORVizAnimatedTexture.h"

QORImplementClass(QORGraphicMaterial, QOREventSubscriber);

namespace {

float Clamp(float value) {
  return std::clamp(value, 0.0f, 1.0f);
}

// Null stands for white. Otherwise each channel is clamped, so 1.5, -0.2, 0.5 is stored as 1, 0,
// 0.5.
void StoreColor(float (&target)[3], const float* color) {
  for (int i = 0; i < 3; ++i) target[i] = color ? Clamp(color[i]) : 1;
}

// Guards the array accesses below: callers can pass any enum value, and even a negative one must
// not become an index.
bool IsBelow(int selector, int count) {
  return selector >= 0 && selector < count;
}

bool NamesAnEffect(std::string_view path) {
  // Without a dot rfind gives npos, which min turns into the length, so the extension is empty and
  // nothing matches. For wood.fx.png it is .png, which is no effect. The comparison is
  // case-sensitive.
  const std::string_view extension = path.substr(std::min(path.rfind('.'), path.size()));
  return extension.starts_with(".fx") || extension.starts_with(".cgfx");
}

}  // namespace

QORGraphicMaterial::QORGraphicMaterial() : _letter(new l_QORGraphicMaterial(this)) {
  VisMaterialNotifDispatcher::GetInstance().MaterialCreated(this);
}

QORGraphicMaterial::QORGraphicMaterial(QORTexturePixelImage* image, QORTextureFunction function,
                                       QORTextureFilter magnification, QORTextureFilter minification,
                                       QORMappingFunction mappingFunction, QORTextureWrapping wrappingS,
                                       QORTextureWrapping wrappingT, const float* textureColor,
                                       QORMappingOperator* mappingOperator)
    : _letter(new l_QORGraphicMaterial(this)) {
  // Written directly, so that no notification goes out before the values are complete. The setters
  // that follow do notify.
  _sampling.function = function;
  _sampling.mappingFunction = mappingFunction;
  _sampling.wrappings[QORComposanteS] = wrappingS;
  _sampling.wrappings[QORComposanteT] = wrappingT;
  StoreColor(_sampling.color, textureColor);
  SetTextureFilter(magnification, minification);
  SetTextureImage(image);
  SetMappingOperator(mappingOperator);
}

QORGraphicMaterial::QORGraphicMaterial(const float* ambient, const float* diffuse, const float* specular,
                                       float shininess, float ambientCoefficient, float diffuseCoefficient,
                                       float specularCoefficient, float transparency, float reflectivity)
    : _propertiesActivation(1), _letter(new l_QORGraphicMaterial(this)) {
  StoreColor(_lighting.colors[QORAmbientColor], ambient);
  StoreColor(_lighting.colors[QORDiffuseColor], diffuse);
  StoreColor(_lighting.colors[QORSpecularColor], specular);
  // The order is that of the storage, which GetCoefficient reads by QORCoefficientType, and not
  // that of the parameters: shininess comes fourth among the numbers passed in but is stored
  // fifth. A new coefficient has to be put at its place in the enum.
  const float coefficients[] = {ambientCoefficient, diffuseCoefficient, specularCoefficient,
                                transparency,       shininess,          reflectivity};
  std::ranges::transform(coefficients, _lighting.coefficients, Clamp);
  SendMaterialNotification(QORMaterialChanged);
}

QORGraphicMaterial::QORGraphicMaterial(const QORGraphicMaterial& source)
    : QOREventSubscriber(source),
      _propertiesActivation(source._propertiesActivation),
      _lighting(source._lighting),
      _materialType(source._materialType),
      _streamable(source._streamable),
      _isPLMMaterial(source._isPLMMaterial),
      _letter(new l_QORGraphicMaterial(this)) {
  SetMaterialApplication(source._application);
  TakeTexture(source);
}

QORGraphicMaterial& QORGraphicMaterial::operator=(const QORGraphicMaterial& source) {
  if (this == &source) return *this;
  // A derived class may keep its values elsewhere.
  for (int type = 0; type < LightingColorCount; ++type) {
    // Written straight into the storage, as SetColor would notify for each color.
    float* const color = _lighting.colors[type];
    source.GetColor(static_cast<QORColorType>(type), color[0], color[1], color[2]);
  }
  for (int type = 0; type < CoefficientCount; ++type)
    _lighting.coefficients[type] = source.GetCoefficient(static_cast<QORCoefficientType>(type));
  SetMaterialApplication(source._application);
  _propertiesActivation = source._propertiesActivation;

  // Has to be compared before TakeTexture, which makes both sides equal.
  const bool sameTexture = _textureImage == source._textureImage &&
                           _animatedTexture == source._animatedTexture &&
                           _mappingOperator == source._mappingOperator;
  TakeTexture(source);
  if (sameTexture) SendMaterialNotification(QORMaterialChanged);  // else the setters did
  return *this;
}

// The values first: whoever hears of the texture finds them in place.
void QORGraphicMaterial::TakeTexture(const QORGraphicMaterial& source) {
  _sampling = source._sampling;
  // The shader is owned by one material, so it is cloned, and parameters that SetCoefficient
  // writes later don't reach the source.
  _shader.reset(source._shader ? source._shader->Clone() : nullptr);
  _shaderMode = source._shaderMode;
  _letter->SetVisuTexture(source._letter->GetVisuTexture());
  _animatedTexture = source._animatedTexture;
  // Hold is used instead of SetTextureImage, which would generate a new shader for an effect file
  // and replace the clone.
  if (Hold(_textureImage, source._textureImage.Get())) TextureChanged();  // the effect is not loaded anew
  SetMappingOperator(source._mappingOperator);
}

// The clone shares image and mapping operator with this material, but has its own shader and no
// subscribers of this one are asked to follow it.
QORGraphicMaterial* QORGraphicMaterial::Clone() const {
  return new QORGraphicMaterial(*this);
}

QORGraphicMaterial::~QORGraphicMaterial() {
  // Announced first, while the material still has all its parts.
  VisMaterialNotifDispatcher::GetInstance().MaterialDeleted(this);
  InitializeNoTexture();  // ends the subscriptions
}

uint32_t QORGraphicMaterial::Release() {
  // As long as other references are left, their number is the answer. The last one must not be
  // dropped by this call, because the base Release below still has to do that.
  if (const uint32_t left = QORReleaseUnlessLast(m_cRef)) return left;
  // The scheduler gets the chance to take over the destruction. If it does, 1 is answered and the
  // object isn't touched here again; otherwise the base class drops the last reference.
  return QORVisualizationScheduler::DestroyMaterial(this) ? 1 : QOREventSubscriber::Release();
}

void QORGraphicMaterial::Clean() {
  _letter->Reset();
  _streamable = 1;
  _isPLMMaterial = 0;
  _propertiesActivation = 0;
  _materialType = QORPlainMaterial;
  InitializeMaterialProperties();
  InitializeNoTexture();
}

// Sends no notification, which lets the destructor use it. Dropping image and operator through
// Hold also removes the callbacks, which would otherwise lead to a destroyed material.
void QORGraphicMaterial::InitializeNoTexture() {
  _sampling = {};
  _shader.reset();
  _shaderMode = QORNoShader;
  // The template argument is spelled out because it can't be deduced from nullptr.
  Hold<QORTexturePixelImage>(_textureImage, nullptr);
  Hold<QORMappingOperator>(_mappingOperator, nullptr);
  _animatedTexture = nullptr;
}

void QORGraphicMaterial::InitializeMaterialProperties() {
  _lighting = {};
  _application = nullptr;
}

void QORGraphicMaterial::SetColor(QORColorType type, float r, float g, float b) {
  const float color[] = {r, g, b};
  if (IsBelow(type, LightingColorCount)) StoreColor(_lighting.colors[type], color);
  // The texture color lies with the sampling values and not in the lighting array, so it is
  // handled apart.
  if (type == QORTextureColor) StoreColor(_sampling.color, color);
  SendMaterialNotification(QORMaterialChanged);
}

void QORGraphicMaterial::GetColor(QORColorType type, float& r, float& g, float& b) const {
  // For an unknown type the outputs keep their values.
  if (!IsBelow(type, LightingColorCount) && type != QORTextureColor) return;
  const float* const color = type == QORTextureColor ? _sampling.color : _lighting.colors[type];
  r = color[0], g = color[1], b = color[2];
}

void QORGraphicMaterial::SetCoefficient(QORCoefficientType type, float value) {
  if (IsBelow(type, CoefficientCount)) _lighting.coefficients[type] = Clamp(value);
  // Shininess and reflectivity exist twice when there is a shader: in the lighting values and as
  // parameters of the shader. Both get the same clamped value, so 1.4 arrives as 1 in both.
  // Without a shader, or with a negative index, only the lighting value is set.
  QORIShader* const shader = type == QORShininess || type == QORReflectivity ? IsShader() : nullptr;
  const int index =
      shader ? shader->GetParameterIndex(type == QORShininess ? "Shininess" : "Reflectivity") : -1;
  if (index >= 0) shader->SetParameterFloat(index, Clamp(value));
  SendMaterialNotification(QORMaterialChanged);
}

float QORGraphicMaterial::GetCoefficient(QORCoefficientType type) const {
  return IsBelow(type, CoefficientCount) ? _lighting.coefficients[type] : 0;
}

void QORGraphicMaterial::SetMaterialPropertiesActivation(int on) {
  _propertiesActivation = on;
  SendMaterialNotification(QORMaterialChanged);
}

// The texture.

// Takes a reference to an image or an operator, and passes its notifications on. False when it is held
// already.
template <class Part>
bool QORGraphicMaterial::Hold(QORHandler<Part>& held, Part* part) {
  // Leaving early keeps a part from being subscribed twice, and tells the setters that there is
  // nothing to announce.
  if (held == part) return false;
  // The old part is unsubscribed before it is replaced, since the assignment may give up the last
  // reference to it.
  RemoveSubscriberCallbacks(this, held);
  AddCallback(this, part, QORMaterialNotification::ClassName(), &QORGraphicMaterial::AnalysisCB);
  held = part;
  return true;
}

void QORGraphicMaterial::SetTextureImage(QORTexturePixelImage* image) {
  // An animated texture takes the other setter, which comes back here with its first frame.
  if (auto* const animated = QORSysDynamicCast<QORVizAnimatedTexture>(image))
    return SetAnimatedTextureImage(animated);
  if (!Hold(_textureImage, image)) return;
  // The shader is in place before TextureChanged, so subscribers that react to the notification
  // find it together with the image.
  if (image && NamesAnEffect(image->GetPathName().CastToCharPtr())) {
    setShaderFileName(image->GetPathName(), nullptr);
    GenerateShader();
  }
  TextureChanged();
}

void QORGraphicMaterial::SetAnimatedTextureImage(QORVizAnimatedTexture* texture) {
  if (texture == _animatedTexture) return;
  // Null ends the animation and removes the image as well.
  _animatedTexture = texture;
  SetTextureImage(texture ? texture->GetFrame(0) : nullptr);
  // SetTextureImage says nothing if the first frame is held already, so the change of the
  // animation is announced here in any case.
  TextureChanged();
}

void QORGraphicMaterial::TextureChanged() {
  // The number of added components that fit depends on the dimension of the texture, so the stored
  // one is checked again against the new image.
  AddComposantInTextEnv(_sampling.addedComponents);
  SendMaterialNotification(QORMaterialChanged);
}

QORTexturePixelImage* QORGraphicMaterial::GetTextureImage() const {
  return _textureImage;
}

QORVizAnimatedTexture* QORGraphicMaterial::GetAnimatedTextureImage() const {
  return _animatedTexture;
}

int QORGraphicMaterial::GetTexturedMaterialFlag() const {
  return _textureImage || _letter->GetVisuTexture();
}

// An image has precedence over the texture of the letter. A height of 1 makes it one-dimensional:
// 256 by 1 gives 1, 256 by 256 gives 2, and no texture at all gives 0.
int QORGraphicMaterial::GetDimTextureImage() const {
  int width = 0, height = 0;
  if (_textureImage)
    _textureImage->GetSize(width, height);
  else if (const QORVisuTexture* const texture = _letter->GetVisuTexture())
    texture->GetDimension(width, height);
  else
    return 0;
  return height == 1 ? 1 : 2;
}

void QORGraphicMaterial::AddComposantInTextEnv(int count) {
  // Texture dimension and added components together may not exceed ComponentCount. With a
  // two-dimensional image at most ComponentCount - 2 are accepted; a larger or negative count
  // becomes 0 and isn't cut to the limit. No notification is sent from here.
  _sampling.addedComponents = count > 0 && count <= ComponentCount - GetDimTextureImage() ? count : 0;
}

void QORGraphicMaterial::SetTextureFunction(QORTextureFunction function) {
  _sampling.function = function;
  SendMaterialNotification(QORMaterialChanged);
}

void QORGraphicMaterial::SetTextureFilter(QORTextureFilter magnification, QORTextureFilter minification) {
  // Mipmaps play no part in magnification, so any value but nearest becomes linear. Minification
  // is stored as given.
  _sampling.magnification = magnification == QORTextureNearest ? QORTextureNearest : QORTextureLinear;
  _sampling.minification = minification;
  SendMaterialNotification(QORMaterialChanged);
}

void QORGraphicMaterial::GetTextureFilter(QORTextureFilter& magnification,
                                          QORTextureFilter& minification) const {
  magnification = _sampling.magnification;
  minification = _sampling.minification;
}

void QORGraphicMaterial::SetTextureWrapping(QORComposanteName component, QORTextureWrapping wrapping) {
  // Wrapping is kept for the components before R alone. For others nothing is stored, and
  // GetTextureWrapping answers clamp.
  if (IsBelow(component, QORComposanteR)) _sampling.wrappings[component] = wrapping;
  SendMaterialNotification(QORMaterialChanged);
}

QORTextureWrapping QORGraphicMaterial::GetTextureWrapping(QORComposanteName component) const {
  return IsBelow(component, QORComposanteR) ? _sampling.wrappings[component] : QORTextureClamp;
}

void QORGraphicMaterial::SetTextureImageComponent(int component) {
  // The upper bound is one higher than elsewhere, so 0 to ComponentCount are all valid; anything
  // else falls back to 0.
  _sampling.imageComponent = IsBelow(component, ComponentCount + 1) ? component : 0;
  SendMaterialNotification(QORMaterialChanged);
}

void QORGraphicMaterial::SetMappingFunction(QORMappingFunction function) {
  // Has to precede the assignment, since it needs the old function to see whether there is a
  // change. Only a real change marks the pixels of the image as modified.
  if (_textureImage && function != _sampling.mappingFunction) _textureImage->SetImagePixelsModification();
  _sampling.mappingFunction = function;
  SendMaterialNotification(QORMaterialChanged);
}

QORMappingFunction QORGraphicMaterial::GetMappingFunction() const {
  return _sampling.mappingFunction;
}

void QORGraphicMaterial::SetPlanar(QORComposanteName component, float a, float b, float c, float d) {
  // The four values are the coefficients of one plane per component. GetPlanar leaves its outputs
  // alone for a component out of range.
  if (IsBelow(component, ComponentCount))
    std::ranges::copy(std::array{a, b, c, d}, _sampling.planes[component]);
  SendMaterialNotification(QORMaterialChanged);
}

void QORGraphicMaterial::GetPlanar(QORComposanteName component, float& a, float& b, float& c,
                                   float& d) const {
  if (!IsBelow(component, ComponentCount)) return;
  const float* const plane = _sampling.planes[component];
  a = plane[0], b = plane[1], c = plane[2], d = plane[3];
}

void QORGraphicMaterial::SetMappingOperator(QORMappingOperator* mappingOperator) {
  // Has a notification type of its own, which QORExtIGraphicMaterial turns into MappingChanged
  // instead of MaterialChanged.
  if (Hold(_mappingOperator, mappingOperator)) SendMaterialNotification(QORMaterialMappingChanged);
}

QORMappingOperator* QORGraphicMaterial::GetMappingOperator() const {
  return _mappingOperator;
}

// The rest.

void QORGraphicMaterial::SetMaterialApplication(QORVisMaterialApplication* application) {
  // Stored without a notification, unlike the appearance values.
  _application = application;
}

QORVisMaterialApplication* QORGraphicMaterial::GetMaterialApplication() const {
  return _application;
}

HRESULT QORGraphicMaterial::Add(QORGraphicMaterial*) {
  // Nothing is changed, and callers have to check the result to notice.
  return E_NOTIMPL;
}

HRESULT QORGraphicMaterial::Remove(QORGraphicMaterial*) {
  return E_NOTIMPL;
}

QORVisMaterialIterator* QORGraphicMaterial::CreateIterator() {
  // Answers null when memory runs out instead of throwing, so callers must check it.
  return new (std::nothrow) QORVisMaterialIterator(this);  // renders take a plain one without, too
}

QORGraphicMaterialType QORGraphicMaterial::GetMatType() const {
  return QORPlainMaterial;
}

void QORGraphicMaterial::SendMaterialNotification(QORMaterialNotificationType type) {
  // The notification lives on the stack for the length of this call, so receivers must not keep
  // its address.
  QORMaterialNotification notification(type);
  VisMaterialNotifDispatcher::GetInstance().MaterialUpdated(this, &notification);
  // A material that nobody subscribed to may have no manager, and then only the dispatcher hears
  // of the change.
  if (QORCallbackManager* const manager = GetExistingCallbackManager())
    manager->DispatchCallbacks(nullptr, &notification, this);
}

void QORGraphicMaterial::AnalysisCB(const char*, void*, QORNotification* notification, void*, int) {
  // The cast holds because Hold subscribes to this class of notification alone. A new notification
  // of the same type is sent, so that subscribers see the material as its sender and not the image
  // or operator.
  SendMaterialNotification(
      static_cast<QORMaterialNotification*>(notification)->GetMaterialNotificationType());
}
