/*
 * Keeps settings as lines of text and merges the changes of several processes into one file.
 * Loading splits the text into lines and fields and fills a map; Format writes the same form, so
 * both sides must change together. Replace changes memory and notes the key as unsaved. Save takes
 * a lock file, reads the settings file afresh, lays just the noted keys over it and replaces it.
 */
#include "System/QORSettingStore.h"

#include <cerrno>
#include <charconv>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <unistd.h>

#include "System/QORCheck.h"
#include "System/QORFiles.h"
#include "System/QORGetEnv.h"

namespace {

// In the order of the variant's types, as its index selects the name. The names are stored in the
// files, so after renaming one its old lines count as damaged.
constexpr const char* kTypeNames[] = {"int",  "unsigned int", "float",           "double",
                                      "char", "QORString",    "QORUnicodeString"};
static_assert(std::size(kTypeNames) == std::variant_size_v<QORSettingValues>);

// Tab and newline separate fields and lines, and '%' starts an escape, so none may stand in a text
// as it is: "5%" becomes "5%25".
void AppendEscaped(std::string& line, std::string_view text) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    if (byte < 0x20 || byte == 0x7F || byte == '%') {
      line += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
    } else {
      line += c;
    }
  }
}

bool ReadEscaped(std::string_view field, std::string& text) {
  text.clear();
  for (size_t i = 0; i < field.size(); ++i) {
    if (field[i] != '%') {
      text += field[i];
      continue;
    }
    unsigned char byte = 0;
    const char* const digits = field.data() + i + 1;
    // Both digits must be there: "%4" fails by its length, and "%4G" because from_chars stops
    // after one digit.
    if (i + 2 >= field.size() || std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2)
      return false;
    text += static_cast<char>(byte);
    i += 2;
  }
  return true;
}

template <class T>
void AppendValue(std::string& line, const T& value) {
  // Comes before the numbers because char is arithmetic too, and 'A' would be written as 65.
  if constexpr (std::is_same_v<T, char>) {
    AppendEscaped(line, {&value, 1});
  } else if constexpr (std::is_arithmetic_v<T>) {
    char text[32];
    line.append(text, std::to_chars(text, std::end(text), value).ptr);
  } else if constexpr (std::is_same_v<T, QORString>) {
    AppendEscaped(line, {value.CastToCharPtr(), static_cast<size_t>(value.GetLength())});
  } else {
    AppendEscaped(line, {value.ConvertToChar(), static_cast<size_t>(value.GetLengthInByte())});
  }
}

template <class T>
bool ReadValue(std::string_view field, T& value) {
  if constexpr (std::is_arithmetic_v<T> && !std::is_same_v<T, char>) {
    const char* const end = field.data() + field.size();
    const auto [last, error] = std::from_chars(field.data(), end, value);
    // The whole field must be a number in the range of its type: "12x" fails, and so does
    // 300000000000 for an int.
    return error == std::errc() && last == end;
  } else {
    std::string text;
    if (!ReadEscaped(field, text)) return false;
    if constexpr (std::is_same_v<T, char>) {
      if (text.size() != 1) return false;
      value = text[0];
    } else {
      value = T(std::string_view(text));
    }
    return true;
  }
}

// There is one piece more than separators, so callers may use the first and last without asking.
// The pieces point into the text, which must outlive them.
std::vector<std::string_view> Split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  for (size_t end; (end = text.find(separator)) != std::string_view::npos; text.remove_prefix(end + 1)) {
    pieces.push_back(text.substr(0, end));
  }
  pieces.push_back(text);
  return pieces;
}

// The fields are those of a whole line; the values start at the fourth.
template <size_t type = 0>
bool ReadValues(const std::vector<std::string_view>& fields, QORSettingValues& values) {
  if constexpr (type < std::variant_size_v<QORSettingValues>) {
    if (fields[1] != kTypeNames[type]) return ReadValues<type + 1>(fields, values);
    auto& typed = values.emplace<type>(fields.size() - 3);
    for (size_t i = 0; i < typed.size(); ++i) {
      if (!ReadValue(fields[i + 3], typed[i])) return false;
    }
    return true;
  } else {
    return false;
  }
}

