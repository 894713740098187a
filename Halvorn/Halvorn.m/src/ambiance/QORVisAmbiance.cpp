/*
 * Keeps the description of a scene's surroundings and tells the attached stacks when it changes.
 * Most setters compare first, store the new value and then call _SetModify, so that an equal value
 * causes no work. The transformation is held beside the angles and translation it follows from,
 * and each setter of one must update the other. Environment light and sky light switch each other
 * off. Images hold a path until something loads them into a texture, and the illuminance is
 * measured from such a texture's pixels.
 */
#include "ambiance/QORVisAmbiance.h"

#include <algorithm>
#include <new>
#include <numbers>

#include "Image/QORPixelImage.h"
#include "Math/QORMathConstant.h"
#include "System/QORHolder.h"
#include "System/QORMemoryGuard.h"
#include "geometry/QORAngles.h"
#include "materials/QORVisMaterialServices.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORPixelImageManager.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/QORVisPixelImage.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/VisTextureFactory.h"

using Ambiance = QORVisAmbiance;

namespace {

// Each axis is first turned by the rotation so far, and the new turn is multiplied on the left.
// The result equals the product of the turns about x, y and z in that order, which GetAngles
// relies on.
QORMathTransformation MakeRotation(const QORMathVectorf& degrees) {
  const QORMathDirection axes[] = {QORMathI, QORMathJ, QORMathK};
  QORMathTransformation rotation;
  for (int i = 0; i < 3; ++i)
    rotation = QORMathTransformation({}, rotation * axes[i], degrees[i] * QORDegreeToRadian) * rotation;
  return rotation;
}

// The inverse of MakeRotation. The coefficients come column by column, so c[6] is the sine of y,
// while c[7], c[8] and c[3], c[0] hold x and z, both scaled by the cosine of y.
QORMathVectorf GetAngles(const QORMathTransformation& rotation) {
  constexpr double SmallestCosine = 1e-5;
  double c[12];
  rotation.GetCoefficients(c);
  const auto toDegrees = [](double angle) { return QORWrapDegrees(angle / QORDegreeToRadian); };
  // Rounding can push the sine just past 1, where asin would give NaN.
  const double y = std::asin(std::clamp(c[6], -1., 1.));
  if (std::cos(y) > SmallestCosine)
    return {toDegrees(std::atan2(-c[7], c[8])), toDegrees(y), toDegrees(std::atan2(-c[3], c[0]))};
  // With y at 90 or -90 degrees, x and z turn about the same line and only their sum or difference
  // is known. All of it goes to x: 30, 90, 20 comes back as 50, 90, 0.
  const double sign = c[6] > 0 ? 1 : -1;
  return {toDegrees(std::atan2(sign * c[1], -sign * c[2])), toDegrees(y), 0};
}

// Textures of a single texel are made anew wherever a colour is needed.
bool IsSameTexel(const IVisTexture& a, const IVisTexture& b) {
  // The hashes are computed only after the sizes agree and none exceeds 1, so larger textures are
  // never hashed here and count as equal only when they are the same object.
  unsigned sizeA[3] = {}, sizeB[3] = {}, hashA, hashB;
  return a.GetSize(sizeA) == 1 && b.GetSize(sizeB) == 1 && std::ranges::equal(sizeA, sizeB) &&
         std::ranges::max(sizeA) <= 1 && a.ComputeHash(hashA) && b.ComputeHash(hashB) && hashA == hashB;
}

// By way of bytes where there is no direct one.
QORHolder<QORPixelImage> ToFloats(const QORPixelImage& image) {
  // Floating pixels need no copy; the holder takes the image itself, and the cast only serves its
  // type.
  if (image.GetFloatingPixelsToRead()) return QORHold(const_cast<QORPixelImage*>(&image));
  // If the step through bytes fails, the direct conversion is still tried. The answer may be null.
  const QORHolder<QORPixelImage> bytes(image.Duplicate(image.GetFormat() == RGB_S3TC_DXT1 ? RGB : RGBA));
  return QORHolder<QORPixelImage>((bytes ? *bytes : image).Duplicate(RGB_f));
}

}  // namespace

// Members.

Ambiance::Image& Ambiance::Image::operator=(const QORString& path) {
  _path = path;
  _texture = nullptr;
  return *this;
}

Ambiance::Image& Ambiance::Image::operator=(const IVisTexturePtr& texture) {
  _texture = texture;
  _path = {};
  return *this;
}

IVisTexture* Ambiance::Image::GetTexture() const {
  return _texture.Get();
}

