#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORExport.h"

class IVisTexturePtr;
class VisMaterial;

// What passes from a parameter of a material to one of its performance material, beside the value. Failures
// are reported, and the rest goes on.
namespace VisMaterialPerformanceTranslator {

// Texture, performance texture and sampler; the output ends with a sampler in any case.
QOR_EXPORT void TranslateTexture(const VisMaterial& inputMaterial, VisMaterial& outputMaterial,
                                 int inputParamId, int outputParamIndex);
// Another texture in place of both, with the input's sampler.
QOR_EXPORT void TranslateOverrideTexture(const VisMaterial& inputMaterial, VisMaterial& outputMaterial,
                                         int inputParamId, int outputParamIndex,
                                         const IVisTexturePtr& overrideTexture);
// The input's multiplier times `mult`, and its addend plus `adder`.
QOR_EXPORT void TranslateMADModifier1f(const VisMaterial& inputMaterial, VisMaterial& outputMaterial,
                                       int inputParamIndex, int outputParamIndex, float mult, float adder);
QOR_EXPORT void TranslateMADModifier3f(const VisMaterial& inputMaterial, VisMaterial& outputMaterial,
                                       int inputParamIndex, int outputParamIndex, const QORMathVectorf& mult,
                                       const QORMathVectorf& adder);
// Converts three floats, where the parameter asks for it and the graphics driver corrects gamma.
QOR_EXPORT void ApplyGammaCorrection(const VisMaterial& inputMaterial, int inputParamIndex, float* opValue);

// The share of light that a surface with this index of refraction reflects straight back.
QOR_EXPORT float GetReflectance(float ior);
// From the scale of the first release to today's. A texture gives one with all channels remapped, the
// same each time, or itself when it is null or compressed.
QOR_EXPORT float RemapLegacyGlossiness(float glossiness);
QOR_EXPORT IVisTexturePtr RemapLegacyGlossinessImage(const IVisTexturePtr& texture);

}  // namespace VisMaterialPerformanceTranslator
