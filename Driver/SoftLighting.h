#pragma once

#include <vector>

#include "SoftLanes.h"
#include "SoftMatrix.h"
#include "SoftShader.h"

// The light of a view, in linear units: 1 makes a white surface that faces it white. Directions are those of
// the eye, which looks along -z.
struct SoftLighting {
  struct Light {
    SoftLanes::Floats direction;  // towards it, of length 1
    SoftLanes::Floats color;
  };

  SoftLanes::Floats ambient = {};
  std::vector<Light> lights;
  bool isOn = true;  // else surfaces show their own colours
};

// How the eye sees the model that is being drawn.
struct SoftSight {
  SoftSight() = default;
  SoftSight(const SoftMatrix& modelToEye, bool hasPerspective)
      : toEye(modelToEye), hasPerspective(hasPerspective) {
    toEye.GetCofactors(normalToEye);
  }

  // Along the pixels from (x, y) to the right. The normals have any length.
  SoftTriangle::Run GetPoints(const SoftTriangle& triangle, int x, int y) const;
  SoftTriangle::Run GetNormals(const SoftTriangle& triangle, int x, int y) const;

  SoftMatrix toEye;
  double normalToEye[3][3] = {};
  bool hasPerspective = false;
};
