#pragma once

#include <atomic>
#include <vector>

#include "base/QORVizBaseIUnknown.h"

class QORVizBaseCodeExtension;

// Registers an implementation as long as it lives, usually as a static object of the library that implements
// it: the extension class, the class it extends, the protocol, and a function that makes an instance. With a
// protocol alone it only names that protocol. Among equal registrations the newest counts.
class QOR_EXPORT QORVizBaseCodeExtensionID : public QORVizBaseIUnknown {
  QORDeclareClass;

  using Creation = QORVizBaseCodeExtension* (*)();

  // The names are kept, not copied.
  QORVizBaseCodeExtensionID(const char* classId, const char* implId, const char* protocolId,
                            Creation creation);
  ~QORVizBaseCodeExtensionID() override;
  QORVizBaseCodeExtensionID(const QORVizBaseCodeExtensionID&) = delete;
  QORVizBaseCodeExtensionID& operator=(const QORVizBaseCodeExtensionID&) = delete;

  const char* GetClassId() const { return _classId; }
  const char* GetImplId() const { return _implId; }
  const char* GetProtocolId() const { return _protocolId; }

  // The newest implementation of the protocol for the class, or null.
  static QORVizBaseCodeExtensionID* RetrieveID(const char* implId, const char* protocolId);
  // A new instance with one reference for the caller. What is still held when the registration ends loses one
  // more.
  QORVizBaseCodeExtension* GetInstance();
  // Forgets an instance that dies.
  void ResetInstance(QORVizBaseCodeExtension* instance);

 private:
  const char* _classId;
  const char* _implId;
  const char* _protocolId;
  Creation _creation;
  std::atomic<QORVizBaseCodeExtensionID*> _next{nullptr};
  std::vector<QORVizBaseCodeExtension*> _instances;

  static std::atomic<QORVizBaseCodeExtensionID*> _first;
};
