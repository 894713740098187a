/*
 * Converts images and textures of many formats to levels of 32-bit texels, down to a size of 1 x
 * 1, and shares the results through one store for the whole process. The Get methods look for a
 * texture by its image or by the source and hash of its texels, and call Make when there is none
 * or the source has changed. Make reads the levels that the source has, weighs them by alpha if
 * wanted and then adds the missing smaller ones. A large first level may stay unread until
 * FillFirstLevel. The store's mutex guards its maps, and its frame number limits how often hashes
 * are computed.
 */
#include "SoftTexture.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "SoftBlocks.h"
#include "SoftColor.h"
#include "System/QORHolder.h"
#include "System/QORLargePages.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/QORWideTexels.h"
#include "textures/VisTexture.h"
#include "threading/QORParallelFor.h"

namespace {

struct Store {
  struct Entry {
    QORPixelImageFormat format;  // images don't tell of a conversion
    // The same picture without and with its colours multiplied by alpha; each is made when it is
    // first asked for.
    std::shared_ptr<const SoftTexture> plain, weighed;
  };

  struct HashedEntry {
    uint64_t hash = 0, frame = 0;                    // in which it was last asked for
    std::optional<std::weak_ptr<uint8_t[]>> texels;  // of a texture in memory
    std::shared_ptr<const SoftTexture> texture;
  };

  // What images have in common that share their pixels.
  struct SharedEntry {
    // Both are weak, so that the store keeps neither the pixels nor the texture alive.
    std::weak_ptr<uint8_t[]> pixels;
    std::weak_ptr<const SoftTexture> texture;
  };

  // Once in a frame that makes new ones, as each look takes in all.
  void DropGone() {
    if (std::exchange(frameOfDrop, frame) == frame) return;
    // Entries without texels in memory can't be judged this way; BeginFrame drops them by their
    // age.
    std::erase_if(hashedEntries,
                  [](const auto& entry) { return entry.second.texels && entry.second.texels->expired(); });
    std::erase_if(sharedEntries, [](const auto& entry) { return entry.second.texture.expired(); });
  }

