#pragma once

#include "System/QORBaseUnknown.h"

// The dictionary of the object modeler: which class answers which interface. A library publishes its entries
// as a table of registration functions, which run at the first question to the dictionary, so that nothing
// depends on the order in which things load.

class QOROMModule;

// Enters its entries with QORFillDictionary and answers its library's module.
using QORRegistration = QOROMModule* (*)();

// The table lies between two null markers.
struct QOROMModuleInfo {
  const QORRegistration* start;
  const QORRegistration* end;
};

// One library's part of the dictionary.
class QOR_EXPORT QOROMModule {
 public:
  explicit QOROMModule(const QOROMModuleInfo& info);
};

// Answers the interface for an object, with one reference for the caller; see QORTie.h for ready-made ones.
// The object is null when a component is asked for by name.
using QORInterfaceCreation = QORBaseUnknown* (*)(QORBaseUnknown* object);

// The class of meta-classes, which marks the declaration of an interface.
inline constexpr IID CLSID_QORMetaClass = QORMakeGuid("{5B1C7A64-0D0E-4E0B-9C62-3B0C6A4F7D11}");

// Enters one entry into the dictionary. The object itself holds nothing.
class QOR_EXPORT QORFillDictionary {
 public:
  // The implementation answers the interface, or the extension does so for the class that it extends.
  QORFillDictionary(QORMetaClass* implementation, QORMetaClass* interfaceClass, QORInterfaceCreation creation,
                    void* = nullptr, int = 1);
  // Declares an interface.
  QORFillDictionary(const IID& iid, const IID& metaClass, QORMetaClass* interfaceClass, void* = nullptr);
};

// The name of a declared interface, or null.
QOR_EXPORT const char* QueryDicoIIDNameByIID(const IID& iid);
// Fails when no interface of this name is known.
QOR_EXPORT HRESULT QueryDicoIIDByName(const char* interfaceName, IID& iid);
// The interface that the dictionary has for the object, with one reference for the caller, or null.
QOR_EXPORT QORBaseUnknown* QORQueryDictionary(QORBaseUnknown* object, const IID& iid);
// The interface as a code extension of the named component answers it, without an object.
QOR_EXPORT QORBaseUnknown* QORQueryDictionary(const char* component, const IID& iid);
