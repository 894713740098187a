#pragma once

#include "graph/QORReplayedPath.h"
#include "reps/QOR3DRep.h"

struct QORColorPathElement {
  // A place in the palette of the support's highlight.
  enum eSlot : int { FirstSlot = 0, LastSlot = 9 };
};

// Draws what a path leads to once more, where the path puts it and with the highlight of this rep. So a pick
// is highlighted, and not the other places of a shared part:
//   auto* const mark = new QORVizBasePathElementRep(hit, 1);
//   mark->SetHighlightMode(1, 0);
//   viewpoint->AddRepForHighlight(mark);  // until mark->Destroy()
// A click leads to one face or edge: hit->SetSubElementList({}) before has the whole part marked. It is seen
// wherever the path leads. Its bounds tell where that was when they were last updated.
//
// Bodies are marked by their edges, as wide as these are, and by the sides of their polygons if they have
// none. Where none is in sight, the rim of what one sees of them is marked. Analytic shapes, and single
// elements, are marked by themselves, but for faces of custom reps and of bodies without edges, which show
// the sides of their polygons. Marks of areas on sheets, and of what is painted over everything, are
// overlays: filters that spare these don't cut them.
class QOR_EXPORT QORVizBasePathElementRep : public QOR3DRep {
  QORDeclareClass;

  // It takes a reference on the path, and can't be picked. With the flag the path is drawn among the
  // highlighted elements.
  QORVizBasePathElementRep(QORRepPath* path, int elementTypeFlag);
  QORVizBasePathElementRep(const QORVizBasePathElementRep& source);
  QORVizBasePathElementRep& operator=(const QORVizBasePathElementRep& source) = default;

  // Without a path, an empty one.
  QORRepPath& GetRepPath() { return _path.GetOrEmpty(); }
  // With a reference for the caller, or null.
  void GetRepPath(QORRepPath*& path) { path = _path.Share(); }
  // Updates the bounds.
  virtual HRESULT UpdateRepPath();
  // For good.
  void SetInvalidDraw() { _path.SetInvalid(); }
  // The same mark on what remains of the path from this place on, in the bag if there is one. It is the
  // caller's.
  QORVizBasePathElementRep* MarkRest(int first, QORRep* bag) const;

  // With this the path takes the colour of the slot.
  void SetForMultiColorHighlight(unsigned on) { _isMultiColor = on != 0; }
  unsigned IsForMultiColorHighlight() const { return _isMultiColor; }
  void SetColorSlot(QORColorPathElement::eSlot slot) { _slot = slot; }
  QORColorPathElement::eSlot GetMultiColorHighlightSlot() const { return _slot; }

  void Draw(QORRender& render, int inside) override;
  void DrawShading(QORRender& render, int inside) override;
  // Nothing: what it marks is read where it belongs.
  void ListGeometry(QORRepGeometry&) override {}
  vDrawInformation* GetDrawInformation() override { return nullptr; }

 protected:
  ~QORVizBasePathElementRep() override;

  void UpdateBoundingElement();

 private:
  bool IsInView(QORRender& render);
  QORGraphicAttributeSet GetLookOfSlot(const QORRender& render) const;

  QORReplayedPath _path;
  QORColorPathElement::eSlot _slot = QORColorPathElement::FirstSlot;
  bool _isMultiColor = false;
  bool _isAmongHighlighted;
};
