// How the neighbourhood render tells what can be seen among its hits. It looks at small neighbourhoods again,
// and only at what it has found.

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <map>
#include <optional>
#include <ranges>
#include <span>
#include <tuple>
#include <vector>

#include "System/QORHolder.h"
#include "graph/QORDrawOnPath.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "picking/QORViewOrder.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

class QORPickingNeighbourhoodRender::Confirmation {
 public:
  Confirmation(QORPickingNeighbourhoodRender& render, list<QORViewpoint>& viewpoints)
      : _render(render),
        _window(render._pickWindow),
        _viewpoints(viewpoints),
        _paths(render._pickPathList.GetPickPathList().begin(), render._pickPathList.GetPickPathList().end()),
        _views(render._pickPathList.GetPickPathList()),
        _thinnestFirst(!render._support->ViewMode(QORViewFaces) && render._support->ViewMode(QORViewEdges)) {
    // Both lists are in the order of the hits. Of caps it isn't known where they are seen.
    auto candidates = std::exchange(render._candidates, {});
    auto next = candidates.begin();
    _places.reserve(_paths.size());
    for (size_t i = 0; i < _paths.size(); ++i) {
      const bool isOtherWay = i == 0 || !IsSameWay(*_paths[i - 1], *_paths[i]);
      if (isOtherWay) ++_wayCount;
      const bool isTwin = !isOtherWay && GetElement(*_paths[i - 1]) == GetElement(*_paths[i]);
      const int firstTwin = isTwin ? _places.back().firstTwin : static_cast<int>(i);
      Place& place = _places.emplace_back(_paths[i]->GetViewpoint(), _wayCount - 1, firstTwin);
      if (next == candidates.end() || next->path.get() != _paths[i]) continue;
      place.extent = next->extent;
      place.isFront = next++->isFront;
    }
  }

  void Run() {
    GetPickPathesByViewpoint();
    if (_sorted.size() < 2) return;
    _render._pickPathList.GetPickPathList().Empty();
    GetPickPathesByType();
    GetVisibleFaces();
    Indices visible = _others, hidden;
    visible.insert(visible.end(), _faces.begin(), _faces.end());
    const size_t before = visible.size();
    for (const auto& [pixel, points] : GetIntersectionList(_points))
      GetVisibleOnIntersection(pixel, points, visible, hidden);
    if (visible.size() == before)
      for (const auto& [pixel, lines] : GetIntersectionList(_lines))
        GetVisibleOnIntersection(pixel, lines, visible, hidden);
    _render._pickWindow = _window;
    TakeOneOfEach(visible, hidden);
    Rebuild(visible, hidden);
  }

 private:
  // Places in the list of hits.
  using Indices = std::vector<int>;
  using Pixel = std::pair<float, float>;
  // The candidates that are near a pixel, the first one in front. One may come more than once.
  using Key = std::tuple<int, bool, float, float, float>;
  struct Hit {
    Key key;
    int path;
    float distance;
  };
  using Hits = std::vector<Hit>;
  static constexpr float Rounding = 0.1f;  // of where something is seen, in pixels
  static constexpr QORVizPickPathHiddenMode NotHidden{0}, HiddenByOthers{1}, OutOfQuestion{2};

  struct Place {
    const QORViewpoint* viewpoint;
    size_t way;     // equal for the elements of one rep in one place, which are hit one after the other
    int firstTwin;  // of the hits on one element, such as the sides of a cuboid
    Extent extent;
    bool isFront = false;  // of the primitive that the path before is of
  };
  // What another look at a rep finds.
  struct Seen {
    int element;
    Key key;
    float distance;
    QORMathPoint point;
    QORMathDirectionf normal;
    bool isFace;
    int face = -1;  // among the hits, once it is known
  };

  static bool IsSameWay(const QORPickPath& a, const QORPickPath& b) {
    if (a.Size() != b.Size() || a.IsOnTop() != b.IsOnTop()) return false;
    int i = a.Size();
    while (i > 0 && a[i - 1] == b[i - 1]) --i;
    return i == 0;
  }
  static Indices Join(Indices first, const Indices& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
  }
  static bool Has(const Indices& indices, int index) { return std::ranges::count(indices, index) != 0; }
  bool IsPoint(int i) const { return _paths[i]->GetDimension() < 0.5f; }
  static bool IsFace(const QORPickPath& hit) { return hit.GetDimension() >= 1.5f; }
  bool IsFace(int i) const { return IsFace(*_paths[i]); }

