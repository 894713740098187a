#pragma once

#include "System/QORSysTypes.h"

class QORSceneGraphImpl;
class QORUnicodeString;

// Replaces the content of a scene graph by that of a CityGML 2.0 file; E_FAIL, and no change, for a damaged
// one, and for one whose surfaces are all of kinds that aren't read. A report counts those that are left out.
// Where memory runs out while reps are made, the scene graph is empty afterwards.
//
// The root holds one bag for the model, whose matrix leads to its first point. Every element of the namespace
// of buildings is a bag, with its name as the metadata "CityGmlTag" and its identifier in the index. So is
// each place of a shape that a file has only once, such as a tree ("ImplicitGeometry"), with the identifier
// of what stands there. The polygons directly in an element are the faces of one custom rep, indexed like the
// last of them.
QOR_EXPORT HRESULT CityGMLImport(const QORUnicodeString& path, QORSceneGraphImpl* sceneGraph);
