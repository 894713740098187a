/*
 * Prepares a closed polygon once and then answers whether points, segments and rectangles lie in
 * it or meet its border. The constructor turns the corners into sides, judges the convexity and
 * sorts the sides into horizontal bands, so that a question has to look only at the sides in the
 * bands of its heights. GetBand and AnySideBetween lead the questions to these bands. When the
 * input gives no bands, each question about a place is answered with false.
 */
#include "picking/QORLasso.h"

#include <algorithm>
#include <cmath>

#include "geometry/QORIntersections.h"

QORLasso::QORLasso(const float* points, int count) {
  const auto corner = [&](int i) {
    return QORMathPoint2D(points[2 * (i % count)], points[2 * (i % count) + 1]);
  };
  double bottom = 0;
  for (int i = 0; i < count; ++i) {
    const Side side{corner(i), corner(i + 1)};
    // One corner that isn't finite drops the whole polygon, as its sides could not be assigned to
    // bands.
    if (!std::isfinite(side.from.x + side.from.y)) {
      _sides.clear();
      break;
    }
    _top = i ? std::min(_top, side.from.y) : side.from.y;
    bottom = i ? std::max(bottom, side.from.y) : side.from.y;
    if (side.from != side.to) _sides.push_back(side);
  }
  // Comes before the early return, as _isConvex has no initial value of its own.
  _isConvex = FindConvexity();
  if (_sides.size() < 3) return;

  constexpr size_t MostBands = 256, MostEntries = 1 << 22;
  // As many bands as sides, up to 256, but fewer where long sides that run through all bands would
  // make the lists too large: 65536 sides get 4194304 / 65536 = 64 bands.
  _bands.resize(std::clamp(MostEntries / _sides.size(), size_t{1}, std::min(_sides.size(), MostBands)));
  _bandHeight = (bottom - _top) / static_cast<double>(_bands.size());
  for (const Side& side : _sides) {
    const auto [low, high] = std::minmax(side.from.y, side.to.y);
    for (size_t band = GetBand(low); band <= GetBand(high); ++band) _bands[band].push_back(side);
  }
}

// By the sum of all turns, as a star also turns to one side only.
bool QORLasso::FindConvexity() const {
  double sum = 0;
  int left = 0, right = 0;
  for (size_t i = 0; i < _sides.size(); ++i) {
    const Side &side = _sides[i], &next = _sides[(i + 1) % _sides.size()];
    const QORMathVector2D u = side.to - side.from, v = next.to - next.from;
    const double turn = std::atan2(u ^ v, u * v);
    left += turn > 0, right += turn < 0;
    sum += turn;
  }
  // A square turns four times by π/2, in sum 2π; a five-pointed star turns five times by 4π/5, in
  // sum 4π. The limit of 3π lies between them.
  return (left == 0 || right == 0) && std::abs(sum) < 3 * M_PI;
}

size_t QORLasso::GetBand(double y) const {
  const double band = (y - _top) / _bandHeight, last = static_cast<double>(_bands.size() - 1);
  // NaN, from 0 / 0 when all corners have the same height, fails the comparison and gives the
  // first band. Heights beyond the polygon give the first or the last band.
  return band > 0 ? static_cast<size_t>(std::min(band, last)) : 0;
}

bool QORLasso::AnySideBetween(double low, double high, const auto& test) const {
  // GetBand needs at least one band. As bands are coarse, the test also gets sides beyond the
  // heights and has to check them itself.
  if (_bands.empty()) return false;
  for (size_t band = GetBand(low); band <= GetBand(high); ++band)
    if (std::ranges::any_of(_bands[band], test)) return true;
  return false;
}

bool QORLasso::WindsAround(const QORMathPoint2D& point) const {
  if (_bands.empty() || !std::isfinite(point.x + point.y)) return false;
  int winding = 0;
  for (const auto& [from, to] : _bands[GetBand(point.y)]) {
    // An end at the very height of the point counts as above it. So where two sides meet at that
    // height and go on downwards, just one of them is counted.
    if ((from.y <= point.y) == (to.y <= point.y)) continue;
    const bool goesDown = from.y <= point.y;
    const bool isLeft = ((to - from) ^ (point - from)) > 0;
    if (isLeft == goesDown) winding += goesDown ? 1 : -1;
  }
  return winding != 0;
}

bool QORLasso::IsOnBorder(const QORMathPoint2D& point) const {
  constexpr double Square = double{BorderWidth} * BorderWidth;
  return AnySideBetween(point.y - BorderWidth, point.y + BorderWidth, [&](const Side& side) {
    const QORMathVector2D along = side.to - side.from, way = point - side.from;
    const double length = along * along, at = way * along, beside = along ^ way;
    // The far end needs no test for nearness, as the next side begins there. Comparing squares,
    // with the squared length as factor, needs neither a root nor a division.
    return way * way <= Square || (at >= 0 && at <= length && beside * beside <= Square * length);
  });
}

// Between two sides that the segment crosses, all of it lies on the same side of the border.
bool QORLasso::IsLineInside(const QORMathPoint2D& from, const QORMathPoint2D& to) const {
  if (!IsPointInside(from) || !IsPointInside(to)) return false;
  if (_isConvex) return true;
  const QORMathVector2D way = to - from;
  std::vector<double> crossings;
  const auto [low, high] = std::minmax(from.y, to.y);
  // On the border it may just miss those that lead away from there.
  constexpr double Beyond = 0.01;
  AnySideBetween(low - BorderWidth, high + BorderWidth, [&](const Side& side) {
    const QORMathVector2D along = side.to - side.from, start = side.from - from;
    const double determinant = way ^ along, t = (start ^ along) / determinant,
                 u = (start ^ way) / determinant;
    // Parallel sides, with a determinant of 0, give no crossing. A crossing too many does no harm,
    // as it only adds another middle to test below.
    if (determinant != 0 && t > 0 && t < 1 && u >= -Beyond && u <= 1 + Beyond) crossings.push_back(t);
    return false;
  });
  if (crossings.empty()) return true;
  crossings.push_back(0), crossings.push_back(1);
  std::ranges::sort(crossings);
  for (size_t i = 1; i < crossings.size(); ++i) {
    constexpr double Touch = 1e-9;  // crossings of one corner
    const double length = crossings[i] - crossings[i - 1];
    // Crossings at 0.25 and 0.75 lead to tests at 0.125, 0.5 and 0.875. A side found in several
    // bands gives its crossing repeatedly, and these pieces without length are passed over.
    if (length > Touch && !IsPointInside(from + way * (crossings[i - 1] + length / 2))) return false;
  }
  return true;
}

bool QORLasso::MeetsRectangle(const QORMathPoint2D& low, const QORMathPoint2D& high) const {
  const double left = low.x - BorderWidth, right = high.x + BorderWidth, top = low.y - BorderWidth,
               bottom = high.y + BorderWidth;
  return AnySideBetween(top, bottom, [&](const Side& side) {
    // The part of the side between the borders to the left and to the right, and then its heights.
    double first = 0, last = 1;
    return QORClipToInterval(side.from.x, side.to.x, left, right, first, last) &&
           QORClipToInterval(side.from.y, side.to.y, top, bottom, first, last);
  });
}
