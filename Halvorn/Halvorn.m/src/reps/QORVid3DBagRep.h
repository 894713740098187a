#pragma once

#include <vector>

#include "System/QORHolder.h"
#include "reps/QOR3DRep.h"

class QORVisFilter;

// The group of a host's 3D dialogs: children under a matrix and filters. It is no QOR3DBagRep: it is never
// too small to be drawn, and takes no part in highlighting. Hiding it hides all that is in it, as with any
// bag.
class QOR_EXPORT QORVid3DBagRep : public QOR3DRep {
  QORDeclareClass;

  static QORVid3DBagRep* CreateRep();
  QORVid3DBagRep();
  // A copy has the matrix and the filters, but not the children.
  QORVid3DBagRep(const QORVid3DBagRep& source);
  QORVid3DBagRep& operator=(const QORVid3DBagRep& source);
  void Destroy() override;
  unsigned GetSizeInBytes(int mode) override;

  // Children: 3D reps, each at most once, and no ancestor.
  HRESULT AddChild(QORRep& child) override;
  HRESULT AddChild(QORRep* child) override;
  void RemoveChild(QORRep& child) override;
  HRESULT RemoveChild(QORRep* child) override;
  list<QORRep>* GetChildren() override { return &_children; }
  // These leave the bounds alone: call SetInvalid afterwards.
  HRESULT AddChildren(QORRep& child) override;
  void RemoveChildren(QORRep& child) override;
  void Empty() override;
  // The same, but children that have no other parent are destroyed.
  void ClearChildren();

  // Null while the children lie where the bag does.
  const QOR4x4Matrix* GetMatrix() const { return _matrix; }
  const QOR4x4Matrix* GetPlacement() const override { return _matrix; }
  void SetMatrix(const QOR4x4Matrix& matrix);
  void ResetMatrix();

  // The bag keeps a reference on each, and has each once. Renders meet them in this order.
  HRESULT AddFilter(QORVisFilter* filter);
  HRESULT RemoveFilter(QORVisFilter* filter);
  void EmptyFilters();

  void SetHighlightMode(int, int) override {}
  void Draw(QORRender& render, int inside) override;
  void DrawShading(QORRender& render, int inside) override;
  // Only picks follow a path into it.
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  int IsOkToDraw(QORRender& render, int inside) override;
  virtual int OkToDraw(QORRender& render, int* inside);
  void ComputeBoundingElement(int show) override;

 protected:
  ~QORVid3DBagRep() override;

  // Widens the bounds by a sphere in the children's frame; those above follow.
  void UpdateBoundingElement(const QOR3DBoundingSphere& sphere);

 private:
  bool IsWanted(QORRender& render, int inside);
  void VisitInside(QORRender& render, int inside, auto&& visit);

  QOR4x4Matrix* _matrix = nullptr;
  list<QORRep> _children;
  std::vector<QORHolder<QORVisFilter>> _filters;
  bool _isDestroyed = false;  // then its children end with it, else they live on
};
