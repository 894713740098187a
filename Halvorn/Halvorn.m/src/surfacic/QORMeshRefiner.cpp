/*
 * Keeps the one mesh refiner or fitter of the process and packs what it produces. GetTool loads
 * the wanted kind on demand under a mutex, in place of one of the other kind, and InitRefiner then
 * sets its options. The RefineMesh with packed output calls the overload that an implementation
 * supplies, builds a temporary surfacic rep from the result and copies its primitives out. The
 * option and quality methods here are defaults that answer E_NOTIMPL.
 */
#include "surfacic/QORMeshRefiner.h"

#include <mutex>
#include <utility>

#include "Math/QORZRWDynamic.h"
#include "System/QORHolder.h"
#include "System/QORMutex.h"
#include "surfacic/QORRefinementLevel.h"
#include "surfacic/QORSurfacicRep.h"

constinit QORMeshRefiner* QORMeshRefiner::sRefiner = nullptr;

QORMeshRefiner* QORMeshRefiner::GetTool(bool fitter) {
  static constinit QORMutex mutex;
  const std::lock_guard lock(mutex);
  if (sRefiner && (sRefiner->CastToFitter() != nullptr) == fitter) return sRefiner;
  // The former tool goes before the load, so if no implementation is found there is none at all,
  // and the next call tries again.
  SetRefiner(nullptr);
  const QORZRWDynamic::Creator create =
      QORZRWDynamic::Load(fitter ? QORZRWDynamic::CreateFitter : QORZRWDynamic::CreateRefiner);
  if (!create) return nullptr;
  sRefiner = fitter ? static_cast<QORMeshFitter*>(create()) : static_cast<QORMeshRefiner*>(create());
  InitRefiner();
  return sRefiner;
}

QORMeshRefiner* QORMeshRefiner::GetRefiner() {
  return GetTool(false);
}

void QORMeshRefiner::SetRefiner(QORMeshRefiner* refiner) {
  // Setting the present tool again must do nothing, or it would be deleted while still in use. The
  // exchange stores the new one before the destructor of the former runs.
  if (refiner != sRefiner) delete std::exchange(sRefiner, refiner);
}

// The results are ignored, so an implementation may leave any of these options at E_NOTIMPL.
void QORMeshRefiner::InitRefiner() {
  constexpr unsigned Criterion = 3;
  if (!sRefiner) return;
  sRefiner->ActivateQualityCriterion(1);
  sRefiner->SelectQualityCriterion(Criterion);
  sRefiner->SetRefOption_MemOptim_VizVertexBuffer(1);
  sRefiner->SetOutputTraces(0);
  sRefiner->SetRefOption_MemOptim_NONUniformTess(0);
  if (!sRefiner->CastToFitter()) sRefiner->SetRefOption_UnflipControlPoints(1);
}

QORMeshRefiner::~QORMeshRefiner() = default;

QORMeshFitter* QORMeshRefiner::CastToFitter() {
  return nullptr;
}

// The body takes over a reference on each primitive, so one is made for it here and the level
// keeps its own.
static void AddToBody(const QORRefinementLevel& level, QORSurfacicRep& body) {
  for (unsigned i = 0; i < level.GetNbFaces(); ++i)
    body.AddGeomFace(QORHold(level.GetFace(i)).release(), nullptr);
  for (unsigned i = 0; i < level.GetNbEdges(); ++i) body.AddGeomEdge(QORHold(level.GetEdge(i)).release());
  // The casts between the two enums rely on these kinds having the same numbers in both. A null
  // primitive ends each kind.
  for (int type = 0; type < QORVizFace; ++type) {
    for (unsigned i = 0;
         QORGraphicPrimitive* const gp = level.GetPrimitive(static_cast<QORVizGeomType>(type), i); ++i)
      body.AddGeomElt(static_cast<QORGeomType>(type), QORHold(gp).release(), nullptr);
  }
}

static void AddPackedCopy(const QORGraphicPrimitive* gp, QORVizGeomType type, QORVizRefinementLevel& level) {
  int owned = 0;
  QORVizPrimitive* const packed = gp ? gp->GetVizPrimitive(owned) : nullptr;
  if (!packed) return;
  const QORHolder<QORVizPrimitive> copy(packed->Duplicate());
  level.AddPrimitive(type, copy.get());
  // GetVizPrimitive tells through `owned` whether its result must be released here. The level gets
  // a duplicate, so this doesn't affect it.
  if (owned) packed->Release();
}

