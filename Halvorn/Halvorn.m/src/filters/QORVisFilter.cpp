#include "filters/QORVisFilter.h"

#include <algorithm>
#include <atomic>

#include "filters/QORFilterNotification.h"
#include "filters/VisClipPlaneDesc.h"
#include "filters/l_QORVisFilter.h"

QORVisFilter::~QORVisFilter() {
  if (_letter) _letter->Release();
  if (_sender) _sender->Release();
}

void QORVisFilter::Release() {
  if (--_references == 0) delete this;
}

int QORVisFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType();
}

void QORVisFilter::Push(QORRepRender& render, QORVisFiltersStack& stack) {
  if (_letter) _letter->Push(render, stack);
}

void QORVisFilter::Pop(QORRepRender& render, QORVisFiltersStack& stack) {
  if (_letter) _letter->Pop(render, stack);
}

void QORVisFilter::MergeClippingPlanes(VisClipPlaneDesc* destination, const VisClipPlaneDesc* source) {
  if (!destination || !source || destination->count < 0 || source->count < 0) return;
  const int room = VisClipPlaneDesc::MaxPlanes - destination->count;
  if (room <= 0) return;
  destination->flags[0] |= source->flags[0];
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
  if (letter) letter->AddRef();
  if (_letter) _letter->Release();
  _letter = letter;
}

QORFilterEventSender* QORVisFilter::GetSender() {
  if (!_sender) _sender = new QORFilterEventSender(this);
  return _sender;
}

void QORVisFilter::SendFilterNotification(QORFilterNotificationType type) {
  if (_sender) _sender->SendFilterNotification(type);
}

unsigned QORVisFilter::NewFilterType() {
  static constinit std::atomic<unsigned> _sVisFilterTypeCurrentID{21};  // those below are the library's
  return _sVisFilterTypeCurrentID++;
}
