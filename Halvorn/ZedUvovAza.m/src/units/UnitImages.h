#pragma once

#include <memory>
#include <optional>
#include <span>

#include "units/UnitRecords.h"

class VisMaterialTextureSampler;

// Textures to the images of a document, and back.
namespace vis::unit {

struct BlockDeleter {
  void operator()(char* block) const { ::operator delete(block); }
};
using Block = std::unique_ptr<char, BlockDeleter>;

struct SerializedImage {
  Block bytes;
  uint64_t size = 0;
  Image image;  // without binary and uid
};

// A texture that can't be coded becomes a small magenta picture. Nothing for one without header.
QOR_EXPORT std::optional<SerializedImage> SerializeTextureImage(const IVisTexturePtr& texture,
                                                                const ImageExportSettings& settings,
                                                                bool normalMap);
// Format and usage of an image that the host keeps.
QOR_EXPORT void GetTextureImageFormat(const IVisTexturePtr& texture, ImageFormat& format,
                                      std::optional<ImageUsage>& usage);
// Without image and mapping.
QOR_EXPORT Texture ConvertTextureSampler(const VisMaterialTextureSampler& sampler);
// Where the record says nothing it is trilinear and clamped to the edge, with a transparent border.
QOR_EXPORT VisMaterialTextureSampler MakeTextureSampler(const Texture& record);

// Without a length, all from the offset on.
std::span<const char> GetImageBytes(const Image& image, const Binary& binary);
// Empty when the image doesn't lie within the binary, or can't be decoded.
QOR_EXPORT IVisTexturePtr CreateTextureFromImage(const Image& image, const Binary& binary);
// Empty for an index that names none.
QOR_EXPORT IVisTexturePtr TextureAt(const std::vector<IVisTexturePtr>& textures, std::optional<Index> index);

}  // namespace vis::unit
