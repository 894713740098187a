#pragma once

#include "primitives/QORIGPVisitor.h"

// Finds out whether the primitives that it visits are all of one kind.
class vCustomRepGPKindVisitor final : public QORGPDefaultVisitor {
 public:
  enum Kind : int { Mixed = -1, Nothing = 0, Faces = 1, Lines = 2, Markers = 3 };

  // Mixed also stands for any other kind.
  Kind GetKind() const { return _kind; }

  void VisitGraphicPrimitive(const QORGraphicPrimitive&) override { Meet(Mixed); }
  void Visit3DBoundingGP(const QOR3DBoundingGP&) override { Meet(Faces); }
  void Visit3DEdgeGP(const QOR3DEdgeGP&) override { Meet(Lines); }
  void Visit3DLineGP(const QOR3DLineGP&) override { Meet(Lines); }
  void Visit3DIndexedLineGP(const QOR3DIndexedLineGP&) override { Meet(Lines); }
  void Visit3DMarkerGP(const QOR3DMarkerGP&) override { Meet(Markers); }

 private:
  void Meet(Kind kind) { _kind = _kind == Nothing || _kind == kind ? kind : Mixed; }

  Kind _kind = Nothing;
};
