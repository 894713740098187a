/*
 * Runs the byte code of a glyph on an operand stack and hands the lines and curves it describes to
 * the outline builder. InterpretType1CharString sets the state and starts Run, which pushes
 * numbers and gives operators to Execute; subroutines, accents and base letters enter Run again
 * one level deeper and share its pen and work budget. The pen stays in the unscaled units of the
 * font, and Place turns it into outline points. A false from Run or Execute means that the glyph
 * has ended, and it passes up through the calling subroutines.
 */
#include "outlines/CharStringInterpreter.h"

#include <algorithm>

#include "fonts/QORFontResourceError.h"
#include "outlines/QORPostScriptGlyph.h"
#include "outlines/QORType1Font.h"

namespace {

// A flex takes seven points: one of reference and three for each of its two curves.
constexpr size_t MaxOperands = 30, FlexPointCount = 7;
constexpr int MaxDepth = 30;
// Numbers and operators of a glyph. Subroutines that call one another several times could go on for ever.
constexpr int MaxWork = 1 << 16;

// The second byte behind Escape is added to 256, so it can't clash with a one-byte operator: 12 7
// becomes 263, Sbw.
enum Operator {
  HStem = 1,
  VStem = 3,
  VMoveTo = 4,
  RLineTo = 5,
  HLineTo = 6,
  VLineTo = 7,
  RRCurveTo = 8,
  ClosePath = 9,
  CallSubr = 10,
  Return = 11,
  Escape = 12,
  HSbw = 13,
  EndChar = 14,
  Ignored = 15,
  RMoveTo = 21,
  HMoveTo = 22,
  VHCurveTo = 30,
  HVCurveTo = 31,
  FirstEscape = 256,
  DotSection = FirstEscape,
  VStem3 = FirstEscape + 1,
  HStem3 = FirstEscape + 2,
  Seac = FirstEscape + 6,
  Sbw = FirstEscape + 7,
  Div = FirstEscape + 12,
  CallOtherSubr = FirstEscape + 16,
  PopResult = FirstEscape + 17,
  SetCurrentPoint = FirstEscape + 33
};

}  // namespace

// Needs _glyph. The name reported is that of the whole glyph, even if the fault lies in its accent
// or base letter.
template <class... Values>
void CharStringInterpreter::Fail(unsigned error, const Values&... values) const {
  QORThrowFontError(error, _glyph->font._fontFilePath.c_str(), _glyph->name.c_str(), values...);
}

void CharStringInterpreter::Push(double value) {
  if (_stack.size() == MaxOperands) Fail(FoInBuildCharStackFull);
  _stack.push_back(value);
}

double CharStringInterpreter::Pop() {
  if (_stack.empty()) Fail(FoInBadPushPopFlow);
  const double value = _stack.back();
  _stack.pop_back();
  return value;
}

int CharStringInterpreter::PopInteger() {
  return static_cast<int>(std::clamp(Pop(), double{INT32_MIN}, double{INT32_MAX}));
}

void CharStringInterpreter::InterpretType1CharString(const QORPostScriptGlyph& glyph) {
  _glyph = _component = &glyph;
  _context = glyph.font.GetCharStringContext(glyph.part);
  // One budget for the whole glyph, with all its subroutines and components; Run doesn't refill
  // it.
  _workLeft = MaxWork;
  Run(glyph.data, 0);
}

bool CharStringInterpreter::Run(const Bytes& code, int depth) {
  const unsigned char* at = code.data();
  const unsigned char* const end = at + code.size();
  while (at < end) {
    if (--_workLeft < 0) Fail(FoInPgmCounterStackFull);
    const int value = *at++;
    // Bytes that still belong to this item: one behind Escape and 247 to 254, four behind 255,
    // otherwise none.
    const int more = value < 32 ? value == Escape : value < 247 ? 0 : value < 255 ? 1 : 4;
    // An item cut off by the end of the bytes is dropped, and the code ends as if by Return.
    if (end - at < more) return true;
    if (value == Return) return true;
    if (value < 32) {
      if (!Execute(more ? FirstEscape + *at : value, depth)) return false;
    } else if (value < 247) {
      // One byte holds -107 to 107: 32 gives -107, 139 gives 0.
      Push(value - 139);
    } else if (value < 251) {
      // Two bytes go on from there, 108 to 1131: 250 255 gives 3 * 256 + 255 + 108 = 1131.
      Push((value - 247) * 256 + *at + 108);
    } else if (value < 255) {
      Push(-(value - 251) * 256 - *at - 108);
    } else {
      // Four bytes, highest first, in two's complement. The first is widened to unsigned, so that
      // its shift can't run into a sign bit.
      Push(static_cast<int32_t>(uint32_t{at[0]} << 24 | at[1] << 16 | at[2] << 8 | at[3]));
    }
    at += more;
  }
  return true;
}

