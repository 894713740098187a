#include "support/QORVisGPUStorageManager.h"

// Nothing is copied to a GPU so far.
void QORVisGPUStorageManager::sFreeStorageInAllManagers(unsigned, unsigned) {}
