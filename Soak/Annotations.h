#pragma once

#include "filters/QORVisAnnotation.h"

class QOR3DFilterBagRep;
class QORRep;

// Of a part below the bag, by the first of its places, wherever that is at a frame. Coloured, or without any
// look of its own.
void AnnotatePart(QOR3DFilterBagRep& bag, QORRep& part, QORVisAnnotation::fAnnotationMode mode,
                  bool isColored);
