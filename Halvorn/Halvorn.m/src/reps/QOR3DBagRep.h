#pragma once

#include "reps/QOR3DRep.h"

class IVisSG3DNodeGroup;
class QOR4x4Matrix;
class QORUuid;
class QORVisuController;

// Groups 3D reps, in drawing order, and may place them with a matrix. A child belongs to the graph once it
// was added: it ends with its last bag, or by its Destroy, and whoever wants to keep it longer holds a
// reference of his own.
//
// The list of children has one cursor: two walks of one bag must not interleave.
class QOR_EXPORT QOR3DBagRep : public QOR3DRep {
  QORDeclareClass;

  static QOR3DBagRep* CreateRep();
  // The copy has the placement and the identifier, but no children.
  QOR3DBagRep(const QOR3DBagRep& source);
  QOR3DBagRep& operator=(const QOR3DBagRep& source);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR3DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG3DNodeGroup* GetIVisSG3DNodeGroup() const;
  void Destroy() override;
  unsigned GetSizeInBytes(int mode) override;
  // Without the children.
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

  // Children: 3D reps, each at most once, and no ancestor. What is only taken out lives on without a parent.
  HRESULT AddChild(QORRep& child) override;
  HRESULT AddChild(QORRep* child) override;
  void RemoveChild(QORRep& child) override;
  HRESULT RemoveChild(QORRep* child) override;
  void Empty() override;
  list<QORRep>* GetChildren() override;
  // From the last child to the first.
  HRESULT StartIterationOnChildren(void*& iterator) override;
  HRESULT GetNextChild(void*& iterator, QORRep*& child) override;
  HRESULT EndIterationOnChildren(void*& iterator) override;
  // The same without touching the bounds: call SetInvalid when all are in place.
  HRESULT AddChildren(QORRep& child) override;
  void RemoveChildren(QORRep& child) override;

  // Null while the children lie where the bag does.
  QOR4x4Matrix* GetMatrix() const { return _matrix; }
  const QOR4x4Matrix* GetPlacement() const override { return _matrix; }
  void FetchContent() const override;
  void SetMatrix(const QOR4x4Matrix& matrix);
  void ResetMatrix();
  virtual HRESULT SetUuid(const QORUuid& uuid);
  virtual HRESULT GetUuid(QORUuid& uuid);

  HRESULT GetAttribute(_VisAttributeID id, _VisDataType type, void* data) override;
  HRESULT SetAttribute(_VisAttributeID id, _VisDataType type, void* data) override;
  void SetHighlightMode(int on, int propagate) override;
  void SortGraphicAttributeSet() override;

  void Draw(QORRender& render, int inside) override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  int IsOkToDraw(QORRender& render, int inside) override;

  void ComputeBoundingElement(int show) override;
  int IsUVMeshToCompute() const override;

 protected:
  QOR3DBagRep();
  QOR3DBagRep(QORModelIdentificator& identificator, QORVisuController* controller);
  ~QOR3DBagRep() override;

  // Sets the bounds to those of one content, and tells whether something in it is hidden.
  virtual bool MeasureContent(QORContent content);
  // A part of that: adds what the bag holds, in its own frame.
  virtual bool AddContent(QORContent content, QORSphereAroundAll& all);
  // Widens the bounds of the bag and of those above it by a sphere in the children's frame.
  void UpdateBoundingElement(const QOR3DBoundingSphere& sphere);

  // The steps of DrawShading and DrawPath, for bags that enter a render in their own way.
  void DrawChildren(QORRender& render, int outerInside, int inside);
  bool IsHiddenFromPaths(const QORRender& render) const;
  bool HidesChildrenOnPaths(const QORRender& render) const;
  // Once the render has entered the bag, which may change the view mode.
  virtual void DrawContentOnPath(QORRender& render, int inside, QORRepPath& path);
  // Around every visit of children, in their frame. A plain bag has no filters.
  virtual void PushFilters(QORRender& render) const;
  virtual void PopFilters(QORRender& render) const;

  QOR4x4Matrix* _matrix = nullptr;
  list<QORRep> _children;

 private:
  bool IsMoved() const;
  bool IsSketcherAxis() const;
  void VisitInside(QORRender& render, auto&& visit);
  void DrawChildrenOnPath(QORRender& render, int inside, QORRepPath& path);

  QORUuid* _uuid = nullptr;
};
