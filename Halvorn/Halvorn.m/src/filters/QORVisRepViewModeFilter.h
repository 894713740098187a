#pragma once

#include "filters/QORVisFilter.h"

// Draws the reps below it in a view mode of its own, where the viewer allows for that.
class QOR_EXPORT QORVisRepViewModeFilter : public QORVisFilter {
 public:
  static QORVisRepViewModeFilter* Create(int viewMode);

  static constexpr unsigned _sQORVisRepViewModeFilterType = 18;
  static unsigned GetFilterType() { return _sQORVisRepViewModeFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  // Some bits bring others along: answers the mode as it is kept.
  int SetRepViewMode(int viewMode);
  void GetRepViewMode(int& viewMode) const;

 protected:
  explicit QORVisRepViewModeFilter(int viewMode);
  ~QORVisRepViewModeFilter() override;
};
