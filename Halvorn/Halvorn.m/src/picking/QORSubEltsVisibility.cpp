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
  constexpr uint32_t Colors = 0xFFFFFE;
  const uint32_t step = std::max<uint32_t>(1, Colors / static_cast<uint32_t>(count));
  std::vector<uint32_t> colors(count);
  for (size_t i = 0; i < count; ++i) colors[i] = (static_cast<uint32_t>(i % Colors) + 1) * step << 8 | 0xFF;
  return colors;
}

// Windows may have any values; also no number gives a pixel.
float Clip(float place, float low, float high) {
  return std::fmax(low, std::fmin(place, high));
}

void DrawPickPaths(QORSupport& support, const list<QORViewpoint>& viewpoints,
                   std::span<QORPickPath* const> paths, std::vector<uint32_t>& colors,
                   const QORPixelWindow& window) {
  const QORFrameScope frame;
  QORSubEltsColorCullingRender render(support);
  float width, height;
  support.GetWidthAndHeight(width, height);
  const int left = static_cast<int>(Clip(window.left, 0, width)),
            right = static_cast<int>(Clip(window.right, 0, width)),
            bottom = static_cast<int>(Clip(height - window.bottom, 0, height)),
            top = static_cast<int>(Clip(height - window.top, 0, height));
  render.SetScissor(left, bottom, right - left + 2, top - bottom + 2);
  list<QORViewpoint> clones;
  for (QORViewpoint* const viewpoint : viewpoints) {
    for (QORViewpoint* const clone : {viewpoint->FullClone(), viewpoint->CloneOnTop()}) {
      if (!clone) continue;
      clones.AppendItem(clone);
      render.DrawPickPaths(paths, colors, *viewpoint, *clone);
    }
  }
  l_QORSupport& letter = support.GetLetter();
  letter.SetCullingRenderEnabled(false);
  support.DrawWithDefaultRender(clones);
  for (QORViewpoint* const clone : clones) clone->Release();
}

// Those whose middles lie in the window, and one at least, from the lower left corner.
struct Pixels {
  Pixels(const QORSupport& support, const QORPixelWindow& window) {
    support.GetWidthAndHeight(width, height);
    const auto clip = [](float low, float high, float size, int& first, int& count) {
      const float begin = Clip(std::ceil(low - 0.5f), 0, size - 1),
                  end = Clip(std::floor(high - 0.5f), begin, size - 1);
      first = static_cast<int>(begin), count = static_cast<int>(end - begin) + 1;
    };
    clip(window.left, window.right, width, x, columns);
    clip(height - window.bottom, height - window.top, height, y, rows);
  }

  float width, height;
  int x, y, columns, rows;
};

std::unordered_set<uint32_t> GetDrawnColors(QORSupport& support, const QORPixelWindow& window) {
  const auto [width, height, x, y, columns, rows] = Pixels(support, window);
  std::unordered_set<uint32_t> colors;
  const QORHolder<QORPixelImage> image(support.GrabPixelImage(x, y, columns, rows, nullptr, 1));
  const unsigned char* const bytes = image ? image->GetPixelsToRead() : nullptr;
  for (size_t i = 0; bytes && i < size_t(columns) * size_t(rows); ++i) {
    const unsigned char* const pixel = bytes + 4 * i;
    colors.insert(uint32_t{pixel[0]} << 24 | uint32_t{pixel[1]} << 16 | uint32_t{pixel[2]} << 8 | pixel[3]);
  }
  return colors;
}

// Without a picture, rays through the pixels tell what is in front.
class RaysThroughPixels {
 public:
  explicit RaysThroughPixels(std::span<QORPickPath* const> paths) : _selected(paths), _isSeen(paths.size()) {
    for (size_t i = 0; i < paths.size(); ++i)
      _paths.emplace(MakeWay(*paths[i], paths[i]->Size(), paths[i]->GetCurrentSubElement()), i);
  }

  std::vector<bool> Look(const QORSupport& support, const list<QORViewpoint>& viewpoints,
                         const QORPixelWindow& window) {
    const Pixels pixels(support, window);
    constexpr double MostRays = 1 << 16;
    const int step =
        std::max(1, static_cast<int>(std::ceil(std::sqrt(double(pixels.columns) * pixels.rows / MostRays))));
    QORParallelFor(size_t((pixels.rows + step - 1) / step), [&](size_t row) {
      list<QORViewpoint> views(viewpoints);
      for (int column = 0; column < pixels.columns; column += step)
        LookThrough(support, views, pixels, column, static_cast<int>(row) * step);
    });
    if (step > 1) LookForSmall(support, viewpoints, pixels);
    return {_isSeen.begin(), _isSeen.end()};
  }

