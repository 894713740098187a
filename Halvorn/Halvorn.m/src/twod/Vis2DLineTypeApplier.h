#pragma once

#include <vector>

#include "Math/QORMathPoint.h"

class QOR2DLineGP;
class QORFont;

// Lays copies of one character along a line. Each segment of a plain line gets a row of upright ones. A curve
// is one path, along which they are bent: the horizontal lines of a symbol run beside the path and meet at
// its joints.
class Vis2DLineTypeApplier {
 public:
  Vis2DLineTypeApplier(char16_t code, float glyphHeight, QORFont& font, float accuracy);

  // Of one copy.
  double GetWidth() const { return _width; }
  // Null when that gives nothing.
  QOR2DLineGP* Apply(const QOR2DLineGP& line);

 private:
  using Point = QORMathPoint2Df;
  using Vector = QORMathVector2Df;
  using Outline = std::vector<Point>;

  // From one vertex of the path to the next.
  struct Segment {
    Point start;
    Vector along, across;  // of length 1, the second to the left
    double length, angle;
  };
  struct Place {
    Point point;
    size_t segment;
  };

  void MeasureGlyph(char16_t code, float glyphHeight, QORFont& font);
  double CountCopies(double length) const;
  void StampSegment(const Point& from, const Point& to);

  bool PreparePath(const QOR2DLineGP& line, const Point* points, int count);
  void FindMitres(const QOR2DLineGP& line, const Point& last);
  void SplitGlyphAtBaseline();
  void BendGlyphs();
  Place MapGlyphPoint(const Point& point, double start) const;
  void CrossJoints(const Point& from, const Point& to, size_t before, size_t after, double start);
  void AddJoint(size_t vertex, double height, bool forwards);
  // From where the last one ended.
  void AddSegment(const Point& to);

  std::vector<Outline> _glyph;  // x along the line, which is at 0
  double _width = 0;
  const double _smallest;

  std::vector<Segment> _path;
  std::vector<double> _lengths;  // of the path up to each vertex
  std::vector<double> _mitres;   // at each vertex: how far a line moves along the path by its height

  std::vector<Point> _segments;  // two points each
  Point _last;
};
