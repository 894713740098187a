#pragma once

#include "filters/QORVisFilter.h"

// Leaves out the reps of one class and of those derived from it.
class QOR_EXPORT QORVisRepTypeFilter : public QORVisFilter {
 public:
  // Null: nothing is left out.
  static QORVisRepTypeFilter* Create(const char* className);

  static constexpr unsigned _sQORVisRepTypeFilterType = 17;
  static unsigned GetFilterType() { return _sQORVisRepTypeFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

 protected:
  explicit QORVisRepTypeFilter(const char* className);
  ~QORVisRepTypeFilter() override;
};
