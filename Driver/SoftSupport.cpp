/*
 * Draws viewpoints into a raster in memory and hands out its colours and depths as images, arrays
 * or textures. Each drawing first fits the raster to the size of the support and begins it with
 * the background; then the culling and drawing renders do their work. With optimized rendering
 * forced there is also an engine, whose parts the culling render leaves out. When a drawing
 * throws, the geometry is made anew before the error goes on. The grabbing methods read what the
 * last drawing has left in the raster, without its margin and with the bottom row first.
 */
#include "SoftSupport.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <numeric>
#include <span>
#include <string>

#include "Image/QORPixelImage.h"
#include "SoftColor.h"
#include "SoftDrawRender.h"
#include "SoftTexture.h"
#include "System/QORCheck.h"
#include "base/QORVizDisplayContext.h"
#include "filters/QORVisBeforeDrawData.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "silhouettes/QOROutlineCullingRender.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"

SoftSupport::SoftSupport(const QORSupport& source, int width, int height)
    : QORSupport(source), _raster(width, height), _geometry(_raster) {
  SetWidthAndHeight(static_cast<float>(width), static_cast<float>(height));
}

void SoftSupport::FitSize(int& width, int& height) {
  if (std::max(width, height) > MaxSize)
    CheckFailure__("A support draws at most 16,384 pixels wide and high", __FILE__, __LINE__,
                   (std::to_string(width) + " x " + std::to_string(height)).c_str());
  width = std::clamp(width, 1, MaxSize);
  height = std::clamp(height, 1, MaxSize);
}

QORVisGPUStorageManager& SoftSupport::GetStorages() {
  // The culling render and the engine are given the same manager, so it belongs to the support.
  if (!_storages) _storages = std::make_unique<QORVisGPUStorageManager>();
  return *_storages;
}

namespace {

// Leaves out what an engine draws.
class EngineCullingRender final : public QOROutlineCullingRender {
 public:
  EngineCullingRender(const QORSupport& support, SoftEngine& engine)
      : QOROutlineCullingRender(support), _engine(engine) {}

  using QOROutlineCullingRender::Draw;
  void Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) override {
    // Held until the drawing has ended, so that the parts left out and the culling that relies on
    // them fit together.
    const std::lock_guard lock(GetCullingMutex());
    // Frames cull again where texture coordinates have moved, and the engine may have got other parts since.
    _engine.CatchUp();
    _engine.LeaveOut(*this);
    // Meanwhile no batch ends: some places of its parts would have been left out, and others drawn.
    std::optional<VisSGEdgeEdit> edits;
    if (!_compiledRepObservers.empty()) edits.emplace(_compiledRepObservers[0]->GetRootRepRef());
    QOROutlineCullingRender::Draw(viewpoints, stereoMode, stereoValue);
  }

  // Returns 1 to leave the rep out and 0 to go into it. Only after 0 does the depth grow, to be
  // taken back by EndFilterRepresentation, so for a rep left out the observers have to be restored
  // right here.
  int FilterRepresentation(QORRep& rep) override {
    // Others may have what is below it as well, but not here.
    const VisSGOccurrenceObserver* const own = _depth == _bagDepth + 1 ? _engine.FindObserver(rep) : nullptr;
    // While a direct child of the bag is gone through, only its own observer counts. One place for
    // the others is enough, as what lies deeper doesn't match the depth of the children.
    if (own) _others = std::exchange(_compiledRepObservers, {own});
    if (QOROutlineCullingRender::FilterRepresentation(rep)) {
      if (own) _compiledRepObservers = _others;
      return 1;
    }
    // The bag is noted before the depth grows: for a bag at depth 3 the children come at 4.
    if (_unobservedDepth == 1 && _engine.FollowsBelow(rep)) _unobservedDepth = 0, _bagDepth = _depth;
    ++_depth;
    return 0;
  }
  void EndFilterRepresentation(QORRep& rep) override {
    QOROutlineCullingRender::EndFilterRepresentation(rep);
    // Comes first, so the depth is again the one at which the rep was entered. The comparisons
    // then find the bag itself or one of its direct children.
    --_depth;
    if (_depth == _bagDepth) _bagDepth = NoBag;
    if (_depth == _bagDepth + 1 && _engine.FindObserver(rep)) _compiledRepObservers = _others;
  }

