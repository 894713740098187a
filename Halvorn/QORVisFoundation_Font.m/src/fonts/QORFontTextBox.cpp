// Measures texts.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>

#include "Math/QORMathConstant.h"
#include "System/QORLetterMarks.h"
#include "System/QORMutex.h"
#include "System/QORReportsAfterLock.h"
#include "fonts/FontFormats.h"
#include "fonts/QOR2DGeomText.h"
#include "fonts/QORFont.h"
#include "outlines/OutlineGlyph.h"
#include "outlines/QOROutlineFont.h"
#include "outlines/QORStrokeFont.h"
#include "twod/QOR2DGeometricTextGP.h"

using Attributes = QOR2DGeomTextAttributeSet;

namespace {

// A unit vector for an angle in radians. It is kept in double, and From rounds to float only once
// the point has been moved; a negative distance moves backwards.
struct Direction {
  explicit Direction(double angle) : x(std::cos(angle)), y(std::sin(angle)) {}
  QORMathPoint2Df From(const QORMathPoint2Df& point, double distance) const {
    return QORMathPoint2Df(static_cast<float>(point.x + distance * x),
                           static_cast<float>(point.y + distance * y));
  }

  double x, y;
};

// Tells the two vertical paths from the rows. In a column the heights of the cells add up and the
// widest cell counts; in a row it is the other way round.
bool IsColumn(const Attributes& attributes) {
  return attributes.textPath == Attributes::Down || attributes.textPath == Attributes::Up;
}

// Sums up the characters of a text.
class TextExtent {
 public:
  // Extents and gaps start at zero, which Add relies on when it returns early for a joined mark.
  explicit TextExtent(const Attributes& attributes, int length)
      : _attributes(attributes), _extents(static_cast<size_t>(length)), _gaps(static_cast<size_t>(length)) {}

  void Add(int place, const GlyphMeasure& measure);
  // The box without its places.
  void SetMetrics(QOR2DGeomTextBoundingBox& box) const;
  // From the start of a character's cell to that of the next one; gaps are shared.
  float GetStep(int place) const {
    float step = _extents[place];
    // Half of a gap belongs to the character before it and half to the one after. With extents of
    // 500 and gaps of 100, three characters step 550, 600 and 550, which is the total of 1700 that
    // Add sums up.
    if (place + 1 < static_cast<int>(_gaps.size())) step += _gaps[place + 1] / 2;
    return place > 0 ? step + _gaps[place] / 2 : step;
  }
  // From the start of the text to the origin of its first glyph.
  float GetFirstOffset() const { return _firstOffset; }

