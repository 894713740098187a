#pragma once

#include "SoftColor.h"
#include "SoftRaster.h"
#include "graph/QORGraphicAttributeSet.h"

class QORGraphicMaterial;
class VisMaterial;

// How the next elements look, once inheritance, highlight and view mode have had their say.
struct SoftLook {
  uint32_t GetColor() const { return SoftColor::FromRGBA(color); }

  float color[4] = {0, 0, 0, 1};
  QORGraphicAttributeSet attributes;  // of the element, before anybody imposes others
  bool isClear = false;               // by what shows of them, whatever the material says
  bool hasColorOfTable = true;        // and so no alpha of its own
  const QORGraphicMaterial* material = nullptr;
  const VisMaterial* visMaterial = nullptr;  // in its place
  bool isHighlighted = false;
  bool isOnPath = false;        // shows once more
  bool leavesRims = false;      // where it would only show sides of triangles, or nothing
  bool rimsFollowView = false;  // where it reaches beyond that
  bool showsMaterials = false;  // and decals and light maps; else the material only tells how clear it is
  bool showsOwnColors = false;  // that vertices, instances and effects bring along
  float alphaFactor = 1;        // for the material; the colour has it already

  bool isLit = true;
  float ambientLight[3] = {};
  float ambient = 1, diffuse = 1;  // coefficients of faces without a material
  bool hidesBackFaces = false;     // of solids
  bool leavesMarks = false;        // of SoftLineDrawing, in place of the colours of faces

  SoftRaster::LineStyle lineStyle;
  bool hasOpaqueLines = false;  // in space
};
