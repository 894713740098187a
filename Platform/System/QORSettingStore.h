#pragma once

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

#include "System/QORReportsAfterLock.h"
#include "System/QORString.h"
#include "System/QORUnicodeString.h"

// Where the files are; an empty directory means memory only.
struct QORSettingDirectories {
  std::string user;
  std::string administrator;
};
QORSettingDirectories QORGetSettingDirectories();
void QORSetSettingDirectories(QORSettingDirectories directories);

using QORSettingValues =
    std::variant<std::vector<int>, std::vector<unsigned int>, std::vector<float>, std::vector<double>,
                 std::vector<char>, std::vector<QORString>, std::vector<QORUnicodeString>>;

const char* QORSettingTypeName(const QORSettingValues& values);
int QORSettingCount(const QORSettingValues& values);

struct QORSettingEntry {
  std::optional<QORSettingValues> values;
  bool locked = false;

  bool IsEmpty() const { return !values && !locked; }
  friend bool operator==(const QORSettingEntry&, const QORSettingEntry&) = default;
};

using QORSettingMap = std::map<std::string, QORSettingEntry, std::less<>>;

// The values of one repository in memory and the text file that keeps them. It takes no lock: its owner does.
//
// Each line of the file is a key, a type, the number of values and the values, or a key and "lock", with tabs
// between them; control characters and '%' are written as %XX. The file is replaced as a whole, so that a
// crash leaves the old one or the new one. Several processes may save: each changes only the keys that it
// wrote. For keys that depend on others, such as those of a list, it locks the file first.
class QORSettingStore {
 public:
  // Whether a repository of this name can be kept in a file.
  static bool IsValidName(const char* name);

  explicit QORSettingStore(std::string fileName) : _fileName(std::move(fileName)) {}

  // Reads the file in this directory; an empty one means memory only. Lines that can't be understood are
  // skipped and reported.
  void Load(const std::string& directory);
  // A damaged file is kept under another name. False when the changes could not be stored; they stay due
  // then.
  bool Save();
  // From here to the end of the next save no other process saves the file, and what others have saved before
  // is here.
  void Lock();

  const QORSettingMap& GetEntries() const { return _entries; }
  // Null when the key has no entry.
  const QORSettingEntry* Find(std::string_view key) const;
  // An empty entry removes the key. Answers whether that made a difference.
  bool Replace(const std::string& key, QORSettingEntry entry);

  // The file's form of the entries.
  static std::string Format(const QORSettingMap& entries);

 private:
  void AddUnsaved(QORSettingMap& stored) const;

  std::string _fileName;
  std::string _path;  // empty: memory only
  QORSettingMap _entries;
  std::set<std::string> _unsaved;
  std::shared_ptr<const void> _lock;
};

// Copies up to `count` values and answers how many.
template <class T, class U>
int QORCopySettings(const std::vector<U>& from, T* to, int count) {
  const size_t copied = std::min(from.size(), static_cast<size_t>(std::max(count, 0)));
  std::transform(from.begin(), from.begin() + copied, to,
                 [](const U& value) { return static_cast<T>(value); });
  return static_cast<int>(copied);
}

// The repositories of one kind: one object a name, never destroyed.
template <class Repository>
class QORRepositoryTable {
 public:
  template <class Make>
  Repository* Get(const char* name, Make make) {
    if (!QORSettingStore::IsValidName(name)) return nullptr;
    const QORReportingLock lock(_mutex);  // whoever hears of a damaged file may ask for a setting
    Repository*& repository = _repositories[name];
    if (!repository) repository = make(name);
    return repository;
  }

  std::vector<Repository*> GetAll() {
    const std::lock_guard lock(_mutex);
    std::vector<Repository*> all;
    for (const auto& [name, repository] : _repositories) all.push_back(repository);
    return all;
  }

 private:
  std::mutex _mutex;
  std::map<std::string, Repository*> _repositories;
};
