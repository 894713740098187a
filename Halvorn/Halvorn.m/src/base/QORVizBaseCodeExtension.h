#pragma once

#include <atomic>

#include "System/QORBaseUnknown.h"
#include "base/QORVizBaseIUnknown.h"

class QORVizBaseCodeExtensionID;

// Behaviour that a library gives to a class from outside, as the implementation of a named protocol. It is
// found from the class of an object upwards; when nothing is registered yet, the library that the catalogue
// names is loaded. A protocol derives from this class, and its implementations from the protocol. Every
// request makes a new instance, which the caller releases.
class QOR_EXPORT QORVizBaseCodeExtension : public QORVizBaseIUnknown {
  QORDeclareClass;

  uint32_t Release() override;
  virtual QORVizBaseCodeExtensionID* GetID() const = 0;

  // The extension of the object's class, or of the nearest one above that has one; null without any.
  static QORVizBaseCodeExtension* GetExt(QORVizBaseCodeExtensionID* protocol, QORBaseUnknown* object);
  static QORVizBaseCodeExtension* GetExt(QORVizBaseCodeExtensionID* protocol, QORVizBaseIUnknown* object);
  // Of this class alone, and bound to no object.
  static QORVizBaseCodeExtension* GetExt(QORVizBaseCodeExtensionID* protocol, const char* className);

  // Whether libraries may be loaded to find an extension.
  static void EnableDictionnary(unsigned char on) { _UseDictionnary = on; }
  // While it is not 0, instances may live on any thread. It is at least 1 unless somebody lowers it.
  static void IncrementUseMultiPro(int delta) { _CodeExtensionUseMultiPro += delta; }
  static int GetCodeExtensionUseMultiPro() { return _CodeExtensionUseMultiPro; }

 protected:
  // GetExt for a protocol that is asked of millions of objects. What was found for a class, or that nothing
  // was, is remembered until a registration comes or goes.
  static QORVizBaseCodeExtension* GetExtOften(QORVizBaseCodeExtensionID* protocol, QORBaseUnknown& object);

  // The object that this instance extends, as the root that GetExt got it as; null when it was found by a
  // name.
  void* GetImpl() const { return _impl; }
  void SetImpl(void* object) { _impl = object; }

 private:
  static QORVizBaseCodeExtension* Find(QORVizBaseCodeExtensionID* protocol, const QORMetaClass* meta,
                                       void* object);

  void* _impl = nullptr;

  static std::atomic<unsigned char> _UseDictionnary;
  static std::atomic<int> _CodeExtensionUseMultiPro;
};
