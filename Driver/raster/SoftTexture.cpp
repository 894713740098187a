#include "SoftTexture.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <mutex>
#include <unordered_map>

#include "SoftBlocks.h"
#include "SoftColor.h"
#include "System/QORHolder.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/QORWideTexels.h"
#include "textures/VisTexture.h"

namespace {

struct Store {
  struct Entry {
    QORPixelImageFormat format;  // images don't tell of a conversion
    std::shared_ptr<const SoftTexture> texture;
  };

  struct HashedEntry {
    uint64_t hash = 0, frame = 0;  // in which it was last asked for
    std::shared_ptr<const SoftTexture> texture;
  };

  std::mutex mutex;
  uint64_t frame = 1;
  std::unordered_map<const void*, HashedEntry> hashedEntries;
  std::unordered_map<const QORTexturePixelImage*, Entry> entries;
};

// Never destroyed: images may outlive the end of the program's main function.
Store& GetStore() {
  static Store& store = *new Store;
  return store;
}

uint64_t GetLayoutHash(uint64_t width, uint64_t height, int format) {
  return (width << 40 ^ height << 16 ^ static_cast<uint16_t>(format)) * 0x9E3779B97F4A7C15;
}

constexpr QORPixelImageFormat FormatsWithAlpha[] = {
    LA, RGBA, RGBA_S3TC_DXT1, RGBA_S3TC_DXT3, RGBA_S3TC_DXT5, RGBA_f, B8G8R8A8, RGBA_16f, RGBA_16};

std::vector<uint32_t> ReadWide(const QORPixelImage& image, const QORWideTexels& format, size_t count) {
  const QORMMPIBuffer* const buffer = image.GetPixelsBufferToRead();
  if (!buffer || buffer->GetSize() < count * format.GetSize()) return {};
  std::vector<uint32_t> texels(count);
  const unsigned char* bytes = buffer->GetBufferForRead();
  for (uint32_t& texel : texels) {
    texel = SoftColor::FromRGBA(format.Read(bytes).data());
    bytes += format.GetSize();
  }
  return texels;
}

std::vector<uint32_t> Read(const QORPixelImage& image, size_t count) {
  const QORPixelImageFormat format = image.GetFormat();
  if (const QORWideTexels* const wide = QORWideTexels::Find(format)) return ReadWide(image, *wide, count);
  if (format != RGBA) {
    const QORHolder<QORPixelImage> copy(image.QORPixelImage::Duplicate(format == RGB_S3TC_DXT1 ? RGB : RGBA));
    return copy ? Read(*copy, count) : std::vector<uint32_t>();
  }
  const QORMMPIBuffer* const buffer = image.GetPixelsBufferToRead();
  if (!buffer || buffer->GetSize() < count * sizeof(uint32_t)) return {};
  std::vector<uint32_t> texels(count);
  std::memcpy(texels.data(), buffer->GetBufferForRead(), count * sizeof(uint32_t));
  return texels;
}

uint32_t GetMean(const SoftTexture::Level& level, int left, int right, int bottom, int top) {
  uint32_t sums[4] = {};
  for (int y = bottom; y < top; ++y)
    for (int x = left; x < right; ++x)
      for (int i = 0; i < 4; ++i)
        sums[i] += level.texels[static_cast<size_t>(y) * level.width + x] >> 8 * i & 255;
  const uint32_t count = (right - left) * (top - bottom);
  uint32_t mean = 0;
  for (int i = 0; i < 4; ++i) mean |= (sums[i] + count / 2) / count << 8 * i;
  return mean;
}

}  // namespace

std::shared_ptr<const SoftTexture> SoftTexture::Get(QORTexturePixelImage& image) {
  Store& store = GetStore();
  const std::lock_guard lock(store.mutex);
  const auto [place, isNew] = store.entries.try_emplace(&image);
  Store::Entry& entry = place->second;
  if (isNew || image.GetStorageID() == 0 || entry.format != image.GetFormat()) {
    entry = {image.GetFormat(), std::shared_ptr<const SoftTexture>(new SoftTexture(&image))};
    image.SetStorageID(1);
  }
  return entry.texture->_levels.empty() ? nullptr : entry.texture;
}