// Takes "volume", "int", "2", "5", "7" as two values: the count must equal the five fields less
// three. A lock has a line of its own and is added to the same entry, in either order.
bool ReadLine(std::string_view line, QORSettingMap& entries) {
  const std::vector<std::string_view> fields = Split(line, '\t');
  std::string key;
  if (!ReadEscaped(fields[0], key) || key.empty()) return false;
  if (fields.size() == 2 && fields[1] == "lock") {
    entries[key].locked = true;
    return true;
  }
  size_t count;
  QORSettingValues values;
  if (fields.size() < 4 || !ReadValue(fields[2], count) || count != fields.size() - 3) return false;
  if (!ReadValues(fields, values)) return false;
  entries[key].values = std::move(values);
  return true;
}

// An absent file counts as an empty one. Of a damaged one the readable lines are still delivered,
// of an unreadable one nothing.
enum class FileState { Absent, Sound, Damaged, Unreadable };

FileState ReadEntries(const std::string& path, QORSettingMap& entries) {
  if (QORFileAccess(path.c_str(), 0) != 0) return FileState::Absent;
  std::vector<char> text;
  if (QORReadFile(path.c_str(), text) != 0) return FileState::Unreadable;
  FileState state = FileState::Sound;
  std::vector<std::string_view> lines = Split({text.data(), text.size()}, '\n');
  // Every line is ended; what follows the last end was cut off.
  if (!lines.back().empty()) state = FileState::Damaged;
  lines.pop_back();
  for (const std::string_view line : lines) {
    if (!line.empty() && !ReadLine(line, entries)) state = FileState::Damaged;
  }
  return state;
}

// Takes the first free number from 1 to 999, as copy_file doesn't overwrite here; another error
// ends the search. Save replaces a damaged file only when this succeeded.
bool KeepAside(const std::string& path) {
  for (int i = 1; i < 1000; ++i) {
    std::error_code error;
    if (std::filesystem::copy_file(path, path + ".damaged" + std::to_string(i), error)) return true;
    if (error != std::errc::file_exists) return false;
  }
  return false;
}

// Most callers of a save don't ask how it went.
bool ReportFailedSave(const std::string& path) {
  return CheckFailure__("Settings could not be saved", __FILE__, __LINE__, path.c_str());
}

// Keeps other processes from saving the same file meanwhile.
class SaveLock {
 public:
  // Locks a file of its own, because the settings file is replaced: a lock on the old one wouldn't
  // stop a process that opens the new one.
  explicit SaveLock(const std::string& path)
      : _file(open((path + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0644)) {
    while (flock(_file, LOCK_EX) != 0 && errno == EINTR) {
    }
  }
  SaveLock(const SaveLock&) = delete;
  SaveLock& operator=(const SaveLock&) = delete;
  ~SaveLock() {
    if (_file >= 0) close(_file);
  }

 private:
  int _file;  // without one, or on a file system without locks, saving goes on unguarded
};

std::string DefaultUserDirectory() {
  if (const char* const path = QORGetEnv("QORUserSettingPath"); path && *path) {
    return std::string(path, std::strcspn(path, ";"));
  }
  if (const char* const path = QORGetEnv("XDG_CONFIG_HOME"); path && *path == '/') {
    return std::string(path) + "/halvorn";
  }
  const char* const home = QORGetEnv("HOME");
  return home && *home ? std::string(home) + "/.config/halvorn" : "";
}

struct GuardedDirectories {
  std::mutex mutex;
  QORSettingDirectories directories{DefaultUserDirectory(), "/etc/halvorn"};
};

GuardedDirectories& GetDirectories() {
  static GuardedDirectories& guarded = *new GuardedDirectories;
  return guarded;
}

}  // namespace

QORSettingDirectories QORGetSettingDirectories() {
  GuardedDirectories& guarded = GetDirectories();
  const std::lock_guard lock(guarded.mutex);
  return guarded.directories;
}

void QORSetSettingDirectories(QORSettingDirectories directories) {
  GuardedDirectories& guarded = GetDirectories();
  const std::lock_guard lock(guarded.mutex);
  guarded.directories = std::move(directories);
}

const char* QORSettingTypeName(const QORSettingValues& values) {
  return kTypeNames[values.index()];
}

int QORSettingCount(const QORSettingValues& values) {
  return std::visit([](const auto& typed) { return static_cast<int>(typed.size()); }, values);
}

// No separators and no leading dot, so a name can't lead out of the directory. With ".set" and
// ".damaged999", 200 bytes grow to 215, below the 255 that file systems commonly allow.
bool QORSettingStore::IsValidName(const char* name) {
  return name && *name && *name != '.' && std::strlen(name) <= 200 && !std::strpbrk(name, "/\\");
}

