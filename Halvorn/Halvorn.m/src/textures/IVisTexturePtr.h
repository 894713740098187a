#pragma once

#include "Engine/VKLSmartPtr.h"

class IVisTexture;

// Counted reference to a texture.
class IVisTexturePtr : public VKL::vSmartPtr<IVisTexture> {
 public:
  using VKL::vSmartPtr<IVisTexture>::vSmartPtr;
  using VKL::vSmartPtr<IVisTexture>::operator=;
  IVisTexturePtr(const VKL::vSmartPtr<IVisTexture>& other) : VKL::vSmartPtr<IVisTexture>(other) {}
};
