/*
 * Makes 2D reps that each hold one primitive. The CreateRep of a kind builds the primitive from
 * its arguments and works out a box from the same numbers, while the one in the base wraps a
 * primitive that exists already. The shared base then draws the primitive, gives it out as element
 * 0 and drops its reference at the end.
 */
#include "twod/QOR2DLeafReps.h"

#include <algorithm>

#include "adapters/VisSG2DNodeAdapter.h"
#include "adapters/VisSGLeafAdapter.h"
#include "render/QORRender.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DPolygonGP.h"

QORImplementClass(QOR2DLineRep, QOR2DRep);
QORImplementClass(QOR2DPointRep, QOR2DRep);
QORImplementClass(QOR2DArcEllipseRep, QOR2DRep);
QORImplementClass(QOR2DArcCircleRep, QOR2DRep);
QORImplementClass(QOR2DPolygonRep, QOR2DRep);
QORImplementClass(QOR2DAnnotationTextRep, QOR2DRep);

namespace {

using PrimitiveAdapter = VisSGLeafAdapter<VisSG2DNodeAdapter<IVisSG2DPrimitiveIterator>>;

// The points are x, y pairs, and each enters with the size sizeMM. Null points or a count of 0
// leave the box as its default constructor made it.
QOR2DBoundingBox GetBoxOf(const float* points, int count, float sizeMM) {
  QOR2DBoundingBox box;
  for (int i = 0; points && i < count; ++i)
    box += QOR2DBoundingBox(QORMathPoint2Df(points[2 * i], points[2 * i + 1]), sizeMM);
  return box;
}

// Takes in the whole circle, also for an arc: centre (10, 5) with radius 2 gives x from 8 to 12
// and y from 3 to 7.
QOR2DBoundingBox GetBoxOf(double centerX, double centerY, double radius) {
  return QOR2DBoundingBox(static_cast<float>(centerX - radius), static_cast<float>(centerX + radius),
                          static_cast<float>(centerY - radius), static_cast<float>(centerY + radius));
}

}  // namespace

QOR2DLeafRep::QOR2DLeafRep(QORGraphicPrimitive* gp, const QOR2DBoundingBox& box) : _gp(gp) {
  GetBox() = box;
}

// The meta-objects are compared for identity, so a subclass with one of its own doesn't pass as
// its parent. gp must not be null. If the result is null for an unknown kind, the caller still
// owns the reference. The box handed on is a default one, as no points are looked at here.
QOR2DLeafRep* QOR2DLeafRep::CreateRep(QORGraphicPrimitive* gp) {
  const QORMetaClass* const meta = gp->GetMetaObject();
  const QOR2DBoundingBox box;
  if (meta == QOR2DLineGP::MetaObject()) return new QOR2DLineRep(gp, box);
  if (meta == QOR2DMarkerGP::MetaObject()) return new QOR2DPointRep(gp, box);
  if (meta == QOR2DArcEllipseGP::MetaObject()) return new QOR2DArcEllipseRep(gp, box);
  if (meta == QOR2DArcCircleGP::MetaObject()) return new QOR2DArcCircleRep(gp, box);
  if (meta == QOR2DPolygonGP::MetaObject()) return new QOR2DPolygonRep(gp, box);
  return nullptr;
}

QOR2DLeafRep::~QOR2DLeafRep() {
  QORGraphicPrimitive::Destroy(_gp);
}

// Memory from this allocator must go back through VisSGFree, as operator delete does. Because of
// noexcept, a null from here makes the new expression yield null without running the constructor.
void* QOR2DLeafRep::operator new(size_t size) noexcept {
  return VisSGAllocate<PrimitiveAdapter>(size);
}
void QOR2DLeafRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QOR2DLeafRep::QueryInterface(const IID& iid, void** out) {
  // The base is asked for the node interface in place of the iterator, so both ids get the same
  // answer.
  return QOR2DRep::QueryInterface(iid == IID_IVisSG2DPrimitiveIterator ? IID_IVisSGNode : iid, out);
}

IVisSG2DPrimitiveIterator* QOR2DLeafRep::GetIVisSG2DPrimitiveIterator() const {
  return static_cast<IVisSG2DPrimitiveIterator*>(GetInterface());
}

QORGraphicPrimitive* QOR2DLeafRep::GetGeomElement(int index) {
  return index == 0 ? _gp : nullptr;
}

int QOR2DLeafRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  return gp && gp == _gp ? 0 : -1;
}

void QOR2DLeafRep::DrawShading(QORRender& render, int inside) {
  // With inside set, the render gets no bounding element to test.
  const bool isDrawable = inside ? render.IsDrawable(GetRepGAS(), *this, nullptr)
                                 : render.IsDrawable(GetRepGAS(), GetBoundingElement(), *this);
  if (_gp && isDrawable) _gp->Draw(render);
}

QOR2DLineRep* QOR2DLineRep::CreateRep(const float* points, int count, int copy, int lineType) {
  QOR2DLineGP* const line = new QOR2DLineGP(points, count, copy, lineType);
  QOR2DBoundingBox box = GetBoxOf(points, count, 0);
  // The box of the points would end at them, so a line that counts as infinite gets endless bounds
  // instead.
  if (line->GetTessStatus() == TessInfinite) box.SetInfinite();
  return new QOR2DLineRep(line, box);
}

QOR2DPointRep* QOR2DPointRep::CreateRep(const float* points, int count, QORSymbolType symbol, int copy) {
  constexpr float SymbolSize = 1;
  return new QOR2DPointRep(new QOR2DMarkerGP(points, count, symbol, copy),
                           GetBoxOf(points, count, SymbolSize));
}

QOR2DArcEllipseRep* QOR2DArcEllipseRep::CreateRep(double centerX, double centerY, double a, double b,
                                                  double startAngle, double endAngle, double rotation,
                                                  int fill) {
  // The larger of a and b serves as the radius, so the box doesn't depend on the rotation or the
  // angles: 4 and 1 give a square that reaches 4 from the centre each way.
  return new QOR2DArcEllipseRep(
      new QOR2DArcEllipseGP(centerX, centerY, a, b, startAngle, endAngle, rotation, fill),
      GetBoxOf(centerX, centerY, std::max(a, b)));
}

QOR2DArcCircleRep* QOR2DArcCircleRep::CreateRep(double centerX, double centerY, double radius,
                                                double startAngle, double endAngle, int fill) {
  return new QOR2DArcCircleRep(new QOR2DArcCircleGP(centerX, centerY, radius, startAngle, endAngle, fill),
                               GetBoxOf(centerX, centerY, radius));
}

QOR2DPolygonRep* QOR2DPolygonRep::CreateRep(const float* points, int count, int fill, int primitiveCount,
                                            const int* kinds, const int* lengths, const int* indices) {
  return new QOR2DPolygonRep(new QOR2DPolygonGP(points, count, fill, primitiveCount, kinds, lengths, indices),
                             GetBoxOf(points, count, 0));
}

QOR2DAnnotationTextRep* QOR2DAnnotationTextRep::CreateRep(const QORMathPoint2Df& position,
                                                          const QORUnicodeString& text, QORAnchorPoint anchor,
                                                          float height, int option) {
  // About as long as the text is on the screen.
  constexpr int CharacterSize = 3;
  // Four characters give 3 * (1 + 4) = 15, and an empty text still gets 3. Height and anchor don't
  // enter.
  const int size = CharacterSize * (1 + text.GetLengthInChar());
  return new QOR2DAnnotationTextRep(new QOR2DAnnotationTextGP(position, text, anchor, height, option),
                                    QOR2DBoundingBox(position, static_cast<float>(size)));
}
