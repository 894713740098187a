#pragma once

#include "composites/QORSGComposite.h"

// The door of a context to storage.
class QOR_EXPORT QORIOManager : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"CD36F8CA-15C0-4E97-9793-34920B694613", QORTraitRawInfo::Manager};
  }
};
