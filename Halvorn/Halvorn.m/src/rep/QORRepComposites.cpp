// The components that are attached to a rep.
#include "composite/QORSGCompositeRing.h"
#include "rep/QORRep.h"

QORSGCompositeRing* QORRep::GetCompositeRing() const {
  const Attachments* const attachments = GetAttachments();
  return attachments ? attachments->ring : nullptr;
}

void QORRep::SetCompositeRing(QORSGCompositeRing* ring) {
  QORSGCompositeRing* const attached = GetCompositeRing();
  if (ring == attached) return;
  if (!ring) {
    MakeAttachments().ring = nullptr;
    attached->SetAssociation(nullptr, QORAssociateChain);
    attached->Release();
    return;
  }
  const QORSGCompositeRing::Ptr hold(ring);
  ring->RemoveFromChain();
  ring->SetRep(this);
  if (attached) {
    attached->AddToChain(hold);
  } else {
    ring->AddRef();
    MakeAttachments().ring = ring;
  }
}

unsigned QORRep::GetSizeInBytes(int mode) {
  constexpr unsigned object = 128;  // what a rep is accounted with, whatever it takes
  if (mode == 3) return object;
  const unsigned lists = HasParentList() ? sizeof(QORRep*) * GetNbParents() : 0;
  if (mode == 2) return lists;
  QORSGCompositeRing* const ring = GetCompositeRing();
  return (mode == 0 ? 0 : object) + lists + (ring ? ring->GetSizeInBytes(mode) : 0);
}

void QORRep::ClearDrawInformation(unsigned unused) {
  ClearDrawInformation(unused, true);
}

// No composite holds draw information yet.
void QORRep::ClearDrawInformation(unsigned, bool) {}

// Nobody makes occurrences of reps yet, so none is watched.
bool QORRep::IsObserved() { return false; }
