#include "SoftSupport.h"

#include <algorithm>
#include <cstring>

#include "Image/QORPixelImage.h"
#include "SoftColor.h"
#include "SoftDrawRender.h"
#include "SoftTexture.h"
#include "filters/QORVisBeforeDrawData.h"
#include "silhouettes/QOROutlineCullingRender.h"
#include "support/l_QORSupport.h"

SoftSupport::SoftSupport(const QORSupport& source, int width, int height)
    : QORSupport(source), _raster(width, height), _geometry(_raster) {
  SetWidthAndHeight(static_cast<float>(width), static_cast<float>(height));
}

QORVisGPUStorageManager& SoftSupport::GetStorages() {
  if (!_storages) _storages = std::make_unique<QORVisGPUStorageManager>();
  return *_storages;
}

QORRender* SoftSupport::CreateCullingRender() {
  QOROutlineCullingRender* const render = new QOROutlineCullingRender(*this);
  render->DisableFaceNumbers();
  const bool isCompiled = GetLetter().GetCurrentQuality(true).ForceCompiledPath;
  if (isCompiled) render->SetGPUStorageManager(&GetStorages());
  render->SetEnableVDrawInfo(isCompiled);
  render->SetPrimitiveCacheBehavior(VizPrimitiveCacheFill);
  if (_engine) _engine->LeaveOut(*render);
  return render;
}

QORDrawRender* SoftSupport::CreateDrawingRender() {
  return new SoftDrawRender(*this);
}

uint32_t SoftSupport::GetBackground() const {
  float color[3];
  GetBackgroundColor(&color[0], &color[1], &color[2]);
  return SoftColor::FromRGB(color, 255);
}

void SoftSupport::FitRaster() {
  float width, height;
  GetWidthAndHeight(width, height);
  const int pixelWidth = std::clamp(static_cast<int>(width), 1, MaxSize);
  const int pixelHeight = std::clamp(static_cast<int>(height), 1, MaxSize);
  if (pixelWidth != _raster.GetWidth() || pixelHeight != _raster.GetHeight())
    _raster.Resize(pixelWidth, pixelHeight);
}

void SoftSupport::DrawWithDefaultRender(list<QORViewpoint>& viewpoints) {
  // The display lists hold all that is to be drawn.
  std::unique_ptr<SoftEngine> engine = std::move(_engine);
  FitRaster();
  _raster.Clear(GetBackground());
  l_QORSupport& letter = GetLetter();
  bool isCullingEnabled;
  letter.IsCullingRenderEnabled(isCullingEnabled);
  if (isCullingEnabled) std::unique_ptr<QORRender>(CreateCullingRender())->Draw(viewpoints, 0, 0);
  SoftDrawRender render(*this);
  render.DrawExactColors();
  for (QORViewpoint* const viewpoint : viewpoints) {
    list<QORViewpoint> one;
    one.AppendItem(viewpoint);
    render.Draw(one, 0, 0);
  }
  l_QORSupport::ViewpointPersistence::Mode mode;
  letter.GetViewpointPersistence(mode);
  if (mode != l_QORSupport::ViewpointPersistence::Kept) ResetDL(viewpoints);
  _engine = std::move(engine);
}

void SoftSupport::_PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites) {
  FitRaster();
  QORVisBeforeDrawDataManager::GetManager()->Run();
  // An environment that has changed may bring another background.
  GetLetter().RefreshFromScene();
  GetLetter().GetResultInfEnv();
  _raster.Clear(GetBackground());
  SoftTexture::BeginFrame();
  _environment.BeginFrame();
  _traced.BeginFrame();
  if (!GetLetter().IsOptimizedRenderingForced())
    _engine.reset();
  else if (!_engine)
    _engine = std::make_unique<SoftEngine>(*this, GetStorages());
  if (_engine) _engine->BeginFrame();
  QORSupport::_PerformDraw(viewpoint, flag, forceSprites);
}

QORPixelImage* SoftSupport::GrabPixelImage(int x, int y, int width, int height, QORPixelImage* image, int) {
  if (width <= 0 || height <= 0) return image;
  int imageWidth = 0, imageHeight = 0;
  if (image) image->GetSize(imageWidth, imageHeight);
  if (!image)
    image = new QORPixelImage(width, height, RGBA);
  else if (imageWidth != width || imageHeight != height || image->GetFormat() != RGBA)
    image->Modify(width, height, RGBA, nullptr, QORPixelsDelete);
  unsigned char* const pixels = image->GetPixelsToModify();
  if (!pixels) return image;

  const int first = std::max(0, -x), last = std::min(width, _raster.GetWidth() - x);
  if (first < last) {
    for (int row = std::max(0, -y); row < std::min(height, _raster.GetHeight() - y); ++row) {
      const size_t source =
          static_cast<size_t>(_raster.GetHeight() - 1 - (y + row)) * _raster.GetWidth() + x + first;
      std::memcpy(pixels + (static_cast<size_t>(row) * width + first) * 4, _raster.GetColors() + source,
                  static_cast<size_t>(last - first) * 4);
    }
  }
  image->SetImagePixelsModification();
  return image;
}
