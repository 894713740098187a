/*
 * Answers whether a tessellated body can be compiled, builds its draw information and lists its
 * materials. The build runs through vBodyBuild, with vBodyDrawLists adding all draws beside the
 * faces. Derived classes supply Serves, HasOtherElements and GetDominantAttribute; the last two
 * cast without a check, so Serves must have said yes before they are called.
 */
#include "drawables/vImplDrawable_Bodies.h"

#include <algorithm>
#include <string_view>
#include <unordered_set>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "drawables/vBodyBuild.h"
#include "drawables/vBodyDrawLists.h"
#include "drawinfo/vDrawableData.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// An unset variable reads as "0", which leaves both switches below off.
std::string_view GetSwitch(const char* name) {
  const char* const value = QORGetEnv(name);
  return value ? value : "0";
}

}  // namespace

HRESULT vImplDrawable_Body::IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                                         vDrawableData*& data) {
  // Both are read once per process, and they compare differently: "00" leaves this one off but
  // turns the next one on.
  static const bool trustsIdentifiers = !GetSwitch("VisUseZRWIdForObservation").starts_with('0');
  static const bool isForced = GetSwitch("VisForceSurfacicRepObservationForOffscreenRaytracing") != "0";
  data = nullptr;
  // An identifier settles the answer before the type of the rep or its composite is looked at, and
  // nothing is stored.
  compilable = observable = trustsIdentifiers && rep.GetZRWId() != 0;
  if (compilable) return S_OK;
  QORCompDrawInformations* const composite = vImplDrawableUtils::NeedComposite(rep);
  if (!Serves(rep) || (checkRoot && !composite)) return E_FAIL;
  const HRESULT result = IsRepObservable(rep, checkRoot, compilable, observable, data);
  // When forced, the rep's answer stands without a look at its other elements.
  if (FAILED(result) || !compilable || isForced) return result;
  // Only a positive answer is stored, and only with checkRoot, where the test above has made sure
  // of the composite. A body with other elements is examined again at the next call.
  if (HasOtherElements(rep))
    compilable = observable = false;
  else if (checkRoot && !composite->GetIDrawableData())
    composite->SetIDrawableData(new vDrawableData(vDrawableData::Compilable));
  return S_OK;
}

HRESULT vImplDrawable_Body::ComputeDrawInfo(QORRep& rep, unsigned lod, vDrawInformation*& info) {
  info = nullptr;
  // Starts as true so that stored data goes straight to the base class, which tests its flag.
  // Without data IsCompilable decides, and it sets false before each failure.
  bool compilable = true, observable = false;
  vDrawableData* data = vImplDrawableUtils::GetRepDrawableData(rep);
  if (!data) IsCompilable(rep, false, compilable, observable, data);
  return compilable ? vExtIDrawable::ComputeDrawInfo(rep, lod, info) : E_FAIL;
}

HRESULT vImplDrawable_Body::ComputeDrawInfoWithFactory(QORRep& rep, unsigned, vDrawInformation*& info,
                                                       BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                                       vDrawableData*) {
  info = nullptr;
  const QORRep* const surfacicRepPtr = Serves(rep) ? &rep : nullptr;
  if (!QORCheckPointer(surfacicRepPtr)) return E_FAIL;
  if ((info = FindKept(rep, lifecycle))) return S_OK;
  vBodyBuild build(rep, factory);
  if (!build.CreateAssemblies()) return E_FAIL;
  // The order matters: the lists need the ranges that CreateAssemblies laid out, and Finish must
  // come last because it hands over the whole build.
  vBodyDrawLists(build.GetBody(), build.GetDrawInfo(), GetDominantAttribute(rep)).AddAll();
  build.CreateFaceCommands();
  return (info = build.Finish()) ? S_OK : E_FAIL;
}

HRESULT vImplDrawable_Body::EnumerateMaterials(QORRep& rep, MaterialEnumerator& enumerator) {
  if (!Serves(rep)) return E_FAIL;
  const vBodyView body(rep);
  // Faces of one material may bring operators of their own.
  std::unordered_set<const void*> met = {nullptr};
  const auto meet = [&](VisMaterialApplication* application) {
    if (!application) return;
    const bool isNew = met.insert(application->GetGraphicMaterial()).second;
    // The insertion stands on the left so that the operator is recorded even when the material is
    // new. After material M with operator O, a second M with O is passed over, but M with P is
    // reported because P is new.
    if (met.insert(application->GetExplicitMappingOperator(VisMaterialEnum::eUVSlot_Default)).second || isNew)
      enumerator.EnumerateMaterialsCallback(application);
  };
  for (const vBodyView::Face& face : body.faces) {
    meet(face.material);
    std::ranges::for_each(face.decals, meet);
  }
  return S_OK;
}

// Observers ask every body of a scene, and few have any.
HRESULT vImplDrawable_QORSurfacicRep::EnumerateMaterials(QORRep& rep, MaterialEnumerator& enumerator) {
  // Returns before a vBodyView is made. A rep of another type goes on to the base class, which
  // refuses it.
  const auto* const body = dynamic_cast<const QORSurfacicRep*>(&rep);
  return body && !body->HasGeomFaceMaterials() ? S_OK
                                               : vImplDrawable_Body::EnumerateMaterials(rep, enumerator);
}

bool vImplDrawable_QORSurfacicRep::Serves(QORRep& rep) const {
  return dynamic_cast<QORSurfacicRep*>(&rep);
}

bool vImplDrawable_QORSurfacicRep::HasOtherElements(QORRep& rep) const {
  return static_cast<QORSurfacicRep&>(rep).GeomNumberOfElt(QOROtherElement) != 0;
}

const QORGraphicAttributeSet* vImplDrawable_QORSurfacicRep::GetDominantAttribute(QORRep& rep) const {
  return static_cast<QORSurfacicRep&>(rep).DominantAttribute();
}

bool vImplDrawable_QORVizSurfacicRepProxy::Serves(QORRep& rep) const {
  return dynamic_cast<QORVizVertexBufferRep*>(&rep);
}

bool vImplDrawable_QORVizSurfacicRepProxy::HasOtherElements(QORRep& rep) const {
  // The set is null when the rep has none of this kind, which counts as no other elements.
  const QORVizPrimitiveSet* const set = static_cast<QORVizVertexBufferRep&>(rep).GetSet(QORVizOtherGeom);
  return set && set->GetNumberOfPrimitives() != 0;
}

const QORGraphicAttributeSet* vImplDrawable_QORVizSurfacicRepProxy::GetDominantAttribute(QORRep& rep) const {
  return static_cast<QORVizVertexBufferRep&>(rep).DominantAttribute();
}

HRESULT vImplDrawable_QORVizVertexBufferRep::IsRepObservable(QORRep& rep, bool, bool& compilable,
                                                             bool& observable, vDrawableData*&) {
  // Compilable whatever the rep says, so vImplDrawable_Body::IsCompilable goes on to test for
  // other elements; observable still follows the rep.
  compilable = true;
  observable = rep.IsObservable();
  return S_OK;
}
