#pragma once

#include "base/QORVizBaseCodeExtension.h"

// The protocol of a host's manager of changes. A library of the host implements it as an extension of
// "VisEChangeManager", and gives it its operations.
class QOR_EXPORT QORVisChangeManager : public QORVizBaseCodeExtension {
 public:
  static QORVizBaseCodeExtensionID* ClassID();
  QORVizBaseCodeExtensionID* GetID() const override { return ClassID(); }

  // Without a reference. Null while there is no implementation, and for good once a manager was destroyed.
  static QORVisChangeManager* GetChangeManager();

 protected:
  QORVisChangeManager() = default;
  ~QORVisChangeManager() override;

  // The manager that is in charge: the extension itself, or one that it stands for.
  virtual QORVisChangeManager* GetInstance() = 0;

 private:
  static QORVisChangeManager* _spChangeManager;
  static bool _sbChangeManagerDestroyed;
};
