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

enum QORViewpointZoomType : int;
