/*
 * Works out how much light reaches a point and what colour a surface shows there. FindLights
 * narrows the lamps down to those that matter between two points, and GetDiffuse and Shade add up
 * the lights they are handed, with a sky taking the place of the ambient light. SoftSight supplies
 * points and normals in the frame of the eye, the normals turned to the side that is seen.
 */
#include "SoftLighting.h"

#include <algorithm>
#include <cmath>

#include "SoftHeadlight.h"
#include "SoftShades.h"

using namespace SoftLanes;

namespace {

float GetLargest(Floats color) {
  return std::max({color[0], color[1], color[2]});
}

// By how much a distance weakens a light.
float GetLoss(const SoftLighting::Place& place, float distance) {
  return std::max(Dot(place.attenuation, Floats{1, distance, distance * distance, 0}), 1e-6f);
}

// Whether a ball lies beside the cone of a spot.
bool IsBeside(const SoftLighting::Light& light, Floats center, float radius) {
  const float cosine = light.place->outerCosine;
  if (cosine < -1) return false;
  const Floats way = center - light.place->position;
  // The light's direction points towards the light, so the way along the cone's axis has the
  // opposite sign.
  const float along = -Dot(way, light.direction),
              across = std::sqrt(std::max(Dot(way, way) - along * along, 0.f));
  // This is the distance from the cone's surface, positive outside. At 45 degrees, a centre 4
  // across and 1 along lies 0.707 * 3 = 2.12 away, so a ball of radius 2 is beside it.
  return cosine * across - std::sqrt(1 - cosine * cosine) * along > radius;
}

}  // namespace

// The result leaves out the cosine between normal and light, which callers multiply in. It is 0
// for a light behind the surface.
float SoftLighting::Light::Reach(Floats point, Floats normal, Floats& toLight) const {
  toLight = direction;
  if (!place && !(Dot(normal, direction) > 0)) return 0;
  if (!place) return isHeadlight ? SoftHeadlight::GetGain(normal) : 1;
  const Floats way = place->position - point;
  // This also catches a point at the lamp itself, where the distance below would be 0.
  if (!(Dot(normal, way) > 0)) return 0;
  const float distance = std::sqrt(Dot(way, way));
  toLight = way / distance;
  // Fades from the inner to the outer cone: with cosines of 0.9 and 0.8, a point at 0.85 gets
  // half.
  const float spot = (Dot(toLight, direction) - place->outerCosine) /
                     std::max(place->innerCosine - place->outerCosine, 1e-6f);
  return std::clamp(spot, 0.f, 1.f) / GetLoss(*place, distance);
}

Floats SoftLighting::Light::GetDiffuse(Floats point, Floats normal) const {
  Floats toLight;
  const float share = Reach(point, normal, toLight);
  return color * (share * std::max(Dot(normal, toLight), 0.f));
}

// A parabola through the sums at the first point, the middle and the last, which stand at -1, 0
// and 1. Sums of 1, 2 and 5 give constant 2, linear 2 and square 1. The lower bound in toPlace
// avoids dividing by 0 when both ends coincide.
SoftLighting::EvenLight::EvenLight(Floats first, Floats last, const Floats (&sums)[3])
    : middle((first + last) / 2),
      constant(sums[1]),
      linear((sums[2] - sums[0]) / 2),
      square((sums[0] + sums[2]) / 2 - sums[1]) {
  const Floats half = last - middle;
  toPlace = half / std::max(Dot(half, half), 1e-30f);
}

// The result lives in a list of this thread and holds until its next call. Whoever asks for an
// even part must also give a normal, which is read without a check.
auto SoftLighting::FindLights(Floats first, Floats last, float gloss, const Floats* normal,
                              EvenLight* even) const -> std::span<const Light* const> {
  constexpr size_t Few = 8;  // not worth a choice
  // What all that are left out, and what differs from an even change, may add up to.
  const float most = lights.size() <= Few ? 0 : tone.IsNeutral() ? 0x1p-10f : 0x1p-12f / tone.GetExposure();
  // The ball around both ends holds all points between them, so one test serves the whole run.
  const Floats center = (first + last) / 2, half = last - center;
  const float radius = std::sqrt(Dot(half, half));
  thread_local std::vector<const Light*> found;
  found.clear();
  float missing = 0;
  Floats sums[3] = {};
  for (const Light& light : lights) {
    if (most > 0 && light.place) {
      const Floats& position = light.place->position;
      const int litEnds =
          normal ? (Dot(*normal, position - first) > 0) + (Dot(*normal, position - last) > 0) : 2;
      if (litEnds == 0) continue;
      const Floats way = position - center;
      // Measured to the nearest point of the ball, so that share is the most the lamp can give
      // anywhere in it.
      const float distance = std::max(std::sqrt(Dot(way, way)) - radius, 0.f),
                  share = GetLargest(light.color + light.specular * gloss) / GetLoss(*light.place, distance);
      if (missing + share <= most) {
        missing += share;
        continue;
      }
      if (IsBeside(light, center, radius)) continue;
      // Within a plane, the third derivative of what arrives is that by the cube of the distance, 16 times at
      // most.
      const float part = radius / distance, bend = 1.1f * share * part * part * part;
      if (even && litEnds == 2 && light.place->outerCosine < -1 && missing + bend <= most) {
        missing += bend;
        for (int i = 0; i < 3; ++i) sums[i] += light.GetDiffuse(center + half * (i - 1.f), *normal);
        continue;
      }
    }
    found.push_back(&light);
  }
  if (even) *even = EvenLight(first, last, sums);
  return found;
}