 private:
  const Attributes& _attributes;
  std::vector<float> _extents, _gaps;  // a gap lies before the character of its place
  float _total = 0, _halfWidth = 0, _firstOffset = 0;
  float _bottom = 0, _top = 0;  // of a column: the outer ends of its first and last character
};

// Expects the places in ascending order from 0: the first character sets the bounds, later ones
// widen or replace them. All results are scaled, while the cell comes in font units.
void TextExtent::Add(int place, const GlyphMeasure& measure) {
  const GlyphCell& cell = measure.cell;
  const float bottom = cell.bottom * measure.scaleY, top = cell.top * measure.scaleY;
  const bool first = place == 0;
  if (measure.isCarried) {
    // A joined mark takes no room of its own. In a row it can still reach above or below the other
    // characters; in a column it changes nothing.
    if (IsColumn(_attributes)) return;
    _bottom = std::min(_bottom, bottom);
    _top = std::max(_top, top);
    return;
  }
  float gap = measure.unitHeight * _attributes.spacing;
  float extent;
  if (IsColumn(_attributes)) {
    extent = (cell.top - cell.bottom) * measure.scaleY;
    gap *= measure.scaleY;
    _halfWidth = std::max(_halfWidth, (cell.right - cell.left) * 0.5f * measure.scaleX);
    const bool down = _attributes.textPath == Attributes::Down;
    // The lower end of a column belongs to its last character when writing down and to its first
    // when writing up, and the upper end is the reverse. Overwriting at every place leaves the
    // last character's value. The top is held as the excess over the unit height, which SetMetrics
    // takes off again for the cap height.
    if (first || !down) _top = (cell.top - measure.unitHeight) * measure.scaleY;
    if (first || down) _bottom = bottom;
    if (first) _firstOffset = down ? top : 0;
  } else {
    extent = (cell.right - cell.left) * measure.scaleX;
    gap *= measure.stretchesGap ? measure.scale * _attributes.ratio : measure.scale;
    _bottom = first ? bottom : std::min(_bottom, bottom);
    _top = first ? top : std::max(_top, top);
    // Written to the left, a glyph's cell starts at its right edge, so the way to the origin is
    // measured from there.
    const int start = _attributes.textPath == Attributes::Left ? cell.right - measure.kerning : -cell.left;
    if (first) _firstOffset = start * measure.scaleX;
  }
  // A gap lies before its character, and nothing comes before the first one.
  if (first) gap = 0;
  _extents[place] = extent;
  _gaps[place] = gap;
  _total += extent + gap;
}

void TextExtent::SetMetrics(QOR2DGeomTextBoundingBox& box) const {
  box.baselineAngle = _attributes.baselineAngle;
  box.upAngle = _attributes.upAngle;
  box.bottom = _bottom;
  // The length of a column is its width, and its thickness the whole run. Two cells from -2 to 7
  // without a gap, with a unit height of 7, have a total of 18 and a bottom of -2: the top is 16,
  // the middle 7 and the cap height 16.
  if (IsColumn(_attributes)) {
    box.length = 2 * _halfWidth;
    box.middle = _bottom + _total / 2;
    box.capHeight = _bottom + _total - _top;
    box.top = _bottom + _total;
    box.thickness = _total;
  } else {
    box.length = _total;
    box.middle = _bottom + (_top - _bottom) / 2;
    box.capHeight = _attributes.height;
    box.top = _top;
    box.thickness = _top - _bottom;
  }
}

// From the anchor to the start of the text, along the base line and up.
float GetHorizontalOffset(const Attributes& attributes, float length) {
  const float offset = attributes.horizontalAnchor == 1   ? -length / 2
                       : attributes.horizontalAnchor == 2 ? -length
                                                          : 0;
  // Text written to the left starts at its right end. With a length of 10 and anchor 1 it starts
  // 10 - 5 = 5 after the anchor and ends 5 before it. A column is placed by its centre line, so
  // the same values give 5 - 5 = 0.
  if (attributes.textPath == Attributes::Left) return length + offset;
  return IsColumn(attributes) ? length / 2 + offset : offset;
}

float GetVerticalOffset(const Attributes& attributes, const QOR2DGeomTextBoundingBox& box) {
  // A column written down has its origin at the top and hangs from it; the other paths are placed
  // by a base line. Hence the two sets of offsets, both measured along the up direction.
  const bool down = attributes.textPath == Attributes::Down;
  switch (attributes.verticalAnchor) {
    case 0:
      return down ? 0 : -box.top;
    case 1:
      return down ? box.top - box.capHeight : -box.capHeight;
    case 2:
      return down ? box.thickness / 2 : -box.middle;
    case 4:
      return down ? box.thickness : -box.bottom;
    default:
      // Puts a base line on the anchor. For a downward column it is that of the last character:
      // with a top of 16 and a thickness of 18 the column starts 16 above the anchor and ends 2
      // below.
      return down ? box.top : 0;
  }
}

// The text's directions, and its corners.
struct Frame {
  Frame(const Attributes& attributes, const QOR2DGeomTextBoundingBox& box)
      : attributes(attributes), box(box), baseline(attributes.baselineAngle), up(attributes.upAngle) {}

  Direction GetLine() const {
    switch (attributes.textPath) {
      case Attributes::Down:
        return Direction(attributes.upAngle + QORPI);
      case Attributes::Left:
        return Direction(attributes.baselineAngle + QORPI);
      case Attributes::Up:
        return up;
      default:
        return baseline;
    }
  }
  // Starts of the lines along the bottom, the middle and the top of the cells.
  void GetStarts(QORMathPoint2Df starts[3]) const {
    const QORMathPoint2Df& origin = box.boxOrigin;
    if (!IsColumn(attributes)) {
      starts[0] = up.From(origin, box.bottom);
      starts[1] = up.From(origin, box.middle);
      starts[2] = up.From(origin, box.top);
      return;
    }
    // An upward column begins at the lower edge of its first cell, not at the base line where its
    // origin is. A downward one has its origin at the edge already.
    starts[1] = attributes.textPath == Attributes::Up ? up.From(origin, box.bottom) : origin;
    starts[0] = baseline.From(starts[1], -box.length);
    starts[2] = baseline.From(starts[1], box.length);
  }
  void GetOutline(QORMathPoint2Df outline[5]) const {
    const QORMathPoint2Df& origin = box.boxOrigin;
    float width = box.length, height = box.capHeight;
    QORMathPoint2Df start = origin;
    if (attributes.textPath == Attributes::Left) width = -width;
    if (attributes.textPath == Attributes::Down) {
      start = baseline.From(origin, width / 2);
      outline[0] = start;
      outline[1] = up.From(start, -box.thickness);
      outline[2] = baseline.From(outline[1], -width);
      outline[3] = baseline.From(start, -width);
    } else if (attributes.textPath == Attributes::Up) {
      start = baseline.From(up.From(origin, box.bottom), -width / 2);
      outline[0] = start;
      outline[1] = up.From(start, box.thickness);
      outline[2] = baseline.From(outline[1], width);
      outline[3] = baseline.From(start, width);
    } else {
      outline[0] = start;
      outline[1] = baseline.From(start, width);
      outline[2] = up.From(outline[1], height);
      outline[3] = up.From(start, height);
    }
    // Repeats the first corner, so that the five points draw a closed line.
    outline[4] = start;
  }

