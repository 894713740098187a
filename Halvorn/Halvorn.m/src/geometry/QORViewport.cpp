/*
 * Gives the base answer, not 3D, which a derived class may override.
 */
#include "geometry/QORViewport.h"

QORImplementClass(QORViewport, QORBaseUnknown);

int QORViewport::Is3D() const {
  return 0;
}
