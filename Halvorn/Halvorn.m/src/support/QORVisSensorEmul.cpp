/*
 * Deletes an emulator on the release that finds its count at 1.
 */
#include "support/QORVisSensorEmul.h"

QORVisSensorEmul::~QORVisSensorEmul() = default;

void QORVisSensorEmul::Release() {
  if (_references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
}
