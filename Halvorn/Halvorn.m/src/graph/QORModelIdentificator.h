#pragma once

#include <concepts>
#include <cstddef>

#include "System/QORBaseUnknown.h"

// Names the application object that a rep stands for: its address or any other 64-bit value, 0 for none.
// Every rep holds one, so it is that value and nothing more. Files don't keep it, but QORRep::SetDIZId.
class QOR_EXPORT QORModelIdentificator {
  QORDeclareClassStatics;

  constexpr QORModelIdentificator() = default;
  explicit constexpr QORModelIdentificator(std::nullptr_t) {}
  template <std::integral T>
  explicit constexpr QORModelIdentificator(T id) : _id(static_cast<int64_t>(id)) {}
  explicit QORModelIdentificator(void* id) { SetModelId(id); }
  explicit QORModelIdentificator(QORBaseUnknown* model) { SetModelId(model); }

  QORBaseUnknown* GetId() const { return static_cast<QORBaseUnknown*>(GetVoidId()); }
  int64_t GetIntId() const { return _id; }
  void* GetVoidId() const { return reinterpret_cast<void*>(_id); }

  void SetModelId(std::nullptr_t) { _id = 0; }
  template <std::integral T>
  void SetModelId(T id) {
    _id = static_cast<int64_t>(id);
  }
  void SetModelId(void* id) { _id = reinterpret_cast<int64_t>(id); }
  // Of an extension or an adaptor, the object behind it. Null changes nothing.
  void SetModelId(QORBaseUnknown* model) {
    if (model) SetModelId(static_cast<void*>(model->GetImpl(0)));
  }

  QORMetaClass* GetMetaObject() const;
  const char* IsA() const { return ClassName(); }
  int IsAKindOf(const char* className) const { return MetaObject()->IsAKindOf(className); }

 private:
  int64_t _id = 0;
};
static_assert(sizeof(QORModelIdentificator) == 8);
