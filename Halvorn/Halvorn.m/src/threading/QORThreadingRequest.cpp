/*
 * Gives each request the next number from an atomic counter, and lets the steps around Run succeed
 * without doing anything by default.
 */
#include "threading/QORThreadingRequest.h"

QORImplementClass(QORThreadingRequest, QORBaseUnknown);

constinit std::atomic<unsigned> QORThreadingRequest::sNextRequestID{0};

QORThreadingRequest::QORThreadingRequest() : _id(sNextRequestID++) {}

HRESULT QORThreadingRequest::Begin() {
  return S_OK;
}
HRESULT QORThreadingRequest::Cancel(Stage) {
  return S_OK;
}
HRESULT QORThreadingRequest::End() {
  return S_OK;
}
void QORThreadingRequest::Failed(Stage) {}
