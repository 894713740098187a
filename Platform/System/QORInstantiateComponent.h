#pragma once

#include "System/QORBaseUnknown.h"

// Makes the objects of one component.
class QOR_EXPORT QORICreateInstance : public QORBaseUnknown {
  QORDeclareClass;

  // The object with one reference for the caller.
  virtual HRESULT CreateInstance(void** out) = 0;
};

// Makes an object of the named component and asks it for the interface. Add-ons may be absent: that fails
// quietly, with null. The name only selects among registered components; it never leads to a library.
QOR_EXPORT HRESULT QORInstantiateComponent(const char* component, const IID& iid, void** out);

// Makes an object of a class that another library registers when it is loaded, or answers null.
QOR_EXPORT QORBaseUnknown* QORCreateExternalObject(const char* className, const char* interfaceName,
                                                   const char* library, void* argument);

// Registers a component, in front of the dictionary's, which still answers for interfaces that this one
// lacks. A null factory takes it away.
using QORComponentFactory = QORBaseUnknown* (*)();
QOR_EXPORT void QORRegisterComponent(const char* component, QORComponentFactory factory);
