#include "graph/QORImposedLook.h"

using Set = QORGraphicAttributeSet;

namespace {

constexpr uint32_t ColorIndex = 0xFFu << 24, RGB = 0xFFFFFF00, Alpha = 0xFF;

// Takes over the fields that the kinds stand for.
void Take(int kinds, const Set& from, Set& into) {
  uint32_t first = 0, second = 0;
  if (kinds & QORImposedLook::Colors) first |= ColorIndex, second |= RGB;
  if (kinds & QORInheritAlpha) first |= Set::Transparent, second |= Alpha;
  const uint32_t rgba = from.GetColor() == Set::RGBAColor ? from.GetSecondWord() : from.GetAlpha();
  into = {(into.GetFirstWord() & ~first) | (from.GetFirstWord() & first),
          (into.GetSecondWord() & ~second) | (rgba & second)};
  if (kinds & QORInheritThickness) into.TakeThickness(from.GetThickness());
  if (kinds & QORInheritLineType) into.SetLineType(from.GetLineType());
}

}  // namespace

void QORImposedLook::Add(const Set& imposing, int added) {
  // The 2D mode lowlights what lies beside its plane. A rep in another look has all below it share that.
  if (added & QORInherit2DMode && !imposing.GetLowlightMode()) {
    QORImposedLook look;
    look.Add(imposing, QORInheritColor);
    look.held = Colors | Lowlight | QORInheritHighlight;
    Replace(look.held, look);
    added &= ~QORInherit2DMode;
  }
  const int fresh = AddLowlight(added, imposing) & (AllKinds | Lowlight) & ~(kinds | held);
  Take(kinds & Colors ? fresh & ~Colors : fresh, imposing, attributes);
  kinds |= fresh;
}

void QORImposedLook::Replace(int replaced, const QORImposedLook& by) {
  const auto choose = [replaced](int own, int other) { return (own & ~replaced) | (other & replaced); };
  Take(replaced, by.attributes, attributes);
  kinds = choose(kinds, by.kinds);
  held = choose(held, by.held);
}

Set QORImposedLook::Apply(const Set& own, bool isEdgeOnFaces) const {
  constexpr unsigned ShowsThrough = 239;  // the colour of marked points
  constexpr Set Black(Set::RGBAColor << 24, 255);
  if (kinds == QORInheritNothing) return own;
  // A colour of the table has an alpha only where the element is transparent.
  const bool hasAlpha = own.GetColor() == Set::RGBAColor || own.GetTransparentMode();
  Set shown(own.GetFirstWord(), hasAlpha ? own.GetSecondWord() : own.GetSecondWord() | Alpha);
  if (own.GetColor() == ShowsThrough) {
    Take(kinds & ~Colors, attributes, shown);
    return shown;
  }
  // What is selected shows that beside the plane of the 2D mode, too.
  if (kinds & QORInherit2DMode && !(kinds & QORInheritHighlight)) {
    shown.SetLowlightMode(1);
    shown.SetHighlightMode(0);
  } else {
    if (kinds & Colors)
      Take(QORInheritColor, kinds & QORInheritASMColor && isEdgeOnFaces ? Black : attributes, shown);
    if (kinds & Lowlight) shown.SetLowlightMode(1);
    if (kinds & QORInheritHighlight) shown.SetHighlightMode(1), shown.SetLowlightMode(0);
  }
  Take(kinds & ~Colors, attributes, shown);
  return shown;
}
