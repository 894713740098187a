#pragma once

#include <span>

#include "Math/QORMathPoint.h"
#include "System/QORHolder.h"
#include "filters/QORVisFiltersStack.h"
#include "filters/l_QORVisFilter.h"

class QOR3DBoundingBoxRender;
class QOR3DBoundingSphere;
class QOR4x4Matrix;

// Base of the letters that cut geometry themselves, for bounding-box renders and visitors. Their tests work
// in global coordinates: those of the box, or of the visitor's root. A copy that knows its place there stands
// for the letter on each stack.
class QOR_EXPORT l_QORVisCuttingFilter : public l_QORVisFilter {
 public:
  const l_QORVisFilter& GetLetter() const override { return _placedLetter ? *_placedLetter : *this; }
  using l_QORVisFilter::IsFiltered;
  // By their spheres.
  int IsFiltered(QORRep& rep, QORRender& render) override;
  HRESULT IsFiltered(IVisSGNode& node, VisSGVisitor& visitor, int& filtered) override;
  // Visitors get elements whole or not at all. E_FAIL unless the points are three floats or doubles.
  HRESULT IsSGPointFiltered(_VisDataType type, const void* point, VisSGVisitor& visitor,
                            int& filtered) override;
  HRESULT IsSGLineFiltered(_VisDataType type, const void* p1, const void* p2, VisSGVisitor& visitor,
                           int& filtered) override;
  HRESULT IsSGTriangleFiltered(_VisDataType type, const void* p1, const void* p2, const void* p3,
                               VisSGVisitor& visitor, int& filtered) override;

 protected:
  // Takes over the copy.
  template <class Letter>
  static Letter* PushPlaced(Letter* copy, const l_QORVisFilter& letter, QORVisFiltersStack& stack) {
    const QORHolder<Letter> held(copy);
    copy->_placedLetter = &letter;
    stack.PushFilter(copy);
    return copy;
  }

  virtual bool IsSphereFiltered(const QORMathPoint& center, double radius) const = 0;
  virtual bool IsElementFiltered(std::span<const QORMathPoint> corners) const = 0;

  // Null for other renders, and while its filters don't apply.
  static QOR3DBoundingBoxRender* AsMeasuring(QORRender& render);
  static QOR4x4Matrix GetCurrentMatrix(QORRender& render);
  static QOR4x4Matrix Inverse(const QOR4x4Matrix& matrix);
  // Hands segments or triangles, of so many corners each, to the caller of a test.
  static int HandOver(std::span<const QORMathPoint> points, int corners, const QOR4x4Matrix& toCaller,
                      QORMathPointf*& cutPoints, int& cutCount);

 private:
  const l_QORVisFilter* _placedLetter = nullptr;  // that this is a copy of

  bool IsWholeFiltered(const QOR3DBoundingSphere& bounds, const QOR4x4Matrix& matrix) const;
  HRESULT TestElement(_VisDataType type, std::initializer_list<const void*> points, VisSGVisitor& visitor,
                      int& filtered) const;
};
