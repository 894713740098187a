#pragma once

#include "System/QORSysTSBaseUnknown.h"
#include "settings/QORGeomVisuTessParam.h"

class QOR3DBoundingSphere;
class QORGeometry;

struct QORGeomVisuTessParamAccessDefs {
  // The settings as stored, or with the overriding ones applied, see QORGeomVisuTessSetting.
  enum GetMode { Stored = 0, Overridden = 1 };
  enum SetMode { ToSettings = 0 };
  // Groups of parameters, which can be combined.
  enum Category : unsigned {
    Locks = 1,  // of the other groups
    Accuracies = 2,
    MaxAngle = 4,
    MeshQuality = 8,
    Isopars = 16,
    EdgeHighCurvatureStep = 32,
    UVMesh = 64,
    Sharpness = 256,
    Wysiwyg = 512
  };
};
constexpr QORGeomVisuTessParamAccessDefs::Category operator|(QORGeomVisuTessParamAccessDefs::Category a,
                                                             QORGeomVisuTessParamAccessDefs::Category b) {
  return static_cast<QORGeomVisuTessParamAccessDefs::Category>(unsigned{a} | unsigned{b});
}

// Answers which tessellation parameters apply to a geometry, and how fine its facets must be. See
// QORGeomVisuTessParamAccess for the way in.
class QOR_EXPORT QORIGeomVisuTessParamAccess : public QORSysTSBaseUnknown,
                                               public QORGeomVisuTessParamAccessDefs {
 public:
  explicit QORIGeomVisuTessParamAccess(unsigned char option = 0) : QORSysTSBaseUnknown(option) {}
  static QORMetaClass* MetaObject();
  static const char* ClassName() { return MetaObject()->GetMetaName(); }
  static const IID& ClassId() { return MetaObject()->GetClassId(); }
  QORMetaClass* GetMetaObject() const override { return MetaObject(); }

  virtual HRESULT SetGeometry(QORGeometry* geometry) = 0;
  virtual HRESULT GetGeometry(QORGeometry*& geometry) = 0;
  virtual HRESULT SetToleranceScale(double scale) = 0;
  virtual HRESULT GetToleranceScale(double& scale) = 0;
  // What encloses the geometry: some accuracies follow from its size.
  virtual HRESULT SetBoundingElement(const QOR3DBoundingSphere& sphere) = 0;
  virtual HRESULT GetBoundingElement(QOR3DBoundingSphere& sphere) = 0;
  virtual HRESULT GetParam(GetMode mode, Category categories, QORGeomVisuTessParam& parameters) = 0;
  virtual HRESULT SetParam(SetMode mode, Category categories, const QORGeomVisuTessParam& parameters) = 0;
};
