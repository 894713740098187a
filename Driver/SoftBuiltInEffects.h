#pragma once

#include <string>
#include <string_view>

// The effects that place and colour what the driver draws many times: the points of clouds, and the instances
// of a primitive.
enum class SoftBuiltIn {
  None,
  // Points whose vertices bring a colour along, and a value as the third texture coordinates.
  PointCloud,
  // Boxes around points. A record has the point as three floats and then, as far as the technique asks for
  // them, a value as a float and a colour of four bytes.
  BlockCloud,
  // A record is a point, which "orientation" maps to where the instance stands.
  Lattice,
  // The buffer has a bit for each box that is shown, the texture its lowest corner and its highest.
  BoxImpostor
};

// The kind of the effect of this name, with its declaration as SoftEffect reads it from files.
SoftBuiltIn SoftFindBuiltInEffect(std::string_view name, std::string& declaration);
