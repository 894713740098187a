/*
 * Makes an application behave as a value on top of a reference-counted VisMaterialApplication, to
 * which nearly every call is forwarded. Constructors create an implementation, copies duplicate
 * it, and the destructor gives up this object's reference. Only the order of applications and the
 * handling of the default mapping operator have logic of their own here.
 */
#include "materials/QORMaterialApplication.h"

#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterialApplication.h"

QORMaterialApplication::QORMaterialApplication() : _pMatAppImpl(new VisMaterialApplication) {}

QORMaterialApplication::QORMaterialApplication(QORGraphicMaterial* material, uint32_t inheritance,
                                               uint32_t layer)
    : QORMaterialApplication() {
  _pMatAppImpl->SetGraphicMaterial(material);
  _pMatAppImpl->SetInheritance(inheritance);
  _pMatAppImpl->SetLayer(layer);
}

// A copy of a QORHeldApplication gets a plain implementation too, so edits of the copy reach no
// holder.
QORMaterialApplication::QORMaterialApplication(const QORMaterialApplication& source)
    : _pMatAppImpl(new VisMaterialApplication(*source._pMatAppImpl)) {}

// Copies the contents and keeps the implementation, so pointers from GetVisuImpl stay valid after
// an assignment.
QORMaterialApplication& QORMaterialApplication::operator=(const QORMaterialApplication& source) {
  *_pMatAppImpl = *source._pMatAppImpl;
  return *this;
}

QORMaterialApplication::~QORMaterialApplication() {
  // Not a delete, since others may hold references to the implementation.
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
// Layer 1 with inheritance 0 is above layer 2 with inheritance 5, as inheritance counts only
// within a layer. Two with equal values are each above the other, so this is no strict order and
// doesn't suit std::sort.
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

QORMappingOperator* QORMaterialApplication::GetMappingOperator() const {
  return _pMatAppImpl->GetExplicitMappingOperator(VisMaterialEnum::eUVSlot_Default);
}

// Operators are found by name, so the new one goes under the name that the slot has already.
// SetExplicitMapping leaves the registered operator alone when it is given null; to take one off,
// a projector without operator is therefore added under that name first. An empty name makes
// SetExplicitMapping return without a change.
void QORMaterialApplication::SetMappingOperator(QORMappingOperator* mappingOperator) {
  constexpr auto slot = VisMaterialEnum::eUVSlot_Default;
  QORUnicodeString name;
  QORMaterialApplicationOperations::GetExpliciteMappingInfo(this, slot, name);
  if (!mappingOperator && GetMappingOperator()) _pMatAppImpl->AddTCProjector({name, nullptr});
  QORMaterialApplicationOperations::SetExplicitMapping(this, slot, name, mappingOperator);
}
