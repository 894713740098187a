#pragma once

#include "Math/QORMathPoint.h"

// Axis-aligned box in single precision, held as its centre and half its size. A box without any extent is
// invalid, yet takes part in unions as the point at its centre.
class QOR_EXPORT QORAABox {
 public:
  QORAABox() = default;
  QORAABox(const QORMathPointf& min, const QORMathPointf& max, int unused);
  QORAABox(const QORMathPointf& centre, const QORMathVectorf& halfSize);

  // The corners may be given in reverse order, but on all axes or on none.
  void Set(const QORMathPointf& min, const QORMathPointf& max, int unused = 0);
  void Invalidate() { _halfSize = QORMathVectorf(); }
  bool IsValid() const { return _halfSize.x != 0 || _halfSize.y != 0 || _halfSize.z != 0; }

  const QORMathPointf& GetCenter() const { return _centre; }
  const QORMathVectorf& GetHalfSize() const { return _halfSize; }
  QORMathVectorf GetSize() const { return _halfSize * 2.0f; }
  // Corners; an extent never collapses onto the centre by rounding.
  QORMathPointf GetMin() const;
  QORMathPointf GetMax() const;

  bool IsSimilar(const QORAABox& box) const { return _centre == box._centre && _halfSize == box._halfSize; }
  // Boxes that only touch overlap.
  bool Overlap(const QORAABox& box) const;
  bool IsDisjoint(const QORAABox& box) const { return !Overlap(box); }
  // Without an overlap the common box is left unchanged.
  bool Intersect(const QORAABox& box, QORAABox& common) const;
  bool Contains(const QORAABox& box) const;
  void AddContent(const QORAABox& box);

 private:
  QORMathPointf _centre;
  QORMathVectorf _halfSize;
};
