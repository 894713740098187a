/*
 * Keeps one process-wide multimap from textures to the materials that use them, guarded by a
 * mutex. Each Add needs its Remove before the material goes, as the entries are bare pointers that
 * keep nothing alive. TellNewTexels collects references under the lock and calls the materials
 * after it.
 */
#include "materials/VisTextureUsers.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "System/QORHandler.h"
#include "materials/VisMaterial.h"
#include "textures/IVisTexture.h"

namespace {

struct Users {
  static Users& Get() {
    // Never destroyed, so a material released while statics are torn down can still call Remove.
    static Users& users = *new Users;
    return users;
  }

  std::mutex mutex;
  std::unordered_multimap<const IVisTexture*, VisMaterial*> materials;
};

}  // namespace

void VisTextureUsers::Add(const IVisTexturePtr& texture, VisMaterial& material) {
  if (!texture) return;
  Users& users = Users::Get();
  const std::lock_guard lock(users.mutex);
  users.materials.emplace(texture.Get(), &material);
}

void VisTextureUsers::Remove(const IVisTexturePtr& texture, VisMaterial& material) {
  if (!texture) return;
  Users& users = Users::Get();
  const std::lock_guard lock(users.mutex);
  const auto [begin, end] = users.materials.equal_range(texture.Get());
  const auto found = std::find_if(begin, end, [&](const auto& use) { return use.second == &material; });
  // Erases a single entry, so further uses of the texture by this material stay counted.
  if (found != end) users.materials.erase(found);
}

void VisTextureUsers::TellNewTexels(const IVisTexture& texture) {
  std::vector<QORHandler<VisMaterial>> materials;
  {
    Users& users = Users::Get();
    const std::lock_guard lock(users.mutex);
    const auto [begin, end] = users.materials.equal_range(&texture);
    for (auto use = begin; use != end; ++use) {
      // Skips a material that is already dying but still has its entry.
      if (use->second->AddRefIfAlive()) materials.push_back(QORHandler<VisMaterial>::Adopt(use->second));
    }
  }
  // Runs after the lock is gone: the mutex is not recursive, so an Add or Remove from here, or
  // from the release of a reference, would deadlock under it.
  for (VisMaterial* const material : materials) material->HearOfTexels(texture);
}
