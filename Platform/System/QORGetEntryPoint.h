#pragma once

#include "System/QORSysTypes.h"

struct QORLibraryHandler {
  void* EntryPoint;
};

// The entry of a library, see QORThrLibraryManager; without an entry name the library is only loaded.
// Null when either is missing. The handler stays valid.
QOR_EXPORT const QORLibraryHandler* QORGetEntryPoint(const char* library, const char* entry, void*, int, int,
                                                     int);
// Makes the address known as an entry of a library that need not exist as a file; null takes it away.
QOR_EXPORT void QORRegisterEntryPoint(const char* library, const char* entry, void* address);

// The catalogue: which library implements a protocol or an interface for a class. The name stays valid.
QOR_EXPORT HRESULT QORSysGetLibNameFromCtlg(const char* className, const char* protocol,
                                            const char*& library);
QOR_EXPORT void QORRegisterCatalogEntry(const char* className, const char* protocol, const char* library);
