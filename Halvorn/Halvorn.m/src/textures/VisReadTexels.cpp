/*
 * Files are known by the hash and size of their bytes and by their kind, and their texels are held
 * weakly, so the table doesn't keep them in use. Get answers from the table or calls the reader
 * and enters the result; TakeOver strikes texels out so that no later Get shares them.
 */
#include "textures/VisReadTexels.h"

#include <map>
#include <mutex>
#include <tuple>

namespace {

using Key = std::tuple<size_t, size_t, std::string>;  // hash, size, kind

struct Known {
  IVisTextureHeader header;
  uint64_t byteCount;
  uint32_t hash;
  std::weak_ptr<uint8_t[]> texels;
};

struct Store {
  std::mutex mutex;
  std::map<Key, Known> files;
};

// Never destroyed: textures may outlive the end of the program's main function.
Store& GetStore() {
  static Store& store = *new Store;
  return store;
}

}  // namespace

VisReadTexels::Content VisReadTexels::Get(std::string_view file, const std::string& kind,
                                          const std::function<Content()>& read) {
  const Key key(std::hash<std::string_view>()(file), file.size(), kind);
  Store& store = GetStore();
  std::unique_lock lock(store.mutex);
  if (const auto place = store.files.find(key); place != store.files.end())
    if (VKL::vSharedBytes texels = place->second.texels.lock()) {
      const Known& known = place->second;
      Content content{known.header, new VisTexture::CPUData, texels};
      content.data->texels = std::move(texels);
      content.data->texelByteCount = known.byteCount;
      content.data->hash = known.hash;
      content.data->isHashValid = true;
      return content;
    }
  // Reading runs unlocked, so two threads may read equal files at once; the later entry then
  // replaces the earlier.
  lock.unlock();
  const Content content = read();
  uint32_t hash;
  if (!content.data || content.data->file || !content.ComputeHash(hash)) return content;
  lock.lock();
  std::erase_if(store.files, [](const auto& known) { return known.second.texels.expired(); });
  store.files.insert_or_assign(
      key, Known{content.header, content.data->texelByteCount, hash, content.data->texels});
  return content;
}

bool VisReadTexels::TakeOver(const VKL::vSharedBytes& texels) {
  Store& store = GetStore();
  const std::lock_guard lock(store.mutex);
  if (texels.use_count() > 1) return false;
  // Two pointers of which neither orders before the other share one owner, a test that needn't
  // lock the weak one.
  std::erase_if(store.files, [&](const auto& known) {
    return !known.second.texels.owner_before(texels) && !texels.owner_before(known.second.texels);
  });
  return true;
}
