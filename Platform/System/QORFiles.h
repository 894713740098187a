#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "System/QORSysTypes.h"
#include "System/QORUnicodeString.h"

// Files, directories and paths.
//
// Every function takes '/' and '\' as separators and drops a leading "\\?\"; results use '/'. Functions that
// answer an int give 0 for success and a negative number for failure, unless they say more. Only regular
// files are opened: a path from a document must not hang on a pipe or read a device for ever.
//
// Modes of opening are those of fopen. Two more letters serve directories where others may write, such as the
// temporary one: 'p' opens a private file (readable by this user only, never through a link), 'x' a private
// file that must not exist yet.

// The path as the system takes it, for the few who call the system themselves.
QOR_EXPORT std::string QORNativePath(const QORUnicodeString& path);

QOR_EXPORT FILE* QOROpenFile(const QORUnicodeString& path, const char* mode);

// Closes the stream at the end of the scope.
struct QORFileCloser {
  void operator()(FILE* stream) const { std::fclose(stream); }
};
using QORFileHolder = std::unique_ptr<FILE, QORFileCloser>;

// Reads a whole file.
QOR_EXPORT int QORReadFile(const QORUnicodeString& path, std::vector<char>& content);
// Gives the file this content, see QORFileReplacement.
QOR_EXPORT int QORReplaceFile(const QORUnicodeString& path, const void* content, size_t size);

// Reports that a file can't be written, with the reason that the system gave last, and answers -1.
QOR_EXPORT int QORReportNotWritten(const QORUnicodeString& path);
// Reports why a file gave nothing, and answers -1: it can't be opened, with the reason of the system, or else
// what `otherwise` says.
QOR_EXPORT int QORReportNotRead(const QORUnicodeString& path, const char* otherwise);

// New content for a file, existing or not, that takes its place all at once: whoever reads the file meets the
// former content or the new one, also after a failure, which is reported. Without Commit nothing changes.
class QOR_EXPORT QORFileReplacement {
 public:
  explicit QORFileReplacement(const QORUnicodeString& path);
  ~QORFileReplacement();
  QORFileReplacement(const QORFileReplacement&) = delete;
  QORFileReplacement& operator=(const QORFileReplacement&) = delete;

  FILE* GetStream() const { return _stream; }  // null when the file can't be written
  int Commit();

 private:
  void Open(const QORUnicodeString& path);

  FILE* _stream = nullptr;
  std::string _target;
  std::string _temporary;
};

// Files by number; 0 is none.
QOR_EXPORT int QORFOpen(const QORUnicodeString& path, const char* mode, uint32_t& file);
QOR_EXPORT int QORFRead(uint32_t file, void* bytes, uint32_t count, uint32_t& read);
QOR_EXPORT int QORFWrite(uint32_t file, const void* bytes, uint32_t count, uint32_t& written);
// Origin 0 is the start, 1 the current position, 2 the end.
QOR_EXPORT int QORFSeek(uint32_t file, int64_t offset, int origin);
// 1 while there is more to read, 0 at the end: the reverse of feof.
QOR_EXPORT int QORFEof(uint32_t file);
QOR_EXPORT int64_t QORFSize(uint32_t file);
QOR_EXPORT int QORFFlush(uint32_t file);
QOR_EXPORT int QORFClose(uint32_t file);

// Files as streams of the C library, with 32-bit sizes and offsets; larger ones are refused.
struct ZMOSysFileDescriptor {
  FILE* stream = nullptr;
};
QOR_EXPORT int ZMOSysFOpen(const QORUnicodeString& path, const char* mode, ZMOSysFileDescriptor& file);
QOR_EXPORT int ZMOSysFSize(const ZMOSysFileDescriptor& file, uint32_t& size);
QOR_EXPORT int ZMOSysFTell(const ZMOSysFileDescriptor& file, uint32_t& position);
QOR_EXPORT int ZMOSysFSeek(const ZMOSysFileDescriptor& file, uint32_t position);
QOR_EXPORT int ZMOSysFRead(const ZMOSysFileDescriptor& file, void* bytes, uint32_t count, uint32_t& read);
QOR_EXPORT int ZMOSysFWrite(const ZMOSysFileDescriptor& file, const void* bytes, uint32_t count,
                            uint32_t& written);
QOR_EXPORT int ZMOSysFFlush(const ZMOSysFileDescriptor& file);
QOR_EXPORT int ZMOSysFClose(ZMOSysFileDescriptor& file);

// Whether a file or directory exists (mode 0), may be written (2) or read (4).
QOR_EXPORT int QORFileAccess(const QORUnicodeString& path, int mode);
inline int _QORFileAccess(const QORUnicodeString& path, int mode, int = 0) {
  return QORFileAccess(path, mode);
}

struct QORFileInfo {
  bool IsDirectory() const { return (mode & 0xF000) == 0x4000; }

