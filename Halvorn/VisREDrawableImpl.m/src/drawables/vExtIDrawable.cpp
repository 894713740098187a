/*
 * Keeps the draw information of a rep in its composite and decides when it has to be built.
 * IsCompilable answers from the vDrawableData stored there, or asks IsRepObservable and stores the
 * result. ComputeDrawInfo returns what is kept or has the derived class build it in
 * ComputeDrawInfoWithFactory, and then stores it. A rep without a composite can only be served for
 * a caller that keeps the result itself.
 */
#include "drawables/vExtIDrawable.h"

#include <algorithm>

#include "System/QORFatalError.h"
#include "System/QORGetEnv.h"
#include "drawinfo/QORIBufferFactory.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vDrawableData.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "reps/QOR3DRep.h"

using Utils = vImplDrawableUtils;

namespace {

// The static cast is valid only because the meta object has been asked first; other reps give
// null.
QOR3DRep* As3DRep(QORRep& rep) {
  return rep.GetMetaObject()->IsAKindOf(QOR3DRep::MetaObject()) ? static_cast<QOR3DRep*>(&rep) : nullptr;
}

vDrawableData* NewData(bool compilable) {
  return new vDrawableData(compilable ? vDrawableData::Compilable : 0);
}

// As the first piece of the rep, which has no draw information.
void Store(QORCompDrawInformations& composite, vDrawInformation* info, QORRep& rep) {
  QOR3DRep* const placed = As3DRep(rep);
  // With batching parameters and a place already there, that place is overwritten. Otherwise a
  // piece is added with the rep's sphere, or a default one if the rep isn't a QOR3DRep.
  if (composite.GetBatchingParameters() && composite.GetNumSubGeom() > 0)
    composite.SetVDrawInformation(0, info);
  else
    composite.AddVDrawInformation(info, {}, placed ? placed->GetBoundingElement() : QOR3DBoundingSphere());
}

}  // namespace

bool vExtIDrawable::VisuBufferFactory::GetFactoryOption(FactoryPropertyOption option) const {
  return std::ranges::find(_options, option) != _options.end();
}

void vExtIDrawable::VisuBufferFactory::SetFactoryOption(FactoryPropertyOption option) {
  // Read once, at the first call, so a later change of the environment has no effect. Without the
  // variable the option is dropped silently and GetFactoryOption answers false for it.
  static const bool allowsUniquePositions = QORGetEnv("VisEnableUniquePosBuffer") != nullptr;
  if (option != UniquePositionBuffer || allowsUniquePositions) _options.push_back(option);
}

HRESULT vExtIDrawable::IsRepObservable(QORRep& rep, bool, bool& compilable, bool& observable,
                                       vDrawableData*&) {
  compilable = observable = rep.IsObservable();
  return S_OK;
}

HRESULT vExtIDrawable::IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                                    vDrawableData*& data) {
  compilable = observable = false;
  data = nullptr;
  if (!As3DRep(rep)) return E_FAIL;
  QORCompDrawInformations* const composite = Utils::NeedComposite(rep);
  // Stored data wins over the rep's present state until ClearWithData drops it. One stored flag
  // then answers for both compilable and observable.
  if (composite && (data = composite->GetIDrawableData())) {
    compilable = observable = data->IsCompilable();
    return S_OK;
  }
  // A missing composite isn't an error here: the call succeeds with both answers false.
  if (checkRoot && !composite) return S_OK;
  const HRESULT result = IsRepObservable(rep, checkRoot, compilable, observable, data);
  // A negative answer is stored too, so the rep isn't asked again.
  if (SUCCEEDED(result) && composite) composite->SetIDrawableData(data = NewData(compilable));
  return result;
}

