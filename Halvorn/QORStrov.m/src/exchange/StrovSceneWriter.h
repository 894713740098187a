#pragma once

#include "exchange/SerializerCtx.h"

// Writes the nodes, geometries, materials and lights below a rep and, with a support, its camera and its
// ambiance. A rep with several parents becomes one node for each look that it inherits; its vertices are
// written once.
QOR_EXPORT void ExportStrovScene(QORRep* root, QORSupport* support, SerializerCtx& context);
