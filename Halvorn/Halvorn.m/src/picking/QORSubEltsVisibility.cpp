#include "picking/QORSubEltsVisibility.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "base/QORVisualizationScheduler.h"
#include "drawing/QORGraphicsDriver.h"
#include "picking/QORSubEltsColorCullingRender.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QORViewpoint.h"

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

std::unordered_set<uint32_t> GetDrawnColors(QORSupport& support, const QORPixelWindow& window) {
  float width, height;
  support.GetWidthAndHeight(width, height);
  // The pixels whose middles lie in the window, and one at least.
  const auto clip = [](float low, float high, float size, int& first, int& count) {
    const float begin = Clip(std::ceil(low - 0.5f), 0, size - 1),
                end = Clip(std::floor(high - 0.5f), begin, size - 1);
    first = static_cast<int>(begin), count = static_cast<int>(end - begin) + 1;
  };
  int x, y, columns, rows;
  clip(window.left, window.right, width, x, columns);
  clip(height - window.bottom, height - window.top, height, y, rows);
  std::unordered_set<uint32_t> colors;
  const QORHolder<QORPixelImage> image(support.GrabPixelImage(x, y, columns, rows, nullptr, 1));
  const unsigned char* const bytes = image ? image->GetPixelsToRead() : nullptr;
  for (size_t i = 0; bytes && i < size_t(columns) * size_t(rows); ++i) {
    const unsigned char* const pixel = bytes + 4 * i;
    colors.insert(uint32_t{pixel[0]} << 24 | uint32_t{pixel[1]} << 16 | uint32_t{pixel[2]} << 8 | pixel[3]);
  }
  return colors;
}

}  // namespace

std::vector<bool> QORFindSeenPaths(const QORSupport& source, const list<QORViewpoint>& viewpoints,
                                   std::span<QORPickPath* const> paths, const QORPixelWindow& window) {
  const Support support = CreateSupport(source);
  if (!support) return {};
  std::vector<uint32_t> colors = MakeColors(paths.size());
  DrawPickPaths(*support, viewpoints, paths, colors, window);
  const std::unordered_set<uint32_t> drawn = GetDrawnColors(*support, window);
  std::vector<bool> isSeen(paths.size());
  for (size_t i = 0; i < paths.size(); ++i) isSeen[i] = drawn.contains(colors[i]);
  return isSeen;
}
