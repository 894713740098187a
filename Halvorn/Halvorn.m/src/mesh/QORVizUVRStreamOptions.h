#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "System/QORListVal.h"
#include "System/QORSysTypes.h"
#include "System/QORUnicodeString.h"
#include "stream/QORQMVSetting.h"

class QORBaseUnknown;
class QORRep;
class QORStreamer;
class QORUVDecoder;

// 1: reps are coded as UV geometry, by the library QORUVEncoding. Others: as in every file.
using _QORVizUVRFormat = int32_t;
inline constexpr _QORVizUVRFormat QORVizUVRFormatUVGeometry = 1;
using _QORVizUVRMode = int32_t;

// How a UVR file is written, or was. What needs a library that is missing answers E_FAIL.
class QOR_EXPORT QORVizUVRStreamOptions {
 public:
  explicit QORVizUVRStreamOptions(_QORVizUVRFormat format = 0);
  // Without the names of containers.
  QORVizUVRStreamOptions(const QORVizUVRStreamOptions& source) : _values(source._values) {}
  QORVizUVRStreamOptions& operator=(const QORVizUVRStreamOptions&) = default;

  _QORVizUVRFormat GetStreamingFormat() const { return _values.format; }
  void SetStreamingFormat(_QORVizUVRFormat format) { _values.format = format; }
  _QORVizUVRMode GetUnStreamMode() const { return _values.unStreamMode; }
  void SetUnStreamMode(_QORVizUVRMode mode) { _values.unStreamMode = mode; }
  QORVizQMVAccessMode GetAccessMode() const { return _values.accessMode; }
  void SetAccessMode(QORVizQMVAccessMode mode) { _values.accessMode = mode; }
  // Not owned; null for the usual ones.
  QORQMVSetting* GetQMVSettings() const { return _values.settings; }
  void SetQMVSettings(QORQMVSetting* settings) { _values.settings = settings; }
  unsigned char GetSkipUselessBags() const { return _values.skipsUselessBags; }
  void SetSkipUselessBags(unsigned char skip) { _values.skipsUselessBags = skip; }

  // Versions: of the envelope, the UV coding and all else. Targets 1 to 3 set all three. The usual target for
  // all else is an old one, which has no physically based materials; 0 stands for the newest, which keeps
  // them.
  unsigned GetUVRVersion() const { return _values.version; }
  unsigned GetUVVersion() const { return _values.uvVersion; }
  void SetUVVersion(unsigned version) { _values.uvVersion = version; }
  QORVizTargetQMV GetQMVTargetVersion() const { return _values.target; }
  void SetQMVTargetVersion(QORVizTargetQMV target) { _values.target = target; }
  HRESULT SetTargetVersion(unsigned target, unsigned unused);

  // What the libraries that code and fit UV geometry read.
  unsigned& GetUVOptions() { return _values.uvOptions; }
  void SetUVOptions(const unsigned& options) { _values.uvOptions = options; }
  float GetUVAccuracy() const { return _values.uvAccuracy; }
  void SetUVAccuracy(float accuracy) { _values.uvAccuracy = accuracy; }
  float GetStreamAccuracy() const { return _values.streamAccuracy; }
  void SetStreamAccuracy(float accuracy) { _values.streamAccuracy = accuracy; }
  unsigned char GetNoMemoryShortTangents() const { return _values.noMemoryShortTangents; }
  void SetNoMemoryShortTangents(unsigned char on) { _values.noMemoryShortTangents = on; }
  unsigned GetFittingLevel() const { return _values.fittingLevel; }

  // The containers of applications that go with the stream. The models are not owned.
  QORListValQORUnicodeString GetAutoLoadContainerList() const { return _containers; }
  void SetAutoLoadContainerList(const QORListValQORUnicodeString& names) { _containers = names; }
  QORBaseUnknown* GetUnstreamModelForContainers() const { return _values.unstreamModel; }
  void SetUnstreamModelForContainers(QORBaseUnknown* model) { _values.unstreamModel = model; }
  QORBaseUnknown* GetStreamModelForContainers() const { return _values.streamModel; }
  void SetStreamModelForContainers(QORBaseUnknown* model) { _values.streamModel = model; }

  // The envelope of the file. The reader fails for a newer version.
  HRESULT Stream(QORStreamer& streamer);
  HRESULT UnStream(QORStreamer& streamer);
  HRESULT WriteUVBody(QORStreamer& streamer, QORRep* rep, unsigned char flag, unsigned value);
  HRESULT FitAndWriteUVBody(QORStreamer& streamer, QORRep* rep, unsigned char& fitted);
  HRESULT ReadUVBody(QORStreamer& streamer, QORRep*& rep);
  static HRESULT CleanupUV();

 private:
  friend class QORVizUVRRep;
  static constexpr unsigned NewestVersion = 7;

  HRESULT WriteUVHeader(QORStreamer& streamer);
  HRESULT ReadUVHeader(QORStreamer& streamer);

  struct {
    _QORVizUVRFormat format = 0;
    _QORVizUVRMode unStreamMode = 1;
    QORVizQMVAccessMode accessMode = 16;
    QORVizTargetQMV target = 1102110;
    unsigned version = NewestVersion, uvVersion = 0, uvOptions = 0, fittingLevel = 0;
    float uvAccuracy = 0, streamAccuracy = 0;
    QORQMVSetting* settings = nullptr;
    QORBaseUnknown *unstreamModel = nullptr, *streamModel = nullptr;
    unsigned char skipsUselessBags = 0, noMemoryShortTangents = 0;
    std::vector<std::string> filesOnTheWay;         // those whose reps led to this one, and itself
    std::shared_ptr<std::atomic<int>> filesToLoad;  // null for a file that no rep led to
  } _values;
  QORListValQORUnicodeString _containers;
};

// Files of UV geometry alone, which that library reads and writes. E_FAIL and null without it.
QOR_EXPORT HRESULT QORReadUV(const char** names, unsigned count, QORRep** reps);
QOR_EXPORT HRESULT QORReadUV(const char* name, QORUVDecoder& decoder);
QOR_EXPORT QORRep* QORReadUV(const char* name);
QOR_EXPORT HRESULT QORWriteUV(const char* path, QORRep* rep, float accuracy, unsigned options);
