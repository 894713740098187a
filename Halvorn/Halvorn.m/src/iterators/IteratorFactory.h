#pragma once

#include "base/QORVizBaseCodeExtensionID.h"
#include "iterators/QORVizIteratorFactory.h"

// The factory that makes an Iterator from an Object. It stays registered until the process ends.
template <class Protocol, class Object, class Iterator>
class IteratorFactory final : public Protocol {
 public:
  static void Register(const char* name) {
    _id = new QORVizBaseCodeExtensionID(name, Object::ClassName(), Protocol::Protocol, Create);
  }

  QORVizBaseCodeExtensionID* GetID() const override { return _id; }
  Iterator* CreateIterator() override {
    auto* const object = static_cast<QORBaseUnknown*>(this->GetImpl());
    return object ? new Iterator(*static_cast<Object*>(object)) : nullptr;
  }

 private:
  static QORVizBaseCodeExtension* Create() { return new (std::nothrow) IteratorFactory; }

  static inline QORVizBaseCodeExtensionID* _id = nullptr;
};
