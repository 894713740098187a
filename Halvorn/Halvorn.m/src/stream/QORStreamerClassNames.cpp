#include "stream/QORStreamerClassNames.h"

#include <string_view>

namespace {

constexpr int UndefinedIndex = 39;
constexpr unsigned char FirstCode = 97;

constexpr const char* Names[QORStreamerClassNames::Count] = {
    "QOR3DAxisRep",
    "QOR3DBagRep",
    "QOR3DCurvedPipeRep",
    "QOR3DCustomRep",
    "QOR3DCylinderRep",
    "QOR3DLodRep",
    "QORSurfacicRep",
    "QOR3DLineRep",
    "QOR2DCustomRep",
    "QOR2DBagRep",
    "QOR3DCurveRep",
    "QOR3DPointRep",
    "QOR3DPlanRep",
    "QORMonoWireRep",
    "QOR2DTo3DRep",
    "QORQMVRep",
    "QORVizVoxelRep",
    "QOR3DSemanticBagRep",
    "QORVizVertexBufferRep",
    "QORVizSurfacicRepProxy",
    "QORSmartQMVRep",
    "QOR2DScissorBagRep",
    "QOR2DPointRep",
    "QOR3DFilterBagRep",
    "QOR3DArcEllipseRep",
    "QOR3DArcCircleRep",
    "QOR3DAxisSystemRep",
    "QOR3DBagRepWithToleranceScale",
    "QOR2DLineRep",
    "QOR2DArcCircleRep",
    "QOR2DArcEllipseRep",
    "QOR2DArrowSymbolRep",
    "QOR2DPolygonRep",
    "QOR2DImagePixelRep",
    "QOR2DPerforatedPolygonRep",
    "QOR3DFilterBagRepWithToleranceScale",
    "QORVizUVRRep",
    "VisPrimitiveGroupRep",
    "Vis3DNodeGroupRep",
    "Undefined",
    "Vis3DBillboardRep",
    "Vis3DFixedSizeNodeGroupRep",
    "QOR3DLodBagRep",
    "QOR3DPointCloudRep",
    "QOR3DUniformLatticeRep",
    "QOR3DReferencePlaneRep",
    "QOR3DCanonicalConeRep",
    "QOR3DCanonicalCuboidRep",
    "QOR3DCanonicalCurvedPipeRep",
    "QOR3DCanonicalCylinderRep",
    "QOR3DCanonicalPartialSphereRep",
    "QOR3DCanonicalPartialTorusRep",
    "QOR3DCanonicalSphereRep",
    "QOR3DCanonicalTorusRep",
    "QOR3DVoxelVolumeRep",
};

// In the order of the names. The gaps are codes of primitives.
constexpr unsigned char Codes[QORStreamerClassNames::Count] = {
    97,  98,  99,  100, 101, 102, 103, 104, 105, 106, 107, 108, 109, 110, 111, 112, 146, 113, 114,
    115, 116, 117, 118, 120, 121, 122, 123, 124, 125, 126, 127, 128, 129, 130, 131, 132, 133, 135,
    136, 255, 137, 138, 139, 140, 141, 142, 143, 145, 147, 148, 149, 150, 151, 152, 153};

// Classes outside the table, with codes that it leaves free.
struct Further {
  const char* name;
  unsigned char code;
};
constexpr Further FurtherClasses[] = {{"QOR3DLightSourceRep", 189},   {"QORGroundRep", 210},
                                      {"QOR3DMirrorRep", 211},        {"QOR3DScalePlaneRep", 212},
                                      {"QOR3DProjectionBagRep", 213}, {"QOR3DCloudOfPointsRep", 214},
                                      {"QORVizUV3DRep", 198},         {"QORVizMonoWireRep", 199},
                                      {"QORISO3DBagRep", 215},        {"QOR3DPLMBagRep", 216}};

}  // namespace

const char* QORStreamerClassNames::operator[](int index) const {
  return index >= 0 && index < Count ? Names[index] : nullptr;
}

unsigned char QORStreamerClassNames::GetCode(const char* className) {
  const std::string_view wanted = className ? className : "";
  for (int i = 0; i < Count; ++i) {
    if (wanted == Names[i]) return Codes[i];
  }
  for (const Further& further : FurtherClasses) {
    if (wanted == further.name) return further.code;
  }
  return Undefined;
}

const char* QORStreamerClassNames::GetClassName(unsigned char code) {
  if (code < FirstCode) return nullptr;
  for (int i = 0; i < Count; ++i) {
    if (Codes[i] == code) return Names[i];
  }
  for (const Further& further : FurtherClasses) {
    if (further.code == code) return further.name;
  }
  return Names[UndefinedIndex];
}
