// Draws the glyphs of "CFF " tables.
#include <cmath>

#include "opentype/CffFont.h"
#include "opentype/GlyphOutline.h"

namespace {

// What a font may ask for: subroutines within subroutines, and work for one glyph.
constexpr int MaxDepth = 10;
constexpr size_t MaxBytes = 1000000, MaxPoints = 65535;

enum Operator : uint8_t {
  HStem = 1,
  VStem = 3,
  VMoveTo = 4,
  RLineTo = 5,
  HLineTo = 6,
  VLineTo = 7,
  RRCurveTo = 8,
  CallSubr = 10,
  Return = 11,
  Escape = 12,
  EndChar = 14,
  HStemHM = 18,
  HintMask = 19,
  CntrMask = 20,
  RMoveTo = 21,
  HMoveTo = 22,
  VStemHM = 23,
  RCurveLine = 24,
  RLineCurve = 25,
  VVCurveTo = 26,
  HHCurveTo = 27,
  ShortInt = 28,
  CallGSubr = 29,
  VHCurveTo = 30,
  HVCurveTo = 31
};
enum EscapedOperator : uint8_t { HFlex = 34, Flex = 35, HFlex1 = 36, Flex1 = 37 };

// Runs the program of one glyph. Run puts numbers on _ArgStack and hands operators to Execute or
// ExecuteEscaped, which append points to _outline. Subroutines run on the same object and so share
// the arguments, the current point and the stem count. The flags are not reset, so each glyph
// needs a new Interpreter, and the font and outline must outlive it.
class Interpreter {
 public:
  Interpreter(const CffFont& font, int glyph, GlyphOutline& outline)
      : _outline(outline), _private(font.GetPrivateDict(glyph)), _globalSubrs(font.GetGlobalSubrs()) {
    // Holds unless TakeWidth finds a width in the program. Negative widths become 0.
    _outline.advanceWidth = std::max(_private.defaultWidthX, 0);
  }

  bool Run(const SfntBytes& code, int depth = 0);
  void EndContour() {
    // Stores the index behind the contour's last point: a first contour of 4 points gives 4, and a
    // second of 3 gives 7.
    if (_isOpen) _outline.contourEnds.push_back(static_cast<uint32_t>(_outline.points.size()));
    _isOpen = false;
  }

 private:
  bool Call(const CffIndex& subroutines, int depth);
  void TakeWidth(uint8_t operation);
  void Execute(uint8_t operation);
  void Draw(uint8_t operation);
  void ExecuteEscaped(uint8_t operation);

  void Push(float value) {
    // Numbers beyond the 48th are dropped. The array starts uninitialised, so code may read only
    // the entries below _ArgCount.
    if (_ArgCount < std::size(_ArgStack)) _ArgStack[_ArgCount++] = value;
  }
  void Add(bool isOnCurve) { _outline.points.push_back({_CurrentPoint.x, _CurrentPoint.y, isOnCurve}); }
  // A move ends the contour before it, as the format has no operator of its own for closing. The
  // new position becomes the first point of the next contour.
  void MoveTo(float dx, float dy) {
    EndContour();
    _isOpen = true;
    LineTo(dx, dy);
  }
  void LineTo(float dx, float dy) {
    _CurrentPoint.x += dx, _CurrentPoint.y += dy;
    Add(true);
  }
  // Each pair is a step from the point before it, not from the start of the curve. The two control
  // points are stored as off the curve, the end point as on it.
  void CurveTo(float dx1, float dy1, float dx2, float dy2, float dx3, float dy3) {
    _CurrentPoint.x += dx1, _CurrentPoint.y += dy1;
    Add(false);
    _CurrentPoint.x += dx2, _CurrentPoint.y += dy2;
    Add(false);
    LineTo(dx3, dy3);
  }
  // Lines and curves up to an argument; answer the first one that is left.
  size_t DrawLines(size_t i, size_t end) {
    for (; i + 2 <= end; i += 2) LineTo(_ArgStack[i], _ArgStack[i + 1]);
    return i;
  }
  size_t DrawCurves(size_t i, size_t end) {
    const float* const a = _ArgStack;
    for (; i + 6 <= end; i += 6) CurveTo(a[i], a[i + 1], a[i + 2], a[i + 3], a[i + 4], a[i + 5]);
    return i;
  }
  void DrawAlternatingLines(bool isHorizontal);
  void DrawAlternatingCurves(bool isHorizontal);
  void DrawParallelCurves(bool isHorizontal);

