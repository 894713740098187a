#pragma once

#include <string>

#include "System/QORExport.h"

class QORRep;
class QORUnicodeString;

struct SGTextDebugRepTreeSettings {
  bool writesMatrices = false;
  // A hidden rep becomes the text "Hidden".
  bool skipsHidden = false;
};

// Writes a tree of reps as JSON, for a look from a debugger or a host. `depth` is the number of levels, all
// when it is negative; reps beyond it become the text "...".
class QOR_EXPORT SGTextDebugRepTree {
 public:
  static std::string DebugRepTreeToString(QORRep* rep, SGTextDebugRepTreeSettings settings, int depth);
  // A file that can't be opened is skipped.
  static void DebugRepTreeToFile(const std::string& path, QORRep* rep, SGTextDebugRepTreeSettings settings,
                                 int depth);
  static void DebugRepTreeToFile(const QORUnicodeString& path, QORRep* rep,
                                 SGTextDebugRepTreeSettings settings, int depth);
  // Into the next numbered file of the directory QORTemp, or of the temporary one.
  static void DebugRepTree(QORRep* rep, SGTextDebugRepTreeSettings settings, int depth);
};
