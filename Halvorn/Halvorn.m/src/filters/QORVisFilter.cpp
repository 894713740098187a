/*
 * Does the common work of a filter: it counts references, sends notifications and hands pushes,
 * visits, updates and streams on to the letter. Without a letter those calls do nothing, or answer
 * E_FAIL or false. A traversal pushes the filter, whose letter then acts on the render or visitor
 * and on the stack, and pops it afterwards. Derived classes change settings in the letter and then
 * notify through the sender. The update datum reaches the filter through its weak reference, so
 * either may go first.
 */
#include "filters/QORVisFilter.h"

#include <algorithm>
#include <atomic>

#include "System/QORHolder.h"
#include "System/QORNewOrThrow.h"
#include "filters/QORFilterNotification.h"
#include "filters/QORVisBeforeDrawData.h"
#include "filters/QORVisFilterAdapter.h"
#include "filters/VisClipPlaneDesc.h"
#include "filters/l_QORVisFilter.h"

namespace {

class UpdateData : public QORVisBeforeDrawData {
 public:
  // The filter holds a reference on this datum, so a counted reference back to the filter would be
  // a cycle that keeps both alive. Once the filter is gone, Run finds null and does nothing.
  explicit UpdateData(QORVisFilter& filter) : _filter(filter.GetWeakRef()) {}

  void Run() override {
    if (QORVisFilter* const filter = _filter->GiveFilter()) filter->Update();
  }

 private:
  const QORHolder<QORVisFilterWeakRef> _filter;
};

}  // namespace

void QORVisFilterWeakRef::Release() {
  if (--_references == 0) delete this;
}

QORVisFilter::QORVisFilter() : QORVisFilter(nullptr) {}

QORVisFilter::QORVisFilter(l_QORVisFilter* letter)
    : _letter(letter), _sender(QORNewOrThrow<QORFilterEventSender>(this)) {}

// Starts without a letter and lets SetLetter add a reference: the other constructor would take
// over one that the other filter still owns.
QORVisFilter::QORVisFilter(const QORVisFilter& other) : QORVisFilter(nullptr) {
  SetLetter(other._letter);
}

QORVisFilter& QORVisFilter::operator=(const QORVisFilter& other) {
  SetLetter(other._letter);
  return *this;
}

QORVisFilter::~QORVisFilter() {
  if (_updateData) _updateData->Release();
  // Whoever still holds the weak reference must read null from here on, so it is cleared before
  // the filter gives up its share of it.
  if (_weakRef) {
    _weakRef->KillRef();
    _weakRef->Release();
  }
  if (_letter) _letter->Release();
  _sender->Release();
}

// As this is noexcept, a null result makes the new expression yield null without running the
// constructor.
void* QORVisFilter::operator new(size_t size) noexcept {
  return VisSGAllocate<QORVisFilterAdapter<IVisSGFilter>>(size);
}

void QORVisFilter::operator delete(void* filter) {
  VisSGFree(filter);
}

void QORVisFilter::Release() {
  if (--_references == 0) delete this;
}

QORVisFilterWeakRef* QORVisFilter::GetWeakRef() {
  if (!_weakRef) _weakRef = new QORVisFilterWeakRef(this);
  _weakRef->AddRef();
  return _weakRef;
}

unsigned QORVisFilter::GetNewFilterID() {
  static constinit std::atomic<unsigned> _sVisFilterTypeCurrentID{21};  // those below are the library's
  return _sVisFilterTypeCurrentID++;
}

// GetFilterType is static, so this compares with 0 whatever the class of the object. An override
// compares its own number first and then asks its base: a QORVisFurtiveFilter says yes to 12 and
// to 0.
int QORVisFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType();
}

IVisSGObject* QORVisFilter::GetInterface() const {
  return VisSGInterfaceOf(this);
}

IVisSGFilter* QORVisFilter::GetIVisSGFilter() const {
  return static_cast<IVisSGFilter*>(GetInterface());
}

