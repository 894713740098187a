#pragma once

#include "settings/QORIGeomVisuTessParamAccess.h"

// The way to the tessellation parameters of a geometry, or of the settings when there is none. Every
// operation answers S_OK or E_FAIL.
class QOR_EXPORT QORGeomVisuTessParamAccess : public QORGeomVisuTessParamAccessDefs {
 public:
  // The caller deletes it; null when there is no memory.
  static QORGeomVisuTessParamAccess* CreateParamAccess(QORGeometry* geometry);
  QORGeomVisuTessParamAccess(const QORGeomVisuTessParamAccess&) = delete;
  QORGeomVisuTessParamAccess& operator=(const QORGeomVisuTessParamAccess&) = delete;
  ~QORGeomVisuTessParamAccess();

  HRESULT GetGeometry(QORGeometry*& geometry);
  HRESULT SetToleranceScale(double scale);
  HRESULT GetToleranceScale(double& scale);
  HRESULT SetBoundingElement(const QOR3DBoundingSphere& sphere);
  HRESULT GetBoundingElement(QOR3DBoundingSphere& sphere);
  HRESULT GetParam(GetMode mode, Category categories, QORGeomVisuTessParam& parameters);
  HRESULT SetParam(SetMode mode, Category categories, const QORGeomVisuTessParam& parameters);

 private:
  explicit QORGeomVisuTessParamAccess(QORIGeomVisuTessParamAccess* access) : _access(access) {}

  QORIGeomVisuTessParamAccess* const _access;
};
