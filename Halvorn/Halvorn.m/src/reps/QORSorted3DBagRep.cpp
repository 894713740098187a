#include "reps/QORSorted3DBagRep.h"

#include "occurrence/VisSGObservableStatus.h"

QORImplementClass(QORSorted3DBagRep, QOR3DBagRep);

QORSorted3DBagRep* QORSorted3DBagRep::Create() {
  QORSorted3DBagRep* const bag = new QORSorted3DBagRep;
  if (bag) VisSGObservableStatus::SetObservable(*bag, 1);
  return bag;
}

QORSorted3DBagRep::~QORSorted3DBagRep() = default;

HRESULT QORSorted3DBagRep::AddChild(QORRep* child) {
  const int place = _children.Size();
  const HRESULT result = QOR3DBagRep::AddChild(child);
  if (FAILED(result)) return E_FAIL;
  _places[child] = place;
  return result;
}

int QORSorted3DBagRep::Find(QORRep* child) const {
  const auto place = _places.find(child);
  return place != _places.end() && _children[place->second] == child ? place->second : _children.Find(child);
}

void QORSorted3DBagRep::RemoveChildFromSortedSet(QORRep* child) {
  const int place = Find(child);
  if (!child || place < 0) return;
  const int last = _children.Size() - 1;
  _places[_children[last]] = place;
  _children.Swap(place, last);
  _children.RemoveAt(last);
  _places.erase(child);
  child->RemoveParent(this);
}

void QORSorted3DBagRep::RemoveChildAndInvalidate(QORRep* child) {
  const int count = _children.Size();
  RemoveChildFromSortedSet(child);
  if (_children.Size() < count) SetInvalid();
}

void QORSorted3DBagRep::Empty() {
  _places.clear();
  QOR3DBagRep::Empty();
}

void QORSorted3DBagRep::Reset() {
  Empty();
  SetInvalid();
}
