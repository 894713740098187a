#pragma once

#include "System/QOREventSubscriber.h"

class QORModelIdentificator;
class QORRep;
class QORViewpoint;

// Manager of an application's scene, which wants to know when reps and viewpoints are given up. The library
// neither owns nor deletes the registered one.
class QOR_EXPORT QORVizBaseAbstractManager : public QOREventSubscriber {
  QORDeclareClass;

  virtual void UnreferenceRep(QORRep* rep, QORModelIdentificator& identificator, int mode) = 0;
  virtual void UnreferenceViewpoint(QORViewpoint* viewpoint) = 0;
  // The library doesn't call it.
  virtual void Reserved() = 0;
};

QOR_EXPORT void sSetVizBaseManager(QORVizBaseAbstractManager* manager);
// Null until one is registered.
QOR_EXPORT QORVizBaseAbstractManager* sGetVizBaseManager();
