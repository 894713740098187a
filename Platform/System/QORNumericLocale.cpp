#include "System/QORNumericLocale.h"

// Only the numeric category changes: a new locale takes the others from the thread's present one.
QORNumericLocaleC::QORNumericLocaleC()
    : _former(uselocale(nullptr)), _numeric(newlocale(LC_NUMERIC_MASK, "C", duplocale(_former))) {
  uselocale(_numeric);
}

QORNumericLocaleC::~QORNumericLocaleC() {
  uselocale(_former);
  if (_numeric) freelocale(_numeric);
}
