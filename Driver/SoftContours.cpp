/*
 * Numbers the points of contours and cuts large areas into pieces. The cutter takes an area as a
 * loose set of edges and halves it until a piece is small or no cut is worth its crossings; only
 * then are the edges linked to closed contours again. Points on the cuts go to the end of the
 * caller's vector. Splits of sides that two pieces share are remembered, so that both pieces end
 * up with the same points along them.
 */
#include "SoftContours.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

namespace {

constexpr uint32_t None = UINT32_MAX;

// Halves an area again and again, where the fewest edges cross the cut: hatches between their lines, a gear
// between its teeth.
class Cutter {
 public:
  // Points numbered from _given on were made by cuts.
  explicit Cutter(std::vector<float>& points) : _points(points), _given(points.size() / 2) {}

  std::vector<SoftContours> Cut(const SoftContours& area) {
    std::vector<Edges> pieces, open(1);
    area.ForEachEdge([&](uint32_t from, uint32_t to) { open[0].emplace_back(from, to); });
    while (!open.empty()) {
      Edges piece = std::move(open.back());
      open.pop_back();
      AddSplits(piece);
      if (!Halve(piece, open)) pieces.push_back(std::move(piece));
    }
    std::vector<SoftContours> result;
    for (Edges& piece : pieces) {
      // Once more, because a later cut of a neighbour may have split a side of a piece that was
      // finished before.
      AddSplits(piece);
      result.push_back(Link(piece));
    }
    return result;
  }

 private:
  using Edge = std::pair<uint32_t, uint32_t>;
  using Edges = std::vector<Edge>;

  struct Line {
    double x = 0, y = 0;  // its normal
    double place = 0;
    size_t crossings = SIZE_MAX;
  };

  // The normal has length one, so this is the distance from the origin along it.
  double GetPlace(const Line& line, uint32_t point) const {
    return _points[2 * size_t{point}] * line.x + _points[2 * size_t{point} + 1] * line.y;
  }

  // Returns false for a piece that should stay whole. The first try runs along most edges, as
  // between hatches; the other direction is tried only if more than one edge in 64 is crossed.
  bool Halve(const Edges& piece, std::vector<Edges>& halves) {
    constexpr size_t CornersOfPiece = 1024, ManyPerCrossing = 64;
    if (piece.size() < CornersOfPiece) return false;
    const auto [x, y] = FindDirection(piece);
    Line cut = FindCut(piece, -y, x);
    if (cut.crossings > piece.size() / ManyPerCrossing)
      if (const Line across = FindCut(piece, x, y); across.crossings < cut.crossings) cut = across;
    // Each crossing adds an edge to both halves, which must become smaller.
    const size_t above =
        std::ranges::count_if(piece, [&](const Edge& edge) { return GetPlace(cut, edge.first) > cut.place; });
    const size_t smaller = std::min(above, piece.size() - above);
    // Keeps the halving finite. Of 2000 edges the smaller side needs at least 250 and then allows
    // 62 crossings, so the larger half has about 1812 edges, still fewer than before. A cut that
    // was not found has SIZE_MAX crossings and fails here, too.
    if (smaller < piece.size() / 8 || cut.crossings > smaller / 4) return false;
    Cut(piece, cut, halves);
    return true;
  }

  // That of most edges, if there is one.
  std::pair<double, double> FindDirection(const Edges& piece) const {
    // Sums the edges by length with their angles doubled, so that opposite directions add up
    // instead of cancelling. Equal sides of a square give 0 and no direction; with 7 of 8 parts of
    // the length along x the result is 6 of 8, which is enough.
    double xx = 0, xy = 0, yy = 0;
    for (const auto& [from, to] : piece) {
      const double x = double{_points[2 * size_t{to}]} - _points[2 * size_t{from}],
                   y = double{_points[2 * size_t{to} + 1]} - _points[2 * size_t{from} + 1],
                   length = std::sqrt(x * x + y * y);
      if (length == 0) continue;
      xx += x * x / length, xy += x * y / length, yy += y * y / length;
    }
    constexpr double LeastShare = 0.5;
    if (std::hypot(2 * xy, xx - yy) < LeastShare * (xx + yy)) return {1, 0};
    const double angle = std::atan2(2 * xy, xx - yy) / 2;
    return {std::cos(angle), std::sin(angle)};
  }

  // Near the middle. Of equal ones that in the widest gap, so that no edge is split along its length.
  Line FindCut(const Edges& piece, double x, double y) {
    Line cut{x, y};
    constexpr size_t Samples = 256;
    std::array<double, Samples> sample;
    for (size_t i = 0; i < Samples; ++i) sample[i] = GetPlace(cut, piece[i * piece.size() / Samples].first);
    std::ranges::sort(sample);
    // The middle quarter of the sampled places, from sample 96 to 160, bounds the search.
    const double first = sample[Samples * 3 / 8], last = sample[Samples * 5 / 8];

    size_t crossings = 0;
    _ends = {{first, 0}, {last, 0}};
    for (const auto& [from, to] : piece) {
      const double a = GetPlace(cut, from), b = GetPlace(cut, to), low = std::min(a, b),
                   high = std::max(a, b);
      // Edges crossed just behind the first place. The sweep below goes on from this count, adding
      // one at each lower end and taking one away at each upper end.
      crossings += low <= first && high > first;
      if (low > first && low < last) _ends.emplace_back(low, 1);
      if (high > first && high < last) _ends.emplace_back(high, -1);
    }
    std::ranges::sort(_ends);
    double widest = 0;
    for (auto i = _ends.begin(); i + 1 != _ends.end(); ++i) {
      crossings += i->second;
      const double gap = i[1].first - i->first, middle = i->first + gap / 2;
      // Ends at the same place leave no room between them, so the counts on the way through them
      // are never used.
      if (!(middle > i->first) || crossings > cut.crossings || (crossings == cut.crossings && gap <= widest))
        continue;
      cut.place = middle, cut.crossings = crossings, widest = gap;
    }
    return cut;
  }

