#include "composites/QORCompAlternateRep.h"

#include "rep/QORRep.h"

void QORCompAlternateRepImpl::SetAlternateRep(QORRep* rep) {
  if (rep == _rep) return;
  if (rep) rep->AddRef();
  if (QORRep* const previous = std::exchange(_rep, rep)) previous->Release();
}
