/*
 * Replaces a line by copies of a glyph, given as separate segments. The constructor takes the
 * outlines and the width of the glyph from the font. Apply then stamps straight copies on each
 * segment of a plain line, or lays them along the whole of a tessellated curve and bends them at
 * its joints. It appends to _segments and, for a curve, stretches the glyph in place, so one
 * applier serves one line.
 */
#include "twod/Vis2DLineTypeApplier.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "fonts/QOR2DGeomText.h"
#include "fonts/QORFont.h"
#include "twod/QOR2DLineGP.h"

namespace {

constexpr double Negligible = 0.001;
// Close up on a long line the symbols are too small to be told apart.
constexpr double MostCopies = 20000;
constexpr double SharpestMitre = std::numbers::sqrt3;  // of joints that turn by 120 degrees

double GetAngle(const QORMathVector2Df& direction) {
  return std::atan2(direction.y, direction.x);
}

// The tangent of half the turn: 90 degrees give 1, and 120 give the limit. A difference that
// passes a full half circle does no harm, as the tangent repeats: from 170 to -170 degrees comes
// out as a turn of 20.
double GetMitre(double angleBefore, double angleAfter) {
  return std::clamp(std::tan((angleAfter - angleBefore) / 2), -SharpestMitre, SharpestMitre);
}

QORMathPoint2Df Move(const QORMathPoint2Df& from, const QORMathVector2Df& along, double x,
                     const QORMathVector2Df& across, double y) {
  return QORMathPoint2Df(static_cast<float>(from.x + along.x * x + across.x * y),
                         static_cast<float>(from.y + along.y * x + across.y * y));
}

}  // namespace

Vis2DLineTypeApplier::Vis2DLineTypeApplier(char16_t code, float glyphHeight, QORFont& font, float accuracy)
    : _smallest(Negligible * accuracy) {
  MeasureGlyph(code, glyphHeight, font);
}

// Lays out the single character at the origin and copies its polylines, so the font's own list can
// be freed at the end.
void Vis2DLineTypeApplier::MeasureGlyph(char16_t code, float glyphHeight, QORFont& font) {
  using Attributes = QOR2DGeomTextAttributeSet;
  QORUnicodeString text;
  text.BuildFromUCChar(&code, 1);
  const float origin[2] = {};
  Attributes attributes;
  QOR2DGeomTextBoundingBox box;
  QORFont::sComputeGeomAttributeSet(attributes, origin, text, glyphHeight, Attributes::Start,
                                    Attributes::Baseline, Attributes::Proportional, &font, Attributes::Right,
                                    0, 0, 1, 0, 0, QORFont::sGetVisuFontCurrentVersion());
  QORFont::sComputeTextGlobalMetrics(box, text, attributes, &font);
  _width = box.length;
  QOR2DGeomTextPolylineList lines;
  font.GetTextPolyLine(text, attributes, lines);
  // The points of all polylines lie back to back, so the pointer runs on from one outline to the
  // next.
  const float* point = lines.points;
  for (int i = 0; i < lines.polylineCount; ++i) {
    Outline& outline = _glyph.emplace_back();
    for (int k = 0; k < lines.polylinePointCounts[i]; ++k, point += 2)
      outline.emplace_back(point[0] + box.textOrigin.x, point[1] + box.textOrigin.y);
  }
  lines.Free();
}

// At least one, also on a line that is shorter.
double Vis2DLineTypeApplier::CountCopies(double length) const {
  // With a width of 10, a length of 34 takes 3 copies, 35 takes 4 and 2 takes 1.
  return std::max(1.0, std::floor(length / _width + 0.5));
}

