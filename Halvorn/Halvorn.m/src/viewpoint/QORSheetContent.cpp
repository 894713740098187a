/*
 * Gathers what lies on a sheet as items and finds the scale at which all of it can be seen. Each
 * item has a part that scales with the sheet and a room in pixels that does not. Add walks down
 * the bags and files texts and boxes, GetRange joins the items for one scale, and FitScale tries
 * scales through GetRange. Everything must be added before FitScale is asked, which may also
 * change the items for good.
 */
#include "viewpoint/QORSheetContent.h"

#include <algorithm>
#include <limits>

#include "geometry/QOR3x3Matrix.h"
#include "graph/QORBagNesting.h"
#include "primitives/QORAnnotationFontScope.h"
#include "primitives/QORTextPlace.h"
#include "reps/QORPlainReps.h"
#include "twod/ConvertRTL.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DBagRep.h"

void QORSheetContent::Add(const QOR2DBoundingBox& box) {
  // The lines along the rim are seen, too.
  constexpr double Rim = 1;
  // A box with 5 mm at 4 pixels per mm gets 20 pixels on each side; one with 0 mm still gets 1.
  const double room = std::max(double{box.GetSizeMM()} * _pixelsPerMM, Rim);
  _items.push_back({{{box.xmin, box.xmax}, {box.ymin, box.ymax}}, {room, room}, {room, room}, false});
}

void QORSheetContent::Add(QOR2DRep& rep, const QOR3x3Matrix& toSheet, double pixelsPerUnit) {
  QOR2DBoundingBox box = rep.GetBoundsOf(QORContent::Shown);
  if (!box.HasVolume()) return;
  const QORBagNesting nesting;
  // Only a box with a size in millimetres is worth opening, as its parts may need different room.
  // Other bags, and those nested too deep, count as one.
  if (box.GetSizeMM() > 0 && QORIsExactly<QOR2DBagRep>(rep) && !nesting.IsTooDeep()) {
    auto& bag = static_cast<QOR2DBagRep&>(rep);
    const QOR3x3Matrix inner = bag.GetMatrix() ? *bag.GetMatrix() * toSheet : toSheet;
    for (QORRep* const child : *bag.GetChildren())
      if (!child->IsHidden()) Add(static_cast<QOR2DRep&>(*child), inner, pixelsPerUnit);
  } else if (!AddText(rep, toSheet, pixelsPerUnit)) {
    Add(box *= toSheet);
  }
}

bool QORSheetContent::AddText(QOR2DRep& rep, const QOR3x3Matrix& toSheet, double pixelsPerUnit) {
  const auto* const gp = QORSysDynamicCast<QOR2DAnnotationTextGP>(rep.GetGeomElement(0));
  // A rep with a second element is more than a text, and goes back to Add to be taken as a box.
  if (!gp || rep.GetGeomElement(1)) return false;
  const float* position;
  const char* text;
  QORAnchorPoint anchor;
  float modelHeight;
  int option, style, size;
  gp->Get(&position, &text, &anchor, &modelHeight, &option);
  gp->GetAnnotationTextFont(style, size);
  const QORAnnotationFontScope scope(style, size);
  const QORCharacterFont& fonts = QORCharacterFont::GetShared();
  const int font = fonts.GetAnnotationFontIndex(modelHeight, static_cast<float>(1 / pixelsPerUnit));
  int width = gp->GetText().GetLengthInChar(), height = 3, descent = 0;  // of the bar that shows a tiny one
  if (font != QORCharacterFont::TooSmall)
    fonts.GetStringSize(ConvertRTL(gp->GetText()), &width, &height, &descent, font);
  const QORMathPoint2Df at = toSheet * QORMathPoint2Df(position[0], position[1]);
  const double left = QORGetTextLeft(anchor, width), below = QORGetTextBelow(anchor, height, descent);
  // The text is a point on the sheet, and all its extent is room. With a width of 40 and 10 of it
  // left of the point, 11 pixels go before and 31 behind, one of them spare on each side.
  _items.push_back(
      {{{at.x, at.x}, {at.y, at.y}}, {left + 1, below + 1}, {width - left + 1, height - below + 1}, true});
  return true;
}

auto QORSheetContent::GetRange(int axis, double pixelsPerUnit) const -> Range {
  // Without items the range stays upside down, and FitScale then finds that any scale fits.
  Range all{std::numeric_limits<double>::infinity(), -std::numeric_limits<double>::infinity()};
  for (const Item& item : _items) {
    // 20 pixels cover 5 units at 4 pixels a unit, but 10 units at 2.
    all.low = std::min(all.low, item.sides[axis].low - item.roomBefore[axis] / pixelsPerUnit);
    all.high = std::max(all.high, item.sides[axis].high + item.roomBehind[axis] / pixelsPerUnit);
  }
  return all;
}

double QORSheetContent::FitScale(int axis, double pixelsPerUnit, double pixels) {
  const auto fits = [&](double scale) {
    const Range range = GetRange(axis, scale);
    return (range.high - range.low) * scale <= pixels;
  };
  if (fits(pixelsPerUnit)) return pixelsPerUnit;
  constexpr double LeastOfDrawing = 0.5;
  if (!std::ranges::all_of(_items, &Item::isText) && !fits(LeastOfDrawing * pixelsPerUnit)) {
    for (Item& item : _items)
      if (item.isText) item.roomBefore[axis] = item.roomBehind[axis] = 0;
    if (fits(pixelsPerUnit)) return pixelsPerUnit;
  }
  constexpr double Least = 0.1;  // in a window that has no room for the texts alone
  constexpr int Steps = 30;
  // Keeps `low` at a scale that fits once one was found. Thirty halvings leave less than a
  // billionth of the given scale between the two; if none fits, the tenth comes back.
  double low = Least * pixelsPerUnit, high = pixelsPerUnit;
  for (int i = 0; i < Steps; ++i) {
    const double middle = (low + high) / 2;
    (fits(middle) ? low : high) = middle;
  }
  return low;
}
