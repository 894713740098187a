/*
 * Copies clipping curves, a vector for each and some settings into one fixed block, and passes
 * them to a render or a visitor. The points of the curves lie end to end without gaps, so a curve
 * is found by adding up the counts before it; the copy and Visit both rely on that. Create goes
 * through SetClippingCurves, which checks the input before it changes anything.
 */
#include "filters/l_QORVisCurveClippingFilter.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "Engine/VisSGFilterVisitor.h"
#include "filters/QORVisPublisher.h"
#include "render/QORRepRender.h"

l_QORVisCurveClippingFilter::~l_QORVisCurveClippingFilter() = default;

l_QORVisCurveClippingFilter* l_QORVisCurveClippingFilter::Create(unsigned curveCount,
                                                                 const unsigned* pointCounts,
                                                                 const float* points, const float* vectors,
                                                                 bool option) {
  auto* const letter = new l_QORVisCurveClippingFilter;
  if (curveCount != 0 &&
      SUCCEEDED(letter->SetClippingCurves(curveCount, pointCounts, points, vectors, option, 0)))
    return letter;
  delete letter;
  return nullptr;
}

HRESULT l_QORVisCurveClippingFilter::SetClippingCurves(unsigned curveCount, const unsigned* pointCounts,
                                                       const float* points, const float* vectors, bool option,
                                                       unsigned flags) {
  // The number of curves is tested first, as it bounds the reading of pointCounts. A refusal
  // leaves the old curves as they were. A count of 0 passes here and empties the filter, which
  // Create doesn't allow.
  if (curveCount > MaxCurves || !pointCounts || !points || !vectors ||
      std::any_of(pointCounts, pointCounts + curveCount,
                  [](unsigned n) { return n < MinPoints || n > MaxPoints; }))
    return E_FAIL;
  // The arrays may be its own.
  std::memmove(_curves.points, points,
               std::accumulate(pointCounts, pointCounts + curveCount, 0u) * 3 * sizeof(float));
  std::memmove(_curves.vectors, vectors, curveCount * 3 * sizeof(float));
  std::memmove(_curves.pointCounts, pointCounts, curveCount * sizeof(unsigned));
  _curves.count = curveCount;
  _curves.option = option;
  _curves.flags = flags;
  return S_OK;
}

HRESULT l_QORVisCurveClippingFilter::SetClippingDescFlags(unsigned flags) {
  constexpr unsigned AllFlags = 31;
  // The value already in force is a failure too, so S_OK means a change.
  if (flags > AllFlags || flags == _curves.flags) return E_FAIL;
  _curves.flags = flags;
  return S_OK;
}

void l_QORVisCurveClippingFilter::Push(QORRepRender& render, QORVisFiltersStack&) {
  render.AddCurveClipping(this);
}

void l_QORVisCurveClippingFilter::Pop(QORRepRender& render, QORVisFiltersStack&) {
  render.RemoveCurveClipping(this);
}

HRESULT l_QORVisCurveClippingFilter::Publish(QORVisPublisher& publisher) {
  return publisher.PublishSection("QORVisCurveClippingFilter");
}

void l_QORVisCurveClippingFilter::Visit(VisSGFilterVisitor& visitor) const {
  const float* points = _curves.points;
  // Counts of 4 and 10 put the second curve at float 12 of the points, and its vector at float 3
  // of the vectors.
  for (unsigned i = 0; i < _curves.count; points += 3 * _curves.pointCounts[i++])
    visitor.VisitClippingCurve(static_cast<int>(_curves.pointCounts[i]), points, _curves.vectors + 3 * i,
                               _curves.option);
  visitor.SetClippingDescription(VisSGFilterVisitor::ClippingCurves, _curves.flags);
}
