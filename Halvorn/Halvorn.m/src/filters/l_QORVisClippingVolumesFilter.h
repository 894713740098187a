#pragma once

#include <vector>

#include "Math/QORMathPoint.h"
#include "System/QORHolder.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "filters/l_QORVisCarrierFilter.h"

class QOR4x4Matrix;
class QORSupport;
class QORVisBlockReader;
class QORVisBlockWriter;
class QORVisClippingVolumesDataComputer;

// The volumes and settings of a QORVisClippingVolumesFilter, and the data made from them. Renders do the
// clipping.
class QOR_EXPORT l_QORVisClippingVolumesFilter : public l_QORVisCarrierFilter {
 public:
  using enum QORVisClippingVolumesFilter::EClippingMethod;
  using enum QORVisClippingVolumesFilter::EClipDirMode;
  using enum QORVisClippingVolumesFilter::EViewpointsType;
  using Data = QORVisClippingVolumesDataComputer;

  static l_QORVisClippingVolumesFilter* Create(unsigned method);
  const void* GetID() const { return this; }

  bool AddVolume(QORVisClippingVolume* volume);
  bool RemoveVolume(QORVisClippingVolume* volume);
  void RemoveAllVolumes();
  unsigned GetVolumesCount() const { return static_cast<unsigned>(_volumes.size()); }
  // Null behind the last one.
  QORVisClippingVolume* GetVolume(unsigned index) const {
    return index < _volumes.size() ? _volumes[index].get() : nullptr;
  }

  void SetClippingMethod(unsigned method);
  unsigned GetClippingMethod() const { return _method; }
  bool IsObservable() const { return _method == TriangleListMethod || _method == DistanceFieldMethod; }
  void SetClippingDirectionMode(int mode) { _direction = mode; }
  int GetClippingDirectionMode() const { return _direction; }
  void SetClippingDescFlags(unsigned flags) { _flags = flags; }
  unsigned GetClippingDescFlags() const { return _flags; }
  void SetDebugMode(unsigned char on);
  bool GetDebugMode() const { return _isDebug; }
  void AllowDataComputation(unsigned char allow) { _mayCompute = allow != 0; }
  bool IsDataComputationAllowed() const { return _mayCompute; }

  bool SetOctreeDepth(unsigned depth);
  unsigned GetOctreeDepth() const { return _depth; }
  // The octrees, made at the first call after a change; without a reference. Null for the full-screen method,
  // without volumes, and when they would be too large.
  const Data* GetData() const;
  uint32_t GetDataSize() const;
  bool ExportData(unsigned char* out) const;
  bool ImportData(const unsigned char* data, uint32_t size);

  // The data of any method for one view, in which the volumes are placed by `current`. Full-screen data comes
  // with the matrix that takes it to the screen; both outputs may be null.
  const Data* GetData(QOR3DViewpoint* viewpoint, const QORSupport* support, const QOR4x4Matrix& current,
                      QOR4x4Matrix* dataMatrix, bool* dataMatrixSet);
  void SetSupportedViewpointsType(int type);
  int GetSupportedViewpointsType() const { return _viewpointsType; }
  bool AddUserViewpoint(QOR3DViewpoint* viewpoint);
  bool RemoveUserViewpoint(QOR3DViewpoint* viewpoint) { return std::erase(_viewpoints, viewpoint) > 0; }
  void RemoveAllUserViewpoints() { _viewpoints.clear(); }
  unsigned GetUserViewpointsCount() const { return static_cast<unsigned>(_viewpoints.size()); }
  QOR3DViewpoint* GetUserViewpoint(unsigned index) const {
    return index < _viewpoints.size() ? _viewpoints[index] : nullptr;
  }
  bool SetSavedCylindricViewsCount(unsigned count);
  unsigned GetSavedCylindricViewsCount() const { return static_cast<unsigned>(_views.size()); }
  bool GenerateCylindricViewData(const QORMathDirectionf& axis, const QORMathDirectionf& up);
  uint32_t GetCylindricViewDataSize(const QORMathDirectionf& axis) const;
  bool ExportCylindricViewData(const QORMathDirectionf& axis, unsigned char* out) const;
  bool ImportCylindricViewData(const QORMathDirectionf& axis, const unsigned char* data, uint32_t size);

  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Visit(VisSGFilterVisitor& visitor) const override;

 protected:
  explicit l_QORVisClippingVolumesFilter(unsigned method);
  ~l_QORVisClippingVolumesFilter() override;

 private:
  struct SavedCylindricView {
    QORMathDirectionf axis, up;
    QORHolder<const Data> data;
    uint32_t age = 0;  // the requests for other views since it was made
  };
  static constexpr unsigned DefaultDepth = 6;

  void DropOctrees();
  void MakeRoomForUserViewpoints();
  const Data* GetPerspectiveData(QOR3DViewpoint& viewpoint, const QORSupport& support,
                                 const QOR4x4Matrix& current);
  const Data* GetParallelData(const QOR3DViewpoint& viewpoint, double aspect, const QOR4x4Matrix& current,
                              QOR4x4Matrix& dataMatrix);
  // The view along the axis, else the last empty one, else the oldest. The search makes all a request older.
  size_t ChooseView(const QORMathDirectionf& axis, bool& found) const;
  size_t FindSavedCylindricView(const QORMathDirectionf& axis, bool& found);
  const SavedCylindricView* FindViewToExport(const QORMathDirectionf& axis) const;
  bool _GenerateOrthoDataComputer(size_t index, const QORMathDirectionf& axis, const QORMathDirectionf& up);
  std::vector<QORVisClippingVolume*> ListVolumes() const;

  // An exported block is a header, so many bytes of its own kind, and the data.
  uint32_t GetBlockSize(const Data* data, uint32_t ownBytes) const;
  void _ExportHeader(QORVisBlockWriter& writer) const;
  bool _ImportAndCheckHeader(QORVisBlockReader& reader, uint32_t& version) const;

  std::vector<QORHolder<QORVisClippingVolume>> _volumes;
  std::vector<QOR3DViewpoint*> _viewpoints;
  mutable QORHolder<const Data> _octrees;
  mutable bool _isTooLarge = false;
  std::vector<SavedCylindricView> _views;
  QORHolder<const Data> _perspectiveData;
  int _direction = KeepsOutside;
  unsigned _depth = DefaultDepth;
  unsigned _method;
  int _viewpointsType = ParallelViewpoints;
  unsigned _flags = 0;
  bool _mayCompute = true;
  bool _isDebug = false;
};
