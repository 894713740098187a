#pragma once

#include "System/QORExport.h"

// Non-zero on a developer's machine, where some checks and traces say more.
QOR_EXPORT int QORDevelopmentStage(int = 0);
QOR_EXPORT void QORSetDevelopmentStage(int stage);

// 2: the process runs without any display.
QOR_EXPORT int QORSysGetBatchMode();
QOR_EXPORT void QORSysSetBatchMode(int mode);
