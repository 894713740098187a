#pragma once

#include "exchange/QORStrovStructs.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/VisMaterialEnum.h"

// Between the matrices and codes of documents and those of the library.
namespace strov {

inline QOR4x4Matrix ToMatrix(const Matrix4& numbers) {
  QOR4x4Matrix matrix;
  matrix.SetElements(numbers.data());
  return matrix;
}

inline QOR3x3Matrix ToMatrix(const Matrix3& n) {
  return {QORMathVector2Df(n[0], n[1]), QORMathVector2Df(n[3], n[4]), QORMathPoint2Df(n[6], n[7])};
}

inline Matrix4 ToNumbers(const QOR4x4Matrix& matrix) {
  Matrix4 numbers;
  matrix.GetMatrixInFloat(numbers.data());
  return numbers;
}

// The plane part of four rows of four.
inline Matrix3 ToPlane(const float* n) {
  return {n[0], n[1], 0, n[4], n[5], 0, n[12], n[13], 1};
}

inline Matrix3 ToNumbers(const QOR3x3Matrix& matrix) {
  return ToPlane(matrix.GetMatrix());
}

// By strov::Operator.
inline constexpr VisMaterialEnum::MappingOperator mappingOperators[] = {
    VisMaterialEnum::eMappingNone,
    VisMaterialEnum::eMappingPlanar,
    VisMaterialEnum::eMappingCubic,
    VisMaterialEnum::eMappingCylindrical,
    VisMaterialEnum::eMappingInfiniteCylindrical,
    VisMaterialEnum::eMappingSpherical,
    VisMaterialEnum::eMappingInfiniteCylindricalNormalizedAnglePreserving};
inline constexpr int decalProjectors[] = {0, 0, 4, 1, 2, 3, 5};
// By VisMaterialEnum::MappingOperator. Documents have no words for two of the normalized ones.
inline constexpr Operator operatorsOfMappings[] = {
    NoOperator,          Planar,         Spherical, Spherical, Cubic, FiniteCylindrical, InfiniteCylindrical,
    InfiniteCylindrical, AnglePreserving};
// By KLT::MappingOperator::Type.
inline constexpr Operator operatorsOfPhysical[] = {
    NoOperator, Planar, Spherical, Cubic, FiniteCylindrical, InfiniteCylindrical};

// Physical materials and the samplers of models number their filters and wrappings alike.
inline constexpr Wrap wrapsOfSamplers[] = {Repeat, ClampToEdge, ClampToBorder, MirroredRepeat,
                                           MirroredRepeat};
constexpr int32_t FilterOfSampler(int filter, int mipFilter) {
  return (filter == 0 ? Nearest : Linear) + (mipFilter == 0   ? NearestMipNearest
                                             : mipFilter == 1 ? NearestMipLinear
                                                              : Nearest);
}

// By QORVisAmbiance::EnvironmentLight::EType.
inline constexpr const char* projectionWords[] = {nullptr, "cubemap", "latlong"};

// Values of QORLightSourceMode, and the angle of a light that is no spot.
enum LightMode : int32_t { LightFollowsCamera, LightStaysInScene };
constexpr float PointLightAngle = 180;

}  // namespace strov
