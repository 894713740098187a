/*
 * Wraps one file descriptor and turns the status codes of the ZMOSysF calls into HRESULTs, 0 being
 * success. Open has to come first, and closes the file that was open before. Retrieve and ReadAll
 * read from the current position, which Seek moves.
 */
#include "io/QORIOFile.h"

#include "io/QORIOBuffer.h"

namespace {

HRESULT ToResult(int status) {
  return status == 0 ? S_OK : E_FAIL;
}

}  // namespace

HRESULT QORIOFile::Open(const QORUnicodeString& path, const char* mode) {
  Close();
  if (*mode != 'r') {
    QORUnicodeString directory, name;
    if (QORSplitPathEx(path, directory, name) == 0 && !directory.IsEmpty()) QORCreateDirectoryR(directory);
  }
  if (ZMOSysFOpen(path, mode, _file) != 0) return E_FAIL;
  uint32_t size;
  if (*mode != 'a') return S_OK;
  // Goes to the end at once, so that Tell in Append gives the right offset even before the first
  // write.
  return ToResult(ZMOSysFSize(_file, size) == 0 ? ZMOSysFSeek(_file, size) : -1);
}

HRESULT QORIOFile::Close() {
  return _file.stream ? ToResult(ZMOSysFClose(_file)) : S_OK;
}

HRESULT QORIOFile::Append(const void* data, uint32_t size, uint32_t& offset) {
  uint32_t written;
  // Asked before the write, which moves the position.
  if (ZMOSysFTell(_file, offset) != 0) return E_FAIL;
  return ToResult(ZMOSysFWrite(_file, data, size, written));
}

HRESULT QORIOFile::Retrieve(void* destination, uint32_t size, uint32_t& read) {
  if (ZMOSysFRead(_file, destination, size, read) != 0 || read == 0) return E_FAIL;
  if (read < size) static_cast<char*>(destination)[read] = 0;
  return S_OK;
}

HRESULT QORIOFile::ReadAll(QORIOBuffer& buffer) {
  uint32_t size, read = 0;
  if (ZMOSysFSize(_file, size) != 0) return E_FAIL;
  const HRESULT result = buffer.SetLength(size);
  if (FAILED(result) || size == 0) return result;
  // Expects the position at the start: 10 bytes into a file of 100 only 90 are left, which gives
  // E_FAIL.
  return ZMOSysFRead(_file, buffer.GetData(), size, read) == 0 && read == size ? S_OK : E_FAIL;
}

HRESULT QORIOFile::Seek(uint32_t offset) {
  return ToResult(ZMOSysFSeek(_file, offset));
}

HRESULT QORIOFile::Tell(uint32_t& position) {
  return ToResult(ZMOSysFTell(_file, position));
}

HRESULT QORIOFile::GetSize(uint32_t& size) {
  return ToResult(ZMOSysFSize(_file, size));
}

HRESULT QORIOFile::Flush() {
  return ToResult(ZMOSysFFlush(_file));
}
