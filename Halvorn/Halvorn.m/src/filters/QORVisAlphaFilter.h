#pragma once

#include "filters/QORVisFilter.h"

// Fades the transparent elements below it: their alpha is multiplied by its value, and by those of outer
// ones.
class QOR_EXPORT QORVisAlphaFilter : public QORVisFilter {
 public:
  static QORVisAlphaFilter* Create(float alpha);

  static constexpr unsigned _sQORVisAlphaFilterType = 2;
  static unsigned GetFilterType() { return _sQORVisAlphaFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  void SetAlphaFilterValue(float alpha);
  void GetAlphaFilterValue(float& alpha) const;

 protected:
  explicit QORVisAlphaFilter(float alpha);
  ~QORVisAlphaFilter() override;
};
