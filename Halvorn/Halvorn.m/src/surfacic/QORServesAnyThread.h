#pragma once

#include "System/QORExport.h"

class QORGraphicPrimitive;
class QORRep;

// Whether several threads may draw and read something at once. That is certain only of classes of the
// library: hosts may derive others, which expect one thread.
QOR_EXPORT bool QORServesAnyThread(const QORGraphicPrimitive* gp);  // also null
// A custom or surfacic rep, with all its primitives.
QOR_EXPORT bool QORServesAnyThread(const QORRep& rep);
