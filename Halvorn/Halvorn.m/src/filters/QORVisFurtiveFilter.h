#pragma once

#include "filters/QORVisFilter.h"

// Keeps the reps below it out of the furtive pass, which draws over a finished frame.
class QOR_EXPORT QORVisFurtiveFilter : public QORVisFilter {
 public:
  static QORVisFurtiveFilter* Create(bool skip);

  static constexpr unsigned _sQORVisFurtiveFilterType = 12;
  static unsigned GetFilterType() { return _sQORVisFurtiveFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  void SetSkipDrawFurtive(bool skip);
  void GetSkipDrawFurtive(bool& skip) const;

 protected:
  explicit QORVisFurtiveFilter(bool skip);
  ~QORVisFurtiveFilter() override;
};
