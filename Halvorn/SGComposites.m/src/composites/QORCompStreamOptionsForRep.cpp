/*
 * Lets a rep carry a streaming permission, under a process-wide switch that governs both the
 * placing of the composite and its lookup.
 */
#include "composites/QORCompStreamOptionsForRep.h"

#include <cstdlib>

#include "System/QORGetEnv.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGRingsOfReps.h"

bool QORCompStreamOptionsForRep::GetUseStreamOptionsForRep() {
  // Read once, at the first call; later changes to the variable have no effect.
  static const bool uses = [] {
    const char* const value = QORGetEnv("UseStreamOptionsForRep");
    // Unset means on. "0" switches off, and so does text without a leading number, for which atoi
    // gives 0.
    return !value || std::atoi(value) != 0;
  }();
  return uses;
}

QORTraitRawInfo QORCompStreamOptionsForRep::Trait() {
  constexpr GUID guid = QORMakeGuid("4A6E048F-BC09-4B93-8FE2-1860C07EBC13");
  return {guid, 20, GetUseStreamOptionsForRep() ? QORTraitRawInfo::Single : QORTraitRawInfo::Unplaced};
}

HRESULT QORCompStreamOptionsForRepDefaultImpl::SetAllowStreamingInQMV(bool allow) {
  if (allow == _allow) return S_FALSE;
  _allow = allow;
  return S_OK;
}

HRESULT GetStreamOptionsForRepFromRep(QORRep* rep, QORCompositeTPtr<QORCompStreamOptionsForRep>& options,
                                      bool create) {
  // A null rep passes this test, so the lookup below decides the answer for it.
  if (rep && !QORCompStreamOptionsForRep::GetUseStreamOptionsForRep()) return E_FAIL;
  return QORSGGetFromRep<QORSGCompositeRingDefaultImpl, QORCompStreamOptionsForRepDefaultImpl>(
      rep, QORSGContext::Other, options, create);
}