  const Attributes& attributes;
  // A reference, since the frame is built before boxOrigin is known. GetStarts and GetOutline may
  // be called only after that has been set.
  const QOR2DGeomTextBoundingBox& box;
  const Direction baseline, up;
};

// The lines end up with callers who free them with std::free, so they come from malloc and need
// this deleter instead of delete.
struct Free {
  void operator()(float* block) const { std::free(block); }
};
using Line = std::unique_ptr<float, Free>;

// Resets the box first, so that nothing from an earlier text stays in it, and puts both origins on
// the anchor.
void SetEmpty(const Attributes& attributes, QOR2DGeomTextBoundingBox& box) {
  box = {};
  box.textOrigin = box.boxOrigin = QORMathPoint2Df(attributes.x, attributes.y);
  box.upAngle = 90;
  box.boundingBox = QOR2DBoundingBox(0, 0, 0, 0);
}

}  // namespace

void QORFont::InitTextShow(const char16_t*, int) {}

void QORFont::InitTextShow(const QORUnicodeString&) {}

// Has nothing to do here. It is called with the joined text before any character is measured, so
// glyphs made ready at this point are found by MeasureCharacter.
void QORFont::PrepareGlyphs(const char16_t*, int) {}

// Fills in the cell only, and only if it finds one. A code without a usable entry takes that of
// the replacement character; if this fails too, the cell keeps what the caller put there, which is
// the font's usual cell.
void QORFont::MeasureCharacter(char16_t code, const Attributes&, GlyphMeasure& measure) {
  const auto* entry = static_cast<const GlyphTableEntry*>(_glyphs[code]);
  if (!entry || (entry->top == GlyphTableEntry::NoMetrics && !entry->description)) {
    entry = static_cast<const GlyphTableEntry*>(_glyphs[_replacementCode]);
  }
  if (!entry) return;
  const auto* const outline = dynamic_cast<const QOROutlineFont*>(this);
  // The outline's own box goes before the metrics of the table, unless the font asks for its
  // metrics to be used.
  if (const OutlineGlyph* const glyph = entry->description; glyph && outline && !outline->GlyphsFromMetrics) {
    measure.cell = {glyph->top, glyph->bottom, glyph->right, glyph->left};
  } else if (entry->top != GlyphTableEntry::NoMetrics) {
    measure.cell = {entry->top, entry->bottom, entry->right, entry->left};
  }
}

bool QORFont::HasBeside(char16_t, char16_t other) {
  return _glyphs[other] != nullptr;
}

// The result must have as many characters as the text, because the caller goes on using the old
// length and positions. A mark that went into its letter leaves QORJoinedMark in its place.
std::u16string QORFont::JoinMarks(std::u16string_view text) {
  std::u16string joined(text);
  QORJoinMarks(joined, [this](char16_t letter, char16_t whole) { return HasBeside(letter, whole); });
  return joined;
}

void QORFont::MeasureCharacters(std::u16string_view text, const Attributes& attributes,
                                std::span<GlyphMeasure> measures) {
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == QORJoinedMark && i > 0) {
      // Copies the letter's measure, which works for several marks in a row too. A mark at the
      // very start has no letter and is measured like any other character.
      measures[i] = measures[i - 1];
      measures[i].isCarried = true;
    } else {
      MeasureCharacter(text[i], attributes, measures[i]);
    }
  }
}

void QORFont::Compute2DGeomTextBoundingBox(QORUnicodeString text, Attributes attributes,
                                           QOR2DGeomTextBoundingBox& box) {
  float *bottomLine = nullptr, *middleLine = nullptr, *topLine = nullptr;
  Compute2DGeomTextBoundingBox(text.GetLengthInChar(), text.ConvertToUCChar(), attributes, box, bottomLine,
                               middleLine, topLine);
  std::free(bottomLine);
  std::free(middleLine);
  std::free(topLine);
}

