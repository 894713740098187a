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
    const std::vector<Candidate> candidates = std::exchange(render._candidates, {});
    size_t next = 0;
    _places.reserve(_paths.size());
    for (size_t i = 0; i < _paths.size(); ++i) {
      const bool isOtherWay = i == 0 || !IsSameWay(*_paths[i - 1], *_paths[i]);
      if (isOtherWay) ++_wayCount;
      const bool isTwin = !isOtherWay && GetElement(*_paths[i - 1]) == GetElement(*_paths[i]);
      const int firstTwin = isTwin ? _places.back().firstTwin : static_cast<int>(i);
      Place& place = _places.emplace_back(_paths[i]->GetViewpoint(), _wayCount - 1, firstTwin);
      const Candidate* const candidate = FindCandidate(*_paths[i], candidates, next);
      if (!candidate) continue;
      place.extent = candidate->extent;
      place.isFront = candidate->isFront;
    }
  }

  void Run() {
    GetPickPathesByViewpoint();
    if (_sorted.size() < 2) return;
    _render._pickPathList.GetPickPathList().Empty();
    GetPickPathesByType();
    SortFaces();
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
    _render._looksOnlyAtFaces = false;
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
  static constexpr float Near = 1;         // what is so near a point or line may hide it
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
    Extent extent;
    int face = -1;  // among the hits, once it is known
  };
  // The faces that depth sorts, of one view or on top of it.
  struct Layer {
    QORViewpoint* viewpoint;
    bool isOnTop;
    Indices faces;             // the nearest first
    std::vector<Extent> rows;  // around so many of them
  };
  static constexpr size_t Row = 16;
  // A face that hides what lies behind it around a pixel.
  struct Shade {
    int face;
    Pixel pixel;
    float distance;                    // from there to the face
    Extent extent;                     // of what of it is seen there
    QORMathVector sight, right, down;  // through the pixel, and what one pixel further adds to that
  };

  static bool IsSameWay(const QORPickPath& a, const QORPickPath& b) {
    if (a.Size() != b.Size() || a.IsOnTop() != b.IsOnTop()) return false;
    int i = a.Size();
    while (i > 0 && a[i - 1] == b[i - 1]) --i;
    return i == 0;
  }
  // Both lists are in the order of the hits. Of caps it isn't known where they are seen.
  static const Candidate* FindCandidate(const QORPickPath& hit, const std::vector<Candidate>& candidates,
                                        size_t& next) {
    return next < candidates.size() && candidates[next].path.get() == &hit ? &candidates[next++] : nullptr;
  }
  static bool Has(const Indices& indices, int index) { return std::ranges::count(indices, index) != 0; }
  auto GetTwins(int i) const {
    const auto isTwin = [this, first = _places[i].firstTwin](int k) { return _places[k].firstTwin == first; };
    return std::views::iota(_places[i].firstTwin, static_cast<int>(_places.size())) |
           std::views::take_while(isTwin);
  }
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
    const Indices all = std::exchange(_faces, {});
    const auto keep = [this](int face) {
      if (!Has(_faces, face)) _faces.push_back(face);
    };
    for (const Pixel& sample : GetSamples()) {
      const Hits found = PickOnIntersection(sample, {}, Reach);
      if (!found.empty()) keep(found[0].path);
      const auto there = std::ranges::find(found, 0, &Hit::distance);
      if (there != found.end()) keep(there->path);
    }
    const auto nearest =
        std::ranges::min_element(all, {}, [this](int i) { return _paths[i]->GetDistance(); });
    if (nearest != all.end() && _paths[*nearest]->GetDistance() > 0 && !Has(_faces, *nearest)) {
      const Hits found = PickOnIntersection(GetPixel(*_paths[*nearest]), {}, Rounding);
      const auto isTwin = [&](int i) { return _places[i].firstTwin == _places[*nearest].firstTwin; };
      if (!found.empty()) keep(isTwin(found[0].path) ? *nearest : found[0].path);
    }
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
    if (IsShaded(pixel, group)) return;
    const Hits ordered = PickOnIntersection(pixel, group, Near);
    GetVisiblePickPathes(ordered, group, visible, hidden);
    const auto face = std::ranges::find_if(ordered, [this](const Hit& hit) { return IsFace(hit.path); });
    if (face != ordered.end()) AddShade(face->path, pixel);
  }

  // Large scenes have thousands of lines behind a few faces. A face that hides one of them hides those
  // around, too: most need no look of their own.
  bool IsShaded(const Pixel& pixel, const Indices& group) {
    const auto getDistance = [&](const Shade& shade) {
      return std::hypot(pixel.first - shade.pixel.first, pixel.second - shade.pixel.second);
    };
    const Shade* nearest = nullptr;
    for (const Shade& shade : std::views::reverse(_shades)) {
      if (pixel.first - shade.pixel.first > 2 * Near) break;  // they come from left to right
      const float distance = getDistance(shade);
      constexpr float Limit = 0.99f * Near;  // distances are rounded down
      if (distance + shade.distance < Limit && Hides(shade, pixel, group)) return true;
      if (!nearest || distance < getDistance(*nearest)) nearest = &shade;
    }
    return nearest && AddShade(nearest->face, pixel) && Hides(_shades.back(), pixel, group);
  }

  bool Hides(const Shade& shade, const Pixel& pixel, const Indices& group) const {
    if (!_places[shade.face].extent.IsNear({pixel.first, pixel.second}, Near + Rounding)) return false;
    const QORMathVector sight = shade.sight + shade.right * (pixel.first - shade.pixel.first) +
                                shade.down * (pixel.second - shade.pixel.second);
    const QORMathPlane cover(shade.extent.GetCorner(sight, true) + sight * CoverMargin,
                             QORMathDirection(sight));
    return std::ranges::all_of(group, [&](int i) {
      // Looks don't tell one line of an element from another.
      const auto isBehind = [&](int twin) { return IsFace(twin) || _places[twin].extent.IsBehind(cover); };
      return _places[i].viewpoint == _places[shade.face].viewpoint && !_paths[i]->IsOnTop() &&
             std::ranges::all_of(GetTwins(i), isBehind);
    });
  }

  bool AddShade(int face, const Pixel& pixel) {
    QORPickPath& path = *_paths[face];
    // What lies on a sheet is as deep as the sheet under the pixel, and twins are told apart only roughly.
    const bool isOfSheet = !path[path.Size() - 1]->IsA3DRep(),
               hasTwin = std::ranges::any_of(GetTwins(face), [&](int i) { return i != face && IsFace(i); });
    if (_thinnestFirst || isOfSheet || hasTwin || path.IsOnTop() || !_places[face].extent.IsKnown())
      return false;
    constexpr float Reach = 2 * Near;  // whoever is near the pixel looks no further
    Shade shade{face, pixel, Near, {}, {}, {}, {}};
    std::vector<Seen> seen;
    const auto getSight = [&](float x, float y) {
      const Ray ray = _render.ComputeRay(*_render.GetOuterViewpoint(), x, y);
      return ray.end - ray.begin;
    };
    _render._looksOnlyAtFaces = _render._looksAround = true;
    LookThrough(*path.GetViewpoint(), false, pixel, Reach, [&] {
      const auto [x, y] = pixel;
      shade.sight = getSight(x, y);
      shade.right = getSight(x + 1, y) - shade.sight;
      shade.down = getSight(x, y + 1) - shade.sight;
      seen = LookAgain(path);
    });
    _render._looksAround = false;
    for (const Seen& hit : std::ranges::equal_range(seen, GetElement(path), {}, &Seen::element)) {
      if (!hit.isFace || hit.distance >= Near || !hit.extent.IsKnown() || FindFace(hit, face) != face)
        continue;
      shade.distance = hit.distance;
      shade.extent = hit.extent;
      _shades.push_back(shade);
      return true;
    }
    return false;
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

  void SortFaces() {
    for (QORViewpoint* const viewpoint : _viewpoints)
      for (const bool isOnTop : {false, true}) {
        Layer& layer = _layers.emplace_back(viewpoint, isOnTop);
        std::ranges::copy_if(_faces, std::back_inserter(layer.faces), [&](int i) { return IsIn(layer, i); });
        SortByDepth(layer.faces);
        for (size_t i = 0; i < layer.faces.size(); ++i) {
          if (i % Row == 0) layer.rows.emplace_back();
          layer.rows.back().Add(_places[layer.faces[i]].extent);
        }
      }
  }
  void SortByDepth(Indices& hits) const {
    std::ranges::stable_sort(hits, {}, [this](int i) { return _paths[i]->GetDeep(); });
  }
  bool IsIn(const Layer& layer, int i) const {
    return _places[i].viewpoint == layer.viewpoint && _paths[i]->IsOnTop() == layer.isOnTop;
  }

  // Of the group and of all faces. The render looks for them itself: it has its filters and options. Its list
  // is empty meanwhile.
  Hits PickOnIntersection(const Pixel& pixel, const Indices& group, float radius) {
    Hits found;
    for (const Layer& layer : _layers) {
      Indices others;
      std::ranges::copy_if(group, std::back_inserter(others), [&](int i) { return IsIn(layer, i); });
      SortByDepth(others);
      if (!layer.faces.empty() || !others.empty())
        LookThrough(*layer.viewpoint, layer.isOnTop, pixel, radius,
                    [&] { PickInLayer(layer, pixel, others, group.empty(), radius, found); });
    }
    // What is drawn last covers the others at its depth.
    std::ranges::stable_sort(found, {}, [](const Hit& hit) { return std::pair(hit.key, -hit.path); });
    return found;
  }

  void LookThrough(QORViewpoint& viewpoint, bool isOnTop, const Pixel& pixel, float radius, auto&& look) {
    _render._pickWindow = {pixel.first, radius, pixel.second, radius};
    _render._showSpace = viewpoint.IsShowSpace();
    isOnTop ? _render.BeginDrawOnTop(viewpoint) : _render.BeginDraw(viewpoint, 0);
    look();
    isOnTop ? _render.EndDrawOnTop() : _render.EndDraw(viewpoint);
  }

  void PickInLayer(const Layer& layer, const Pixel& pixel, const Indices& others, bool onlyFaces,
                   float radius, Hits& found) {
    const auto isHere = [&](const Extent& extent) {
      return extent.IsNear({pixel.first, pixel.second}, radius + Rounding);
    };
    const auto isCovered = [&](const Extent& extent) {
      return _render._cover && extent.IsBehind(*_render._cover);
    };
    // One look at a rep finds all its elements.
    std::vector<std::optional<std::vector<Seen>>> looks(_wayCount);
    const auto getHits = [&](int i) {
      std::optional<std::vector<Seen>>& seen = looks[_places[i].way];
      const std::span<Seen> all = seen ? std::span(*seen) : std::span<Seen>();
      return std::ranges::equal_range(all, GetElement(*_paths[i]), {}, &Seen::element);
    };
    Indices here;
    float cover = std::numeric_limits<float>::max();
    const auto look = [&](int i) {
      const Extent& extent = _places[i].extent;
      if (!isHere(extent)) return;
      here.push_back(i);
      std::optional<std::vector<Seen>>& seen = looks[_places[i].way];
      // What is under the cursor may come to the front where the window ends.
      const bool mayEmerge = onlyFaces && _paths[i]->GetDistance() == 0;
      if (!seen && !mayEmerge && isCovered(extent)) return;
      if (!seen) {
        _render._looksOnlyAtFaces =
            std::ranges::none_of(others, [&](int k) { return _places[k].way == _places[i].way; });
        seen = LookAgain(*_paths[i]);
      }
      if (!IsFace(i) || _thinnestFirst) return;
      for (const Seen& hit : getHits(i)) {
        const float depth = std::get<2>(hit.key);
        if (depth < cover && (hit.distance == 0 || !onlyFaces)) _render.SetCover(cover = depth);
      }
    };
    // What lies in front hides most of the others as a whole: nobody needs to look at them.
    auto next = others.begin();
    for (size_t row = 0; row < layer.rows.size(); ++row) {
      const Extent& extent = layer.rows[row];
      if (!isHere(extent) || (!onlyFaces && isCovered(extent))) continue;
      const size_t end = std::min((row + 1) * Row, layer.faces.size());
      for (size_t i = row * Row; i < end; ++i) {
        const int face = layer.faces[i];
        while (next != others.end() && _paths[*next]->GetDeep() <= _paths[face]->GetDeep()) look(*next++);
        look(face);
      }
    }
    std::for_each(next, others.end(), look);
    _render._cover.reset();
    for (const int i : here)
      for (Seen& hit : getHits(i)) {
        if (IsFace(i) != hit.isFace) continue;
        if (hit.isFace && hit.face < 0) hit.face = FindFace(hit, i);
        if (!hit.isFace || hit.face == i) found.push_back({hit.key, i, hit.distance});
      }
  }

  // Sorted by the element.
  std::vector<Seen> LookAgain(QORPickPath& path) {
    std::vector<Seen> seen;
    _render.DrawAgain(path);
    size_t next = 0;
    for (const QORPickPath* const hit : _render._pickPathList.GetPickPathList()) {
      const Candidate* const candidate = FindCandidate(*hit, _render._candidates, next);
      seen.push_back({GetElement(*hit), GetKey(*hit), hit->GetDistance(), hit->GetIntersectionPoint(),
                      hit->GetNormalVector(), IsFace(*hit), candidate ? candidate->extent : Extent()});
    }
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
  std::vector<Layer> _layers;
  std::vector<Shade> _shades;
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
  const Ray ray = ComputeRay(*GetOuterViewpoint(), _pickWindow.x, _pickWindow.y);
  const QORMathVector sight = ray.end - ray.begin;
  if (sight.SquareNorm() > 0)
    _cover = QORMathPlane(ray.begin + sight * (depth + CoverMargin), QORMathDirection(sight));
}

void QORPickingNeighbourhoodRender::ConfirmPickPath(list<QORViewpoint>& viewpoints) {
  Confirmation(*this, viewpoints).Run();
}
