/*
 * Holds the single, counted store of rendering styles: the first GetManager makes it, the matching
 * last Destroy deletes it, and each slot owns its array.
 */
#include "environment/QORVisPLMRenderingStyleManager.h"

#include <mutex>
#include <utility>

using Manager = QORVisPLMRenderingStyleManager;

constinit Manager* Manager::_manager = nullptr;
constinit unsigned Manager::_nRef = 0;
constinit QORMutex Manager::_mutex;

Manager* Manager::GetManager() {
  const std::lock_guard lock(_mutex);
  if (_nRef++ == 0) _manager = new Manager;
  return _manager;
}

void Manager::Destroy() {
  const std::lock_guard lock(_mutex);
  // The null test keeps a surplus call from taking the count below zero, after which the next
  // GetManager wouldn't make a manager.
  if (_manager && --_nRef == 0) delete std::exchange(_manager, nullptr);
}

const QORVisPLMRenderingStyleData* Manager::GetRenderingStyle(unsigned slot, unsigned index) const {
  return slot < SlotCount && index < _slots[slot].count ? &_slots[slot].styles[index] : nullptr;
}

void Manager::ModifyRenderingStyle(unsigned slot, unsigned index, const QORVisPLMRenderingStyleData& style) {
  const std::lock_guard lock(_mutex);
  if (GetRenderingStyle(slot, index)) _slots[slot].styles[index] = style;
}

void Manager::SetRenderingStyles(unsigned slot, QORVisPLMRenderingStyleData* styles, unsigned count) {
  if (slot >= SlotCount) return;
  const std::lock_guard lock(_mutex);
  _slots[slot].styles.reset(styles);
  // Without an array the count must be zero, or GetRenderingStyle would index into null.
  _slots[slot].count = styles ? count : 0;
}
