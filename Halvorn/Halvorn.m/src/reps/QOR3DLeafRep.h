#pragma once

#include "reps/QOR3DRep.h"

class IVisSG3DPrimitiveIterator;
class QORVisuController;

// Base of the small 3D reps that own one primitive, or none, and draw it with their own attributes. It has no
// meta-class: a derived class names QOR3DRep as its base. A copy shares the primitive. Wire frames show it,
// too: if it is a face, a DrawShading of the derived class asks the render's ViewMode first.
class QOR_EXPORT QOR3DLeafRep : public QOR3DRep {
 public:
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR3DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG3DPrimitiveIterator* GetIVisSG3DPrimitiveIterator() const;
  QORGraphicPrimitive* GetGeomElement(int index) override { return index == 0 ? _gp : nullptr; }
  int GetGeomIndex(const QORGraphicPrimitive* gp) override { return gp && gp == _gp ? 0 : -1; }

  void FetchContent() const override;
  void DrawShading(QORRender& render, int inside) override;
  void Stream(QORStreamer& streamer, int writeTag) override;

 protected:
  QOR3DLeafRep() = default;
  QOR3DLeafRep(QORModelIdentificator& identificator, void* unused) : QOR3DRep(identificator, unused) {}
  QOR3DLeafRep(const QOR3DLeafRep& source);
  QOR3DLeafRep& operator=(const QOR3DLeafRep& source);
  ~QOR3DLeafRep() override;

  void DropDerived(bool isOtherShape) override;
  // Takes over the reference, and tells the observers.
  void ReplacePrimitive(QORGraphicPrimitive* gp);
  // If the render wants the rep; its bounds are not asked when it lies inside.
  void DrawPrimitive(QORRender& render, int inside);
  // The other side of Stream, for a primitive of this class.
  void ReadRecord(QORStreamer& streamer, const QORMetaClass* meta);

  QORGraphicPrimitive* _gp = nullptr;
};

// Whether the render looks through a clipping box, which primitives are tested against one by one.
bool QORHasClippingBox(const QORRender& render);
// Whether some of a primitive may show in that box. Seams never do, though their DetailCulling keeps them.
bool QORReachesClippingBox(QORRender& render, QORGraphicPrimitive& gp);
// FollowPoints for those of a face, line or marker.
void QORFollowPoints(QOR3DRep& rep, const QORGraphicPrimitive* gp);
// Whether that box takes away all of a primitive with these bounds.
bool QORIsClippedAway(QORRender& render, const QOR3DBoundingSphere& sphere, QORGraphicPrimitive& gp);