  std::mutex mutex;
  // The frame starts at 1 so that a new entry, which has 0, doesn't pass for one that was checked
  // in this frame.
  uint64_t frame = 1, frameOfDrop = 0;
  std::map<std::pair<const void*, uint64_t>, HashedEntry> hashedEntries;  // by source and layout
  std::unordered_map<const QORTexturePixelImage*, Entry> entries;
  std::map<std::pair<const void*, bool>, SharedEntry> sharedEntries;  // by pixels and whether it is weighed
};

// Never destroyed: images may outlive the end of the program's main function.
Store& GetStore() {
  static Store& store = *new Store;
  return store;
}

uint64_t GetLayoutHash(uint64_t width, uint64_t height, int format) {
  // Width, height and format don't overlap as long as the height is below 2^24, and multiplying by
  // an odd number keeps different values different.
  return (width << 40 ^ height << 16 ^ static_cast<uint16_t>(format)) * 0x9E3779B97F4A7C15;
}

constexpr QORPixelImageFormat FormatsWithAlpha[] = {
    LA, RGBA, RGBA_S3TC_DXT1, RGBA_S3TC_DXT3, RGBA_S3TC_DXT5, RGBA_f, B8G8R8A8, RGBA_16f, RGBA_16};

// Rows of a picture on all processors, unless it is small.
void ForEachRow(int width, int height, auto&& task) {
  // A part has about 65536 texels but at least one row: at a width of 1000 it has 65 rows, so a
  // height of 200 makes four parts. The width must not be 0. Parts may run at the same time, so a
  // task may write to nothing but its own row.
  const int atOnce = std::max(0x10000 / width, 1);
  const auto work = [&](size_t part) {
    const int first = static_cast<int>(part) * atOnce;
    for (int row = first; row < std::min(first + atOnce, height); ++row) task(row);
  };
  const int count = (height + atOnce - 1) / atOnce;
  count == 1 ? work(0) : QORParallelFor(count, work);
}

using Convert = void (*)(const unsigned char* in, uint32_t* out, int count);

// Where the channels lie in a texel; an alpha that it lacks is 255.
template <int Size, int Red, int Green, int Blue, int Alpha = -1>
void ConvertRow(const unsigned char* in, uint32_t* out, int count) {
  for (int i = 0; i < count; ++i, in += Size) {
    // The index is held at 0 for formats without alpha, since the expression is compiled for them
    // too, though it isn't evaluated.
    const uint32_t alpha = Alpha < 0 ? 255 : in[std::max(Alpha, 0)];
    // Red is in the lowest byte and alpha in the highest, whatever the order in the source.
    out[i] = in[Red] | in[Green] << 8 | in[Blue] << 16 | alpha << 24;
  }
}

// Null for formats that have no byte for each channel.
Convert FindConversion(QORPixelImageFormat format) {
  switch (format) {
    case L:
      return ConvertRow<1, 0, 0, 0>;
    case LA:
      return ConvertRow<2, 0, 0, 0, 1>;
    case RGB:
      return ConvertRow<3, 0, 1, 2>;
    case RGBA:
      return ConvertRow<4, 0, 1, 2, 3>;
    case B8G8R8:
      return ConvertRow<3, 2, 1, 0>;
    case B8G8R8A8:
      return ConvertRow<4, 2, 1, 0, 3>;
    default:
      return nullptr;
  }
}

uint32_t GetMean(const SoftTexture::Level& level, int left, int right, int bottom, int top) {
  uint32_t sums[4] = {};
  for (int y = bottom; y < top; ++y)
    for (int x = left; x < right; ++x)
      for (int i = 0; i < 4; ++i)
        sums[i] += level.texels[static_cast<size_t>(y) * level.width + x] >> 8 * i & 255;
  // The rectangle must not be empty, as this is a divisor. Half of it is added below to round to
  // the nearest.
  const uint32_t count = (right - left) * (top - bottom);
  uint32_t mean = 0;
  for (int i = 0; i < 4; ++i) mean |= (sums[i] + count / 2) / count << 8 * i;
  return mean;
}

void WeighByAlpha(std::span<uint32_t> row) {
  for (uint32_t& texel : row) {
    const uint32_t alpha = SoftColor::GetAlpha(texel);
    // Rounds as well: 200 at alpha 128 becomes (25600 + 127) / 255 = 100. Alpha 255 changes
    // nothing, and alpha 0 makes black.
    const auto weigh = [&](int shift) { return ((texel >> shift & 255) * alpha + 127) / 255 << shift; };
    texel = SoftColor::WithAlpha(weigh(0) | weigh(8) | weigh(16), alpha);
  }
}

decltype(SoftTexture::Level::texels) AllocateTexels(int width, int height) {
  // The size comes first so that the product is computed as size_t and not as int.
  void* const texels = QORAllocateLargeBlock(sizeof(uint32_t) * width * height);
  if (!texels) throw std::bad_alloc();
  return decltype(SoftTexture::Level::texels)(static_cast<uint32_t*>(texels));
}

// The same of two texels in each of two rows, with two channels in a number.
uint32_t GetMeanOfFour(const uint32_t* lower, const uint32_t* upper) {
  // The channels in a number are 16 bits apart. Four of them with the 2 for rounding make at most
  // 4 * 255 + 2 = 1022, so no sum runs into its neighbour. Even then cuts off the bits that the
  // shift moves down from the upper channel.
  constexpr uint32_t Even = 0xFF00FF, Half = 0x20002;
  const auto add = [&](int shift) {
    return (lower[0] >> shift & Even) + (lower[1] >> shift & Even) + (upper[0] >> shift & Even) +
           (upper[1] >> shift & Even) + Half;
  };
  return (add(0) >> 2 & Even) | (add(8) >> 2 & Even) << 8;
}

}  // namespace

