/*
 * Queues the requests of one client and sends its events. AddRequest has the services begin a
 * request, then puts it in _waiting, from which GetNextRequest hands it out to be run. The
 * services report its begin through BeginRequest and its end through EndRequest, CancelRequest or
 * FailRequest; _running counts those in between, and when it falls to zero the totals go out as
 * one event. _mutex guards only _waiting.
 */
#include "threading/QORThreadingClient.h"

#include <unordered_set>
#include <utility>

#include "threading/QORThreadingServices.h"

QORImplementClass(QORThreadingNotification, QORNotification);
QORImplementClass(QORListCompletedNotification, QORNotification);
QORImplementClass(QORThreadingClient, QORCallbackManager);
QORImplementEvent(QORThreadingClient, ON_REQUEST_STARTED);
QORImplementEvent(QORThreadingClient, ON_REQUEST_COMPLETED);
QORImplementEvent(QORThreadingClient, ON_REQUEST_FAILED);
QORImplementEvent(QORThreadingClient, ON_REQUEST_CANCELED);
QORImplementEvent(QORThreadingClient, ON_REQUEST_LIST_COMPLETED);

QORThreadingClient::QORThreadingClient(Priority priority)
    : _priority(priority), _services(QORThreadingServices::GetInstance()) {
  _services->RegisterClient(this);
}

QORThreadingClient::~QORThreadingClient() {
  // Set before the cancellation: handlers can then add nothing, and KeepAlive takes no reference
  // on an object being destroyed.
  _isDying = true;
  CancelAllPendingJobs(1);
  _services->UnregisterClient(this);
}

int QORThreadingClient::AddRequest(QORThreadingRequest* request) {
  const auto alive = KeepAlive();
  if (_isDying || !_services->AddRequest(this, request)) return 0;
  Queue(request);
  return 1;
}

void QORThreadingClient::Queue(QORThreadingRequest* request) {
  {
    const std::lock_guard lock(_mutex);
    _waiting.push_back(request);
  }
  // Called without _mutex: the services lock their own mutex first and then this one, so the
  // opposite order could deadlock.
  _services->WorkHasCome();
}

void QORThreadingClient::SetRequestList(const list<QORThreadingRequest>& requests) {
  const auto alive = KeepAlive();
  const Requests former = TakeRequests();
  // With A, B, C waiting, the list C, D, C queues C again without a new Begin, adds D, skips the
  // second C and cancels A and B.
  std::unordered_set<QORThreadingRequest*> leftOut(former.begin(), former.end()), seen;
  for (QORThreadingRequest* const request : requests) {
    if (!seen.insert(request).second) continue;
    if (leftOut.erase(request)) {
      Queue(request);
    } else if (!_services->HasStarted(request)) {
      // Not reached for a request that runs or whose end is still to be told, as it would begin
      // twice.
      AddRequest(request);
    }
  }
  // Goes through the former queue, as the set has no order, so cancellations come in the order of
  // waiting.
  for (QORThreadingRequest* const request : former) {
    if (leftOut.contains(request)) QORThreadingServices::CancelWaiting(*this, request);
  }
}

QORThreadingRequest* QORThreadingClient::GetNextRequest() {
  const std::lock_guard lock(_mutex);
  if (_waiting.empty()) return nullptr;
  QORThreadingRequest* const first = _waiting.front();
  _waiting.pop_front();
  return first;
}

QORThreadingClient::Requests QORThreadingClient::TakeRequests() {
  const std::lock_guard lock(_mutex);
  return std::exchange(_waiting, {});
}

int QORThreadingClient::GetNbRequests() const {
  const std::lock_guard lock(_mutex);
  return static_cast<int>(_waiting.size());
}

void QORThreadingClient::CancelAllPendingJobs(int wait, void* unused) {
  _services->CancelAllPendingJobs(wait, this, unused);
}

void QORThreadingClient::WaitForCompletion() {
  const auto alive = KeepAlive();
  _services->WaitUntilStarted(*this);
  if (QORThreadingServices::TKZMode()) QORThreadingServices::TKZPumpMessages();
}

void QORThreadingClient::Tell(const char* event, QORThreadingRequest* request) {
  QORThreadingNotification notification(request);
  DispatchCallbacks(event, &notification, this);
}

// Counted first: the list is not complete when a handler cancels all others.
void QORThreadingClient::BeginRequest(QORThreadingRequest* request) {
  ++_running;
  Tell(ON_REQUEST_STARTED(), request);
}

void QORThreadingClient::Finish(const char* event, QORThreadingRequest* request, int& count) {
  Tell(event, request);
  ++count;
  // Three requests begun together, of which one fails, bring the count from 3 to 0 at the third
  // end, and ListCompleted then reports 2, 1 and 0.
  if (--_running == 0) ListCompleted();
}

void QORThreadingClient::EndRequest(QORThreadingRequest* request) {
  Finish(ON_REQUEST_COMPLETED(), request, _completed);
}
void QORThreadingClient::CancelRequest(QORThreadingRequest* request) {
  Finish(ON_REQUEST_CANCELED(), request, _canceled);
}
void QORThreadingClient::FailRequest(QORThreadingRequest* request, QORThreadingRequest::Stage) {
  Finish(ON_REQUEST_FAILED(), request, _failed);
}

// A handler may begin the next list.
void QORThreadingClient::ListCompleted() {
  QORListCompletedNotification counts(std::exchange(_completed, 0), std::exchange(_failed, 0),
                                      std::exchange(_canceled, 0));
  DispatchCallbacks(ON_REQUEST_LIST_COMPLETED(), &counts, this);
}
