#pragma once

#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialEnum.h"
#include "materials/VisMaterialTextureSampler.h"

// Between the enumerations of legacy materials and those of physically based ones. A value that is none is
// reported and replaced by the usual one.
namespace VisMaterialHelper {

QOR_EXPORT QORMappingFunction ToLegacyMappingFunction(int iVal);
QOR_EXPORT VisMaterialEnum::MappingOperator FromLegacyMappingFunction(int function);
QOR_EXPORT QORTextureFunction ToLegacyTextureFunction(int iVal);
QOR_EXPORT VisMaterialEnum::TextureFunction FromLegacyTextureFunction(int function);
QOR_EXPORT QORTextureWrapping ToLegacyTextureWrapping(int iWrap);
QOR_EXPORT VisMaterialTextureSampler::Wrapping FromLegacyTextureWrapping(int wrapping);
QOR_EXPORT QORTextureFilter ToLegacyTextureFilter(int iMinOrMag, int iMip);
// Leaves the outputs alone for a value that is none.
QOR_EXPORT void FromLegacyTextureFilter(int filter, VisMaterialTextureSampler::Filtering& minOrMag,
                                        VisMaterialTextureSampler::Filtering& mip);

// The filters and wrappings together.
QOR_EXPORT VisMaterialTextureSampler GetLegacySampler(const QORGraphicMaterial& legacy);
QOR_EXPORT void SetLegacySampler(QORGraphicMaterial& legacy, const VisMaterialTextureSampler& sampler);

}  // namespace VisMaterialHelper
