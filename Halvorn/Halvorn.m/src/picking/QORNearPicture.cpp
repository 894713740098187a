/*
 * Keeps a small picture of depths around pixel (0, 0), to tell which faces show there and which
 * watched places are hidden. QORNearSpace turns places into pixels and into a depth that is linear
 * across the picture for a plane; its Frame finds the pixels that a box may take. QORNearPicture
 * draws convex outlines into a grid of points, each of which remembers its foremost surface, and
 * ends the watch on places that a surface hides. A place has to be entered with Watch before
 * SetDepth. IsWanted, Covers and GetFarthest let a caller pass over what can't change the picture.
 */
#include "picking/QORNearPicture.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "geometry/QOR4x4Matrix.h"

// Neighbours overlap, so that rounding leaves no gap between them.
constexpr static double Overlap = 1e-4;
// What lies so near to the border of a face, in pixels, may belong to its neighbour.
constexpr static double Beside = 1 / 64.;

QORNearSpace::QORNearSpace(const Rays& begin, const Rays& end) : _begin(begin), _end(end) {
  // The three vectors made from these products each measure one direction and ignore the other
  // two: _sight gives 1 for the way from the begin to the end and 0 for right and down, and the
  // others likewise.
  const QORMathVector way = end.origin - begin.origin, across = begin.right ^ begin.down;
  const double volume = across * way;
  if (volume == 0) return;
  _sight = across / volume;
  _toRight = (begin.down ^ way) / volume;
  _toBottom = (way ^ begin.right) / volume;
  // How much larger a pixel is at the end than at the begin; 1 when the rays are parallel.
  _spread = end.right.Norm() / begin.right.Norm();
  _width = begin.right.Norm() * _sight.Norm();
}

QORMathVector2D QORNearSpace::GetPixel(const QORMathPoint& place) const {
  const QORMathVector way = place - _begin.origin;
  // The size of a pixel at this place, compared with the begin. With _spread 3, halfway along, it
  // is 1 + 2 * 0.5 = 2, so 10 begin pixels sideways become pixel 5. At or behind the point where
  // the rays meet there is no pixel, and NaN fails later comparisons.
  const double spread = 1 + (_spread - 1) * (_sight * way),
               scale = spread > 0 ? 1 / spread : std::numeric_limits<double>::quiet_NaN();
  return {_toRight * way * scale, _toBottom * way * scale};
}

double QORNearSpace::GetDepth(const QORMathPoint& place) const {
  const double part = _sight * (place - _begin.origin), spread = 1 + (_spread - 1) * part;
  // Runs from 0 at the begin to 1 at the end, but not evenly: with _spread 3, halfway gives 3 *
  // 0.5 / 2 = 0.75. This is what makes the depth of a plane linear in the pixels.
  return spread > 0 ? _spread * part / spread : -std::numeric_limits<double>::infinity();
}

QORMathPoint QORNearSpace::GetPlace(const QORMathVector2D& pixel, double depth) const {
  const QORMathPoint begin = _begin.At(pixel);
  // The inverse of GetDepth: with _spread 3, depth 0.75 gives 0.75 / (3 - 2 * 0.75) = 0.5, halfway
  // along the ray of the pixel.
  return begin + (_end.At(pixel) - begin) * (depth / (_spread - (_spread - 1) * depth));
}

QORNearSpace::Plane QORNearSpace::GetPlane(const QORMathPoint& place, const QORMathVector& normal) const {
  const QORMathVector toPlace = place - _begin.origin;
  const double scale =
      _spread / (normal * (_end.origin - _begin.origin) + (_spread - 1) * (normal * toPlace));
  return {normal * toPlace * scale, {-(normal * _begin.right) * scale, -(normal * _begin.down) * scale}};
}

double QORNearSpace::GetRounding(double depth) const {
  constexpr double Trifle = 1e-5;
  const double spread = _spread - (_spread - 1) * depth;
  // A hundred-thousandth of the way from begin to end, converted to a difference in depth by the
  // derivative of GetDepth. With _spread 3 at depth 0.75 the factor is 1.5 * 1.5 / 3 = 0.75.
  return Trifle * spread * spread / _spread;
}

