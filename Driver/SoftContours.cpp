#include "SoftContours.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace {

constexpr uint32_t None = UINT32_MAX;

// Cuts by two sets of parallel lines: hatches along their own, which few of these cross.
class Cutter {
 public:
  Cutter(std::vector<float>& points, const SoftContours& area) : _points(points), _area(area) {
    FindDirection();
    PlacePoints();
    area.ForEachEdge([&](uint32_t from, uint32_t to) {
      for (size_t axis = 0; axis < 2; ++axis) {
        _sorted[axis].push_back(_places[from][axis]);
        _length[axis] += std::abs(_places[to][axis] - _places[from][axis]);
      }
    });
    for (std::vector<double>& places : _sorted) std::ranges::sort(places);
  }

  // Into about so many, unless that made far more corners.
  std::vector<SoftContours> Cut(size_t count) {
    const size_t mostAlong = GetMost(Along), mostAcross = GetMost(Across);
    const auto side = static_cast<size_t>(std::sqrt(static_cast<double>(count)));
    const size_t across = std::min(mostAcross, std::max(side, count / mostAlong));
    std::vector<SoftContours> pieces{_area};
    for (const auto& [axis, bands] : {std::pair(Across, across), std::pair(Along, count / across)}) {
      const std::vector<double> cuts = FindCuts(_sorted[axis], std::min(bands, GetMost(axis)));
      if (cuts.empty()) continue;
      std::vector<SoftContours> smaller;
      for (const SoftContours& piece : pieces) Cut(piece, axis, cuts, smaller);
      pieces = std::move(smaller);
    }
    return pieces;
  }

 private:
  enum Axis : size_t { Along, Across };
  using Edge = std::pair<uint32_t, uint32_t>;
  using Place = std::array<double, 2>;

  // That of most edges, if there is one.
  void FindDirection() {
    double xx = 0, xy = 0, yy = 0;
    _area.ForEachEdge([&](uint32_t from, uint32_t to) {
      const double x = double{_points[2 * size_t{to}]} - _points[2 * size_t{from}],
                   y = double{_points[2 * size_t{to} + 1]} - _points[2 * size_t{from} + 1],
                   length = std::hypot(x, y);
      if (length == 0) return;
      xx += x * x / length, xy += x * y / length, yy += y * y / length;
    });
    constexpr double LeastShare = 0.5;
    if (std::hypot(2 * xy, xx - yy) < LeastShare * (xx + yy)) return;
    const double angle = std::atan2(2 * xy, xx - yy) / 2;
    _cos = std::cos(angle), _sin = std::sin(angle);
  }

  void PlacePoints() {
    for (size_t i = 2 * _places.size(); i < _points.size(); i += 2) {
      const double x = _points[i], y = _points[i + 1];
      _places.push_back({x * _cos + y * _sin, y * _cos - x * _sin});
    }
  }

  // Each cut adds as many corners as edges cross it, on average.
  size_t GetMost(Axis axis) const {
    constexpr double Share = 0.25;
    const std::vector<double>& places = _sorted[axis];
    const auto count = static_cast<double>(places.size());
    const double crossings = _length[axis] / (places.back() - places.front()),
                 most = Share * count / crossings;
    return most > 1 ? static_cast<size_t>(std::min(most, count)) : 1;
  }

  // In the widest gaps nearby, so that no edge is split along its length.
  static std::vector<double> FindCuts(const std::vector<double>& places, size_t bandCount) {
    std::vector<double> cuts;
    const size_t step = places.size() / bandCount;
    for (size_t first = step; first + step / 2 < places.size(); first += step) {
      size_t widest = first;
      for (size_t i = first; i < first + step / 2; ++i)
        if (places[i] - places[i - 1] > places[widest] - places[widest - 1]) widest = i;
      const double cut = (places[widest - 1] + places[widest]) / 2;
      if (cut > places[widest - 1]) cuts.push_back(cut);
    }
    return cuts;
  }

