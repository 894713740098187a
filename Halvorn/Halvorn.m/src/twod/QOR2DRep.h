#pragma once

#include "geometry/QOR2DBoundingBox.h"
#include "graph/QORRep.h"

class IVisSG2DNode;
class QORStreamer;

// Base of the 2D nodes: a rep with a bounding rectangle, computed when somebody needs it.
class QOR_EXPORT QOR2DRep : public QORRep {
  QORDeclareClass;

  static QOR2DRep* CreateRep();
  QOR2DRep(const QOR2DRep& source) = default;
  QOR2DRep& operator=(const QOR2DRep& source);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QORRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG2DNode* GetIVisSG2DNode() const;

  // As those of a 3D rep.
  const QOR2DBoundingBox& GetBoundingElement() {
    if (_box.IsInvalid()) ComputeIfInvalid();
    return _box;
  }
  const QOR2DBoundingBox& GetBoundingElement() const { return _box; }
  const QOR2DBoundingBox& GetBoundsOf(QORContent content) {
    const QOR2DBoundingBox& own = GetBoundingElement();
    return HasHiddenContent() ? GetKeptBox(content) : own;
  }
  const QOR2DBoundingBox& GetBoundsFor(const QORRender& render) {
    const QOR2DBoundingBox& own = GetBoundingElement();
    return HasHiddenContent() ? GetKeptBox(GetContentFor(render)) : own;
  }
  QORBoundingElement* GetBoundingCube() override;
  int IsInvalid() override;
  void SetInvalid() override;
  void ComputeBoundingElement(int show) override;
  // To the rep that holds it, what it has of a content. Tells whether something is hidden there.
  bool HandBounds(QORContent content, auto&& add) {
    ComputeIfInvalid();
    const bool hidden = IsHidden();
    if (!hidden || content == QORContent::Whole) add(GetBoundsOf(content));
    return hidden || HasHiddenContent();
  }
  virtual void SetBoundingElement(const QOR2DBoundingBox& box);
  virtual void AddBoundingElement(const QOR2DBoundingBox& box);

  virtual void Stream(QORStreamer& streamer, int unused);
  virtual void UnStream(QORStreamer& streamer);

 protected:
  QOR2DRep() = default;
  QOR2DRep(QORModelIdentificator& identificator, void* unused);
  ~QOR2DRep() override;

  // Whether the render wants the rep: drawable, in view, and not too small. `inside` tells that the parent
  // lies whole in the view, and becomes 1 when the rep does.
  int OkToDraw(QORRender& render, int& inside);
  // The box as it is, to be changed.
  QOR2DBoundingBox& GetBox() { return _box; }

 private:
  QOR2DBoundingBox& GetKeptBox(QORContent content) const {
    return static_cast<QOR2DBoundingBox&>(GetKeptBounds(content));
  }

  QOR2DBoundingBox _box;
};
