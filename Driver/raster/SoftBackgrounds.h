#pragma once

#include <vector>

#include "SoftRays.h"
#include "ambiance/QORVisBackgroundEnvData.h"

class QORVisInfiniteEnvironmentExtendedData;
class l_QORSupport;
class SoftSkyMap;
class SoftSkyMaps;
class SoftTone;

// Lays the backgrounds of an environment over a view, each by its alpha. One whose picture or shader is not
// there is left out; where nothing but black would stay, a sky has the colour of the horizon. The tone
// applies to pictures; plain colours are shown as they were chosen.
void SoftDrawBackgrounds(const QORVisInfiniteEnvironmentExtendedData& environment,
                         QORVisBackgroundEnvData::QORVisBackgroundPosition position, const SoftRays& rays,
                         const SoftTone& tone, SoftSkyMaps& maps, l_QORSupport& letter, SoftRaster& raster);

// What the backgrounds show; a picture that was painted on has another map.
std::vector<const SoftSkyMap*> SoftListMaps(const QORVisInfiniteEnvironmentExtendedData& environment,
                                            SoftSkyMaps& maps);

// Lays those behind the scene over a canvas of light, whose bottom row comes first.
void SoftShootBackgrounds(const QORVisInfiniteEnvironmentExtendedData& environment, const SoftRays& rays,
                          SoftSkyMaps& maps, l_QORSupport& letter, SoftLanes::Floats* canvas);
