#include "geometry/QORPlaneCut.h"

#include <bit>
#include <cstdint>
#include <limits>
#include <numeric>
#include <tuple>

namespace {

using Segment = QORPlaneCut::Segment;

// Where as many segments end as begin, wherever that is, these add up to nothing.
uint64_t GetMark(const QORMathPoint& point) {
  uint64_t mark = 0;
  for (int axis = 0; axis < 3; ++axis) {
    mark ^= std::bit_cast<uint64_t>(point[axis] + 0.0);
    mark = (mark ^ mark >> 32) * 0x9E3779B97F4A7C15;
    mark ^= mark >> 29;
  }
  return mark;
}

// An end of a segment: twice its number, and one more where it leads to.
using End = uint32_t;

class Joiner {
 public:
  explicit Joiner(std::span<const Segment> outline)
      : _outline(outline), _next(2 * outline.size()), _place(_next.size()), _reached(_next.size()) {}

  QORPlaneCut::Rings Join() {
    JoinNearest(JoinTouching());
    std::vector<bool> isDone(_outline.size());
    for (End first = 1; first < _next.size(); first += 2)
      if (!isDone[first / 2]) Follow(first, isDone);
    constexpr double Most = 0.75;  // of whoever cares which way triangles turn
    _rings.turnAlike = _alike >= Most * _length;
    return std::move(_rings);
  }

 private:
  const QORMathPoint& At(End end) const {
    const Segment& segment = _outline[end / 2];
    return end % 2 ? segment.to : segment.from;
  }
  // Askew, as many points may lie in a plane across an axis.
  double GetPosition(End end) const { return (At(end) - QORMathPoint()) * QORMathVector(0.48, 0.6, 0.64); }
  void Join(End a, End b) { _next[a] = b, _next[b] = a; }

  // What leads to a point goes on with what leads away, as long as there are both. Answers those left over,
  // by their positions.
  std::vector<End> JoinTouching() {
    std::vector<End> ends(_next.size()), loose;
    std::iota(ends.begin(), ends.end(), 0);
    std::ranges::sort(ends, {}, [this](End end) {
      const QORMathPoint& point = At(end);
      return std::tuple(GetPosition(end), point.x, point.y, point.z, end % 2);
    });
    for (size_t first = 0, last; first < ends.size();) {
      const End place = ends[first];
      for (last = first; last < ends.size() && At(ends[last]) == At(place); ++last)
        _place[ends[last]] = place;
      const size_t next = last;
      for (; last - first > 1; ++first) Join(ends[first], ends[--last]);
      if (last != first) loose.push_back(ends[first]);
      first = next;
    }
    return loose;
  }

  // The nearest two of all first.
  void JoinNearest(std::vector<End> loose) {
    std::vector<size_t> nearest;
    while (!loose.empty()) {
      nearest.clear();
      for (size_t i = 0; i < loose.size(); ++i) nearest.push_back(FindNearest(loose, i));
      std::vector<End> left;
      for (size_t i = 0; i < loose.size(); ++i) {
        if (nearest[nearest[i]] == i)
          Join(loose[i], loose[nearest[i]]);
        else
          left.push_back(loose[i]);
      }
      if (left.size() == loose.size()) {  // as far as rounding tells
        Join(left[0], left[1]);
        left.erase(left.begin(), left.begin() + 2);
      }
      loose = std::move(left);
    }
  }

  size_t FindNearest(const std::vector<End>& loose, size_t i) const {
    constexpr double IfTurned = 100;  // one that goes on the same way is better
    const double position = GetPosition(loose[i]);
    double least = std::numeric_limits<double>::infinity();
    size_t nearest = loose.size();
    const auto look = [&](size_t other) {
      const double away = GetPosition(loose[other]) - position;
      if (away * away > least) return false;
      const double distance =
          (At(loose[other]) - At(loose[i])).SquareNorm() * (loose[other] % 2 == loose[i] % 2 ? IfTurned : 1);
      if (std::tie(distance, other) < std::tie(least, nearest)) least = distance, nearest = other;
      return true;
    };
    for (size_t other = i; other > 0 && look(other - 1);) --other;
    for (size_t other = i + 1; other < loose.size() && look(other);) ++other;
    return nearest;
  }

  // Wherever the path comes back to a place, a ring is complete.
  void Follow(End first, std::vector<bool>& isDone) {
    std::vector<End> path;
    End end = first;
    do {
      isDone[end / 2] = true;
      path.push_back(end);
      _reached[_place[end ^ 1]] = path.size();
      end = _next[end] ^ 1;
      const size_t start = _reached[_place[end ^ 1]];
      if (start == 0) continue;
      const std::span ring = std::span(path).subspan(start - 1);
      AddRing(ring);
      for (const End each : ring) _reached[_place[each ^ 1]] = 0;
      path.resize(start - 1);
    } while (end != first);
  }

  // It turns as most of it does.
  void AddRing(std::span<const End> ring) {
    double along = 0;
    for (const End end : ring) {
      const double step = (At(end) - At(end ^ 1)).Norm();
      _length += step;
      along += end % 2 ? step : -step;
    }
    _alike += std::abs(along);
    const auto add = [&](const QORMathPoint& from, const QORMathPoint& to) {
      if (!(from == to)) _rings.segments.push_back(along < 0 ? Segment{to, from} : Segment{from, to});
    };
    for (size_t i = 0; i < ring.size(); ++i) {
      add(At(ring[i] ^ 1), At(ring[i]));
      add(At(ring[i]), At(ring[(i + 1) % ring.size()] ^ 1));
    }
  }

  std::span<const Segment> _outline;
  std::vector<End> _next;        // the one that each is joined to
  std::vector<End> _place;       // the first of those in its place
  std::vector<size_t> _reached;  // how long the path was at each place, or 0
  QORPlaneCut::Rings _rings;
  double _length = 0, _alike = 0;
};

}  // namespace

QORPlaneCut::Rings QORPlaneCut::CloseGaps(std::span<const Segment> outline) {
  uint64_t mark = 0;
  double sum = 0;
  for (const auto& [from, to] : outline) {
    mark += GetMark(from) - GetMark(to);
    sum += (to - from).SquareNorm();
  }
  if (mark == 0 || !std::isfinite(sum)) return {};
  return Joiner(outline).Join();
}
