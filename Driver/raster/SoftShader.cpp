/*
 * Spreads values given at a triangle's corners over its pixels. FindWeights turns the corners'
 * places into weights, which must be there before a Run is made. A Run combines them with three
 * corner values into a start and steps along x and y. GetPoints and GetColors use such runs for
 * transformed points and for light.
 */
#include "SoftShader.h"

#include <algorithm>
#include <cmath>

#include "SoftMatrix.h"
#include "SoftShades.h"

using namespace SoftLanes;

// The inverse of the matrix of places, which holds also for corners behind the eye.
void SoftTriangle::FindWeights(const double (&places)[3][3]) {
  for (int i = 0; i < 3; ++i) {
    const double *const p = places[(i + 1) % 3], *const q = places[(i + 2) % 3];
    // The cross product of the other two corners is zero at both of them. Divided by the
    // determinant, it gives 1 at its own corner.
    for (int j = 0; j < 3; ++j)
      weights[i][j] = p[(j + 1) % 3] * q[(j + 2) % 3] - p[(j + 2) % 3] * q[(j + 1) % 3];
  }
  const double scale =
      1 / (places[0][0] * weights[0][0] + places[0][1] * weights[0][1] + places[0][2] * weights[0][2]);
  // Seen from the side it covers a pixel only by rounding: all corners count alike.
  const bool isFlat = !std::isfinite(scale);
  for (auto& weight : weights)
    for (int j = 0; j < 3; ++j) weight[j] = isFlat ? j == 2 : weight[j] * scale;
}

SoftTriangle::Run::Run(const SoftTriangle& triangle, int x, int y, const Floats (&values)[3])
    : _base(values[0]) {
  double shares[3][3];  // at the pixel, and their steps
  for (int i = 0; i < 3; ++i) {
    const double* const weight = triangle.weights[i];
    // The half takes the share at the pixel's centre.
    shares[0][i] = weight[0] * (x + 0.5) + weight[1] * (y + 0.5) + weight[2];
    shares[1][i] = weight[0];
    shares[2][i] = weight[1];
  }
  const Floats second = values[1] - _base, third = values[2] - _base;
  Floats* const sums[] = {&_first, &_perX, &_perY};
  for (int i = 0; i < 3; ++i) {
    *sums[i] = second * static_cast<float>(shares[i][1]) + third * static_cast<float>(shares[i][2]);
    // With perspective the shares don't add up to 1, so their sum is kept as the divisor.
    _perW[i] = static_cast<float>(shares[i][0] + shares[i][1] + shares[i][2]);
  }
}

SoftTriangle::Run SoftTriangle::GetPoints(const SoftMatrix& matrix, int x, int y) const {
  Floats points[3] = {};
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) points[i][j] = static_cast<float>(matrix.Get(corners[i].point, j));
  return {*this, x, y, points};
}

void SoftTriangle::GetColors(int x, int y, int count, uint32_t* colors) const {
  if (!paint.shades) return void(std::fill_n(colors, count, paint.color));
  const Run run(*this, x, y, {Floats{corners[0].light}, Floats{corners[1].light}, Floats{corners[2].light}});
  const uint32_t* const shades = paint.shades->GetAll();
  for (int i = 0; i < count; ++i) {
    const float light = run.At(i).value[0];
    // Light picks one of the shades 0 to 255: 300 takes the last, while negative light or no
    // number takes the first.
    colors[i] = shades[light > 0 ? static_cast<int>(std::min(light, 255.0f)) : 0];
  }
}
