#pragma once

#include <optional>

#include "geometry/QOR3DBoundingSphere.h"
#include "settings/QORIGeomVisuTessParamAccess.h"

class QORTolerance;

// The access of this library. It knows no geometry: it works from the settings, a tolerance or its scale, and
// a sphere.
class QOR_EXPORT QORExtISGTessParamAccess : public QORIGeomVisuTessParamAccess {
 public:
  static QORMetaClass* MetaObject();
  static const char* ClassName() { return MetaObject()->GetMetaName(); }
  static const IID& ClassId() { return MetaObject()->GetClassId(); }
  QORMetaClass* GetMetaObject() const override { return MetaObject(); }

  HRESULT SetGeometry(QORGeometry* geometry) override;
  HRESULT GetGeometry(QORGeometry*& geometry) override;
  // Each call also multiplies the size of the model.
  HRESULT SetToleranceScale(double scale) override;
  HRESULT GetToleranceScale(double& scale) override;
  HRESULT SetBoundingElement(const QOR3DBoundingSphere& sphere) override;
  HRESULT GetBoundingElement(QOR3DBoundingSphere& sphere) override;
  HRESULT GetParam(GetMode mode, Category categories, QORGeomVisuTessParam& parameters) override;
  HRESULT SetParam(SetMode mode, Category categories, const QORGeomVisuTessParam& parameters) override;

 protected:
  // From then on scale, size and resolution of the model are the tolerance's, which the caller keeps alive.
  HRESULT SetTolerance(const QORTolerance* tolerance);

 private:
  void ComputeGeomAccuracies(QORGeomVisuTessParam& parameters) const;

  const QORTolerance* _tolerance = nullptr;
  double _toleranceScale = 1;
  double _modelSize = 1e6;
  std::optional<QOR3DBoundingSphere> _sphere;
};
