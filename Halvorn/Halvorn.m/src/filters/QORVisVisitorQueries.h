#pragma once

#include "Engine/IVisSG.h"

class QORRep;

// What letters ask of a visitor and of the nodes that it brings.

inline QORRep* QORVisRepOfNode(IVisSGNode& node) {
  return static_cast<QORRep*>(node.GetObject());
}