HRESULT vExtIDrawable::GetNumberOfGeometries(QORRep& rep, DrawInfoLifecycle lifecycle, unsigned& count,
                                             const QOR4x4Matrix*& matrices,
                                             const QOR3DBoundingSphere*& spheres, vDrawableData*& data) {
  count = 0, matrices = nullptr, spheres = nullptr, data = nullptr;
  QOR3DRep* const pRep = As3DRep(rep);
  QORAssertFatal(pRep != nullptr);
  QORCompDrawInformations* const composite = Utils::NeedComposite(rep);
  // KeptByRep needs a composite to keep the result in.
  if (!composite && lifecycle != KeptByCaller) return E_FAIL;

  vDrawableData* stored = Utils::GetRepDrawableData(rep);
  bool compilable = stored && stored->IsCompilable(), observable = false;
  if (!stored) IsCompilable(rep, lifecycle == KeptByRep, compilable, observable, stored);
  if (composite) {
    if (!compilable) return E_FAIL;
    // Reserves an empty first place, so that the matrix and sphere lists have an entry before
    // anything is built.
    if (!Utils::GetRepDrawInformation(rep, 0)) Store(*composite, nullptr, rep);
    matrices = composite->GetMatrixList();
    spheres = composite->GetBoundingElementsList();
    data = composite->GetIDrawableData();
  } else {
    // Allocated once and never deleted, so the pointer handed out stays valid until the program
    // ends.
    static const auto& identity = *new QOR4x4Matrix;
    matrices = &identity;
    spheres = &pRep->GetBoundingElement();
    // Made anew at each call and stored nowhere here, unlike the composite's data. A rep that
    // isn't compilable still counts one geometry in this branch; only the data tells.
    data = NewData(compilable);
  }
  count = 1;
  return S_OK;
}

HRESULT vExtIDrawable::ComputeDrawInfo(QORRep& rep, unsigned lod, vDrawInformation*& info) {
  info = nullptr;
  QORCompDrawInformations* const composite = Utils::NeedComposite(rep);
  if (lod != 0 || !composite) return E_FAIL;
  const vDrawableData* const data = composite->GetIDrawableData();
  // Missing data doesn't refuse the build; only a stored negative answer does.
  if (data && !data->IsCompilable()) return E_FAIL;
  if ((info = Utils::GetRepDrawInformation(rep, 0))) return S_OK;

  const auto factory = QORIBufferFactory::CreateFor(rep);
  if (!factory) return E_FAIL;
  const HRESULT result = ComputeDrawInfoWithFactory(rep, 0, info, *factory, KeptByRep, nullptr);
  // A failed build stores nothing, so the next call tries again.
  if (FAILED(result)) return result;
  Store(*composite, info, rep);
  return S_OK;
}

HRESULT vExtIDrawable::ClearDrawInformation(QORRep& rep) {
  QORCompDrawInformations* const composite = Utils::NeedComposite(rep);
  // The stored vDrawableData stays, and with it the answer of IsCompilable; ClearWithData drops
  // both.
  if (composite) composite->ClearVDrawInformations();
  return composite ? S_OK : E_FAIL;
}

HRESULT vExtIDrawable::GetGeomBE(QORRep& rep, unsigned lod, QOR3DBoundingSphere& sphere) {
  if (lod != 0) return E_FAIL;
  QOR3DRep* const pRep = As3DRep(rep);
  QORAssertFatal(pRep);
  const QORCompDrawInformations* const composite = Utils::NeedComposite(rep);
  if (!composite) return E_FAIL;
  sphere = Utils::GetRepDrawInformation(rep, 0) ? *composite->GetBoundingElementsList()
                                                : pRep->GetBoundingElement();
  return S_OK;
}

vDrawInformation* vExtIDrawable::FindKept(const QORRep& rep, DrawInfoLifecycle lifecycle) {
  // A caller that keeps its own result always gets a new build, even when the rep holds one.
  return lifecycle == KeptByRep ? Utils::GetRepDrawInformation(rep, 0) : nullptr;
}

HRESULT vExtIDrawable::ClearWithData(QORRep& rep) {
  QORCompDrawInformations* const composite = Utils::NeedComposite(rep);
  if (!composite) return E_FAIL;
  composite->SetIDrawableData(nullptr);
  rep.ClearDrawInformation();
  return S_OK;
}
