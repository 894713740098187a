#include "Engine/VKLReadTexels.h"

#include <map>
#include <mutex>
#include <tuple>

#include "Engine/VKLHash.h"

namespace {

using Key = std::tuple<uint64_t, size_t, std::string>;  // hash, size, kind

struct Known {
  std::weak_ptr<uint8_t[]> texels;
  std::any about;
};

struct Store {
  // One look at all for as many new ones as there are.
  void DropGone() {
    if (files.size() < most) return;
    std::erase_if(files, [](const auto& known) { return known.second.texels.expired(); });
    most = 2 * files.size() + 64;
  }

  std::mutex mutex;
  std::map<Key, Known> files;
  size_t most = 64;
};

// Never destroyed: textures may outlive the end of the program's main function.
Store& GetStore() {
  static Store& store = *new Store;
  return store;
}

}  // namespace

VKL::vReadTexels::Texels VKL::vReadTexels::Get(std::string_view file, const std::string& kind,
                                               const std::function<Texels()>& read) {
  Store& store = GetStore();
  const Key key(SecretHash(file), file.size(), kind);
  const auto find = [&]() -> Texels {
    const auto place = store.files.find(key);
    if (place == store.files.end()) return {};
    return {place->second.texels.lock(), place->second.about};
  };
  std::unique_lock lock(store.mutex);
  if (const Texels known = find(); known.bytes) return known;
  lock.unlock();
  const Texels texels = read();
  if (!texels.bytes) return texels;
  lock.lock();
  // Another thread may have read the same meanwhile.
  if (const Texels known = find(); known.bytes) return known;
  store.DropGone();
  store.files.insert_or_assign(key, Known{texels.bytes, texels.about});
  return texels;
}

bool VKL::vReadTexels::TakeOver(const vSharedBytes& texels) {
  Store& store = GetStore();
  const std::lock_guard lock(store.mutex);
  if (texels.use_count() > 1) return false;
  // Counting up and down puts what others read before they let go ahead of what the caller writes.
  vSharedBytes(texels).reset();
  std::erase_if(store.files, [&](const auto& known) {
    return !known.second.texels.owner_before(texels) && !texels.owner_before(known.second.texels);
  });
  return true;
}
