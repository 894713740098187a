#pragma once

#include "render/QORRender.h"

class vDrawInformation;

// What the reps of shapes share in their dealings with renders and observers.
namespace QORShapeDrawing {

// False when QORDevForOVL is 1: cylinders and pipes then have neither draw information nor observers.
bool UsesRenderEngine();

// The draw information, if the render culls for an engine that keeps it on the GPU.
const vDrawInformation* FindDrawLists(QORRender& render, QORRep& rep);

// Reps of shapes are solids from the start.
void SetType(QORRep& rep, QORAttributeType type);

}  // namespace QORShapeDrawing
