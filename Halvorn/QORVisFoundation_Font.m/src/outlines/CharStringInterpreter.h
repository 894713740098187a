#pragma once

#include <vector>

#include "outlines/GlyphOutlineBuilder.h"
#include "outlines/QORPostScriptFont.h"

class QORPostScriptGlyph;

// Draws glyphs that Type 1 charstrings describe: little programs of numbers and operators. Hints are skipped.
class CharStringInterpreter {
 public:
  explicit CharStringInterpreter(GlyphOutlineBuilder& builder) : _builder(builder) {}

  // Throws a font error at a fault, behind what was drawn before it.
  void InterpretType1CharString(const QORPostScriptGlyph& glyph);
  int GetAdvance() const { return _advance; }

 private:
  using Bytes = std::vector<unsigned char>;

  template <class... Values>
  [[noreturn]] void Fail(unsigned error, const Values&... values) const;
  void Push(double value);
  double Pop();
  int PopInteger();

  // These answer whether the glyph goes on behind these bytes.
  bool Run(const Bytes& code, int depth);
  bool Execute(int operation, int depth);
  bool CallSubroutine(int number, int depth);
  void CallOtherSubroutine();
  void EndFlex();
  void DrawComposed(int depth);
  void DrawComponent(int standardCode, double dx, double dy, int depth);

  QORMathPoint2Df Place(double x, double y) const;
  void MoveBy(double dx, double dy);
  void LineBy(double dx, double dy);
  void CurveBy(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3);
  void SetBearing(double x, double y, double width);

  struct Point {
    double x = 0, y = 0;
  };

  GlyphOutlineBuilder& _builder;
  const QORPostScriptGlyph* _glyph = nullptr;      // the one to draw
  const QORPostScriptGlyph* _component = nullptr;  // the same, or a part of it
  QORPostScriptFont::CharStringContext _context{};

  std::vector<double> _stack, _results;  // results of "other subroutines"
  std::vector<Point> _flex;
  bool _isFlex = false;
  Point _flexStep, _pen, _start, _bearing, _offset;
  int _advance = 0;
  int _workLeft = 0;
};
