#include "System/QORThrLibraryManager.h"

#include <chrono>
#include <dlfcn.h>
#include <map>
#include <mutex>
#include <new>
#include <pthread.h>
#include <shared_mutex>
#include <string>
#include <string_view>
#include <unistd.h>

#include "System/QORFiles.h"
#include "System/QORGetEntryPoint.h"
#include "System/QORReportSink.h"

namespace {

struct Library {
  std::map<std::string, void*, std::less<>> registered;
  bool searched = false;  // a file that is missing is not looked for again: some callers ask for every object
  void* file = nullptr;
};

struct Libraries {
  std::mutex mutex;
  std::map<std::string, Library, std::less<>> byName;
};
Libraries& TheLibraries() {
  static auto& libraries = *new Libraries;
  return libraries;
}

// A child that is forked while another thread opens a library gets a loader that is never done with it. So
// forks wait, though not for ever: an initialiser may fork, too.
class ForkGuard {
 public:
  static std::shared_timed_mutex& Opening() {
    static ForkGuard& guard = *new ForkGuard;
    return guard._opening;
  }

 private:
  ForkGuard() { pthread_atfork(Prepare, GoOn, BeginChild); }

  static void Prepare() {
    _isHeld = Opening().try_lock_for(std::chrono::seconds(1));
    TheLibraries().mutex.lock();
  }
  static void GoOn() {
    TheLibraries().mutex.unlock();
    if (_isHeld) Opening().unlock();
  }
  // The lock knows its thread by a number that the child doesn't have.
  static void BeginChild() {
    TheLibraries().mutex.unlock();
    new (&Opening()) std::shared_timed_mutex;
  }

  static thread_local bool _isHeld;
  std::shared_timed_mutex _opening;
};
thread_local bool ForkGuard::_isHeld = false;

// Empty for a name that could lead out of the folder.
std::string_view BareName(const char* library) {
  std::string_view name = library ? library : "";
  if (name.find_first_of("/\\") != name.npos) return {};
  if (name.starts_with("lib")) name.remove_prefix(3);
  for (const std::string_view suffix : {".dll", ".so"}) {
    if (name.ends_with(suffix)) name.remove_suffix(suffix.size());
  }
  return name;
}

void* OpenFile(std::string_view name) {
  const std::string folder = QORGetLibraryDirectory();
  if (folder.empty()) return nullptr;
  const std::string path = (folder + "/lib").append(name).append(".so");
  std::shared_lock opening(ForkGuard::Opening());
  void* const file = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  void* const begin = file ? dlsym(file, "QORBeginLibrary") : nullptr;
  if (begin) reinterpret_cast<void (*)()>(begin)();
  opening.unlock();
  // Libraries may be missing. One that lies there lacks something.
  if (!file && access(path.c_str(), F_OK) == 0)
    QORSendReport({QORReportKind::TraceError, dlerror(), nullptr, 0, "QORThrLibraryManager"});
  return file;
}

// The opened file, or null.
void* FileOf(std::string_view name, bool searchAgain = false) {
  Libraries& libraries = TheLibraries();
  {
    const std::lock_guard lock(libraries.mutex);
    const auto it = libraries.byName.find(name);
    if (it != libraries.byName.end() && (it->second.file || (it->second.searched && !searchAgain))) {
      return it->second.file;
    }
  }
  // Not under the lock: the initialisers of the file may register entries.
  void* const file = OpenFile(name);
  const std::lock_guard lock(libraries.mutex);
  Library& library = libraries.byName[std::string(name)];
  library.searched = true;
  if (file) library.file = file;  // another thread may have had more luck
  return library.file;
}

void* RegisteredAddress(std::string_view name, const char* entry) {
  Libraries& libraries = TheLibraries();
  const std::lock_guard lock(libraries.mutex);
  const auto library = libraries.byName.find(name);
  if (library == libraries.byName.end()) return nullptr;
  const auto found = library->second.registered.find(entry);
  return found == library->second.registered.end() ? nullptr : found->second;
}

bool IsRegistered(std::string_view name) {
  Libraries& libraries = TheLibraries();
  const std::lock_guard lock(libraries.mutex);
  const auto library = libraries.byName.find(name);
  return library != libraries.byName.end() && !library->second.registered.empty();
}

}  // namespace

void* QORThrLibraryManager::GetFunctionAddress(const char* library, const char* entry, bool searchAgain) {
  const std::string_view name = BareName(library);
  if (name.empty() || !entry) return nullptr;
  if (void* const registered = RegisteredAddress(name, entry)) return registered;
  void* const file = FileOf(name, searchAgain);
  return file ? dlsym(file, entry) : nullptr;
}

bool QORThrLibraryManager::Load(const char* library) {
  const std::string_view name = BareName(library);
  return !name.empty() && (IsRegistered(name) || FileOf(name));
}

bool QORThrLibraryManager::IsKnown(const char* library) {
  const std::string_view name = BareName(library);
  return name == "VisREBase" || (!name.empty() && IsRegistered(name));
}

void QORRegisterEntryPoint(const char* library, const char* entry, void* address) {
  const std::string_view name = BareName(library);
  if (name.empty() || !entry) return;
  Libraries& libraries = TheLibraries();
  const std::lock_guard lock(libraries.mutex);
  auto& registered = libraries.byName[std::string(name)].registered;
  if (address) {
    registered.insert_or_assign(entry, address);
  } else if (const auto it = registered.find(entry); it != registered.end()) {
    registered.erase(it);
  }
}
