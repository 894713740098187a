// How the neighbourhood render tells what can be seen among its hits. It draws the faces that it has found
// once more, all of them into one small picture, and that tells what they hide.

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <span>
#include <tuple>
#include <vector>

#include "System/QORHolder.h"
#include "graph/QORDrawOnPath.h"
#include "picking/QORBoxReach.h"
#include "picking/QORClippedPolygon.h"
#include "picking/QORNearPicture.h"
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
        _paths(render._pickPathList.GetPickPathList().begin(), render._pickPathList.GetPickPathList().end()),
        _order(render._pickPathList.GetPickPathList()),
        _thinnestFirst(!render._support->ViewMode(QORViewFaces) && render._support->ViewMode(QORViewEdges)) {
    for (QORViewpoint* const viewpoint : viewpoints)
      for (const bool isOnTop : {false, true})
        _views.push_back({viewpoint, isOnTop, GetLayer(*viewpoint, isOnTop)});
    const std::vector<Candidate>& candidates = render._candidates;
    size_t next = 0;
    for (size_t i = 0; i < _paths.size(); ++i) {
      Place& place = _places.emplace_back();
      place.way = i == 0 ? 0 : _places[i - 1].way + !IsSameWay(*_paths[i - 1], *_paths[i]);
      // Both lists are in the order of the hits. Of caps it isn't known where they are seen.
      if (next == candidates.size() || candidates[next].path.get() != _paths[i]) continue;
      place.extent = candidates[next].extent;
      place.isFront = candidates[next++].isFront;
    }
  }

  void Run() {
    if (!SortByType()) return;
    _render._pickPathList.GetPickPathList().Empty();
    const auto [x, dx, y, dy] = _window;
    _picture = QORNearPicture(dx + Margin, {-x, -y}, {_render._width - x, _render._height - y});
    for (const Indices* const hits : {&_points, &_lines, &_faces})
      for (const int i : *hits) _picture.Watch(i, _places[i].pixel, GetView(i).layer, IsFace(i) ? i : -1);
    DrawFaces();
    _render._pickWindow = _window;
    JudgeFaces();
    if (!JudgePoints())
      for (const int i : _lines) Keep(i, CanBeSeen(i));
    TakeOneOfEach();
    Rebuild();
  }

  // While a face is drawn, what the window shows of it. On a sheet all is as deep.
  void AddPolygon(const QORClippedPolygon& polygon, const QORMathVector& normal) {
    const size_t first = _corners.size();
    for (int i = 0; i < polygon.GetCount(); ++i)
      _corners.push_back(_render._space.GetPixel(_render.ToRoot(polygon[i])));
    _polygons.push_back({first, _render._space.GetPlane(_render.ToRoot(polygon[0]), normal)});
  }
  // In the frame of the root.
  void AddTriangle(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c) {
    _polygons.push_back({_corners.size(), _render._space.GetPlane(a, (b - a) ^ (c - a))});
    for (const QORMathPoint& corner : {a, b, c}) _corners.push_back(_render._space.GetPixel(corner));
  }
  void AddPolygon(std::span<const QORMathPoint2D> corners) {
    _polygons.push_back({_corners.size(), {}});
    for (const QORMathPoint2D& corner : corners) _corners.push_back(ToPicture(corner));
  }
  bool HasTwins() const { return _hasTwins; }
  // A view in a rectangle of the picture shows nothing beside that.
  bool FillsPicture() const { return _fillsPicture; }
  bool IsWanted(const QORMathVector2D& low, const QORMathVector2D& high) {
    return _picture.IsWanted(low, high);
  }
  void ForgetPolygons() { _polygons.clear(), _corners.clear(); }
  // The face is complete.
  void TakeFace(const QORPickPath& drawn) {
    const int face = FindFace(drawn);
    const QORCuts& cuts = _render.GetTrap().clipping;
    if (face >= 0) _places[face].isDrawn = !_polygons.empty();
    for (size_t i = 0; face >= 0 && i < _polygons.size(); ++i) {
      const auto& [first, plane] = _polygons[i];
      const size_t end = i + 1 < _polygons.size() ? _polygons[i + 1].first : _corners.size();
      const std::span outline(_corners.data() + first, _corners.data() + end);
      const QORNearPicture::Surface surface = MakeSurface(face, plane);
      const auto keeps = [&](const QORMathVector2D& pixel) {
        return cuts.IsInRegions(_render.ToFrame(_render._space.GetPlace(pixel, plane.At(pixel))));
      };
      if (_render.IsOnSheet() || cuts.IsOnlyPlanes())
        _picture.Draw(outline, surface);
      else
        _picture.DrawCut(outline, surface, keeps);
    }
    ForgetPolygons();
  }
  void TakeCap(const QORPickPath& cap, const QORMathVector& normal, double area, const FindInRow& findInRow) {
    const int face = FindFace(cap);
    if (face < 0) return;
    _places[face].isDrawn = true;
    QORNearPicture::Surface surface =
        MakeSurface(face, _render._space.GetPlane(cap.GetGlobalIntersectionPoint(), normal));
    surface.rank += area / (1 + area);  // of several in one place the smaller one shows
    constexpr double Rough = 0.05;      // cuts of any shape end it, in pixels
    const auto toColumn = [this](const QORMathPoint& place) { return _render._space.GetPixel(place).x; };
    for (int row = 0; row < _picture.GetRowCount(); ++row)
      for (const auto& [from, to] : findInRow(_window.y + static_cast<float>(_picture.GetRow(row)))) {
        const auto [left, right] = std::minmax({toColumn(from), toColumn(to)});
        _picture.DrawRow(row, left - Rough, right + Rough, surface);
      }
  }

 private:
  // Places in the list of hits.
  using Indices = std::vector<int>;
  static constexpr double Margin = 1;  // of the picture, around what was hit, in pixels
  static constexpr QORVizPickPathHiddenMode NotHidden{0}, HiddenByOthers{1}, OutOfQuestion{2};

  struct Place {
    size_t way = 0;  // equal for the elements of one rep in one place, which are hit one after the other
    Extent extent;
    bool isFront = false;         // of the primitive that the path before is of
    int view = -1;                // none for what no depth sorts
    QORMathVector2D pixel{0, 0};  // where it was hit
    bool isDrawn = false;         // hollow areas of a sheet may be not
    enum { Dropped, Seen, Hidden } fate = Dropped;
  };
  // A viewpoint, or what lies on top of it.
  struct View {
    QORViewpoint* viewpoint;
    bool isOnTop;
    int layer;
  };
  struct Polygon {
    size_t first;  // of its corners
    QORNearSpace::Plane plane;
  };

  static bool IsSameWay(const QORPickPath& a, const QORPickPath& b) {
    if (a.Size() != b.Size() || a.IsOnTop() != b.IsOnTop()) return false;
    int i = a.Size();
    while (i > 0 && a[i - 1] == b[i - 1]) --i;
    return i == 0;
  }
  // Caps of a rep are none of its elements.
  static int GetElement(const QORPickPath& hit) {
    constexpr int Cap = -2;
    return hit.HasFilter() ? Cap : hit.GetCurrentSubElement();
  }
  bool IsPoint(int i) const { return _paths[i]->GetDimension() < 0.5f; }
  bool IsFace(int i) const { return _paths[i]->GetDimension() >= 1.5f; }
  int GetLayer(const QORViewpoint& viewpoint, bool isOnTop) const {
    return 2 * _order.GetRank(&viewpoint) + !isOnTop;
  }
  const View& GetView(int i) const { return _views[static_cast<size_t>(_places[i].view)]; }
  void Keep(int i, bool isSeen) { _places[i].fate = isSeen ? Place::Seen : Place::Dropped; }

  // False when depth sorts no two of the hits.
  bool SortByType() {
    int count = 0;
    for (int i = 0; i < static_cast<int>(_paths.size()); ++i) {
      const QORPickPath& path = *_paths[i];
      if (!path.GetZBuffer()) {
        _places[i].fate = Place::Seen;
        continue;
      }
      const auto view = std::ranges::find_if(_views, [&](const View& view) {
        return view.viewpoint == path.GetViewpoint() && view.isOnTop == path.IsOnTop();
      });
      if (view == _views.end()) continue;
      ++count;
      _places[i].view = static_cast<int>(view - _views.begin());
      QORVizPickPathHiddenMode mode;
      if (path.IsHidden(mode) && mode == OutOfQuestion) continue;
      _places[i].pixel = GetPixel(path);
      (IsFace(i) ? _faces : IsPoint(i) ? _points : _lines).push_back(i);
    }
    return count >= 2;
  }

  // View after view, and the nearest first: most of what lies behind needs no look.
  void DrawFaces() {
    std::ranges::stable_sort(_faces, {}, [this](int i) {
      return std::tuple(GetView(i).layer, _places[i].view, _paths[i]->GetDeep());
    });
    _isWayDrawn.resize(_places.empty() ? 0 : _places.back().way + 1);
    for (auto next = _faces.begin(); next != _faces.end();) {
      const int view = _places[*next].view;
      const auto end = std::find_if(next, _faces.end(), [&](int i) { return _places[i].view != view; });
      _view = &_views[static_cast<size_t>(view)];
      DrawView({next, end});
      next = end;
    }
  }

  void DrawView(std::span<const int> faces) {
    QORViewpoint& viewpoint = *_view->viewpoint;
    const auto [x, dx, y, dy] = _window;
    const float toAll = std::abs(x) + std::abs(y) + _render._width + _render._height,
                reach = std::min(dx + static_cast<float>(Margin), toAll);
    _render._pickWindow = {x, reach, y, reach};
    _render._showSpace = viewpoint.IsShowSpace();
    int left, bottom, width, height;
    viewpoint.GetGLViewport(left, bottom, width, height);
    _fillsPicture = width < 1 || height < 1;
    _view->isOnTop ? _render.BeginDrawOnTop(viewpoint) : _render.BeginDraw(viewpoint, 0);
    for (const Indices* const hits : {&_points, &_lines, &_faces})
      for (const int i : *hits)
        if (&GetView(i) == _view)
          _picture.SetDepth(i, _render._space.GetDepth(_paths[i]->GetGlobalIntersectionPoint()),
                            _render._space);
    _render._confirmation = this;
    for (const int face : faces) {
      if (_isWayDrawn[_places[face].way] || IsCovered(_places[face].extent)) continue;
      DrawWay(face);
      if (const auto farthest = _picture.GetFarthest(_view->layer)) SetCover(*farthest);
    }
    _render._cover.reset();
    _render._confirmation = nullptr;
    _view->isOnTop ? _render.EndDrawOnTop() : _render.EndDraw(viewpoint);
  }

  bool IsCovered(const Extent& extent) const {
    if (!extent.IsKnown() || !_view->viewpoint->Is3D()) return false;
    return _picture.Covers(ToPicture(extent.low), ToPicture(extent.high), _view->layer,
                           extent.depth - _render._space.GetRounding(extent.depth));
  }
  void SetCover(double depth) {
    const QORNearSpace& space = _render._space;
    if (_view->viewpoint->Is3D() && depth >= 0)
      _render._cover = QORMathPlane(space.GetPlace({0, 0}, depth + space.GetRounding(depth)),
                                    QORMathDirection(space.GetSight()));
  }

  // All faces of a rep at once.
  void DrawWay(int face) {
    const size_t way = _places[face].way;
    _isWayDrawn[way] = true;
    int first = face, end = face;
    while (first > 0 && _places[first - 1].way == way) --first;
    while (end < static_cast<int>(_places.size()) && _places[end].way == way) ++end;
    _elements.clear();
    for (int i = first; i < end; ++i)
      if (IsFace(i)) _elements.emplace_back(GetElement(*_paths[i]), i);
    std::ranges::sort(_elements);
    _hasTwins = std::ranges::adjacent_find(_elements, {}, &std::pair<int, int>::first) != _elements.end();
    ForgetPolygons();
    _render.DrawAgain(*_paths[face]);
    _render._pickPathList.Reset();
  }

  // The hit on what is drawn. There are several on one element, such as the sides of a cuboid, and the parts
  // of a lattice. Each is hit again as it was.
  int FindFace(const QORPickPath& drawn) const {
    const auto twins =
        std::ranges::equal_range(_elements, GetElement(drawn), {}, &std::pair<int, int>::first);
    if (twins.size() < 2) return twins.empty() ? -1 : twins.front().second;
    const QORMathPoint place = drawn.GetGlobalIntersectionPoint();
    const QORMathVector normal(drawn.GetGlobalNormalVector());
    const QORNearSpace& space = _render._space;
    const double depth = space.GetDepth(place), width = space.GetWidth(depth);
    const auto getDeviation = [&](const std::pair<int, int>& twin) {
      const QORPickPath& hit = *_paths[twin.second];
      const double behind = std::abs(space.GetDepth(hit.GetGlobalIntersectionPoint()) - depth);
      return (_places[twin.second].pixel - space.GetPixel(place)).Norm() + (width > 0 ? behind / width : 0) +
             (QORMathVector(hit.GetGlobalNormalVector()) - normal).Norm();
    };
    return std::ranges::min_element(twins, {}, getDeviation)->second;
  }
  QORNearPicture::Surface MakeSurface(int face, const QORNearSpace::Plane& plane) const {
    return {face, _view->layer, static_cast<double>(_paths[face]->GetPriority()), plane};
  }

  // Far from the origin floats of the model are too coarse.
  QORMathVector2D GetPixel(const QORPickPath& hit) const {
    const auto compute = [this](auto& viewpoint, const auto& point, auto pixel) {
      viewpoint.ComputePixelFromModel(point, pixel, _render._width, _render._height, _render._mmInSupportUnit,
                                      _render._pixelRatioWH);
      return ToPicture({pixel.x, pixel.y});
    };
    QORViewpoint& viewpoint = *hit.GetViewpoint();
    if (!viewpoint.Is3D()) return compute(viewpoint, hit.GetGlobalIntersection(), QORMathPoint2Df());
    return compute(static_cast<QOR3DViewpoint&>(viewpoint), hit.GetGlobalIntersectionPoint(),
                   QORMathPoint2D());
  }
  QORMathVector2D ToPicture(const QORMathPoint2D& pixel) const {
    return pixel - QORMathPoint2D(_window.x, _window.y);
  }

  // Those that the picture shows. Others may be so thin that they lie between its pixels, and the nearest.
  void JudgeFaces() {
    constexpr float Rounding = 0.01f;
    float nearest = std::numeric_limits<float>::max();
    _picture.ForEachPixel(_window.dx, [&](int face) {
      Keep(face, true);
      nearest = std::min(nearest, _paths[face]->GetDistance() - Rounding);
    });
    for (const int i : _faces)
      if (_isWayDrawn[_places[i].way] && (_paths[i]->GetDistance() < nearest || !_places[i].isDrawn))
        Keep(i, CanBeSeen(i));
  }

  bool CanBeSeen(int i) const { return (_thinnestFirst && !IsFace(i)) || !_picture.IsHidden(i); }

  // No line hides a point, which is drawn wider, but another point in the same place does.
  bool JudgePoints() {
    std::map<std::pair<double, double>, Indices> pixels;
    for (const int i : _points)
      if (CanBeSeen(i)) pixels[{_places[i].pixel.x, _places[i].pixel.y}].push_back(i);
    for (const auto& [pixel, points] : pixels) {
      for (const int i : points) _places[i].fate = Place::Hidden;
      // What is drawn last covers the others at its depth.
      const int first = *std::ranges::min_element(points, {}, [this](int i) {
        return std::tuple(GetView(i).layer, _paths[i]->GetDeep(), _paths[i]->GetPriority(), -i);
      });
      _places[first].fate = Place::Seen;
    }
    return !pixels.empty();
  }

  // Of two hits on one primitive.
  void TakeOneOfEach() {
    for (size_t i = 1; i < _places.size(); ++i) {
      if (!_places[i].isFront) continue;
      Place &nearest = _places[i - 1], &front = _places[i];
      const bool isFrontNeeded =
          nearest.fate != Place::Seen && (front.fate == Place::Seen || nearest.fate != Place::Hidden);
      (isFrontNeeded ? nearest : front).fate = Place::Dropped;
    }
  }

  // In the order of the walk, by which a sort tells what covers others at its depth.
  void Rebuild() {
    list<QORPickPath>& kept = _render._pickPathList.GetPickPathList();
    const auto keep = [&](auto fate, QORVizPickPathHiddenMode mode) {
      for (size_t i = 0; i < _places.size(); ++i) {
        if (_places[i].fate != fate) continue;
        _paths[i]->SetAsHidden(fate == Place::Hidden, mode);
        kept.AppendItem(_paths[i]);
      }
    };
    keep(Place::Seen, NotHidden);
    keep(Place::Hidden, HiddenByOthers);
    for (size_t i = 0; i < _places.size(); ++i)
      if (_places[i].fate == Place::Dropped) _paths[i]->Release();
  }

  QORPickingNeighbourhoodRender& _render;
  const PickWindow _window;
  std::vector<QORPickPath*> _paths;
  std::vector<Place> _places;  // of the paths
  const QORViewOrder _order;
  const bool _thinnestFirst;
  std::vector<View> _views;
  Indices _points, _lines, _faces;
  QORNearPicture _picture;

  // What is drawn now.
  View* _view = nullptr;
  bool _fillsPicture = true;
  std::vector<bool> _isWayDrawn;
  std::vector<std::pair<int, int>> _elements;  // of a rep, with their places among the hits
  bool _hasTwins = false;                      // among them
  std::vector<Polygon> _polygons;
  std::vector<QORMathVector2D> _corners;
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

