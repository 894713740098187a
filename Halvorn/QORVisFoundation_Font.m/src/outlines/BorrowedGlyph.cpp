/*
 * Lets stroke and outline fonts show glyphs of an OpenType font in place of characters they lack.
 * Borrow looks a glyph up by character and style and wraps it in a Loan, which holds a reference
 * to the glyph and the scale between the two fonts. The two glyph classes keep a copy of the Loan
 * and take their bounds from it. Shapes are not stored here: whenever they are to be added, they
 * are asked from the lender's glyph and appended in scaled form.
 */
#include "outlines/BorrowedGlyph.h"

#include <cmath>

#include "opentype/QOROpenTypeFont.h"
#include "outlines/OutlineGlyph.h"
#include "outlines/QORStrokeFont.h"

namespace {

// The shapes of the other font, brought into the units of this one.
class Loan {
 public:
  Loan(QOROpenTypeGlyph& glyph, const QORFont& font) : _glyph(glyph) {
    // The scale makes capitals equally high: 21 here and 700 in the other font give 0.03. A height
    // of 0 or less can't be divided by, and leaves the scale at 1. The Loan keeps nothing else of
    // the borrowing font.
    const int height = glyph.GetFont()._fontMetrics[1];
    if (height > 0) _scale = static_cast<float>(font._fontMetrics[1]) / static_cast<float>(height);
  }

  void SetBounds(GlyphBoundsAccumulator& bounds) const {
    const QOROpenTypeGlyph::Metrics metrics = _glyph.GetOpenTypeGlyphMetrics();
    // Bounds are whole numbers and get rounded, while the shapes are drawn with the exact scale,
    // so the two may differ by up to half a unit.
    const auto scale = [&](int value) { return static_cast<int>(std::lround(_scale * value)); };
    bounds.code = _glyph.GetGlyphCodeChar();
    bounds.top = scale(metrics.top), bounds.bottom = scale(metrics.bottom);
    bounds.right = scale(metrics.advance), bounds.left = 0;
  }
  // With the origin moved to the right by so much.
  template <class Shapes>
  void Append(const Shapes& shapes, int origin, const float* offset, const float* matrix, Shapes& out) const {
    const float scaled[] = {matrix[0] * _scale, matrix[1] * _scale, matrix[2] * _scale, matrix[3] * _scale};
    const auto x = static_cast<float>(origin);
    // The origin is already in units of the borrowing font, so it goes through the unscaled
    // matrix; only the shapes need _scale. With offset x 10, matrix[0] 2 and origin -5, the shapes
    // start at 10 - 10 = 0.
    const float start[] = {offset[0] + x * matrix[0], offset[1] + x * matrix[2]};
    out.Append(shapes, start, scaled);
  }
  const QOR2DGeomTextPolylineList& GetLines() const { return _glyph.GetGlyphPolylineList(); }
  const QOR2DGeomTextTriPrimitiveList& GetTriangles() const { return _glyph.GetGlyphTriPrimitiveList(); }

 private:
  QOROpenTypeGlyph& _glyph;
  float _scale = 1;
};

class BorrowedStrokes final : public QORStrokeGlyph {
 public:
  explicit BorrowedStrokes(const Loan& loan) : _loan(loan) {
    loan.SetBounds(*this);
    // SetBounds leaves the full width in right, so left must be taken from it before right is
    // moved. A width of 15 gives -7 and 8, which are still 15 apart.
    left = -right / 2;  // strokes are centred
    right += left;
    isBorrowed = true;
  }
  void AddPolylines(const float* offset, const float* matrix, QOR2DGeomTextPolylineList& out) const override {
    // Passing left as the origin moves the lines by the same amount as the bounds, so they stay
    // together.
    _loan.Append(_loan.GetLines(), left, offset, matrix, out);
  }

 private:
  const Loan _loan;
};

class BorrowedOutline final : public OutlineGlyph {
 public:
  explicit BorrowedOutline(const Loan& loan) : OutlineGlyph(0, nullptr), _loan(loan) {
    loan.SetBounds(*this);
  }
  void AddPolylines(const float* offset, const float* matrix, QOR2DGeomTextPolylineList& out) const override {
    // Outlines are not centred; they keep the lender's origin, in line with the left bound of 0.
    _loan.Append(_loan.GetLines(), 0, offset, matrix, out);
  }
  void AddTriangles(const float* offset, const float* matrix,
                    QOR2DGeomTextTriPrimitiveList& out) const override {
    _loan.Append(_loan.GetTriangles(), 0, offset, matrix, out);
  }

 private:
  const Loan _loan;
};

template <class Glyph, class Base>
std::unique_ptr<Base> Borrow(const QORFont& font, char16_t code) {
  // The lender is looked up in the style of the font that lacks the character. Finding none is no
  // error: null goes on to the caller.
  QOROpenTypeGlyph* const glyph = QOROpenTypeFont::sFindGlyph(code, font.GetFontStyle());
  return glyph ? std::make_unique<Glyph>(Loan(*glyph, font)) : nullptr;
}

}  // namespace

std::unique_ptr<QORStrokeGlyph> BorrowStrokes(const QORFont& font, char16_t code) {
  return Borrow<BorrowedStrokes, QORStrokeGlyph>(font, code);
}

std::unique_ptr<OutlineGlyph> BorrowOutline(const QORFont& font, char16_t code) {
  return Borrow<BorrowedOutline, OutlineGlyph>(font, code);
}
