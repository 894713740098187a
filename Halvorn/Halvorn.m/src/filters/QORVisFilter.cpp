#include "filters/QORVisFilter.h"

#include "filters/QORFilterNotification.h"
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