  // What depth sorts, viewpoint after viewpoint, and what it doesn't.
  void GetPickPathesByViewpoint() {
    const int count = static_cast<int>(_paths.size());
    for (int i = 0; i < count; ++i)
      if (!_paths[i]->GetZBuffer()) _others.push_back(i);
    for (QORViewpoint* const viewpoint : _viewpoints)
      for (int i = 0; i < count; ++i)
        if (_paths[i]->GetZBuffer() && _places[i].viewpoint == viewpoint) _sorted.push_back(i);
  }

  void GetPickPathesByType() {
    for (const int i : _sorted) {
      QORVizPickPathHiddenMode mode;
      if (_paths[i]->IsHidden(mode) && mode == OutOfQuestion) continue;
      (IsFace(i) ? _faces : IsPoint(i) ? _points : _lines).push_back(i);
    }
  }

  // Keeps the faces that are in front somewhere in the neighbourhood: around a sample, or just there, where a
  // nearer one may end beside it. The nearest face of all may be so thin that it lies between the samples.
  void GetVisibleFaces() {
    constexpr float Reach = 3;
    const Indices all = _hiding = std::exchange(_faces, {});
    const auto keep = [this](int face) {
      if (!Has(_faces, face)) _faces.push_back(face);
    };
    _render._looksOnlyAtFaces = true;
    for (const Pixel& sample : GetSamples()) {
      const Hits found = PickOnIntersection(sample, all, Reach);
      if (!found.empty()) keep(found[0].path);
      const auto there = std::ranges::find(found, 0, &Hit::distance);
      if (there != found.end()) keep(there->path);
    }
    const auto nearest =
        std::ranges::min_element(all, {}, [this](int i) { return _paths[i]->GetDistance(); });
    if (nearest != all.end() && _paths[*nearest]->GetDistance() > 0 && !Has(_faces, *nearest)) {
      const Hits found = PickOnIntersection(GetPixel(*_paths[*nearest]), all, Rounding);
      const auto isTwin = [&](int i) { return _places[i].firstTwin == _places[*nearest].firstTwin; };
      if (!found.empty()) keep(isTwin(found[0].path) ? *nearest : found[0].path);
    }
    _render._looksOnlyAtFaces = false;
  }

  // The middle of the disc, and a grid over the part of it that lies in the picture, wider in large ones.
  std::vector<Pixel> GetSamples() const {
    constexpr float Step = 5, MostSteps = 64;
    const auto [x, dx, y, dy] = _window;
    const float radius = std::ceil(dx);
    const auto getSteps = [&](float middle, float half, float size) {
      const float first = std::trunc(std::max(-half, -middle)),
                  last = std::ceil(std::min(half, size - middle));
      const float step = std::max(Step, std::ceil((last - first) / MostSteps));
      const int count = static_cast<int>(std::ceil((last - first) / step));
      std::vector<float> steps;
      for (int i = 0; i < count; ++i) steps.push_back(first + static_cast<float>(i) * step);
      return steps;
    };
    std::vector<Pixel> samples{{x, y}};
    for (const float iy : getSteps(y, dy, _render._height))
      for (const float ix : getSteps(x, dx, _render._width))
        if (const float square = ix * ix + iy * iy; square > 0 && square <= radius * radius)
          samples.emplace_back(x + ix, y + iy);
    return samples;
  }

  // Hits by the pixel at which they are seen.
  std::map<Pixel, Indices> GetIntersectionList(const Indices& hits) const {
    std::map<Pixel, Indices> pixels;
    for (const int i : hits) pixels[GetPixel(*_paths[i])].push_back(i);
    return pixels;
  }

  // Far from the origin floats of the model are too coarse.
  Pixel GetPixel(const QORPickPath& hit) const {
    const auto compute = [this](auto& viewpoint, const auto& point, auto pixel) -> Pixel {
      viewpoint.ComputePixelFromModel(point, pixel, _render._width, _render._height, _render._mmInSupportUnit,
                                      _render._pixelRatioWH);
      return {static_cast<float>(pixel.x), static_cast<float>(pixel.y)};
    };
    QORViewpoint& viewpoint = *hit.GetViewpoint();
    if (!viewpoint.Is3D()) return compute(viewpoint, hit.GetGlobalIntersection(), QORMathPoint2Df());
    return compute(static_cast<QOR3DViewpoint&>(viewpoint), hit.GetGlobalIntersectionPoint(),
                   QORMathPoint2D());
  }

