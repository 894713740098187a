#pragma once

#include "primitives/QORGPTypes.h"
#include "twod/QOR2DRep.h"

class IVisSG2DPrimitiveIterator;
class QORUnicodeString;

// Base of the 2D reps that hold one primitive of their kind; it has no meta-class.
class QOR_EXPORT QOR2DLeafRep : public QOR2DRep {
 public:
  // The rep for this kind of primitive, whose reference it takes over; null when there is none.
  static QOR2DLeafRep* CreateRep(QORGraphicPrimitive* gp);
  QOR2DLeafRep(const QOR2DLeafRep&) = delete;
  QOR2DLeafRep& operator=(const QOR2DLeafRep&) = delete;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR2DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG2DPrimitiveIterator* GetIVisSG2DPrimitiveIterator() const;
  // The primitive is element 0.
  QORGraphicPrimitive* GetGeomElement(int index) override;
  int GetGeomIndex(const QORGraphicPrimitive* gp) override;
  void DrawShading(QORRender& render, int inside) override;

 protected:
  // Takes over the reference.
  QOR2DLeafRep(QORGraphicPrimitive* gp, const QOR2DBoundingBox& box);
  ~QOR2DLeafRep() override;

 private:
  QORGraphicPrimitive* _gp;
};

// Each is created with the arguments of its primitive. That of an endless line has infinite bounds.

class QOR_EXPORT QOR2DLineRep : public QOR2DLeafRep {
  QORDeclareClass;
  friend class QOR2DLeafRep;
  static QOR2DLineRep* CreateRep(const float* points, int count, int copy, int lineType);

 protected:
  using QOR2DLeafRep::QOR2DLeafRep;
};

class QOR_EXPORT QOR2DPointRep : public QOR2DLeafRep {
  QORDeclareClass;
  friend class QOR2DLeafRep;
  static QOR2DPointRep* CreateRep(const float* points, int count, QORSymbolType symbol, int copy);

 protected:
  using QOR2DLeafRep::QOR2DLeafRep;
};

class QOR_EXPORT QOR2DArcEllipseRep : public QOR2DLeafRep {
  QORDeclareClass;
  friend class QOR2DLeafRep;
  static QOR2DArcEllipseRep* CreateRep(double centerX, double centerY, double a, double b, double startAngle,
                                       double endAngle, double rotation, int fill);

 protected:
  using QOR2DLeafRep::QOR2DLeafRep;
};

class QOR_EXPORT QOR2DArcCircleRep : public QOR2DLeafRep {
  QORDeclareClass;
  friend class QOR2DLeafRep;
  static QOR2DArcCircleRep* CreateRep(double centerX, double centerY, double radius, double startAngle,
                                      double endAngle, int fill);

 protected:
  using QOR2DLeafRep::QOR2DLeafRep;
};

class QOR_EXPORT QOR2DPolygonRep : public QOR2DLeafRep {
  QORDeclareClass;
  friend class QOR2DLeafRep;
  static QOR2DPolygonRep* CreateRep(const float* points, int count, int fill, int primitiveCount,
                                    const int* kinds, const int* lengths, const int* indices);

 protected:
  using QOR2DLeafRep::QOR2DLeafRep;
};

class QOR_EXPORT QOR2DAnnotationTextRep : public QOR2DLeafRep {
  QORDeclareClass;
  static QOR2DAnnotationTextRep* CreateRep(const QORMathPoint2Df& position, const QORUnicodeString& text,
                                           QORAnchorPoint anchor, float height, int option);

 protected:
  using QOR2DLeafRep::QOR2DLeafRep;
};
