#pragma once

#include "System/QORExport.h"

class QORSettingRepository;

// The repository behind the visualization settings, as a whole.

enum QORVisualizationRepositoryMode {
  QORReadSettings = 0,
  QORWriteDefaultSettings = 1,
  QORResetSettings = 2
};

// What mode 2 resets to the administrator's values, or else the defaults.
enum QORVisualizationSettingGroup {
  QORAllSettings = 0,
  QORPerformanceSettings = 1,
  QORNavigationSettings = 2,
  QORDisplaySettings = 3,
  QORAxisSystemSetting = 4,
  QORLightingSettings = 5
};

// Makes the settings ready, which the first function that needs them does too, and commits them. Mode 1
// chooses the defaults in the user's name, also against the administrator's values, but for OpaqueFaces,
// which it turns on, and GhostedTransparencyValue, which becomes 0. Mode 2 resets a group: all of them are
// then as for a new user.
QOR_EXPORT void QORInitializeVisualizationRepository(int mode, int group);
QOR_EXPORT QORSettingRepository* QORGetVisualizationRepository();

// Written settings hold at once. Saving keeps them for the next process; a rollback returns to the last
// commit.
QOR_EXPORT void QORCommitVisualizationRepository();
QOR_EXPORT void QORSaveVisualizationRepository();
QOR_EXPORT void QORRollbackVisualizationRepository();

// Whether somebody chose the frame rate for loading large data.
QOR_EXPORT int QORIsLDHTargetFramerateExplicit();
