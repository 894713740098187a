/*
 * Stands for a cloud whose points it does not hold: everything here rests on the box that
 * GetBoundingBox answers. The sphere is derived from that box, and only picking and bounding box
 * renders are served, by handing them the cloud. Other renders get nothing from DrawShading.
 */
#include "reps/QOR3DPointCloudRep.h"

#include "bounds/QOR3DBoundingBoxRender.h"
#include "picking/QORPickingInsideRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DPointCloudRep, QOR3DRep);
QORImplementClass(QOR3DBlockCloudRep, QOR3DPointCloudRep);

QOR3DPointCloudRep::QOR3DPointCloudRep() {
  constexpr unsigned Solid = 3;
  // A copy of the attributes, so the new type reaches the rep only when the set is handed back.
  QORGraphicAttributeSet attributes = GetRepGAS();
  attributes.SetType(Solid);
  SetGraphicAttributeSet(attributes);
  SetInvalid();
}

QOR3DPointCloudRep::~QOR3DPointCloudRep() = default;
QOR3DBlockCloudRep::~QOR3DBlockCloudRep() = default;

QOR3DPointCloudRep* QOR3DPointCloudRep::CreateRep() {
  return new QOR3DPointCloudRep;
}

bool QOR3DPointCloudRep::HasPoints() const {
  QORMathPoint low, high;
  // An empty box has no limits to give, so the failure itself is the answer; low and high are not
  // used.
  return SUCCEEDED(GetBoundingBox().GetLimits(low, high));
}

// After the rep: a number without meaning, and whether a block of data follows.
void QOR3DPointCloudRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  streamer.WriteInt(0);
  streamer.WriteBoolean(false);
  if (HasPoints()) streamer.ReportLoss("Files hold clouds without their points", IsA());
}

void QOR3DPointCloudRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  int unused;
  streamer.ReadInt(unused);
  // What Stream writes ends here, with false. A block that does follow is skipped by its length,
  // so that the next record is read from its start.
  if (!streamer.ReadBoolean()) return;
  unsigned length;
  streamer.ReadULong(length);
  streamer.Advance(length);
}

void QOR3DPointCloudRep::ComputeBoundingElement(int show) {
  if (HasPoints()) {
    const QORMathBox box = GetBoundingBox();
    // The sphere goes round the box, with half its diagonal as radius: a box of 2 by 3 by 6 has
    // the diagonal 7 and gets 3.5.
    GetSphere() =
        QOR3DBoundingSphere(QORMathPointf(box.GetBoxCenter()),
                            static_cast<float>(box.GetLowLimit().DistanceTo(box.GetHighLimit()) / 2));
  }
  QOR3DRep::ComputeBoundingElement(show);
}

void QOR3DPointCloudRep::DrawShading(QORRender& render, int inside) {
  const bool isPicked = render.GetMetaObject()->IsAKindOf(QORPickingRender::MetaObject());
  if (!(isPicked || render.IsA3DBoundingBoxRender()) || !HasPoints()) return;
  // This render looks at the box itself, to select what lies in the window of it.
  const bool isSelected = render.GetMetaObject()->IsAKindOf(QORPickingInsideRender::MetaObject());
  if (!isSelected && !OkToDraw(render, &inside)) return;
  // The block cloud has no DrawShading of its own, so the class is looked up here and each kind
  // goes to its own method of the render.
  auto* const blocks = GetMetaObject()->IsAKindOf(QOR3DBlockCloudRep::MetaObject())
                           ? static_cast<QOR3DBlockCloudRep*>(this)
                           : nullptr;
  if (isPicked) {
    QORPickingRender& picking = static_cast<QORPickingRender&>(render);
    blocks ? picking.DrawBlockCloud(*blocks, GetBoundingBox())
           : picking.DrawPointCloud(*this, GetBoundingBox());
  } else {
    // isPicked is false here, so the first test has shown that this is a bounding box render, as
    // the cast needs.
    QOR3DBoundingBoxRender& box = static_cast<QOR3DBoundingBoxRender&>(render);
    blocks ? box.DrawBlockCloud(*blocks) : box.DrawPointCloud(*this);
  }
}
