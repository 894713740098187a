/*
 * Ends operations on an observer: the derived destructor lowers the depth and writes the dump,
 * then the base destructor flushes the deferred tasks. The dump thus shows the tree before those
 * tasks edit anything.
 */
#include "occurrence/VisSGOperationContext.h"

#include <cstdio>
#include <exception>

#include "occurrence/VisSGDumpCtx.h"
#include "occurrence/VisSGOccurrenceObserver.h"

VisSGOperationContext::~VisSGOperationContext() {
  // While an exception unwinds the stack no task is started from here; an exception leaving this
  // destructor would end the process.
  if (std::uncaught_exceptions() == 0) _observer.FlushDeferredTasks();
}

VisSGGraphOperation::VisSGGraphOperation(VisSGOccurrenceObserver& observer, const char* verb,
                                         const QORRep* rep, const char* preposition, const QORRep* parent)
    : VisSGOperationContext(observer), _verb(verb), _preposition(preposition), _rep(rep), _parent(parent) {
  ++observer._operationDepth;
}

VisSGGraphOperation::~VisSGGraphOperation() {
  VisSGOccurrenceObserver& observer = GetObserver();
  // Comes before the early return, since the depth must fall even when nothing is dumped.
  --observer._operationDepth;
  VisSGDumpCtx* const dump = observer.GetDumpCtx();
  if (!dump || !observer.HasRootRep()) return;
  char label[96];
  const void *const rep = _rep, *const parent = _parent;
  _preposition ? std::snprintf(label, sizeof label, "%s %p %s %p", _verb, rep, _preposition, parent)
               : std::snprintf(label, sizeof label, "%s %p", _verb, rep);
  dump->DumpRepHierarchy(observer, observer.GetRootRep());
  dump->DumpOccurenceHierarchy(observer);
  dump->FlushDump(label);
}
