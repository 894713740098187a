#pragma once

#include "System/QORBaseUnknown.h"

// Base of what a publisher tells its subscribers. It may live on the stack for the time of the dispatch.
class QOR_EXPORT QORNotification : public QORBaseUnknown {
  QORDeclareClass;
};
