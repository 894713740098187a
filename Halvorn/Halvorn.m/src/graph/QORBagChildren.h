#pragma once

#include "graph/QORRep.h"

// What bags in 2D and 3D do alike with their list of children.
struct QORBagChildren {
  // Bits of what a 3D bag's ComputeBoundingElement takes: hidden children don't count; the bounds of all
  // that lies below are computed anew.
  enum Bounds : int { WithoutHidden = 1, AllAnew = 2 };

  // Whether the bag holds the rep itself.
  static bool IsChildOf(const QORRep& rep, QORRep& bag);
  // Whether the bag lies somewhere below the rep.
  static bool IsBelow(const QORRep& bag, QORRep& rep) { return FindBranch(rep, bag) != nullptr; }
  // Makes the bag a parent of a rep, or answers false where it is one. Other bags may get or lose the rep
  // meanwhile.
  static bool Link(QORRep& bag, QORRep& child);
  // Puts a rep into the list of a bag that has become its parent, which it is no more if that throws.
  static void Append(QORRep& bag, list<QORRep>& children, QORRep& child, bool asFirst = false);
  // The child of the first one that is the other, or has it somewhere below; else null.
  static QORRep* FindBranch(QORRep& rep, const QORRep& below);
  // Hands on what came of adding the child; why a bag refuses one is reported.
  static HRESULT Tell(HRESULT result, const QORRep& bag, QORRep* child);
  static void Empty(QORRep& bag, list<QORRep>& children);
  // Whether others keep a bag that is destroyed: then its children live as long as it does.
  static bool IsHeld(const QORRep& bag);
  // Whoever holds a child besides this bag keeps it; all others end here.
  static void Destroy(QORRep& bag, list<QORRep>& children);
  // The same, also while others hold the bag.
  static void Clear(QORRep& bag, list<QORRep>& children);
  // Gives back the matrix that placed them, once no frame under way draws with it. Null is allowed.
  static void ReleaseMatrix(QORBaseUnknown* matrix);
  // Makes the bounds of all that lies below the bag invalid.
  static void InvalidateContent(QORRep& bag);

  // From the last child to the first; children may go meanwhile.
  static HRESULT StartIteration(const list<QORRep>& children, void*& iterator);
  static HRESULT GetNext(const list<QORRep>& children, void*& iterator, QORRep*& child);
  static HRESULT EndIteration(void*& iterator);
  // The same over one rep, which may be null.
  static HRESULT StartIteration(QORRep* only, void*& iterator);
  static HRESULT GetNext(void*& iterator, QORRep*& child);
};
