/*
 * Lets a composite carry a list of pass filters, held by value. SetFilters replaces the whole
 * list, and GetFilters hands out the stored one.
 */
#pragma once

#include "composites/QORSGCompositeHost.h"
#include "textures/CustomPassFilter.h"

// The passes, beyond those of every picture, that a rep takes part in.
class QOR_EXPORT QORCompCustomPassFilter : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"6605CBD9-52AB-4239-AD2B-478E989361B4", 16, QORTraitRawInfo::Single};
  }

  virtual HRESULT SetFilters(const std::vector<CustomPassFilter>& filters) = 0;
  virtual const std::vector<CustomPassFilter>& GetFilters() = 0;
};

class QOR_EXPORT QORCompCustomPassFilterImpl
    : public QORSGCompositeHost1NoListeners<QORCompCustomPassFilter, QORSGComposite> {
 public:
  HRESULT SetFilters(const std::vector<CustomPassFilter>& filters) override;
  // Returns the member itself, so the reference shows later SetFilters calls and lasts no longer
  // than the composite.
  const std::vector<CustomPassFilter>& GetFilters() override { return _filters; }

 private:
  std::vector<CustomPassFilter> _filters;
};
