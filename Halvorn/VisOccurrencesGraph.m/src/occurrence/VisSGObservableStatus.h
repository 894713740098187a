#pragma once

#include "System/QORExport.h"

class QORRep;

// Changes whether a rep takes part in the occurrence graph, and keeps the observers up to date.
class QOR_EXPORT VisSGObservableStatus {
 public:
  static void SetObservable(QORRep& rep, int observable);
  // All observers meet an observable rep as if it had just come.
  static void ObserveAnew(QORRep& rep);
  // Reports a caller that changes a rep's flag past SetObservable.
  static void CheckObsAuth();
  static void ClearDrawInformation(QORRep& rep);
};