// The cover hides most of a pipe more often than all of its sphere. Most of what is far away lies between all
// that is asked for.
bool QORPickingNeighbourhoodRender::FindElements(const QORBoxTree& boxes, std::vector<unsigned>& found) {
  const Trap& trap = GetTrap();
  if (!_confirmation || IsOnSheet() || trap.flattening || trap.window.GetNbPlanes() < 6)
    return QORPickingDistanceRender::FindElements(boxes, found);
  const QOR4x4Matrix frame = GetTopMatrix() ? *GetTopMatrix() : QOR4x4Matrix();
  const QORNearSpace::Frame space(_space, frame);
  const double* const m = frame.GetElements();
  const QORMathVector normal = _cover ? QORMathVector(_cover->GetNormal()) : QORMathVector(0, 0, 0),
                      sight(QORMathVector(m) * normal, QORMathVector(m + 4) * normal,
                            QORMathVector(m + 8) * normal);
  const double origin = _cover ? (frame * QORMathPoint() - _cover->GetOrigin()) * normal : 0;
  const QORWindowReach window(trap.window);
  const auto isInSight = [&](const QORBoxTree::Box& box) {
    double nearest = origin;
    for (int axis = 0; axis < 3; ++axis) nearest += sight[axis] * box.limits[sight[axis] < 0][axis];
    if (nearest > 0 || window.IsOutside(box)) return false;
    const auto [low, high] = space.Find(box);
    return _confirmation->IsWanted(low, high);
  };
  boxes.Find(isInSight, found);
  return true;
}

