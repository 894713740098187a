#pragma once

#include "filters/QORVisFilter.h"

class IVisSGClippingFilter;
class QORVisClippingGeom;
class QORVisTetrahedron;
template <class T>
class list;

// Cuts what is below it by the walls of clipping geometries. They divide space into zones, and a zone stays
// unless the normal of one of its walls points into it. Profiles along one direction may have thousands of
// points. Along two, a hundred points each take many seconds, and two hundred are refused with a report: a
// filter for each direction is fast, and cuts the same where their walls cross.
class QOR_EXPORT QORVisClippingSectionsFilter : public QORVisFilter {
 public:
  static QORVisClippingSectionsFilter* Create();
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* filter);
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  IVisSGClippingFilter* GetIVisSGClippingFilter() const;

  static constexpr unsigned _sQORVisClippingSectionsFilterType = 6;
  static unsigned GetFilterType() { return _sQORVisClippingSectionsFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  // It holds a reference on each. E_FAIL for one that it has already, or hasn't.
  HRESULT AddClippingGeom(QORVisClippingGeom* geom);
  HRESULT RemoveClippingGeom(QORVisClippingGeom* geom);
  HRESULT RemoveAllClippingGeom();
  HRESULT GetClippingGeomCount(int& count) const;
  // Without references; the cells live until a geometry changes.
  HRESULT GetClippingGeom(int index, QORVisClippingGeom*& geom) const;
  HRESULT GetTetraedronList(list<QORVisTetrahedron>& tetrahedra);

  virtual HRESULT SetUncutting(int uncutting);
  virtual HRESULT GetUncutting(int& uncutting) const;

 protected:
  ~QORVisClippingSectionsFilter() override;

 private:
  QORVisClippingSectionsFilter();
};
