/*
 * Compares texture references by address first, so the same object or two nulls are equal without
 * a look at texels.
 */
#include "textures/IVisTexturePtr.h"

#include "textures/IVisTexture.h"

// Others compare with it while libraries load.
constinit const IVisTexturePtr IVisTexturePtr::kNullPtr;

bool IVisTexturePtr::IsEqual(const Base& other) const {
  const IVisTexture *const texture = Get(), *const otherTexture = other.Get();
  if (texture == otherTexture) return true;
  // A null and a texture are unequal.
  return texture && otherTexture && texture->IsEqual(*otherTexture);
}

bool IVisTexturePtr::Holds(const IVisTexture* texture) const {
  return Get() == texture;
}
