#pragma once

#include <cstdint>

#include "composites/QORSGComposite.h"

// Computes on composites. Another library implements it and adds it to context 0 as an extra manager.
class QOR_EXPORT QORSGOperatorManager : public QORSGComposite {
 public:
  // Goes into requests byte for byte. What the fields mean is agreed between client and manager.
  struct ClashParameters {
    uint8_t modes[2] = {0, 0};
    uint8_t firstGap[2] = {};
    uint32_t values[2] = {0, 0};
    uint8_t switches[3] = {0, 1, 0};
    uint8_t secondGap = 0;
    uint32_t limits[3] = {1, 1, 100};
  };
  static_assert(sizeof(ClashParameters) == 28);

  static constexpr QORTraitRawInfo Trait() {
    return {"4BFCC201-E462-4D0B-BA37-2C12EC9C5DB8", QORTraitRawInfo::Manager};
  }

  // Where the two meet, as bags and leaves. The caller destroys the root, which may be null.
  virtual QORRep* Clash(QORCompositeTPtr<QORSGComposite> first, QORCompositeTPtr<QORSGComposite> second,
                        ClashParameters parameters) = 0;
};
