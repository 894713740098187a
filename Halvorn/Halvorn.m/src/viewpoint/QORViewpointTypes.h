#pragma once

// The layer of a viewpoint that a rep is added to. Values can be combined where an operation says so.
enum QORVisRepresentationRole : int {
  QORVisRoleMain = 1,
  QORVisRoleFurtive = 2,
  QORVisRoleHighlight = 4,
  QORVisRoleMultiColorHighlight = 8,
  QORVisRolePrehighlight = 16,
  QORVisRoleAll = 31
};

enum QORProjectionType : int { QORProjectionParallel = 0, QORProjectionPerspective = 1 };

// How a 3D viewpoint keeps its vertical upright: not at all, at once, or in steps.
enum QORViewpointGravityMode : int { QORGravityOff = 0, QORGravityImmediate = 1, QORGravityStepwise = 2 };

// Viewpoints are drawn by rising priority, the later over the earlier.
enum QORViewpointPriority : int;

enum QORVisAAMode : int;

// What a zoom of 1 shows in 2D: a unit of the model as a millimetre, or half the height of the drawing as
// one. With the last type the width has a scale of its own.
enum QORViewpointZoomType : int { QORZoomAbsolute = 0, QORZoomRelative = 1, QORZoomStretched = 2 };
