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

class Interpreter {
 public:
  Interpreter(const CffFont& font, int glyph, GlyphOutline& outline)
      : _outline(outline), _localSubrs(font.GetLocalSubrs(glyph)), _globalSubrs(font.GetGlobalSubrs()) {}

  bool Run(const SfntBytes& code, int depth = 0);
  void EndContour() {
    if (_isOpen) _outline.contourEnds.push_back(static_cast<uint32_t>(_outline.points.size()));
    _isOpen = false;
  }

 private:
  bool Call(const CffIndex& subroutines, int depth);
  void Execute(uint8_t operation);
  void ExecuteEscaped(uint8_t operation);

  void Push(float value) {
    if (_count < std::size(_stack)) _stack[_count++] = value;
  }
  void Add(bool isOnCurve) { _outline.points.push_back({_x, _y, isOnCurve}); }
  void MoveTo(float dx, float dy) {
    EndContour();
    _isOpen = true;
    LineTo(dx, dy);
  }
  void LineTo(float dx, float dy) {
    _x += dx, _y += dy;
    Add(true);
  }
  void CurveTo(float dx1, float dy1, float dx2, float dy2, float dx3, float dy3) {
    _x += dx1, _y += dy1;
    Add(false);
    _x += dx2, _y += dy2;
    Add(false);
    LineTo(dx3, dy3);
  }
  // Lines and curves up to an argument; answer the first one that is left.
  size_t DrawLines(size_t i, size_t end) {
    for (; i + 2 <= end; i += 2) LineTo(_stack[i], _stack[i + 1]);
    return i;
  }
  size_t DrawCurves(size_t i, size_t end) {
    const float* const a = _stack;
    for (; i + 6 <= end; i += 6) CurveTo(a[i], a[i + 1], a[i + 2], a[i + 3], a[i + 4], a[i + 5]);
    return i;
  }
  void DrawAlternatingLines(bool isHorizontal);
  void DrawAlternatingCurves(bool isHorizontal);
  void DrawParallelCurves(bool isHorizontal);

  GlyphOutline& _outline;
  const CffIndex &_localSubrs, &_globalSubrs;
  float _stack[48];
  size_t _count = 0;
  size_t _stemCount = 0;
  size_t _bytesLeft = MaxBytes;
  float _x = 0, _y = 0;
  bool _isOpen = false, _isDone = false;
};

bool Interpreter::Run(const SfntBytes& code, int depth) {
  if (depth > MaxDepth || code.GetSize() > _bytesLeft || _outline.points.size() > MaxPoints) return false;
  _bytesLeft -= code.GetSize();
  const unsigned char* next = code.GetData();
  const unsigned char* const end = next + code.GetSize();
  while (next < end && !_isDone) {
    const uint8_t byte = *next++;
    const ptrdiff_t left = end - next;
    if (byte >= 32 && byte < 247) {
      Push(static_cast<float>(byte - 139));
    } else if (byte >= 247 && byte < 255) {
      if (left < 1) break;
      const int low = *next++ + 108;
      Push(static_cast<float>(byte < 251 ? (byte - 247) * 256 + low : -(byte - 251) * 256 - low));
    } else if (byte == 255) {
      if (left < 4) break;
      Push(static_cast<float>(static_cast<int32_t>(SfntBytes(next, 4).U32(0))) / 65536);
      next += 4;
    } else if (byte == ShortInt) {
      if (left < 2) break;
      Push(SfntBytes(next, 2).I16(0));
      next += 2;
    } else if (byte == CallSubr || byte == CallGSubr) {
      if (!Call(byte == CallSubr ? _localSubrs : _globalSubrs, depth + 1)) return false;
    } else if (byte == Return) {
      break;
    } else {
      if (byte == Escape) {
        if (left < 1) break;
        ExecuteEscaped(*next++);
      } else {
        Execute(byte);
      }
      if (byte == HintMask || byte == CntrMask) next += std::min<ptrdiff_t>(left, (_stemCount + 7) / 8);
      _count = 0;
    }
  }
  return true;
}

bool Interpreter::Call(const CffIndex& subroutines, int depth) {
  if (_count == 0) return true;
  const size_t count = subroutines.GetCount();
  const int bias = count < 1240 ? 107 : count < 33900 ? 1131 : 32768;
  const int number = static_cast<int>(_stack[--_count]) + bias;
  return number < 0 || Run(subroutines[static_cast<size_t>(number)], depth);
}

