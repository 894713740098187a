#pragma once

#include "System/QORExport.h"

// The user's settings of the visualization. Colours have components from 0 to 255.

QOR_EXPORT void QORGetBackgroundRGB(unsigned* red, unsigned* green, unsigned* blue);
QOR_EXPORT void QORGetSelectedElementRGB(unsigned* red, unsigned* green, unsigned* blue);
QOR_EXPORT void QORGetSelectedEdgeRGB(unsigned* red, unsigned* green, unsigned* blue);
QOR_EXPORT void QORGetUnderIntensifiedRGB(unsigned* red, unsigned* green, unsigned* blue);
QOR_EXPORT void QORGetHandlesRGB(unsigned* red, unsigned* green, unsigned* blue);
QOR_EXPORT void QORGetUpdateNeededRGB(unsigned* red, unsigned* green, unsigned* blue);

// Keeping a view upright: 0 off, 2 on; about which axis: 1 x, 2 y, else z.
QOR_EXPORT int QORGetGravity();
QOR_EXPORT int QORGetGravityAxis();

QOR_EXPORT int QORGetNoZBufferSelectionMode();
QOR_EXPORT int QORGetBackFaceCullingMode();
QOR_EXPORT int QORGetHighlightActivation();
QOR_EXPORT int QORGetHiddenObjectsHighlightActivation();
QOR_EXPORT int QORGetHiddenObjectsPreHighlightActivation();

// Faces are painted opaque whatever their attributes say; lines are hidden by faces.
QOR_EXPORT int QORGetOpaqueFaces();
QOR_EXPORT int QORGetAllZBufferElementMode();
