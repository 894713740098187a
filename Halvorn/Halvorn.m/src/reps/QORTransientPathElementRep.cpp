/*
 * Adds a class of its own to path elements; building and drawing are those of the base.
 */
#include "reps/QORTransientPathElementRep.h"

QORImplementClass(QORTransientPathElementRep, QORVizBasePathElementRep);

QORTransientPathElementRep::~QORTransientPathElementRep() = default;

QORTransientPathElementRep* QORTransientPathElementRep::CreateRep(QORRepPath* path, int elementTypeFlag) {
  return new QORTransientPathElementRep(path, elementTypeFlag);
}
