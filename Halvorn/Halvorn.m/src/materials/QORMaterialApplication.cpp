#include "materials/QORMaterialApplication.h"

#include "System/QORCheck.h"
#include "materials/VisMaterialApplication.h"

QORMaterialApplication::QORMaterialApplication() : _pMatAppImpl(new VisMaterialApplication) {}

QORMaterialApplication::QORMaterialApplication(QORGraphicMaterial* material, uint32_t inheritance,
                                               uint32_t layer)
    : QORMaterialApplication() {
  _pMatAppImpl->SetGraphicMaterial(material);
  _pMatAppImpl->SetInheritance(inheritance);
  _pMatAppImpl->SetLayer(layer);
}

QORMaterialApplication::QORMaterialApplication(const QORMaterialApplication& source)
    : _pMatAppImpl(new VisMaterialApplication(*source._pMatAppImpl)) {}

QORMaterialApplication& QORMaterialApplication::operator=(const QORMaterialApplication& source) {
  *_pMatAppImpl = *source._pMatAppImpl;
  return *this;
}

QORMaterialApplication::~QORMaterialApplication() {
  _pMatAppImpl->Release();
}

QORGraphicMaterial* QORMaterialApplication::GetGraphicMaterial() const {
  return _pMatAppImpl->GetGraphicMaterial();
}
void QORMaterialApplication::SetGraphicMaterial(QORGraphicMaterial* material) {
  _pMatAppImpl->SetGraphicMaterial(material);
}
unsigned QORMaterialApplication::GetLayer() const {
  return _pMatAppImpl->GetLayer();
}
void QORMaterialApplication::SetLayer(unsigned layer) {
  _pMatAppImpl->SetLayer(layer);
}
unsigned QORMaterialApplication::GetMaterialInheritance() const {
  return _pMatAppImpl->GetInheritance();
}
void QORMaterialApplication::SetMaterialInheritance(unsigned inheritance) {
  _pMatAppImpl->SetInheritance(inheritance);
}
bool QORMaterialApplication::IsAbove(const QORMaterialApplication& other) const {
  return GetLayer() < other.GetLayer() ||
         (GetLayer() == other.GetLayer() && GetMaterialInheritance() >= other.GetMaterialInheritance());
}
void QORMaterialApplication::GetUVRotation(float& rotation) const {
  _pMatAppImpl->GetUVRotation(rotation);
}
void QORMaterialApplication::SetUVRotation(float rotation) {
  _pMatAppImpl->SetUVRotation(rotation);
}
void QORMaterialApplication::GetUVScale(float& scale) const {
  _pMatAppImpl->GetUVScale(scale);
}
void QORMaterialApplication::SetUVScale(float scale) {
  _pMatAppImpl->SetUVScale(scale);
}
void QORMaterialApplication::GetUVTranslation(float& u, float& v) const {
  _pMatAppImpl->GetUVTranslation(u, v);
}
void QORMaterialApplication::SetUVTranslation(float u, float v) {
  _pMatAppImpl->SetUVTranslation(u, v);
}

void QORMaterialApplication::Stream(QORStreamer& streamer, uint32_t settings) const {
  _pMatAppImpl->Stream(streamer, settings);
}
void QORMaterialApplication::Unstream(QORStreamer& streamer, uint32_t settings) {
  _pMatAppImpl->Unstream(streamer, settings);
}

VisMaterialApplication* QORMaterialApplicationOperations::GetImpl(const QORMaterialApplication* pMatApp) {
  return QORCheckPointer(pMatApp) ? pMatApp->GetVisuImpl() : nullptr;
}

void QORMaterialApplicationOperations::AddDecalProjector(const QORMaterialApplication* application,
                                                         const QORDecalProjector* projector, bool applied,
                                                         bool attached, QORRep*) {
  if (VisMaterialApplication* const impl = GetImpl(application)) {
    impl->SetDecalProjector(projector, applied, attached);
  }
}
void QORMaterialApplicationOperations::RemoveDecalProjector(const QORMaterialApplication* application) {
  AddDecalProjector(application, nullptr, false, false, nullptr);
}
const QORDecalProjector* QORMaterialApplicationOperations::GetDecalProjector(
    const QORMaterialApplication* application) {
  return application ? application->GetVisuImpl()->GetDecalProjector() : nullptr;
}
bool QORMaterialApplicationOperations::IsDecalApplied(const QORMaterialApplication* application) {
  return application && application->GetVisuImpl()->IsDecalApplied();
}
bool QORMaterialApplicationOperations::IsDecalAttached(const QORMaterialApplication* application) {
  return application && application->GetVisuImpl()->IsDecalAttached();
}
