#pragma once

#include <functional>
#include <vector>

#include "System/QORHolder.h"
#include "graph/QORGraphicAttributeSet.h"
#include "primitives/QORGraphicPrimitive.h"

class QOR3DRep;
class QOR4x4Matrix;

// What a 3D rep shows beside its children, as graphic primitives in the frame of the rep, whatever it keeps.
// All who read geometry without knowing the class ask here: iterators, visitors, transactions and packages. A
// class lists it in ListGeometry. It holds as long as nobody edits the rep.
//
// Readers get surfaces, edges, lines and markers. A primitive of another kind comes as what it draws of them:
// the first in its place, others behind all. Texts and symbols, which are nothing without a view, stay.
class QOR_EXPORT QORRepGeometry {
 public:
  using Primitive = QORHolder<QORGraphicPrimitive>;
  // Where a copy stands; false for nowhere.
  using Placement = std::function<bool(size_t copy, QOR4x4Matrix& matrix)>;

  explicit QORRepGeometry(QOR3DRep& rep);

  size_t GetCount() const { return _count; }
  // Null beyond the count, and for what stands nowhere. Copies are made for the caller, one by one.
  Primitive GetPrimitive(size_t index) const;
  // Of what kind it is tells the one that all copies are made of.
  const QORGraphicPrimitive* GetModel(size_t index) const;
  QORGraphicAttributeSet GetLook(size_t index) const;
  // Tells the host, once for each class, when the rep may show what it can't list.
  void ReportLoss() const;

  // For reps. Null is passed over. Only faces, lines and markers can be repeated.
  void Add(Primitive primitive, const QORGraphicAttributeSet& look);
  void Add(Primitive primitive, const QORGraphicAttributeSet& look, size_t copies, Placement placement);
  // All that a rep and those below it show, for one that hands on what another holds.
  void AddTree(QOR3DRep& top);
  // There may be more to see.
  void SetIncomplete() { _isIncomplete = true; }

 private:
  struct Entry {
    Primitive primitive;
    QORGraphicAttributeSet look;
    size_t end;  // among all copies
    Placement placement;
  };

  const Entry* Find(size_t index) const;
  // Its end is the number of its copies yet.
  void Append(Entry entry);
  void AddTree(QOR3DRep& top, const QOR4x4Matrix& outer);

  QOR3DRep& _rep;
  std::vector<Entry> _entries, _further;  // the latter until all are listed
  size_t _count = 0;
  bool _isIncomplete = false;
};
