#pragma once

#include <cstddef>
#include <vector>

#include "graph/QORImposedLook.h"

// What the reps, filters and styles that a traversal is in impose, one on the other. Of two reps the outer
// one counts. Who overrules them decides some kinds anew until it ends, whatever begins and ends meanwhile.
class QOR_EXPORT QORImpositions {
 public:
  const QORImposedLook& GetLook() const { return _look; }
  // As if there were no annotations.
  const QORImposedLook& GetNaturalLook() const { return _natural; }
  // What it would be if nobody imposed these kinds.
  QORImposedLook GetLookWithout(int kinds) const;
  // In place of all that is under way.
  void Reset(const QORImposedLook& look);

  // Of reps: begins kinds by their flags, and ends them by the doubled ones. The end of what didn't begin has
  // no effect.
  void Change(const QORGraphicAttributeSet& attributes, int flags);
  // The owner is an address to know the end by: the last one of the owner ends.
  void Overrule(const void* owner, int kinds, const QORImposedLook& by, bool isAnnotation = false);
  void EndOverruling(const void* owner);

 private:
  struct Entry {
    const void* owner;  // null for a rep
    int kinds;
    bool isAnnotation;
    QORImposedLook by;
    QORImposedLook outerLook, outerNatural;
  };
  void Push(const Entry& entry);
  void End(int kinds);
  // What comes after it stays.
  void Remove(size_t index);
  void EnterAgain(size_t first);

  QORImposedLook _look, _natural;
  std::vector<Entry> _entries;
};
