/*
 * Implements the animation interface under its identifier; it holds no behaviour.
 */
#include "clouds/QORIOOCAnimation.h"

QORImplementInterface(QORIOOCAnimation, "{9C7A14E2-3D58-4F06-B1C9-5E20A7D483F6}");