// An image with a texture never equals one without, even if both came from the same path. Loading
// therefore counts as a change.
bool Ambiance::Image::operator==(const Image& other) const {
  const IVisTexture *const a = GetTexture(), *const b = other.GetTexture();
  if (!a && !b) return _path == other._path;
  return a && b && (a == b || IsSameTexel(*a, *b));
}

void Ambiance::Image::LoadIVisTexture() {
  if (_texture || _path.IsEmpty()) return;
  QORString path = std::exchange(_path, {});
  // A path with ".proc" anywhere in it names an image held in memory: first the list is asked,
  // then the manager. If neither knows it, the image stays empty.
  if (path.FindPosition(".proc") < 0) {
    _texture = QORVisMaterialServices::CreateEnvironmentTexture(path);
  } else if (const auto listed = QORTexturePixelImage::HoldImageFromList(path)) {
    _texture = VisTextureFactory::CreateTexture(listed.Get(), true, true);
  } else if (const auto named = QORPixelImageManager::HoldVisImage(path)) {
    _texture = VisTextureFactory::CreateTexture(static_cast<const QORPixelImage*>(named.Get()), true, true);
  }
}

bool Ambiance::EnvironmentLight::operator==(const EnvironmentLight& other) const {
  return type == other.type && value == other.value && image == other.image &&
         transformation.IsEqualTo(other.transformation);
}

// Builds a whole new frame with its origin at 0, so an earlier roll about the direction is lost.
// The helper only has to be not parallel to d: 0, 1, 1 would give itself, so the z axis steps in.
void Ambiance::Light::SetDirection(const QORMathDirectionf& direction) {
  const QORMathVectorf d = direction;
  QORMathVectorf helper = d.x == 0 ? QORMathVectorf(0, d.z, d.y) : QORMathVectorf(d.y, d.x, 0);
  if (d.IsParallel(helper))
    helper = d.IsParallel({0, 0, 1}) ? QORMathVectorf(1, 0, 0) : QORMathVectorf(0, 0, 1);
  const QORMathDirectionf first(d ^ helper), second(d ^ first);
  frame = QOR4x4Matrix(first, second, d, QORMathVectorf());
}

void Ambiance::Light::GetDirection(QORMathDirectionf& direction) const {
  direction = frame * QORMathDirectionf(0, 0, 1);
}

bool Ambiance::Light::operator==(const Light& other) const {
  return color == other.color && frame.IsEqualTo(other.frame) && value == other.value &&
         castShadows == other.castShadows && axis == other.axis && factice == other.factice;
}

// The ambiance.

Ambiance::QORVisAmbiance(const char* id) : _id(id ? id : "Custom") {}

Ambiance::~QORVisAmbiance() = default;

Ambiance* Ambiance::Create(const char* id) {
  Ambiance* const made = new (std::nothrow) Ambiance(id);
  return made ? made : QORMemoryGuard::NoMemory();
}

// The clone has no stacks attached and no name, as assignment leaves those out.
Ambiance* Ambiance::Clone() const {
  Ambiance* const clone = Create(nullptr);
  if (clone) *clone = *this;
  return clone;
}

// The transformation must go along with the content, because the getters read it directly.
Ambiance& Ambiance::operator=(const Ambiance& other) {
  _content = other._content;
  _transformation = other._transformation;
  return *this;
}

void Ambiance::GetRotationAngles(float& x, float& y, float& z) const {
  x = _content.angles.x, y = _content.angles.y, z = _content.angles.z;
}

void Ambiance::SetRotationAngles(float x, float y, float z) {
  const QORMathVectorf angles(x, y, z);
  if (angles == _content.angles) return;
  // Rebuilt before Change, which tells the stacks, so that they find angles and matrix in step.
  // MakeRotation has no translation, hence the next line.
  _transformation = MakeRotation(angles);
  _transformation.SetVector(_content.translation);
  Change(_content.angles, angles);
}

void Ambiance::SetTranslation(const QORMathVector& translation) {
  _transformation.SetVector(translation);
  Change(_content.translation, translation);
}

// Tells the stacks even if nothing differs. The matrix is kept as given, but the next change of
// angles rebuilds it from angles and translation alone.
void Ambiance::SetTransformation(const QORMathTransformation& transformation) {
  _transformation = transformation;
  _content.translation = transformation.GetVector();
  _content.angles = GetAngles(transformation);
  _SetModify(false);
}

void Ambiance::GetLight(unsigned index, Light& light) const {
  if (index < GetNumLights()) light = _content.lights[index];
}