  // No line hides a point, which is drawn wider.
  void GetVisibleOnIntersection(const Pixel& pixel, const Indices& group, Indices& visible, Indices& hidden) {
    GetVisiblePickPathes(PickOnIntersection(pixel, Join(group, _hiding), 1), group, visible, hidden);
  }

  // Of the group, what comes before the first face. Another point hides a point.
  void GetVisiblePickPathes(const Hits& ordered, const Indices& group, Indices& visible,
                            Indices& hidden) const {
    const bool allPoints = std::ranges::all_of(group, [this](int i) { return IsPoint(i); });
    for (const Hit& hit : ordered) {
      const int i = hit.path;
      const bool isWanted = Has(group, i);
      if (IsFace(i)) {
        if (isWanted) visible.push_back(i);
        return;
      }
      if (isWanted && IsPoint(i))
        (i == ordered[0].path ? visible : hidden).push_back(i);
      else if (isWanted && !allPoints)
        visible.push_back(i);
    }
  }

  // The render looks for them itself: it has its filters and options. Its list is empty meanwhile.
  Hits PickOnIntersection(const Pixel& pixel, const Indices& candidates, float radius) {
    Hits found;
    _render._pickWindow = {pixel.first, radius, pixel.second, radius};
    const auto look = [&](QORViewpoint& viewpoint, bool isOnTop) {
      const auto isHere = [&](int i) {
        return _places[i].extent.IsNear({pixel.first, pixel.second}, radius + Rounding) &&
               _places[i].viewpoint == &viewpoint && _paths[i]->IsOnTop() == isOnTop;
      };
      Indices here;
      std::ranges::copy_if(candidates, std::back_inserter(here), isHere);
      if (here.empty()) return;
      _render._showSpace = viewpoint.IsShowSpace();
      isOnTop ? _render.BeginDrawOnTop(viewpoint) : _render.BeginDraw(viewpoint, 0);
      // One look at a rep finds all its elements.
      std::vector<std::optional<std::vector<Seen>>> looks(_wayCount);
      const auto getHits = [&](int i) {
        std::optional<std::vector<Seen>>& seen = looks[_places[i].way];
        const std::span<Seen> all = seen ? std::span(*seen) : std::span<Seen>();
        return std::ranges::equal_range(all, GetElement(*_paths[i]), {}, &Seen::element);
      };
      // What lies in front hides most of the others as a whole: nobody needs to look at them.
      Indices nearestFirst = here;
      std::ranges::stable_sort(nearestFirst, {}, [&](int i) { return _paths[i]->GetDeep(); });
      float cover = std::numeric_limits<float>::max();
      for (const int i : nearestFirst) {
        std::optional<std::vector<Seen>>& seen = looks[_places[i].way];
        if (!seen && _render._cover && _places[i].extent.IsBehind(*_render._cover)) continue;
        if (!seen) seen = LookAgain(*_paths[i]);
        if (!IsFace(i) || _thinnestFirst) continue;
        for (const Seen& hit : getHits(i)) {
          const float depth = std::get<2>(hit.key);
          if (depth < cover && (hit.distance == 0 || !_render._looksOnlyAtFaces))
            _render.SetCover(cover = depth);
        }
      }
      _render._cover.reset();
      for (const int i : here)
        for (Seen& hit : getHits(i)) {
          if (IsFace(i) != hit.isFace) continue;
          if (hit.isFace && hit.face < 0) hit.face = FindFace(hit, i);
          if (!hit.isFace || hit.face == i) found.push_back({hit.key, i, hit.distance});
        }
      isOnTop ? _render.EndDrawOnTop() : _render.EndDraw(viewpoint);
    };
    for (QORViewpoint* const viewpoint : _viewpoints) look(*viewpoint, false), look(*viewpoint, true);
    std::ranges::reverse(found);  // what is drawn last covers the others at its depth
    std::ranges::stable_sort(found, {}, &Hit::key);
    return found;
  }

  // Sorted by the element.
  std::vector<Seen> LookAgain(QORPickPath& path) {
    std::vector<Seen> seen;
    _render.DrawAgain(path);
    for (const QORPickPath* const hit : _render._pickPathList.GetPickPathList())
      seen.push_back({GetElement(*hit), GetKey(*hit), hit->GetDistance(), hit->GetIntersectionPoint(),
                      hit->GetNormalVector(), IsFace(*hit)});
    _render._pickPathList.Reset();
    _render._candidates.clear();
    if (!std::ranges::is_sorted(seen, {}, &Seen::element)) std::ranges::stable_sort(seen, {}, &Seen::element);
    return seen;
  }

