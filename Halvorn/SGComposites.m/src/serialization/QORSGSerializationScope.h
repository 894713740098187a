#pragma once

#include "io/QORSGResourcesManager.h"
#include "serialization/QORCompSerializationContext.h"

// While it lives, the reps that this thread writes or reads find their composites in a serialization context;
// with null they do without.
class QOR_EXPORT QORSGSerializationScope {
 public:
  using ContextPtr = QORCompSerializationContext::Ptr;

  explicit QORSGSerializationScope(const ContextPtr& context);
  QORSGSerializationScope(const QORSGSerializationScope&) = delete;
  QORSGSerializationScope& operator=(const QORSGSerializationScope&) = delete;
  ~QORSGSerializationScope();

  // That of this thread, or null.
  static ContextPtr GetContext();

 private:
  const QORCompositeTPtr<QORSGResourcesManager> _manager;
  ContextPtr _former;
};
