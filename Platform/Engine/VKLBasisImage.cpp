#include <cstdio>
#include <cstring>
#include <iterator>
#include <memory>

#include "Engine/VKLKernel.h"
#include "Engine/VKLTexture.h"
#include "System/QORFiles.h"

namespace VKL {
namespace {

// Tells such a file by its first bytes, and says that it can't be read.
bool RefuseBasis(const void* bytes, size_t count, const char* name) {
  constexpr unsigned char ktx2[] = {0xAB, 'K', 'T', 'X', ' ', '2', '0', 0xBB, '\r', '\n', 0x1A, '\n'};
  constexpr unsigned char basis[] = {'s', 'B', 0x13, 0x00};
  const auto startsWith = [&](const auto& start) {
    return count >= sizeof start && std::memcmp(bytes, start, sizeof start) == 0;
  };
  if (startsWith(ktx2) || startsWith(basis))
    LogDefault(vLogLevel_Error, "%s: Basis Universal and KTX2 textures are not supported", name);
  return false;
}

}  // namespace

bool vBasisImage::load(const char* fileName) {
  const QORFileHolder file(QOROpenFile(fileName, "rb"));
  unsigned char start[12];
  return file && RefuseBasis(start, std::fread(start, 1, sizeof start, file.get()), fileName);
}

void vBasisImage::setBasisFileRawData(const vSharedBytes& bytes, size_t count) {
  m_fileBytes = bytes;
  m_fileSize = count;
}

bool vBasisImage::isValidHeader() const {
  return RefuseBasis(m_fileBytes.get(), m_fileSize, "A texture in memory");
}

}  // namespace VKL
