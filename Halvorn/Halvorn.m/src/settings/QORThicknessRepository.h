#pragma once

#include <cstdint>

#include "System/QORExport.h"

class QORSettingRepository;

// How wide the thicknesses of attribute sets are. Applications may redefine 1 to 55; 56 to 63 always have 1
// to 8 pixels. Numbers that are none have 1 pixel. When asked to, the getters answer from the current
// viewer's display context.
QOR_EXPORT int QORGetPixelThickness(int thickness, int ofCurrentViewer);
QOR_EXPORT float QORGetMMThickness(int thickness, int ofCurrentViewer);
QOR_EXPORT void QORSetPixelThickness(int thickness, int pixels);
QOR_EXPORT void QORSetMMThickness(int thickness, float millimetres);

// As for the other repositories, see QORVisualizationRepository.h; here mode 2 resets everything, and the
// lock covers all widths.
QOR_EXPORT void QORInitializeThicknessRepository(int mode);
QOR_EXPORT QORSettingRepository* QORGetThicknessRepository();
QOR_EXPORT void QORCommitThicknessRepository();
QOR_EXPORT void QORSaveThicknessRepository();
QOR_EXPORT void QORRollbackThicknessRepository();
QOR_EXPORT char QORGetLockThickness();
QOR_EXPORT int32_t QORSetLockThickness(int lock);
