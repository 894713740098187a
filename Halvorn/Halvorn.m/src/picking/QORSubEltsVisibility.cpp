/*
 * Finds out which picked paths show at least one pixel in a window. Where the driver reproduces
 * colours exactly, clones of the viewpoints are drawn into a second support with a colour for each
 * path, the window is read back, and a path is seen if its colour is found. Otherwise
 * RaysThroughPixels picks in cells of the window, then through single pixels, and marks what lies
 * in front. Windows count from the upper left corner, while scissor, image and pixel indices count
 * from the lower left, so heights are flipped on the way.
 */
#include "picking/QORSubEltsVisibility.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <map>
#include <unordered_set>

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "base/QORVisualizationScheduler.h"
#include "drawing/QORGraphicsDriver.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "picking/QORSubEltsColorCullingRender.h"
#include "reps/QOR3DRep.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "threading/QORParallelFor.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Support = QORHolder<QORSupport>;

// As large as the source, and with its views: each pixel shows what it shows there.
Support CreateSupport(const QORSupport& source) {
  Support support(createSupport(const_cast<QORSupport*>(&source), nullptr, nullptr, 1));
  if (!support) return support;
  // An environment would fill the background with colours that could be taken for those of paths.
  support->SetInfiniteEnvironment(nullptr);
  support->SetBackgroundColor(0, 0, 0);
  support->Set2DMode(source.Get2DMode());
  support->SetViewMode(QORViewOutlines | QORViewMaterials | QORViewHiddenLines | QORViewMonochromeFaces |
                           QORViewHiddenEdges | QORViewPolygons | QORViewNothing,
                       0);
  support->SetViewMode(QORViewFaces | QORViewEdges, 1);
  return support;
}

// Opaque, from the second darkest on: black is the background, and white all that has no colour of its own.
std::vector<uint32_t> MakeColors(size_t count) {
  // All 24-bit values but black and white. For 3 paths the step is 0x555554, which gives 0x555554,
  // 0xAAAAA8 and 0xFFFFFC, each shifted up to make room for the alpha. Beyond 0xFFFFFE paths the
  // colours repeat. The count must not be 0, as it divides.
  constexpr uint32_t Colors = 0xFFFFFE;
  const uint32_t step = std::max<uint32_t>(1, Colors / static_cast<uint32_t>(count));
  std::vector<uint32_t> colors(count);
  for (size_t i = 0; i < count; ++i) colors[i] = (static_cast<uint32_t>(i % Colors) + 1) * step << 8 | 0xFF;
  return colors;
}

// Windows may have any values; also no number gives a pixel.
float Clip(float place, float low, float high) {
  // fmin and fmax pass over a NaN, which so becomes high; otherwise it would reach the casts to
  // int, where it is undefined.
  return std::fmax(low, std::fmin(place, high));
}

void DrawPickPaths(QORSupport& support, const list<QORViewpoint>& viewpoints,
                   std::span<QORPickPath* const> paths, std::vector<uint32_t>& colors,
                   const QORPixelWindow& window) {
  const QORFrameScope frame;
  QORSubEltsColorCullingRender render(support);
  float width, height;
  support.GetWidthAndHeight(width, height);
  // With a height of 600, a window from 100 down to 120 becomes bottom 480 and top 500.
  const int left = static_cast<int>(Clip(window.left, 0, width)),
            right = static_cast<int>(Clip(window.right, 0, width)),
            bottom = static_cast<int>(Clip(height - window.bottom, 0, height)),
            top = static_cast<int>(Clip(height - window.top, 0, height));
  // The 2 makes up for rounding: an empty window at 10.7 starts here at 10, but Pixels reads
  // column 11, which a width of 2 still covers.
  render.SetScissor(left, bottom, right - left + 2, top - bottom + 2);
  list<QORViewpoint> clones;
  for (QORViewpoint* const viewpoint : viewpoints) {
    for (QORViewpoint* const clone : {viewpoint->FullClone(), viewpoint->CloneOnTop()}) {
      if (!clone) continue;
      clones.AppendItem(clone);
      // This may change colors, as paths that nothing tells apart share one. The caller has to
      // look up the values as they are afterwards.
      render.DrawPickPaths(paths, colors, *viewpoint, *clone);
    }
  }
  l_QORSupport& letter = support.GetLetter();
  // The clones bring display lists that the colour render has filled; these are to be drawn, not
  // the result of another culling.
  letter.SetCullingRenderEnabled(false);
  support.DrawWithDefaultRender(clones);
  // Only after drawing, and while the render still lives, as the lists may use primitives that it
  // owns.
  for (QORViewpoint* const clone : clones) clone->Release();
}

