#pragma once

#include <span>

class QOR3DPlanarFaceGP;

// The face within a ring of three points or more, whose vertices are these points in their order. Texture
// coordinates, two a point, are taken when there are enough of them; else the face has zeros, or none.
QOR3DPlanarFaceGP* CityGMLBuildPlanarFace(std::span<const float> points,
                                          std::span<const float> textureCoordinates, bool needsTexture);
