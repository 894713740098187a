#pragma once

#include "System/QORSysTypes.h"

class QORSceneGraphImpl;
class QORUnicodeString;

// Replaces the content of a scene graph by that of a CityGML 2.0 file; E_FAIL, and no change, for a damaged
// one. Where memory runs out while reps are made, the scene graph is empty afterwards.
//
// The root holds one bag for the model, which carries the offset of a model in world coordinates. Every
// element of the namespace of buildings is a bag, with its name as the metadata "CityGmlTag" and its
// identifier in the index. The polygons directly in an element are the faces of one custom rep, indexed like
// the last of them.
QOR_EXPORT HRESULT CityGMLImport(const QORUnicodeString& path, QORSceneGraphImpl* sceneGraph);
