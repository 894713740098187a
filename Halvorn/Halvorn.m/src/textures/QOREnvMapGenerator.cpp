/*
 * Filters an environment map into a texture whose levels are ever smaller convolutions of it.
 * Begin checks the request and keeps it behind a handle, the first StepLatLong computes all
 * levels, and End frees everything. Nothing is locked, so one handle shouldn't be used by two
 * threads at once.
 */
#include "textures/QOREnvMapGenerator.h"

#include <algorithm>
#include <bit>
#include <memory>

#include "System/QORHolder.h"
#include "textures/QOREnvironmentMap.h"
#include "textures/QORVizTextureWithMipMap.h"

namespace {

constexpr int MostHeight = 8192;
constexpr unsigned MostSamples = 1 << 16;

struct Generation {
  QOREnvMapGeneratorDesc description;
  QOREnvironmentMap source;
  QORHolder<QORVizTextureWithMipMap> result;
};

// Without pixels the level is left out. copy_n answers the position after the three floats, where
// the next texel goes.
void AddLevel(QORVizTextureWithMipMap& texture, const QOREnvironmentMap& map) {
  const QORHolder<QORVizMipMapPixelImage> level(
      new QORVizMipMapPixelImage(map.GetWidth(), map.GetHeight(), RGB_f));
  float* pixels = level->GetFloatingPixelsToModify();
  if (!pixels) return;
  for (const QOREnvironmentMap::Color& texel : map.GetTexels())
    pixels = std::copy_n(texel.begin(), 3, pixels);
  texture.AddMipMap(level.get());
}

}  // namespace

HRESULT QOREnvMapGenerator::Begin(const QOREnvMapGeneratorDesc& description, unsigned sampleCount,
                                  void*& handle) {
  handle = nullptr;
  if (description.height < 1 || description.levelCount < 1) return E_INVALIDARG;
  auto generation = std::make_unique<Generation>();
  generation->source = description.limited ? QOREnvironmentMap(description.source, description.maximum)
                                           : QOREnvironmentMap(description.source);
  if (generation->source.IsEmpty()) return E_INVALIDARG;
  generation->description = description;
  // Limited before the cast, so that large counts can't turn negative, and set after the
  // description is copied, which would overwrite it.
  generation->description.sampleCount = static_cast<int>(std::min(sampleCount, MostSamples));
  handle = generation.release();
  return S_OK;
}

HRESULT QOREnvMapGenerator::StepLatLong(void* handle, QORVizTextureWithMipMap*& texture) {
  texture = nullptr;
  if (!handle) return E_INVALIDARG;
  auto& [description, source, result] = *static_cast<Generation*>(handle);
  if (!result) {
    // Each level must be exactly half as wide and as high as the last.
    const int levelCount = std::min<int>(description.levelCount, std::bit_width(unsigned{MostHeight}));
    // Height 1000 with 5 levels gives 62, so the first level is 992 high. Height 100 with 10
    // levels gives 1, so the first grows to 512.
    const int coarsest = std::max(std::min(description.height, MostHeight) >> (levelCount - 1), 1);
    const int firstHeight = coarsest << (levelCount - 1);
    result.reset(new QORVizTextureWithMipMap(2 * firstHeight, firstHeight, RGB_f));
    for (int level = 0; level < levelCount; ++level) {
      const int height = firstHeight >> level;
      // With 5 levels the GGX value runs from 0.2 to 1, never 0.
      AddLevel(*result,
               description.convolution == QOREnvMapGeneratorDesc::Lambert
                   ? source.ConvolveLambert(height)
                   : source.ConvolveGGX((level + 1.f) / levelCount, height, description.sampleCount));
    }
  }
  // No reference is added: the texture goes with the handle unless the caller takes one.
  texture = result.get();
  return S_OK;
}

HRESULT QOREnvMapGenerator::End(void* handle) {
  delete static_cast<Generation*>(handle);
  return S_OK;
}