std::shared_ptr<const SoftTexture> SoftTexture::Make(const auto& source, bool weighsByAlpha) {
  const std::shared_ptr<SoftTexture> made(new SoftTexture);
  made->AddLevels(source);
  // This has to come before the halves, so that transparent texels count less in their mean
  // colours.
  if (weighsByAlpha && made->_hasAlpha) made->WeighByAlpha();
  made->AddHalves();
  return made;
}

// The caller holds the lock.
std::shared_ptr<const SoftTexture> SoftTexture::MakeOnce(const QORTexturePixelImage& image,
                                                         bool weighsByAlpha) {
  // Images with the same pixels in memory share a texture; one without shared pixels gets its own.
  const VKL::vSharedBytes pixels = image.GetSharedPixels();
  if (!pixels) return Make(image, weighsByAlpha);
  Store& store = GetStore();
  store.DropGone();
  Store::SharedEntry& entry = store.sharedEntries[{pixels.get(), weighsByAlpha}];
  // New pixels often come to lie where others were.
  std::shared_ptr<const SoftTexture> texture = entry.pixels.expired() ? nullptr : entry.texture.lock();
  if (!texture) entry = {pixels, texture = Make(image, weighsByAlpha)};
  return texture;
}

std::shared_ptr<const SoftTexture> SoftTexture::Get(QORTexturePixelImage& image, bool weighsByAlpha) {
  // An opaque image would look the same both ways, so it uses the plain version for both.
  weighsByAlpha = weighsByAlpha && image.IsTransparent();
  Store& store = GetStore();
  const std::lock_guard lock(store.mutex);
  const auto [place, isNew] = store.entries.try_emplace(&image);
  Store::Entry& entry = place->second;
  // An ID of 0 means that the image is not marked as stored, so both versions are dropped and made
  // anew. The mark is set below.
  if (isNew || image.GetStorageID() == 0 || entry.format != image.GetFormat())
    entry = {.format = image.GetFormat(), .plain = {}, .weighed = {}};
  std::shared_ptr<const SoftTexture>& texture = weighsByAlpha ? entry.weighed : entry.plain;
  if (!texture) texture = MakeOnce(image, weighsByAlpha);
  image.SetStorageID(1);
  // An unreadable image keeps its empty texture in the store, so that it isn't tried again each
  // time.
  return texture->_levels.empty() ? nullptr : texture;
}

// Textures and images don't change during a frame.
std::shared_ptr<const SoftTexture> SoftTexture::GetHashed(const void* source, uint64_t layout, auto&& hash,
                                                          auto&& make, const VKL::vSharedBytes& texels) {
  // Textures that share their texels find the same entry, whichever of them asks.
  if (texels) source = texels.get();
  Store& store = GetStore();
  std::unique_lock lock(store.mutex);
  // This is a copy, as other threads may change or erase the entry while the lock is released
  // below.
  Store::HashedEntry entry = store.hashedEntries[{source, layout}];
  if (entry.frame != store.frame) {
    // The hash is computed under the lock, and after the first request of a frame the stored entry
    // serves as it is.
    const uint64_t former = std::exchange(entry.hash, hash());
    entry.frame = store.frame;
    // Texels that are read anew often come to lie in the same place.
    const bool isGone = entry.texels && entry.texels->expired();
    if (!entry.texture || entry.hash != former || isGone) {
      // Forget locks the same mutex, so an image that ends during make would otherwise wait
      // forever. Two threads may thus make the same texture, and the later one stays in the store.
      lock.unlock();  // an image that ends tells the driver
      entry.texture = make();
      lock.lock();
      store.DropGone();
      if (texels) entry.texels = texels;
    }
    // Looks the place up again, since the entry may have been erased in the meantime.
    store.hashedEntries[{source, layout}] = entry;
  }
  return entry.texture->_levels.empty() ? nullptr : entry.texture;
}

