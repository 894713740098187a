/*
 * Lets callers manage a set of clipping geometries that is kept in a letter object. Adding,
 * removing, clearing and setting the uncutting state change the letter and then go through
 * NotifyChange, while the reading calls only forward and hand back the letter's result. The
 * constructor is private, so outside callers get a filter from Create.
 */
#include "filters/QORVisClippingSectionsFilter.h"

#include "filters/QORVisFilterAdapter.h"
#include "filters/l_QORVisClippingSectionsFilter.h"

namespace {

using Filter = QORVisClippingSectionsFilter;
using Letter = l_QORVisClippingSectionsFilter;

}  // namespace

Filter* Filter::Create() {
  return new Filter;
}

Filter::QORVisClippingSectionsFilter() : QORVisFilter(Letter::Create()) {}

// The geometries go with the letter, which a copy or a frame may still use.
Filter::~QORVisClippingSectionsFilter() {
  NotifyChange();
}

void* Filter::operator new(size_t size) noexcept {
  return VisSGAllocate<QORVisFilterAdapter<IVisSGClippingFilter>>(size);
}

void Filter::operator delete(void* filter) {
  VisSGFree(filter);
}

HRESULT Filter::QueryInterface(const GUID& iid, void** out) {
  // A request for the clipping interface is put to the base class as one for the general filter
  // interface.
  return QORVisFilter::QueryInterface(iid == IID_IVisSGClippingFilter ? IID_IVisSGFilter : iid, out);
}

IVisSGClippingFilter* Filter::GetIVisSGClippingFilter() const {
  return static_cast<IVisSGClippingFilter*>(GetInterface());
}

int Filter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

HRESULT Filter::AddClippingGeom(QORVisClippingGeom* geom) {
  // The result is kept aside so that the notification goes out whatever it is, even after E_FAIL
  // for a geometry that is here already.
  const HRESULT result = GetLetterAs<Letter>().AddClippingGeom(geom);
  NotifyChange();
  return result;
}

HRESULT Filter::RemoveClippingGeom(QORVisClippingGeom* geom) {
  const HRESULT result = GetLetterAs<Letter>().RemoveClippingGeom(geom);
  NotifyChange();
  return result;
}

HRESULT Filter::RemoveAllClippingGeom() {
  // NotifyChange receives the result here and supplies the return value, so success and failure
  // both pass through it.
  return NotifyChange(GetLetterAs<Letter>().RemoveAllClippingGeom());
}

HRESULT Filter::GetClippingGeomCount(int& count) const {
  return GetLetterAs<Letter>().GetClippingGeomCount(count);
}

HRESULT Filter::GetClippingGeom(int index, QORVisClippingGeom*& geom) const {
  return GetLetterAs<Letter>().GetClippingGeom(index, geom);
}

HRESULT Filter::GetTetraedronList(list<QORVisTetrahedron>& tetrahedra) {
  return GetLetterAs<Letter>().GetTetraedronList(tetrahedra);
}

HRESULT Filter::SetUncutting(int uncutting) {
  return NotifyChange(GetLetterAs<Letter>().SetUncutting(uncutting));
}

HRESULT Filter::GetUncutting(int& uncutting) const {
  return GetLetterAs<Letter>().GetUncutting(uncutting);
}
