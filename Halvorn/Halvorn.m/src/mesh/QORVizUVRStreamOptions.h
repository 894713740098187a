#pragma once

#include "System/QORSysTypes.h"
#include "stream/QORQMVSetting.h"

class QORStreamer;

// 1: reps are coded as UV geometry, which takes a library of its own. Others: as in every file.
using _QORVizUVRFormat = int32_t;

// How a UVR file is written, or was.
class QOR_EXPORT QORVizUVRStreamOptions {
 public:
  explicit QORVizUVRStreamOptions(_QORVizUVRFormat format = 0) : _format(format) {}

  _QORVizUVRFormat GetStreamingFormat() const { return _format; }
  void SetStreamingFormat(_QORVizUVRFormat format) { _format = format; }
  unsigned GetUVRVersion() const { return _version; }
  // Not owned; null for the usual ones.
  QORQMVSetting* GetQMVSettings() const { return _settings; }
  void SetQMVSettings(QORQMVSetting* settings) { _settings = settings; }
  QORVizTargetQMV GetQMVTargetVersion() const { return _target; }
  void SetQMVTargetVersion(QORVizTargetQMV target) { _target = target; }

  // The envelope of the file. Both fail for UV geometry, the reader also for a newer version.
  HRESULT Stream(QORStreamer& streamer) const;
  HRESULT UnStream(QORStreamer& streamer);

 private:
  static constexpr unsigned NewestVersion = 7;

  _QORVizUVRFormat _format;
  unsigned _version = NewestVersion;
  QORQMVSetting* _settings = nullptr;
  QORVizTargetQMV _target = 1102110;
};