void QORSettingStore::Load(const std::string& directory) {
  _lock = nullptr;
  _path = directory.empty() ? "" : QORNativePath((directory + "/" + _fileName).c_str());
  _entries.clear();
  _unsaved.clear();
  if (_path.empty()) return;
  const FileState state = ReadEntries(_path, _entries);
  if (state == FileState::Damaged) {
    CheckFailure__(
        "Settings file is damaged: what can't be read has its default, and the next save keeps a copy "
        "of the file",
        __FILE__, __LINE__, _path.c_str());
  } else if (state == FileState::Unreadable) {
    CheckFailure__("Settings file can't be read: all its settings have their defaults", __FILE__, __LINE__,
                   _path.c_str());
  }
}

// An unsaved key without an entry was removed here, so it is removed there too. If another process
// stored b while a changed here, the result has both.
void QORSettingStore::AddUnsaved(QORSettingMap& stored) const {
  for (const std::string& key : _unsaved) {
    const QORSettingEntry* const entry = Find(key);
    if (entry) {
      stored[key] = *entry;
    } else {
      stored.erase(key);
    }
  }
}

void QORSettingStore::Lock() {
  // A second lock on a newly opened file would wait for the first, even within one process, so one
  // that is held already is kept.
  if (_path.empty() || _lock) return;
  QORCreateDirectoryR(_path.substr(0, _path.rfind('/')).c_str());
  _lock = std::make_shared<SaveLock>(_path);
  QORSettingMap stored;
  const FileState state = ReadEntries(_path, stored);
  // Of a damaged one more may be known here.
  if (state == FileState::Damaged || state == FileState::Unreadable) return;
  AddUnsaved(stored);
  _entries = std::move(stored);
}

bool QORSettingStore::Save() {
  // Moved into a local, so the file lock ends with this call on each way out, also when there is
  // nothing to save.
  std::shared_ptr<const void> lock = std::exchange(_lock, nullptr);
  if (_path.empty() || _unsaved.empty()) return true;
  QORCreateDirectoryR(_path.substr(0, _path.rfind('/')).c_str());
  if (!lock) lock = std::make_shared<SaveLock>(_path);

  // Read only after locking: otherwise another process could save between this and the
  // replacement, and its changes would be lost.
  QORSettingMap stored;
  const FileState state = ReadEntries(_path, stored);
  if (state == FileState::Unreadable || (state == FileState::Damaged && !KeepAside(_path)))
    return ReportFailedSave(_path);
  AddUnsaved(stored);
  const std::string text = Format(stored);
  if (QORReplaceFile(_path.c_str(), text.data(), text.size()) != 0) return ReportFailedSave(_path);
  // Only now, so that after a failure the next save tries the same keys again.
  _unsaved.clear();
  return true;
}

const QORSettingEntry* QORSettingStore::Find(std::string_view key) const {
  const auto found = _entries.find(key);
  return found == _entries.end() ? nullptr : &found->second;
}

// An absent key and an empty entry count as equal, so removing what isn't there makes nothing due.
// The map keeps no empty entries.
bool QORSettingStore::Replace(const std::string& key, QORSettingEntry entry) {
  const QORSettingEntry* const present = Find(key);
  if (present ? *present == entry : entry.IsEmpty()) return false;
  if (entry.IsEmpty()) {
    _entries.erase(key);
  } else {
    _entries[key] = std::move(entry);
  }
  _unsaved.insert(key);
  return true;
}

// Ints 5 and 7 under a locked key "a" give two lines: "a", "int", "2", "5", "7" and then "a",
// "lock".
std::string QORSettingStore::Format(const QORSettingMap& entries) {
  std::string text;
  for (const auto& [key, entry] : entries) {
    if (entry.values) {
      AppendEscaped(text, key);
      text.append("\t").append(QORSettingTypeName(*entry.values));
      text.append("\t").append(std::to_string(QORSettingCount(*entry.values)));
      std::visit(
          [&](const auto& typed) {
            for (const auto& value : typed) AppendValue(text += '\t', value);
          },
          *entry.values);
      text += '\n';
    }
    if (entry.locked) {
      AppendEscaped(text, key);
      text += "\tlock\n";
    }
  }
  return text;
}
