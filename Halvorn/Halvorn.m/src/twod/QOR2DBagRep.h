#pragma once

#include "twod/QOR2DRep.h"

class IVisSG2DNodeGroup;
class QOR3x3Matrix;

// Groups 2D reps, in drawing order, and may place them with a matrix. As in 3D, a child belongs to the graph
// once it was added, and a rep may lie in several bags.
class QOR_EXPORT QOR2DBagRep : public QOR2DRep {
  QORDeclareClass;

  static QOR2DBagRep* CreateRep();
  // The copy has the placement, but no children.
  QOR2DBagRep(const QOR2DBagRep& source);
  QOR2DBagRep& operator=(const QOR2DBagRep& source);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR2DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG2DNodeGroup* GetIVisSG2DNodeGroup() const;
  void Destroy() override;
  unsigned GetSizeInBytes(int mode) override;

  // Children: 2D reps, each at most once, and no ancestor. What is only taken out lives on without a parent.
  HRESULT AddChild(QORRep& child) override;
  HRESULT AddChild(QORRep* child) override;
  void RemoveChild(QORRep& child) override;
  HRESULT RemoveChild(QORRep* child) override;
  void Empty() override;
  // The same list as long as the bag lives.
  list<QORRep>* GetChildren() override;
  HRESULT StartIterationOnChildren(void*& iterator) override;
  HRESULT GetNextChild(void*& iterator, QORRep*& child) override;
  HRESULT EndIterationOnChildren(void*& iterator) override;
  // The same without touching the bounds: call SetInvalid when all are in place.
  HRESULT AddChildren(QORRep& child) override;
  void RemoveChildren(QORRep& child) override;

  // Null while the children lie where the bag does.
  QOR3x3Matrix* GetMatrix() const { return _matrix; }
  void SetMatrix(const QOR3x3Matrix& matrix);
  void ResetMatrix();

  // With `show` 0 hidden children count as well.
  void ComputeBoundingElement(int show) override;
  void Draw(QORRender& render, int inside) override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  int IsOkToDraw(QORRender& render, int inside) override;

  void Stream(QORStreamer& streamer, int unused) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR2DBagRep() = default;
  QOR2DBagRep(QORModelIdentificator& identificator, void* unused);
  ~QOR2DBagRep() override;

  // The render for the children, null when it refuses their matrix; tells whether one was pushed.
  virtual QORRender* PushPlacement(QORRender& render, bool& pushed);
  // Sets the bounds to those of one content, and tells whether something in it is hidden.
  virtual bool MeasureContent(QORContent content);

 private:
  HRESULT Link(QORRep* child);
  bool IsMoved() const;
  void DrawChildOnPath(QORRender& render, int inside, QORRepPath& path, QORRep& child);

  QOR3x3Matrix* _matrix = nullptr;
  list<QORRep> _children;
};
