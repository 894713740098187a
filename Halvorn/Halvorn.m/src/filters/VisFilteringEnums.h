#pragma once

// What annotations say of a rep, and of a change to their paths.
enum VisFilteringEnums : int {
  VisFiltering_None = 0,

  // Where a rep stands among the annotated paths.
  VisFiltering_Invisible = 9,
  VisFiltering_OnPath = 10,  // above an annotated rep
  VisFiltering_Annotated = 11,
  VisFiltering_BelowPaths = 12,
  VisFiltering_Root = 13,
  VisFiltering_BesidePaths = 14,
  // The same by an annotation that shows hidden reps. Only these reach the render, where "annotated"
  // prevails, and then "on path".
  VisFiltering_FirstForRenders = 16,
  VisFiltering_ForceShowInvisible = 24,
  VisFiltering_ForceShowOnPath = 25,
  VisFiltering_ForceShowAnnotated = 26,
  VisFiltering_ForceShowBelowPaths = 27,
  VisFiltering_ForceShowRoot = 28,
  VisFiltering_ForceShowBesidePaths = 29,
  VisFiltering_LastForRenders = 29,

  // What became of a path.
  VisFiltering_NoChange = 31,
  VisFiltering_PathAdded = 32,
  VisFiltering_PathRemoved = 33,
  VisFiltering_PathModified = 34,
  VisFiltering_Processed = 37,
  VisFiltering_BadArgument = 38,
  VisFiltering_NotFound = 39,
  VisFiltering_Unchanged = 40,
  VisFiltering_Changed = 41,
  VisFiltering_LastPathRemoved = 42
};
