#include "geometry/QORPlaneCut.h"

#include <bit>
#include <cstdint>
#include <limits>
#include <tuple>
#include <unordered_set>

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

// Ends that lead nowhere. The one in the middle of a range splits the others there, along an axis.
class LooseEnds {
 public:
  void Add(End end, const QORMathPoint& place) { _ends.push_back({place, end}); }

  // The nearest two first: from each one to the nearest, until two are that to each other.
  void ForEachPair(auto&& join) {
    Split(0, _ends.size());
    std::vector<size_t> chain;
    for (size_t first = 0; first < _ends.size(); ++first) {
      if (!_ends[first].isTaken) chain.push_back(first);
      while (!chain.empty()) {
        const size_t last = chain.back(), nearest = FindNearest(last);
        if (chain.size() == 1 || nearest != chain[chain.size() - 2]) {
          chain.push_back(nearest);
          continue;
        }
        join(_ends[last].end, _ends[nearest].end);
        for (const size_t taken : {last, nearest}) Take(taken), chain.pop_back();
      }
    }
  }

 private:
  struct LooseEnd {
    QORMathPoint place;
    End end;
    int axis = 0;
    size_t left = 0;  // in the range that it splits
    bool isTaken = false;
  };
  struct Found {
    double distance = std::numeric_limits<double>::infinity();
    size_t number = 0;
  };

  void Split(size_t first, size_t last) {
    if (first == last) return;
    const std::span range = std::span(_ends).subspan(first, last - first);
    QORMathPoint low = range[0].place, high = low;
    for (const LooseEnd& each : range)
      for (int i = 0; i < 3; ++i) {
        low[i] = std::min(low[i], each.place[i]);
        high[i] = std::max(high[i], each.place[i]);
      }
    const QORMathVector size = high - low;
    const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const size_t middle = (first + last) / 2;
    std::ranges::nth_element(range, range.begin() + static_cast<ptrdiff_t>(middle - first), {},
                             [axis](const LooseEnd& each) {
                               const QORMathPoint& place = each.place;
                               return std::tuple(place[axis], place.x, place.y, place.z, each.end % 2);
                             });
    _ends[middle].axis = axis;
    _ends[middle].left = range.size();
    Split(first, middle);
    Split(middle + 1, last);
  }

  size_t FindNearest(size_t number) const {
    Found nearest;
    Look(0, _ends.size(), number, nearest);
    return nearest.number;
  }

  void Look(size_t first, size_t last, size_t number, Found& nearest) const {
    constexpr double IfTurned = 100;  // one that goes on the same way is better
    const size_t middle = (first + last) / 2;
    if (first == last || _ends[middle].left == 0) return;
    const LooseEnd &own = _ends[number], &other = _ends[middle];
    if (!other.isTaken && middle != number) {
      const double distance =
          (other.place - own.place).SquareNorm() * (other.end % 2 == own.end % 2 ? IfTurned : 1);
      if (std::tie(distance, middle) < std::tie(nearest.distance, nearest.number))
        nearest = {distance, middle};
    }
    const double away = own.place[other.axis] - other.place[other.axis];
    const auto look = [&](bool isBefore) {
      isBefore ? Look(first, middle, number, nearest) : Look(middle + 1, last, number, nearest);
    };
    look(away < 0);
    if (away * away <= nearest.distance) look(away >= 0);
  }

  void Take(size_t number) {
    _ends[number].isTaken = true;
    for (size_t first = 0, last = _ends.size();;) {
      const size_t middle = (first + last) / 2;
      --_ends[middle].left;
      if (middle == number) return;
      (number < middle ? last : first) = number < middle ? middle : middle + 1;
    }
  }

  std::vector<LooseEnd> _ends;
};

class Joiner {
 public:
  explicit Joiner(std::span<const Segment> outline)
      : _outline(outline), _next(2 * outline.size()), _place(_next.size()), _reached(_next.size()) {}

