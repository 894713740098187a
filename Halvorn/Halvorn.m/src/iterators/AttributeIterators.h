#pragma once

#include "iterators/QORVizGraphicPropertiesIterator.h"

class QORGraphicAttributeSet;

// Graphic properties from an attribute set: of no kind, of a surface, of a curve, of points.
QORVizGraphicPropertiesIterator* CreatePlainProperties(const QORGraphicAttributeSet& attributes);
QORVizGraphicPropertiesIterator* CreateSurfaceProperties(const QORGraphicAttributeSet& attributes);
QORVizGraphicPropertiesIterator* CreateCurveProperties(const QORGraphicAttributeSet& attributes);
QORVizGraphicPropertiesIterator* CreatePointProperties(const QORGraphicAttributeSet& attributes, int symbol);
