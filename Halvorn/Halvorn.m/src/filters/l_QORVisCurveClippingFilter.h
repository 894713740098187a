/*
 * Carries a few clipping curves in one block of fixed arrays, which GetCurves lends by reference,
 * so that a later SetClippingCurves shows through it.
 */
#pragma once

#include "filters/l_QORVisCarrierFilter.h"

// The curves of a QORVisCurveClippingFilter.
class QOR_EXPORT l_QORVisCurveClippingFilter : public l_QORVisCarrierFilter {
 public:
  static constexpr unsigned MaxCurves = 8, MinPoints = 2, MaxPoints = 2048;

  // The arrays never move: a frame under way may read them.
  struct Curves {
    unsigned count;
    unsigned pointCounts[MaxCurves];
    // Room for 8 * 2048 * 3 = 49152 floats, the most that the limits allow. Curves of 4 and 10
    // points fill the first 42; what lies behind them may be left from earlier curves and means
    // nothing.
    float points[MaxCurves * MaxPoints * 3];
    float vectors[MaxCurves * 3];
    bool option;
    unsigned flags;
  };

  // Null without a curve, and for wrong data.
  static l_QORVisCurveClippingFilter* Create(unsigned curveCount, const unsigned* pointCounts,
                                             const float* points, const float* vectors, bool option);

  HRESULT SetClippingCurves(unsigned curveCount, const unsigned* pointCounts, const float* points,
                            const float* vectors, bool option, unsigned flags);
  const Curves& GetCurves() const { return _curves; }
  HRESULT SetClippingDescFlags(unsigned flags);
  unsigned GetFlags() const { return _curves.flags; }
  unsigned GetClippingDescFlags() const { return GetFlags(); }

  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override;
  HRESULT Publish(QORVisPublisher& publisher) override;
  void Visit(VisSGFilterVisitor& visitor) const override;

 protected:
  l_QORVisCurveClippingFilter() = default;
  ~l_QORVisCurveClippingFilter() override;

 private:
  // Zeroed, so a new filter has no curves until SetClippingCurves succeeds.
  Curves _curves{};
};
