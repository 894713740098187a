/*
 * Draws a rep that has at most one graphic primitive, on which it holds a reference. Assignment
 * and reading go through ReplacePrimitive, which swaps the pointer, tells of the change and
 * releases the old primitive. DrawShading leads to DrawPrimitive, which asks the render whether
 * the rep is drawable and, where a support clips by a box, whether the primitive reaches into it.
 */
#include "reps/QOR3DLeafRep.h"

#include <utility>

#include "adapters/VisSG3DNodeAdapter.h"
#include "adapters/VisSGLeafAdapter.h"
#include "graph/QORRepChange.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "render/QORRepRender.h"
#include "stream/QORStreamer.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

// A support cuts nothing of what shows on top of its main 3D viewpoint.
bool QORHasClippingBox(const QORRender& render) {
  // The cast at the end rests on the meta-class test before it, so their order matters.
  const QORSupport* const support = render.GetSupport();
  return support && support->GetBoxNbPlane() == 6 &&
         render.GetMetaObject()->IsAKindOf(QORRepRender::MetaObject()) &&
         QOR3DViewpoint::AsMain(static_cast<const QORRepRender&>(render).GetOuterViewpoint());
}

bool QORReachesClippingBox(QORRender& render, QORGraphicPrimitive& gp) {
  if (!gp.DetailCulling(&render)) return false;
  const auto* const edge = QORSysDynamicCast<QOR3DEdgeGP>(&gp);
  return !edge || !edge->IsSeam();
}

bool QORIsClippedAway(QORRender& render, const QOR3DBoundingSphere& sphere, QORGraphicPrimitive& gp) {
  return QORHasClippingBox(render) && !render.IsInside(sphere) && !QORReachesClippingBox(render, gp);
}

void QORFollowPoints(QOR3DRep& rep, const QORGraphicPrimitive* gp) {
  const float* points = nullptr;
  int count = 0, kind;
  QORSymbolType symbol;
  const auto* const face = QORSysDynamicCast<QOR3DFaceGP>(gp);
  const QORVizVertexBuffer* const vertices = face ? face->GetVertexBuffer() : nullptr;
  if (vertices && vertices->GetShareCount() == 1)  // others can't be edited
    points = vertices->GetVerticesReadOnly(), count = static_cast<int>(vertices->GetNumberOfVertices());
  else if (const auto* const line = QORSysDynamicCast<QOR3DLineGP>(gp))
    line->GetReadOnly(&points, &count, &kind);
  else if (const auto* const marker = QORSysDynamicCast<QOR3DMarkerGP>(gp))
    marker->GetReadOnly(&points, &count, &symbol);
  // Other primitives, and faces whose buffer is shared, arrive here with null and 0, so the rep is
  // still told that it has no points to follow.
  rep.FollowPoints(points, count);
}

QOR3DLeafRep::QOR3DLeafRep(const QOR3DLeafRep& source) : QOR3DRep(source), _gp(source._gp) {
  if (_gp) _gp->AddRef();
}

QOR3DLeafRep& QOR3DLeafRep::operator=(const QOR3DLeafRep& source) {
  if (this == &source) return *this;
  QOR3DRep::operator=(source);
  // ReplacePrimitive takes over a reference, so one is added first. If only these two reps hold
  // the same primitive, its count goes from 2 to 3 and back.
  if (source._gp) source._gp->AddRef();
  ReplacePrimitive(source._gp);
  return *this;
}

QOR3DLeafRep::~QOR3DLeafRep() {
  QORGraphicPrimitive::Destroy(_gp);
}

// As it is noexcept, a null from the allocator makes the new expression yield null without running
// a constructor.
void* QOR3DLeafRep::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGLeafAdapter<VisSG3DNodeAdapter<IVisSG3DPrimitiveIterator>>>(size);
}
void QOR3DLeafRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QOR3DLeafRep::QueryInterface(const IID& iid, void** out) {
  return QOR3DRep::QueryInterface(iid == IID_IVisSG3DPrimitiveIterator ? IID_IVisSGNode : iid, out);
}

IVisSG3DPrimitiveIterator* QOR3DLeafRep::GetIVisSG3DPrimitiveIterator() const {
  return static_cast<IVisSG3DPrimitiveIterator*>(GetInterface());
}

void QOR3DLeafRep::ReplacePrimitive(QORGraphicPrimitive* gp) {
  QORGraphicPrimitive* const old = std::exchange(_gp, gp);
  // Each pair is an address and a length of 0 or 1, so a missing primitive is an empty range. The
  // old one is released afterwards, as the change still refers to it.
  QORTellChange(*this, {&_gp, size_t{_gp != nullptr}}, {&old, size_t{old != nullptr}});
  QORGraphicPrimitive::Destroy(old);
}

void QOR3DLeafRep::DropDerived(bool isOtherShape) {
  QOR3DRep::DropDerived(isOtherShape);
  if (isOtherShape) QORFollowPoints(*this, _gp);
}

void QOR3DLeafRep::FetchContent() const {
  __builtin_prefetch(_gp);
}

void QOR3DLeafRep::DrawShading(QORRender& render, int) {
  // Passes 0 whatever the caller said, so that DrawPrimitive makes its sphere and clipping tests.
  if (render.ViewMode(~0)) DrawPrimitive(render, 0);
}

void QOR3DLeafRep::DrawPrimitive(QORRender& render, int inside) {
  if (!_gp) return;
  const bool isWanted = inside ? render.IsDrawable(GetRepGAS(), *this, nullptr)
                               : render.IsDrawable(GetRepGAS(), GetBoundingElement(), *this, nullptr) &&
                                     !QORIsClippedAway(render, GetSphere(), *_gp);
  if (isWanted) _gp->Draw(render);
}

void QOR3DLeafRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  QORPrimitiveStream::WriteOptional(streamer, _gp);
}

void QOR3DLeafRep::ReadRecord(QORStreamer& streamer, const QORMetaClass* meta) {
  QOR3DRep::UnStream(streamer);
  // Reads in the order of Stream, the base record first; the rep takes over the new primitive's
  // reference.
  ReplacePrimitive(QORPrimitiveStream::ReadOptional(streamer, meta));
}