void QORFont::Compute2DGeomTextBoundingBox(int length, const char16_t* text, Attributes attributes,
                                           QOR2DGeomTextBoundingBox& box, float*& bottomLine,
                                           float*& middleLine, float*& topLine) {
  // Measuring prepares glyphs, which the texts of all threads share.
  const QORReportingLock lock(s_MutexForQORFont);
  // This value stands for no chosen version. It is resolved before the font is looked up, and the
  // other font gets the resolved number.
  if (attributes.fontVersion == 0xFFFFFFFF) attributes.fontVersion = QOR2DGeometricTextGP::GetTextVersion();
  // The call on the other font happens with the lock held and takes it again, so the mutex has to
  // let the same thread in twice.
  if (QORFont* const other = GetFontForVersion(this, attributes.fontVersion); other && other != this) {
    other->Compute2DGeomTextBoundingBox(length, text, attributes, box, bottomLine, middleLine, topLine);
    return;
  }
  // Returns without touching the lines; callers set their pointers to null beforehand so that they
  // can free them in any case.
  if (length < 1 || !text) {
    SetEmpty(attributes, box);
    return;
  }
  // A text has one border more than it has characters, with two floats for each: 3 characters need
  // 4 points, or 8 floats.
  const size_t lineSize = sizeof(float) * 2 * (static_cast<size_t>(length) + 1);
  Line lines[3];
  for (Line& line : lines) {
    line.reset(static_cast<float*>(std::malloc(lineSize)));
    if (!line) return;
  }

  const std::u16string joined = JoinMarks({text, static_cast<size_t>(length)});
  PrepareGlyphs(joined.data(), length);
  const auto* const stroke = dynamic_cast<const QORStrokeFont*>(this);
  // With 1 every glyph keeps its own width; other values give all of them the width of the font's
  // usual cell. An override in the font counts only for stroke fonts, and other fonts that have
  // one get 1.
  const int pitch = _fontTextOverride == 0xFFFF ? attributes.pitchMode : stroke ? _fontTextOverride : 1;
  TextExtent extent(attributes, length);
  const int16_t* const cell = _fontMetrics;
  const GlyphMeasure usual{{cell[0], cell[2], cell[3], cell[4]},
                           attributes.scaleX,
                           attributes.scaleY,
                           attributes.scale,
                           cell[1],
                           false};
  std::vector<GlyphMeasure> measures(static_cast<size_t>(length), usual);
  MeasureCharacters(joined, attributes, measures);
  for (int i = 0; i < length; ++i) {
    GlyphMeasure& measure = measures[static_cast<size_t>(i)];
    if (pitch != 1 && !measure.isCarried) {
      measure.cell.right = cell[3], measure.cell.left = cell[4];
      // A lone apostrophe is stretched to at least the height of the usual cell.
      if (length == 1 && text[0] == u'\'') {
        measure.cell.top = std::max<int>(measure.cell.top, cell[0]);
        measure.cell.bottom = std::min<int>(measure.cell.bottom, cell[2]);
      }
      if (stroke) {
        const char16_t code = stroke->GetGlyph(joined[i]) ? joined[i] : _replacementCode;
        stroke->SetFixedWidth(code, stroke->GetGlyph(code), measure.cell);
      }
    }
    extent.Add(i, measure);
  }
  extent.SetMetrics(box);

  const Frame frame(attributes, box);
  const QORMathPoint2Df anchor(attributes.x, attributes.y);
  // Needs the metrics from SetMetrics, and the starts of the lines below need this origin.
  box.boxOrigin = frame.up.From(frame.baseline.From(anchor, GetHorizontalOffset(attributes, box.length)),
                                GetVerticalOffset(attributes, box));
  const Direction line = frame.GetLine();
  QORMathPoint2Df points[3];
  frame.GetStarts(points);
  // The loop moves the points on to the end of the text, and the bounding box needs both ends.
  const QORMathPoint2Df firstBottom = points[0], firstTop = points[2];
  for (int k = 0; k <= length; ++k) {
    for (int i = 0; i < 3; ++i) {
      lines[i].get()[2 * k] = points[i].x;
      lines[i].get()[2 * k + 1] = points[i].y;
      // The last border is only stored: there is no character after it whose step could be asked
      // for.
      if (k < length) points[i] = line.From(points[i], extent.GetStep(k));
    }
  }
  frame.GetOutline(box.outline);
  box.boundingBox = QOR2DBoundingBox(firstBottom.x, firstTop.x, firstBottom.y, firstTop.y);
  box.boundingBox += QOR2DBoundingBox(points[0].x, points[2].x, points[0].y, points[2].y);

  // Outlines start at their origin; strokes are centred on it. Fonts that lay out whole texts from right to
  // left start with a step back.
  float offset = extent.GetFirstOffset();
  if (GetTextLayout() != GlyphByGlyph && attributes.textPath == Attributes::Left) offset *= 2;
  if (!stroke && !IsColumn(attributes) && attributes.textPath != Attributes::Left) offset = 0;
  box.textOrigin = line.From(box.boxOrigin, offset);

  // The caller takes over the lines at the very end, so it gets either all three or none.
  bottomLine = lines[0].release();
  middleLine = lines[1].release();
  topLine = lines[2].release();
}

