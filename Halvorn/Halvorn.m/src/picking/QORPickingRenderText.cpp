// How the picking render tests geometric texts.

#include <algorithm>
#include <cmath>

#include "geometry/QOR3DBoundingSphere.h"
#include "picking/QORPickingRender.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DPixelSize.h"

namespace {

// The id holds the caret above the low 16 bits and the character in them: character 3 with the
// caret after it gives 4 * 65536 + 3 = 262147. Characters from 65536 on would run into the caret.
constexpr int CaretShift = 16;

// Whether a point lies on the same side as the middle, for each side.
bool IsInQuadrangle(const QORMathPoint2D& point, const QORMathPoint2D (&corners)[4],
                    const QORMathPoint2D& middle) {
  for (int i = 0; i < 4; ++i) {
    const QORMathVector2D side = corners[(i + 1) % 4] - corners[i];
    const double inwards = side ^ (middle - corners[i]);
    // Dividing by the middle's own value makes the test independent of the way the corners turn. A
    // point on a side gives 0 and counts as inside. A side that runs through the middle, or a
    // value that isn't a number, refuses the point.
    if (!(inwards != 0 && (side ^ (point - corners[i])) / inwards >= 0)) return false;
  }
  return true;
}

}  // namespace

void QORPickingRender::Draw2DGeometricText(QOR2DGeometricTextGP& gp) {
  if (_skipDepth) return;
  if (gp.GetApplicativePickingRectangle()) return PickCharacter(gp);
  int length;
  const char16_t* text;
  QORFont* font;
  QOR2DGeomTextAttributeSet* attributes;
  QOR2DGeomTextBoundingBox* box;
  gp.Get(length, text, font, attributes, box);
  if (!font || length <= 0 || !GetUnmovedViewpoint()) return;
  const float pixel = QORGet2DPixelSize(*this, box->textOrigin);
  const float strokeWidth = 2 * pixel;  // as areas are found only under the middle of the window in space
  // Most texts of a drawing are elsewhere.
  const QOR2DBoundingBox reach = gp.GetReach(strokeWidth);
  if (IsOnSheet() ? IsOutside2DViewport(reach) : IsOutside3DViewport(QOR3DBoundingSphere(reach))) return;
  gp.ShowLetters(*this, attributes->height / pixel, strokeWidth);
}

// The rectangle counts as wider by the size of the window on each side.
void QORPickingRender::PickCharacter(const QOR2DGeometricTextGP& gp) {
  const QOR2DGeometricTextGP::PickingRectangle& rectangle = *gp.GetApplicativePickingRectangle();
  if (!IsOnSheet() || rectangle.last < rectangle.first) return;
  const Trap& trap = GetTrap();
  const auto place = [&trap](const float* line, int i) {
    const QORMathPoint point = trap.Place(QORMathPoint(line[2 * i], line[2 * i + 1], 0));
    return QORMathPoint2D(point.x, point.y);
  };
  const auto border = [&](int i) { return place(rectangle.bottomLine, i); };
  // The last character is included, so characters 4 to 6 make 3 cells, with borders 0 to 3.
  const int cells = rectangle.last - rectangle.first + 1;
  const QORMathPoint2D start = border(0), end = border(cells), cursor(trap._pickOrigin.x, trap._pickOrigin.y);
  const QORMathVector2D baseline = end - start, height = place(rectangle.topLine, cells) - end;

  // Both lengths are divisors below.
  if (!(baseline.Norm() > 0 && height.Norm() > 0)) return;
  float xmin = 0, xmax = 0, ymin = 0, ymax = 0;
  Get2DPickingSquare(&xmin, &xmax, &ymin, &ymax);
  const double margin = std::max(std::abs(xmax - xmin), std::abs(ymax - ymin));
  const QORMathVector2D along = baseline * (margin / baseline.Norm()), up = height * (margin / height.Norm());
  const QORMathPoint2D corners[] = {start - along - up, end + along - up, end + height + along + up,
                                    place(rectangle.topLine, 0) - along + up};
  if (!IsInQuadrangle(cursor, corners, start + (baseline + height) * 0.5) ||
      IsCursorOutsideClipped2DViewport())
    return;

  // The foot of the cursor on the baseline: from (0, 0) to (10, 0), a cursor at (4, 3) gives 40 /
  // 100 and so (4, 0). Because of the margin it may lie before the start or beyond the end.
  const QORMathPoint2D foot = start + baseline * ((cursor - start) * baseline / baseline.SquareNorm());
  int cell = 0;
  // The first cell also takes a foot before the start, and the last one a foot beyond the end.
  // With borders at 0, 10, 20 and 30, a foot at 14 passes border 1 and stops there, as 10 and 20
  // lie on either side of it.
  if (cells > 1 && !((border(1) - start) * (border(1) - foot) > 0)) {
    cell = 1;
    while (cell + 1 < cells && (border(cell) - foot) * (border(cell + 1) - foot) > 0) ++cell;
  }
  // The nearer border gets the caret: at 14 between 10 and 20 it stands before the character. At
  // equal distance it stands after it.
  const bool before = (border(cell) - foot).SquareNorm() < (border(cell + 1) - foot).SquareNorm();
  const auto character = static_cast<unsigned>(rectangle.first + cell), caret = character + (before ? 0 : 1);
  if (!SetPickPath(trap._pickOrigin, 2)) return;
  _current_path->SetId(static_cast<int>((caret << CaretShift) + character));
  AddPickPath();
}
