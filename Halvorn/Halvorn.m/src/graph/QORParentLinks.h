#pragma once

#include <memory>

#include "System/list.h"

class QORRep;

// The parents of a rep that has several, in the order in which they came. A screw may have hundred thousands:
// whoever takes many of them out in any order pays for each, not for all that are left.
//
// While there is an index, the list also holds parents that have left. InOrder takes them out.
class QORParentLinks : public list<QORRep> {
 public:
  QORParentLinks();
  ~QORParentLinks();

  int Count() const;
  list<QORRep>& InOrder();

  bool Has(const QORRep& child, QORRep& parent) const;
  // Of a rep that is no parent yet; false when memory is short.
  bool Add(QORRep& parent);
  // False for a rep that is no parent.
  bool Remove(QORRep& parent);

 private:
  struct Places;

  void Index();

  std::unique_ptr<Places> _places;  // a parent that doesn't lie at its place has left
  int _searches = 0;
};
