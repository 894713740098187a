#include "drawinfo/QORVisGPUStorageManager.h"

// Nothing is copied to a GPU so far.
void QORVisGPUStorageManager::sFreeStorageInAllManagers(unsigned, unsigned) {}

QORVisGPUStorage* QORVisGPUStorageManager::GetStorage(unsigned, unsigned) {
  static constinit QORVisGPUStorage placeholder{1};
  return &placeholder;
}
