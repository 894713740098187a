#pragma once

#include "composites/QORCompDrawInformations.h"

class QORRep;

// Finds what the render engine keeps with a rep.
class QOR_EXPORT QORRepDrawInfoServices {
 public:
  // False for a rep without any. Valid as long as the rep keeps its ring.
  static bool GetCompDrawInformationsBorrow(const QORRep& rep,
                                            QOROnStackBorrowPtr<QORCompDrawInformations>& informations);
  // That of the finest level, or null.
  static vDrawInformation* GetDrawInformation(const QORRep& rep);
};
