// The components that are attached to a rep.
#include "composites/QORSGCompositeRing.h"
#include "drawinfo/vDrawInformation.h"
#include "graph/QOREditWatch.h"
#include "graph/QORRep.h"
#include "graph/QORRepDrawInfoServices.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "picking/QORNearElements.h"

void QORRep::SetCompositeRing(QORSGCompositeRing* ring) {
  QORSGCompositeRing* const attached = GetCompositeRing();
  // Also covers null for a rep without a ring, so attached is not null in the branch below.
  if (ring == attached) return;
  if (!ring) {
    // The rep lets go of the pointer first, so it no longer leads to a ring that Release may end.
    AttachRing(nullptr);
    attached->SetAssociation(nullptr, QORAssociateChain);
    attached->Release();
    return;
  }
  // Keeps the ring alive if leaving its old chain gives up the last reference.
  const QORSGCompositeRing::Ptr hold(ring);
  ring->RemoveFromChain();
  ring->SetRep(this);
  if (attached) {
    attached->AddToChain(hold);
  } else {
    // The rep's own reference, given back by Release above. A further ring joins the chain
    // instead, and the first stays the head.
    ring->AddRef();
    AttachRing(ring);
  }
}

// With three parents and pointers of 8 bytes, mode 2 gives 24, mode 1 gives 128 + 24 plus the
// ring, mode 0 leaves out the 128, and mode 3 gives just that.
unsigned QORRep::GetSizeInBytes(int mode) {
  constexpr unsigned object = 128;  // what a rep is accounted with, whatever it takes
  if (mode == 3) return object;
  const unsigned lists = GetParentList() ? sizeof(QORRep*) * GetNbParents() : 0;
  if (mode == 2) return lists;
  QORSGCompositeRing* const ring = GetCompositeRing();
  return (mode == 0 ? 0 : object) + lists + (ring ? ring->GetSizeInBytes(mode) : 0);
}

void QORRep::ClearDrawInformation(unsigned unused) {
  ClearDrawInformation(unused, true);
}

void QORRep::ClearDrawInformation(unsigned, bool touched) {
  QORNearElements::Forget(this);
  QOREditWatch::Tell(*this);
  QOROnStackBorrowPtr<QORCompDrawInformations> informations;
  vDrawInformation* const info = QORRepDrawInfoServices::GetDrawInformation(*this);
  if (!info || !QORRepDrawInfoServices::GetCompDrawInformationsBorrow(*this, informations)) return;
  // Has to come before the clearing, while info still has its geometry.
  if (touched) info->PreserveTouchedGeometry();
  informations->ClearVDrawInformations();
}

bool QORRep::IsObserved() {
  for (const auto* view = _hook ? _hook->GetObservers() : nullptr; view; view = view->GetNext()) {
    if (view->GetNodes().Any(&VisSGOccurrenceNode::IsObservable)) return true;
  }
  return false;
}
