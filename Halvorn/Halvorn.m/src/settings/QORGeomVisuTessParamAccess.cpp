/*
 * Gives callers one handle for tessellation parameters, whichever access does the work behind it.
 * CreateParamAccess picks the access, passes it the geometry and wraps it; from then on the
 * operations are forwarded, and Answer reduces their results and traces failures under the
 * operation's name. The handle owns one reference to the access and gives it back when deleted.
 */
#include "settings/QORGeomVisuTessParamAccess.h"

#include <new>

#include "System/QORTrace.h"
#include "settings/QORExtISGTessParamAccess.h"

QORGeomVisuTessParamAccess* QORGeomVisuTessParamAccess::CreateParamAccess(QORGeometry* geometry) {
  // What a library of geometry offers for its own.
  constexpr IID offered = QORMakeGuid("{15D1068B-2BE3-4C9D-BB35-93E892A66165}");
  void* found = nullptr;
  if (geometry) QORSysTSCreateInstance(offered, QORIGeomVisuTessParamAccess::ClassId(), &found);
  auto* access = static_cast<QORIGeomVisuTessParamAccess*>(found);
  // Covers both no geometry and no access on offer, as found is null in either case.
  if (!access) access = new (std::nothrow) QORExtISGTessParamAccess;
  if (!access) return nullptr;
  access->SetGeometry(geometry);
  auto* const handle = new (std::nothrow) QORGeomVisuTessParamAccess(access);
  // Only a handle would release the access later, so without one it has to be done here.
  if (!handle) access->Release();
  return handle;
}

QORGeomVisuTessParamAccess::~QORGeomVisuTessParamAccess() {
  _access->Release();
}

namespace {

HRESULT Answer(HRESULT result, const char* operation) {
  // Other success codes such as S_FALSE become S_OK too.
  if (SUCCEEDED(result)) return S_OK;
  QORSysBftier(200, operation);
  return E_FAIL;
}

}  // namespace

HRESULT QORGeomVisuTessParamAccess::GetGeometry(QORGeometry*& geometry) {
  // Set first, so that the caller reads null if the access fails without writing it.
  geometry = nullptr;
  return Answer(_access->GetGeometry(geometry), "QORGeomVisuTessParamAccess::GetGeometry");
}

HRESULT QORGeomVisuTessParamAccess::SetToleranceScale(double scale) {
  return Answer(_access->SetToleranceScale(scale), "QORGeomVisuTessParamAccess::SetToleranceScale");
}

HRESULT QORGeomVisuTessParamAccess::GetToleranceScale(double& scale) {
  return Answer(_access->GetToleranceScale(scale), "QORGeomVisuTessParamAccess::GetToleranceScale");
}

HRESULT QORGeomVisuTessParamAccess::SetBoundingElement(const QOR3DBoundingSphere& sphere) {
  return Answer(_access->SetBoundingElement(sphere), "QORGeomVisuTessParamAccess::SetBoundingElement");
}

HRESULT QORGeomVisuTessParamAccess::GetBoundingElement(QOR3DBoundingSphere& sphere) {
  return Answer(_access->GetBoundingElement(sphere), "QORGeomVisuTessParamAccess::GetBoundingElement");
}

HRESULT QORGeomVisuTessParamAccess::GetParam(GetMode mode, Category categories,
                                             QORGeomVisuTessParam& parameters) {
  return Answer(_access->GetParam(mode, categories, parameters), "QORGeomVisuTessParamAccess::GetParam");
}

HRESULT QORGeomVisuTessParamAccess::SetParam(SetMode mode, Category categories,
                                             const QORGeomVisuTessParam& parameters) {
  // When this fails, settings written before the failure may stay changed.
  return Answer(_access->SetParam(mode, categories, parameters), "QORGeomVisuTessParamAccess::SetParam");
}