// A surfacic rep that leaves its edit mode welds the vertices of its faces into one buffer.
static HRESULT Pack(const QORRefinementLevel& level, QORSurfacicRep& body, QORVizRefinementLevel& packed) {
  AddToBody(level, body);
  // This must come before the buffer and the primitives are read, because the shared buffer is
  // made here. Without faces there is nothing to weld.
  if (const HRESULT result = level.GetNbFaces() ? body.SetEditMode(0) : S_OK; FAILED(result)) return result;
  packed.SetVertexBuffer(body.GetVertexBuffer());
  for (int i = 0; i < body.GeomNumberOfFaces(); ++i) AddPackedCopy(body.GeomFace(i), QORVizFace, packed);
  for (int i = 0; i < body.GeomNumberOfEdges(); ++i) AddPackedCopy(body.GeomEdge(i), QORVizEdge, packed);
  for (int type = 0; type < QORVizFace; ++type) {
    for (int i = 0; const QORGraphicPrimitive* const gp = body.GeomElt(static_cast<QORGeomType>(type), i);
         ++i)
      AddPackedCopy(gp, static_cast<QORVizGeomType>(type), packed);
  }
  return S_OK;
}

// If packing fails, `data` may already hold a block from the refinement, which the caller still
// has to release.
HRESULT QORMeshRefiner::RefineMesh(unsigned option, unsigned level, const QORVizRefinementLevel& input,
                                   QORVizRefinementLevel& output, float& quality, void*& data, QORRep*& rep) {
  QORRefinementLevel refined;
  if (const HRESULT result = RefineMesh(option, level, input, refined, quality, data, rep); FAILED(result))
    return result;
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  if (!body) return E_OUTOFMEMORY;
  const HRESULT result = Pack(refined, *body, output);
  // The body served only to pack, so it ends on success and on failure alike.
  body->Destroy();
  return result;
}

HRESULT QORMeshRefiner::RefineMesh(unsigned, unsigned, const QORVizRefinementLevel&, QORRefinementLevel&,
                                   float&, void*&, QORRep*&) {
  return E_NOTIMPL;
}
HRESULT QORMeshRefiner::RefineMesh(unsigned, unsigned, const QORRefinementLevel&, QORRefinementLevel&, float&,
                                   void*&, QORRep*&) {
  return E_NOTIMPL;
}
HRESULT QORMeshRefiner::ActivateQualityCriterion(int) {
  return E_NOTIMPL;
}
HRESULT QORMeshRefiner::SelectQualityCriterion(unsigned) {
  return E_NOTIMPL;
}
HRESULT QORMeshRefiner::SetRefOption_MemOptim_NONUniformTess(int) {
  return E_NOTIMPL;
}
HRESULT QORMeshRefiner::SetRefOption_MemOptim_VizVertexBuffer(int) {
  return E_NOTIMPL;
}
HRESULT QORMeshRefiner::SetRefOption_UnflipControlPoints(int) {
  return E_NOTIMPL;
}
HRESULT QORMeshRefiner::SetOutputTraces(int) {
  return E_NOTIMPL;
}
HRESULT QORMeshRefiner::ComputeQuality(unsigned, const QORRefinementLevel&, float&) {
  return E_NOTIMPL;
}
HRESULT QORMeshRefiner::ComputeQuality(unsigned, const QORVizRefinementLevel&, float&) {
  return E_NOTIMPL;
}

// This ends a plain refiner if there is one, so pointers from GetRefiner are no longer valid
// afterwards.
QORMeshFitter* QORMeshFitter::GetFitter() {
  QORMeshRefiner* const tool = GetTool(true);
  return tool ? tool->CastToFitter() : nullptr;
}

// GetTool tells the two kinds apart by this answer being non-null.
QORMeshFitter* QORMeshFitter::CastToFitter() {
  return this;
}
HRESULT QORMeshFitter::SetUVBaseMeshFittingMode(int) {
  return E_NOTIMPL;
}
HRESULT QORMeshFitter::CreateUVBaseMesh(const QORRep*, float, int, QORRep*&) {
  return E_NOTIMPL;
}