bool QORPickingNeighbourhoodRender::ShowPolygon(const QORClippedPolygon& polygon,
                                                const QORMathVector& normal) {
  _confirmation->AddPolygon(polygon, normal);
  return _confirmation->HasTwins();
}

// Only the near and the far plane matter, as the picture ends with the window.
bool QORPickingNeighbourhoodRender::ShowWhole(const QORMathPoint& a, const QORMathPoint& b,
                                              const QORMathPoint& c) {
  if (_confirmation->HasTwins() || !_confirmation->FillsPicture() || !GetTrap().clipping.IsEmpty())
    return false;
  const QORMathPoint corners[] = {ToRoot(a), ToRoot(b), ToRoot(c)};
  const auto isInSight = [this](const QORMathPoint& corner) {
    const double depth = _space.GetDepth(corner);
    return depth >= 0 && depth <= 1;
  };
  if (!std::ranges::all_of(corners, isInSight)) return false;
  _confirmation->AddTriangle(corners[0], corners[1], corners[2]);
  return true;
}

void QORPickingNeighbourhoodRender::ShowPolygon(std::span<const QORMathPoint2D> corners) {
  _confirmation->AddPolygon(corners);
}

void QORPickingNeighbourhoodRender::EndShow(const QORPickPath* face) {
  face ? _confirmation->TakeFace(*face) : _confirmation->ForgetPolygons();
}

void QORPickingNeighbourhoodRender::ShowCap(const QORPickPath& cap, const QORMathVector& normal, double area,
                                            const FindInRow& findInRow) {
  if (_confirmation) _confirmation->TakeCap(cap, normal, area, findInRow);
}

void QORPickingNeighbourhoodRender::ConfirmPickPath(list<QORViewpoint>& viewpoints) {
  if (_pickPathList.GetPathCount() > 1) Confirmation(*this, viewpoints).Run();  // nothing hides a single hit
  _candidates.clear();
}
