#pragma once

#include "System/QORSysTypes.h"

class QORSceneGraphImpl;

// Base of all transactions. A scene graph creates and closes them, and must outlive them. Several may be open
// at once and know nothing of each other; like the graph they are used by one thread at a time.
class QOR_EXPORT QORSGTransaction {
 public:
  QORSGTransaction(const QORSGTransaction&) = delete;
  QORSGTransaction& operator=(const QORSGTransaction&) = delete;

 protected:
  friend class QORSceneGraphImpl;

  explicit QORSGTransaction(QORSceneGraphImpl*) {}
  virtual ~QORSGTransaction() = default;
};

// Base of what stands behind a transaction.
class QOR_EXPORT QORSGTransactionImpl {
 public:
  QORSGTransactionImpl(const QORSGTransactionImpl&) = delete;
  QORSGTransactionImpl& operator=(const QORSGTransactionImpl&) = delete;
  virtual ~QORSGTransactionImpl() = default;

 protected:
  explicit QORSGTransactionImpl(QORSceneGraphImpl& sceneGraph) : _sceneGraph(sceneGraph) {}

  QORSceneGraphImpl& _sceneGraph;
};
