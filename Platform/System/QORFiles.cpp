/*
 * Opens, reads, writes and replaces regular files on top of stdio. QOROpenFile makes the streams
 * for two sets of functions: the QORF ones hand out numbers that OpenFiles maps to streams, while
 * the ZMOSys ones keep the stream in the caller's descriptor. Both share the helpers for reading,
 * writing and size. QORFileReplacement writes beside the target, and its Commit renames the
 * finished file over it, so that other processes find either the old content or the new.
 */
#include "System/QORFiles.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <limits.h>
#include <limits>
#include <mutex>
#include <new>
#include <stdlib.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>
#include <unordered_map>

#include "System/QORCheck.h"
#include "System/QORMemoryGuard.h"

namespace {

// Translates a mode text like that of fopen into flags for open and a mode for fdopen. 'x' demands
// a new file and implies 'p', a private one. "w+x" becomes O_RDWR, O_CREAT, O_EXCL and O_NOFOLLOW
// with the stream mode "w+".
struct OpenMode {
  explicit OpenMode(const char* text) {
    const char access = text ? *text : '\0';
    valid = access == 'r' || access == 'w' || access == 'a';
    // The flags stay 0 then, which open would take for reading, so `valid` has to be checked
    // first.
    if (!valid) return;
    const bool update = std::strchr(text, '+') != nullptr;
    const bool mustBeNew = std::strchr(text, 'x') != nullptr;
    isPrivate = mustBeNew || std::strchr(text, 'p') != nullptr;
    // Kept apart from the flags, because O_TRUNC would empty the file before OpenRegularFile has
    // checked it.
    truncate = access == 'w';
    flags = update ? O_RDWR : access == 'r' ? O_RDONLY : O_WRONLY;
    if (access != 'r') flags |= O_CREAT;
    if (access == 'a') flags |= O_APPEND;
    if (mustBeNew) flags |= O_CREAT | O_EXCL;
    if (isPrivate) flags |= O_NOFOLLOW;
    stream[0] = access;
    stream[1] = update ? '+' : '\0';
  }

  bool valid;
  bool isPrivate = false;
  bool truncate = false;
  int flags = 0;
  char stream[3] = {};
};

// With the reason where it isn't.
bool IsRegular(const struct stat& info) {
  if (S_ISREG(info.st_mode)) return true;
  errno = S_ISDIR(info.st_mode) ? EISDIR : ENOTSUP;
  return false;
}

// Opens without waiting for the other end of a pipe, and only then looks what it is.
int OpenRegularFile(const std::string& path, const OpenMode& mode) {
  const int file =
      open(path.c_str(), mode.flags | O_CLOEXEC | O_NONBLOCK | O_NOCTTY, mode.isPrivate ? 0600 : 0666);
  if (file < 0) return -1;
  struct stat info;
  // Asks the descriptor and not the path, so what is checked is the file that was opened, even if
  // the name has moved on.
  bool good = fstat(file, &info) == 0 && IsRegular(info);
  // A private file that somebody else made, or that has a second name, may be a trap.
  if (good && mode.isPrivate) good = info.st_uid == geteuid() && info.st_nlink == 1;
  if (good && mode.truncate && info.st_size > 0) good = ftruncate(file, 0) == 0;
  if (good) return file;
  close(file);
  return -1;
}

}  // namespace

FILE* QOROpenFile(const QORUnicodeString& path, const char* mode) {
  const OpenMode parsed(mode);
  if (!parsed.valid) return nullptr;
  const int file = OpenRegularFile(QORNativePath(path), parsed);
  if (file < 0) return nullptr;
  FILE* stream = fdopen(file, parsed.stream);
  // Once fdopen succeeds, the stream owns the descriptor and fclose closes both; until then it has
  // to be closed here.
  if (!stream) close(file);
  return stream;
}

