/*
 * Keeps 2D primitives with their attributes in slots and draws all of them, or just those that a
 * path names. Slots() makes a short-lived view of the count and the storage. The editing methods
 * change the list through it first and call QORTellChange only if that worked, so whoever is told
 * finds the new state. The adapter offers adding primitives and setting the box through the scene
 * graph interfaces and passes both on to the rep.
 */
#include "twod/QOR2DCustomRep.h"

#include "adapters/VisSG2DNodeAdapter.h"
#include "graph/QORInsideHidden.h"
#include "graph/QORLastLink.h"
#include "graph/QORRepChange.h"
#include "graph/QORRepPath.h"
#include "primitives/QORGraphicPrimitive.h"
#include "primitives/QORPrimitiveStream.h"
#include "render/QORRender.h"

QORImplementClass(QOR2DCustomRep, QOR2DRep);

namespace {

// Primitives can only be added here; the rep takes over the reference of the caller.
class PrimitiveGroupAdapter : public VisSG2DNodeAdapter<IVisSG2DPrimitiveGroup> {
 public:
  HRESULT StartIteration(void*&) override { return E_NOTIMPL; }
  HRESULT GetNext(void*&, void*&) override { return E_NOTIMPL; }
  HRESULT EndIteration(void*&) override { return E_NOTIMPL; }
  HRESULT GetPrimitive(void*, IVisSGPrimitive*&) override { return E_NOTIMPL; }
  HRESULT GetPrimitiveAttribute(void*, _VisAttributeID, _VisDataType, void*) override { return E_NOTIMPL; }
  HRESULT AddPrimitive(IVisSGPrimitive* primitive, const QORGraphicAttributeSet& attributes) override {
    if (!primitive) return E_INVALIDARG;
    // The slots hold graphic primitives, so the interface is traced back to the one behind it;
    // without one nothing is added.
    QORGraphicPrimitive* const gp = VisSGGraphicPrimitiveOf(*primitive);
    return gp ? static_cast<QOR2DCustomRep*>(Rep())->AddGP(gp, attributes) : E_FAIL;
  }
  // Null is reported as a bad argument, and any other primitive as a plain failure.
  HRESULT RemovePrimitive(IVisSGPrimitive* primitive) override { return primitive ? E_FAIL : E_INVALIDARG; }
  HRESULT SetBoundingElement(const QOR2DBoundingBox& box) override {
    static_cast<QOR2DRep*>(Rep())->SetBoundingElement(box);
    return S_OK;
  }
};

}  // namespace

QOR2DCustomRep::QOR2DCustomRep() {
  GetBox().SetInfinite();
}

QOR2DCustomRep::~QOR2DCustomRep() {
  Slots().ReleaseAll();
}

QOR2DCustomRep* QOR2DCustomRep::CreateRep() {
  return new QOR2DCustomRep;
}

QOR2DCustomRep* QOR2DCustomRep::CreateRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes) {
  QOR2DCustomRep* const rep = new QOR2DCustomRep;
  // The class's operator new is noexcept, so `new` may yield null without running the constructor.
  // A primitive that AddGP refuses still leaves the caller with a rep, an empty one.
  if (rep) rep->AddGP(gp, attributes);
  return rep;
}

void* QOR2DCustomRep::operator new(size_t size) noexcept {
  return VisSGAllocate<PrimitiveGroupAdapter>(size);
}
void QOR2DCustomRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QOR2DCustomRep::QueryInterface(const IID& iid, void** out) {
  // Both ids of the primitive group, for adding and for iterating, are asked of the base as the
  // node.
  const bool isOwn = iid == IID_IVisSG2DPrimitiveGroup || iid == IID_IVisSG2DPrimitiveIterator;
  return QOR2DRep::QueryInterface(isOwn ? IID_IVisSGNode : iid, out);
}

IVisSG2DPrimitiveGroup* QOR2DCustomRep::GetIVisSG2DPrimitiveGroup() const {
  return static_cast<IVisSG2DPrimitiveGroup*>(GetInterface());
}

void QOR2DCustomRep::Destroy() {
  // QOREndContent gets the release as a callback, and its answer decides whether the base is
  // destroyed as well.
  if (QOREndContent(*this, [this] { Slots().ReleaseAll(); })) QOR2DRep::Destroy();
}