  QORPlaneCut::Rings Join() {
    LooseEnds loose;
    JoinTouching(loose);
    loose.ForEachPair([this](End a, End b) { Join(a, b); });
    std::vector<bool> isDone(_outline.size());
    for (End first = 1; first < _next.size(); first += 2)
      if (!isDone[first / 2]) Follow(first, isDone);
    constexpr double Most = 0.5;  // of whoever cares which way triangles turn
    _rings.turnAlike = _alike >= Most * _length;
    TurnRings();
    return std::move(_rings);
  }
  // How long the gaps are that were closed, for the length of the rest.
  double GetOpenness() const {
    return _length > 0 ? _gaps / _length : std::numeric_limits<double>::infinity();
  }

 private:
  const QORMathPoint& At(End end) const {
    const Segment& segment = _outline[end / 2];
    return end % 2 ? segment.to : segment.from;
  }
  void Join(End a, End b) { _next[a] = b, _next[b] = a; }

  // What leads to a point goes on with what leads away, as long as there are both.
  void JoinTouching(LooseEnds& loose) {
    struct Place {
      uint64_t mark;
      End end;
    };
    std::vector<Place> places;
    places.reserve(_next.size());
    for (End end = 0; end < _next.size(); ++end) places.push_back({GetMark(At(end)), end});
    std::ranges::sort(places, {},
                      [](const Place& each) { return std::tuple(each.mark, each.end % 2, each.end); });
    for (size_t first = 0, last; first < places.size();) {
      const auto [mark, place] = places[first];
      for (last = first; last < places.size() && places[last].mark == mark; ++last)
        _place[places[last].end] = place;
      const size_t next = last;
      for (; last - first > 1; ++first) Join(places[first].end, places[--last].end);
      if (last != first) loose.Add(places[first].end, At(places[first].end));
      first = next;
    }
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
  void AddRing(std::span<const End> path) {
    double along = 0, length = 0, gaps = 0;
    for (size_t i = 0; i < path.size(); ++i) {
      const double step = (At(path[i]) - At(path[i] ^ 1)).Norm();
      along += path[i] % 2 ? step : -step;
      length += step;
      gaps += (At(GetNext(path, i)) - At(path[i])).Norm();
    }
    _length += length;
    _gaps += gaps;
    _alike += std::abs(along);
    const size_t first = _rings.segments.size();
    const auto add = [&](const QORMathPoint& from, const QORMathPoint& to) {
      if (!(from == to)) _rings.segments.push_back(along < 0 ? Segment{to, from} : Segment{from, to});
    };
    for (size_t i = 0; i < path.size(); ++i) {
      add(At(path[i] ^ 1), At(path[i]));
      add(At(path[i]), At(GetNext(path, i)));
    }
    constexpr double Most = 0.35;
    if (const size_t count = _rings.segments.size() - first; count != 0)
      _found.push_back({first, count, QORPlaneCut::GetTurn(std::span(_rings.segments).subspan(first)),
                        gaps > Most * (length + gaps)});
  }
  // Where the one after it in a ring begins.
  static End GetNext(std::span<const End> ring, size_t i) { return ring[(i + 1) % ring.size()] ^ 1; }

  // An open sheet within a solid makes no hole there, and where triangles tell nothing, no area counts
  // against another.
  void TurnRings() {
    const auto getSize = [](const Ring& ring) { return ring.turn.SquareNorm(); };
    const auto largest = std::ranges::max_element(_found, {}, getSize);
    for (const Ring& ring : _found) {
      if ((_rings.turnAlike && !ring.isSheet) || ring.turn * largest->turn >= 0) continue;
      for (auto& [from, to] : std::span(_rings.segments).subspan(ring.first, ring.count)) std::swap(from, to);
    }
  }

  struct Ring {
    size_t first, count;  // of its segments
    QORMathVector turn;
    bool isSheet;  // mostly a gap
  };

  std::span<const Segment> _outline;
  std::vector<End> _next;        // the one that each is joined to
  std::vector<End> _place;       // the first of those in its place
  std::vector<size_t> _reached;  // how long the path was at each place, or 0
  QORPlaneCut::Rings _rings;
  std::vector<Ring> _found;
  double _length = 0, _alike = 0, _gaps = 0;
};

std::vector<Segment> Take(std::span<const QORPlaneCut::Piece> outline, bool QORPlaneCut::Piece::*isWanted) {
  std::vector<Segment> taken;
  taken.reserve(outline.size());
  for (const QORPlaneCut::Piece& piece : outline)
    if (piece.*isWanted) taken.push_back(piece.segment);
  return taken;
}

// Or so far away that nothing can be joined.
bool IsClosed(std::span<const Segment> outline) {
  uint64_t mark = 0;
  double sum = 0;
  for (const auto& [from, to] : outline) {
    mark += GetMark(from) - GetMark(to);
    sum += (to - from).SquareNorm();
  }
  return mark == 0 || !std::isfinite(sum);
}

// The second of two equal triangles adds nothing, and its ends would be joined to others. Most outlines have
// none: false.
bool DropDoubles(std::vector<Segment>& outline) {
  const auto getMark = [](const Segment& each) {
    return GetMark(each.from) + std::rotl(GetMark(each.to), 1);
  };
  std::vector<uint64_t> marks(outline.size());
  std::ranges::transform(outline, marks.begin(), getMark);
  std::ranges::sort(marks);
  if (std::ranges::adjacent_find(marks) == marks.end()) return false;
  std::unordered_set<uint64_t> known(outline.size());
  std::erase_if(outline, [&](const Segment& each) { return !known.insert(getMark(each)).second; });
  return true;
}

}  // namespace

