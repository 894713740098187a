#pragma once

#include "System/QORBaseUnknown.h"

class QORUnicodeString;

// The base by which the object model knows the aspects of applications. The library has none.
class QOR_EXPORT QORVisAspect : public QORBaseUnknown {
  QORDeclareClass;

 protected:
  QORVisAspect(const QORUnicodeString&, const QORUnicodeString&) {}
};
