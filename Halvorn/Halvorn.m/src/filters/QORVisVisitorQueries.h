#pragma once

#include "Engine/IVisSG.h"

class QOR4x4Matrix;
class QORRep;

// What letters ask of a visitor and of the nodes that it brings.

inline QORRep* QORVisRepOfNode(IVisSGNode& node) {
  return static_cast<QORRep*>(node.GetObject());
}

// From the frame of what the visitor meets next to that of its root.
QOR4x4Matrix QORVisLocalToGlobal(VisSGVisitor& visitor);
// Whether it leaves out what can't be picked.
bool QORVisVisitorPicks(const VisSGVisitor& visitor);