std::shared_ptr<const SoftTexture> SoftTexture::Get(const IVisTexture& texture, bool weighsByAlpha) {
  weighsByAlpha = weighsByAlpha && texture.IsTransparent();
  unsigned width, height;
  texture.GetSize(width, height);
  const uint64_t layout = GetLayoutHash(width, height, texture.GetFormat());
  const auto hash = [&] {
    unsigned texels = 0;
    texture.ComputeHash(texels);
    return uint64_t{texels};
  };
  const auto make = [&] { return Make(texture, weighsByAlpha); };
  // The complement of the layout keeps the weighed version apart from the plain one under the same
  // source.
  return GetHashed(&texture, weighsByAlpha ? ~layout : layout, hash, make,
                   VisTexture::GetSharedTexels(texture));
}

std::shared_ptr<const SoftTexture> SoftTexture::Get(QORPixelImage& image, bool weighsByAlpha) {
  // Images of this class are followed by their storage ID, which spares hashing their pixels.
  if (auto* const telling = QORSysDynamicCast<QORTexturePixelImage>(&image))
    return Get(*telling, weighsByAlpha);
  int width, height;
  image.GetSize(width, height);
  const uint64_t layout = GetLayoutHash(width, height, image.GetFormat());
  const auto hash = [&] { return image.GetPixelsHash(); };
  const auto make = [&] { return Make(image, weighsByAlpha); };
  return GetHashed(&image, weighsByAlpha ? ~layout : layout, hash, make);
}

void SoftTexture::BeginFrame() {
  constexpr uint64_t Patience = 256;  // frames, of all supports
  Store& store = GetStore();
  const std::lock_guard lock(store.mutex);
  // Looks through the entries in every 256th frame. What was last asked for in frame 300 survives
  // frame 512, as 556 is not below it, and goes in frame 768.
  if (++store.frame % Patience != 0) return;
  std::erase_if(store.hashedEntries,
                [&](const auto& entry) { return entry.second.frame + Patience < store.frame; });
}

void SoftTexture::Forget(const IVisTexture* texture) {
  constexpr long OwnUses = 2;  // by the texture, and here
  const VKL::vSharedBytes texels = VisTexture::GetSharedTexels(*texture);
  // Another holder, such as a second texture with the same texels, may still need the entry.
  // Without shared texels the count is 0, and the entry of the texture itself is erased.
  if (texels.use_count() > OwnUses) return;
  const void* const source = texels ? static_cast<const void*>(texels.get()) : texture;
  Store& store = GetStore();
  const std::lock_guard lock(store.mutex);
  // Keys are ordered by source first, so this range takes in all layouts of the source, plain and
  // weighed.
  store.hashedEntries.erase(store.hashedEntries.lower_bound({source, 0}),
                            store.hashedEntries.upper_bound({source, UINT64_MAX}));
}

void SoftTexture::Forget(const QORTexturePixelImage* image) {
  Store& store = GetStore();
  const std::lock_guard lock(store.mutex);
  // The entries go by address, which a new image may get later. The texture itself lives on for
  // those who still hold it.
  store.entries.erase(image);
}

void SoftTexture::AddLevels(const IVisTexture& texture) {
  IVisTextureHeader header;
  const VKL::vSharedBytes texels = VisTexture::GetSharedTexels(texture);
  const QORPixelImageFormat format = IVisTextureUtils::ConvertFormatTo_QORPixelImage(texture.GetFormat());
  // Texels that can be converted byte by byte are read where they lie; other textures go through
  // an image below.
  if (texels && FindConversion(format) && texture.GetHeader(header) &&
      header.type == IVisTextureType::eTexture2D) {
    SetFormat(format);
    for (unsigned level = 0; level < header.mipmapLevelCount; ++level) {
      unsigned width, height;
      VisTexture::GetMipMapDimensions(level, header.width, header.height, width, height, false);
      const auto [offset, size] = VisTexture::GetDataOffsetAndSize(header, level, 0);
      constexpr uint64_t Large = 1 << 20;
      // Just notes the size of a large first level, from 1 MiB such as 512 x 512 with four bytes
      // each. Both sides must be even, because AddHalves can read the source directly only when it
      // halves exactly.
      if (level == 0 && size >= Large && width % 2 == 0 && height % 2 == 0) {
        _levels.push_back({static_cast<int>(width), static_cast<int>(height), {}});
        // The source is held weakly, so the texture doesn't keep those bytes in memory.
        _source = texels, _sourceFormat = format;
        _hasFirstLevel = false;
      } else {
        AddLevel(width, height, format, texels.get() + offset, size);
      }
    }
    return;
  }
  QORHolder<QORPixelImage> image(SoftBlocks::ReadFirstPicture(texture));
  if (!image) image.reset(IVisTextureExporter::Export(texture));
  if (image) AddLevels(*image);
}

