#pragma once

// The technique of shadow mapping; drivers tell which ones they know.
enum QORVisShadowVersion : int;
inline constexpr QORVisShadowVersion QORVisDefaultShadowVersion{3};
inline constexpr QORVisShadowVersion QORVisEnvironmentShadowVersion{5};

// Which axis of the model points upwards; environments follow it.
enum QORVisWorldOrientation : int { QORVisZUp = 0, QORVisYUp = 1 };

// In 2D mode a 3D scene is seen through one plane. The mode tells what becomes of the reps off the plane.
enum QORVis2DModeType : int {
  QORVis2DModeOff = 0,
  QORVis2DModeHide = 1,
  QORVis2DModeLowlight = 2,
  QORVis2DModeNoPick = 3,
  QORVis2DModeLowlightNoPick = 4
};

// Bits of a support's view mode; QORVizViewModes.h tells which go together.
enum QORViewModeBit : int {
  QORViewFaces = 0x1,
  QORViewEdges = 0x2,
  QORViewMaterials = 0x8,
  QORViewHiddenLines = 0x10,
  QORViewPolygons = 0x80,
  QORViewWithoutWires = 0x20000,
  QORViewWithoutAxes = 0x40000,
  QORViewWithoutPoints = 0x80000,
  QORViewRayTracing = 0x200000,
  QORViewAppearance = 0x40000000
};
