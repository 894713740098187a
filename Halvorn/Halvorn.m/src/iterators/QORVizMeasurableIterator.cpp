/*
 * Tells which exact shape a primitive has and gives its parameters, from one of two sources:
 * QORVisMeasurableGP for a graphic primitive, QORUVGeometry for a QORVizPrimitive. An adapter for
 * each source puts it behind the same interface. The create functions pass the adapter through
 * KeepIfKnown, so a caller gets null rather than an iterator of unknown type. A line that lacks
 * distinct end points is first replaced, where possible, by a chord read from the points of the
 * curve.
 */
#include "iterators/QORVizMeasurableIterator.h"

#include "Math/QORMathPlane.h"
#include "System/QORHolder.h"
#include "base/QORVizMetaClass.h"
#include "iterators/PrimitiveIterators.h"
#include "mesh/QORVizPrimitive.h"
#include "primitives/QORGraphicPrimitive.h"
#include "sections/QORVisMeasurableGP.h"
#include "surfacic/QORUVGeometry.h"

QORVizImplementIterator(QORVizMeasurableIterator, QORVizIterator, QORVizMetaIteratorMeasurable);

namespace {

class QORVizGPMeasurableIterator final : public QORVizMeasurableIterator {
 public:
  // Reads the identifier here once, so `gp` must not be null.
  explicit QORVizGPMeasurableIterator(QORGraphicPrimitive* gp) : _shape(gp), _id(gp->GetZRWId()) {}

  unsigned GetID() override { return _id; }
  HRESULT GetType(QORVizMeasurableType& type) override {
    QORVisMeasurableType found;
    const HRESULT result = _shape.GetType(found);
    // Converts by number, so the two enumerations must keep the same values. On failure `type`
    // stays as it was, because `found` may not have been set.
    if (SUCCEEDED(result)) type = static_cast<QORVizMeasurableType>(found);
    return result;
  }
  HRESULT GetPlane(QORMathPlane& plane) override { return _shape.GetPlane(plane); }
  HRESULT GetCylinder(QORMathPoint& point, QORMathVector& axis, double& radius) override {
    return _shape.GetCylinder(point, axis, radius);
  }
  HRESULT GetCone(QORMathPoint& apex, QORMathVector& axis, double& angle) override {
    return _shape.GetCone(apex, axis, angle);
  }
  HRESULT GetSphere(QORMathPoint& center, double& radius) override {
    return _shape.GetSphere(center, radius);
  }
  HRESULT GetLine(QORMathPoint& first, QORMathPoint& second) override {
    return _shape.GetLine(first, second);
  }
  HRESULT GetCircle(QORMathPoint& center, QORMathVector& normal, double& radius) override {
    return _shape.GetCircle(center, normal, radius);
  }
  HRESULT GetTore(QORMathPoint& center, QORMathVector& axis, double& majorRadius,
                  double& minorRadius) override {
    return _shape.GetTorus(center, axis, majorRadius, minorRadius);
  }

 private:
  const QORVisMeasurableGP _shape;
  const unsigned _id;
};

// Keeps the geometry alive through the holder moved into it, which must not be empty, since the
// getters use `_shape` without a test. The shapes that the geometry hands out are references to be
// given back before each answer returns.
class QORVizUVMeasurableIterator final : public QORVizMeasurableIterator {
 public:
  QORVizUVMeasurableIterator(QORHolder<QORUVGeometry> shape, unsigned id)
      : _shape(std::move(shape)), _id(id) {}

  unsigned GetID() override { return _id; }

  HRESULT GetType(QORVizMeasurableType& type) override {
    // Sets the type if there is a shape, then lets a temporary holder release that shape at once.
    // The pointer is used for nothing but the test.
    const auto is = [&](QORUVGeometry* shape, QORVizMeasurableType itsType) {
      if (shape) type = itsType;
      return QORHolder<QORUVGeometry>(shape) != nullptr;
    };
    // The order decides when a geometry answers for several shapes, as || stops at the first one
    // found. If both GetCircle and GetPlane gave a shape, the type would be
    // QORVizMeasurableCircle, 6, and GetPlane would not be asked.
    const bool known =
        is(_shape->GetCircle(), QORVizMeasurableCircle) || is(_shape->GetLine(), QORVizMeasurableLine) ||
        is(_shape->GetPlane(), QORVizMeasurablePlane) ||
        is(_shape->GetCylinder(), QORVizMeasurableCylinder) || is(_shape->GetCone(), QORVizMeasurableCone) ||
        is(_shape->GetSphere(), QORVizMeasurableSphere) || is(_shape->GetTore(), QORVizMeasurableTorus);
    return known ? S_OK : E_FAIL;
  }

