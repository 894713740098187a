#pragma once

// The technique of shadow mapping; drivers tell which ones they know.
enum QORVisShadowVersion : int;
inline constexpr QORVisShadowVersion QORVisDefaultShadowVersion{3};
inline constexpr QORVisShadowVersion QORVisEnvironmentShadowVersion{5};

// Which axis of the model points upwards; environments follow it.
enum QORVisWorldOrientation : int { QORVisZUp = 0, QORVisYUp = 1 };

// What a driver may draw beside primitives. Without these, reps are recorded primitive by primitive.
enum QORDrawFeature : int {
  QORFindsInside = 0,    // finds out by itself what lies wholly in view, and isn't told by SetInside
  QORDrawsGroups = 110,  // the merged primitives of sets, for renders that have a storage manager
  QORDrawsRanges = 200   // ranges of vertex assemblies
};

// In 2D mode a 3D scene is seen through one plane. The mode tells what becomes of the reps off the plane.
enum QORVis2DModeType : int {
  QORVis2DModeOff = 0,
  QORVis2DModeHide = 1,
  QORVis2DModeLowlight = 2,
  QORVis2DModeNoPick = 3,
  QORVis2DModeLowlightNoPick = 4
};

// Bits of a support's view mode; functions in QORVizViewModes.h answer which go together.
enum QORViewModeBit : int {
  QORViewFaces = 0x1,
  QORViewEdges = 0x2,
  QORViewOutlines = 0x4,
  QORViewMaterials = 0x8,
  QORViewHiddenLines = 0x10,
  QORViewMonochromeFaces = 0x20,
  QORViewHiddenEdges = 0x40,
  QORViewPolygons = 0x80,
  QORViewNothing = 0x100,  // as the mode of a rep
  QORViewTransparent = 0x400,
  QORViewRepModes = 0x800,  // modes of reps that wait for it hold, and those of filters
  QORViewTransparentSmoothEdges = 0x1000,
  QORViewWithoutSmoothEdges = 0x2000,
  QORViewWithoutVertices = 0x8000,
  QORViewWithoutWires = 0x20000,
  QORViewWithoutAxes = 0x40000,
  QORViewWithoutPoints = 0x80000,
  QORViewRayTracing = 0x200000,
  QORViewAppearance = 0x40000000
};
// The bits that a rep's own mode replaces, unless the view has one of the fixed ones.
inline constexpr int QORViewRepBits = 0xFFFF;
inline constexpr int QORViewFixedBits =
    QORViewOutlines | QORViewHiddenLines | QORViewPolygons | QORViewNothing;
// Without any of these nothing is shown.
inline constexpr int QORViewAnyBits = 0xFFFFF;
