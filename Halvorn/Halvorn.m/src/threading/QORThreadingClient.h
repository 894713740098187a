#pragma once

#include <deque>
#include <mutex>

#include "System/QORCallbackManager.h"
#include "System/QORHolder.h"
#include "System/list.h"
#include "threading/QORThreadingRequest.h"

class QORThreadingServices;

// What comes with the events of one request.
class QOR_EXPORT QORThreadingNotification : public QORNotification {
  QORDeclareClass;

  explicit QORThreadingNotification(QORThreadingRequest* request) : _request(request) {}
  QORThreadingRequest* GetRequest() const { return _request; }

 private:
  QORThreadingRequest* _request;
};

// How the requests ended since the client last had none.
class QOR_EXPORT QORListCompletedNotification : public QORNotification {
  QORDeclareClass;

  QORListCompletedNotification(int completed, int failed, int canceled)
      : _completed(completed), _failed(failed), _canceled(canceled) {}
  int GetNbCompleted() const { return _completed; }
  int GetNbFailed() const { return _failed; }
  int GetNbCanceled() const { return _canceled; }

 private:
  int _completed, _failed, _canceled;
};

// A queue of requests for the library's threads, which start them in order. It belongs to the main thread,
// and tells there, through its events, how each has ended.
//
// A client that dies waits for its running requests and cancels the others. A derived class whose members
// these use calls CancelAllPendingJobs(1) in its own destructor.
class QOR_EXPORT QORThreadingClient : public QORCallbackManager {
  QORDeclareClass;

  // No request starts while a client of a higher priority has one waiting.
  enum Priority : int { Low = 0, Normal = 1, High = 2 };

  explicit QORThreadingClient(Priority priority = Normal);
  ~QORThreadingClient() override;
  Priority GetPriority() const { return _priority; }

  // Takes over the reference, unless it answers 0: when the request's Begin fails, or the client is dying.
  int AddRequest(QORThreadingRequest* request);
  // Makes these the waiting requests, in this order: new ones are added, those left out are cancelled.
  void SetRequestList(const list<QORThreadingRequest>& requests);
  // Takes out the first one that waits, with its reference; null for none.
  QORThreadingRequest* GetNextRequest();
  // Those that wait, and all whose end has not been told yet.
  int GetNbRequests() const;
  int GetNbRunningRequests() const { return _running; }

  // See QORThreadingServices::CancelAllPendingJobs.
  void CancelAllPendingJobs(int wait, void* unused = nullptr);
  // Until no request waits any more; the last ones may still run then. Without workers it runs them itself.
  void WaitForCompletion();

  static const char* ON_REQUEST_STARTED();
  static const char* ON_REQUEST_COMPLETED();
  static const char* ON_REQUEST_FAILED();
  static const char* ON_REQUEST_CANCELED();
  static const char* ON_REQUEST_LIST_COMPLETED();

  // The services call these; they send the events and count. An override calls the one here.
  virtual void BeginRequest(QORThreadingRequest* request);
  virtual void EndRequest(QORThreadingRequest* request);
  virtual void CancelRequest(QORThreadingRequest* request);
  virtual void FailRequest(QORThreadingRequest* request, QORThreadingRequest::Stage stage);
  virtual void ListCompleted();

 private:
  friend class QORThreadingServices;
  using Requests = std::deque<QORThreadingRequest*>;

  // A handler of an event may give back the last reference.
  QORHolder<QORThreadingClient> KeepAlive() { return _isDying ? nullptr : QORHold(this); }
  void Queue(QORThreadingRequest* request);
  Requests TakeRequests();
  void Tell(const char* event, QORThreadingRequest* request);
  void Finish(const char* event, QORThreadingRequest* request, int& count);

  const Priority _priority;
  const QORHolder<QORThreadingServices> _services;
  mutable std::mutex _mutex;  // of the waiting requests
  Requests _waiting;
  int _running = 0, _completed = 0, _failed = 0, _canceled = 0;
  bool _isDying = false;
};
