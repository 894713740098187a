/*
 * Lays out a text glyph by glyph, in 64ths of a sample. Next places one glyph at the pen, and
 * Advance moves the pen on only when the following glyph is known. Finish stores the end of the
 * text in the extra last entry of _glyphs. GetPosition fills in missing places on demand through
 * CalculateTo and MoveTo.
 */
#include "texturefonts/QORFreeTypePen.h"

#include <algorithm>

#include "texturefonts/QORFreeTypeFace.h"

namespace {

constexpr int Sample = 64;

bool IsUpright(int direction) {
  return direction == QORFreeTypePen::Upwards || direction == QORFreeTypePen::UpwardsInOrder;
}

// The nearest place where a pixel begins.
int SnapToPixel(int position, int samples) {
  // With 3 samples to a pixel, a position of 320 is sample 5; 5 + 1 = 6 begins a pixel, so the
  // result is 384. Sample 4 gives 5 and goes back to 3.
  const int sample = (position >> 6) + samples / 2;
  return (sample - sample % samples) * Sample;
}

}  // namespace

QORFreeTypePen::QORFreeTypePen(const QORFreeTypeFace* face, const QORUnicodeString& text)
    : _face(face), _text(text), _glyphs(static_cast<size_t>(text.GetLengthInChar()) + 1) {
  if (_face) _face->GetGlobalMetrics(&_metrics);
}

bool QORFreeTypePen::Next(int direction) {
  const bool isBackward = direction == Upwards || direction == ReversedRightwards;
  const auto getIndex = [&](size_t step) { return isBackward ? GetLength() - 1 - step : step; };
  if (!_face) return false;
  if (_next == GetLength()) {
    if (!_standsAtNext) Finish(direction, _glyphs[getIndex(_next - 1)].advance);
    return false;
  }
  const size_t index = getIndex(_next);
  Glyph& glyph = _glyphs[index];
  const char32_t character = GetCharacter(index);
  if (character != QORFreeType::SecondHalf) _face->GetGlyphAdvance(character, &glyph.advance);
  // _standsAtNext means that the pen is there already, as after MoveTo. Otherwise it moves now,
  // since kerning needs both glyphs.
  if (!_standsAtNext) Advance(direction, getIndex(_next - 1), index);
  _standsAtNext = false;
  _widest = std::max(_widest, glyph.advance.x);
  glyph.position = _pen;
  _placed = std::max(_placed, ++_next);
  return true;
}

void QORFreeTypePen::Advance(int direction, size_t from, size_t to) {
  const QORFreeType::GlyphAdvance& last = _glyphs[from].advance;
  if (IsUpright(direction)) {
    if (GetCharacter(std::max(from, to)) == QORFreeType::SecondHalf) return;
    // Characters of a column stand closer than lines, unless they fill a square.
    constexpr int closeStep = 44;
    const int square = _metrics.pixelSize * Sample;
    const int widest = std::max(last.x, _glyphs[to].advance.x) / _face->GetHorizontalSubpixels();
    // At a height of 20 and a size of 16 the step is 20 * 44 = 880, but 16 * 64 = 1024 once a
    // glyph is that wide.
    _pen.y += std::max(_metrics.height * closeStep, widest >= square ? square : 0);
    return;
  }
  int x = _pen.x + _pen.restX + last.x, y = _pen.y + _pen.restY - last.y;
  if (_face->GetKerning()) x += _face->GetKerningDistance(GetCharacter(from), GetCharacter(to));
  if (_face->GetAutoKerning())
    x += QORFreeTypeFace::GetAutoKerningDistance(last.rsbDelta, _glyphs[to].advance.lsbDelta);
  _pen = {x, y};
  if (_face->GetSubpixel() && !_face->GetSubpixelPositioning()) {
    _pen = {SnapToPixel(x, _face->GetHorizontalSubpixels()), SnapToPixel(y, _face->GetVerticalSubpixels())};
  } else if (direction == Rightwards) {
    // The pen stands on whole samples and the fraction is carried on, so rounding does not add up:
    // from 0, two advances of 100 give 64 with a rest of 36, then 192 with a rest of 8.
    const int restX = x & (Sample - 1), restY = y & (Sample - 1);
    _pen = {x - restX, y - restY, restX, restY};
  }
}

void QORFreeTypePen::Finish(int direction, const QORFreeType::GlyphAdvance& last) {
  _pen = {_pen.x + _pen.restX + (IsUpright(direction) ? _widest : last.x), _pen.y + _pen.restY - last.y};
  _glyphs.back().position = _pen;
  _standsAtNext = true;
  _placed = _glyphs.size();
}

void QORFreeTypePen::MoveTo(size_t index) {
  // The length itself stands for the end of the text. Without a face Next places nothing, so the
  // loop below must not start.
  index = std::min(index, GetLength());
  while (_placed <= index && _face && GetLength() > 0) Next(Rightwards);
  _next = index;
  _pen = _glyphs[index].position;
  _standsAtNext = true;
}

void QORFreeTypePen::SetPos(int x, int y) {
  _pen = {x, y};
}

void QORFreeTypePen::CalculateTo(size_t index) {
  // Put back at the end, so that asking for a position does not disturb a loop over Next.
  const size_t next = _next;
  const bool stoodAtNext = _standsAtNext;
  const Position pen = _pen;
  // From the last glyph that has a place, or each would be placed anew.
  if (_placed > _next) MoveTo(_placed - 1);
  MoveTo(index);
  _next = next;
  _standsAtNext = stoodAtNext;
  _pen = pen;
}

const QORFreeTypePen::Position& QORFreeTypePen::GetPosition(size_t index) {
  static constexpr Position none;
  if (index > GetLength()) return none;
  if (_placed <= index) CalculateTo(index);
  return _glyphs[index].position;
}

int QORFreeTypePen::ToPixelX(int x) const {
  // Divides by the samples first: with 3 of them, 384 / 3 = 128, which is pixel 2.
  return _face ? x / _face->GetHorizontalSubpixels() >> 6 : 0;
}

int QORFreeTypePen::ToPixelY(int y) const {
  return _face ? y / _face->GetVerticalSubpixels() >> 6 : 0;
}
