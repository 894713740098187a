/*
 * Passes clipping curves and their flags on to a letter that keeps them, and hands them out again
 * as pointers into it. The letter is missing when the filter was created with wrong data, so the
 * methods that use it test GetLetter() before GetLetterAs. Changes to the curves or flags are
 * followed by a notification.
 */
#include "filters/QORVisCurveClippingFilter.h"

#include "filters/QORVisFilterAdapter.h"
#include "filters/l_QORVisCurveClippingFilter.h"

namespace {

using Letter = l_QORVisCurveClippingFilter;

}  // namespace

QORVisCurveClippingFilter* QORVisCurveClippingFilter::Create(unsigned curveCount, const unsigned* pointCounts,
                                                             const float* points, const float* vectors,
                                                             bool option, unsigned flags) {
  return new QORVisCurveClippingFilter(curveCount, pointCounts, points, vectors, option, flags);
}

QORVisCurveClippingFilter::QORVisCurveClippingFilter(unsigned curveCount, const unsigned* pointCounts,
                                                     const float* points, const float* vectors, bool option,
                                                     unsigned flags)
    : QORVisFilter(Letter::Create(curveCount, pointCounts, points, vectors, option)) {
  // The letter is created without the flags, so they are set here. If there is no letter, this
  // call does nothing.
  SetClippingDescFlags(flags);
}

QORVisCurveClippingFilter::~QORVisCurveClippingFilter() = default;

void* QORVisCurveClippingFilter::operator new(size_t size) noexcept {
  // The room must suit the adapter to IVisSGCurveClippingFilter, since
  // GetIVisSGCurveClippingFilter casts the interface to that type unchecked.
  return VisSGAllocate<QORVisFilterAdapter<IVisSGCurveClippingFilter>>(size);
}

void QORVisCurveClippingFilter::operator delete(void* filter) {
  VisSGFree(filter);
}

HRESULT QORVisCurveClippingFilter::QueryInterface(const GUID& iid, void** out) {
  return QORVisFilter::QueryInterface(iid == IID_IVisSGCurveClippingFilter ? IID_IVisSGFilter : iid, out);
}

IVisSGCurveClippingFilter* QORVisCurveClippingFilter::GetIVisSGCurveClippingFilter() const {
  return static_cast<IVisSGCurveClippingFilter*>(GetInterface());
}

int QORVisCurveClippingFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

HRESULT QORVisCurveClippingFilter::SetClippingCurves(unsigned curveCount, const unsigned* pointCounts,
                                                     const float* points, const float* vectors, bool option,
                                                     unsigned flags) {
  // A filter created without a letter doesn't get one here: it keeps answering E_FAIL, even for
  // correct curves.
  const HRESULT result = GetLetter() ? GetLetterAs<Letter>().SetClippingCurves(curveCount, pointCounts,
                                                                               points, vectors, option, flags)
                                     : E_FAIL;
  // Sent after a refusal too, unlike the early return of SetClippingDescFlags without a letter.
  NotifyChange();
  return result;
}

HRESULT QORVisCurveClippingFilter::GetClippingCurves(const unsigned** curveCount,
                                                     const unsigned** pointCounts, const float** points,
                                                     const float** vectors, const bool** option,
                                                     const unsigned** flags) const {
  if (!GetLetter()) return E_FAIL;
  const Letter::Curves& curves = GetLetterAs<Letter>().GetCurves();
  // Outputs that the caller doesn't want may be null. The others point straight into the letter's
  // curves, so they must not be used once the filter is gone.
  if (curveCount) *curveCount = &curves.count;
  if (pointCounts) *pointCounts = curves.pointCounts;
  if (points) *points = curves.points;
  if (vectors) *vectors = curves.vectors;
  if (option) *option = &curves.option;
  if (flags) *flags = &curves.flags;
  return S_OK;
}

HRESULT QORVisCurveClippingFilter::GetData(unsigned& curveCount, const unsigned*& pointCounts,
                                           const float*& points, const float*& vectors, bool& option) const {
  // The count and the option are left out because this method returns them as values, not as
  // pointers. Success also proves that there is a letter, which the next two lines need.
  if (FAILED(GetClippingCurves(nullptr, &pointCounts, &points, &vectors, nullptr, nullptr))) return E_FAIL;
  curveCount = GetLetterAs<Letter>().GetCurves().count;
  option = GetLetterAs<Letter>().GetCurves().option;
  return S_OK;
}

HRESULT QORVisCurveClippingFilter::SetClippingDescFlags(unsigned flags) {
  // NotifyChange receives the letter's result and its answer is returned.
  return GetLetter() ? NotifyChange(GetLetterAs<Letter>().SetClippingDescFlags(flags)) : E_FAIL;
}

// A result of 0 can also mean that there is no letter.
unsigned QORVisCurveClippingFilter::GetClippingDescFlags() const {
  return GetLetter() ? GetLetterAs<Letter>().GetFlags() : 0;
}
