/*
 * Lets paths and handles remember a rep without keeping it alive, through a counted object that
 * both sides know. SetRep moves that object from a rep to its successor, so those who remembered
 * the first then find the second. LockRep turns it into a real reference, and QORRep_WR does the
 * counting for members.
 */
#include "graph/QORRepWeakRef.h"

#include <mutex>

#include "System/QORMutex.h"
#include "base/QORVizAllocator.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORRep.h"

using Lock = std::lock_guard<QORMutex>;

void QORRepWeakRef::Release() {
  // It lies in the pool of the scene, as its rep.
  if (_count.fetch_sub(1, std::memory_order_acq_rel) == 1) QORVizAllocator::PermanentDeallocate(this);
}

void QORRepWeakRef::SetRep(QORRep* rep) {
  const Lock lock(Mutex());
  QORRep* const former = GiveRep();
  for (QORRep* const one : {former, rep})
    if (one) one->MakeAttachments();  // there may be no memory: then all stays as it is
  if (former) former->SetWeakRef(nullptr);
  _rep = rep;
  if (rep) rep->SetWeakRef(this);
  QORGraphRevision::WeakReferences.Change();
  QORGraphRevision::Successions.Change();
}

QORRepWeakRef* QORRepWeakRef::Find(const QORRep& rep) {
  return rep.FindWeakRef();
}

QORRep* QORRepWeakRef::LockRep() const {
  // The lock spans the read and the raising of the count; otherwise another thread could destroy
  // the rep between the two.
  const Lock lock(Mutex());
  QORRep* const rep = GiveRep();
  return rep && rep->AddRefIfAlive() ? rep : nullptr;
}

QORRep_WR::QORRep_WR(QORRep* rep) : _ref(rep ? rep->GetRepWeakRef() : nullptr) {}

QORRep_WR& QORRep_WR::operator=(const QORRep_WR& other) {
  // Adding before releasing keeps self-assignment sound: with a count of 1, the opposite order
  // would free the object that is about to be shared.
  if (other._ref) other._ref->AddRef();
  if (_ref) _ref->Release();
  _ref = other._ref;
  return *this;
}

QORRep_WR& QORRep_WR::operator=(QORRep* rep) {
  return *this = QORRep_WR(rep);
}

bool QORRep_WR::operator!() const {
  const QORRep* const rep = GiveRep();
  return !rep || rep->IsNull();
}

bool QORRep_WR::operator==(QORRep* rep) const {
  return _ref ? rep && GiveRep() == rep : !rep;
}
