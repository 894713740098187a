#pragma once

#include "System/QORExport.h"

// A small library beside this one that does what other libraries are needed for. Those bring much along, so
// it is loaded by the first file that needs it, and no program's start waits for it.
struct QORFormatLibrary {
  // Null when it can't be loaded; a report then says what is missing.
  template <class Entry>
  Entry* Find(const char* entry) const {
    return reinterpret_cast<Entry*>(FindAddress(entry));
  }

  const char* name;
  const char* packages;  // that it needs

 private:
  QOR_EXPORT void* FindAddress(const char* entry) const;
};