int QORReadFile(const QORUnicodeString& path, std::vector<char>& content) {
  content.clear();
  FILE* stream = QOROpenFile(path, "r");
  if (!stream) return -1;
  struct stat info;
  bool good = fstat(fileno(stream), &info) == 0;
  try {
    // One byte more, so that the end shows without another round.
    if (good) content.resize(static_cast<size_t>(info.st_size) + 1);
    size_t used = 0;
    while (good) {
      const size_t read = fread(content.data() + used, 1, content.size() - used, stream);
      used += read;
      // A short read means the end or an error, which ferror tells apart below. A file of 10 bytes
      // has a buffer of 11 and stops in the first round. One that reports size 0 but has content
      // fills its single byte and goes on with 4098.
      if (used < content.size()) break;
      content.resize(content.size() * 2 + 4096);
    }
    good = good && !ferror(stream);
    content.resize(good ? used : 0);
  } catch (const std::exception&) {  // more than memory holds
    content = {};
    fclose(stream);
    QORMemoryGuard::NoMemory();
    return -1;
  }
  fclose(stream);
  return good ? 0 : -1;
}

namespace {

std::string GetNameOfOpenFile(int file) {
  return "/proc/self/fd/" + std::to_string(file);
}

// A file beside the target that goes with the process, unless it is given a name. Not all file systems have
// them.
int OpenUnnamed(const std::string& target) {
  const size_t slash = target.rfind('/');
  // The slash stays, so that the folder of "/a" is "/" and not empty.
  const std::string folder = slash == std::string::npos ? "." : target.substr(0, slash + 1);
  const int file = open(folder.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0666);
  // Commit names the file through this /proc entry. Where the entry can't be reached, the file is
  // given up and the caller makes a named one.
  if (file < 0 || access(GetNameOfOpenFile(file).c_str(), F_OK) == 0) return file;
  close(file);
  return -1;
}

// The first name beside the target that `make` can make a file of; empty when there is none.
std::string MakeTemporary(const std::string& target, auto make) {
  for (int i = 0; i < 1000; ++i) {
    // The process id keeps processes apart, the number the attempts of one process. The ending
    // ".42-0.tmp" has 9 bytes, so with a NAME_MAX of 255 at most 246 bytes of the target's own
    // name are kept.
    const std::string ending = "." + std::to_string(getpid()) + "-" + std::to_string(i) + ".tmp";
    // The target may have the longest name that there is. It is moved out: a copy may find no memory, and
    // would leave the file behind.
    std::string name = target.substr(0, target.rfind('/') + 1 + NAME_MAX - ending.size()) + ending;
    if (make(name.c_str()) >= 0) return name;
    // Only a taken name is worth another number.
    if (errno != EEXIST) break;
  }
  return {};
}

}  // namespace

static int ReportFailure(const char* what, const QORUnicodeString& path) {
  // Read before the text is built, since that may change errno. An empty path counts as a missing
  // file, whatever errno holds.
  const int reason = path.IsEmpty() ? ENOENT : errno;
  std::string why = path.IsEmpty() ? "\"\"" : path.CastToCharPtr();
  if (reason != 0) why += ": " + std::generic_category().message(reason);
  CheckFailure__(what, __FILE__, __LINE__, why.c_str());
  return -1;
}

int QORReportNotWritten(const QORUnicodeString& path) {
  return ReportFailure("File can't be written", path);
}

int QORReportNotRead(const QORUnicodeString& path, const char* otherwise) {
  // Opens the file once more to learn what went wrong: if that fails, errno has the reason, and if
  // not, the content is to blame and `otherwise` says how.
  if (!QORFileHolder(QOROpenFile(path, "r"))) return ReportFailure("File can't be read", path);
  CheckFailure__(otherwise, __FILE__, __LINE__, path.CastToCharPtr());
  return -1;
}

QORFileReplacement::QORFileReplacement(const QORUnicodeString& path) {
  Open(path);
  // An opening that failed is reported here; Commit then answers -1 without a second report.
  if (!_stream) QORReportNotWritten(path);
}