HRESULT QORVisFilter::QueryInterface(const GUID& iid, void** out) {
  IVisSGObject* const interface = out && iid == IID_IVisSGFilter ? GetInterface() : nullptr;
  // A failure leaves the caller's pointer as it was.
  if (!interface) return E_FAIL;
  interface->AddRef();
  *out = interface;
  return S_OK;
}

void QORVisFilter::Push(QORRepRender& render, QORVisFiltersStack& stack) {
  if (_letter) _letter->Push(render, stack);
}

void QORVisFilter::Pop(QORRepRender& render, QORVisFiltersStack& stack) {
  if (_letter) _letter->Pop(render, stack);
}

HRESULT QORVisFilter::Push(VisSGVisitor& visitor, QORVisFiltersStack& stack) {
  return _letter ? _letter->Push(visitor, stack) : E_FAIL;
}

HRESULT QORVisFilter::Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) {
  return _letter ? _letter->Pop(visitor, stack) : E_FAIL;
}

void QORVisFilter::Visit(VisSGFilterVisitor& visitor) const {
  if (_letter) _letter->Visit(visitor);
}

HRESULT QORVisFilter::Publish(QORVisPublisher& publisher) {
  if (!_letter) return E_FAIL;
  _letter->Publish(publisher);
  return S_OK;
}

void QORVisFilter::Update() {
  if (_letter) _letter->Update();
}

void QORVisFilter::ActivateAutomaticUpdate() {
  if (!_updateData) _updateData = new UpdateData(*this);
}

QORVisBeforeDrawData* QORVisFilter::GiveUpdateData() {
  return QORHold(_updateData).release();
}

void QORVisFilter::MergeClippingPlanes(VisClipPlaneDesc* destination, const VisClipPlaneDesc* source) {
  if (!destination || !source || destination->count < 0 || source->count < 0) return;
  const int room = VisClipPlaneDesc::MaxPlanes - destination->count;
  if (room <= 0) return;
  // The first flags stand for the whole set, but a cap belongs to its plane.
  destination->flags[0] |= source->flags[0] & ~VisClipPlaneDesc::Capped;
  // With room for 2 planes and 5 in the source, the first 2 go in and the other 3 are dropped.
  for (int i = 0; i < std::min(source->count, room); ++i) {
    const int place = destination->count++;
    std::copy_n(source->points[i], 3, destination->points[place]);
    std::copy_n(source->normals[i], 3, destination->normals[place]);
    destination->flags[place] = source->flags[i];
    destination->options[place] = source->options[i];
    destination->runIds[place] = -1;
  }
}

HRESULT QORVisFilter::Stream(QORStreamer& streamer, int withKind) {
  return _letter ? _letter->Stream(streamer, withKind) : E_FAIL;
}

void QORVisFilter::UnStream(QORStreamer& streamer) {
  if (_letter) _letter->UnStream(streamer);
}

void QORVisFilter::DesactivateStreaming() {
  if (_letter) _letter->DesactivateStreaming();
}

bool QORVisFilter::IsStreamingActive() const {
  return _letter && _letter->IsStreamingActive();
}

void QORVisFilter::SetLetter(l_QORVisFilter* letter) {
  if (letter == _letter) return;
  // The new letter gains its reference before the old one loses its own, in case the old letter
  // holds the last one on the new.
  if (letter) letter->AddRef();
  if (_letter) _letter->Release();
  _letter = letter;
}

void QORVisFilter::SendFilterNotification(QORFilterNotificationType type) {
  _sender->SendFilterNotification(type);
}

void QORVisFilter::NotifyChange() {
  SendFilterNotification(QORFilterModified);
}

HRESULT QORVisFilter::NotifyChange(HRESULT result) {
  // S_FALSE is a success too, and so notifies.
  if (SUCCEEDED(result)) NotifyChange();
  return result;
}