  void Cut(const SoftContours& piece, Axis axis, const std::vector<double>& cuts,
           std::vector<SoftContours>& result) {
    std::vector<std::vector<Edge>> bands(cuts.size() + 1);
    std::vector<std::vector<std::pair<double, uint32_t>>> crossings(cuts.size());
    const auto findBand = [&](uint32_t point) {
      return static_cast<size_t>(std::ranges::upper_bound(cuts, _places[point][axis]) - cuts.begin());
    };
    piece.ForEachEdge([&](uint32_t from, uint32_t to) {
      size_t band = findBand(from);
      const size_t last = findBand(to);
      // The same points for an edge in both directions.
      const auto [low, high] = band < last ? Edge(from, to) : Edge(to, from);
      while (band != last) {
        const size_t next = band < last ? band + 1 : band - 1, cut = std::min(band, next);
        const uint32_t point = AddPoint(low, high, axis, cuts[cut]);
        crossings[cut].emplace_back(_places[point][1 - axis], point);
        bands[band].emplace_back(from, point);
        from = point;
        band = next;
      }
      bands[band].emplace_back(from, to);
    });
    // Along a cut every other stretch is inside.
    for (size_t cut = 0; cut < cuts.size(); ++cut) {
      std::ranges::sort(crossings[cut]);
      for (size_t i = 0; i + 1 < crossings[cut].size(); i += 2)
        for (const size_t band : {cut, cut + 1})
          bands[band].emplace_back(crossings[cut][i].second, crossings[cut][i + 1].second);
    }
    for (const std::vector<Edge>& edges : bands)
      if (!edges.empty()) result.push_back(Link(edges));
  }

  uint32_t AddPoint(uint32_t low, uint32_t high, Axis axis, double cut) {
    const double from = _places[low][axis], share = (cut - from) / (_places[high][axis] - from);
    for (size_t i = 0; i < 2; ++i) {
      const double a = _points[2 * size_t{low} + i], b = _points[2 * size_t{high} + i];
      _points.push_back(static_cast<float>(a + (b - a) * share));
    }
    PlacePoints();
    return static_cast<uint32_t>(_places.size() - 1);
  }

  // Each point has two edges in a piece.
  SoftContours Link(const std::vector<Edge>& edges) {
    _neighbours.resize(_places.size(), {None, None});
    const auto join = [this](uint32_t a, uint32_t b) {
      std::array<uint32_t, 2>& neighbours = _neighbours[a];
      neighbours[neighbours[0] == None ? 0 : 1] = b;
    };
    for (const auto& [from, to] : edges) join(from, to), join(to, from);
    SoftContours piece;
    for (const auto& [first, second] : edges) {
      if (_neighbours[first][0] == None) continue;
      SoftContours::Contour& contour = piece.contours.emplace_back();
      uint32_t previous = None, point = first;
      do {
        contour.push_back(point);
        const auto [a, b] = std::exchange(_neighbours[point], {None, None});
        const uint32_t next = a == previous ? b : a;
        previous = point;
        point = next;
      } while (point != first);
    }
    return piece;
  }

  std::vector<float>& _points;
  const SoftContours& _area;
  double _cos = 1, _sin = 0;
  std::vector<Place> _places;      // of the points, by both axes
  std::vector<double> _sorted[2];  // those of the given corners
  double _length[2] = {};          // of all edges
  std::vector<std::array<uint32_t, 2>> _neighbours;
};

}  // namespace

SoftContours::SoftContours(const std::vector<float>& points, int contourCount, const int* counts) {
  contours.resize(static_cast<size_t>(std::max(contourCount, 0)));
  uint32_t point = 0;
  for (size_t i = 0; i < contours.size(); ++i)
    for (const uint32_t end = point + counts[i]; point != end; ++point)
      if (std::isfinite(points[2 * size_t{point}]) && std::isfinite(points[2 * size_t{point} + 1]))
        contours[i].push_back(point);
}

std::vector<SoftContours> SoftContours::CutToPieces(std::vector<float>& points) const {
  constexpr size_t CornersOfPiece = 512;
  size_t count = 0;
  for (const Contour& contour : contours) count += contour.size();
  if (count < 2 * CornersOfPiece) return {*this};
  return Cutter(points, *this).Cut(count / CornersOfPiece);
}
