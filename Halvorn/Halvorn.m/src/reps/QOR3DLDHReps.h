#pragma once

#include <vector>

#include "System/QORHolder.h"
#include "reps/QOR3DPLMBagRep.h"

class QORAABox;
class QOREventSubscriber;

// Reps that stand for content which is loaded on demand. They have a box before there is any; it is kept by
// their drawables, and the operations on it answer E_FAIL without one.

// The bag of a product whose children may be absent. It answers QORILDHEventSubscriber, and counts itself in
// the load indicators of the profiler.
//
// A host derives from it to hear in DrawShading what each frame has in sight, whoever draws the content, and
// loads that; see Examples/streaming.
class QOR_EXPORT QOR3DLDHBagRep : public QOR3DPLMBagRep {
  QORDeclareClass;

  static QOR3DLDHBagRep* CreateRep();
  // Subscriptions are not copied.
  QOR3DLDHBagRep(const QOR3DLDHBagRep& source);
  QOR3DLDHBagRep& operator=(const QOR3DLDHBagRep& source);
  void Destroy() override;

  // In the frame of the bag above, whatever the own matrix. Also sets the sphere. Both hold while there are
  // no children: before they come, and again once they have gone.
  virtual HRESULT SetBoundingBox(const QORAABox& box);
  virtual HRESULT GetBoundingBox(QORAABox& box);
  void SetVisibleAtFrame(unsigned char frame) { _visibleAtFrame = frame; }
  unsigned char GetVisibleAtFrame() const { return _visibleAtFrame; }

  // Further identifiers that the manager of reps knows the bag by, and must forget at its end.
  void RegisterModelId(const QORModelIdentificator& identificator);
  void UnregisterModelId(const QORModelIdentificator& identificator);

  // One of the events of QORLDHEventSubscriberPriv.
  void DispatchEvent(const char* event);
  QOREventSubscriber* GetAndInitializeEventSubscriber();

  void Draw(QORRender& render, int inside) final { QOR3DPLMBagRep::Draw(render, inside); }
  void DrawPath(QORRender& render, int inside, QORRepPath& path) final {
    QOR3DPLMBagRep::DrawPath(render, inside, path);
  }
  void DrawShading(QORRender& render, int inside) override;

 protected:
  QOR3DLDHBagRep();
  ~QOR3DLDHBagRep() override;

  bool MeasureContent(QORContent content) override;

 private:
  bool IsEmpty() const { return _children.Size() == 0; }
  void _NotifyObservers();

  unsigned char _visibleAtFrame = 0;
  std::vector<void*> _modelIds;  // the bag's own first
  QORHolder<QOREventSubscriber> _eventSubscriber;
};

// A leaf whose geometry only the render engine draws.
class QOR_EXPORT QOR3DLDHGeomRep : public QOR3DRep {
  QORDeclareClass;

  static QOR3DLDHGeomRep* CreateRep();

  // Both also set the sphere; the second takes the bounds of another rep.
  virtual HRESULT SetBoundingBox(const QORAABox& box);
  virtual HRESULT SetBoundingBox(QOR3DRep* source);
  virtual HRESULT GetBoundingBox(QORAABox& box);

  void ComputeBoundingElement(int) override {}
  void Draw(QORRender& render, int inside) final { QOR3DRep::Draw(render, inside); }
  void DrawPath(QORRender& render, int inside, QORRepPath& path) final {
    QOR3DRep::DrawPath(render, inside, path);
  }
  int IsOkToDraw(QORRender&, int) final { return 1; }
  void DrawShading(QORRender& render, int inside) override;

 protected:
  QOR3DLDHGeomRep() = default;
  ~QOR3DLDHGeomRep() override;
};
