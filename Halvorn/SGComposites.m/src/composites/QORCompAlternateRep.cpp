/*
 * Swaps the alternate rep, taking the new reference before it releases the old one.
 */
#include "composites/QORCompAlternateRep.h"

#include "surfacic/QORSurfacicRep.h"

void QORCompAlternateRepImpl::SetAlternateRep(QORSurfacicRep* rep) {
  if (rep == _rep) return;
  if (rep) rep->AddRef();
  if (QORSurfacicRep* const previous = std::exchange(_rep, rep)) previous->Release();
}