QORPlaneCut::Rings QORPlaneCut::CloseGaps(std::span<const Piece> outline) {
  std::vector<Segment> exact = Take(outline, &Piece::isExact);
  if (IsClosed(exact)) return {std::move(exact)};
  if (DropDoubles(exact) && IsClosed(exact)) return {std::move(exact)};
  Joiner joiner(exact);
  Rings rings = joiner.Join();
  if (std::ranges::all_of(outline, &Piece::isRough)) return rings;
  std::vector<Segment> rough = Take(outline, &Piece::isRough);
  DropDoubles(rough);
  Joiner other(rough);
  Rings others = other.Join();
  constexpr double FarLess = 0.25;
  if (other.GetOpenness() < FarLess * joiner.GetOpenness()) return others;
  return rings;
}

std::vector<std::pair<double, double>> QORPlaneCut::FindHeld(const Line& line, const Rings& outline) {
  constexpr size_t Usual = 8;
  std::vector<std::pair<double, int>> crossings;
  crossings.reserve(Usual);
  for (const auto& [from, to] : outline.segments) {
    const double start = (from - line.origin) * line.across, end = (to - line.origin) * line.across;
    if ((start >= 0) == (end >= 0)) continue;
    const int step = end >= 0 ? 1 : -1;
    const QORMathPoint crossing = from + (to - from) * (start / (start - end));
    const double position = (crossing - line.origin) * line.along / line.along.SquareNorm();
    if (!std::isfinite(position)) continue;
    crossings.emplace_back(position, step);
  }
  std::ranges::sort(crossings);
  std::vector<std::pair<double, double>> held;
  int winding = 0;
  for (size_t i = 0; i + 1 < crossings.size(); ++i) {
    winding += crossings[i].second;
    if (IsInside(winding, outline.turnAlike)) held.emplace_back(crossings[i].first, crossings[i + 1].first);
  }
  return held;
}

std::vector<Segment> QORPlaneCut::FindEdges(const Rings& outline, const double* plane, const double* limit) {
  constexpr double Parallel = 1e-9;
  const QORMathVector normal(plane), other(limit), along = normal ^ other, across = along ^ normal;
  if (!(along.Norm() > Parallel * normal.Norm() * other.Norm())) return {};
  const QORMathPoint& start = outline.segments[0].from;
  const double height = (start - QORMathPoint()) * other + limit[3];
  const Line line{start - across * (height / along.SquareNorm()), along, across};
  std::vector<Segment> edges;
  for (const auto& [from, to] : FindHeld(line, outline))
    edges.push_back({line.origin + along * from, line.origin + along * to});
  return edges;
}
