#pragma once

#include <mutex>
#include <unordered_map>

#include "reps/QOR3DBagRep.h"

// Bag for highlighted elements, which come and go by thousands: it knows the places of its children, so that
// taking one out does not search for it. The last child moves into the gap.
//
// Of more than 500 path elements it draws merged ones instead: one for all those that look alike and show
// sub-elements of the same place.
class QORSorted3DBagRep : public QOR3DBagRep {
  QORDeclareClass;

  static QORSorted3DBagRep* Create();

  using QOR3DBagRep::AddChild;
  HRESULT AddChild(QORRep* child) override;
  void Empty() override;

  virtual void RemoveChildAndInvalidate(QORRep* child);
  // For many at once: call UpdateSortedChildren afterwards.
  virtual void RemoveChildFromSortedSet(QORRep* child);
  // Puts the children in the order of their addresses, unless DONTSORT_SORTED3DBAGREP is set.
  void UpdateSortedChildren();
  void Reset();

  void SetInvalid() override;
  void DrawShading(QORRender& render, int inside) override;

 protected:
  QORSorted3DBagRep() = default;
  ~QORSorted3DBagRep() override;

 private:
  int Find(QORRep* child) const;
  // Null when the children are drawn as they are.
  QOR3DBagRep* GetMergedBag();

  std::unordered_map<const QORRep*, int> _places;  // hints: other operations of the bag may move children
  std::mutex _mutex;                               // renders on several threads merge
  QOR3DBagRep* _merged = nullptr;
  int _mergedCount = 0;  // of the children that it stands for; -1 after a change
};
