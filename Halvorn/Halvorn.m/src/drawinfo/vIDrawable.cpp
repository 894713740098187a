/*
 * Holds the defaults of the drawable interface: a memento deletes itself with its last reference,
 * and building with a caller's factory fails unless a drawable overrides it.
 */
#include "drawinfo/vIDrawable.h"

QORImplementInterface(vIDrawable, "{90CB18EB-9EF0-44D4-A1E4-6FB2E64B0BB6}");

vIDrawable::BufferFactory::~BufferFactory() = default;
vIDrawable::BufferFactory::Memento::~Memento() = default;

void vIDrawable::BufferFactory::Memento::Release() {
  if (--_references == 0) delete this;
}

HRESULT vIDrawable::ComputeDrawInfoWithFactory(QORRep&, unsigned, vDrawInformation*&, BufferFactory&,
                                               DrawInfoLifecycle, vDrawableData*) {
  return E_FAIL;
}