double QORNearSpace::GetWidth(double depth) const {
  // The width of a pixel at this depth, likewise as a difference in depth, so that it can be
  // compared with distances between surfaces.
  return _width * (_spread - (_spread - 1) * depth);
}

// Brings the three measures of the space into the frame of the matrix once, so that boxes can be
// examined there without transforming their corners.
QORNearSpace::Frame::Frame(const QORNearSpace& space, const QOR4x4Matrix& toRoot) {
  const double* const m = toRoot.GetElements();
  const QORMathVector origin = toRoot * QORMathPoint() - space._begin.origin;
  const auto make = [&](const QORMathVector& way, double start) {
    return Axis{{QORMathVector(m) * way, QORMathVector(m + 4) * way, QORMathVector(m + 8) * way},
                origin * way + start};
  };
  _right = make(space._toRight, 0);
  _down = make(space._toBottom, 0);
  _spread = make(space._sight * (space._spread - 1), 1);
}

std::pair<double, double> QORNearSpace::Frame::Axis::Find(const QORBoxTree::Box& box) const {
  double low = start, high = start;
  for (int axis = 0; axis < 3; ++axis) {
    const double factor = factors[axis];
    // The sign of the factor chooses the end of the box that gives the least value: with factor -2
    // and a box from 1 to 3, low gets -6 and high gets -2.
    low += factor * box.limits[factor < 0][axis];
    high += factor * box.limits[factor >= 0][axis];
  }
  return {low, high};
}

std::pair<QORMathVector2D, QORMathVector2D> QORNearSpace::Frame::Find(const QORBoxTree::Box& box) const {
  constexpr double Far = std::numeric_limits<double>::infinity();
  const auto [least, most] = _spread.Find(box);
  // A box that reaches to where the rays meet, or behind it, has no bounded picture and may appear
  // anywhere. The negated comparison catches NaN too.
  if (!(least > 0)) return {{-Far, -Far}, {Far, Far}};
  const auto [left, right] = _right.Find(box);
  const auto [top, bottom] = _down.Find(box);
  // Each bound takes the divisor that moves it outwards: with spreads from 1 to 2, a left of -4
  // stays -4 and a left of 4 becomes 2. The rectangle may be too large, but not too small.
  return {{left / (left < 0 ? least : most), top / (top < 0 ? least : most)},
          {right / (right < 0 ? most : least), bottom / (bottom < 0 ? most : least)}};
}

QORNearPicture::Axis::Axis(double low, double high, double step_) : step(step_) {
  // The first point lies on a multiple of the pixel size, at or after low.
  first = std::ceil(low / (PointsPerPixel * step)) * PointsPerPixel * step;
  count = 1 + (high > first ? static_cast<int>((high - first) / step) : 0);  // one also beside the picture
}

std::pair<int, int> QORNearPicture::Axis::Find(double low, double high) const {
  const auto getLast = [this](double pixel) {
    const double i = (pixel - first) / step;
    // Limited before the conversion, as infinite bounds come here and don't fit into an int.
    return i >= 0 ? static_cast<int>(std::min<double>(i, count)) : -1;
  };
  // The points above low and up to high. With points at 0, 0.5, 1 and so on, 0.6 to 1.7 gives
  // numbers 2 and 3. When none lies between, the first number exceeds the last and loops don't
  // run.
  return {getLast(low) + 1, std::min(getLast(high), count - 1)};
}

int QORNearPicture::Axis::FindNearest(double pixel) const {
  const double i = (pixel - first) / step + 0.5;
  // Limited to the existing rows or columns, so a place outside the picture is kept in the
  // outermost one.
  return i > 0 ? static_cast<int>(std::min<double>(i, count - 1)) : 0;
}

