#pragma once

#include "System/QORSysTypes.h"
#include "stream/QORQMVSetting.h"

class QORQmvHeader;
class QORRep;

// Questions about tessellated-geometry files, for applications that keep such files beside their models.

// The first positive sag of a body in the scene, depth first; 0 without one.
QOR_EXPORT float QORVisGetSag(QORRep* rep);
// The same for a file in memory, and for several files by name. The array comes from malloc, and has 0 for
// what can't be read; it is null when nothing was asked for.
QOR_EXPORT float QORVisGetSag(char* buffer, int size);
QOR_EXPORT void QORVisGetSag(char** files, int count, float*& sags);

// Writes a file in memory again with other settings. 0 for success; the new one comes from malloc.
QOR_EXPORT int QORVisGenerateQmv(char* in, int inSize, char*& out, int& outSize, QORSettingQmv setting);

// S_OK when the file was tessellated as the session would do it now. With mode 0 only the user's own settings
// count, not those that override them.
QOR_EXPORT HRESULT CompareQmvHeaderWithSession(QORQmvHeader* header, unsigned char mode);
// 1 when all that was read can be kept: bodies know what they stand for, and none has lines for edges.
QOR_EXPORT unsigned ComputeCacheVersionFromQMV(QORRep& rep);
