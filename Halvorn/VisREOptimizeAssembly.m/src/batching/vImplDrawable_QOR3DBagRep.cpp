/*
 * Lets a bag be drawn through a VisREAssemblyBatcher, which supplies the count, matrices, spheres
 * and draw information of the merged batches. For drawing, the batcher is stored in the bag's
 * composite, and GetNumberOfGeometries must run before ComputeDrawInfo and GetGeomBE, since it
 * fills the composite's list of geometries that they read. For a caller that keeps the results
 * itself, the batcher travels in `data` and the composite is left alone.
 */
#include "batching/vImplDrawable_QOR3DBagRep.h"

#include "batching/VisREAssemblyBatcher.h"
#include "drawinfo/QORIBufferFactory.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "reps/QOR3DBagRep.h"

using Drawable = vImplDrawable_QOR3DBagRep;
using Utils = vImplDrawableUtils;

namespace {

// Null unless the bag is to be batched wherever it is drawn.
QORCompDrawInformations* FindComposite(const QORRep& rep) {
  QORCompDrawInformations* const composite =
      rep.IsAKindOf(QOR3DBagRep::ClassName()) ? Utils::GetComposite(rep) : nullptr;
  return composite && composite->GetBatchingParameters() ? composite : nullptr;
}

// Null also for data of another class.
VisREAssemblyBatcher* GetBatcher(vDrawableData* data) {
  return dynamic_cast<VisREAssemblyBatcher*>(data);
}

// Made when it is missing; the composite keeps it. Null for a bag that is drawn part by part.
VisREAssemblyBatcher* NeedBatcher(QORRep& rep, QORCompDrawInformations& composite) {
  // Existing data is never replaced, whatever its class. CheckBatching is asked on every call, so
  // a batcher that was accepted once can be refused later.
  if (!composite.GetIDrawableData())
    composite.SetIDrawableData(VisREAssemblyBatcher::CreateAndBatch(rep, *composite.GetBatchingParameters()));
  VisREAssemblyBatcher* const batcher = GetBatcher(composite.GetIDrawableData());
  return batcher && batcher->CheckBatching() ? batcher : nullptr;
}

}  // namespace

HRESULT Drawable::IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                               vDrawableData*& data) {
  compilable = observable = false;
  data = nullptr;
  // With `checkRoot` the batcher stays in the composite and `data` remains null. Otherwise a new
  // batcher is handed out through `data`, and the composite isn't looked at.
  if (checkRoot) {
    QORCompDrawInformations* const composite = FindComposite(rep);
    compilable = observable = composite && rep.IsObservable() && NeedBatcher(rep, *composite);
  } else if (rep.IsAKindOf(QOR3DBagRep::ClassName())) {
    data = VisREAssemblyBatcher::CreateAndBatch(rep, {}, false);
    compilable = observable = data;
  }
  return compilable ? S_OK : E_FAIL;
}

HRESULT Drawable::GetNumberOfGeometries(QORRep& rep, DrawInfoLifecycle lifecycle, unsigned& count,
                                        const QOR4x4Matrix*& matrices, const QOR3DBoundingSphere*& spheres,
                                        vDrawableData*& data) {
  count = 0, matrices = nullptr, spheres = nullptr;
  if (lifecycle == KeptByCaller) {
    bool compilable, observable;
    // The result can be ignored, because on failure `data` stays null and the test below catches
    // it.
    if (!data) IsCompilable(rep, false, compilable, observable, data);
    const VisREAssemblyBatcher* const batcher = GetBatcher(data);
    if (!batcher) return E_FAIL;
    count = batcher->GetBatchCount();
    // These arrays belong to the batcher, so they are of use only as long as `data` lives.
    matrices = batcher->GetMatrices();
    spheres = batcher->GetSpheres();
    return S_OK;
  }
  QORCompDrawInformations* const composite = FindComposite(rep);
  VisREAssemblyBatcher* const batcher = composite ? NeedBatcher(rep, *composite) : nullptr;
  data = batcher;
  if (!batcher || !batcher->MapParts()) return E_FAIL;
  // Adds just the geometries that are not there yet, so repeated calls make no duplicates: with 3
  // in the composite and 5 batches, numbers 3 and 4 are added. Their draw information is null
  // until ComputeDrawInfo makes it.
  for (unsigned i = composite->GetNumSubGeom(); i < batcher->GetBatchCount(); ++i)
    composite->AddVDrawInformation(nullptr, batcher->GetMatrices()[i], batcher->GetSpheres()[i]);
  count = batcher->GetBatchCount();
  // Read after the loop, so that the lists include what it added.
  matrices = composite->GetMatrixList();
  spheres = composite->GetBoundingElementsList();
  return S_OK;
}

HRESULT Drawable::ComputeDrawInfo(QORRep& rep, unsigned geometry, vDrawInformation*& info) {
  info = nullptr;
  QORCompDrawInformations* const composite = FindComposite(rep);
  if (!composite || FAILED(composite->GetVDrawInformation(geometry, info))) return E_FAIL;
  // Made by an earlier call and kept in the composite.
  if (info) return S_OK;
  const auto factory = QORIBufferFactory::CreateFor(rep);
  if (!factory) return E_FAIL;
  const HRESULT result =
      ComputeDrawInfoWithFactory(rep, geometry, info, *factory, KeptByRep, composite->GetIDrawableData());
  // Stored only on success; after a failure the entry stays null and the next call tries again.
  return SUCCEEDED(result) ? composite->SetVDrawInformation(geometry, info) : result;
}

HRESULT Drawable::ComputeDrawInfoWithFactory(QORRep&, unsigned geometry, vDrawInformation*& info,
                                             BufferFactory& factory, DrawInfoLifecycle, vDrawableData* data) {
  VisREAssemblyBatcher* const batcher = GetBatcher(data);
  info = batcher ? batcher->GetBatchDrawInfo(geometry, factory) : nullptr;
  return info ? S_OK : E_FAIL;
}

HRESULT Drawable::GetGeomBE(QORRep& rep, unsigned geometry, QOR3DBoundingSphere& sphere) {
  const QORCompDrawInformations* const composite = FindComposite(rep);
  // The composite's count is the limit, so this fails for geometries that GetNumberOfGeometries
  // hasn't added yet.
  if (!composite || geometry >= composite->GetNumSubGeom()) return E_FAIL;
  sphere = composite->GetBoundingElementsList()[geometry];
  return S_OK;
}

HRESULT Drawable::EnumerateMaterials(QORRep& rep, MaterialEnumerator& enumerator) {
  const QORCompDrawInformations* const composite = FindComposite(rep);
  // Makes no batcher: if there is none yet, nothing is enumerated and the result is still S_OK.
  const VisREAssemblyBatcher* const batcher = composite ? GetBatcher(composite->GetIDrawableData()) : nullptr;
  if (batcher) batcher->EnumerateMaterials(enumerator);
  return S_OK;
}