  void Cut(const Edges& piece, const Line& cut, std::vector<Edges>& result) {
    Edges halves[2];
    std::vector<std::pair<double, uint32_t>> crossings;
    const Line along{-cut.y, cut.x};
    for (const auto& [from, to] : piece) {
      // A point right on the cut belongs below, here as in the count by Halve, so that no edge is
      // lost or taken twice.
      const bool startsAbove = GetPlace(cut, from) > cut.place, endsAbove = GetPlace(cut, to) > cut.place;
      if (startsAbove == endsAbove) {
        halves[startsAbove].emplace_back(from, to);
        continue;
      }
      // The same point for an edge in both directions.
      const uint32_t point = startsAbove ? AddPoint(to, from, cut) : AddPoint(from, to, cut);
      crossings.emplace_back(GetPlace(along, point), point);
      halves[startsAbove].emplace_back(from, point);
      halves[endsAbove].emplace_back(point, to);
    }
    // Along the cut every other stretch is inside.
    std::ranges::sort(crossings);
    // Contours are closed, so the crossings come in pairs. Both halves get the same new side,
    // which closes them.
    for (size_t i = 0; i + 1 < crossings.size(); i += 2)
      for (Edges& half : halves) half.emplace_back(crossings[i].second, crossings[i + 1].second);
    for (Edges& half : halves) result.push_back(std::move(half));
  }

  uint32_t AddPoint(uint32_t low, uint32_t high, const Line& cut) {
    // The ends lie on different sides of the cut, so the divisor is not zero.
    const double from = GetPlace(cut, low), share = (cut.place - from) / (GetPlace(cut, high) - from);
    for (size_t i = 0; i < 2; ++i) {
      const double a = _points[2 * size_t{low} + i], b = _points[2 * size_t{high} + i];
      _points.push_back(static_cast<float>(a + (b - a) * share));
    }
    const auto point = static_cast<uint32_t>(_points.size() / 2 - 1);
    // Only a side between two made points can belong to two pieces; an edge with a given point has
    // no neighbour to tell.
    if (std::min(low, high) >= _given) _splits.emplace(std::minmax(low, high), point);
    return point;
  }

  // Where a later cut met a side that was made by a cut itself: pieces share it.
  void AddSplits(Edges& piece) const {
    for (size_t i = 0; i < piece.size();) {
      const auto [from, to] = piece[i];
      const auto found = std::min(from, to) < _given ? _splits.end() : _splits.find(std::minmax(from, to));
      if (found == _splits.end()) {
        ++i;
        continue;
      }
      piece[i].second = found->second;
      // The index stays, so the shortened edge is looked up again, and the appended one has its
      // turn later. If 10-11 was split at 20 and 10-20 at 21, the result is 10-21, 20-11 and
      // 21-20.
      piece.emplace_back(found->second, to);
    }
  }

  // Each point has two edges in a piece.
  SoftContours Link(const Edges& edges) {
    // Entries of earlier pieces are None again, because the walk below clears each point that it
    // passes.
    _neighbours.resize(_points.size() / 2, {None, None});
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
        // Goes on to the neighbour it didn't come from. The direction of the given contour may be
        // lost, which the even-odd rule doesn't mind.
        const uint32_t next = a == previous ? b : a;
        previous = point;
        point = next;
      } while (point != first);
    }
    return piece;
  }

  std::vector<float>& _points;
  const size_t _given;
  // By the ends of the side, lower number first, so that both pieces find it whichever way they
  // run.
  std::map<Edge, uint32_t> _splits;
  std::vector<std::pair<double, int>> _ends;  // of edges: 1 more lies behind the lower, one less the upper
  std::vector<std::array<uint32_t, 2>> _neighbours;
};

}  // namespace

SoftContours::SoftContours(const std::vector<float>& points, int contourCount, const int* counts) {
  contours.resize(static_cast<size_t>(std::max(contourCount, 0)));
  uint32_t point = 0;
  // A point that is left out still uses up its number, so the others keep their places in the
  // vector.
  for (size_t i = 0; i < contours.size(); ++i)
    for (const uint32_t end = point + counts[i]; point != end; ++point)
      if (std::isfinite(points[2 * size_t{point}]) && std::isfinite(points[2 * size_t{point} + 1]))
        contours[i].push_back(point);
}

// The vector must be the one that the contours number. An area of fewer than 1024 edges comes back
// as one piece, with no points added.
std::vector<SoftContours> SoftContours::CutToPieces(std::vector<float>& points) const {
  return Cutter(points).Cut(*this);
}
