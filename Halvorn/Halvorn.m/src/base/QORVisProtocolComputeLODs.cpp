/*
 * Finds the tool that computes levels of detail and passes the static calls on to it. The first
 * tool found is kept in an atomic pointer that all threads share, until its destructor clears it;
 * while none is found, each call looks again and answers 0.
 */
#include "base/QORVisProtocolComputeLODs.h"

#include "base/QORVizBaseCodeExtensionID.h"

QORImplementClass(QORVisProtocolComputeLODs, QORVizBaseCodeExtension);
QORImplementClass(QORProtocolLODUpdate, QORVizBaseCodeExtension);

constinit std::atomic<QORVisProtocolComputeLODs*> QORVisProtocolComputeLODs::_pInstance{nullptr};

QORVisProtocolComputeLODs::~QORVisProtocolComputeLODs() {
  QORVisProtocolComputeLODs* self = this;
  // Clears the pointer only if it holds this object, so that an instance that lost the race in
  // GetTool leaves the kept one in place.
  _pInstance.compare_exchange_strong(self, nullptr);
}

QORVizBaseCodeExtensionID* QORVisProtocolComputeLODs::ClassID() {
  static QORVizBaseCodeExtensionID* const _QORVisProtocolComputeLODsID =
      new QORVizBaseCodeExtensionID(nullptr, nullptr, Protocol, nullptr);
  return _QORVisProtocolComputeLODsID;
}

QORVizBaseCodeExtensionID* QORVisProtocolComputeLODs::GetID() const {
  return ClassID();
}

QORVisProtocolComputeLODs* QORVisProtocolComputeLODs::GetTool() {
  QORVisProtocolComputeLODs* kept = _pInstance;
  if (kept) return kept;
  auto* const found = static_cast<QORVisProtocolComputeLODs*>(GetExt(ClassID(), ToolName));
  // When the exchange fails, it writes the other thread's tool into kept, which is then returned.
  if (!found || _pInstance.compare_exchange_strong(kept, found)) return found;
  found->Release();  // another thread was faster
  return kept;
}

int QORVisProtocolComputeLODs::sDoComputeLODs(QORRep* rep, int count, double* ratios) {
  QORVisProtocolComputeLODs* const tool = GetTool();
  return tool ? tool->DoComputeLODs(rep, count, ratios) : 0;
}

int QORVisProtocolComputeLODs::sDoCleanLODs(QORRep* rep) {
  QORVisProtocolComputeLODs* const tool = GetTool();
  return tool ? tool->DoCleanLODs(rep) : 0;
}

QORVizBaseCodeExtensionID* QORProtocolLODUpdate::GetProtocolID() {
  static QORVizBaseCodeExtensionID* const _QORProtocolLODUpdateID =
      new QORVizBaseCodeExtensionID(nullptr, nullptr, Protocol, nullptr);
  return _QORProtocolLODUpdateID;
}

QORVizBaseCodeExtensionID* QORProtocolLODUpdate::GetID() const {
  return GetProtocolID();
}
