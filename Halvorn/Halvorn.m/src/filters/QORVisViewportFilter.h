#pragma once

#include "filters/QORVisFilter.h"

// Shows and picks the reps below it only within a rectangle of the picture, and within those of outer ones.
// It is given in pixels from the upper left corner; the matrices above the filter move that corner.
class QOR_EXPORT QORVisViewportFilter : public QORVisFilter {
 public:
  static QORVisViewportFilter* Create(int x, int y, int width, int height);

  static constexpr unsigned _sQORVisViewportFilterType = 19;
  static unsigned GetFilterType() { return _sQORVisViewportFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  void SetViewport(int x, int y, int width, int height);
  void GetViewport(int& x, int& y, int& width, int& height) const;

 protected:
  QORVisViewportFilter(int x, int y, int width, int height);
  ~QORVisViewportFilter() override;
};
