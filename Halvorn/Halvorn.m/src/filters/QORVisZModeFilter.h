#pragma once

#include "filters/QORVisFilter.h"

// Tells whether the lines and markers below it, which otherwise lie in front of all faces, are hidden by
// faces.
class QOR_EXPORT QORVisZModeFilter : public QORVisFilter {
 public:
  // Non-zero: they are.
  static QORVisZModeFilter* Create(int zMode);

  static constexpr unsigned _sQORVisZModeFilterType = 20;
  static unsigned GetFilterType() { return _sQORVisZModeFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  void SetZMode(int zMode);
  void GetZMode(int& zMode) const;

 protected:
  explicit QORVisZModeFilter(int zMode);
  ~QORVisZModeFilter() override;
};
