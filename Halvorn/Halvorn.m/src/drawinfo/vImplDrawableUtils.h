#pragma once

#include "composites/QORCompDrawInformations.h"
#include "graph/QORRepWeakRef.h"

class QORRender;
class QORSGCompositeRing;

// Connects a rep with its draw information. Nothing that is handed out carries a reference: it is valid as
// long as the rep keeps it.
class QOR_EXPORT vImplDrawableUtils {
 public:
  using CompositeBorrow = QOROnStackBorrowPtr<QORCompDrawInformations>;

  // Gives the rep an empty place for draw information, and lets observers see it.
  static void MarkRepAsObservableAndCreateDrawInfo(QORRep& rep);

  // Null where the rep has none.
  static QORCompDrawInformations* GetComposite(const QORRep& rep);
  static vDrawInformation* GetRepDrawInformation(const QORRep& rep, unsigned lod);
  static vDrawableData* GetRepDrawableData(const QORRep& rep);
  // Both answer whether the rep has such a place. Null pointers ask for nothing. The ring is always written,
  // the rest only with the answer true.
  static bool GetRepDrawInfoBorrowPtr(CompositeBorrow& composite, const QORRep& rep,
                                      QORSGCompositeRing** ring = nullptr);
  static bool GetRepDrawInfoPointers(QORSGCompositeRing** ring, CompositeBorrow* composite,
                                     vDrawInformation** info, vDrawableData** data, const QORRep& rep,
                                     unsigned lod);

  // The finest level of all lists that fit the render's view mode, each draw with its look.
  static void RenderDrawInformation(QORRender& render, QORRep& rep);
};

// How the objects of drawables refer to the rep that owns them.
class vCycleBreakerWeakRefPointer : public QORRep_WR {
 public:
  vCycleBreakerWeakRefPointer(QORRep* rep = nullptr) : QORRep_WR(rep) {}
  void Set(QORRep* rep) { QORRep_WR::operator=(rep); }
};
