#pragma once

#include "System/QORSysTypes.h"
#include "stream/QORQMVSetting.h"

class QORColorMap;
class QORILockBytes2;
class QORQmvHeader;
class QORRep;
class QORSceneGraphImpl;
class QORUnicodeString;
class QORVizUVRStreamOptions;
struct QORVizReadQMVMultipleDescriptor;
struct QORVizReadQMVSingleDescriptor;

// Reads and writes scenes as tessellated-geometry files.
//
// Files come from anywhere: what is damaged is refused as a whole, and a root only comes with success. It
// has the reference of its creation. Large files are read on several threads. Arrays and blocks that are
// handed out are freed by the caller; a file that can't be written stays as it was.

// What reading and writing answer. A report says the same of files that can't be read, and tells why one
// can't be written.
enum QORQmvStatus : int {
  QORQmvSuccess = 0,
  QORQmvNoAccess = 1,
  QORQmvOtherKindOfFile = 2,
  QORQmvUnknownVersion = 3,
  QORQmvDamaged = 4,
  QORQmvNoRoot = 5,
  QORQmvNoMemory = 6  // or too large for the format
};

struct qmvFileStatus {
  int status;  // a QORQmvStatus
  QORRep* root;
};

// From a file, or from memory without a path. The header may be null, and so may the scene graph, which gets
// the root and all that the file says about it. With `maxThreads` 0 the process' own number holds.
QOR_EXPORT qmvFileStatus QmvReadMain(QORVizQMVAccessMode mode, int level, const char* path,
                                     const char* buffer, unsigned size, const QORSettingQmv* setting,
                                     QORQmvHeader** header, int maxThreads, QORSceneGraphImpl* sceneGraph);
// Without a header the file gets one of the current settings.
// Releases refuse files of a newer version than their own, whatever these hold. To write for an older one
// give its version as the target, such as 210042530: what such files can't hold is reported.
QOR_EXPORT int QmvWriteMain(QORRep* root, QORVizQMVAccessMode mode, QORVizTargetQMV target, const char* path,
                            QORQMVSetting& settings, const QORSettingQmv* setting, QORQmvHeader* header,
                            QORSceneGraphImpl* sceneGraph);
QOR_EXPORT int QmvWriteMain(QORRep* root, QORVizQMVAccessMode mode, QORVizTargetQMV target, char*& buffer,
                            unsigned& size, QORQMVSetting& settings, const QORSettingQmv* setting,
                            QORQmvHeader* header, QORSceneGraphImpl* sceneGraph);

// These read and write reps alone. Names and metadata belong to a scene graph: LoadFromQMV and SaveToQMV of
// QORSceneGraph keep them.
//
// Null when the file can't be read.
QOR_EXPORT QORRep* QORReadQmv(const char* buffer, int size);
QOR_EXPORT QORRep* QORReadQmv(const char* path, QORSettingQmv setting, QORVizQMVAccessMode mode);
QOR_EXPORT QORRep** QORReadQmv(const char* const* paths, int count, QORSettingQmv setting);
// The version in which these write.
QORVizTargetQMV QORGetUsualQmvTarget();
// 0 for success. Colour map and flag change nothing.
QOR_EXPORT int QORWriteQmv(QORRep* rep, char*& buffer, int& size, QORSettingQmv setting, QORColorMap* colors,
                           unsigned char flag);
QOR_EXPORT int QORWriteQmv(QORRep* rep, const char* path, QORSettingQmv setting, QORColorMap* colors,
                           unsigned char flag, QORVizQMVAccessMode mode = QORQMVCompoundStorage);

// What would come back from a file, or null; but its textures share their texels with those of the rep.
QOR_EXPORT QORRep* QORCopyRep(QORRep* rep);

// Several files at once, in memory. The answers come in their order.
QOR_EXPORT qmvFileStatus* QORReadQmvFilesMT(const char* const* buffers, const int* sizes, int count,
                                            QORSettingQmv setting, int maxThreads, int level,
                                            QORVizQMVAccessMode mode);
// One after the other; for each the first of store, memory and name that is given.
QOR_EXPORT qmvFileStatus* ReadQmvFilesMonothread(QORILockBytes2* const* stores, const char* const* buffers,
                                                 const int* sizes, const char* const* paths, int count,
                                                 QORSettingQmv setting, int level, QORVizQMVAccessMode mode);

// These give the rep that AddQMVRepHeader makes.
QOR_EXPORT QORRep* QORReadQMVRepSync(const QORVizReadQMVSingleDescriptor& descriptor, int& status,
                                     QORVizQMVAccessMode mode);
QOR_EXPORT QORRep* QORReadQMVRep(const QORVizReadQMVSingleDescriptor& descriptor, int& status,
                                 QORVizQMVAccessMode mode);
QOR_EXPORT QORRep* QORCreateSmartRep(const QORVizReadQMVSingleDescriptor& descriptor);
// Several at once; of stores, names and memory the first that is given. The statuses may be null.
QOR_EXPORT HRESULT QORReadQMVReps(const QORVizReadQMVMultipleDescriptor& descriptor, int count, QORRep** reps,
                                  int* statuses, QORVizQMVAccessMode mode);

// UVR files: the same behind an envelope, which the options write and read. A failed read gives a null rep.
QOR_EXPORT HRESULT QORReadUVR(const QORUnicodeString& path, QORVizUVRStreamOptions& options, QORRep*& rep);
QOR_EXPORT HRESULT QORReadUVR(QORILockBytes2* store, QORVizUVRStreamOptions& options, QORRep*& rep);
QOR_EXPORT HRESULT QORWriteUVR(const QORUnicodeString& path, QORVizUVRStreamOptions& options, QORRep* rep);
