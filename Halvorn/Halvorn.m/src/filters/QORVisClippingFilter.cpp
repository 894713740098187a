/*
 * Puts a filter handle in front of a letter object that holds the clipping planes and the two
 * picking switches. Calls go straight to the letter through GetLetterAs, and new planes are
 * followed by NotifyChange, which the picking switches do without. Both constructors enter the new
 * object in the letter's list of envelopes, and the destructor takes it out again. Memory comes
 * from the scene graph's allocator, and requests for the clipping interface are answered through
 * the base class.
 */
#include "filters/QORVisClippingFilter.h"

#include "filters/QORVisFilterAdapter.h"
#include "filters/l_QORVisClippingFilter.h"

namespace {

using Letter = l_QORVisClippingFilter;

}  // namespace

QORVisClippingFilter* QORVisClippingFilter::Create(int count, const float* points, const float* normals,
                                                   const int* flags, const int* options,
                                                   unsigned commonFlags) {
  return new QORVisClippingFilter(count, points, normals, flags, options, commonFlags);
}

QORVisClippingFilter::QORVisClippingFilter(int count, const float* points, const float* normals,
                                           const int* flags, const int* options, unsigned commonFlags)
    : QORVisFilter(Letter::Create(count, points, normals, flags, options, commonFlags)) {
  GetLetterAs<Letter>()._envelopes.push_back(this);
}

QORVisClippingFilter::QORVisClippingFilter(const QORVisClippingFilter& other) : QORVisFilter(other) {
  GetLetterAs<Letter>()._envelopes.push_back(this);
}

QORVisClippingFilter::~QORVisClippingFilter() {
  // This has to happen here, while the letter can still be reached through the base class. A
  // letter that outlives this object would otherwise keep a dangling pointer in its list.
  std::erase(GetLetterAs<Letter>()._envelopes, this);
}

// Because this is noexcept, a null result makes the new expression in Create yield null without
// running the constructor.
void* QORVisClippingFilter::operator new(size_t size) noexcept {
  return VisSGAllocate<QORVisFilterAdapter<IVisSGClippingFilter>>(size);
}

void QORVisClippingFilter::operator delete(void* filter) {
  VisSGFree(filter);
}

HRESULT QORVisClippingFilter::QueryInterface(const GUID& iid, void** out) {
  // The base class is asked for IID_IVisSGFilter in place of the clipping interface; other
  // identifiers pass unchanged.
  return QORVisFilter::QueryInterface(iid == IID_IVisSGClippingFilter ? IID_IVisSGFilter : iid, out);
}

IVisSGClippingFilter* QORVisClippingFilter::GetIVisSGClippingFilter() const {
  return static_cast<IVisSGClippingFilter*>(GetInterface());
}

int QORVisClippingFilter::IsATypeOfFilter(unsigned type) const {
  // Its own type is 5; for other values the base class decides.
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void QORVisClippingFilter::SetClippingPlane(int count, const float* points, const float* normals,
                                            const int* flags, const int* options, unsigned commonFlags) {
  GetLetterAs<Letter>().SetClippingPlane(count, points, normals, flags, options, commonFlags);
  NotifyChange();
}

void QORVisClippingFilter::GetClippingPlane(int** count, float** points, float** normals, int** flags,
                                            int** options) const {
  GetLetterAs<Letter>().GetClippingPlane(count, points, normals, flags, options);
}

void QORVisClippingFilter::ActivateCappingPicking() {
  GetLetterAs<Letter>()._cappingPicking = true;
}
void QORVisClippingFilter::DeactivateCappingPicking() {
  GetLetterAs<Letter>()._cappingPicking = false;
}
bool QORVisClippingFilter::IsCappingPickingActivated() const {
  return GetLetterAs<Letter>()._cappingPicking;
}

void QORVisClippingFilter::ActivateContourPicking() {
  GetLetterAs<Letter>()._contourPicking = true;
}
void QORVisClippingFilter::DeactivateContourPicking() {
  GetLetterAs<Letter>()._contourPicking = false;
}
bool QORVisClippingFilter::IsContourPickingActivated() const {
  return GetLetterAs<Letter>()._contourPicking;
}