// Those whose middles lie in the window, and one at least, from the lower left corner.
struct Pixels {
  Pixels(const QORSupport& support, const QORPixelWindow& window) {
    support.GetWidthAndHeight(width, height);
    const auto clip = [](float low, float high, float size, int& first, int& count) {
      // The middle of pixel i is at i + 0.5. From 10.2 to 12.6 that gives 10 to 12, so 3 pixels.
      // The end can't fall below the begin, which keeps the count at 1 or more.
      const float begin = Clip(std::ceil(low - 0.5f), 0, size - 1),
                  end = Clip(std::floor(high - 0.5f), begin, size - 1);
      first = static_cast<int>(begin), count = static_cast<int>(end - begin) + 1;
    };
    clip(window.left, window.right, width, x, columns);
    clip(height - window.bottom, height - window.top, height, y, rows);
  }

  // GetDrawnColors unpacks these by position, so their order matters.
  float width, height;
  int x, y, columns, rows;
};

std::unordered_set<uint32_t> GetDrawnColors(QORSupport& support, const QORPixelWindow& window) {
  const auto [width, height, x, y, columns, rows] = Pixels(support, window);
  std::unordered_set<uint32_t> colors;
  const QORHolder<QORPixelImage> image(support.GrabPixelImage(x, y, columns, rows, nullptr, 1));
  const unsigned char* const bytes = image ? image->GetPixelsToRead() : nullptr;
  // Without an image the set stays empty and no path counts as seen. The four bytes are packed as
  // in MakeColors, the first one highest: 55 55 54 FF becomes 0x555554FF.
  for (size_t i = 0; bytes && i < size_t(columns) * size_t(rows); ++i) {
    const unsigned char* const pixel = bytes + 4 * i;
    colors.insert(uint32_t{pixel[0]} << 24 | uint32_t{pixel[1]} << 16 | uint32_t{pixel[2]} << 8 | pixel[3]);
  }
  return colors;
}

// Without a picture, rays tell what is in front: they go through the pixels where something lies that none of
// them has met yet.
class RaysThroughPixels {
 public:
  RaysThroughPixels(const QORSupport& support, std::span<QORPickPath* const> paths,
                    const QORPixelWindow& window)
      : _support(support),
        _selected(paths),
        _pixels(support, window),
        _isSeen(paths.size()),
        _isLookedThrough(size_t(_pixels.columns) * size_t(_pixels.rows)) {
    // Paths with the same reps and number share a key, hence the multimap; i is also the index
    // into _isSeen.
    for (size_t i = 0; i < paths.size(); ++i)
      _paths.emplace(MakeWay(*paths[i], paths[i]->Size(), paths[i]->GetCurrentSubElement()), i);
  }

  std::vector<bool> Look(const list<QORViewpoint>& viewpoints) {
    constexpr double MostCells = 1 << 16;
    // Up to 65536 pixels each cell is one pixel. A window of 1024 by 1024 has 16 times as many, so
    // its cells are 4 pixels wide and high.
    const int size = std::max(
        1, static_cast<int>(std::ceil(std::sqrt(double(_pixels.columns) * _pixels.rows / MostCells))));
    QORParallelFor(size_t((_pixels.rows + size - 1) / size), [&](size_t row) {
      // Each task has a list of its own, as the picking render takes it by non-const reference.
      list<QORViewpoint> views(viewpoints);
      for (int column = 0; column < _pixels.columns; column += size)
        LookInto(views, column, static_cast<int>(row) * size, size);
    });
    // Small parts may lie between all rays of their cell.
    QORParallelFor(size > 1 ? _selected.size() : 0, [&](size_t i) {
      const QORPickPath& path = *_selected[i];
      QORRep* const last = path[path.Size() - 1];
      if (_isSeen[i] || !last->IsA3DRep()) return;
      const QOR3DBoundingSphere bounds = static_cast<QOR3DRep*>(last)->GetBoundingElement();
      list<QORViewpoint> views(viewpoints);
      // The centre is in the coordinates of the last rep; the matrix of the path takes it to those
      // of the model.
      LookAt(views, path, path.GetMatrix() * QORMathPoint(bounds.GetCenter()));
    });
    return {_isSeen.begin(), _isSeen.end()};
  }