  // Of the faces that were hit on one element, the one that is hit here again.
  int FindFace(const Seen& hit, int twin) const {
    const int first = _places[twin].firstTwin, count = static_cast<int>(_places.size());
    const auto getDeviation = [&](int i) {
      const QORMathVector normal(_paths[i]->GetNormalVector()),
          way = hit.point - _paths[i]->GetIntersectionPoint();
      const double length = way.Norm();
      return (QORMathVector(hit.normal) - normal).Norm() + (length > 0 ? std::abs(way * normal) / length : 0);
    };
    int nearest = twin;
    double least = std::numeric_limits<double>::max();
    for (int i = first; i < count && _places[i].firstTwin == first; ++i)
      if (const double deviation = IsFace(i) ? getDeviation(i) : least; deviation < least)
        least = deviation, nearest = i;
    return nearest;
  }

  // Caps of a rep are none of its elements.
  static int GetElement(const QORPickPath& hit) {
    constexpr int Cap = -2;
    return hit.HasFilter() ? Cap : hit.GetCurrentSubElement();
  }

  // At one depth points come before lines, and these before faces.
  Key GetKey(const QORPickPath& hit) const {
    constexpr float Step = 1e-5f;
    const float dimension = hit.GetDimension(), priority = static_cast<float>(hit.GetPriority());
    const float depth = hit.GetDeep() - (dimension < 0.5f ? 2 * Step : dimension < 1.5f ? Step : 0);
    const bool isBelow = !hit.IsOnTop();
    const int view = _views.GetRank(hit.GetViewpoint());
    return _thinnestFirst ? Key(view, isBelow, dimension, priority, depth)
                          : Key(view, isBelow, depth, priority, dimension);
  }

  // Of two hits on one primitive.
  void TakeOneOfEach(Indices& visible, Indices& hidden) const {
    for (int i = 1; i < static_cast<int>(_places.size()); ++i) {
      if (!_places[i].isFront) continue;
      const bool isFrontNeeded = !Has(visible, i - 1) && (Has(visible, i) || !Has(hidden, i - 1));
      const int dropped = isFrontNeeded ? i - 1 : i;
      std::erase(visible, dropped);
      std::erase(hidden, dropped);
    }
  }

  // In the order of the walk, by which a sort tells what covers others at its depth.
  void Rebuild(Indices& visible, Indices& hidden) {
    std::ranges::sort(visible);
    std::ranges::sort(hidden);
    list<QORPickPath>& kept = _render._pickPathList.GetPickPathList();
    const auto keep = [&](const Indices& indices, bool isHidden) {
      for (const int i : indices) {
        QORPickPath* const path = std::exchange(_paths[i], nullptr);
        if (!path) continue;
        path->SetAsHidden(isHidden, isHidden ? HiddenByOthers : NotHidden);
        kept.AppendItem(path);
      }
    };
    keep(visible, false);
    keep(hidden, true);
    for (QORPickPath* const path : _paths)
      if (path) path->Release();
  }

  QORPickingNeighbourhoodRender& _render;
  const PickWindow _window;
  list<QORViewpoint>& _viewpoints;
  std::vector<QORPickPath*> _paths;
  std::vector<Place> _places;  // of the paths
  size_t _wayCount = 0;
  const QORViewOrder _views;
  const bool _thinnestFirst;
  Indices _sorted, _others;
  Indices _points, _lines, _faces;  // the last are those that are seen
  Indices _hiding;                  // all faces
};

void QORPickingNeighbourhoodRender::DrawAgain(QORPickPath& path) {
  const int furtive = path.GetFurtive();
  if (furtive) SetFurtive(1);
  SetTraverseDrawPath(true);
  path.InitToTopRep();
  if (QORRep* const top = path.NextElement()) QORDrawOnPath(*top, *this, 0, path);
  SetTraverseDrawPath(false);
  if (furtive) SetFurtive(0);
}

void QORPickingNeighbourhoodRender::SetCover(float depth) {
  constexpr double Margin = 1e-4;  // points and lines come before the faces around them
  const Ray ray = ComputeRay(*GetOuterViewpoint(), _pickWindow.x, _pickWindow.y);
  const QORMathVector sight = ray.end - ray.begin;
  if (sight.SquareNorm() > 0)
    _cover = QORMathPlane(ray.begin + sight * (depth + Margin), QORMathDirection(sight));
}

void QORPickingNeighbourhoodRender::ConfirmPickPath(list<QORViewpoint>& viewpoints) {
  Confirmation(*this, viewpoints).Run();
}
