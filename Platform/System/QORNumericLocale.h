#pragma once

#include <locale.h>

#include "System/QORExport.h"

// While it lives, this thread formats and reads numbers with ".", whatever the user's locale; other threads
// are not affected. std::to_chars and std::from_chars do not need it.
class QOR_EXPORT QORNumericLocaleC {
 public:
  QORNumericLocaleC();
  ~QORNumericLocaleC();
  QORNumericLocaleC(const QORNumericLocaleC&) = delete;
  QORNumericLocaleC& operator=(const QORNumericLocaleC&) = delete;

 private:
  locale_t _former;
  locale_t _numeric;
};