void QORFileReplacement::Open(const QORUnicodeString& path) {
  _target = QORNativePath(QORGetRealPath(path));  // a link stays a link
  struct stat info;
  const bool exists = !_target.empty() && stat(_target.c_str(), &info) == 0;
  // Renaming asks for rights on the folder, not on the file, so a write-protected target would be
  // replaced without this test.
  if (_target.empty() || (exists && (!IsRegular(info) || access(_target.c_str(), W_OK) != 0))) return;
  int file = OpenUnnamed(_target);
  if (file < 0)
    _temporary = MakeTemporary(_target, [&](const char* name) {
      return file = open(name, O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0666);
    });
  if (file < 0) return;
  // The new file takes over the permissions of the one it replaces.
  if (exists) fchmod(file, info.st_mode & 0777);
  _stream = fdopen(file, "w");
  if (_stream) return;
  close(file);
  if (!_temporary.empty()) unlink(_temporary.c_str());
}

QORFileReplacement::~QORFileReplacement() {
  // A stream that is still here was not committed. The target has not been touched; an unnamed
  // file vanishes when it is closed, and a named one is removed.
  if (!_stream) return;
  if (ferror(_stream)) QORReportNotWritten(_target.c_str());
  fclose(_stream);
  if (!_temporary.empty()) unlink(_temporary.c_str());
}

int QORFileReplacement::Commit() {
  if (!_stream) return -1;
  // The content has to reach the disk before the renaming, or a crash could leave the target's
  // name on an incomplete file.
  const bool written = !ferror(_stream) && fflush(_stream) == 0 && fsync(fileno(_stream)) == 0;
  // A link cannot take the place of a file; only renaming can.
  if (written && _temporary.empty())
    _temporary = MakeTemporary(_target, [&](const char* name) {
      // The /proc entry is a symbolic link, and the flag makes the new name one of the file behind
      // it. The stream must still be open, because an unnamed file is gone once closed.
      return linkat(AT_FDCWD, GetNameOfOpenFile(fileno(_stream)).c_str(), AT_FDCWD, name, AT_SYMLINK_FOLLOW);
    });
  const bool closed = fclose(_stream) == 0;
  // Tells the destructor that nothing is left to do.
  _stream = nullptr;
  // When no temporary name could be made, the empty one makes rename fail, and the failure is
  // reported below.
  if (written && closed && rename(_temporary.c_str(), _target.c_str()) == 0) return 0;
  QORReportNotWritten(_target.c_str());
  if (!_temporary.empty()) unlink(_temporary.c_str());
  return -1;
}

int QORReplaceFile(const QORUnicodeString& path, const void* content, size_t size) {
  QORFileReplacement replacement(path);
  FILE* stream = replacement.GetStream();
  // Leaving without Commit keeps the old file. With size 0 `content` is not touched and may be
  // null.
  if (!stream || (size > 0 && fwrite(content, 1, size, stream) != size)) return -1;
  return replacement.Commit();
}

namespace {

// Streams by number. Numbers are not used again soon, so that a stale one finds nothing.
class OpenFiles {
 public:
  static OpenFiles& Get() {
    static OpenFiles& files = *new OpenFiles;  // loggers write until the very end
    return files;
  }

  uint32_t Add(FILE* stream) {
    const std::lock_guard lock(_mutex);
    // Skips 0, which QORFOpen gives for a failure, and after the counter has wrapped also numbers
    // still in use, which emplace refuses.
    while (++_last == 0 || !_streams.emplace(_last, stream).second) {
    }
    return _last;
  }

  FILE* Find(uint32_t file) {
    const std::lock_guard lock(_mutex);
    const auto found = _streams.find(file);
    return found == _streams.end() ? nullptr : found->second;
  }

  FILE* Take(uint32_t file) {
    const std::lock_guard lock(_mutex);
    // Finding and removing happen under one lock, so of two calls for the same number one gets the
    // stream and the other null.
    auto node = _streams.extract(file);
    return node ? node.mapped() : nullptr;
  }

