#pragma once

#include "filters/QORVisFilter.h"

class IVisSGCurveClippingFilter;

// Keeps of what is below it what lies inside one of up to eight closed curves, each swept along its vector.
// Boxes leave them aside. A curve has 2 to 2048 points; points and vectors are 3 floats
// each, curve after curve. With the option the curves follow the matrix of the filter's bag. The flags, below
// 32, tell which kinds of elements are clipped, see QORDrawRender::IsClippingAllowed.
class QOR_EXPORT QORVisCurveClippingFilter : public QORVisFilter {
 public:
  // With wrong data the filter does nothing, and answers E_FAIL to everything.
  static QORVisCurveClippingFilter* Create(unsigned curveCount, const unsigned* pointCounts,
                                           const float* points, const float* vectors, bool option,
                                           unsigned flags);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* filter);
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  IVisSGCurveClippingFilter* GetIVisSGCurveClippingFilter() const;

  static constexpr unsigned _sQORVisCurveClippingFilterType = 10;
  static unsigned GetFilterType() { return _sQORVisCurveClippingFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  // Here there may be no curve. Wrong data change nothing.
  HRESULT SetClippingCurves(unsigned curveCount, const unsigned* pointCounts, const float* points,
                            const float* vectors, bool option, unsigned flags);
  // All that these point to stays the filter's.
  HRESULT GetClippingCurves(const unsigned** curveCount, const unsigned** pointCounts, const float** points,
                            const float** vectors, const bool** option, const unsigned** flags) const;
  HRESULT GetData(unsigned& curveCount, const unsigned*& pointCounts, const float*& points,
                  const float*& vectors, bool& option) const;
  // E_FAIL also when they are what they were.
  HRESULT SetClippingDescFlags(unsigned flags);
  unsigned GetClippingDescFlags() const;

 protected:
  QORVisCurveClippingFilter(unsigned curveCount, const unsigned* pointCounts, const float* points,
                            const float* vectors, bool option, unsigned flags);
  ~QORVisCurveClippingFilter() override;
};
