// A weak stand-in for an operation whose source is on its way: the real one takes its place as soon as it is
// linked, and this file goes.

#include "drawing/QORGraphicsDriver.h"

[[gnu::weak]] unsigned short GetShadowMappingAbilityFlag(QORVisShadowVersion) {
  return 0;
}