 private:
  std::mutex _mutex;
  std::unordered_map<uint32_t, FILE*> _streams;
  uint32_t _last = 0;
};

FILE* Stream(uint32_t file) {
  return OpenFiles::Get().Find(file);
}

int ReadStream(FILE* stream, void* bytes, uint32_t count, uint32_t& read) {
  read = stream ? static_cast<uint32_t>(fread(bytes, 1, count, stream)) : 0;
  // Reaching the end is no error: the answer is 0 and `read` is smaller than `count`.
  return !stream || ferror(stream) ? -1 : 0;
}

int WriteStream(FILE* stream, const void* bytes, uint32_t count, uint32_t& written) {
  written = stream ? static_cast<uint32_t>(fwrite(bytes, 1, count, stream)) : 0;
  return !stream || written < count ? -1 : 0;
}

int64_t StreamSize(FILE* stream) {
  struct stat info;
  // Bytes still in the stream's buffer are missing from the size the system knows, so they are
  // written out first.
  if (!stream || fflush(stream) != 0 || fstat(fileno(stream), &info) != 0) return -1;
  return info.st_size;
}

int FitInto32Bits(int64_t value, uint32_t& out) {
  // A -1 from StreamSize or ftello fails here as well, so callers need no check of their own;
  // `out` then keeps its value.
  if (value < 0 || value > std::numeric_limits<uint32_t>::max()) return -1;
  out = static_cast<uint32_t>(value);
  return 0;
}

}  // namespace

int QORFOpen(const QORUnicodeString& path, const char* mode, uint32_t& file) {
  FILE* stream = QOROpenFile(path, mode);
  file = stream ? OpenFiles::Get().Add(stream) : 0;
  return stream ? 0 : -1;
}

int QORFRead(uint32_t file, void* bytes, uint32_t count, uint32_t& read) {
  return ReadStream(Stream(file), bytes, count, read);
}

int QORFWrite(uint32_t file, const void* bytes, uint32_t count, uint32_t& written) {
  return WriteStream(Stream(file), bytes, count, written);
}

int QORFSeek(uint32_t file, int64_t offset, int origin) {
  FILE* stream = Stream(file);
  return stream && fseeko(stream, offset, origin) == 0 ? 0 : -1;
}

int QORFEof(uint32_t file) {
  FILE* stream = Stream(file);
  // Reads one byte ahead and puts it back. The answer is 1 while there is another byte, and 0 at
  // the end, after an error or for an unknown number.
  const int next = stream ? getc(stream) : EOF;
  return next != EOF && ungetc(next, stream) != EOF;
}

int64_t QORFSize(uint32_t file) {
  return StreamSize(Stream(file));
}

int QORFFlush(uint32_t file) {
  FILE* stream = Stream(file);
  return stream && fflush(stream) == 0 ? 0 : -1;
}

int QORFClose(uint32_t file) {
  // The number is given up first and is no longer valid even if closing fails.
  FILE* stream = OpenFiles::Get().Take(file);
  return stream && fclose(stream) == 0 ? 0 : -1;
}

int ZMOSysFOpen(const QORUnicodeString& path, const char* mode, ZMOSysFileDescriptor& file) {
  file.stream = QOROpenFile(path, mode);
  return file.stream ? 0 : -1;
}

int ZMOSysFSize(const ZMOSysFileDescriptor& file, uint32_t& size) {
  return FitInto32Bits(StreamSize(file.stream), size);
}

int ZMOSysFTell(const ZMOSysFileDescriptor& file, uint32_t& position) {
  return file.stream ? FitInto32Bits(ftello(file.stream), position) : -1;
}

int ZMOSysFSeek(const ZMOSysFileDescriptor& file, uint32_t position) {
  return file.stream && fseeko(file.stream, position, SEEK_SET) == 0 ? 0 : -1;
}

int ZMOSysFRead(const ZMOSysFileDescriptor& file, void* bytes, uint32_t count, uint32_t& read) {
  return ReadStream(file.stream, bytes, count, read);
}

int ZMOSysFWrite(const ZMOSysFileDescriptor& file, const void* bytes, uint32_t count, uint32_t& written) {
  return WriteStream(file.stream, bytes, count, written);
}

int ZMOSysFFlush(const ZMOSysFileDescriptor& file) {
  return file.stream && fflush(file.stream) == 0 ? 0 : -1;
}

int ZMOSysFClose(ZMOSysFileDescriptor& file) {
  FILE* stream = file.stream;
  // Cleared before closing, so that a second call answers -1 instead of closing the stream twice.
  file.stream = nullptr;
  return stream && fclose(stream) == 0 ? 0 : -1;
}
