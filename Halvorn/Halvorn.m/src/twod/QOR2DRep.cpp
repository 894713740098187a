/*
 * Holds the bounding box of a 2D rep, answers for its 2D node interface, and writes and reads its
 * common state. OkToDraw culls by this box, or by a kept one when some content is hidden.
 * Assignment, SetInvalid and SetBoundingElement call InvalidateHolders after they change the box;
 * AddBoundingElement and UnStream don't.
 */
#include "twod/QOR2DRep.h"

#include "Engine/VisSGTypes.h"
#include "adapters/VisSG2DNodeAdapter.h"
#include "render/QORRender.h"
#include "serialization/QORSGSerializationScope.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR2DRep, QORRep);

namespace {

// A 2D node of no particular kind shows nothing but its box.
class PlainAdapter final : public VisSG2DNodeAdapter<IVisSG2DNode> {
 public:
  HRESULT GetNextParent(void*&, IVisSGNode*& parent) override {
    parent = nullptr;
    return E_FAIL;
  }
  HRESULT GetAttribute(_VisAttributeID, _VisDataType, void*) override { return E_INVALIDARG; }
  HRESULT SetAttribute(_VisAttributeID, _VisDataType, void*) override { return E_INVALIDARG; }
};

}  // namespace

QOR2DRep::QOR2DRep(QORModelIdentificator& identificator, void* unused) : QORRep(identificator, unused) {}
QOR2DRep::~QOR2DRep() = default;

QOR2DRep& QOR2DRep::operator=(const QOR2DRep& source) {
  QORRep::operator=(source);
  _box = source._box;
  InvalidateHolders();
  return *this;
}

QOR2DRep* QOR2DRep::CreateRep() {
  return new QOR2DRep;
}

// Being noexcept, it may return null; the new expression then skips the constructor and CreateRep
// returns null.
void* QOR2DRep::operator new(size_t size) noexcept {
  return VisSGAllocate<PlainAdapter>(size);
}
void QOR2DRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QOR2DRep::QueryInterface(const IID& iid, void** out) {
  // The 2D interface is asked for under the plain node's IID, as one object answers both.
  return QORRep::QueryInterface(iid == IID_IVisSG2DNode ? IID_IVisSGNode : iid, out);
}

IVisSG2DNode* QOR2DRep::GetIVisSG2DNode() const {
  return static_cast<IVisSG2DNode*>(GetInterface());
}

QORBoundingElement* QOR2DRep::GetBoundingCube() {
  return &_box;
}

int QOR2DRep::IsInvalid() {
  return _box.IsInvalid();
}

void QOR2DRep::SetInvalid() {
  // A box that is already invalid ends it here, so the holders aren't told again.
  if (_box.IsInvalid()) return;
  _box.SetInvalid();
  InvalidateHolders();
}

void QOR2DRep::ComputeBoundingElement(int) {
  _box.SetValid();
}

void QOR2DRep::SetBoundingElement(const QOR2DBoundingBox& box) {
  KeepBounds(nullptr, nullptr);
  _box = box;
  InvalidateHolders();
}

void QOR2DRep::AddBoundingElement(const QOR2DBoundingBox& box) {
  _box += box;
  if (!HasHiddenContent()) return;
  // With hidden content, GetBoundsOf and GetBoundsFor answer from these two boxes and not from
  // _box, so they have to grow as well.
  for (const QORContent content : {QORContent::Shown, QORContent::Whole}) GetKeptBox(content) += box;
}

int QOR2DRep::OkToDraw(QORRender& render, int& inside) {
  const QORGraphicAttributeSet& attributes = GetRepGAS();
  const QOR2DBoundingBox& box = GetBoundsFor(render);
  // Below a parent that lies whole in the view the box needs no view test, only the size test.
  if (inside) return render.IsDrawable(attributes, *this, nullptr) && !render.IsToSmall(box);
  if (!render.IsDrawable(attributes, box, *this) || render.IsToSmall(box)) return 0;
  inside = render.IsInside(box);
  return 1;
}

void QOR2DRep::Stream(QORStreamer& streamer, int) {
  streamer.WriteUInt(GetInheritanceMode());
  streamer.WriteAttribute(GetRepGAS());
  QOR2DBoundingBox box = _box;
  // Only the copy becomes invalid; the rep that is written keeps its bounds.
  if (QORSGSerializationScope::NewBounds::AreWanted()) box.SetInvalid();
  box.Stream(streamer, 0);
}

void QOR2DRep::UnStream(QORStreamer& streamer) {
  // Reads in the order of Stream: inheritance mode, attributes, box.
  unsigned mode;
  streamer.ReadUInt(mode);
  SetAttribute(VisAttributeID_RepValue, VisDataType_UInt32, &mode);
  QORGraphicAttributeSet attributes;
  streamer.ReadAttribute(attributes);
  SetGraphicAttributeSet(attributes);
  _box.UnStream(streamer);
}
