#pragma once

#include "graph/QORReplayedPath.h"
#include "twod/QOR2DRep.h"

// Draws what a path through 2D reps leads to once more, with the highlight of this rep: without
// SetHighlightMode(1, 0) it looks as before. It is seen wherever the path leads. Its bounds tell where that
// was when they were last updated.
class QOR_EXPORT QORVizBasePathElement2DRep : public QOR2DRep {
  QORDeclareClass;

  // It takes a reference on the path, and can't be picked.
  explicit QORVizBasePathElement2DRep(QORRepPath* path);
  QORVizBasePathElement2DRep(const QORVizBasePathElement2DRep& source);
  QORVizBasePathElement2DRep& operator=(const QORVizBasePathElement2DRep& source) = default;

  // Without a path, an empty one.
  QORRepPath& GetRepPath() { return _path.GetOrEmpty(); }
  // With a reference for the caller.
  HRESULT GetRepPath(QORRepPath*& path) { return (path = _path.Share()) ? S_OK : E_FAIL; }
  virtual HRESULT UpdateRepPath() { return E_FAIL; }
  void UpdateBoundingElement();
  // For good.
  void SetInvalidDraw() { _path.SetInvalid(); }
  // The same mark on what remains of the path from this place on, in the bag if there is one. It is the
  // caller's.
  QORVizBasePathElement2DRep* MarkRest(int first, QORRep* bag) const;

  void Draw(QORRender& render, int inside) override;
  void DrawShading(QORRender& render, int inside) override;
  vDrawInformation* GetDrawInformation() override { return nullptr; }

 protected:
  ~QORVizBasePathElement2DRep() override;

 private:
  QORReplayedPath _path;
};