void Interpreter::Execute(uint8_t operation) {
  // The first of too many arguments is the glyph's width, which "hmtx" gives as well.
  const float* const last = _stack + _count;
  switch (operation) {
    case HStem:
    case VStem:
    case HStemHM:
    case VStemHM:
    case HintMask:
    case CntrMask:
      _stemCount += _count / 2;
      return;
    case RMoveTo:
      if (_count >= 2) MoveTo(last[-2], last[-1]);
      return;
    case HMoveTo:
      if (_count >= 1) MoveTo(last[-1], 0);
      return;
    case VMoveTo:
      if (_count >= 1) MoveTo(0, last[-1]);
      return;
    case EndChar:
      _isDone = true;
      return;
  }
  if (!_isOpen) return;
  switch (operation) {
    case RLineTo:
      DrawLines(0, _count);
      break;
    case HLineTo:
    case VLineTo:
      DrawAlternatingLines(operation == HLineTo);
      break;
    case RRCurveTo:
      DrawCurves(0, _count);
      break;
    case RCurveLine:
      if (_count >= 8) DrawLines(DrawCurves(0, _count - 2), _count);
      break;
    case RLineCurve:
      if (_count >= 8) DrawCurves(DrawLines(0, _count - 6), _count);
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
  for (size_t i = 0; i < _count; ++i, isHorizontal = !isHorizontal) {
    isHorizontal ? LineTo(_stack[i], 0) : LineTo(0, _stack[i]);
  }
}

// Curves that start and end in the same direction; only the first may start with a step aside.
void Interpreter::DrawParallelCurves(bool isHorizontal) {
  size_t i = _count % 2;
  float aside = i ? _stack[0] : 0;
  for (; i + 4 <= _count; i += 4, aside = 0) {
    const float* const a = _stack + i;
    isHorizontal ? CurveTo(a[0], aside, a[1], a[2], a[3], 0) : CurveTo(aside, a[0], a[1], a[2], 0, a[3]);
  }
}

// Curves that turn: each starts in the direction in which the one before it ended.
void Interpreter::DrawAlternatingCurves(bool isHorizontal) {
  for (size_t i = 0; i + 4 <= _count; i += 4, isHorizontal = !isHorizontal) {
    const float* const a = _stack + i;
    const float aside = i + 5 == _count ? a[4] : 0;
    isHorizontal ? CurveTo(a[0], 0, a[1], a[2], aside, a[3]) : CurveTo(0, a[0], a[1], a[2], a[3], aside);
  }
}

// Two curves that may be drawn as a line where pixels are large.
void Interpreter::ExecuteEscaped(uint8_t operation) {
  const float* const a = _stack;
  if (!_isOpen) return;
  if (operation == HFlex && _count >= 7) {
    CurveTo(a[0], 0, a[1], a[2], a[3], 0);
    CurveTo(a[4], 0, a[5], -a[2], a[6], 0);
  } else if (operation == Flex && _count >= 12) {
    DrawCurves(0, 12);
  } else if (operation == HFlex1 && _count >= 9) {
    CurveTo(a[0], a[1], a[2], a[3], a[4], 0);
    CurveTo(a[5], 0, a[6], a[7], a[8], -(a[1] + a[3] + a[7]));
  } else if (operation == Flex1 && _count >= 11) {
    const float dx = a[0] + a[2] + a[4] + a[6] + a[8], dy = a[1] + a[3] + a[5] + a[7] + a[9];
    const bool isHorizontal = std::abs(dx) > std::abs(dy);
    DrawCurves(0, 6);
    CurveTo(a[6], a[7], a[8], a[9], isHorizontal ? a[10] : -dx, isHorizontal ? -dy : a[10]);
  }
}

}  // namespace

bool InterpretType2CharString(const CffFont& font, int glyph, GlyphOutline& outline) {
  outline.Clear();
  outline.isCubic = true;
  const SfntBytes code = font.GetCharString(glyph);
  Interpreter interpreter(font, glyph, outline);
  if (!code.IsEmpty() && interpreter.Run(code)) {
    interpreter.EndContour();
    return true;
  }
  outline.Clear();
  return false;
}