 private:
  using Way = std::pair<std::vector<const QORRep*>, int>;  // and the number of the sub-element

  static Way MakeWay(const QORRepPath& path, int length, int subElement) {
    Way way{{}, subElement};
    for (int i = 0; i < length; ++i) way.first.push_back(path[i]);
    return way;
  }

  // What lies between the other rays is known by its middle. Much of it may share a pixel.
  void LookForSmall(const QORSupport& support, const list<QORViewpoint>& viewpoints, const Pixels& pixels) {
    std::vector<std::atomic<bool>> isLookedThrough(size_t(pixels.columns) * size_t(pixels.rows));
    QORParallelFor(_selected.size(), [&](size_t i) {
      const QORPickPath& path = *_selected[i];
      QORRep* const last = path[path.Size() - 1];
      if (_isSeen[i] || !last->IsA3DRep() || !path.GetViewpoint()) return;
      const QOR3DBoundingSphere bounds = static_cast<QOR3DRep*>(last)->GetBoundingElement();
      QORMathPoint2D pixel;
      static_cast<QOR3DViewpoint*>(path.GetViewpoint())
          ->ComputePixelFromModel(path.GetMatrix() * QORMathPoint(bounds.GetCenter()), pixel, pixels.width,
                                  pixels.height, support.GetMMInSupportUnit(), support.GetRatioWH());
      const double column = std::floor(pixel.x) - pixels.x,
                   row = std::floor(pixels.height - pixel.y) - pixels.y;
      if (!(column >= 0 && column < pixels.columns && row >= 0 && row < pixels.rows)) return;
      const int x = static_cast<int>(column), y = static_cast<int>(row);
      if (isLookedThrough[size_t(y) * size_t(pixels.columns) + size_t(x)].exchange(true)) return;
      list<QORViewpoint> views(viewpoints);
      LookThrough(support, views, pixels, x, y);
    });
  }

  // A pixel of those, from the lower left one.
  void LookThrough(const QORSupport& support, list<QORViewpoint>& views, const Pixels& pixels, int column,
                   int row) {
    constexpr float HalfPixel = 0.5f, Rounding = 1e-5f;
    const float x = static_cast<float>(pixels.x + column) + HalfPixel,
                y = pixels.height - static_cast<float>(pixels.y + row) - HalfPixel;
    QORPickPathList hits;
    QORPickingRender render(support, x, y, HalfPixel, HalfPixel, hits);
    render.SetIgnoreNoPickFlag(1);
    render.Draw(views, 0, 0);
    hits.SortGraphicAttributeSet(QORPickNearest);
    const QORPickPath* front = nullptr;  // the first face, on which lines are seen, too
    for (const QORPickPath* const hit : hits.GetPickPathList()) {
      const bool isFace = hit->GetDimension() >= 2;
      if (!hit->GetZBuffer() || (front && isFace)) continue;
      if (front &&
          (hit->GetViewpoint() != front->GetViewpoint() || hit->GetDeep() > front->GetDeep() + Rounding))
        break;
      Mark(*hit);
      if (isFace) front = hit;
    }
  }

  // A rep may have been selected as a whole.
  void Mark(const QORPickPath& hit) {
    const auto mark = [this](const Way& way) {
      const auto [first, end] = _paths.equal_range(way);
      for (auto found = first; found != end; ++found) _isSeen[found->second] = true;
    };
    if (hit.HasSubElement()) mark(MakeWay(hit, hit.Size(), hit.GetCurrentSubElement()));
    for (int length = hit.Size(); length > 0; --length) mark(MakeWay(hit, length, -1));
  }

  const std::span<QORPickPath* const> _selected;
  std::multimap<Way, size_t> _paths;
  std::vector<std::atomic<bool>> _isSeen;
};

}  // namespace

std::vector<bool> QORFindSeenPaths(const QORSupport& source, const list<QORViewpoint>& viewpoints,
                                   std::span<QORPickPath* const> paths, const QORPixelWindow& window) {
  const Support support = CreateSupport(source);
  if (!support) return {};
  if (!support->DrawsExactColors()) return RaysThroughPixels(paths).Look(source, viewpoints, window);
  std::vector<uint32_t> colors = MakeColors(paths.size());
  DrawPickPaths(*support, viewpoints, paths, colors, window);
  const std::unordered_set<uint32_t> drawn = GetDrawnColors(*support, window);
  std::vector<bool> isSeen(paths.size());
  for (size_t i = 0; i < paths.size(); ++i) isSeen[i] = drawn.contains(colors[i]);
  return isSeen;
}
