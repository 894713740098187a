/*
 * Keeps a stack of what is imposed and two looks computed from it: one of all entries, one that
 * skips what annotations overrule. Each entry saves both looks as they were before it, so one can
 * leave from the middle: the saved looks come back and the later entries are entered again.
 */
#include "graph/QORImpositions.h"

#include <utility>

QORImposedLook QORImpositions::GetLookWithout(int kinds) const {
  QORImposedLook look = _entries.empty() ? _look : _entries.front().outerLook;
  for (const Entry& entry : _entries) {
    if (entry.owner)
      look.Replace(entry.kinds & ~kinds, entry.by);
    else
      look.Add(entry.by.attributes, QORImposedLook::AddLowlight(entry.kinds, entry.by.attributes) & ~kinds);
  }
  return look;
}

void QORImpositions::Reset(const QORImposedLook& look) {
  _entries.clear();
  _look = _natural = look;
}

void QORImpositions::Push(const Entry& entry) {
  _entries.push_back(entry);
  EnterAgain(_entries.size() - 1);
}

// Needs _look and _natural to be as they were before the entry at first, and saves them anew in
// each entry it passes.
void QORImpositions::EnterAgain(size_t first) {
  for (; first < _entries.size(); ++first) {
    Entry& entry = _entries[first];
    entry.outerLook = _look;
    entry.outerNatural = _natural;
    if (!entry.owner) {
      _look.Add(entry.by.attributes, entry.kinds);
      _natural.Add(entry.by.attributes, entry.kinds);
    } else {
      _look.Replace(entry.kinds, entry.by);
      if (!entry.isAnnotation) _natural.Replace(entry.kinds, entry.by);
    }
  }
}

void QORImpositions::Remove(size_t index) {
  _look = _entries[index].outerLook;
  _natural = _entries[index].outerNatural;
  _entries.erase(_entries.begin() + static_cast<ptrdiff_t>(index));
  EnterAgain(index);
}

void QORImpositions::Change(const QORGraphicAttributeSet& attributes, int flags) {
  const int begun = flags & QORImposedLook::AllKinds;
  if (begun != 0) Push({nullptr, begun, false, {begun, QORInheritNothing, attributes}, {}, {}});
  // The shift turns the doubled flags back into kinds. A kind that begins and ends in one call
  // leaves the entry just pushed.
  End(flags >> 1 & QORImposedLook::AllKinds);
}

void QORImpositions::End(int kinds) {
  // Each kind ends only in the innermost rep that has it. With kinds 3 below kinds 1, ending 3
  // removes the inner entry and leaves the outer one with 1.
  for (size_t i = _entries.size(); i-- > 0 && kinds != 0;) {
    Entry& entry = _entries[i];
    if (entry.owner || !(entry.kinds & kinds)) continue;
    const int rest = entry.kinds & ~kinds;
    kinds &= ~std::exchange(entry.kinds, rest);
    if (rest == 0) {
      Remove(i);
    } else {
      _look = entry.outerLook;
      _natural = entry.outerNatural;
      EnterAgain(i);
    }
  }
}

void QORImpositions::Overrule(const void* owner, int kinds, const QORImposedLook& by, bool isAnnotation) {
  Push({owner, kinds, isAnnotation, by, {}, {}});
}

void QORImpositions::EndOverruling(const void* owner) {
  size_t i = _entries.size();
  while (i > 0 && _entries[i - 1].owner != owner) --i;
  if (i > 0) Remove(i - 1);
}
