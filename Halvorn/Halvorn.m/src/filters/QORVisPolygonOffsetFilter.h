#pragma once

#include "filters/QORVisFilter.h"

enum EPolyOffsetFilterMode : int {
  PolyOffsetNone = 0x20000000,
  PolyOffsetOneStep = 0x20000001,
  PolyOffsetTwoSteps = 0x20000002
};

// Settles how far the faces below it step back in depth, whatever their reps ask for. Of faces that lie in
// one plane, such as pads on a board, rounding decides pixel by pixel which is seen, unless those below the
// others step back.
class QOR_EXPORT QORVisPolygonOffsetFilter : public QORVisFilter {
 public:
  static QORVisPolygonOffsetFilter* Create(EPolyOffsetFilterMode mode);

  static constexpr unsigned _sQORVisPolygonOffsetFilterType = 15;
  static unsigned GetFilterType() { return _sQORVisPolygonOffsetFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  void SetPolygonOffsetMode(EPolyOffsetFilterMode mode);
  // Any number that is no mode is told as "none".
  void GetPolygonOffsetMode(EPolyOffsetFilterMode& mode) const;

 protected:
  explicit QORVisPolygonOffsetFilter(EPolyOffsetFilterMode mode);
  ~QORVisPolygonOffsetFilter() override;
};
