/*
 * Forwards the calls of a public clipping filter to a letter object that holds its state, and
 * turns the results into HRESULTs. Calls that change the filter mostly go through Answer or
 * NotifyChange, so that the change is announced after the letter has made it. The filter's memory
 * and its scene graph interface are both tied to an adapter for IVisSGClippingFilter.
 */
#include "filters/QORVisClippingVolumesFilter.h"

#include "filters/QORVisFilterAdapter.h"
#include "filters/l_QORVisClippingVolumesFilter.h"

namespace {

using Filter = QORVisClippingVolumesFilter;
using Letter = l_QORVisClippingVolumesFilter;

}  // namespace

Filter* Filter::Create(EClippingMethod method, unsigned flags) {
  return new Filter(method, flags);
}

// The base takes the new letter first; only then can GetLetterAs reach it to set the flags.
Filter::QORVisClippingVolumesFilter(EClippingMethod method, unsigned flags)
    : QORVisFilter(Letter::Create(method)) {
  GetLetterAs<Letter>().SetClippingDescFlags(flags);
}

Filter::~QORVisClippingVolumesFilter() = default;

// As it is noexcept, a null result makes the new expression in Create skip the constructor and
// return null.
void* Filter::operator new(size_t size) noexcept {
  return VisSGAllocate<QORVisFilterAdapter<IVisSGClippingFilter>>(size);
}

// Memory from VisSGAllocate has to go back through VisSGFree, not the global heap.
void Filter::operator delete(void* filter) {
  VisSGFree(filter);
}

// The base is asked for the general filter interface in place of the clipping one, so both ids
// lead to the same answer. Other ids pass unchanged.
HRESULT Filter::QueryInterface(const GUID& iid, void** out) {
  return QORVisFilter::QueryInterface(iid == IID_IVisSGClippingFilter ? IID_IVisSGFilter : iid, out);
}

IVisSGClippingFilter* Filter::GetIVisSGClippingFilter() const {
  // The downcast holds because operator new allocates for an adapter of IVisSGClippingFilter.
  return static_cast<IVisSGClippingFilter*>(GetInterface());
}

int Filter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

// The letter's call is an argument, so it has finished before the notification. Failed calls
// notify as well; only the result differs.
HRESULT Filter::Answer(bool isDone, HRESULT otherwise) {
  NotifyChange();
  return isDone ? S_OK : otherwise;
}

HRESULT Filter::AddVolume(QORVisClippingVolume* volume) {
  return Answer(GetLetterAs<Letter>().AddVolume(volume));
}

HRESULT Filter::RemoveVolume(QORVisClippingVolume* volume) {
  return Answer(GetLetterAs<Letter>().RemoveVolume(volume));
}

HRESULT Filter::RemoveAllVolumes() {
  GetLetterAs<Letter>().RemoveAllVolumes();
  return NotifyChange(S_OK);
}

unsigned Filter::GetVolumesCount() const {
  return GetLetterAs<Letter>().GetVolumesCount();
}

QORVisClippingVolume* Filter::GetVolume(unsigned index) const {
  return GetLetterAs<Letter>().GetVolume(index);
}

Filter::EClippingMethod Filter::GetClippingMethod() const {
  // A plain cast, so the values of the letter's enumeration must match those of this one.
  return static_cast<EClippingMethod>(GetLetterAs<Letter>().GetClippingMethod());
}

unsigned Filter::GetClippingDescFlags() const {
  return GetLetterAs<Letter>().GetClippingDescFlags();
}

bool Filter::IsObservable() const {
  return GetLetterAs<Letter>().IsObservable();
}

HRESULT Filter::SetClippingDirectionMode(EClipDirMode mode) {
  // Rejected before the letter is touched, so a bad mode changes nothing and notifies nobody.
  if (mode > KeepsInside) return E_INVALIDARG;
  GetLetterAs<Letter>().SetClippingDirectionMode(mode);
  return NotifyChange(S_OK);
}

Filter::EClipDirMode Filter::GetClippingDirectionMode() const {
  return static_cast<EClipDirMode>(GetLetterAs<Letter>().GetClippingDirectionMode());
}

HRESULT Filter::SetDebugMode(unsigned char on) {
  GetLetterAs<Letter>().SetDebugMode(on);
  return NotifyChange(S_OK);
}

