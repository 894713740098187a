#pragma once

#include "System/QORListVal.h"

class QORVisStyle;

// Builds the predefined styles, and lists them for the choices that applications offer.
class QOR_EXPORT QORVisStyleFactory {
 public:
  QORVisStyleFactory() = delete;

  // With a reference for the caller; null for any other identifier.
  static QORVisStyle* Create(const QORString& id);
  // The context "Visu" has none, all others have the same.
  static const QORListValQORString& GetPredefinedList(const QORString& context);

 private:
  static const QORListValQORString& Init();
};