 private:
  using Way = std::pair<std::vector<const QORRep*>, int>;  // and the number of the sub-element

  // For a path A, B, C, a length of 2 with -1 gives the key of B selected as a whole under A.
  static Way MakeWay(const QORRepPath& path, int length, int subElement) {
    Way way{{}, subElement};
    for (int i = 0; i < length; ++i) way.first.push_back(path[i]);
    return way;
  }

  // The nearest first. Pixels count from the lower left one of the window.
  void Pick(list<QORViewpoint>& views, float column, float row, float half, bool facesAround,
            QORPickPathList& hits) const {
    // Back to the upper left corner: with height 600 and _pixels.y 480, row 0.5 lies at 119.5.
    QORPickingRender render(_support, static_cast<float>(_pixels.x) + column,
                            _pixels.height - static_cast<float>(_pixels.y) - row, half, half, hits);
    // What may not be picked still hides what is behind it.
    render.SetIgnoreNoPickFlag(1);
    // Wanted for cells, where a face may miss the middle and yet show at the side.
    if (facesAround) render.UsePickingWindowSizeForFaces(1);
    render.Draw(views, 0, 0);
    hits.SortGraphicAttributeSet(QORPickNearest);
  }

  // A cell of several pixels, if the window is large.
  void LookInto(list<QORViewpoint>& views, int column, int row, int size) {
    const float half = static_cast<float>(size) / 2;
    QORPickPathList hits;
    Pick(views, static_cast<float>(column) + half, static_cast<float>(row) + half, half, true, hits);
    // A hit on no selected path isn't missed and costs no further ray. The question is put anew
    // for each hit, since LookAt may have marked its path meanwhile.
    for (const QORPickPath* const hit : hits.GetPickPathList())
      if (hit->GetZBuffer() && IsMissed(*hit)) LookAt(views, *hit, hit->GetGlobalIntersectionPoint());
  }

  void LookAt(list<QORViewpoint>& views, const QORPickPath& path, const QORMathPoint& place) {
    if (!path.GetViewpoint() || !path.GetViewpoint()->Is3D()) return;
    QORMathPoint2D pixel;
    static_cast<QOR3DViewpoint*>(path.GetViewpoint())
        ->ComputePixelFromModel(place, pixel, _pixels.width, _pixels.height, _support.GetMMInSupportUnit(),
                                _support.GetRatioWH());
    const double x = std::floor(pixel.x) - _pixels.x, y = std::floor(_pixels.height - pixel.y) - _pixels.y;
    // Checked before the cast, so that a place far outside, or one that is no number, is dropped.
    if (x >= 0 && x < _pixels.columns && y >= 0 && y < _pixels.rows)
      LookThrough(views, static_cast<int>(x), static_cast<int>(y));
  }

  // Whether the line goes on behind the face that is seen beside it, and doesn't lie on it.
  static bool IsBehind(const QORPickPath& line, const QORPickPath& face) {
    // The layer on top decides before any depth. Depths of different viewpoints can't be compared,
    // so there the line counts as hidden.
    if (line.IsOnTop() != face.IsOnTop()) return face.IsOnTop();
    if (line.GetViewpoint() != face.GetViewpoint()) return true;
    // With a unit normal, the line must leave the plane of the face by over a tenth of the
    // distance, about 6 degrees. A way of (3, 0, 0.2) over the normal (0, 0, 1) gives 0.2 against
    // 0.3, so that line lies on the face.
    const QORMathVector way = line.GetGlobalIntersectionPoint() - face.GetGlobalIntersectionPoint();
    return line.GetDeep() > face.GetDeep() &&
           std::abs(way * QORMathVector(face.GetGlobalNormalVector())) > 0.1 * way.Norm();
  }