  GlyphOutline& _outline;
  const CffPrivateDict& _private;
  const CffIndex& _globalSubrs;
  float _ArgStack[48];
  size_t _ArgCount = 0;
  size_t _StemHintCount = 0;
  size_t _bytesLeft = MaxBytes;
  struct {
    float x = 0, y = 0;
  } _CurrentPoint;
  bool _isWidthTaken = false, _isOpen = false, _isDone = false;
};

bool Interpreter::Run(const SfntBytes& code, int depth) {
  // The byte budget is for the whole glyph: each call takes the size of its subroutine and nothing
  // is given back, so short subroutines that call others over and over run out of it. The glyph's
  // own program has depth 0, which allows 10 calls within one another.
  if (depth > MaxDepth || code.GetSize() > _bytesLeft || _outline.points.size() > MaxPoints) return false;
  _bytesLeft -= code.GetSize();
  const unsigned char* next = code.GetData();
  const unsigned char* const end = next + code.GetSize();
  while (next < end && !_isDone) {
    const uint8_t byte = *next++;
    const ptrdiff_t left = end - next;
    if (byte >= 32 && byte < 247) {
      // One byte holds the numbers from -107 to 107.
      Push(static_cast<float>(byte - 139));
    } else if (byte >= 247 && byte < 255) {
      // Here and below, a number that is cut off by the end of the code ends this program or
      // subroutine without failing it; what has been drawn so far stays.
      if (left < 1) break;
      const int low = *next++ + 108;
      // Two bytes continue the range on both sides: 248, 10 gives 256 + 118 = 374, and 252, 10
      // gives -256 - 118 = -374.
      Push(static_cast<float>(byte < 251 ? (byte - 247) * 256 + low : -(byte - 251) * 256 - low));
    } else if (byte == 255) {
      if (left < 4) break;
      // A signed number with 16 bits of fraction: 0x00018000 is 98304 / 65536 = 1.5.
      Push(static_cast<float>(static_cast<int32_t>(SfntBytes(next, 4).U32(0))) / 65536);
      next += 4;
    } else if (byte == ShortInt) {
      if (left < 2) break;
      Push(SfntBytes(next, 2).I16(0));
      next += 2;
    } else if (byte == CallSubr || byte == CallGSubr) {
      if (!Call(byte == CallSubr ? _private.localSubrs : _globalSubrs, depth + 1)) return false;
    } else if (byte == Return) {
      break;
    } else {
      if (byte == Escape) {
        if (left < 1) break;
        ExecuteEscaped(*next++);
      } else {
        Execute(byte);
      }
      // A mask has one bit for each stem, rounded up to bytes: 10 stems take (10 + 7) / 8 = 2. It
      // must be skipped after Execute, which may still add stems from the arguments before the
      // mask, or else mask bytes would be read as operators.
      if (byte == HintMask || byte == CntrMask) next += std::min<ptrdiff_t>(left, (_StemHintCount + 7) / 8);
      // Operators use up all arguments. Calls and returns don't get here, so a subroutine can take
      // arguments from its caller and leave some for it.
      _ArgCount = 0;
    }
  }
  return true;
}

bool Interpreter::Call(const CffIndex& subroutines, int depth) {
  if (_ArgCount == 0) return true;
  const size_t count = subroutines.GetCount();
  // Numbers of subroutines are stored shifted, so that small encodings reach more of them. With
  // 300 subroutines the bias is 107, and the argument -107 calls number 0.
  const int bias = count < 1240 ? 107 : count < 33900 ? 1131 : 32768;
  const int number = static_cast<int>(_ArgStack[--_ArgCount]) + bias;
  // A number that is still negative is passed over and the program goes on, whereas a failing Run
  // fails the whole glyph.
  return number < 0 || Run(subroutines[static_cast<size_t>(number)], depth);
}

// The first operator of a program may have one argument too many.
void Interpreter::TakeWidth(uint8_t operation) {
  _isWidthTaken = true;
  const bool takesOne = operation == HMoveTo || operation == VMoveTo;
  // Moves along one axis take one argument, so a second one reveals a width. The others looked at
  // here take an even number, so an odd one does: RMoveTo with 3 arguments has a width, with 2 it
  // has none.
  if (takesOne ? _ArgCount < 2 : _ArgCount % 2 == 0) return;
  // The width comes first on the stack and is stored as a difference from nominalWidthX.
  _outline.advanceWidth = std::max(_private.nominalWidthX + static_cast<int>(_ArgStack[0]), 0);
}

void Interpreter::Execute(uint8_t operation) {
  if (!_isWidthTaken) TakeWidth(operation);
  // Moves read their arguments from the end, so that a width in front of them needn't be removed.
  const float* const last = _ArgStack + _ArgCount;
  switch (operation) {
    case HStem:
    case VStem:
    case HStemHM:
    case VStemHM:
    case HintMask:
    case CntrMask:
      // Two arguments make a stem, and the division drops an odd one that was the width. Masks are
      // included because stems may stand right before them without an operator.
      _StemHintCount += _ArgCount / 2;
      return;
    case RMoveTo:
      if (_ArgCount >= 2) MoveTo(last[-2], last[-1]);
      return;
    case HMoveTo:
      if (_ArgCount >= 1) MoveTo(last[-1], 0);
      return;
    case VMoveTo:
      if (_ArgCount >= 1) MoveTo(0, last[-1]);
      return;
    case EndChar:
      _isDone = true;
      return;
    default:
      // Lines and curves before the first move have no contour to belong to and are dropped.
      if (_isOpen) Draw(operation);
  }
}

void Interpreter::Draw(uint8_t operation) {
  switch (operation) {
    case RLineTo:
      if (_ArgCount % 2 == 0) DrawLines(0, _ArgCount);
      break;
    case HLineTo:
    case VLineTo:
      DrawAlternatingLines(operation == HLineTo);
      break;
    case RRCurveTo:
      if (_ArgCount % 6 == 0) DrawCurves(0, _ArgCount);
      break;
    case RCurveLine:
      // The last two arguments are kept for the line. Of 14, DrawCurves uses 12 for two curves and
      // answers 12, where DrawLines goes on.
      if (_ArgCount >= 8) DrawLines(DrawCurves(0, _ArgCount - 2), _ArgCount);
      break;
    case RLineCurve:
      // The other way round: the last six are kept for the curve. Of 10, the first 4 make two
      // lines and the curve starts at argument 4.
      if (_ArgCount >= 8 && _ArgCount % 2 == 0) DrawCurves(DrawLines(0, _ArgCount - 6), _ArgCount);
      break;
    case HHCurveTo:
    case VVCurveTo:
      DrawParallelCurves(operation == HHCurveTo);
      break;
    case HVCurveTo:
    case VHCurveTo:
      DrawAlternatingCurves(operation == HVCurveTo);
      break;
  }
}

void Interpreter::DrawAlternatingLines(bool isHorizontal) {
  for (size_t i = 0; i < _ArgCount; ++i, isHorizontal = !isHorizontal) {
    isHorizontal ? LineTo(_ArgStack[i], 0) : LineTo(0, _ArgStack[i]);
  }
}

// Curves that start and end in the same direction; only the first may start with a step aside.
void Interpreter::DrawParallelCurves(bool isHorizontal) {
  // An odd count means that the step aside comes first. With 9 arguments, argument 0 is that step
  // and the curves start at 1 and 5.
  size_t i = _ArgCount % 2;
  float aside = i ? _ArgStack[0] : 0;
  for (; i + 4 <= _ArgCount; i += 4, aside = 0) {
    const float* const a = _ArgStack + i;
    isHorizontal ? CurveTo(a[0], aside, a[1], a[2], a[3], 0) : CurveTo(aside, a[0], a[1], a[2], 0, a[3]);
  }
}

// Curves that turn: each starts in the direction in which the one before it ended.
void Interpreter::DrawAlternatingCurves(bool isHorizontal) {
  for (size_t i = 0; i + 4 <= _ArgCount; i += 4, isHorizontal = !isHorizontal) {
    const float* const a = _ArgStack + i;
    // Only the last curve can have a fifth argument, which lets it end off the axis. With 9
    // arguments, the curve at 0 takes four and the one at 4 takes five.
    const float aside = i + 5 == _ArgCount ? a[4] : 0;
    isHorizontal ? CurveTo(a[0], 0, a[1], a[2], aside, a[3]) : CurveTo(0, a[0], a[1], a[2], a[3], aside);
  }
}

// Two curves that may be drawn as a line where pixels are large.
void Interpreter::ExecuteEscaped(uint8_t operation) {
  const float* const a = _ArgStack;
  if (!_isOpen) return;
  if (operation == HFlex && _ArgCount >= 7) {
    CurveTo(a[0], 0, a[1], a[2], a[3], 0);
    // The second curve takes back the step a[2] of the first, so both ends lie at the same height.
    CurveTo(a[4], 0, a[5], -a[2], a[6], 0);
  } else if (operation == Flex && _ArgCount >= 12) {
    DrawCurves(0, 12);
  } else if (operation == HFlex1 && _ArgCount >= 9) {
    CurveTo(a[0], a[1], a[2], a[3], a[4], 0);
    // The last step undoes all vertical steps before it, which brings the end back to the height
    // of the start.
    CurveTo(a[5], 0, a[6], a[7], a[8], -(a[1] + a[3] + a[7]));
  } else if (operation == Flex1 && _ArgCount >= 11) {
    const float dx = a[0] + a[2] + a[4] + a[6] + a[8], dy = a[1] + a[3] + a[5] + a[7] + a[9];
    const bool isHorizontal = std::abs(dx) > std::abs(dy);
    DrawCurves(0, 6);
    // The last argument goes along the axis on which the points have moved further; on the other
    // one the end returns to the start. With dx = 50 and dy = -3, the last step is (a[10], 3).
    CurveTo(a[6], a[7], a[8], a[9], isHorizontal ? a[10] : -dx, isHorizontal ? -dy : a[10]);
  }
}

}  // namespace

// The outline is cleared at the start and again on failure, so the caller gets either a finished
// glyph or no points. An empty program is a failure.
HRESULT InterpretType2CharString(const CffFont& font, int glyph, GlyphOutline& outline) {
  outline.Clear();
  outline.isCubic = true;
  const SfntBytes code = font.GetCharString(glyph);
  Interpreter interpreter(font, glyph, outline);
  // Run tests the number of points only when a program or subroutine starts, so what was added
  // after the last start is tested here. A program may end without EndChar, hence the EndContour
  // that follows.
  if (!code.IsEmpty() && interpreter.Run(code) && outline.points.size() <= MaxPoints) {
    interpreter.EndContour();
    return S_OK;
  }
  outline.Clear();
  return E_FAIL;
}
