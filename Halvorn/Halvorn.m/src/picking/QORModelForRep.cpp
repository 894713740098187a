/*
 * Ties an application object to a rep in both directions: the model holds the rep in the way that
 * the environment asks for, and the identificator of the rep names the model. SetRep lets go of
 * the old rep through UnreferenceRep, then stores the new one with Hold and names itself with
 * SetIdOf. GiveRep undoes what Hold did, so the two have to agree on each lifecycle.
 */
#include "picking/QORModelForRep.h"

#include <cstdlib>

#include "Engine/QORIVisView.h"
#include "System/QORGetEnv.h"
#include "reps/QOR3DBagRep.h"
#include "twod/QOR2DBagRep.h"

QORImplementClass(QORModelForRep, QORBaseUnknown);
QORImplementClass(QORModelForRep3D, QORModelForRep);

namespace {

enum Lifecycle : int { CountedPointer = 1, OwnBag = 2, WeakReference = 3 };

int GetLifecycle() {
  // Read once for the whole process, as a change between Hold and GiveRep would make them look in
  // different members. Text that isn't a number gives 0, which is held as a plain pointer.
  static const int lifecycle = [] {
    const char* const value = QORGetEnv("QORModelForRepLifecycle");
    return value ? std::atoi(value) : int{WeakReference};
  }();
  return lifecycle;
}

QORRep* MakeBag(QORRep& rep) {
  QORRep* const bag =
      rep.IsA3DRep() ? static_cast<QORRep*>(QOR3DBagRep::CreateRep()) : QOR2DBagRep::CreateRep();
  bag->AddChild(rep);
  return bag;
}

}  // namespace

QORModelForRep::QORModelForRep(const QORModelForRep& source) : QORBaseUnknown(source) {
  *this = source;
}

QORModelForRep& QORModelForRep::operator=(const QORModelForRep& source) {
  if (this == &source) return *this;
  UnreferenceRep();
  // Without SetIdOf, so a later UnreferenceRep of this copy finds another name in the rep and
  // leaves it alone.
  if (QORRep* const rep = const_cast<QORModelForRep&>(source).GiveRep()) Hold(rep);
  SetSubElementList(source._subElements);
  return *this;
}

QORModelForRep::~QORModelForRep() {
  const int lifecycle = GetLifecycle();
  if (lifecycle >= CountedPointer && lifecycle <= WeakReference) UnreferenceRep();
}

void QORModelForRep::Hold(QORRep* rep) {
  const int lifecycle = GetLifecycle();
  if (lifecycle == WeakReference)
    _weakRep = rep;
  else
    _rep = rep && lifecycle == OwnBag ? MakeBag(*rep) : rep;
}

void QORModelForRep::SetIdOf(QORRep& rep, bool toThis) {
  QORModelIdentificator id;
  if (toThis)
    id.SetModelId(this);
  else if (rep.GetIdentificator()->GetVoidId() != GetImpl(0))
    return;  // another model has taken its place
  rep.SetNewId(id);
}

void QORModelForRep::SetRep(QORRep* rep) {
  if (rep == GiveRep()) return;
  const int lifecycle = GetLifecycle();
  const bool isKnown = lifecycle >= CountedPointer && lifecycle <= WeakReference;
  if (!isKnown && !rep) return;
  UnreferenceRep();
  if (!rep) return;
  Hold(rep);
  SetIdOf(*rep, true);
}

QORRep* QORModelForRep::GiveRep() {
  const int lifecycle = GetLifecycle();
  if (lifecycle == WeakReference) return _weakRep.GiveRep();
  if (lifecycle != OwnBag || !_rep) return _rep;
  const list<QORRep>& children = *_rep->GetChildren();
  // Null when the bag has been emptied or filled with more by others, as the rep can't be told
  // then.
  return children.Size() == 1 ? children[0] : nullptr;
}

void QORModelForRep::UnreferenceRep() {
  // Has to come first, as GiveRep reads the members that are cleared below.
  if (QORRep* const rep = GiveRep()) SetIdOf(*rep, false);
  if (_rep && GetLifecycle() == OwnBag) {
    _rep->Empty();
    _rep->Destroy();
  }
  _rep = nullptr;
  _weakRep = QORRep_WR();
}

void QORModelForRep::SetSubElementList(const list<int>& subElements) {
  std::vector<int> numbers;
  // Copied to a local vector first, as the argument may be the own list, which points into
  // _numbers. The pointers are taken only when the vector no longer grows, which would move the
  // numbers.
  for (int i = 0; const int* const number = subElements[i]; ++i) numbers.push_back(*number);
  _numbers = std::move(numbers);
  _subElements.Empty();
  for (int& number : _numbers) _subElements.AppendItem(&number);
}

void QORModelForRep3D::SetRep(QORRep* rep) {
  // Null is ignored here, so this class keeps its rep until another one replaces it.
  if (!rep) return;
  QORModelForRep::SetRep(rep);
  void* found = nullptr;
  if (FAILED(QueryInterface(QORI3DGeoVisu::ClassId(), &found)) || !found) return;
  auto* const visu = static_cast<QORI3DGeoVisu*>(found);
  visu->BuildRep();
  visu->Release();
}
