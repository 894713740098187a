#pragma once

#include "System/QORBaseUnknown.h"

// A piece of work for the library's threads, given to a QORThreadingClient. Only Run is called on a worker;
// all else on the main thread. After Begin, a request ends in End, in Cancel or in Failed; Failed also
// follows an End or a Cancel that fails.
class QOR_EXPORT QORThreadingRequest : public QORBaseUnknown {
  QORDeclareClass;

  enum Stage : int { AtBegin = 0, AtRun = 1, AtEnd = 2, AtCancel = 3 };

  QORThreadingRequest();
  unsigned GetRequestID() const { return _id; }

  virtual HRESULT Begin();
  // AtBegin when it never ran, AtRun when it has.
  virtual HRESULT Cancel(Stage stage);
  // An exception counts as a failure.
  virtual HRESULT Run() = 0;
  virtual HRESULT End();
  virtual void Failed(Stage stage);

 private:
  static std::atomic<unsigned> sNextRequestID;

  unsigned _id;
};