 private:
  // Without a bag, children would have to be at depth -1, which doesn't occur, as the depth begins
  // at 0.
  static constexpr int NoBag = -2;

  SoftEngine& _engine;
  int _depth = 0, _bagDepth = NoBag;  // of the bag in which the engine follows reps one by one
  std::vector<const VisSGOccurrenceObserver*> _others;
};

}  // namespace

QORRender* SoftSupport::CreateCullingRender() {
  QOROutlineCullingRender* const render =
      _engine ? new EngineCullingRender(*this, *_engine) : new QOROutlineCullingRender(*this);
  render->DisableFaceNumbers();
  // Line drawings need outlines, which are found on primitives.
  const bool isCompiled =
      GetLetter().GetCurrentQuality(true).ForceCompiledPath && !ViewMode(QORViewHiddenLines);
  if (isCompiled) render->SetGPUStorageManager(&GetStorages());
  render->SetEnableVDrawInfo(isCompiled);
  render->SetPrimitiveCacheBehavior(VizPrimitiveCacheFill);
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

bool SoftSupport::HasOwnDashes() const {
  for (int lineType = 1; lineType <= LinetypeCount; ++lineType)
    if (FindOwnDashes(lineType)) return true;
  return false;
}

// Nothing for a line type outside the table or one whose dashes are still the initial ones.
// Otherwise the dashes are turned into 16 bits and a ratio, the number of pixels for each bit.
std::optional<SoftRaster::LineStyle> SoftSupport::FindOwnDashes(int lineType) const {
  static const Settings initial;
  const int row = lineType - 1;
  if (row < 0 || row >= LinetypeCount) return {};
  // The count is a setting, too, so it is brought within the array before the span relies on it.
  const int count = std::clamp(_settings.dashCounts[row], 0, MaxDashes);
  const std::span<const float> dashes(_settings.dashes[row], static_cast<size_t>(count));
  if (count == initial.dashCounts[row] && std::ranges::equal(dashes, std::span(initial.dashes[row], count)))
    return {};
  SoftRaster::LineStyle style;
  const float period = std::accumulate(dashes.begin(), dashes.end(), 0.0f);
  // Put this way, the test also fails for a sum that is not a number. Such a row gets the default
  // style.
  if (!(period > 0 && period < MaxSize)) return style;
  // A short pattern stands several times in the 16 parts of a style.
  const float pixels = period * GetMMInSupportUnit();
  // Halving keeps the count a divisor of 16, so the pattern repeats without a break, and leaves a
  // part for each entry. Two entries over 6 pixels go from 16 to 8 parts, as 6 < 12, and stay
  // there, as 6 < 6 fails. Each part is then a pixel long.
  int partCount = 16;
  while (partCount / 2 >= count && pixels < 0.75f * partCount) partCount /= 2;
  style.ratio = static_cast<uint16_t>(std::clamp(std::lround(pixels / partCount), 1L, long{UINT16_MAX}));
  // Each dash and gap has a part at least, for dots between long dashes. The longest ones make up for it.
  // Many tables have dots of length 0.
  std::array<int, MaxDashes> parts{};
  int sum = 0;
  for (int i = 0; i < count; ++i) {
    const bool isDot = i % 2 == 0 && i + 1 < count && dashes[i + 1] > 0;
    sum += parts[i] =
        std::clamp<int>(std::lround(dashes[i] * partCount / period), isDot || dashes[i] > 0, partCount);
  }
  // Dashes of 20, 1, 0, 1 in 16 parts round to 15, 1, 1, 1, where the dot of length 0 got its part
  // from the lower bound. That makes 18, so the longest shrinks to 13.
  for (; sum != partCount; sum += sum < partCount ? 1 : -1)
    *std::ranges::max_element(parts) += sum < partCount ? 1 : -1;
  style.pattern = 0;
  // Entries with even numbers are dashes and set bits, from the lowest on: parts of 13, 1, 1, 1
  // set bits 0 to 12 and bit 14. With fewer than 16 parts the entries start over until the bits
  // are full.
  for (int i = 0, part = 0; part < 16; part += parts[i], i = (i + 1) % count)
    if (i % 2 == 0) style.pattern |= ((1 << parts[i]) - 1) << part;
  return style;
}

// Of a tile, which a larger picture is drawn in, only that is kept.
void SoftSupport::FitRaster(int margin) {
  float width, height;
  GetLetter().GetSubSupportSize(width, height);
  const auto toPixels = [](float size) {  // 1 also for no number
    // The limit comes before the cast, because a float beyond the range of int has no defined
    // result.
    return size > 1 ? static_cast<int>(std::min(size, 1e9f)) : 1;
  };
  int pixelWidth = toPixels(width), pixelHeight = toPixels(height);
  // Compares with the limited size, so one that is too large is reported when the raster changes
  // and not again for each frame. The raster counts the margin on both sides: 800 pixels with a
  // margin of 10 make 820.
  if (std::min(pixelWidth, MaxSize) + 2 * margin == _raster.GetWidth() &&
      std::min(pixelHeight, MaxSize) + 2 * margin == _raster.GetHeight() && margin == _raster.GetMargin())
    return;
  FitSize(pixelWidth, pixelHeight);
  _raster.Resize(pixelWidth, pixelHeight, margin);
}

// The next one begins with what a new support has.
void SoftSupport::GiveUpPicture() {
  // Made anew in the same place, so what refers to the geometry keeps its address.
  std::destroy_at(&_geometry);
  std::construct_at(&_geometry, _raster);
}

bool SoftSupport::DrawsFeature(QORDrawFeature feature) {
  return feature == QORDrawsRanges || feature == QORDrawsGroups;
}

void SoftSupport::DrawWithDefaultRender(list<QORViewpoint>& viewpoints) try {
  // The display lists hold all that is to be drawn.
  std::unique_ptr<SoftEngine> engine = std::move(_engine);
  FitRaster(0);
  _raster.Begin(GetBackground());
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
} catch (...) {
  GiveUpPicture();
  throw;
}

void SoftSupport::_PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites) try {
  // Tiles of a larger picture fit together: lines there look at what lies around them.
  FitRaster(ViewMode(QORViewHiddenLines | QORViewOutlines) ? SoftLineDrawing::Reach : 0);
  QORVisBeforeDrawDataManager::GetManager()->Run();
  // An environment that has changed may bring another background.
  GetLetter().RefreshFromScene();
  GetLetter().GetResultInfEnv();
  _raster.Begin(GetBackground());
  SoftTexture::BeginFrame();
  _environment.BeginFrame();
  _traced.BeginFrame();
  if (!GetLetter().IsOptimizedRenderingForced())
    _engine.reset();
  else if (!_engine)
    _engine = std::make_unique<SoftEngine>(*this, GetStorages());
  // Has to begin before the base class draws, since the culling render asks the engine which parts
  // to leave out.
  if (_engine) _engine->BeginFrame();
  QORSupport::_PerformDraw(viewpoint, flag, forceSprites);
  for (const int product : {QORSupportUpdateWatcher::Shadows, QORSupportUpdateWatcher::Environment})
    GetLetter().SetUpToDateFlag(product);
} catch (...) {
  GiveUpPicture();
  throw;
}

