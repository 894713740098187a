/*
 * Lists the fields of each kind of background and compares whole backgrounds. The lists let shared
 * code handle the different kinds without knowing them, and AreEqual works on them too. Cube maps
 * are the exception: they have images in place of a field list and bring their own comparison. A
 * background is compared in two steps, first the part common to all kinds and then the variant.
 */
#include "ambiance/QORVisBackgroundEnvData.h"

#include <algorithm>

#include "textures/QORTexturePixelImage.h"

namespace {

// Fields indexes this table with an enumerator, so its order must follow the values: entry 1 is
// FrontBackground.
constexpr QORVisField::Code Positions[] = {
    {QORVisBackgroundEnvData::BehindBackground, 0, "QORVisBackgroundEnvData::BehindBackground"},
    {QORVisBackgroundEnvData::FrontBackground, 1, "QORVisBackgroundEnvData::FrontBackground"}};

}  // namespace

QORVisFields QORVisBackgroundEnvData::Fields() {
  return {
      QORVisFieldOf(_direction, "Direction"),
      QORVisFieldOf(_color, "Color"),
      QORVisFieldOf(_position, "Position").Coded(Positions, &Positions[FrontBackground]),
      QORVisFieldOf(_secondColor).Ignored(),
  };
}

QORVisFields QORVisUniformBackgroundEnvData::Fields() {
  return {
      QORVisFieldOf(_intensity, "Intensity"),
  };
}

QORVisFields QORVisSkyEnvData::Fields() {
  return {
      QORVisFieldOf(_skyLineType, "SkyLineType"),
      QORVisFieldOf(_skyLineRatio, "SkyLineRatio"),
      QORVisFieldOf(_color, "Color"),
      QORVisFieldOf(_skyLineCol, "SkyLineColor"),
      QORVisFieldOf(_skyIntensity, "SkyIntensity"),
  };
}

QORVisFields QORVisTextured2DBackgroundEnvData::Fields() {
  return {
      QORVisFieldOf(_textureFile),
  };
}

QORVisFields QORVisRealisticSkyEnvData::Fields() {
  return {
      QORVisFieldOf(_textureFile),
  };
}

QORVisFields QORVisTexturedBackgroundEnvData::Fields() {
  return {
      QORVisFieldOf(_intensity, "Intensity").With(QORVisField::NotDumped),
      QORVisFieldOf(_scale, "Scale").With(QORVisField::NotDumped),
      QORVisFieldOf(_textureFiles[0], "Top"),
      QORVisFieldOf(_textureFiles[1], "Bottom"),
      QORVisFieldOf(_textureFiles[2], "Front"),
      QORVisFieldOf(_textureFiles[3], "Back"),
      QORVisFieldOf(_textureFiles[4], "Right"),
      QORVisFieldOf(_textureFiles[5], "Left"),
  };
}

QORVisFields QORVisShaderBackgroundEnvData::Fields() {
  return {QORVisFieldOf(_shaderFile, "ShaderFile"), QORVisFieldOf(_parameters, "")};
}

QORVisFields QORVisCloudEnvData::Fields() {
  return {QORVisFieldOf(_textureFile),    QORVisFieldOf(_options[0]),     QORVisFieldOf(_options[1]),
          QORVisFieldOf(_direction),      QORVisFieldOf(_factors[0]),     QORVisFieldOf(_factors[1]),
          QORVisFieldOf(_factors[2]),     QORVisFieldOf(_factors[3]),     QORVisFieldOf(_factors[4]),
          QORVisFieldOf(_darkColors[0]),  QORVisFieldOf(_darkColors[1]),  QORVisFieldOf(_darkColors[2]),
          QORVisFieldOf(_lightColors[0]), QORVisFieldOf(_lightColors[1]), QORVisFieldOf(_lightColors[2])};
}

// These are defaulted here and not in the header, which only declares the image class; copying and
// releasing the handlers needs its full definition.
QORVisCubeMapEnvData::QORVisCubeMapEnvData() = default;
QORVisCubeMapEnvData::QORVisCubeMapEnvData(const QORVisCubeMapEnvData&) = default;
QORVisCubeMapEnvData& QORVisCubeMapEnvData::operator=(const QORVisCubeMapEnvData&) = default;
QORVisCubeMapEnvData::~QORVisCubeMapEnvData() = default;

QORVisCubeMapEnvData::QORVisCubeMapEnvData(QORTexturePixelImage* const faces[6]) {
  // A null array leaves the six handlers empty. Otherwise it must have six entries, since the 6 in
  // the parameter is not enforced by the language.
  if (faces) std::copy_n(faces, std::size(_faces), _faces);
}

bool QORVisCubeMapEnvData::operator==(const QORVisCubeMapEnvData& other) const {
  // Faces are compared in order and by pointer, so the same picture loaded twice counts as
  // different.
  return std::ranges::equal(_faces, other._faces,
                            [](const auto& a, const auto& b) { return a.Get() == b.Get(); });
}

QORVisBackgroundEnvExtendedData* QORVisBackgroundEnvExtendedData::Clone() const {
  return new QORVisBackgroundEnvExtendedData(*this);
}

bool QORVisBackgroundEnvExtendedData::operator==(const QORVisBackgroundEnvExtendedData& other) const {
  // Differing types end the comparison here, so the variants compared below are of one type and
  // their field lists match entry by entry.
  if (GetType() != other.GetType() || !AreEqual(ConstFields(), other.ConstFields())) return false;
  if (GetType() == CubeMap) return *GetCubeMapData() == *other.GetCubeMapData();
  QORVisEnvBlock *const own = _variant.GetAny(), *const others = other._variant.GetAny();
  // When either side holds no variant, the matching type and common fields decide alone.
  return !own || !others || AreEqual(own->Fields(), others->Fields());
}
