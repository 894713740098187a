#pragma once

#include <cstdint>

#include "System/QORExport.h"

class QORSettingRepository;
class QORVizDisplayContext;

// What the line types of attribute sets look like, 1 to 63. Applications may redefine those from 9 on.
// Numbers that are none count as line type 1. A viewer's display context has tables of its own.

// Type 1: 16 parts of a line, drawn where the bit is set, and how many pixels a part is long. Type 2: the
// code of a symbol. A context answers from its own table.
QOR_EXPORT void QORGetLinetype(int lineType, unsigned short* pattern, unsigned short* ratio,
                               unsigned short* type, QORVizDisplayContext* context);
QOR_EXPORT void QORSetLinetype(int lineType, unsigned short pattern, unsigned short ratio,
                               unsigned short type);

// The lengths that a line type repeats, the gaps negative, of the current viewer if there is one. The caller
// frees them; null when there are none.
QOR_EXPORT float* QORGetLinetypeSegments(int lineType, unsigned* count);
// At most 20. Only a driver of the host's own draws by them, in place of the pattern.
QOR_EXPORT void QORSetLinetypeSegments(int lineType, unsigned count, const float* segments);

// Gives a new display context the line types and thicknesses of the settings. Call it before a support gets
// the context: a fresh one draws all lines thin.
QOR_EXPORT void QORFillDisplayContext(QORVizDisplayContext& context);

// As for the other repositories, see QORVisualizationRepository.h; here mode 2 resets everything, and the
// lock covers all line types.
QOR_EXPORT void QORInitializeLinetypeRepository(int mode);
QOR_EXPORT QORSettingRepository* QORGetLinetypeRepository();
QOR_EXPORT void QORCommitLinetypeRepository();
QOR_EXPORT void QORSaveLinetypeRepository();
QOR_EXPORT void QORRollbackLinetypeRepository();
QOR_EXPORT char QORGetLockLinetype();
QOR_EXPORT int32_t QORSetLockLinetype(int lock);
// Notes that the font of the symbols was changed.
QOR_EXPORT void QORSetModifyLineFont();
