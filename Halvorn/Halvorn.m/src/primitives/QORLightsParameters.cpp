/*
 * Fills the description of a light from long lists of values. The second constructor delegates to
 * the first with fixed values for what its list lacks, then adds its two area parameters. Colours
 * and sizes come as pointers and are copied, so the caller's arrays need not outlive the call.
 */
#include "primitives/QORLightsParameters.h"

#include <algorithm>

namespace {

// The count follows from the target: four floats are read for a colour, two for an area size.
// Shorter arrays must not be passed.
template <size_t Count>
void Take(std::array<float, Count>& target, const float* values) {
  if (values) std::copy_n(values, Count, target.begin());
}

}  // namespace

_LightsParameters::_LightsParameters(QORLightSourceType type, QORLightSourceMode mode,
                                     const QORMathPointf& position, const QORMathDirectionf& direction,
                                     const QORMathDirectionf& up, const QORMathDirectionf& right,
                                     const float* ambient, const float* diffuse, const float* specular,
                                     bool isPhysical, float power, QORTexturePixelImage* profile,
                                     float spotAngle, float spotIntensity, float innerAngle,
                                     float constantAttenuation, float linearAttenuation,
                                     float quadraticAttenuation, float falloffStart, float falloffEnd,
                                     QORLightSourceAreaType areaType, const float* areaSize)
    : type(type),
      mode(mode),
      position(position),
      direction(direction),
      up(up),
      right(right),
      spotAngle(spotAngle),
      spotIntensity(spotIntensity),
      innerAngle(innerAngle),
      attenuation{constantAttenuation, linearAttenuation, quadraticAttenuation},
      falloff{falloffStart, falloffEnd},
      profile(profile),
      areaType(areaType),
      isPhysical(isPhysical),
      power(power) {
  // The member initialisers have run by now, so a null diffuse colour leaves 0.5, 0.5, 0.5, 1.
  SetColors(ambient, diffuse, specular);
  // The parameter hides the member of the same name, hence this.
  Take(this->areaSize, areaSize);
}

// A light made from this list is not physical, has power 1, no profile and QORNoArea, even when it
// gets an area size.
_LightsParameters::_LightsParameters(QORLightSourceType type, QORLightSourceMode mode,
                                     const QORMathPointf& position, const QORMathDirectionf& direction,
                                     const QORMathDirectionf& up, const QORMathDirectionf& right,
                                     const float* ambient, const float* diffuse, const float* specular,
                                     float spotAngle, float spotIntensity, float innerAngle,
                                     float constantAttenuation, float linearAttenuation,
                                     float quadraticAttenuation, float falloffStart, float falloffEnd,
                                     float firstAreaParameter, float secondAreaParameter,
                                     const float* areaSize)
    : _LightsParameters(type, mode, position, direction, up, right, ambient, diffuse, specular, false, 1,
                        nullptr, spotAngle, spotIntensity, innerAngle, constantAttenuation, linearAttenuation,
                        quadraticAttenuation, falloffStart, falloffEnd, QORNoArea, areaSize) {
  // Assigned in the body, as a constructor that delegates cannot initialise members itself.
  areaParameters = {firstAreaParameter, secondAreaParameter};
}

void _LightsParameters::SetColors(const float* newAmbient, const float* newDiffuse,
                                  const float* newSpecular) {
  // The three are independent: with null for ambient and specular only the diffuse colour changes.
  Take(ambient, newAmbient);
  Take(diffuse, newDiffuse);
  Take(specular, newSpecular);
}