void SoftLighting::SetAmbient(Floats light) {
  ambient = light;
  const Floats eye{0, 0, 1, 0};
  // The headlight fills up what the ambient light leaves: with 0.25, it gets 0.75, and a face seen
  // face-on receives 1 in all. It replaces any lights set before.
  if (hasHeadlight)
    lights.assign(1, {.direction = eye,
                      .color = 1 - ambient,
                      .specular = 1 - ambient,
                      .isHeadlight = !isUnderSky,
                      .mirrored = SoftHeadlight::GetMirrored(eye)});
}

bool SoftLighting::HasLamps() const {
  return std::ranges::any_of(lights, [](const Light& light) { return light.place.has_value(); });
}

// Without gloss and lamps the light depends on the normal alone, not on the point.
bool SoftLighting::IsEvenOn(const SoftSurface& surface) const {
  return !(surface.shininess > 0) && !HasLamps();
}

Floats SoftLighting::GetDiffuse(Floats point, Floats normal, float ambientFactor, float factor,
                                std::span<const Light* const> shining) const {
  Floats sum = sky ? sky.GetDiffuse(normal) * factor : ambient * ambientFactor;
  for (const Light* const light : shining) sum += light->GetDiffuse(point, normal) * factor;
  return sum;
}

uint32_t SoftLighting::Shade(const SoftSurface& surface, Floats point, Floats normal, Floats toEye,
                             std::span<const Light* const> shining, Floats others) const {
  const bool isGlossy = surface.shininess > 0;
  Floats diffuse = sky ? sky.GetDiffuse(normal) + others : others, gloss = {};
  // A Phong lobe is about as wide as that of GGX with this roughness. It mirrors little, or its colour would
  // drown.
  constexpr float Mirroring = 0.2f;
  // A shininess of 30 gives a roughness of (2 / 32)^0.25 = 0.5.
  if (sky && isGlossy)
    gloss = sky.GetReflection(normal, toEye, std::pow(2 / (surface.shininess + 2), 0.25f)) * Mirroring;
  for (const Light* const light : shining) {
    Floats toLight;
    const float share = light->Reach(point, normal, toLight);
    if (!(share > 0)) continue;
    // The cosine needs no lower bound, as Reach gives 0 unless it is positive.
    diffuse += light->color * (share * Dot(normal, toLight));
    if (!isGlossy) continue;
    const float mirrored = light->Mirror(share, toLight);
    gloss += light->specular *
             (mirrored * std::pow(std::max(Dot(normal, Normalize(toLight + toEye)), 0.f), surface.shininess));
  }
  const auto get = [this](const float(&own)[3]) {
    return tone.PrepareLegacy(Floats{own[0], own[1], own[2], 0});
  };
  Floats color = get(surface.diffuse) * diffuse + get(surface.specular) * gloss;
  if (!sky) color += get(surface.ambient) * ambient;
  // The alpha is that of the surface and doesn't pass through the tone.
  return SoftColor::WithAlpha(ToColor(tone.ShowLegacy(color)), surface.alpha);
}

SoftTriangle::Run SoftSight::GetPoints(const SoftTriangle& triangle, int x, int y) const {
  return triangle.GetPoints(toEye, x, y);
}

Floats SoftSight::GetNormal(const SoftTriangle::Corner& corner) const {
  const float* const own = corner.normal;
  Floats normal = {};
  for (int j = 0; j < 3; ++j)
    normal[j] = static_cast<float>(own[0] * normalToEye[0][j] + own[1] * normalToEye[1][j] +
                                   own[2] * normalToEye[2][j]);
  return Normalize(normal);
}

SoftTriangle::Run SoftSight::GetNormals(const SoftTriangle& triangle, int x, int y) const {
  Floats points[3] = {}, normals[3];
  for (int i = 0; i < 3; ++i) {
    const SoftTriangle::Corner& corner = triangle.corners[i];
    for (int j = 0; j < 3; ++j) points[i][j] = static_cast<float>(toEye.Get(corner.point, j));
    normals[i] = GetNormal(corner);
  }
  const Floats across = Cross(points[1] - points[0], points[2] - points[0]);
  // Corner order may run either way. If the normals and the eye lie on different sides of the
  // face, the normals point away from the eye, and all three are turned together so that they
  // still blend smoothly.
  const bool isAcross = Dot(across, normals[0] + normals[1] + normals[2]) > 0,
             isSeen = Dot(across, GetWayToEye(points[0])) > 0;
  if (isAcross != isSeen) {
    for (Floats& normal : normals) normal = -normal;
  }
  return {triangle, x, y, normals};
}
