#pragma once

#include <unordered_map>

#include "reps/QOR3DBagRep.h"

// Bag for highlighted elements, which come and go by thousands: it knows the places of its children, so that
// taking one out does not search for it. The last child moves into the gap.
class QORSorted3DBagRep : public QOR3DBagRep {
  QORDeclareClass;

  static QORSorted3DBagRep* Create();

  using QOR3DBagRep::AddChild;
  HRESULT AddChild(QORRep* child) override;
  void Empty() override;

  virtual void RemoveChildAndInvalidate(QORRep* child);
  // For many at once: call UpdateSortedChildren afterwards.
  virtual void RemoveChildFromSortedSet(QORRep* child);
  void UpdateSortedChildren() { SetInvalid(); }
  void Reset();

 protected:
  QORSorted3DBagRep() = default;
  ~QORSorted3DBagRep() override;

 private:
  int Find(QORRep* child) const;

  std::unordered_map<const QORRep*, int> _places;  // hints: other operations of the bag may move children
};
