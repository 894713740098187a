#pragma once

#include "System/QORRawColl.h"
#include "System/QORSysTypes.h"

class QORPickPath;
class QORPickPathList;

// Whether both are hits on one rep, one on a face and the other on an edge of it.
QOR_EXPORT bool CheckForContiguity(QORPickPath* a, QORPickPath* b);

// Fills `result` with the seeds and all candidates that are connected with them, also through one another.
// All three hold indices into the list. Without candidates the result stays as it is.
QOR_EXPORT HRESULT ComputeRepPathesAdjacency(QORPickPathList& paths, const QORRawColl<int>& seeds,
                                             const QORRawColl<int>& candidates, QORRawColl<int>& result);