  void LookThrough(list<QORViewpoint>& views, int column, int row) {
    // exchange returns the old value, so of several threads that come to a pixel only the first
    // goes on.
    if (_isLookedThrough[size_t(row) * size_t(_pixels.columns) + size_t(column)].exchange(true)) return;
    constexpr float HalfPixel = 0.5f, Rounding = 1e-6f;
    const float x = static_cast<float>(column) + HalfPixel, y = static_cast<float>(row) + HalfPixel;
    QORPickPathList exact, around;
    Pick(views, x, y, 0, false, exact);
    std::vector<const QORPickPath*> faces, lines;
    for (const QORPickPath* const hit : exact.GetPickPathList())
      if (hit->GetZBuffer() && hit->GetDimension() >= 2) faces.push_back(hit);
    // Pick has sorted the hits, so the first face is the nearest.
    const QORPickPath* const front = faces.empty() ? nullptr : faces[0];
    MarkNearest(faces, Rounding);

    // Lines that lie on the face are seen, too.
    Pick(views, x, y, HalfPixel, false, around);
    for (const QORPickPath* const hit : around.GetPickPathList()) {
      if (!hit->GetZBuffer() || hit->GetDimension() >= 2 || (front && IsBehind(*hit, *front))) continue;
      // Points don't compete with each other as lines do: each that isn't behind the face is
      // marked.
      if (hit->GetDimension() >= 1)
        lines.push_back(hit);
      else
        Mark(*hit);
    }
    MarkNearest(lines, 0);
  }

  // Of faces or lines, as a pixel shows one. Where several meet at an edge or a corner, other pixels tell
  // which of them go on behind a face.
  void MarkNearest(std::span<const QORPickPath* const> hits, float rounding) {
    if (hits.empty()) return;
    const QORPickPath& first = *hits[0];
    // On the same layer as the nearest hit and, within the rounding, no deeper.
    const auto isFirst = [&](const QORPickPath* hit) {
      return hit->IsOnTop() == first.IsOnTop() && hit->GetDeep() <= first.GetDeep() + rounding;
    };
    const auto meets = [&](const QORPickPath* hit) {
      return isFirst(hit) && std::abs(hit->GetGlobalNormal() * first.GetGlobalNormal()) < 0.999f;
    };
    // For unit normals, 0.999 is an angle of about 2.6 degrees. Two sides of a box that meet under
    // the ray have a product of 0, so neither is marked; two that coincide are both marked, even
    // if they face opposite ways.
    if (std::ranges::any_of(hits, meets)) return;
    for (const QORPickPath* const hit : hits)
      if (isFirst(hit)) Mark(*hit);
  }

  // Calls for each selected path that the hit is on, as a rep may have been selected as a whole, until one
  // answers true.
  bool FindSelected(const QORPickPath& hit, auto&& take) const {
    const auto find = [&](const Way& way) {
      const auto [first, end] = _paths.equal_range(way);
      return std::any_of(first, end, [&](const auto& path) { return take(path.second); });
    };
    // A hit on face 7 of A, B, C is looked up as that face first, then as the whole of C, of B and
    // of A.
    if (hit.HasSubElement() && find(MakeWay(hit, hit.Size(), hit.GetCurrentSubElement()))) return true;
    for (int length = hit.Size(); length > 0; --length)
      if (find(MakeWay(hit, length, -1))) return true;
    return false;
  }
  bool IsMissed(const QORPickPath& hit) const {
    return FindSelected(hit, [this](size_t path) { return !_isSeen[path]; });
  }
  void Mark(const QORPickPath& hit) {
    FindSelected(hit, [this](size_t path) {
      _isSeen[path] = true;
      // Goes on, so that each selected path that the hit is on gets marked.
      return false;
    });
  }

  const QORSupport& _support;
  const std::span<QORPickPath* const> _selected;
  const Pixels _pixels;
  std::multimap<Way, size_t> _paths;
  // Tasks of different rows write here at once. A vector<bool> would pack neighbours into shared
  // memory, where such writes clash.
  std::vector<std::atomic<bool>> _isSeen, _isLookedThrough;
};

}  // namespace

std::vector<bool> QORFindSeenPaths(const QORSupport& source, const list<QORViewpoint>& viewpoints,
                                   std::span<QORPickPath* const> paths, const QORPixelWindow& window) {
  const Support support = CreateSupport(source);
  // Empty, and not all false, so that the caller can tell a missing answer from hidden paths.
  if (!support) return {};
  // Colours that the driver alters couldn't be found again. The rays need no picture and work on
  // the source itself.
  if (!support->DrawsExactColors()) return RaysThroughPixels(source, paths, window).Look(viewpoints);
  std::vector<uint32_t> colors = MakeColors(paths.size());
  DrawPickPaths(*support, viewpoints, paths, colors, window);
  const std::unordered_set<uint32_t> drawn = GetDrawnColors(*support, window);
  std::vector<bool> isSeen(paths.size());
  for (size_t i = 0; i < paths.size(); ++i) isSeen[i] = drawn.contains(colors[i]);
  return isSeen;
}
