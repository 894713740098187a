#pragma once

#include "graph/QORGPSlots.h"
#include "twod/QOR2DRep.h"

class IVisSG2DPrimitiveGroup;

// Leaf that holds 2D primitives, each with its attributes, in drawing order. As in 3D it takes over the
// caller's reference on what is added and hands it back with what is removed, and its box is infinite until
// it is set: set it, or the rep is never culled and no view is framed on it.
//
// Clicks tell the element of the highest priority (QORGraphicAttributeSet) first. Pictures heed priorities
// only among clear elements of a 2D viewpoint, which are painted over all opaque ones, and among overlays in
// space below QOR2DTo3DRep::Set2DPriorityAsZ. So let all others have the same.
class QOR_EXPORT QOR2DCustomRep : public QOR2DRep {
  QORDeclareClass;

  static QOR2DCustomRep* CreateRep();
  static QOR2DCustomRep* CreateRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes);
  QOR2DCustomRep(const QOR2DCustomRep&) = delete;
  QOR2DCustomRep& operator=(const QOR2DCustomRep&) = delete;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR2DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG2DPrimitiveGroup* GetIVisSG2DPrimitiveGroup() const;
  void Destroy() override;
  void Stream(QORStreamer& streamer, int unused) override;
  void UnStream(QORStreamer& streamer) override;

  virtual HRESULT AddGP(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes);
  // Both work on the last slot that holds the primitive.
  virtual HRESULT RemoveGP(QORGraphicPrimitive* gp);
  virtual HRESULT Modify(QORGraphicPrimitive* oldGP, QORGraphicPrimitive* newGP,
                         const QORGraphicAttributeSet* attributes = nullptr);
  virtual int GetGPSize() const;
  // Null outside the list.
  virtual QORGraphicPrimitive* GetGP(int index) const;
  virtual HRESULT GetAttribut(int index, QORGraphicAttributeSet& attributes) const;
  virtual HRESULT SetAttribut(int index, const QORGraphicAttributeSet& attributes);
  QORGraphicPrimitive* GetGeomElement(int index) override;
  int GetGeomIndex(const QORGraphicPrimitive* gp) override;

  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;

 protected:
  QOR2DCustomRep();
  ~QOR2DCustomRep() override;

 private:
  QORGPSlots Slots() const {
    QOR2DCustomRep& self = const_cast<QOR2DCustomRep&>(*this);
    return {self._count, self._slots};
  }
  void DrawGP(QORRender& render, int index) const;

  int32_t _count = 0;
  QORGPSlotStorage _slots;
};
