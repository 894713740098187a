/*
 * Lays the ray tracer's picture for a main viewpoint over what was rasterised in its area, then
 * copies the result to the viewpoint's output texture. ComposeNext runs once for each main
 * viewpoint of a frame, and a counter that BeginFrame sets back tells which one is next. The first
 * call of a frame also updates the tracer and decides whether old pictures may be shown; the later
 * calls rely on both.
 */
#include "SoftTracedPictures.h"

#include <algorithm>
#include <vector>

#include "SoftColor.h"
#include "SoftTexture.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexture.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Rectangle = SoftRaster::Rectangle;
using Tracer = QORVisSupportRayTracer;

// The index counts main viewpoints only, since the test before it keeps others from lowering it.
// Null when there are fewer.
QOR3DViewpoint* FindMainViewpoint(const QORSupport& support, int index) {
  for (QORViewpoint* const viewpoint : support.GetListOfViewpoint()) {
    if (QOR3DViewpoint::AsMain(viewpoint) && index-- == 0) return QOR3DViewpoint::AsMain(viewpoint);
  }
  return nullptr;
}

// The view whose picture is to be shown for this viewpoint, or -1.
int TakeView(Tracer& tracer, const QOR3DViewpoint& viewpoint, bool alsoOld) {
  int views[2];
  Tracer::ERefreshMode modes[2];
  tracer.GiveViewpointIDToRefresh(&viewpoint, views, modes);
  // Both views are marked as refreshed although only the first is shown, so the second doesn't
  // stay due.
  if (modes[0] == Tracer::NewPicture) {
    for (const int view : views) tracer.SetViewpointRefreshed(view);
    return views[0];
  }
  for (int view = 0; alsoOld && tracer.GetViewpoint(view); ++view) {
    if (tracer.GetViewpoint(view) == &viewpoint) return view;
  }
  return -1;
}

// Takes the nearest texel, without filtering. The first row of the picture belongs at the bottom:
// with 50 rows on an area 100 high, the lowest pixel reads row 0 and the highest 99 * 50 / 100 =
// 49.
void Stretch(const SoftTexture::Level& picture, float share, const Rectangle& area, SoftRaster& raster) {
  const Rectangle shown = area.Intersect(raster.GetClip());
  const int64_t width = area.right - area.left, height = area.bottom - area.top;
  const SoftRaster::Blending blending(raster);
  raster.SetDepthTest(SoftRaster::DepthTest::None, false);
  for (int y = shown.top; y < shown.bottom; ++y) {
    // The division has to come before the multiplication by the width, so that it yields a whole
    // row.
    const uint32_t* const row =
        &picture.texels[(area.bottom - 1 - y) * int64_t{picture.height} / height * picture.width];
    for (int x = shown.left; x < shown.right; ++x)
      raster.Pixel(x, y, 0,
                   SoftColor::WithAlpha(row[(x - area.left) * int64_t{picture.width} / width],
                                        SoftColor::ToByte(share)));
  }
}

// Copies straight from the raster's memory, so the area must lie within the raster. The rows are
// turned over, as the texture starts with the lowest.
void WriteOutput(Tracer& tracer, QOR3DViewpoint& viewpoint, const Rectangle& area, const SoftRaster& raster) {
  const int width = area.right - area.left, height = area.bottom - area.top;
  const IVisTexturePtr output = tracer.GenerateOutputTexturePtr(&viewpoint, width, height);
  if (!output) return;
  std::vector<uint32_t> texels(static_cast<size_t>(width) * height);
  for (int row = 0; row < height; ++row)
    std::copy_n(
        raster.GetColors() + static_cast<size_t>(area.bottom - 1 - row) * raster.GetWidth() + area.left,
        width, &texels[static_cast<size_t>(row) * width]);
  output->Update(texels.data(), Tracer::OutputFormat, width, height, 0, 0, false, true);
}

}  // namespace

bool SoftTracedPictures::ComposeNext(const Rectangle& area) {
  l_QORSupport& letter = _support.GetLetter();
  if (!letter.IsRayTracingActivated()) return false;
  Tracer& tracer = letter.GiveSupportRayTracer();
  if (_mainViewpointsDone == 0) {
    tracer.UpdateVpList(_support);
    _showsOldPictures = letter.IsDeferredDrawRunning() && !letter.IsDynamicDeferredStep();
    if (!_showsOldPictures) {
      tracer.Reset();
      letter.ComputeRayTracing(false);
    }
  }
  // The counter moves on even when this call ends without a picture, so the next call gets the
  // next viewpoint.
  QOR3DViewpoint* const viewpoint = FindMainViewpoint(_support, _mainViewpointsDone++);
  if (!viewpoint || tracer.HasFailed()) return false;
  const int view = TakeView(tracer, *viewpoint, _showsOldPictures);
  const IVisTexturePtr result = view >= 0 ? tracer.GetResultTexturePtr(view) : IVisTexturePtr();
  const auto picture = result ? SoftTexture::Get(*result) : nullptr;
  if (!picture) return false;
  // Only a picture that is still under way fades in.
  Stretch(picture->GetLevels()[0], letter.IsRayTracerWorking() ? tracer.GetWeightedComputingRatio(view) : 1,
          area, _raster);
  WriteOutput(tracer, *viewpoint, area.Intersect({0, 0, _raster.GetWidth(), _raster.GetHeight()}), _raster);
  return true;
}
