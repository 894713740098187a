#pragma once

#include "iterators/QORVizIterator.h"

// The number of a line type of the display context.
enum QORVizLineType : int {};
// A QORSymbolType.
enum QORVizPointType : int {};

// The look that a rep gives to one of its primitives, before any inheritance.
class QOR_EXPORT QORVizGraphicPropertiesIterator : public QORVizIterator {
  QORVizDeclareIterator(QORVizGraphicPropertiesIterator, "{BBFD00EB-9751-4586-8A28-3B2ACD779B0C}");

  virtual HRESULT GetColor(unsigned char& red, unsigned char& green, unsigned char& blue,
                           unsigned char& alpha);
};

class QOR_EXPORT QORVizSurfaceGraphicPropertiesIterator : public QORVizGraphicPropertiesIterator {
  QORVizDeclareIterator(QORVizSurfaceGraphicPropertiesIterator, "{CBE41518-3F04-4E4E-A276-444D6C85FD73}");
};

class QOR_EXPORT QORVizCurveGraphicPropertiesIterator : public QORVizGraphicPropertiesIterator {
  QORVizDeclareIterator(QORVizCurveGraphicPropertiesIterator, "{7266286C-0EF0-42BB-A135-0E80D265D4E1}");

  virtual HRESULT GetThickness(unsigned& thickness);
  virtual HRESULT GetLineType(QORVizLineType& type);
};

class QOR_EXPORT QORVizPointGraphicPropertiesIterator : public QORVizGraphicPropertiesIterator {
  QORVizDeclareIterator(QORVizPointGraphicPropertiesIterator, "{F90AC25D-4653-48B8-9155-7CFD3F95224A}");

  virtual HRESULT GetPointType(QORVizPointType& type);
};
