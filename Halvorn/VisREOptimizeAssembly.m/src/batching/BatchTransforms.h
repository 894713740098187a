#pragma once

#include "Engine/VKLMath.h"

// Both work in place on so many triples of floats, which lie a stride of bytes apart, and compute in double.
void TransformPoints(const VKL::vTMatrix44<double>& matrix, float* x, float* y, float* z, unsigned stride,
                     unsigned count);
// Without the translation; the results are unit vectors, but for those without a length.
void TransformDirections(const VKL::vTMatrix44<double>& matrix, float* x, float* y, float* z, unsigned stride,
                         unsigned count);
