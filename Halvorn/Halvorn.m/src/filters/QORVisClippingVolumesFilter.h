#pragma once

#include "filters/QORVisFilter.h"

class IVisSGClippingFilter;
class QOR3DViewpoint;
class QORMathDirectionf;
class QORVisClippingVolume;

// Clips what is below it by closed meshes. What lies in two of them counts as outside again: two filters, one
// below the other, cut away both. It also prepares the data that an engine clips with, which an
// application can store beside its document and bring back. The flags tell which kinds of elements are
// clipped, see QORDrawRender::IsClippingAllowed.
class QOR_EXPORT QORVisClippingVolumesFilter : public QORVisFilter {
 public:
  // All but the last work with octrees; the last has data for each view.
  enum EClippingMethod : unsigned {
    PlainMethod = 0,
    TriangleListMethod = 1,
    DistanceFieldMethod = 2,
    FullScreenMethod = 3
  };
  enum EClipDirMode : unsigned { KeepsOutside = 0, KeepsInside = 1 };
  // The views that the full-screen method serves.
  enum EViewpointsType : unsigned {
    AllViewpoints = 0,
    ParallelViewpoints = 1,
    PerspectiveViewpoints = 2,
    UserViewpoints = 3
  };

  static QORVisClippingVolumesFilter* Create(EClippingMethod method, unsigned flags);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* filter);
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  IVisSGClippingFilter* GetIVisSGClippingFilter() const;

  static constexpr unsigned _sQORVisClippingVolumesFilterType = 8;
  static unsigned GetFilterType() { return _sQORVisClippingVolumesFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  // It holds a reference on each. E_FAIL for one that it has already, or hasn't.
  HRESULT AddVolume(QORVisClippingVolume* volume);
  HRESULT RemoveVolume(QORVisClippingVolume* volume);
  HRESULT RemoveAllVolumes();
  unsigned GetVolumesCount() const;
  QORVisClippingVolume* GetVolume(unsigned index) const;

  EClippingMethod GetClippingMethod() const;
  unsigned GetClippingDescFlags() const;
  // Whether the graph of occurrences can follow it.
  bool IsObservable() const;
  HRESULT SetClippingDirectionMode(EClipDirMode mode);
  EClipDirMode GetClippingDirectionMode() const;
  HRESULT SetDebugMode(unsigned char on);
  bool GetDebugMode() const;
  // Without, there is only the data that was imported.
  HRESULT AllowDataComputation(unsigned char allow);
  bool IsDataComputationAllowed() const;

  // Octrees: a depth from 1 to 15. Only data that has been computed or imported can be exported; that of
  // other volumes or settings is refused.
  HRESULT SetOctreeDepth(unsigned depth);
  unsigned GetOctreeDepth() const;
  unsigned GetDataSize() const;
  HRESULT ExportData(unsigned char* out) const;
  HRESULT ImportData(const unsigned char* data, unsigned size);

  // The full-screen method. Viewpoints aren't referenced; S_FALSE for one that it has already.
  HRESULT SetSupportedViewpointsType(EViewpointsType type);
  EViewpointsType GetSupportedViewpointsType() const;
  HRESULT AddUserViewpoint(QOR3DViewpoint* viewpoint);
  HRESULT RemoveUserViewpoint(QOR3DViewpoint* viewpoint);
  HRESULT RemoveAllUserViewpoints();
  unsigned GetUserViewpointsCount() const;
  QOR3DViewpoint* GetUserViewpoint(unsigned index) const;
  // It keeps the data of so many parallel views, each known by its axis.
  HRESULT SetSavedCylindricViewsCount(unsigned count);
  unsigned GetSavedCylindricViewsCount() const;
  HRESULT GenerateCylindricViewData(const QORMathDirectionf& axis, const QORMathDirectionf& up);
  unsigned GetCylindricViewDataSize(const QORMathDirectionf& axis) const;
  HRESULT ExportCylindricViewData(const QORMathDirectionf& axis, unsigned char* out) const;
  HRESULT ImportCylindricViewData(const QORMathDirectionf& axis, const unsigned char* data, unsigned size);

 protected:
  QORVisClippingVolumesFilter(EClippingMethod method, unsigned flags);
  ~QORVisClippingVolumesFilter() override;

 private:
  // Notifies in any case.
  HRESULT Answer(bool isDone, HRESULT otherwise = E_FAIL);
};
