#pragma once

#include "System/QORSysTypes.h"

class QORString;
class QORVizViewer;

// A view mode is a set of bits for what a viewer draws. Some need others, some exclude others; what is asked
// for now wins over what was there before.

// The mode after these bits were switched on or off.
QOR_EXPORT int QORVizGetValidViewerViewMode(int bits, int on, int current);
// The same for the mode of a filter on reps; its own marker 0x100 stands apart.
QOR_EXPORT int QORVizGetValidRepFilterViewMode(int bits, int on, int current);

struct QORVizViewModesFeedback {
  enum Status : int32_t {
    Fits = 0,
    ViewerNeeds = 1,           // the viewer must also carry the bits given
    ViewerCannot = 2,          // it needs these bits but cannot take them
    InvalidViewerMode = 3,     // the valid one is given
    InvalidRepFilterMode = 4,  // likewise
    NothingNeeded = 5
  };
  int32_t status = NothingNeeded;
  int32_t viewMode = 0;
};
// Whether a filter's view mode, 0 for none, fits that of the viewer.
QOR_EXPORT QORVizViewModesFeedback QORVizValidateRepFilterViewerViewMode(int viewerMode, int filterMode);
// Which bits of the viewer forbid the requested ones, and which would go.
QOR_EXPORT void QORVizGetIncompatibleAndRemovedViewModes(int requested, int viewerMode, int& incompatible,
                                                         int& removed);

// The kind of window that the viewer's mode is meant for; empty without a viewer.
QOR_EXPORT QORString GetViewModeWindowType(QORVizViewer* viewer);
QOR_EXPORT void SetViewModeWindowType(QORVizViewer* viewer, const QORString& type);
