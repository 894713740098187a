/*
 * Refuses every interface query with a nulled result, and reports a destruction at a count other
 * than 1 when lifecycle checking is on.
 */
#include "base/QORVizBaseIUnknown.h"

#include "System/QORFatalError.h"
#include "base/QORVisBaseEnv.h"

QORImplementRootClass(QORVizBaseIUnknown);

HRESULT QORVizBaseIUnknown::QueryInterface(const IID&, void** out) {
  if (out) *out = nullptr;
  return E_FAIL;
}

void QORVizBaseIUnknown::DestroyedWhileHeld() {
  if (QORVisBaseEnv::GetCheckLifecycle() == 1) {
    QORFatalError("AssertionFailed:m_cRef == 1", nullptr, __FILE__, __LINE__);
  }
}
