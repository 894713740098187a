#pragma once

#include "composites/QORCompClassicRep.h"

class QORRender;
class QORRepPath;
class QORRepRender;

// Measures in place of the rep, for the context of its ring: renders of exact bounding boxes ask it. Frames
// draw the rep itself, and clicks ask for a QORCompPickable.
class QOR_EXPORT QORCompRenderable : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"BE8EE10C-6F17-4269-BFDE-5B6FCFF77D6A", 1, QORTraitRawInfo::Single};
  }

  // The rep draws itself after a failure.
  virtual HRESULT Render(QORRepRender& render, int inside) = 0;
};

// Draws the rep of the classic-rep composite beside it.
class QOR_EXPORT QORCompRenderableDefaultImpl
    : public QORSGCompositeHost1NoListeners<QORCompRenderable, QORSGComposite> {
 public:
  HRESULT OnRingEvt(const QORRingEvt& event) override;
  HRESULT Render(QORRepRender& render, int inside) override;

 private:
  QORCompositeTPtr<QORCompClassicRep> _classicRep;
  std::atomic<bool> _isDrawing{false};
};

// Stops a walk over rings at the first one that can draw in place of its rep.
class QOR_EXPORT FindRenderable : public QORSGTraverse<QORCompositeTPtr<QORSGComposite>> {
 public:
  bool operator()(QORCompositeTPtr<QORSGComposite>& ring) override;
  bool IsFound() const { return _isFound; }

 private:
  bool _isFound = false;
};

// Three kinds that hosts implement. S_OK, and nothing else, means that the rep has nothing more to do.

// Draws the way to an element below the rep.
class QOR_EXPORT QORCompRenderPath : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"B5001DBB-EE45-4D16-83E6-7ACAF1B9A17F", 18, QORTraitRawInfo::Single};
  }
  virtual HRESULT RenderPath(QORRender& render, int inside, QORRepPath& path) = 0;
};

// Answers a picking render.
class QOR_EXPORT QORCompPickable : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"5B3F0C62-94D1-4C1E-A2A7-0E5D7F1C6B38", 3, QORTraitRawInfo::Single};
  }
  virtual HRESULT Pick(QORRepRender& render, int inside) = 0;
};

// Is told before the rep is drawn; its answer doesn't matter.
class QOR_EXPORT QORCompCullable : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"A94D27E3-3C58-4F0B-8E16-D2B9714CA05F", 2, QORTraitRawInfo::Single};
  }
  virtual HRESULT Cull(QORRepRender& render, int inside) = 0;
};
