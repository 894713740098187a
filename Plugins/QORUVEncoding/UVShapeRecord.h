#pragma once

#include "System/QORHolder.h"
#include "surfacic/QORUVGeometry.h"

class QORStreamer;

// The exact shape of a primitive, which may be null.
void WriteShape(QORStreamer& streamer, QORUVGeometry* shape);
QORHolder<QORUVGeometry> ReadShape(QORStreamer& streamer);