void SoftTexture::SetFormat(QORPixelImageFormat format) {
  _hasAlpha = std::ranges::count(FormatsWithAlpha, format) != 0;
  _isLinear = VisTexture::_IsFloat32Format(format) || VisTexture::_IsFloat16Format(format);
}

void SoftTexture::AddLevels(const QORPixelImage& image) {
  // Goes by the original format, before AddLevel may turn it into RGBA, which would seem to have
  // an alpha.
  SetFormat(image.GetFormat());
  const auto* const texture = dynamic_cast<const QORTexturePixelImage*>(&image);
  if (!texture || texture->GetTextureType() == QORPlainTexture) {
    AddLevel(&image);
  } else if (texture->GetTextureType() == QORTextureWithMipMap) {
    const auto& group = static_cast<const QORVizTextureWithMipMap&>(*texture);
    // Mipmaps count from 1 here, and the first one that is absent or can't be read ends the loop.
    for (unsigned level = 1; AddLevel(group.GetMipMap(level));) ++level;
  } else {
    AddLevel(QORHolder<QORPixelImage>(ExtractPixelImageFromTexture(texture)).get());
  }
}

bool SoftTexture::AddLevel(const QORPixelImage* image) {
  int width = 0, height = 0;
  if (image) image->GetSize(width, height);
  if (width <= 0 || height <= 0) return false;
  const QORPixelImageFormat format = image->GetFormat();
  const QORMMPIBuffer* const buffer = image->GetPixelsBufferToRead();
  const QORWideTexels* const wide = QORWideTexels::Find(format);
  if (!wide && !FindConversion(format)) {
    // The copy has a format with a conversion, so this calls itself just once more. Naming the
    // base class avoids an override of Duplicate in the image's own class.
    const QORHolder<QORPixelImage> copy(
        image->QORPixelImage::Duplicate(format == RGB_S3TC_DXT1 ? RGB : RGBA));
    return AddLevel(copy.get());
  }
  if (!buffer) return false;
  const unsigned char* const bytes = buffer->GetBufferForRead();
  if (!wide) return AddLevel(width, height, format, bytes, buffer->GetSize());
  const size_t rowSize = wide->GetSize() * width;
  // Checked before the workers start, as they read whole rows without looking at the size.
  if (buffer->GetSize() < rowSize * height) return false;
  Level& level = NewLevel(width, height);
  ForEachRow(width, height, [&](int y) {
    const unsigned char* texel = bytes + y * rowSize;
    for (uint32_t& color : level.GetRow(y)) {
      color = SoftColor::FromRGBA(wide->Read(texel).data());
      texel += wide->GetSize();
    }
  });
  return true;
}

bool SoftTexture::AddLevel(int width, int height, QORPixelImageFormat format, const unsigned char* bytes,
                           size_t size) {
  const size_t needed = QORPixelImage::GetByteCount(width, height, format);
  // Too few bytes add no level. The format must have a conversion, which both callers make sure
  // of.
  if (needed == 0 || size < needed) return false;
  Level& level = NewLevel(width, height);
  ForEachRow(width, height, [&, convert = FindConversion(format)](int y) {
    // The quotient is the length of a row in bytes.
    convert(bytes + needed / height * y, level.GetRow(y).data(), width);
  });
  return true;
}

