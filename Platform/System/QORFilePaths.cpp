/*
 * Turns paths held as QORUnicodeString into native ones and does path and directory work on them
 * with POSIX calls and std::filesystem. Paths go through QORNativePath first, which brings the
 * separators to '/' and answers an empty string for a path it refuses. System calls fail on that
 * empty string, so many functions need no check of their own. Failure shows as -1, E_FAIL, false
 * or an empty value.
 */
#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdio>
#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <filesystem>
#include <limits.h>
#include <link.h>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"

namespace {

QORUnicodeString Text(std::string_view text) {
  return QORUnicodeString(text);
}

// Calls the function with each component, without empty ones.
template <class Function>
void ForEachPart(std::string_view text, char separator, Function function) {
  // Without a further separator, `end` is the size, and the second min keeps the removal inside
  // the text. "a//b" gives "a", then an empty part that is skipped, then "b".
  while (!text.empty()) {
    const size_t end = std::min(text.find(separator), text.size());
    if (end > 0) function(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
}

std::string Joined(std::string_view directory, std::string_view file) {
  // With one side empty the other is taken as it is, so a relative file does not become absolute.
  // Otherwise one slash stands between them: "a/" and "/b" give "a/b", and "/" with "b" gives
  // "/b".
  if (directory.empty() || file.empty()) return std::string(directory).append(file);
  while (directory.ends_with('/')) directory.remove_suffix(1);
  while (file.starts_with('/')) file.remove_prefix(1);
  return std::string(directory).append("/").append(file);
}

}  // namespace

std::string QORNativePath(const QORUnicodeString& path) {
  // The length is passed along so that a zero byte inside the path is seen below instead of ending
  // it.
  std::string native(path.ConvertToChar(), static_cast<size_t>(path.GetLengthInByte()));
  if (native.find('\0') != native.npos) return {};  // the system would take what stands before it
  std::replace(native.begin(), native.end(), '\\', '/');
  // The Windows prefix `\\?\` has this form only after the replacement above, so the order
  // matters: `\\?\a\b` ends as `a/b`.
  if (native.starts_with("//?/")) native.erase(0, 4);
  return native;
}

int QORFileAccess(const QORUnicodeString& path, int mode) {
  // Bits other than read and write are dropped. Mode 0 asks only whether the path exists, which
  // QORFindPath relies on.
  return access(QORNativePath(path).c_str(), mode & (R_OK | W_OK)) == 0 ? 0 : -1;
}

int QORGetFileInfo(const QORUnicodeString& path, QORFileInfo& info) {
  struct stat status;
  if (stat(QORNativePath(path).c_str(), &status) != 0) return -1;
  info.mode = status.st_mode;
  info.owner = status.st_uid;
  info.size = static_cast<uint64_t>(status.st_size);
  // Nanoseconds since the epoch; the seconds are widened first so that the product is computed in
  // 64 bits.
  info.modificationTime = int64_t{status.st_mtim.tv_sec} * 1000000000 + status.st_mtim.tv_nsec;
  return 0;
}

int QORSplitPath(const QORUnicodeString& path, QORUnicodeString& directory, QORUnicodeString& file) {
  const std::string native = QORNativePath(path);
  const std::string_view view = native;
  const size_t fileStart = view.rfind('/') + 1;  // 0 without separator
  // Drops the whole run of slashes before the file: "/a//b" has fileStart 4 and directoryEnd 2,
  // which gives "/a" and "b". For "/b" nothing but slashes is left, npos + 1 becomes 0, and the
  // next line puts the root back.
  const size_t directoryEnd = fileStart == 0 ? 0 : view.find_last_not_of('/', fileStart - 1) + 1;
  directory = Text(fileStart > 0 && directoryEnd == 0 ? "/" : view.substr(0, directoryEnd));
  file = Text(view.substr(fileStart));
  return native.empty() ? -1 : 0;
}

int QORMakePath(const QORUnicodeString& directory, const QORUnicodeString& file, QORUnicodeString& path) {
  // The result is complete before it is assigned, so `path` may also be one of the inputs, as in
  // ZMOSysPath::Append.
  path = Text(Joined(QORNativePath(directory), QORNativePath(file)));
  return path.IsEmpty() ? -1 : 0;
}

// Replaces $NAME and ${NAME} for the variables listed here and leaves other text as it is. Values
// are not expanded again, because they go straight into the result.
int QORExpandString(QORUnicodeString& path) {
  constexpr std::string_view known[] = {"HOME",           "QORTemp",        "QORInstallPath",
                                        "QORStartupPath", "QORGraphicPath", "QORUserSettingPath",
                                        "QORFontPath"};
  const std::string_view text(path.ConvertToChar(), static_cast<size_t>(path.GetLengthInByte()));
  std::string expanded;
  for (size_t i = 0; i < text.size();) {
    const size_t dollar = std::min(text.find('$', i), text.size());
    expanded += text.substr(i, dollar - i);
    i = dollar;
    if (dollar == text.size()) break;

    const bool braces = text.substr(dollar + 1).starts_with('{');
    const size_t start = dollar + 1 + braces;
    size_t end = start;
    // Takes the longest possible name, so "$HOMEdir" asks for HOMEdir, which is not known, and
    // stays unchanged.
    while (end < text.size() && (std::isalnum(static_cast<unsigned char>(text[end])) || text[end] == '_'))
      ++end;
    const std::string name(text.substr(start, end - start));
    const bool complete = !braces || text.substr(end).starts_with('}');
    const bool isKnown = std::find(std::begin(known), std::end(known), name) != std::end(known);
    const char* value = complete && isKnown ? QORGetEnv(name.c_str()) : nullptr;
    // Without a value only the dollar is consumed, and the next round copies what follows as plain
    // text. In "$HOME/x" the name ends at 5, so the copy goes on with "/x".
    i = value ? end + braces : dollar + 1;
    expanded += value ? value : "$";
  }
  path = Text(expanded);
  return 0;
}

QORUnicodeString QORGetRealPath(const QORUnicodeString& path) {
  const std::string native = QORNativePath(path);
  if (native.empty()) return {};
  std::error_code error;
  const auto absolute = std::filesystem::absolute(native, error);
  // Resolves links in the part that exists, so a file still to be made has a real path too. The
  // path is made absolute first, because one whose start doesn't exist could otherwise come back
  // relative.
  const auto real = error ? absolute : std::filesystem::weakly_canonical(absolute, error);
  if (!error) return Text(real.native());
  errno = error.value();  // for reports
  return {};
}

QORUnicodeString QORGetPlainName(const QORUnicodeString& name) {
  const std::string native = QORNativePath(name);
  // Without a slash, npos + 1 wraps to 0 and the whole name is taken. "../x" gives "x", and a
  // trailing slash gives an empty name.
  const std::string_view last = std::string_view(native).substr(native.rfind('/') + 1);
  return last == "." || last == ".." ? QORUnicodeString() : Text(last);
}

bool QORIsInnerPath(const QORUnicodeString& path) {
  const std::string native = QORNativePath(path);
  // Judges the text alone and follows no links. A colon rules out forms like "C:/x", which don't
  // start with a slash; "a/../b" is refused although it would stay inside, while "a..b" passes.
  bool inner = !native.empty() && native[0] != '/' && native.find(':') == native.npos;
  ForEachPart(native, '/', [&](std::string_view part) { inner = inner && part != ".."; });
  return inner;
}

bool QORIsBelow(const QORUnicodeString& path, const QORUnicodeString& directory) {
  const std::string inner = QORNativePath(QORGetRealPath(path));
  std::string outer = QORNativePath(QORGetRealPath(directory));
  if (inner.empty() || outer.empty()) return false;
  // The closing slash makes the comparison end at a component: "/data2/x" is not below "/data".
  // The length test then keeps the directory itself out.
  if (!outer.ends_with('/')) outer += '/';
  return inner.size() > outer.size() && inner.starts_with(outer);
}

QORUnicodeString QORFindPath(const QORUnicodeString& file, const QORUnicodeString& pathList) {
  const std::string native = QORNativePath(file);
  std::string name;
  ForEachPart(native, '/', [&](std::string_view part) {
    // For an absolute path just the last component is kept: "/x/y/z" is searched as "z". A
    // relative one keeps its folders without the dots, so "../a/./b" becomes "a/b".
    if (native[0] == '/') name.clear();
    if (part != ".." && part != ".") name = Joined(name, part);
  });
  QORUnicodeString found;
  if (name.empty()) return found;
  ForEachPart(pathList.ConvertToChar(), ';', [&](std::string_view directory) {
    // ForEachPart can't be stopped, so later directories are passed over here and the first hit in
    // list order wins.
    if (!found.IsEmpty()) return;
    const QORUnicodeString path = Text(Joined(QORNativePath(Text(directory)), name));
    if (QORFileAccess(path, 0) == 0) found = path;
  });
  return found;
}

int QORGetFilePathFromOfficialVariable(const QORUnicodeString& relativePath, const char* variable,
                                       QORUnicodeString& path) {
  const QORUnicodeString found = QORFindPath(relativePath, QORGetEnv(variable));
  if (found.IsEmpty()) return -1;
  path = found;
  return 0;
}

int QORCreateDirectory(const QORUnicodeString& path) {
  if (mkdir(QORNativePath(path).c_str(), 0777) == 0) return 0;
  QORFileInfo info;
  // Answers 1 for a directory that was already there. errno has to be compared first, since the
  // stat in QORGetFileInfo may change it.
  return errno == EEXIST && QORGetFileInfo(path, info) == 0 && info.IsDirectory() ? 1 : -1;
}

int QORCreateDirectoryR(const QORUnicodeString& path) {
  const std::string native = QORNativePath(path);
  if (native.empty()) return -1;
  std::error_code error;
  std::filesystem::create_directories(native, error);
  // The boolean result isn't used, as it is also false when the directory existed, which counts as
  // success here.
  return error ? -1 : 0;
}

int QORDeleteDirectory(const QORUnicodeString& path) {
  return rmdir(QORNativePath(path).c_str()) == 0 ? 0 : -1;
}

int QORDeleteFile(const QORUnicodeString& path) {
  return unlink(QORNativePath(path).c_str()) == 0 ? 0 : -1;
}

int QORRenameFile(const QORUnicodeString& oldPath, const QORUnicodeString& newPath) {
  const std::string from = QORNativePath(oldPath), to = QORNativePath(newPath);
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return 0;
  // Not every file system knows this; a second name refuses an existing one too.
  if ((errno != EINVAL && errno != ENOSYS) || link(from.c_str(), to.c_str()) != 0) return -1;
  // The file has both names at this point, and keeps both if the old one can't be removed.
  // Directories don't get this far, because link refuses them.
  return unlink(from.c_str()) == 0 ? 0 : -1;
}

int QOROpenDirectory(const QORUnicodeString& path, QORDirectory*& directory) {
  // The handle is the DIR itself under another pointer type; QORCloseDirectory has to release it.
  directory = reinterpret_cast<QORDirectory*>(opendir(QORNativePath(path).c_str()));
  return directory ? 0 : -1;
}

int QORReadDirectory(QORDirectory* directory, QORUnicodeString& name) {
  while (directory) {
    const dirent* entry = readdir(reinterpret_cast<DIR*>(directory));
    if (!entry) break;
    const std::string_view found = entry->d_name;
    if (found == "." || found == "..") continue;
    name = Text(found);
    return 0;
  }
  return -1;
}

int QORCloseDirectory(QORDirectory* directory) {
  return directory && closedir(reinterpret_cast<DIR*>(directory)) == 0 ? 0 : -1;
}

int QORListDirectory(const QORUnicodeString& path, std::vector<QORUnicodeString>& names) {
  names.clear();
  QORDirectory* directory;
  if (QOROpenDirectory(path, directory) != 0) return -1;
  for (QORUnicodeString name; QORReadDirectory(directory, name) == 0;) names.push_back(name);
  return QORCloseDirectory(directory);
}

QORUnicodeString QORGetTempDirectory() {
  const char* variable = QORGetEnv("TMPDIR");
  // An empty variable counts as unset. The answer ends with a slash, so a name can be appended
  // directly.
  const std::string directory = QORNativePath(variable && *variable ? variable : "/tmp");
  return Text(directory.ends_with('/') ? directory : directory + '/');
}

int QORCreateTemporaryFile(const QORUnicodeString& directory, const QORUnicodeString& name,
                           QORUnicodeString& path) {
  const std::string plain = QORNativePath(QORGetPlainName(name));
  if (plain.empty()) return -1;
  // The number goes before the first dot: "a.tar.gz" is tried as it is, then as "a1.tar.gz".
  // Without a dot it goes to the end.
  const size_t extension = std::min(plain.find('.'), plain.size());
  for (unsigned number = 0; number < 1000000; ++number) {
    std::string candidate = plain;
    if (number > 0) candidate.insert(extension, std::to_string(number));
    const std::string full = Joined(QORNativePath(directory), candidate);
    // O_EXCL makes the test and the creation one step, so two processes can't be given the same
    // file.
    const int file = open(full.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
    if (file >= 0) {
      close(file);
      path = Text(full);
      return 0;
    }
    // Another number helps only against a name that is taken; other errors would come back each
    // time.
    if (errno != EEXIST) return -1;
  }
  return -1;
}

std::string QORGetLibraryDirectory() {
  // As the loader found it, whatever the working directory is now.
  Dl_info info;
  link_map* self = nullptr;
  char folder[PATH_MAX + 1];
  const auto address = reinterpret_cast<const void*>(&QORGetLibraryDirectory);
  // The function's own address tells the loader which library is meant.
  if (!dladdr1(address, &info, reinterpret_cast<void**>(&self), RTLD_DL_LINKMAP) || !self) return {};
  if (dlinfo(self, RTLD_DI_ORIGIN, folder) != 0) return {};
  return folder;
}

std::string QORGetResourceDirectory() {
  // Installed libraries may lie in a folder of their architecture.
  std::string above = QORGetLibraryDirectory();
  // Goes up to three folders, the nearest first: from /usr/lib/x it looks below /usr/lib, /usr and
  // the root, where `above` is empty and the loop ends.
  for (int level = 0; level < 3 && !above.empty(); ++level) {
    above.resize(std::min(above.rfind('/'), above.size()));
    const std::string resources = above + "/share/halvorn";
    if (access(resources.c_str(), R_OK | X_OK) == 0) return resources;
  }
  return {};
}

int QORGetProcessId() {
  return getpid();
}

HRESULT ZMOSysPath::Append(const QORUnicodeString& component) {
  // QORMakePath would accept an empty component and leave the path as it was; here that is a
  // failure.
  return !component.IsEmpty() && QORMakePath(_path, component, _path) == 0 ? S_OK : E_FAIL;
}

HRESULT ZMOSysPath::MakeDir() const {
  return QORCreateDirectoryR(_path) == 0 ? S_OK : E_FAIL;
}

HRESULT ZMOSysPath::Remove() const {
  // Unlike QORDeleteFile and QORDeleteDirectory, this takes files and empty directories alike.
  return std::remove(QORNativePath(_path).c_str()) == 0 ? S_OK : E_FAIL;
}
