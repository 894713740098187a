/*
 * Opens a font face through a FreeType stream whose callbacks read a stdio file. The FILE travels
 * in the stream's descriptor, and both live until FreeType calls Close.
 */
#include "Image/QORFreeTypeFile.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <cstdio>
#include <sys/stat.h>

namespace {

// Without a count it only seeks, and answers whether that failed.
unsigned long Read(FT_Stream stream, unsigned long offset, unsigned char* bytes, unsigned long count) {
  if (count == 0) return offset > stream->size;
  FILE* const file = static_cast<FILE*>(stream->descriptor.pointer);
  const auto place = static_cast<long>(offset);
  // Consecutive reads skip the seek, so what stdio has buffered stays in use. A failed seek
  // returns 0 bytes, which FreeType takes as a read error.
  if (std::ftell(file) != place && std::fseek(file, place, SEEK_SET) != 0) return 0;
  return std::fread(bytes, 1, count, file);
}

// Called at the end of the face, and when there is none.
void Close(FT_Stream stream) {
  std::fclose(static_cast<FILE*>(stream->descriptor.pointer));
  delete stream;
}

}  // namespace

int QOROpenFreeTypeFace(FT_Library library, const char* path, long index, FT_Face* face) {
  FILE* const file = std::fopen(path, "rbe");
  struct stat info;
  if (!file || fstat(fileno(file), &info) != 0) {
    if (file) std::fclose(file);
    return FT_Err_Cannot_Open_Resource;
  }
  FT_Open_Args arguments = {};
  arguments.flags = FT_OPEN_STREAM;
  arguments.stream = new FT_StreamRec{};
  arguments.stream->size = static_cast<unsigned long>(info.st_size);
  arguments.stream->descriptor.pointer = file;
  arguments.stream->read = Read;
  arguments.stream->close = Close;
  // From here FreeType owns the stream and calls Close even when opening fails, so no cleanup
  // follows.
  return FT_Open_Face(library, &arguments, index, face);
}
