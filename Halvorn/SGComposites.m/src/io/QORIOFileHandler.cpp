/*
 * Saves, appends and loads files or byte ranges of them, named by URIs. QORResourceUri takes a URI
 * apart; Save and Append answer a new one, made from the path, the offset and the size of what
 * they wrote. A file is opened and closed within one call, so no state is kept between calls.
 */
#include "io/QORIOFileHandler.h"

#include <algorithm>
#include <filesystem>

#include "io/QORIOFile.h"
#include "io/QORIOManager.h"
#include "io/QORResourceUri.h"

namespace {

constexpr char kPrefix[] = "file://";
constexpr char kError[] = "error://";

}  // namespace

QORUnicodeString QORIOFileHandler::ProtocolPrefix() {
  return kPrefix;
}

QORUnicodeString QORIOFileHandler::Save(BufferPtr buffer, const QORUnicodeString& uri) {
  const QORUnicodeString path = QORResourceUri(uri, kPrefix).path;
  if (!buffer || path.IsEmpty()) return kError;
  QORUnicodeString directory, name;
  if (QORSplitPathEx(path, directory, name) == 0 && !directory.IsEmpty()) QORCreateDirectoryR(directory);
  if (QORReplaceFile(path, buffer->GetData(), buffer->GetLength()) != 0) return kError;
  return CreateUri(kPrefix, path, 0, buffer->GetLength());
}

QORUnicodeString QORIOFileHandler::Append(BufferPtr buffer, const QORUnicodeString& uri) {
  const QORUnicodeString path = QORResourceUri(uri, kPrefix).path;
  QORIOFile file;
  uint32_t offset;
  if (!buffer || path.IsEmpty() || FAILED(file.Open(path, "ab+")) || FAILED(file.GetSize(offset)))
    return kError;
  const HRESULT written = file.Append(buffer->GetData(), buffer->GetLength(), offset);
  // Close may still write buffered bytes, so its result counts too. It is called first, so that
  // the file is closed before it is resized below.
  if (SUCCEEDED(file.Close()) && SUCCEEDED(written))
    return CreateUri(kPrefix, path, offset, buffer->GetLength());
  // What still fitted on the disk must not pass for a part of the file.
  std::error_code ignored;
  std::filesystem::resize_file(QORNativePath(path), offset, ignored);
  return kError;
}

QORIOFileHandler::BufferPtr QORIOFileHandler::Load(const QORUnicodeString& uri) {
  BufferPtr buffer = _manager ? _manager->GetIOBuffer() : nullptr;
  if (!buffer) return buffer;
  const QORResourceUri resource(uri, kPrefix);
  QORIOFile file;
  uint32_t fileSize, read;
  // An offset equal to the file size passes and leaves nothing to read. The test also keeps the
  // casts of the offset below from losing bits.
  if (FAILED(file.Open(resource.path, "rb")) || FAILED(file.GetSize(fileSize)) || resource.offset > fileSize)
    return buffer;
  // The URI may ask for more than there is.
  const uint32_t left = fileSize - static_cast<uint32_t>(resource.offset);
  // In a file of 100 bytes, offset 80 and size 50 give 20; size 0 means all that is left.
  const uint32_t size =
      resource.size == 0 ? left : static_cast<uint32_t>(std::min<uint64_t>(resource.size, left));
  if (FAILED(file.Seek(static_cast<uint32_t>(resource.offset))) || FAILED(buffer->Reserve(size)))
    return buffer;
  if (FAILED(file.Retrieve(buffer->GetData(), size, read))) read = 0;
  // Retrieve wrote into reserved space; this makes those bytes the content.
  buffer->SetLength(read);
  return buffer;
}
