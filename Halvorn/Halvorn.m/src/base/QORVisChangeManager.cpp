/*
 * Finds the host's manager of changes and keeps the extension in a static pointer, through which
 * each call then asks for the manager in charge. Its destructor sets a flag that bars later
 * lookups.
 */
#include "base/QORVisChangeManager.h"

#include "base/QORVizBaseCodeExtensionID.h"

constinit QORVisChangeManager* QORVisChangeManager::_spChangeManager = nullptr;
constinit bool QORVisChangeManager::_sbChangeManagerDestroyed = false;

QORVisChangeManager::~QORVisChangeManager() {
  _spChangeManager = nullptr;
  _sbChangeManagerDestroyed = true;
}

QORVizBaseCodeExtensionID* QORVisChangeManager::ClassID() {
  static auto* const _QORVisChangeManagerID =
      new QORVizBaseCodeExtensionID(nullptr, nullptr, "QORVisChangeManager", nullptr);
  return _QORVisChangeManagerID;
}

QORVisChangeManager* QORVisChangeManager::GetChangeManager() {
  if (_sbChangeManagerDestroyed) return nullptr;
  // A failed lookup isn't remembered, so the next call asks again.
  if (!_spChangeManager)
    _spChangeManager = static_cast<QORVisChangeManager*>(GetExt(ClassID(), "VisEChangeManager"));
  return _spChangeManager ? _spChangeManager->GetInstance() : nullptr;
}