// Pixels are taken together where the picture would become large.
static double GetPixelSize(double reach, const QORMathVector2D& low, const QORMathVector2D& high) {
  constexpr double MostPixels = 256;
  const QORMathVector2D size = high - low;
  // With a reach of 512 and a longer side of 2000, min(1024, 2000) / 256 takes 4 pixels together.
  return std::max(1., std::min(2 * reach, std::max(size.x, size.y)) / MostPixels);
}

QORNearPicture::QORNearPicture(double reach, const QORMathVector2D& low, const QORMathVector2D& high) {
  const double step = GetPixelSize(reach, low, high) / PointsPerPixel;
  _columns = Axis(std::max(low.x, -reach), std::min(high.x, reach), step);
  _rows = Axis(std::max(low.y, -reach), std::min(high.y, reach), step);
  // -1 marks a point at which no surface has been drawn yet.
  _shown.resize(static_cast<size_t>(_columns.count) * _rows.count, -1);
  _watched.resize(static_cast<size_t>(_rows.count));
}

void QORNearPicture::Watch(int place, const QORMathVector2D& pixel, int layer, int face) {
  const size_t number = static_cast<size_t>(place);
  if (number >= _places.size()) _places.resize(number + 1);
  // Writes the whole place anew, so a depth has to be set after this. Its pixel must not change
  // while it is watched, as the row is sorted by it.
  _places[number] = {pixel, layer, face};
  std::vector<int>& row = _watched[static_cast<size_t>(_rows.FindNearest(pixel.y))];
  row.insert(FindWatched(row, pixel.x), place);
}

// Each row of them goes from left to right.
std::vector<int>::iterator QORNearPicture::FindWatched(std::vector<int>& row, double left) const {
  return std::ranges::lower_bound(
      row, left, {}, [this](int number) { return _places[static_cast<size_t>(number)].pixel.x; });
}

// Visits the watched places in the rectangle, widened by Beside, and drops those for which
// endsWatch answers true. The rows only preselect, as the outermost ones also hold places from far
// outside; hence the exact test of the height.
void QORNearPicture::ForEachWatched(const QORMathVector2D& low, const QORMathVector2D& high,
                                    const auto& endsWatch) {
  const auto endsHere = [&](int number) {
    Place& place = _places[static_cast<size_t>(number)];
    return place.pixel.y >= low.y - Beside && place.pixel.y <= high.y + Beside && endsWatch(place);
  };
  const int last = _rows.FindNearest(high.y + Beside);
  for (int i = _rows.FindNearest(low.y - Beside); i <= last; ++i) {
    std::vector<int>& row = _watched[static_cast<size_t>(i)];
    if (row.empty()) continue;
    const auto end = FindWatched(row, high.x + Beside);
    // Keeps the order of those that remain, on which FindWatched relies.
    row.erase(std::remove_if(FindWatched(row, low.x - Beside), end, endsHere), end);
  }
}

void QORNearPicture::SetDepth(int number, double depth, const QORNearSpace& space) {
  // Hides reads all three values, so they are set together.
  Place& place = _places[static_cast<size_t>(number)];
  place.depth = depth;
  place.rounding = space.GetRounding(depth);
  place.width = space.GetWidth(depth);
}

// Where a row crosses a convex outline: from left to right.
static std::pair<double, double> FindRow(std::span<const QORMathVector2D> outline, double y) {
  // If the row misses the outline, left stays above right, and Axis::Find then gives an empty
  // range.
  double left = std::numeric_limits<double>::max(), right = -left;
  const auto add = [&](double x) { left = std::min(left, x), right = std::max(right, x); };
  const QORMathVector2D* from = &outline.back();
  for (const QORMathVector2D& to : outline) {
    const auto [low, high] = std::minmax(from->y, to.y);
    if (y >= low - Overlap && y <= high + Overlap) {
      // A nearly level side would divide by almost nothing, so both of its ends count instead. For
      // the others, y is clamped, so that the tolerance doesn't carry the crossing beyond the
      // side.
      if (high - low > Overlap)
        add(from->x + (std::clamp(y, low, high) - from->y) * (to.x - from->x) / (to.y - from->y));
      else
        add(from->x), add(to.x);
    }
    from = &to;
  }
  return {left - Overlap, right + Overlap};
}