bool Filter::GetDebugMode() const {
  return GetLetterAs<Letter>().GetDebugMode();
}

// Unlike the other setters, this one doesn't notify of a change.
HRESULT Filter::AllowDataComputation(unsigned char allow) {
  GetLetterAs<Letter>().AllowDataComputation(allow);
  return S_OK;
}

bool Filter::IsDataComputationAllowed() const {
  return GetLetterAs<Letter>().IsDataComputationAllowed();
}

// The letter judges the depth, and its refusal becomes the failure code of Answer.
HRESULT Filter::SetOctreeDepth(unsigned depth) {
  return Answer(GetLetterAs<Letter>().SetOctreeDepth(depth));
}

unsigned Filter::GetOctreeDepth() const {
  return GetLetterAs<Letter>().GetOctreeDepth();
}

unsigned Filter::GetDataSize() const {
  return GetLetterAs<Letter>().GetDataSize();
}

// Only reads the filter, so there is no notification, unlike in ImportData.
HRESULT Filter::ExportData(unsigned char* out) const {
  return GetLetterAs<Letter>().ExportData(out) ? S_OK : E_FAIL;
}

HRESULT Filter::ImportData(const unsigned char* data, unsigned size) {
  return Answer(GetLetterAs<Letter>().ImportData(data, size));
}

HRESULT Filter::SetSupportedViewpointsType(EViewpointsType type) {
  // As with the direction mode, a value past the last one leaves the filter untouched.
  if (type > UserViewpoints) return E_INVALIDARG;
  GetLetterAs<Letter>().SetSupportedViewpointsType(type);
  return NotifyChange(S_OK);
}

Filter::EViewpointsType Filter::GetSupportedViewpointsType() const {
  return static_cast<EViewpointsType>(GetLetterAs<Letter>().GetSupportedViewpointsType());
}

HRESULT Filter::AddUserViewpoint(QOR3DViewpoint* viewpoint) {
  // S_FALSE is still a success code, so SUCCEEDED() holds even when the letter doesn't add the
  // viewpoint. Callers who need to know must compare with S_OK.
  return Answer(GetLetterAs<Letter>().AddUserViewpoint(viewpoint), S_FALSE);
}

HRESULT Filter::RemoveUserViewpoint(QOR3DViewpoint* viewpoint) {
  return Answer(GetLetterAs<Letter>().RemoveUserViewpoint(viewpoint));
}

HRESULT Filter::RemoveAllUserViewpoints() {
  GetLetterAs<Letter>().RemoveAllUserViewpoints();
  return NotifyChange(S_OK);
}

unsigned Filter::GetUserViewpointsCount() const {
  return GetLetterAs<Letter>().GetUserViewpointsCount();
}

QOR3DViewpoint* Filter::GetUserViewpoint(unsigned index) const {
  return GetLetterAs<Letter>().GetUserViewpoint(index);
}

HRESULT Filter::SetSavedCylindricViewsCount(unsigned count) {
  return Answer(GetLetterAs<Letter>().SetSavedCylindricViewsCount(count));
}

unsigned Filter::GetSavedCylindricViewsCount() const {
  return GetLetterAs<Letter>().GetSavedCylindricViewsCount();
}

// Reports success or E_FAIL without a notification, whereas importing such data does notify.
HRESULT Filter::GenerateCylindricViewData(const QORMathDirectionf& axis, const QORMathDirectionf& up) {
  return GetLetterAs<Letter>().GenerateCylindricViewData(axis, up) ? S_OK : E_FAIL;
}

unsigned Filter::GetCylindricViewDataSize(const QORMathDirectionf& axis) const {
  return GetLetterAs<Letter>().GetCylindricViewDataSize(axis);
}

HRESULT Filter::ExportCylindricViewData(const QORMathDirectionf& axis, unsigned char* out) const {
  return GetLetterAs<Letter>().ExportCylindricViewData(axis, out) ? S_OK : E_FAIL;
}

HRESULT Filter::ImportCylindricViewData(const QORMathDirectionf& axis, const unsigned char* data,
                                        unsigned size) {
  return Answer(GetLetterAs<Letter>().ImportCylindricViewData(axis, data, size));
}
