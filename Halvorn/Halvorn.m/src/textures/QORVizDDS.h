#pragma once

#include "System/QORSysTypes.h"

class QORPixelImage;
class QORTexturePixelImage;
class QORUnicodeString;

// DDS files: pictures, cube maps and volumes, with or without levels of detail, in byte, block-compressed and
// floating formats. The names of files end with ".dds", in letters of any size.

// A new texture of the class that fits the file, for the caller to release; null for files that are damaged
// or of an unknown format. One that was cut short gives the faces, slices and levels that are left, if there
// are any. With 0 as the last argument the texture is locked.
QOR_EXPORT QORTexturePixelImage* CreateTextureFromDDSFile(const QORUnicodeString& path, int isWritable);
QOR_EXPORT QORTexturePixelImage* CreateTextureFromDDSBuffer(const unsigned char* bytes, int count,
                                                            int isWritable);

// Writes a texture with all its images, which must be complete: a cube map with six faces, levels without a
// gap. A file keeps its former content when that fails. The caller frees the buffer with `::operator delete`.
QOR_EXPORT HRESULT SaveTextureIntoDDSFile(const QORUnicodeString& path, const QORPixelImage* texture);
QOR_EXPORT HRESULT SaveTextureIntoDDSBuffer(const QORPixelImage* texture, unsigned char*& bytes, int& size);
