#pragma once

#include "System/QORBaseUnknown.h"

// For hosts that put off reading the materials of a stream. This library only declares it.
class QOR_EXPORT QORIMaterialUnstreamRequestHandler : public QORBaseUnknown {
  QORDeclareClass;

  virtual HRESULT AddRequest() = 0;
  virtual HRESULT ProcessRequests() = 0;
};