SoftTexture::Level& SoftTexture::NewLevel(int width, int height) {
  // The reference that is returned holds until another level is added.
  _levels.push_back({width, height, AllocateTexels(width, height)});
  return _levels.back();
}

void SoftTexture::WeighByAlpha() {
  // A first level that is still unread has no texels to weigh here; the flag makes ReadSource do
  // it later.
  _isWeighed = true;
  for (Level& level : _levels)
    if (level.texels) ForEachRow(level.width, level.height, [&](int y) { ::WeighByAlpha(level.GetRow(y)); });
}

void SoftTexture::ReadSource(const unsigned char* source, size_t first, std::span<uint32_t> texels) const {
  // The start is counted in texels, so it is multiplied by the bytes of a single one.
  FindConversion(_sourceFormat)(source + first * QORPixelImage::GetByteCount(1, 1, _sourceFormat),
                                texels.data(), static_cast<int>(texels.size()));
  if (_isWeighed) ::WeighByAlpha(texels);
}

void SoftTexture::FillFirstLevel() const {
  // Several threads may need the level at once: one fills it and the others wait.
  std::call_once(_isFilled, [this] {
    const Level& first = _levels[0];
    auto texels = AllocateTexels(first.width, first.height);
    // Holds the source until all rows are read. If it has gone already, each texel of the next
    // level is spread over two by two, which is blurred but complete.
    const VKL::vSharedBytes source = _source.lock();
    ForEachRow(first.width, first.height, [&](int y) {
      const size_t start = static_cast<size_t>(y) * first.width;
      const std::span row(&texels[start], static_cast<size_t>(first.width));
      if (source) return ReadSource(source.get(), start, row);
      const std::span<uint32_t> half = _levels[1].GetRow(y / 2);
      for (int x = 0; x < first.width; ++x) row[x] = half[x / 2];
    });
    first.texels = std::move(texels);
    // Set after the texels are in place, so that a thread that reads it as true with acquire order
    // also sees them.
    _hasFirstLevel.store(true, std::memory_order_release);
  });
}

void SoftTexture::AddHalves() {
  const VKL::vSharedBytes source = _source.lock();
  // Goes on from the smallest level that the source had, so its own mipmaps are kept.
  while (!_levels.empty() && (_levels.back().width > 1 || _levels.back().height > 1)) {
    // Without this, NewLevel might move the levels to other memory and leave the reference to the
    // whole one dangling.
    _levels.reserve(_levels.size() + 1);
    const Level& whole = _levels.back();
    // A side stops at 1 while the other goes on: 5 x 1 becomes 2 x 1 and then 1 x 1.
    Level& half = NewLevel(std::max(whole.width / 2, 1), std::max(whole.height / 2, 1));
    const bool isEven = whole.width == 2 * half.width && whole.height == 2 * half.height;
    // Sizes have 16 bits and their halves 15.
    ForEachRow(half.width, half.height, [&](int y) {
      const std::span<uint32_t> row = half.GetRow(y);
      if (isEven) {
        // For an unread first level, the two rows that this one needs are converted into a buffer
        // of its own, and the level itself stays unread.
        std::vector<uint32_t> read(whole.texels ? 0 : size_t{2} * whole.width);
        if (!whole.texels) ReadSource(source.get(), read.size() * y, read);
        const uint32_t *lower = whole.texels ? whole.GetRow(2 * y).data() : read.data(),
                       *upper = lower + whole.width;
        for (int x = 0; x < half.width; ++x) row[x] = GetMeanOfFour(lower + 2 * x, upper + 2 * x);
        return;
      }
      for (int x = 0; x < half.width; ++x)
        row[x] = GetMean(whole, x * whole.width / half.width, (x + 1) * whole.width / half.width,
                         y * whole.height / half.height, (y + 1) * whole.height / half.height);
    });
  }
}
