#include "reps/QOR3DPointCloudRep.h"

#include "picking/QORPickingRender.h"

QORImplementClass(QOR3DPointCloudRep, QOR3DRep);
QORImplementClass(QOR3DBlockCloudRep, QOR3DPointCloudRep);

QOR3DPointCloudRep::QOR3DPointCloudRep() {
  constexpr unsigned Solid = 3;
  QORGraphicAttributeSet attributes = GetRepGAS();
  attributes.SetType(Solid);
  SetGraphicAttributeSet(attributes);
  SetInvalid();
}

QOR3DPointCloudRep::~QOR3DPointCloudRep() = default;
QOR3DBlockCloudRep::~QOR3DBlockCloudRep() = default;

void QOR3DPointCloudRep::ComputeBoundingElement(int show) {
  const QORMathBox box = GetBoundingBox();
  GetSphere() = QOR3DBoundingSphere(QORMathPointf(box.GetBoxCenter()),
                                    static_cast<float>(box.GetLowLimit().DistanceTo(box.GetHighLimit()) / 2));
  QOR3DRep::ComputeBoundingElement(show);
}

void QOR3DPointCloudRep::DrawShading(QORRender& render, int inside) {
  if (!render.GetMetaObject()->IsAKindOf(QORPickingRender::MetaObject()) || !OkToDraw(render, &inside))
    return;
  QORPickingRender& picking = static_cast<QORPickingRender&>(render);
  if (GetMetaObject()->IsAKindOf(QOR3DBlockCloudRep::MetaObject()))
    picking.DrawBlockCloud(static_cast<QOR3DBlockCloudRep&>(*this), GetBoundingBox());
  else
    picking.DrawPointCloud(*this, GetBoundingBox());
}
