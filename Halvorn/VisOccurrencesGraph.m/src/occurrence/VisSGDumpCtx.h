#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "System/QORExport.h"

class QORRep;
class VisSGOccurrenceGraphObserverBase;
class VisSGOccurrenceNode;

// Writes an observer's reps and occurrences as Graphviz files, one for each operation that changed them.
class QOR_EXPORT VisSGDumpCtx {
 public:
  using Observer = VisSGOccurrenceGraphObserverBase;

  // The name starts those of the files.
  static VisSGDumpCtx* CreateDumpCtx(const char* name);

  void DumpRepHierarchy(const Observer& observer, QORRep* rootRep);
  void DumpOccurenceHierarchy(const Observer& observer);
  void FlushDump(const char* label);

 private:
  uint32_t DumpRep(const Observer& observer, QORRep& rep);
  uint32_t DumpNode(const VisSGOccurrenceNode& node);

  std::string _name = "RepOccTree";
  std::string _reps, _occurrences, _links;
  std::string _lastWritten;
  std::map<const QORRep*, uint32_t> _repIds;
  uint32_t _nextId = 0;
  uint32_t _fileNumber = 0;
};