// Most of what is far away lies between the points and the places.
void QORNearPicture::Draw(std::span<const QORMathVector2D> outline, const Surface& surface) {
  QORMathVector2D low = outline[0], high = low;
  for (const QORMathVector2D& corner : outline) {
    low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
    high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
  }
  // Places lie between the points of the grid as well, so they are tested against the outline
  // itself. A hidden one leaves its row and isn't tested again.
  ForEachWatched(low, high, [&](Place& place) { return place.isHidden = Hides(outline, surface, place); });

  int number = -1;
  const auto [first, last] = _rows.Find(low.y - Overlap, high.y + Overlap);
  for (int row = first; row <= last; ++row) {
    const auto [left, right] = FindRow(outline, _rows.At(row));
    const auto [from, to] = _columns.Find(left, right);
    for (int column = from; column <= to; ++column) {
      int& shown = _shown[GetPoint(row, column)];
      if (shown >= 0 && !IsInFront(surface, _surfaces[static_cast<size_t>(shown)], GetPixel(row, column)))
        continue;
      // The surface is stored only when it wins its first point, so one that is covered entirely
      // takes no room.
      if (number < 0) {
        number = static_cast<int>(_surfaces.size());
        _surfaces.push_back(surface);
      }
      shown = number;
    }
  }
}

// A face that ends in this very place hides what lies well behind it. Others may begin there, a trifle beside
// or before it. One that comes from two sides doesn't end there.
bool QORNearPicture::Hides(std::span<const QORMathVector2D> outline, const Surface& surface, Place& place) {
  constexpr double Behind = 1 / 2.;  // in pixels
  // A face doesn't hide its own places, and a higher layer doesn't hide a lower one.
  if (surface.face == place.face || surface.layer > place.layer) return false;
  const double behind = surface.layer < place.layer ? std::numeric_limits<double>::max()
                                                    : place.depth - surface.plane.At(place.pixel);
  // Too little behind to be told from rounding or from the slope of the surface. A depth that is
  // NaN ends here too and hides nothing.
  if (!(behind > place.rounding + Beside * surface.plane.GetStep())) return false;
  bool isLeft = true, isRight = true;  // by the way that the outline turns
  QORMathVector2D border{0, 0};
  double away = 0;
  for (size_t i = 0; i < outline.size(); ++i) {
    const QORMathVector2D &from = outline[i], side = outline[i + 1 < outline.size() ? i + 1 : 0] - from;
    // The turn is the distance from the line of the side times its length, so squares are compared
    // without a root.
    const double turn = side ^ (place.pixel - from), square = side.SquareNorm();
    if (turn * turn <= Beside * Beside * square)
      border = side, away = turn;
    else
      (turn > 0 ? isRight : isLeft) = false;
    // The place lies to the left of one side and to the right of another, thus outside the convex
    // outline, whichever way that runs.
    if (!isLeft && !isRight) return false;
  }
  // Not near any side, so the place is well inside.
  if (border.SquareNorm() == 0) return true;
  const QORMathVector2D inwards = QORMathVector2D(-border.y, border.x) * (isLeft ? 1 : -1);
  const bool isOver = (isLeft ? away : -away) >= -Overlap * border.Norm();
  // At a border the surface hides the place if it reaches there and lies more than half a pixel's
  // width before it. Otherwise a piece of the same face must have come up to the place from the
  // opposite side earlier; border and inwards remember that piece between calls.
  if ((isOver && behind > Behind * place.width) ||
      (place.border == surface.face && inwards * place.inwards < 0))
    return true;
  place.border = surface.face;
  place.inwards = inwards;
  return false;
}

