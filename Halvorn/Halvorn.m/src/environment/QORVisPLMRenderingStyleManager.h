#pragma once

#include <memory>

#include "System/QORMutex.h"
#include "graph/QORVisPLMRenderingStyleData.h"

// The rendering styles of the process: an array of them for each view mode that a viewpoint can name. The
// manager lives, and keeps its styles, while a GetManager has not met its Destroy.
class QOR_EXPORT QORVisPLMRenderingStyleManager {
 public:
  static constexpr unsigned SlotCount = 5;

  static QORVisPLMRenderingStyleManager* GetManager();
  static void Destroy();

  // Null where there is none; valid until the slot gets other styles.
  const QORVisPLMRenderingStyleData* GetRenderingStyle(unsigned slot, unsigned index) const;
  void ModifyRenderingStyle(unsigned slot, unsigned index, const QORVisPLMRenderingStyleData& style);
  // Takes over an array made by new[], unless there is no such slot.
  void SetRenderingStyles(unsigned slot, QORVisPLMRenderingStyleData* styles, unsigned count);
  void ResetRenderingStyles(unsigned slot) { SetRenderingStyles(slot, nullptr, 0); }

 private:
  struct Slot {
    std::unique_ptr<QORVisPLMRenderingStyleData[]> styles;
    unsigned count = 0;
  };

  QORVisPLMRenderingStyleManager() = default;

  static QORVisPLMRenderingStyleManager* _manager;
  static unsigned _nRef;
  static QORMutex _mutex;

  Slot _slots[SlotCount];
};
