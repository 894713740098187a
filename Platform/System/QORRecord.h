#pragma once

#include <map>
#include <string>

#include "System/QORExport.h"

// Recording and replaying of a session. A recorded session keeps a level for each feature whose behaviour
// changed over time, so that a replay follows the rules of its day.
class QOR_EXPORT QORRecord {
 public:
  using Levels = std::map<std::string, int, std::less<>>;

  // Null unless a session is being recorded or replayed.
  static QORRecord* GetMain();
  static void StartCapture();
  static void StartReplay(const Levels& levels);
  // The levels of the session that ends.
  static Levels Stop();

  int IsCapture() const;
  int IsReplay() const;
  // 0 idle, 1 capture, 2 replay.
  int RecordMod() const;

  // Non-zero when the session knows the key; otherwise the level stays as it is.
  int GetSoftwareRecordLevel(const char* key, int& level) const;
  int SetSoftwareRecordLevel(const char* key, int level);
};
