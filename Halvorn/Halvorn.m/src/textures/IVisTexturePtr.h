#pragma once

#include <utility>

#include "Engine/VKLSmartPtr.h"

class IVisTexture;

// Counted reference to a texture. Two are equal when their textures have the same size and texels, be they
// one object or not.
class QOR_EXPORT IVisTexturePtr : public VKL::vSmartPtr<IVisTexture> {
  using Base = VKL::vSmartPtr<IVisTexture>;

 public:
  static const IVisTexturePtr kNullPtr;

  using Base::Base;
  using Base::operator=;
  IVisTexturePtr(const Base& other) : Base(other) {}
  IVisTexturePtr(Base&& other) noexcept : Base(std::move(other)) {}

  friend bool operator==(const IVisTexturePtr& a, const IVisTexturePtr& b) { return a.IsEqual(b); }
  friend bool operator==(const IVisTexturePtr& a, const Base& b) { return a.IsEqual(b); }
  friend bool operator==(const IVisTexturePtr& a, const IVisTexture* b) { return a.Holds(b); }
  friend bool operator==(const IVisTexturePtr& a, std::nullptr_t) { return !a; }

 private:
  bool IsEqual(const Base& other) const;
  bool Holds(const IVisTexture* texture) const;
};