// Finds the characters between two points of a window and gives two lines that run beside them.
// The window holds the start point, the end point and the distances of both lines from the middle
// of the text. The caller frees the lines with std::free and must expect null.
void QORFont::ComputeTextApplicativeMetrics(int& first, int& last, float*& lineA, float*& lineB,
                                            QORUnicodeString text, Attributes& attributes,
                                            const float* window) {
  const int length = text.GetLengthInChar();
  lineA = lineB = nullptr;
  first = last = 0;
  if (length == 0) {
    // Two points for each line, all zero, which agrees with the usual count of last - first + 2
    // when both are 0.
    lineA = static_cast<float*>(std::calloc(4, sizeof(float)));
    lineB = static_cast<float*>(std::calloc(4, sizeof(float)));
    return;
  }
  constexpr float noWindow[6] = {};
  if (!window) window = noWindow;
  const QORMathPoint2Df start(window[0], window[1]), end(window[2], window[3]);

  QOR2DGeomTextBoundingBox box;
  float *bottom = nullptr, *middle = nullptr, *top = nullptr;
  Compute2DGeomTextBoundingBox(length, text.ConvertToUCChar(), attributes, box, bottom, middle, top);
  const Line lines[] = {Line(bottom), Line(middle), Line(top)};
  if (!middle) return;

  // The lines lie on the side where the characters' tops are.
  const double quarter =
      std::sin(double{attributes.upAngle} - attributes.baselineAngle) > 0 ? QORPI / 2 : -QORPI / 2;
  double sideAngle = attributes.baselineAngle + quarter;
  if (attributes.textPath == Attributes::Down || attributes.textPath == Attributes::Up) {
    // Columns run along the up direction, so their side is a quarter turn from that and not from
    // the base line.
    sideAngle = attributes.upAngle - quarter;
  }
  const Direction line = Frame(attributes, box).GetLine(), side(sideAngle);
  // How far border k lies past a point, measured along the writing direction; negative before it.
  const auto distance = [&](int k, const QORMathPoint2Df& from) {
    return (middle[2 * k] - from.x) * line.x + (middle[2 * k + 1] - from.y) * line.y;
  };
  int k = 0;
  while (k < length && distance(k, start) <= 0) ++k;
  // Border k is the first one past the start, so character k - 1 holds the start, and one more is
  // kept as a margin. With 5 characters of width 10 and a start at 25, k is 3 and first is 1.
  first = std::max(k - 2, 0);
  for (k = length; k > 0 && distance(k, end) >= 0;) --k;
  // Here character k holds the end, again with one more as a margin: for an end at 35, k is 3 and
  // last is 4.
  last = std::min(length - 1, k + 1);

  const int count = last - first + 2;
  // An end far enough before the start leaves no points, and both lines stay null.
  if (count <= 0) return;
  lineA = static_cast<float*>(std::malloc(sizeof(float) * 2 * static_cast<size_t>(count)));
  lineB = static_cast<float*>(std::malloc(sizeof(float) * 2 * static_cast<size_t>(count)));
  if (!lineA || !lineB) return;
  for (int i = 0; i < count; ++i) {
    const float* const border = middle + 2 * (first + i);
    // The outer points are those of the window itself, so the lines stop there and not at the
    // borders of characters.
    const QORMathPoint2Df base = i == 0           ? start
                                 : i == count - 1 ? end
                                                  : QORMathPoint2Df(border[0], border[1]);
    const QORMathPoint2Df a = side.From(base, window[4]), b = side.From(base, window[5]);
    lineA[2 * i] = a.x, lineA[2 * i + 1] = a.y;
    lineB[2 * i] = b.x, lineB[2 * i + 1] = b.y;
  }
}