QOR2DLineGP* Vis2DLineTypeApplier::Apply(const QOR2DLineGP& line) {
  const float* floats;
  int count, kind;
  line.Get(&floats, &count, &kind);
  // CountCopies divides by the width, so zero and NaN are refused here.
  if (_glyph.empty() || !(_width > 0) || !floats || count < 2) return nullptr;
  const auto* const points = reinterpret_cast<const Point*>(floats);

  if (line.GetTessStatus() == TessDone) {
    if (kind != QORLineOpen || !PreparePath(line, points, count)) return nullptr;
    BendGlyphs();
  } else {
    // Four points make the segments 0-1 and 2-3 when they are pairs, three segments when open, and
    // four when closed, where the modulo leads back to the first point.
    const int step = kind == QORLineSegments ? 2 : 1, last = kind == QORLineClosed ? count : count - 1;
    const auto forEachSegment = [&](auto visit) {
      for (int i = 0; i < last; i += step) visit(points[i], points[(i + 1) % count]);
    };
    double copies = 0;
    forEachSegment([&](const Point& from, const Point& to) { copies += CountCopies((to - from).Norm()); });
    // The copies of the whole line are counted before any is stamped, so a refused line costs no
    // memory.
    if (!(copies <= MostCopies)) return nullptr;
    forEachSegment([&](const Point& from, const Point& to) { StampSegment(from, to); });
  }
  if (_segments.empty()) return nullptr;
  return new QOR2DLineGP(&_segments[0].x, static_cast<int>(_segments.size()), QORCopyPoints, QORLineSegments);
}

// The copies are stretched so that they fill it.
void Vis2DLineTypeApplier::StampSegment(const Point& from, const Point& to) {
  const double length = (to - from).Norm(), count = CountCopies(length);
  // A segment without length gets an arbitrary direction instead of a division by zero.
  const Vector along = length > 0 ? Vector(to - from) * static_cast<float>(1 / length) : Vector(1, 0);
  const Vector across(-along.y, along.x);
  // Stretches along the line only: 3 copies of width 10 on a length of 34 become 11.33 wide each,
  // while their height stays.
  const double ratio = length / (count * _width);
  for (double copy = 0; copy < count; ++copy)
    for (const Outline& outline : _glyph)
      for (size_t i = 0; i < outline.size(); ++i) {
        const Point at = Move(from, along, (copy * _width + outline[i].x) * ratio, across, outline[i].y);
        // Repeats the last point to start the next segment: a, b, c becomes a, b, b, c.
        if (i > 1) _segments.push_back(_segments.back());
        _segments.push_back(at);
      }
}

// Curves.

bool Vis2DLineTypeApplier::PreparePath(const QOR2DLineGP& line, const Point* points, int count) {
  Point start = points[0];
  // Entry i is the distance at which segment i begins, so there is one entry more than there are
  // segments.
  _lengths = {0};
  for (int i = 1; i < count; ++i) {
    const Vector way = points[i] - start;
    // The start stays where it is when a step is too short, so that tiny steps add up until they
    // count.
    if (!(way * way > _smallest * _smallest)) continue;
    const double length = way.Norm();
    const Vector along = way * static_cast<float>(1 / length);
    _path.push_back({start, along, Vector(-along.y, along.x), length, GetAngle(way)});
    _lengths.push_back(_lengths.back() + length);
    start = points[i];
  }
  if (_path.empty() || !std::isfinite(_lengths.back())) return false;
  // By now start is the last point that was kept, the end of the path.
  FindMitres(line, start);

  const double copies = CountCopies(_lengths.back());
  if (!(copies <= MostCopies)) return false;
  const double stretch = _lengths.back() / (copies * _width);
  // From here on the width divides the length evenly, so BendGlyphs counts the same number of
  // copies again.
  _width *= stretch;
  for (Outline& outline : _glyph)
    for (Point& point : outline) point.x = static_cast<float>(point.x * stretch);
  SplitGlyphAtBaseline();
  return true;
}

void Vis2DLineTypeApplier::FindMitres(const QOR2DLineGP& line, const Point& last) {
  // One for each vertex, both ends included; an open end keeps 0, a square cut, unless a case
  // below applies.
  _mitres.assign(_path.size() + 1, 0);
  for (size_t i = 1; i < _path.size(); ++i) _mitres[i] = GetMitre(_path[i - 1].angle, _path[i].angle);
  const double first = _path.front().angle, final = _path.back().angle;
  const Vector gap = last - _path.front().start;
  if (line.GetMetaObject()->IsAKindOf(QOR2DLineGeometryGP::MetaObject())) {
    const auto& curve = static_cast<const QOR2DLineGeometryGP&>(line);
    // An end is cut square to the true tangent of the curve, not along a bisector, so the angle
    // isn't halved.
    _mitres.front() = std::tan(first - GetAngle(curve.GetStartTangent()));
    _mitres.back() = std::tan(GetAngle(curve.GetEndTangent()) - final);
  } else if (std::abs(gap.x) < _smallest && std::abs(gap.y) < _smallest) {
    // Where the ends meet, they are joined like any other vertex.
    _mitres.front() = _mitres.back() = GetMitre(final, first);
  }
}

