#pragma once

#include "System/QORSysTypes.h"

class QORRep;

// Tidies what lies below a bag. Empty bags go, but not those that load their content on demand. Each surfacic
// rep becomes one with new levels of detail and a single face, of triangles only, for all faces that looked
// alike; it has no edges on its faces any more.
QOR_EXPORT void OptimizeSceneGraph(QORRep* root);

// Brings all surfacic reps in the scene into edit mode, or out of it.
QOR_EXPORT void RecursiveSetEditMode(QORRep* root, int on);
