/*
 * Gives callers a list of clipping spheres and a set of flags, both stored in a letter object.
 * Changes are made in the letter first, and their outcome then goes through NotifyChange, which
 * supplies the return value; reading calls skip that step. The letter reports success for spheres
 * as a bool, which is turned into S_OK or E_FAIL here.
 */
#include "filters/QORVisClippingSphereFilter.h"

#include "filters/QORVisFilterAdapter.h"
#include "filters/l_QORVisClippingSphereFilter.h"

namespace {

using Letter = l_QORVisClippingSphereFilter;

}  // namespace

QORVisClippingSphereFilter* QORVisClippingSphereFilter::Create(unsigned flags) {
  return new QORVisClippingSphereFilter(flags);
}

QORVisClippingSphereFilter::QORVisClippingSphereFilter(unsigned flags) : QORVisFilter(Letter::Create()) {
  // The letter is created without flags, so they are set afterwards. This works in the constructor
  // body because the base class already holds the letter by then.
  SetClippingDescFlags(flags);
}

QORVisClippingSphereFilter::~QORVisClippingSphereFilter() = default;

void* QORVisClippingSphereFilter::operator new(size_t size) noexcept {
  return VisSGAllocate<QORVisFilterAdapter<IVisSGClippingFilter>>(size);
}

void QORVisClippingSphereFilter::operator delete(void* filter) {
  VisSGFree(filter);
}

HRESULT QORVisClippingSphereFilter::QueryInterface(const GUID& iid, void** out) {
  return QORVisFilter::QueryInterface(iid == IID_IVisSGClippingFilter ? IID_IVisSGFilter : iid, out);
}

IVisSGClippingFilter* QORVisClippingSphereFilter::GetIVisSGClippingFilter() const {
  return static_cast<IVisSGClippingFilter*>(GetInterface());
}

int QORVisClippingSphereFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

HRESULT QORVisClippingSphereFilter::AddClippingSphere(const QORMathPoint& center, float radius) {
  // E_FAIL covers a full list too: with six spheres present, the seventh is refused.
  return NotifyChange(GetLetterAs<Letter>().AddClippingSphere(center, radius) ? S_OK : E_FAIL);
}

HRESULT QORVisClippingSphereFilter::SetClippingSphere(unsigned index, const QORMathPoint& center,
                                                      float radius) {
  // This replaces an existing sphere and doesn't extend the list: with two spheres, index 2 fails.
  return NotifyChange(GetLetterAs<Letter>().SetClippingSphereInfo(index, center, radius) ? S_OK : E_FAIL);
}

HRESULT QORVisClippingSphereFilter::GetClippingSphere(unsigned index, QORMathPoint& center,
                                                      float& radius) const {
  // Reading changes nothing, so the result is returned without NotifyChange.
  return GetLetterAs<Letter>().GetClippingSphereInfo(index, center, radius) ? S_OK : E_FAIL;
}

unsigned QORVisClippingSphereFilter::GetNumClippingSpheres() const {
  return GetLetterAs<Letter>().GetNumClippingSpheres();
}

HRESULT QORVisClippingSphereFilter::SetClippingDescFlags(unsigned flags) {
  return NotifyChange(GetLetterAs<Letter>().SetClippingDescFlags(flags));
}

unsigned QORVisClippingSphereFilter::GetClippingDescFlags() const {
  return GetLetterAs<Letter>().GetClippingDescFlags();
}
