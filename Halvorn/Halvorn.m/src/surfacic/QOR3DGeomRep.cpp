/*
 * Gives geometric representations their common base: storage of tessellation tolerances, access to
 * the scene graph body, and default answers for what a kind of geometry doesn't have. Stream and
 * UnStream are a pair that must agree on the order of the values. The getters for face materials
 * all answer through one helper, which reports an error instead of giving a result. Changes of
 * shape go through DropDerived, which invalidates this object before the base class does its part.
 */
#include "surfacic/QOR3DGeomRep.h"

#include <cstdlib>

#include "Math/QORTolerance.h"
#include "adapters/VisSGBodyAdapter.h"
#include "base/QORSizeInBytes.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "mesh/QORBodyLook.h"
#include "primitives/QORGraphicPrimitive.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DGeomRep, QOR3DRep);

namespace {

// The caller must pass an empty output. One that is already set gives E_INVALIDARG, an empty one
// E_NOTIMPL, and in both cases it is left as it was.
HRESULT HasNone(bool outputIsSet) {
  return outputIsSet ? E_INVALIDARG : E_NOTIMPL;
}

}  // namespace

QOR3DGeomRep::~QOR3DGeomRep() = default;

// Memory comes from the scene graph's allocator, sized with the adapter in mind, so it must go
// back through VisSGFree. Being noexcept, a null result makes the new expression yield null
// without running the constructor.
void* QOR3DGeomRep::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGGeomRepAdapter>(size);
}
void QOR3DGeomRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QOR3DGeomRep::QueryInterface(const IID& iid, void** out) {
  // Both interfaces are answered by the node that the base class provides, so they are asked for
  // under its identifier.
  const bool isOwn = iid == IID_IVisSG3DBody || iid == IID_IVisSG3DPrimitiveIterator;
  return QOR3DRep::QueryInterface(isOwn ? IID_IVisSGNode : iid, out);
}

IVisSG3DBody* QOR3DGeomRep::GetIVisSG3DBody() const {
  return static_cast<IVisSG3DBody*>(GetInterface());
}

unsigned QOR3DGeomRep::GetSizeInBytes(int mode) {
  return QORSizeInBytes(mode, sizeof(QOR3DGeomRep), 0, _identificators ? sizeof _identificators : 0,
                        [this](int m) { return QOR3DRep::GetSizeInBytes(m); });
}

vDrawInformation* QOR3DGeomRep::GetDrawInformation() {
  return vImplDrawableUtils::NeedDrawInformation(*this);
}

void QOR3DGeomRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  // Three single writes here match the one read of three floats in UnStream; a change of order or
  // number must be made in both.
  for (const float tolerance : {_sag, _angle, _step}) streamer.WriteFloat(tolerance);
  streamer.WriteInt(_scale);
  streamer.WriteUShort(_regularization);
  streamer.WriteUShort(_adaptiveQuality);
  streamer.WriteUInt(_maxTriangles);
}

void QOR3DGeomRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  float tolerances[3];
  streamer.ReadFloat(tolerances, 3);
  SetGeomSag(tolerances[0]);
  SetGeomAngle(tolerances[1]);
  SetGeomStep(tolerances[2]);
  int scale;
  streamer.ReadInt(scale);
  // A number that isn't a known scale category becomes undefined instead of being cast to an
  // invalid enum value.
  _scale =
      IsQORZRWScaleCategoryAllowed(scale) ? static_cast<QORZRWScaleCategory>(scale) : QORZRWScaleUndefined;
  streamer.ReadUShort(_regularization);
  streamer.ReadUShort(_adaptiveQuality);
  streamer.ReadUInt(_maxTriangles);
}

HRESULT QOR3DGeomRep::GetGeomFaceMaterial(int, QORGraphicMaterial*& material) const {
  return HasNone(material);
}
HRESULT QOR3DGeomRep::GetGeomFaceMappingOperator(int, QORMappingOperator*& mapping) const {
  return HasNone(mapping);
}
HRESULT QOR3DGeomRep::GetGeomFaceMaterialApplication(int, QORMaterialApplication*& application) const {
  return HasNone(application);
}
HRESULT QOR3DGeomRep::GetGeomFaceListOfMaterialApplication(int,
                                                           list<QORMaterialApplication>& applications) const {
  return HasNone(applications.Size() != 0);
}
HRESULT QOR3DGeomRep::GetGroupOfFacesWithMaterials(unsigned, QORGroupOfFacesWithMaterials*& group) const {
  return HasNone(group);
}

// Takes ownership of both arguments and always fails, so a caller can return its result directly.
// The attributes must come from malloc, as they are released with free.
HRESULT QOR3DGeomRep::Refuse(QORGraphicPrimitive* gp, Attributes* attributes) {
  QORGraphicPrimitive::Destroy(gp);
  std::free(attributes);
  return E_FAIL;
}

void QOR3DGeomRep::DropDerived(bool isOtherShape) {
  // Only another shape makes this object invalid; other changes just let the base class drop what
  // it derived.
  if (isOtherShape) SetInvalid();
  QOR3DRep::DropDerived(isOtherShape);
}

bool QOR3DGeomRep::IsShownOnPath(const QORRender& render) const {
  return QORBodyLook::IsShownOnPath(*this, render, HighlightsHidden(render));
}
