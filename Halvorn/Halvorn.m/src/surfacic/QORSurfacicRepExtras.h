#pragma once

#include <map>

#include "materials/QORGroupOfFacesWithMaterials.h"
#include "materials/QORVisAppliedMaterial.h"
#include "primitives/QOR3DFaceGP.h"
#include "surfacic/QORSurfacicRep.h"

// What most bodies don't have. Only the sources of the rep and of its record include this.
struct QORSurfacicRep::Extras {
  struct Iso {
    std::unique_ptr<QORGeomGPSet> set;
    std::vector<QOR3DLineGP*> lines;  // the same, as GeomIso shows them
  };
  struct MergedFace {
    QORHolder<QOR3DFaceGP> face;
    QORGraphicAttributeSet attributes;
  };

  std::vector<Iso> isos;
  std::unique_ptr<QORGeomGPSet> levels;
  std::vector<float> sags;                                        // of the levels
  std::vector<std::unique_ptr<QORVisAppliedMaterial>> materials;  // by face, up to the last that has any
  QORGroupsOfFaces groups;
  std::vector<MergedFace> mergedFaces;
  std::map<const QORGeomGPSet*, QORHolder<QORGraphicPrimitive>> mergedLines;
  std::unique_ptr<QOROutlineBuilder> outlineBuilder;
};
