/*
 * Gives the look interfaces their identity and their default answers. The macros chain each class
 * to its base, so a curve's look also answers the interface of the general look, while the getters
 * refuse until a derived class overrides them.
 */
#include "iterators/QORVizGraphicPropertiesIterator.h"

#include "base/QORVizMetaClass.h"

QORVizImplementIterator(QORVizGraphicPropertiesIterator, QORVizIterator, QORVizMetaIteratorGraphicProperties);
QORVizImplementIterator(QORVizSurfaceGraphicPropertiesIterator, QORVizGraphicPropertiesIterator,
                        QORVizMetaIteratorSurfaceGraphicProperties);
QORVizImplementIterator(QORVizCurveGraphicPropertiesIterator, QORVizGraphicPropertiesIterator,
                        QORVizMetaIteratorCurveGraphicProperties);
QORVizImplementIterator(QORVizPointGraphicPropertiesIterator, QORVizGraphicPropertiesIterator,
                        QORVizMetaIteratorPointGraphicProperties);

// Leaves the four channels untouched, whereas the getters below clear their output before they
// refuse, so test the result before reading a colour.
HRESULT QORVizGraphicPropertiesIterator::GetColor(unsigned char&, unsigned char&, unsigned char&,
                                                  unsigned char&) {
  return E_NOTIMPL;
}

HRESULT QORVizCurveGraphicPropertiesIterator::GetThickness(unsigned& thickness) {
  thickness = 0;
  return E_NOTIMPL;
}

HRESULT QORVizCurveGraphicPropertiesIterator::GetLineType(QORVizLineType& type) {
  type = {};
  return E_NOTIMPL;
}

HRESULT QORVizPointGraphicPropertiesIterator::GetPointType(QORVizPointType& type) {
  type = {};
  return E_NOTIMPL;
}
