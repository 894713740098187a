#pragma once

#include <numeric>
#include <vector>

#include "textures/IVisTexturePtr.h"
#include "textures/VisTexture.h"

using Bytes = std::vector<uint8_t>;

inline Bytes Count(size_t size, int first = 0) {
  Bytes bytes(size);
  std::iota(bytes.begin(), bytes.end(), static_cast<uint8_t>(first));
  return bytes;
}

inline VKL::vSharedBytes Share(const Bytes& bytes) {
  VKL::vSharedBytes shared = VKL::AllocateSharedBytes(bytes.size());
  std::copy(bytes.begin(), bytes.end(), shared.get());
  return shared;
}

// What loaders and drivers may do.
class TestTexture : public VisTexture {
 public:
  TestTexture(const IVisTextureHeader& header, CPUData* data) : VisTexture(header, data) {}
  using VisTexture::SetOpaque;
  using VisTexture::SetReadOnly;
};

// Without texels when there are no bytes.
inline IVisTexturePtr MakeTexture(const IVisTextureHeader& header, const Bytes& texels = {}) {
  VisTexture::CPUData* data = nullptr;
  if (!texels.empty()) {
    data = new VisTexture::CPUData;
    data->texels = Share(texels);
    data->texelByteCount = texels.size();
  }
  return new TestTexture(header, data);
}

inline IVisTextureHeader Describe(unsigned width, unsigned height, IVisTextureFormat::Type format,
                                  unsigned levels = 1,
                                  IVisTextureType::Type type = IVisTextureType::eTexture2D,
                                  unsigned depth = 1) {
  return {width, height, depth, type, levels, format};
}

// Every texel another one, as far as bytes can tell them apart.
inline IVisTexturePtr Fill(const IVisTextureHeader& header) {
  return MakeTexture(header, Count(VisTexture::GetDataSize(header, IVisTexture::kAllMipLevels), 1));
}

// Of one level or all; empty when the texture has none.
inline Bytes Texels(const IVisTexturePtr& texture, unsigned level = IVisTexture::kAllMipLevels) {
  const IVisTextureData data = texture->GetMipData(level);
  return data.texels ? Bytes(data.texels.get(), data.texels.get() + data.size) : Bytes();
}
