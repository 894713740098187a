#pragma once

#include <cstdint>
#include <vector>

#include "System/QORSysTypes.h"
#include "textures/IVisTexturePtr.h"

// Textures of floats as Radiance pictures without runs: how documents hold them.
namespace vis::unit {

// The caller frees the bytes with `::operator delete`; a texture without picture gives none. Always S_OK.
QOR_EXPORT HRESULT WriteRadianceHDR(const IVisTexturePtr& texture, char*& bytes, uint64_t& size);
// Empty, with a line on the standard output, for what is not such a picture.
QOR_EXPORT IVisTexturePtr ReadRadianceHDR(const void* bytes, size_t size);

QOR_EXPORT std::vector<char> BuildRadianceHeader(int width, int height);
// Three floats a pixel, bottom row first.
QOR_EXPORT std::vector<float> DecodeRadiancePixels(const unsigned char* pixels, int width, int height);

}  // namespace vis::unit
