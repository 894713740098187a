#pragma once

#include <vector>

#include "System/QORBaseUnknown.h"
#include "System/QORHolder.h"
#include "System/list.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"

class QOR3DRep;
class QOR3DViewpoint;
class QORMathBox;
class QORMathPlane;
class QORVisFilter;
class l_QORVisFilter;

// A cut as the computation of hidden lines knows it: it tells which reps take part, and gives the ordinary
// filter that cuts the picture alike.
class QOR_EXPORT QORVisHLRClippingVolume : public QORBaseUnknown {
  QORDeclareClass;

  enum Place : int { Outside = 0, Inside = 1, AcrossOrUnknown = 2 };

  // The matrix, which may be null, leads from the rep's frame to that of the volume.
  virtual HRESULT Visibility(QOR3DRep* rep, const QOR4x4Matrix* matrix, int& place) = 0;
  // The filter is made once, and comes with a reference for the caller; null where nothing is cut.
  virtual HRESULT ComputeEquivalentFilter(QORVisFilter*& filter, QOR3DBoundingSphere& sphere);
  const QOR3DBoundingSphere& GetBoundingSphere() const { return _sphere; }

 protected:
  explicit QORVisHLRClippingVolume(const QOR3DBoundingSphere& sphere);
  ~QORVisHLRClippingVolume() override;

  // E_FAIL for a rep without extent.
  static HRESULT ComputeBoundingBox(QOR3DRep* rep, const QOR4x4Matrix* matrix, QORMathBox& box);

  const QOR3DBoundingSphere _sphere;
  QORHolder<QORVisFilter> _filter;
};

// What lies on the side of all normals.
class QOR_EXPORT QORVisHLRClippingVolumeByPlanes : public QORVisHLRClippingVolume {
  QORDeclareClass;

  // It takes the planes over, which come from new, and copies their identifiers, which may be null.
  QORVisHLRClippingVolumeByPlanes(const list<QORMathPlane>& planes, const QOR3DBoundingSphere& sphere,
                                  const int* identifiers);

  // Planes and identifiers stay the volume's.
  void GetDefinition(list<QORMathPlane>& planes, QOR3DBoundingSphere& sphere, const int*& identifiers) const;
  // S_FALSE without a rep.
  HRESULT Visibility(QOR3DRep* rep, const QOR4x4Matrix* matrix, int& place) override;
  HRESULT ComputeEquivalentFilter(QORVisFilter*& filter, QOR3DBoundingSphere& sphere) override;

 protected:
  ~QORVisHLRClippingVolumeByPlanes() override;

 private:
  list<QORMathPlane> _planes;
  std::vector<int> _identifiers;
};

// What is seen through a polygon from a viewpoint, as deep as a sphere reaches.
class QOR_EXPORT QORVisHLRClippingVolumeBy2DProfile : public QORVisHLRClippingVolume {
  QORDeclareClass;

  // The points are two floats each, in the plane that the matrix places. Everything is copied.
  QORVisHLRClippingVolumeBy2DProfile(unsigned count, const float* points, const QOR4x4Matrix& placement,
                                     const QOR3DBoundingSphere& sphere, const QOR3DViewpoint& viewpoint);

  const QORMathDirectionf& GetSightDirection() const;
  // By the rep's sphere; in perspective it is unknown. E_FAIL for fewer than three points.
  HRESULT Visibility(QOR3DRep* rep, const QOR4x4Matrix* matrix, int& place) override;
  HRESULT ComputeEquivalentFilter(QORVisFilter*& filter, QOR3DBoundingSphere& sphere) override;
  // The prism or frustum: `count` points at its near end, then as many at the far one, 3 floats each, from
  // malloc.
  virtual HRESULT ComputeVertex(float*& vertices, int& count);

 protected:
  ~QORVisHLRClippingVolumeBy2DProfile() override;

 private:
  size_t GetCount() const { return _profile.size() / 2; }
  QORMathPoint GetPoint(size_t index) const;
  // Across the sight, where it enters the sphere (-1) or leaves it (1).
  QORMathPlane GetEnd(const QORMathVector& sight, int side) const;

  std::vector<float> _profile;
  QOR4x4Matrix _placement;
  const QORHolder<QOR3DViewpoint> _viewpoint;
};

// What any other filter keeps, in the place where it was met.
class QOR_EXPORT QORVisHLRClippingVolumeByLetter : public QORVisHLRClippingVolume {
  QORDeclareClass;

  QORVisHLRClippingVolumeByLetter(l_QORVisFilter& letter, const QOR4x4Matrix& placement,
                                  const QOR3DBoundingSphere& sphere);
  HRESULT Visibility(QOR3DRep*, const QOR4x4Matrix*, int& place) override {
    return place = AcrossOrUnknown, S_OK;
  }

 protected:
  ~QORVisHLRClippingVolumeByLetter() override;
};