namespace {

// The image in this size and format; for null a new one.
QORPixelImage* Prepare(QORPixelImage* image, int width, int height, QORPixelImageFormat format) {
  // An image that was passed in is changed in place and returned; a new one belongs to the caller.
  if (!image) return new QORPixelImage(width, height, format);
  int imageWidth, imageHeight;
  image->GetSize(imageWidth, imageHeight);
  if (imageWidth != width || imageHeight != height || image->GetFormat() != format)
    image->Modify(width, height, format, nullptr, QORPixelsDelete);
  return image;
}

SoftRaster::Rectangle GetPicture(const SoftRaster& raster) {
  // A raster of 820 x 620 with a margin of 10 gives 10, 10, 810, 610.
  const int margin = raster.GetMargin();
  return {margin, margin, raster.GetWidth() - margin, raster.GetHeight() - margin};
}

// From one of the planes of the raster, bottom row first. What lies outside is left as it is.
template <class Pixel>
void Copy(const SoftRaster& raster, const Pixel* plane, int x, int y, int width, int height, void* pixels) {
  const SoftRaster::Rectangle whole = GetPicture(raster), part = raster.FromBottom(x, y, width, height),
                              shown = part.Intersect(whole);
  if (shown.left >= shown.right) return;
  for (int row = shown.top; row < shown.bottom; ++row) {
    const size_t source = static_cast<size_t>(row) * raster.GetWidth() + shown.left;
    // Turns the rows round: of a part from row 90 to 100, row 99 goes to target row 0 and row 90
    // to 9. Counted from the part and not from what is shown of it, so pixels keep their place
    // when the part is cut off.
    const size_t target = static_cast<size_t>(part.bottom - 1 - row) * width + (shown.left - part.left);
    std::memcpy(static_cast<char*>(pixels) + target * sizeof(Pixel), plane + source,
                static_cast<size_t>(shown.right - shown.left) * sizeof(Pixel));
  }
}

void CopyDepths(const SoftRaster& raster, bool withTransparent, int x, int y, int width, int height,
                float* depths) {
  // Pixels outside the picture keep this 0, which becomes 1 below.
  std::fill_n(depths, static_cast<size_t>(width) * height, 0.f);
  if (withTransparent)
    Copy(raster, raster.GetNearestDepths().data(), x, y, width, height, depths);
  else
    Copy(raster, raster.GetDepths(), x, y, width, height, depths);
  // The raster keeps depths lower by 1: a stored -0.25 comes out as 0.75, and 0 or more as 1.
  for (float& depth : std::span(depths, static_cast<size_t>(width) * height))
    depth = std::min(depth + 1, 1.f);
}

}  // namespace