// So that what crosses the path is bent on both sides.
void Vis2DLineTypeApplier::SplitGlyphAtBaseline() {
  for (Outline& outline : _glyph)
    for (size_t i = 1; i < outline.size(); ++i) {
      // These are copies, because insert may move the points.
      const Point a = outline[i - 1], b = outline[i];
      if (!(a.y * b.y < -_smallest * _smallest)) continue;
      // From (0, 2) to (4, -2) the new point is (2, 0).
      outline.insert(outline.begin() + static_cast<ptrdiff_t>(i),
                     Point(a.x - (a.x - b.x) * a.y / (a.y - b.y), 0));
      // Steps over the second half, which starts on the baseline and can't cross it again.
      ++i;
    }
}

void Vis2DLineTypeApplier::BendGlyphs() {
  const double count = CountCopies(_lengths.back());
  for (double copy = 0; copy < count; ++copy) {
    const double start = copy * _width;
    for (const Outline& outline : _glyph) {
      Place place = MapGlyphPoint(outline[0], start);
      // Set without a segment, so that no line leads from one outline to the next.
      _last = place.point;
      for (size_t i = 1; i < outline.size(); ++i) {
        const Place next = MapGlyphPoint(outline[i], start);
        // The joints go in before the end point, so that the segments follow the outline.
        CrossJoints(outline[i - 1], outline[i], place.segment, next.segment, start);
        AddSegment(next.point);
        place = next;
      }
    }
  }
}

auto Vis2DLineTypeApplier::MapGlyphPoint(const Point& point, double start) const -> Place {
  // What sticks out beyond either end of the path is pressed onto the end.
  const double position = std::clamp(start + point.x, 0.0, _lengths.back());
  // With lengths {0, 10, 25}, position 12 falls into segment 1 and position 10 still into segment
  // 0. The last entry isn't searched, so the result can't lie past the last segment.
  const auto end = std::lower_bound(_lengths.begin() + 1, _lengths.end() - 1, position - _smallest);
  const auto i = static_cast<size_t>(end - _lengths.begin()) - 1;
  const Segment& segment = _path[i];
  const double along = position - _lengths[i], y = point.y;
  // Fits the position between the two mitre lines at this height: for a length of 10, mitres of 0
  // and 1 and y = 2, the range 0 to 10 becomes 0 to 8.
  const double moved = (1 - (_mitres[i] + _mitres[i + 1]) * y / segment.length) * along + y * _mitres[i];
  return {Move(segment.start, segment.along, moved, segment.across, y), i};
}

void Vis2DLineTypeApplier::CrossJoints(const Point& from, const Point& to, size_t before, size_t after,
                                       double start) {
  const auto cross = [&](size_t vertex) {
    // The two x differ whenever this runs, as equal ones would lie in the same segment.
    const double part = (_lengths[vertex] - start - from.x) / (to.x - from.x);
    AddJoint(vertex, std::lerp(double{from.y}, double{to.y}, part), before < after);
  };
  // Vertex v lies between segments v - 1 and v. One loop serves outlines that run forwards, the
  // other those that run back; within one segment neither does anything.
  for (size_t vertex = before + 1; vertex <= after; ++vertex) cross(vertex);
  for (size_t vertex = before; vertex > after; --vertex) cross(vertex);
}

// One that turns too sharply for a mitre is cut off.
void Vis2DLineTypeApplier::AddJoint(size_t vertex, double height, bool forwards) {
  const Segment &before = _path[vertex - 1], &after = _path[vertex];
  const double mitre = _mitres[vertex];
  const Point first = Move(after.start, before.along, -height * mitre, before.across, height);
  // Below the limit both segments reach the same point, so one is enough.
  if (std::abs(mitre) < SharpestMitre) return AddSegment(first);
  const Point second = Move(after.start, after.along, height * mitre, after.across, height);
  // The two corners follow the direction of travel, or the cut would cross itself.
  AddSegment(forwards ? first : second);
  AddSegment(forwards ? second : first);
}

void Vis2DLineTypeApplier::AddSegment(const Point& to) {
  // A step that is negligible both ways adds no segment, though the pen still moves.
  if (std::abs(to.x - _last.x) >= _smallest || std::abs(to.y - _last.y) >= _smallest) {
    _segments.push_back(_last);
    _segments.push_back(to);
  }
  _last = to;
}
