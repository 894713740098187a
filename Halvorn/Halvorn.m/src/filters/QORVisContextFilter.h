#pragma once

#include "filters/QORVisFilter.h"

// Shows chosen paths of the model in a context of their own; in negative mode nothing else is shown. No paths
// can be chosen yet, so it lets everything pass, or nothing but the roots.
class QOR_EXPORT QORVisContextFilter : public QORVisFilter {
 public:
  static QORVisContextFilter* Create(unsigned negativeMode);

  static unsigned GetFilterType() { return 9; }
  int IsATypeOfFilter(unsigned type) const override;
  unsigned GetNegativeVisibilityMode() const { return _negativeMode; }

 protected:
  explicit QORVisContextFilter(unsigned negativeMode);
  ~QORVisContextFilter() override;

 private:
  const unsigned _negativeMode;
};
