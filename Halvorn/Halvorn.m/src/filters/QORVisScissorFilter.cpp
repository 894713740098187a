/*
 * Holds what all scissor filters share: how they are allocated, how they answer for their
 * interface, and the switch for their outline, which the letter keeps.
 */
#include "filters/QORVisScissorFilter.h"

#include "filters/QORVisFilterAdapter.h"
#include "filters/l_QORVisScissorFilter.h"

QORVisScissorFilter::~QORVisScissorFilter() = default;

void* QORVisScissorFilter::operator new(size_t size) noexcept {
  // The operator is noexcept, so if it returns null the new expression skips the constructor and
  // yields null.
  return VisSGAllocate<QORVisFilterAdapter<IVisSGScissorFilter>>(size);
}

void QORVisScissorFilter::operator delete(void* filter) {
  VisSGFree(filter);
}

HRESULT QORVisScissorFilter::QueryInterface(const GUID& iid, void** out) {
  // A query for the scissor interface is passed on as one for the plain filter interface, and both
  // get the same answer.
  return QORVisFilter::QueryInterface(iid == IID_IVisSGScissorFilter ? IID_IVisSGFilter : iid, out);
}

IVisSGScissorFilter* QORVisScissorFilter::GetIVisSGScissorFilter() const {
  return static_cast<IVisSGScissorFilter*>(GetInterface());
}

void QORVisScissorFilter::SetBoundariesVisible(unsigned visible) {
  GetLetterAs<l_QORVisScissorFilter>().SetBoundariesVisible(visible);
  NotifyChange();
}

unsigned QORVisScissorFilter::GetBoundariesVisible() const {
  return GetLetterAs<l_QORVisScissorFilter>().GetBoundariesVisible();
}
