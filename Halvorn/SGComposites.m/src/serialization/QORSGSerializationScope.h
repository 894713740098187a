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

  // While it lives, what this thread writes takes along the composites of the rep in whose place it goes into
  // the file.
  class Original {
   public:
    explicit Original(const QORRep& rep);
    Original(const Original&) = delete;
    Original& operator=(const Original&) = delete;
    ~Original();

    static const QORRep* Get();
  };

  // While it lives, what this thread writes leaves its bounds to the reader, who computes them.
  class NewBounds {
   public:
    NewBounds();
    NewBounds(const NewBounds&) = delete;
    NewBounds& operator=(const NewBounds&) = delete;
    ~NewBounds();

    static bool AreWanted();
  };

 private:
  const QORCompositeTPtr<QORSGResourcesManager> _manager;
  ContextPtr _former;
};
