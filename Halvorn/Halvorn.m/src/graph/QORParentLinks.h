#pragma once

#include <cstddef>
#include <vector>

#include "System/list.h"

class QORRep;

// The parents of a rep that has several, in the order in which they came. A screw may have hundred thousands:
// whoever takes many of them out in any order pays for each, not for all that are left.
//
// While there is an index, the list also holds parents that have left. InOrder takes them out.
class QORParentLinks : public list<QORRep> {
 public:
  int Count() const { return _index.empty() ? Size() : _count; }
  list<QORRep>& InOrder();

  bool Has(const QORRep& child, QORRep& parent) const;
  // Of a rep that is no parent yet; false when memory is short.
  bool Add(QORRep& parent);
  // False for a rep that is no parent.
  bool Remove(QORRep& parent);

 private:
  void Index();
  void Note(const QORRep* parent);
  // Where it lies in the index; behind the end when it has left.
  size_t Find(const QORRep* parent) const;
  size_t GetFirst(const QORRep* parent) const;

  std::vector<const QORRep*> _index;  // the parents that haven't left, by a hash of their addresses
  int _count = 0;                     // of them
  int _searches = 0;
};