  uint32_t mode = 0;  // as stat gives it
  uint32_t owner = 0;
  uint64_t size = 0;
  int64_t modificationTime = 0;  // nanoseconds since 1970
};
QOR_EXPORT int QORGetFileInfo(const QORUnicodeString& path, QORFileInfo& info);

// The directory comes without trailing separator and is empty when the path has none.
QOR_EXPORT int QORSplitPath(const QORUnicodeString& path, QORUnicodeString& directory,
                            QORUnicodeString& file);
inline int QORSplitPathEx(const QORUnicodeString& path, QORUnicodeString& directory, QORUnicodeString& file) {
  return QORSplitPath(path, directory, file);
}
// One separator between the two, none when one is empty.
QOR_EXPORT int QORMakePath(const QORUnicodeString& directory, const QORUnicodeString& file,
                           QORUnicodeString& path);
// Replaces $NAME and ${NAME} for HOME and the variables that hold our own paths; all else stays.
QOR_EXPORT int QORExpandString(QORUnicodeString& path);
// The absolute path without links and "..", also of a file that does not exist yet. Empty when there is none.
QOR_EXPORT QORUnicodeString QORGetRealPath(const QORUnicodeString& path);

// For names that come from documents and archives.
// The last component, which can only name something inside a directory; empty for "", "." and "..".
QOR_EXPORT QORUnicodeString QORGetPlainName(const QORUnicodeString& name);
// Whether it is a relative path that stays below the directory that it is joined to.
QOR_EXPORT bool QORIsInnerPath(const QORUnicodeString& path);
// Whether the file or directory lies below the directory once all links are followed.
QOR_EXPORT bool QORIsBelow(const QORUnicodeString& path, const QORUnicodeString& directory);

// The first directory of a list, cut at ';', in which the file exists; the full path, or empty. Of an
// absolute name only the last component is looked for; ".." is dropped.
QOR_EXPORT QORUnicodeString QORFindPath(const QORUnicodeString& file, const QORUnicodeString& pathList);
// The same along the directories of an environment variable.
QOR_EXPORT int QORGetFilePathFromOfficialVariable(const QORUnicodeString& relativePath, const char* variable,
                                                  QORUnicodeString& path);

// 0 when it was created, 1 when it existed already.
QOR_EXPORT int QORCreateDirectory(const QORUnicodeString& path);
// With all that lead to it; existing ones are fine.
QOR_EXPORT int QORCreateDirectoryR(const QORUnicodeString& path);
// Only an empty one.
QOR_EXPORT int QORDeleteDirectory(const QORUnicodeString& path);
QOR_EXPORT int QORDeleteFile(const QORUnicodeString& path);
inline int _QORDeleteFile(const QORUnicodeString& path) {
  return QORDeleteFile(path);
}
// Fails when the new name is taken.
QOR_EXPORT int QORRenameFile(const QORUnicodeString& oldPath, const QORUnicodeString& newPath);
inline int _QORRenameFile(const QORUnicodeString& oldPath, const QORUnicodeString& newPath) {
  return QORRenameFile(oldPath, newPath);
}

// Names in a directory, in no particular order, without "." and "..".
QOR_EXPORT int QORListDirectory(const QORUnicodeString& path, std::vector<QORUnicodeString>& names);
struct QORDirectory;
QOR_EXPORT int QOROpenDirectory(const QORUnicodeString& path, QORDirectory*& directory);
QOR_EXPORT int QORReadDirectory(QORDirectory* directory, QORUnicodeString& name);  // negative behind the last
QOR_EXPORT int QORCloseDirectory(QORDirectory* directory);

// Ends with '/'.
QOR_EXPORT QORUnicodeString QORGetTempDirectory();
// Creates an empty private file under the first free of the names name.ext, name1.ext, name2.ext …
QOR_EXPORT int QORCreateTemporaryFile(const QORUnicodeString& directory, const QORUnicodeString& name,
                                      QORUnicodeString& path);

// Where the libraries lie, and the data files that come with them: "share/halvorn" beside that folder or up
// to two above it. Empty when there is none.
QOR_EXPORT std::string QORGetLibraryDirectory();
QOR_EXPORT std::string QORGetResourceDirectory();

QOR_EXPORT int QORGetProcessId();

// A path to a file or directory.
class QOR_EXPORT ZMOSysPath {
 public:
  ZMOSysPath() = default;
  ZMOSysPath(const QORUnicodeString& path) { Set(path); }
  static ZMOSysPath getTempDirectory() { return QORGetTempDirectory(); }

  void Set(const QORUnicodeString& path) { _path = path; }
  HRESULT Append(const QORUnicodeString& component);
  void ToString(QORUnicodeString& path) const { path = _path; }
  const char* CastToCharPtr() const { return _path.CastToCharPtr(); }

  bool Exists() const { return QORFileAccess(_path, 0) == 0; }
  HRESULT MakeDir() const;  // succeeds when it exists already
  HRESULT Remove() const;   // a file or an empty directory

 private:
  QORUnicodeString _path;
};
