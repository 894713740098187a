#pragma once

#include "System/QORExport.h"

// Libraries that are loaded by name at run time. A name is bare: "lib", ".dll" and ".so" around it are
// ignored, and one that holds a path is refused. Registered entries come first, then the file of that name in
// the folder of this library; no other place is searched. What was loaded stays. A file that can't be opened
// is reported once; a missing one isn't. An entry `QORBeginLibrary` is called first, maybe by several
// threads; no process forks meanwhile.
class QOR_EXPORT QORThrLibraryManager {
 public:
  // Null when the library or the entry is missing. `searchAgain` opens a file anew that could not be opened
  // before: the process may only have been short of memory or files.
  static void* GetFunctionAddress(const char* library, const char* entry, bool searchAgain = false);
  // Opens the library, whose initialisers may register things.
  static bool Load(const char* library);
  // Whether the name is that of the render engine or of a registered library. Opens nothing.
  static bool IsKnown(const char* library);
};