  HRESULT GetPlane(QORMathPlane& plane) override {
    const QORHolder<QORUVPlane> shape(_shape->GetPlane());
    QORMathPoint origin;
    QORMathDirection u, v, w;
    // Without a plane the result is E_FAIL, and `plane` is then left alone. The third axis is
    // fetched only because the call gives all three.
    const HRESULT result = shape ? shape->GetAxisSystem(origin, u, v, w) : E_FAIL;
    if (SUCCEEDED(result)) plane = QORMathPlane(origin, u, v);
    return result;
  }
  HRESULT GetCylinder(QORMathPoint& point, QORMathVector& axis, double& radius) override {
    return Read(_shape->GetCylinder(), point, axis, radius);
  }
  HRESULT GetCone(QORMathPoint& apex, QORMathVector& axis, double& angle) override {
    return Read(_shape->GetCone(), apex, axis, angle);
  }
  HRESULT GetCircle(QORMathPoint& center, QORMathVector& normal, double& radius) override {
    return Read(_shape->GetCircle(), center, normal, radius);
  }
  HRESULT GetSphere(QORMathPoint& center, double& radius) override {
    // Read fills in an axis as well; for a sphere it is dropped here.
    QORMathVector axis;
    return Read(_shape->GetSphere(), center, axis, radius);
  }
  HRESULT GetLine(QORMathPoint& first, QORMathPoint& second) override {
    const QORHolder<QORUVLine> line(_shape->GetLine());
    if (!line) return E_FAIL;
    first = line->GetFirstPoint();
    second = line->GetSecondPoint();
    return S_OK;
  }
  HRESULT GetTore(QORMathPoint& center, QORMathVector& axis, double& majorRadius,
                  double& minorRadius) override {
    const QORHolder<QORUVTore> torus(_shape->GetTore());
    if (!torus) return E_FAIL;
    center = torus->GetCenter();
    axis = QORMathVector(torus->GetAxis());
    majorRadius = torus->GetMajorRadius();
    minorRadius = torus->GetMinorRadius();
    return S_OK;
  }

 private:
  // Gives back the reference on the shape.
  template <class Shape>
  static HRESULT Read(Shape* shape, QORMathPoint& center, QORMathVector& axis, double& radius) {
    // Nothing has been written yet, so the outputs keep their values when the geometry isn't of
    // the kind asked for.
    if (!shape) return E_FAIL;
    center = shape->GetCenter();
    axis = QORMathVector(shape->GetAxis());
    radius = shape->GetRadius();
    // Comes after the last read, since this may be the last reference and the shape may go with
    // it.
    shape->Release();
    return S_OK;
  }

  const QORHolder<QORUVGeometry> _shape;
  const unsigned _id;
};

// Takes over the reference on `created`. A known type passes it on to the caller through
// release(); otherwise the holder drops it and the iterator goes. Null may come in, because the
// iterators' operator new answers null when memory runs out, and it goes out as null.
QORVizMeasurableIterator* KeepIfKnown(QORVizMeasurableIterator* created) {
  QORHolder<QORVizMeasurableIterator> iterator(created);
  QORVizMeasurableType type = QORVizMeasurableUnknown;
  return iterator && SUCCEEDED(iterator->GetType(type)) && type != QORVizMeasurableUnknown
             ? iterator.release()
             : nullptr;
}

// Two equal end points are the sign that the line gives no position. A line from (1, 0, 0) to (1,
// 0, 0) counts, one from (0, 0, 0) to (1, 0, 0) doesn't.
bool OnlySaysStraight(QORUVGeometry& shape) {
  const QORHolder<QORUVLine> line(shape.GetLine());
  return line && line->GetFirstPoint() == line->GetSecondPoint();
}

// Null when the points of the curve can't be read.
QORUVLine* CreateChord(QORVizPrimitive& primitive, QORVizVertexBuffer* buffer) {
  const QORHolder<QORVizCurveIterator> curve(CreateCurveIterator(&primitive, buffer, QORVizCurveWire));
  void* handle;
  // A failed start leaves no iteration to end, so this return skips EndIteration.
  if (!curve || FAILED(curve->StartIteration(handle, QORVizIterateVertices))) return nullptr;
  const float *first = nullptr, *last = nullptr;
  // `last` is set after each pass, `first` only in the first one. Vertices A, B, C give the line
  // from A to C; a single vertex A gives A to A, and no vertex leaves `first` null.
  for (QORVizCurveIterator::QORVizCurveItem item; SUCCEEDED(curve->GetNext(handle, item));
       last = item.vertex) {
    if (!first) first = item.vertex;
  }
  curve->EndIteration(handle);
  return first ? new QORUVLine(QORMathPointf(first), QORMathPointf(last)) : nullptr;
}

}  // namespace

QORVizMeasurableIterator* QORVizCreateGPMeasurableIterator(QORGraphicPrimitive* gp) {
  return gp && gp->IsDecoration() ? KeepIfKnown(new QORVizGPMeasurableIterator(gp)) : nullptr;
}

QORVizMeasurableIterator* QORVizCreateMeasurableIterator(QORVizPrimitive* primitive) {
  // Takes the same way as an edge, only without a buffer to read the chord's points from.
  return QORVizCreateEdgeIterator(primitive, nullptr);
}

QORVizMeasurableIterator* QORVizCreateEdgeIterator(QORVizPrimitive* primitive, QORVizVertexBuffer* buffer) {
  QORHolder<QORUVGeometry> shape(primitive ? primitive->GetGeometry() : nullptr);
  if (!shape) return nullptr;
  // If no chord can be made, the original line stays: GetLine then succeeds but gives the same
  // point twice.
  if (QORUVLine* const chord = OnlySaysStraight(*shape) ? CreateChord(*primitive, buffer) : nullptr)
    shape.reset(chord);
  // `primitive` can't be null here, because a null one has no shape and has returned above.
  return KeepIfKnown(new QORVizUVMeasurableIterator(std::move(shape), primitive->GetId()));
}
