#pragma once

#include <optional>
#include <span>
#include <vector>

#include "SoftLanes.h"
#include "SoftMatrix.h"
#include "SoftShader.h"
#include "SoftSkyMaps.h"
#include "SoftTone.h"

struct SoftSurface;

// Image-based lighting: light from pictures of the surroundings.
struct SoftSkyLight {
  explicit operator bool() const { return map != nullptr; }
  SoftLanes::Floats GetDiffuse(SoftLanes::Floats normal) const {
    return (diffuseMap ? diffuseMap->Look(toMap(normal)) : map->GetDiffuse(toMap(normal))) * diffuseScale;
  }
  SoftLanes::Floats GetReflection(SoftLanes::Floats normal, SoftLanes::Floats toEye, float roughness) const {
    return map->GetReflection(toMap(normal * (2 * SoftLanes::Dot(normal, toEye)) - toEye), roughness) *
           specularScale;
  }

  const SoftSkyMap* map = nullptr;
  const SoftSkyMap* diffuseMap = nullptr;  // filtered by its maker
  float diffuseScale = 1, specularScale = 1;
  SoftTurn toMap;
};

// The light of a view, in linear units: 1 makes a white surface that faces it white. Directions are those of
// the eye, which looks along -z.
struct SoftLighting {
  // Of a light that is not infinitely far. A spot fades between the cosines of two angles.
  struct Place {
    SoftLanes::Floats position = {};
    SoftLanes::Floats attenuation = {};  // constant, linear, quadratic
    float outerCosine = -2, innerCosine = -1;
  };
  struct Light {
    // The share of it that arrives at a point, and the direction from there towards it; 0 where the surface
    // looks away.
    float Reach(SoftLanes::Floats point, SoftLanes::Floats normal, SoftLanes::Floats& toLight) const;
    // The same for gloss, from what Reach has answered. A far light is mirrored whole, and at a place of its
    // own.
    float Mirror(float share, SoftLanes::Floats& toLight) const {
      if (place) return share;
      toLight = mirrored;
      return 1;
    }
    // What a matt surface gets of it there.
    SoftLanes::Floats GetDiffuse(SoftLanes::Floats point, SoftLanes::Floats normal) const;

    SoftLanes::Floats direction;  // against that in which it shines, of length 1
    SoftLanes::Floats color, specular;
    std::optional<Place> place{};
    bool isHeadlight = false;                // whose share is that of SoftHeadlight
    SoftLanes::Floats mirrored = direction;  // where glossy surfaces show it, unless it has a place
  };

  // The headlight brings what the ambient light lacks of white.
  void SetAmbient(SoftLanes::Floats light);
  // Whether the colour of a legacy surface depends on nothing but its normal.
  bool IsPlain() const { return hasHeadlight && !sky && tone.IsNeutral(); }
  // What far lamps give a matt and flat face along a way: it changes so evenly that both ends and the middle
  // tell all.
  struct EvenLight {
    EvenLight() = default;
    EvenLight(SoftLanes::Floats first, SoftLanes::Floats last, const SoftLanes::Floats (&sums)[3]);
    SoftLanes::Floats Get(SoftLanes::Floats point) const {
      const float place = SoftLanes::Dot(point - middle, toPlace);
      return constant + (linear + square * place) * place;
    }

    SoftLanes::Floats middle = {}, toPlace = {};  // -1 and 1 at the ends
    SoftLanes::Floats constant = {}, linear = {}, square = {};
  };
  // The lights that can change the picture on the way from one point to another: few of those of a spacious
  // building. What lies there mirrors them `gloss` times at most, and faces along `normal`, where that is
  // one. Where `even` is given, it takes up far lamps. They stay until the next call on the same thread.
  std::span<const Light* const> FindLights(SoftLanes::Floats first, SoftLanes::Floats last, float gloss,
                                           const SoftLanes::Floats* normal, EvenLight* even = nullptr) const;
  // Lights that stand somewhere, and light up what is near.
  bool HasLamps() const;
  // Whether a flat face of it has one colour.
  bool IsEvenOn(const SoftSurface& surface) const;
  // What a matt surface gets of the ambient light and of these others, by these factors.
  SoftLanes::Floats GetDiffuse(SoftLanes::Floats point, SoftLanes::Floats normal, float ambientFactor,
                               float factor, std::span<const Light* const> shining) const;
  // The colour of a legacy surface, whose own values hold no light, under these lights and what others give
  // it.
  uint32_t Shade(const SoftSurface& surface, SoftLanes::Floats point, SoftLanes::Floats normal,
                 SoftLanes::Floats toEye, std::span<const Light* const> shining,
                 SoftLanes::Floats others = SoftLanes::Floats()) const;

  SoftLanes::Floats ambient = {};
  SoftSkyLight sky;  // takes its place
  std::vector<Light> lights;
  bool hasHeadlight = true;  // as the only one
  bool isUnderSky = false;   // of an environment, where it comes along the sight
  SoftTone tone;
  bool isOn = true;  // else surfaces show their own colours
};

// How the eye sees the model that is being drawn.
struct SoftSight {
  SoftSight() = default;
  SoftSight(const SoftMatrix& modelToEye, bool hasPerspective)
      : toEye(modelToEye), hasPerspective(hasPerspective) {
    toEye.GetCofactors(normalToEye);
  }

  // Along the pixels from (x, y) to the right. The normals belong to the side that is seen, and have any
  // length.
  SoftTriangle::Run GetPoints(const SoftTriangle& triangle, int x, int y) const;
  SoftTriangle::Run GetNormals(const SoftTriangle& triangle, int x, int y) const;
  // One of these with length 1. Along an outline the mean of the corners may look away from the eye.
  static SoftLanes::Floats GetSeenNormal(SoftLanes::Floats mean, SoftLanes::Floats toEye) {
    const SoftLanes::Floats normal = SoftLanes::Normalize(mean);
    const float cosine = SoftLanes::Dot(normal, toEye);
    return cosine < 0 ? SoftLanes::Normalize(normal - toEye * cosine) : normal;
  }
  // Of length 1.
  SoftLanes::Floats GetNormal(const SoftTriangle::Corner& corner) const;
  SoftLanes::Floats GetWayToEye(SoftLanes::Floats point) const {
    return hasPerspective ? SoftLanes::Normalize(-point) : SoftLanes::Floats{0, 0, 1, 0};
  }

  SoftMatrix toEye;
  double normalToEye[3][3] = {};
  bool hasPerspective = false;
};
