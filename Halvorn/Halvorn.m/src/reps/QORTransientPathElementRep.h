#pragma once

#include "reps/QORVizBasePathElementRep.h"

// A path element that its owner means to take away soon. Callers tell such ones from others by their class.
class QOR_EXPORT QORTransientPathElementRep : public QORVizBasePathElementRep {
  QORDeclareClass;

  using QORVizBasePathElementRep::QORVizBasePathElementRep;
  static QORTransientPathElementRep* CreateRep(QORRepPath* path, int elementTypeFlag);

 protected:
  QORTransientPathElementRep(const QORTransientPathElementRep& source) = default;
  ~QORTransientPathElementRep() override;
};