bool CharStringInterpreter::Execute(int operation, int depth) {
  double a[6];
  // Fills from the back, as the last operand is on top: 10 20 gives a[0] = 10 and a[1] = 20.
  const auto take = [&](int count) {
    while (count-- > 0) a[count] = Pop();
  };
  switch (operation) {
    // Hints draw nothing, but their operands must leave the stack.
    case HStem:
    case VStem:
      take(2);
      return true;
    case HStem3:
    case VStem3:
      take(6);
      return true;
    case DotSection:
    case Ignored:
      return true;
    case RMoveTo:
      take(2);
      MoveBy(a[0], a[1]);
      return true;
    case HMoveTo:
      MoveBy(Pop(), 0);
      return true;
    case VMoveTo:
      MoveBy(0, Pop());
      return true;
    case RLineTo:
      take(2);
      LineBy(a[0], a[1]);
      return true;
    case HLineTo:
      LineBy(Pop(), 0);
      return true;
    case VLineTo:
      LineBy(0, Pop());
      return true;
    case RRCurveTo:
      take(6);
      CurveBy(a[0], a[1], a[2], a[3], a[4], a[5]);
      return true;
    case VHCurveTo:
      // Starts vertical and ends horizontal, so the two steps that are 0 aren't in the code.
      take(4);
      CurveBy(0, a[0], a[1], a[2], a[3], 0);
      return true;
    case HVCurveTo:
      take(4);
      CurveBy(a[0], 0, a[1], a[2], 0, a[3]);
      return true;
    case ClosePath:
      // The pen stays where it was.
      if (_pen.x != _start.x || _pen.y != _start.y) {
        const QORMathPoint2Df start = Place(_start.x, _start.y);
        _builder.AddSegment(GlyphOutlineBuilder::Line, &start);
      }
      return true;
    case CallSubr:
      // An EndChar inside the subroutine ends the caller too.
      return CallSubroutine(PopInteger(), depth);
    case HSbw:
      take(2);
      SetBearing(a[0], 0, a[1]);
      return true;
    case Sbw:
      take(4);
      SetBearing(a[0], a[1], a[2]);
      return true;
    case EndChar:
      return false;
    case Seac:
      DrawComposed(depth);
      return false;
    case Div:
      take(2);
      // Fonts write fractions this way. The limit keeps all that follows from them finite.
      if (a[1] != 0) Push(std::clamp(a[0] / a[1], double{INT32_MIN}, double{INT32_MAX}));
      return true;
    case CallOtherSubr:
      CallOtherSubroutine();
      return true;
    case PopResult:
      if (_results.empty()) Fail(FoInBadPushPopFlow);
      Push(_results.back());
      _results.pop_back();
      return true;
    case SetCurrentPoint:
      take(2);
      _pen = {a[0], a[1]};
      return true;
    default:
      Fail(FoInUnknownCommand, operation);
  }
}

void CharStringInterpreter::SetBearing(double x, double y, double width) {
  // An accent or base letter has a width of its own, which must not replace the advance of the
  // composed glyph.
  if (_component == _glyph) {
    const double advance = width * _context.matrix[0];
    _advance = static_cast<int16_t>(std::clamp(advance, double{INT16_MIN}, double{INT16_MAX}));
  }
  _pen = _bearing = {x, y};
}

QORMathPoint2Df CharStringInterpreter::Place(double x, double y) const {
  // The offset is added before the matrix, so it counts in font units like the pen.
  const auto px = static_cast<float>(x + _offset.x), py = static_cast<float>(y + _offset.y);
  const float* const matrix = _context.matrix;
  return QORMathPoint2Df(matrix[0] * px + matrix[1] * py, matrix[2] * px + matrix[3] * py);
}

void CharStringInterpreter::MoveBy(double dx, double dy) {
  if (_isFlex) {
    // Within a flex a move only notes its step, for the FlexPoint call behind it to store. Neither
    // pen nor contour changes.
    _flexStep = {dx, dy};
    return;
  }
  _pen.x += dx, _pen.y += dy;
  _start = _pen;
  _builder.BeginContour(Place(_pen.x, _pen.y));
}

void CharStringInterpreter::LineBy(double dx, double dy) {
  _pen.x += dx, _pen.y += dy;
  const QORMathPoint2Df end = Place(_pen.x, _pen.y);
  _builder.AddSegment(GlyphOutlineBuilder::Line, &end);
}