QORPixelImage* SoftSupport::GrabPixelImage(int x, int y, int width, int height, QORPixelImage* image, int) {
  if (width <= 0 || height <= 0) return image;
  image = Prepare(image, width, height, RGBA);
  unsigned char* const pixels = image ? image->GetPixelsToModify() : nullptr;
  if (!pixels) {
    CheckFailure__("There is no picture of this size", __FILE__, __LINE__,
                   (std::to_string(width) + " x " + std::to_string(height)).c_str());
    return image;
  }
  Copy(_raster, _raster.GetColors(), x, y, width, height, pixels);
  image->SetImagePixelsModification();
  return image;
}

QORPixelImage* SoftSupport::GrabPixelZImage(int x, int y, int width, int height, QORPixelImage* image) {
  if (width <= 0 || height <= 0) return image;
  image = Prepare(image, width, height, R_f);
  float* const depths = image ? image->GetFloatingPixelsToModify() : nullptr;
  if (!depths) return image;
  CopyDepths(_raster, GetLetter().GetRequestTranspInZMap(), x, y, width, height, depths);
  image->SetImagePixelsModification();
  return image;
}

float* SoftSupport::ReadZBuffer(int x, int y, int width, int height) {
  if (width <= 0 || height <= 0) return nullptr;
  // Comes from malloc, so the caller has to release it with free. Null if the size is empty or
  // there is no memory.
  float* const depths = static_cast<float*>(std::malloc(static_cast<size_t>(width) * height * sizeof(float)));
  if (depths) CopyDepths(_raster, GetLetter().GetRequestTranspInZMap(), x, y, width, height, depths);
  return depths;
}

void SoftSupport::GrabIVisTexture(IVisTexturePtr& texture) {
  const SoftRaster::Rectangle picture = GetPicture(_raster);
  GrabIVisTexture(0, 0, picture.right - picture.left, picture.bottom - picture.top, texture);
}

void SoftSupport::GrabIVisTexture(int x, int y, int width, int height, IVisTexturePtr& texture) {
  // Made anew for this call, so the holder has to let go of it. Without an image the texture stays
  // as it was.
  const QORHolder<QORPixelImage> image(GrabPixelImage(x, y, width, height, nullptr, 0));
  if (!image) return;
  if (texture)
    texture->Update(image.get(), 0, false, false);
  else
    texture = VisTextureFactory::CreateTexture(image.get(), false, true);
}
