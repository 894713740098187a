#pragma once

#include "support/QORSupport.h"

// The support of renders that are built without one.
class QOR_EXPORT QORFallbackSupport : public QORSupport {
  QORDeclareClass;

  QORFallbackSupport(int width, int height, const void* device);
  QORFallbackSupport(const QORFallbackSupport& source);

  // The one of the process: 100 x 100 pixels, without a window.
  static const QORFallbackSupport& GetInstance();

 protected:
  ~QORFallbackSupport() override;
};
