#pragma once

// The lists of a display list, each drawn with states of its own. A 3D display list uses those up to
// QORVizFurtiveElements, a 2D one those from there on.
enum QORVizElementType : int {
  QORVizVolumeOutlines = 0,  // these two serve the computation of outlines and are not drawn
  QORVizSkinOutlines = 1,
  QORVizLightSources = 2,
  QORVizVolumes = 3,
  QORVizSkins = 4,
  QORVizAlphaTestedElements = 5,
  QORVizTransparentElements = 6,
  QORVizOutlines = 7,
  QORVizSparseElements = 8,  // with sparse textures
  QORVizEdges = 9,           // and whatever else is to be hidden by faces
  QORVizHiddenEdges = 10,
  QORVizSmoothEdges = 11,
  // Painted over the faces, by rising priority.
  QORViz2DModeElements = 12,
  QORVizFirstPriority = 13,
  QORVizDefaultElements = 30,
  QORVizLastPriority = 45,
  QORVizHighlightedEdges = 46,
  QORVizHighlightedElements = 47,
  QORVizFurtiveEdges = 48,
  QORVizFurtiveElements = 49,
  QORViz2DElements = 50,
  QORVizFirstTransparent2D = 51,  // to the last one, by rising priority
  QORVizLastElements = 66,
  QORVizGPGPUElements = 67,  // computations, which no drawing pass replays
  QORVizElementTypeCount = 68
};