void QOR2DCustomRep::Stream(QORStreamer& streamer, int) {
  QOR2DRep::Stream(streamer, 0);
  QORPrimitiveStream::Write(streamer, Slots().GetAll());
}
void QOR2DCustomRep::UnStream(QORStreamer& streamer) {
  QOR2DRep::UnStream(streamer);
  QORPrimitiveStream::Read(streamer, Slots());
}

HRESULT QOR2DCustomRep::AddGP(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes) {
  const QORGraphicAttributeSet* const own = &attributes;
  // The slots add arrays, so the primitive and its attributes go in as arrays of one.
  if (!Slots().Add(&gp, &own, 1)) return E_FAIL;
  QORTellChange(*this, {&gp, 1}, {});
  return S_OK;
}

HRESULT QOR2DCustomRep::RemoveGP(QORGraphicPrimitive* gp) {
  if (!Slots().Remove(gp)) return E_FAIL;
  // The slot's reference is the caller's again by now, which keeps the primitive alive while the
  // change is told.
  QORTellChange(*this, {}, {&gp, 1});
  return S_OK;
}

HRESULT QOR2DCustomRep::Modify(QORGraphicPrimitive* oldGP, QORGraphicPrimitive* newGP,
                               const QORGraphicAttributeSet* attributes) {
  if (!Slots().Replace(oldGP, newGP, attributes)) return E_FAIL;
  // What came is named before what went, the reverse of this method's own parameters.
  QORTellChange(*this, {&newGP, 1}, {&oldGP, 1});
  return S_OK;
}

int QOR2DCustomRep::GetGPSize() const {
  return _count;
}
QORGraphicPrimitive* QOR2DCustomRep::GetGP(int index) const {
  return Slots().GetGP(index);
}
QORGraphicPrimitive* QOR2DCustomRep::GetGeomElement(int index) {
  return GetGP(index);
}
int QOR2DCustomRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  // With the same primitive in slots 0 and 2 this gives 0, whereas RemoveGP and Modify would work
  // on 2.
  return Slots().FindFirst(gp);
}

HRESULT QOR2DCustomRep::GetAttribut(int index, QORGraphicAttributeSet& attributes) const {
  attributes = Slots().GetAttributes(index);
  return S_OK;
}

HRESULT QOR2DCustomRep::SetAttribut(int index, const QORGraphicAttributeSet& attributes) {
  // The change is told only when the slots report one; the result is S_OK either way.
  if (Slots().SetAttributes(index, attributes)) QORTellChange(*this, QORChange::PrimitiveLooks);
  return S_OK;
}

// Drawing.

void QOR2DCustomRep::DrawGP(QORRender& render, int index) const {
  // DrawPath passes indices from the path, and nothing ties those to the present list, hence the
  // test of the range.
  if (index < 0 || index >= _count) return;
  const QORGPSlot slot = Slots()[index];  // a callback may change the rep
  if (render.IsDrawable(slot.attributes, index) && !(render.IsShowSpace() && slot.attributes.GetShowMode()))
    slot.gp->Draw(render);
}

void QOR2DCustomRep::DrawShading(QORRender& render, int inside) {
  if (!OkToDraw(render, inside)) return;
  // The count is read again in each round, since a callback during the drawing may have shortened
  // the list.
  for (int i = 0; i < _count; ++i) DrawGP(render, i);
}

void QOR2DCustomRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  // Outside the drawn space the rep still goes on if the render highlights what is hidden.
  if (IsFiltered() || !(QORIsInDrawnSpace(GetRepGAS(), render) || HighlightsHidden(render))) return;
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context) && OkToDraw(render, inside)) {
    const int inheritance = GetPathInheritance();
    render.InheritAttributes(&GetRepGAS(), inheritance);
    const list<int>& subElements = path.GetSubElementList();
    for (int i = 0; i < subElements.Size(); ++i) DrawGP(render, *subElements[i]);
    // Runs only if the path names no elements. With elements 2 and 5 the loop above draws these
    // two and this one nothing.
    for (int i = 0; subElements.Size() == 0 && i < _count; ++i) DrawGP(render, i);
    if (inheritance) render.InheritAttributes(&GetRepGAS(), QOREndInheritance(inheritance));
  }
  // Closes DrawRepresentation even when that declined or OkToDraw failed.
  render.EndDrawRepresentation(*this, context);
}