void CharStringInterpreter::CurveBy(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {
  QORMathPoint2Df points[3];
  const double steps[][2] = {{dx1, dy1}, {dx2, dy2}, {dx3, dy3}};
  for (int i = 0; i < 3; ++i) {
    _pen.x += steps[i][0], _pen.y += steps[i][1];
    points[i] = Place(_pen.x, _pen.y);
  }
  _builder.AddSegment(GlyphOutlineBuilder::Curve, points);
}

bool CharStringInterpreter::CallSubroutine(int number, int depth) {
  const std::vector<Bytes>& subroutines = *_context.subroutines;
  if (number < 0 || number >= std::ssize(subroutines)) Fail(FoInBadSubrIndexRef);
  if (subroutines[number].empty()) Fail(FoInUnknownSubr, number);
  // The glyph itself runs at depth 0. This also stops subroutines that call themselves.
  if (depth == MaxDepth) Fail(FoInPgmCounterStackFull);
  return Run(subroutines[number], depth + 1);
}

// Fonts have them in PostScript; each has its fixed meaning.
void CharStringInterpreter::CallOtherSubroutine() {
  enum { FlexEnd, FlexStart, FlexPoint, HintReplacement, CounterHint = 12, LastCounterHint };
  // The number lies on top, the count below it, then the arguments.
  const int number = PopInteger(), count = PopInteger();
  constexpr int flexArguments[] = {3, 0, 0};
  if (number >= FlexEnd && number <= FlexPoint && count != flexArguments[number]) {
    Fail(FoInOtherSubrOperandCount);
  }
  switch (number) {
    case FlexEnd:
      EndFlex();
      return;
    case FlexStart:
      _flex.clear();
      _isFlex = true;
      return;
    case FlexPoint:
      if (_flex.size() == FlexPointCount) Fail(FoInBadSubr2Count);
      _flex.push_back(_flexStep);
      return;
    default:
      // Hint calls only pass their arguments on to PopResult. In "5 1 3 callothersubr pop
      // callsubr" the 5 comes back and subroutine 5 runs.
      if (number > HintReplacement && number != CounterHint && number != LastCounterHint) {
        Fail(FoInOtherSubrUnknown, number);
      }
      // They come back in the order in which they went.
      _results.clear();
      for (int i = 0; i < count; ++i) _results.push_back(Pop());
  }
}

// A shallow dent: two curves, whose first step leads to a point of reference.
void CharStringInterpreter::EndFlex() {
  for (int i = 0; i < 3; ++i) Pop();
  if (_flex.size() != FlexPointCount) Fail(FoInBadSubr2Count);
  const std::vector<Point>& p = _flex;
  // The reference point isn't drawn, so its step is added to the next: (50, 0) and (-40, 5) give a
  // first control point at (10, 5) from the pen.
  CurveBy(p[0].x + p[1].x, p[0].y + p[1].y, p[2].x, p[2].y, p[3].x, p[3].y);
  CurveBy(p[4].x, p[4].y, p[5].x, p[5].y, p[6].x, p[6].y);
  // PopResult takes from the back, so x comes first and then y, as SetCurrentPoint expects them.
  _results = {_pen.y, _pen.x};
  _isFlex = false;
}

// A letter with an accent.
void CharStringInterpreter::DrawComposed(int depth) {
  const int accent = PopInteger(), base = PopInteger();
  const double ady = Pop(), adx = Pop(), accentBearing = Pop();
  if (depth == MaxDepth) Fail(FoInPgmCounterStackFull);
  // DrawComponent overwrites _offset, so the base letter needs this copy.
  const Point offset = _offset;
  // Comes before the base letter because _bearing is still that of the composed glyph here. With
  // bearing 50, accentBearing 30 and adx 200 the offset is 220; an accent that sets its own
  // bearing of 30 then starts at 250, which is 50 + 200.
  DrawComponent(accent, offset.x + _bearing.x - accentBearing + adx, offset.y + ady, depth);
  DrawComponent(base, offset.x, offset.y, depth);
  _offset = offset;
}

void CharStringInterpreter::DrawComponent(int standardCode, double dx, double dy, int depth) {
  // The range is checked before the cast, which would turn 321 into 65, the code of A.
  const std::string_view name = standardCode >= 0 && standardCode < 256
                                    ? GetStandardEncodingName(static_cast<unsigned char>(standardCode))
                                    : std::string_view();
  if (name.empty()) Fail(FoInUnknownSeacCode);
  const auto* const entry = static_cast<const GlyphTableEntry*>(
      _glyph->font._glyphs[QORType1Font::sDetermineUnicodeCode(name).first]);
  if (!entry || !entry->description) Fail(FoInUnknownSeacGlyph);
  _component = static_cast<const QORPostScriptGlyph*>(entry->description);
  // Subroutine numbers count within the component's own part. The matrix stays that of the whole
  // glyph.
  _context.subroutines = _component->font.GetCharStringContext(_component->part).subroutines;
  _stack.clear(), _results.clear(), _flex.clear();
  _isFlex = false;
  _offset = {dx, dy};
  // The deeper level also bounds components that are composed themselves.
  Run(_component->data, depth + 1);
}
