/*
 * Translates between class names, their one-byte codes and their positions in a fixed table. Both
 * searches, by name and by code, go through Find, which looks at two constant tables in turn,
 * while the index operator reaches only the first. Nothing changes at run time, so calls need no
 * order and share no mutable state. The codes are checked for duplicates when this is compiled.
 */
#include "stream/QORStreamerClassNames.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

namespace {

// Position of the "Undefined" entry in Classes, counted from 0. An entry inserted before it shifts
// it, and GetClassName would then answer a real class for unknown codes.
constexpr int UndefinedIndex = 39;
constexpr unsigned char FirstCode = 97;

// The names are string literals: pointers to them stay valid for the whole run and must not be
// freed.
struct Class {
  const char* name;
  unsigned char code;
};
// The gaps are codes of primitives.
constexpr Class Classes[QORStreamerClassNames::Count] = {
    {"QOR3DAxisRep", 97},
    {"QOR3DBagRep", 98},
    {"QOR3DCurvedPipeRep", 99},
    {"QOR3DCustomRep", 100},
    {"QOR3DCylinderRep", 101},
    {"QOR3DLodRep", 102},
    {"QORSurfacicRep", 103},
    {"QOR3DLineRep", 104},
    {"QOR2DCustomRep", 105},
    {"QOR2DBagRep", 106},
    {"QOR3DCurveRep", 107},
    {"QOR3DPointRep", 108},
    {"QOR3DPlanRep", 109},
    {"QORMonoWireRep", 110},
    {"QOR2DTo3DRep", 111},
    {"QORQMVRep", 112},
    {"QORVizVoxelRep", 146},
    {"QOR3DSemanticBagRep", 113},
    {"QORVizVertexBufferRep", 114},
    {"QORVizSurfacicRepProxy", 115},
    {"QORSmartQMVRep", 116},
    {"QOR2DScissorBagRep", 117},
    {"QOR2DPointRep", 118},
    {"QOR3DFilterBagRep", 120},
    {"QOR3DArcEllipseRep", 121},
    {"QOR3DArcCircleRep", 122},
    {"QOR3DAxisSystemRep", 123},
    {"QOR3DBagRepWithToleranceScale", 124},
    {"QOR2DLineRep", 125},
    {"QOR2DArcCircleRep", 126},
    {"QOR2DArcEllipseRep", 127},
    {"QOR2DArrowSymbolRep", 128},
    {"QOR2DPolygonRep", 129},
    {"QOR2DImagePixelRep", 130},
    {"QOR2DPerforatedPolygonRep", 131},
    {"QOR3DFilterBagRepWithToleranceScale", 132},
    {"QORVizUVRRep", 133},
    {"VisPrimitiveGroupRep", 135},
    {"Vis3DNodeGroupRep", 136},
    {"Undefined", 255},
    {"Vis3DBillboardRep", 137},
    {"Vis3DFixedSizeNodeGroupRep", 138},
    {"QOR3DLodBagRep", 139},
    {"QOR3DPointCloudRep", 140},
    {"QOR3DUniformLatticeRep", 141},
    {"QOR3DReferencePlaneRep", 142},
    {"QOR3DCanonicalConeRep", 143},
    {"QOR3DCanonicalCuboidRep", 145},
    {"QOR3DCanonicalCurvedPipeRep", 147},
    {"QOR3DCanonicalCylinderRep", 148},
    {"QOR3DCanonicalPartialSphereRep", 149},
    {"QOR3DCanonicalPartialTorusRep", 150},
    {"QOR3DCanonicalSphereRep", 151},
    {"QOR3DCanonicalTorusRep", 152},
    {"QOR3DVoxelVolumeRep", 153},
};

// These have no index.
constexpr Class FurtherClasses[] = {{"QOR3DLightSourceRep", 189},   {"QORGroundRep", 210},
                                    {"QOR3DMirrorRep", 211},        {"QOR3DScalePlaneRep", 212},
                                    {"QOR3DProjectionBagRep", 213}, {"QOR3DCloudOfPointsRep", 214},
                                    {"QORVizUV3DRep", 198},         {"QORVizMonoWireRep", 199},
                                    {"QORISO3DBagRep", 215},        {"QOR3DPLMBagRep", 216}};

// Two classes with one code would read each other's files as damaged.
constexpr bool HasOwnCodes() {
  // One flag for each value of an unsigned char, shared by both tables, so a code used once in
  // each is also found.
  bool taken[256] = {};
  // exchange answers the old flag: false at the first use of a code, which passes, and true at the
  // second, which ends the check.
  const auto take = [&](const Class& each) { return !std::exchange(taken[each.code], true); };
  return std::ranges::all_of(Classes, take) && std::ranges::all_of(FurtherClasses, take);
}
static_assert(HasOwnCodes());

const Class* Find(auto isWanted) {
  const Class* const known = std::ranges::find_if(Classes, isWanted);
  // The end pointer is no entry, so it must be compared before anything is returned.
  if (known != std::end(Classes)) return known;
  const Class* const further = std::ranges::find_if(FurtherClasses, isWanted);
  return further != std::end(FurtherClasses) ? further : nullptr;
}

}  // namespace

const char* QORStreamerClassNames::operator[](int index) const {
  return index >= 0 && index < Count ? Classes[index].name : nullptr;
}

unsigned char QORStreamerClassNames::GetCode(const char* className) {
  // Null becomes an empty text, which matches no entry. The view compares characters, not
  // pointers.
  const std::string_view wanted = className ? className : "";
  const Class* const found = Find([&](const Class& each) { return wanted == each.name; });
  return found ? found->code : Undefined;
}

const char* QORStreamerClassNames::GetClassName(unsigned char code) {
  // Lower codes give null, while a gap such as 119 gives "Undefined". Code 146 gives
  // "QORVizVoxelRep", though its index is 16: codes don't follow the order of the table.
  if (code < FirstCode) return nullptr;
  const Class* const found = Find([&](const Class& each) { return each.code == code; });
  return found ? found->name : Classes[UndefinedIndex].name;
}
