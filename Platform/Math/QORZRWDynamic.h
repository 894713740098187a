#pragma once

#include "System/QORExport.h"

// Finds the functions that create the tools of the tessellator, which may be missing.
class QOR_EXPORT QORZRWDynamic {
 public:
  enum Entry { CreateRefiner, CreateFitter };
  // Answers a new tool, which the caller casts to the class that the entry names.
  using Creator = void* (*)();

  // Null when nobody registered a function for the entry.
  static Creator Load(Entry entry);
  static void Register(Entry entry, Creator creator);
};