// The index of the added light is the answer less one.
unsigned Ambiance::AddLight(const Light& light) {
  _content.lights.push_back(light);
  _SetModify(false);
  return GetNumLights();
}

void Ambiance::ModifyLight(unsigned index, const Light& light) {
  if (index < GetNumLights()) Change(_content.lights[index], light);
}

// Later lights move down by one, so indexes held by a caller must be adjusted.
void Ambiance::RemoveLight(unsigned index) {
  if (index >= GetNumLights()) return;
  _content.lights.erase(_content.lights.begin() + index);
  _SetModify(false);
}

void Ambiance::SetEnvironmentLight(const EnvironmentLight& light) {
  EnvironmentLight& own = _content.environmentLight;
  if (own == light) return;
  // Must be worked out before the assignment. A new value or transformation alone passes false to
  // the stacks.
  const bool isAnother = own.type != light.type || own.image != light.image;
  own = light;
  // This changes the sky light's switch directly, without its setter, so the two setters don't
  // call each other. If the sky light was on, the stacks are told twice.
  if (light.type != EnvironmentLight::eNone) RemoveSkyLight();
  _SetModify(isAnother);
}

void Ambiance::SetSkyLight(const SkyLight& light) {
  if (_content.skyLight == light) return;
  _content.skyLight = light;
  if (light.activation) RemoveEnvironmentLight();
  _SetModify(false);
}

void Ambiance::SetAmbientOcclusion(const RenderSettings::AmbientOcclusion& occlusion) {
  // Compared before Change overwrites the old values. Setting the defaults again later doesn't
  // bring the flag back.
  if (occlusion != _content.occlusion) _content.hasDefaultOcclusion = false;
  Change(_content.occlusion, occlusion);
}

void Ambiance::LoadAllIVisTexture() {
  // Loading works on copies, so that the setters at the end see the difference and tell the
  // stacks.
  BackgroundKind background = _content.backgroundKind;
  EnvironmentLight light = _content.environmentLight;
  std::visit(
      [&](auto& kind) {
        if constexpr (requires { kind.image; }) {
          // Has to be asked before loading, which empties the path. If the shared load fails, the
          // light keeps its path and tries by itself.
          const bool isShared =
              !kind.image.GetPath().IsEmpty() && kind.image.GetPath() == light.image.GetPath();
          kind.image.LoadIVisTexture();
          if (isShared && kind.image.GetTexture()) light.image = kind.image.GetTexturePtr();
        }
      },
      background);
  light.image.LoadIVisTexture();
  Change(_content.backgroundKind, background);
  SetEnvironmentLight(light);
}

double Ambiance::CalculateAmbianceIlluminance() const {
  if (GetEnvironmentLightType() != EnvironmentLight::eLatLong) return 0;
  // A copy, so that measuring doesn't load the ambiance's own image. The light's value doesn't
  // enter the result.
  Image image = _content.environmentLight.image;
  image.LoadIVisTexture();
  if (!image.GetTexture()) return 0;
  return CalculateImageIlluminance(
      QORHolder<QORPixelImage>(IVisTextureExporter::Export(image.GetTexturePtr())).get());
}

double Ambiance::CalculateImageIlluminance(const QORPixelImage* image) const {
  if (const auto* const levels = dynamic_cast<const QORVizTextureWithMipMap*>(image))
    image = levels->GetMipMap(1);
  const auto floats = image ? ToFloats(*image) : nullptr;
  const float* pixel = floats ? floats->GetFloatingPixelsToRead() : nullptr;
  if (!pixel) return 0;
  int width, height;
  floats->GetSize(width, height);
  // Any format but these two is read as four floats a pixel, the last one ignored.
  const int channels = floats->GetFormat() == R_f ? 1 : floats->GetFormat() == RGB_f ? 3 : 4;
  const double step = std::numbers::pi / height;
  double sum = 0;
  for (int y = 0; y < height; ++y) {
    double row = 0;
    // The pointer runs on from row to row, so the rows must follow each other without padding.
    for (int x = 0; x < width; ++x, pixel += channels)
      row += channels == 1 ? pixel[0] : 0.2125 * pixel[0] + 0.7154 * pixel[1] + 0.0721 * pixel[2];
    // A row counts by its share of the sphere, since rows near the poles cover less: of four rows
    // the weights are about 0.146, 0.354, 0.354 and 0.146. They add up to 1, so an even image
    // gives its own luminance.
    sum += row / width * (std::cos(y * step) - std::cos((y + 1) * step)) / 2;
  }
  return sum;
}