// Textures and images don't change during a frame.
std::shared_ptr<const SoftTexture> SoftTexture::GetHashed(const void* source, auto&& hash, auto&& make) {
  Store& store = GetStore();
  std::unique_lock lock(store.mutex);
  Store::HashedEntry entry = store.hashedEntries[source];
  if (entry.frame != store.frame) {
    const uint64_t former = std::exchange(entry.hash, hash());
    entry.frame = store.frame;
    if (!entry.texture || entry.hash != former) {
      lock.unlock();  // an image that ends tells the driver
      entry.texture.reset(new SoftTexture(make().get()));
      lock.lock();
    }
    store.hashedEntries[source] = entry;
  }
  return entry.texture->_levels.empty() ? nullptr : entry.texture;
}

std::shared_ptr<const SoftTexture> SoftTexture::Get(const IVisTexture& texture) {
  const auto hash = [&] {
    unsigned texels = 0, width, height;
    texture.ComputeHash(texels);
    texture.GetSize(width, height);
    return texels ^ GetLayoutHash(width, height, texture.GetFormat());
  };
  return GetHashed(&texture, hash, [&] {
    QORPixelImage* const image = SoftBlocks::ReadFirstPicture(texture);
    return QORHolder<QORPixelImage>(image ? image : IVisTextureExporter::Export(texture));
  });
}

std::shared_ptr<const SoftTexture> SoftTexture::Get(QORPixelImage& image) {
  if (auto* const telling = QORSysDynamicCast<QORTexturePixelImage>(&image)) return Get(*telling);
  const auto hash = [&] {
    int width, height;
    image.GetSize(width, height);
    return image.GetPixelsHash() ^ GetLayoutHash(width, height, image.GetFormat());
  };
  return GetHashed(&image, hash, [&] { return QORHold(&image); });
}

void SoftTexture::BeginFrame() {
  constexpr uint64_t Patience = 256;  // frames, of all supports
  Store& store = GetStore();
  const std::lock_guard lock(store.mutex);
  if (++store.frame % Patience != 0) return;
  std::erase_if(store.hashedEntries,
                [&](const auto& entry) { return entry.second.frame + Patience < store.frame; });
}

void SoftTexture::Forget(const IVisTexture* texture) {
  Store& store = GetStore();
  const std::lock_guard lock(store.mutex);
  store.hashedEntries.erase(texture);
}

void SoftTexture::Forget(const QORTexturePixelImage* image) {
  Store& store = GetStore();
  const std::lock_guard lock(store.mutex);
  store.entries.erase(image);
}

// The levels that the image brings, and means for the rest.
SoftTexture::SoftTexture(const QORPixelImage* image) {
  if (!image) return;
  const QORPixelImageFormat format = image->GetFormat();
  _hasAlpha = std::ranges::count(FormatsWithAlpha, format) != 0;
  _isLinear = VisTexture::_IsFloat32Format(format) || VisTexture::_IsFloat16Format(format);
  const auto* const texture = dynamic_cast<const QORTexturePixelImage*>(image);
  if (!texture || texture->GetTextureType() == QORPlainTexture) {
    AddLevel(image);
  } else if (texture->GetTextureType() == QORTextureWithMipMap) {
    const auto& group = static_cast<const QORVizTextureWithMipMap&>(*texture);
    for (unsigned level = 1; AddLevel(group.GetMipMap(level));) ++level;
  } else {
    AddLevel(QORHolder<QORPixelImage>(ExtractPixelImageFromTexture(texture)).get());
  }
  while (!_levels.empty() && _levels.back().texels.size() > 1) AddHalf();
}

bool SoftTexture::AddLevel(const QORPixelImage* image) {
  int width = 0, height = 0;
  if (image) image->GetSize(width, height);
  if (width <= 0 || height <= 0) return false;
  std::vector<uint32_t> texels = Read(*image, static_cast<size_t>(width) * height);
  if (texels.empty()) return false;
  _levels.push_back({width, height, std::move(texels)});
  return true;
}

void SoftTexture::AddHalf() {
  const Level& whole = _levels.back();
  Level half{std::max(whole.width / 2, 1), std::max(whole.height / 2, 1), {}};
  half.texels.reserve(static_cast<size_t>(half.width) * half.height);
  // Sizes have 16 bits and their halves 15.
  for (int y = 0; y < half.height; ++y)
    for (int x = 0; x < half.width; ++x)
      half.texels.push_back(GetMean(whole, x * whole.width / half.width, (x + 1) * whole.width / half.width,
                                    y * whole.height / half.height, (y + 1) * whole.height / half.height));
  _levels.push_back(std::move(half));
}