// Draws only the points of the outline that keeps accepts, each as a square of one step.
// Neighbouring squares share their borders, so places between the points can be hidden too.
void QORNearPicture::DrawCut(std::span<const QORMathVector2D> outline, const Surface& surface,
                             const Keeps& keeps) {
  for (int row = 0; row < _rows.count; ++row) {
    const auto [left, right] = FindRow(outline, _rows.At(row));
    const auto [from, to] = _columns.Find(left, right);
    for (int column = from; column <= to; ++column)
      if (const QORMathVector2D pixel = GetPixel(row, column); keeps(pixel))
        DrawRow(row, pixel.x - _columns.step / 2, pixel.x + _columns.step / 2, surface);
  }
}

void QORNearPicture::DrawRow(int row, double left, double right, const Surface& surface) {
  const double top = _rows.At(row) - _rows.step / 2, bottom = top + _rows.step;
  const QORMathVector2D corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
  Draw(corners, surface);
}

bool QORNearPicture::IsInFront(const Surface& surface, const Surface& other,
                               const QORMathVector2D& pixel) const {
  constexpr double OneDepth = 1e-8;
  // The layer decides before the depth, then the rank, then the higher face number. So with equal
  // depths the result doesn't depend on which face was drawn first. If the depths can't be
  // compared, the answer is false and what is shown stays.
  if (surface.layer != other.layer) return surface.layer < other.layer;
  const double behind = surface.plane.At(pixel) - other.plane.At(pixel);
  if (!(std::abs(behind) <= OneDepth)) return behind < 0;
  return surface.rank != other.rank ? surface.rank < other.rank : surface.face >= other.face;
}

bool QORNearPicture::IsWanted(const QORMathVector2D& low, const QORMathVector2D& high) {
  const auto [top, bottom] = _rows.Find(low.y - Overlap, high.y + Overlap);
  const auto [left, right] = _columns.Find(low.x - Overlap, high.x + Overlap);
  if (top <= bottom && left <= right) return true;
  bool isWatched = false;
  ForEachWatched(low, high, [&](const Place&) {
    isWatched = true;
    // False keeps the place watched, as this is only a question.
    return false;
  });
  return isWatched;
}

bool QORNearPicture::Covers(const QORMathVector2D& low, const QORMathVector2D& high, int layer,
                            double depth) const {
  // Widened by a step, so that a small rectangle between points is judged by the points around it.
  // If the picture has none there, the answer is true; watched places aren't considered here.
  const auto [top, bottom] = _rows.Find(low.y - _rows.step, high.y + _rows.step);
  const auto [left, right] = _columns.Find(low.x - _columns.step, high.x + _columns.step);
  for (int row = top; row <= bottom; ++row)
    for (int column = left; column <= right; ++column) {
      const int shown = _shown[GetPoint(row, column)];
      if (shown < 0) return false;
      const Surface& surface = _surfaces[static_cast<size_t>(shown)];
      // The negation lets NaN count as not covered.
      if (surface.layer == layer && !(surface.plane.At(GetPixel(row, column)) < depth)) return false;
    }
  return true;
}

// Gives nothing while a point is still empty. As points don't become empty again, _gap only moves
// forward and the search goes on where it stopped.
std::optional<double> QORNearPicture::GetFarthest(int layer) {
  while (_gap < _shown.size() && _shown[_gap] >= 0) ++_gap;
  if (_gap < _shown.size() || _shown.empty()) return {};
  // The last answer is used again as long as its point shows the same surface; otherwise all
  // points are searched anew.
  if (_farthest && _farthest->layer == layer && _shown[_farthest->point] == _farthest->shown)
    return _farthest->depth;
  _farthest = {0, _shown[0], layer, -std::numeric_limits<double>::max()};
  for (int row = 0; row < _rows.count; ++row)
    for (int column = 0; column < _columns.count; ++column) {
      const size_t point = GetPoint(row, column);
      const Surface& surface = _surfaces[static_cast<size_t>(_shown[point])];
      const double depth = surface.plane.At(GetPixel(row, column));
      if (surface.layer == layer && depth > _farthest->depth)
        _farthest = {point, _shown[point], layer, depth};
    }
  // Still the lowest double when no point shows this layer.
  return _farthest->depth;
}
