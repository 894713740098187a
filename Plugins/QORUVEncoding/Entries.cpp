// What QORVizUVRStreamOptions finds by name. A file of UV geometry alone is a UVR file of that format.
#include "UVRecords.h"
#include "format/QORDescribeQmv.h"
#include "format/QORReadWriteQmv.h"
#include "graph/QORRep.h"
#include "mesh/QORVizUVRStreamOptions.h"
#include "stream/QORStreamer.h"

using Options = QORVizUVRStreamOptions;

namespace {

// Of the records of this library.
constexpr unsigned Layout = 1;

}  // namespace

extern "C" {

QOR_EXPORT HRESULT QORWriteUVHeader(QORStreamer& streamer, Options& options) {
  for (const unsigned value : {Layout, options.GetUVVersion(), options.GetUVOptions()})
    streamer.WriteUInt(value);
  return S_OK;
}

QOR_EXPORT HRESULT QORReadUVHeader(QORStreamer& streamer, Options& options) {
  unsigned layout, version;
  streamer.ReadUInt(layout);
  streamer.ReadUInt(version);
  streamer.ReadUInt(options.GetUVOptions());
  options.SetUVVersion(version);
  return layout == Layout && !streamer.IsCorrupted() ? S_OK : E_FAIL;
}

QOR_EXPORT HRESULT QORWriteUVBody(QORStreamer& streamer, Options&, QORRep* rep, unsigned char, unsigned) {
  return rep && UVRecords::Write(streamer, *rep) && !streamer.IsCorrupted() ? S_OK : E_FAIL;
}

// After a failure the caller destroys what it has got.
QOR_EXPORT HRESULT QORReadUVBody(QORStreamer& streamer, Options&, QORRep*& rep) {
  rep = nullptr;
  UVRecords::Read(streamer, rep);
  return streamer.IsCorrupted() ? E_FAIL : S_OK;
}

// Nothing is kept between calls.
QOR_EXPORT HRESULT QORCleanupUV() {
  return S_OK;
}

QOR_EXPORT QORRep* QORReadUVFile(const char* name) {
  Options options;
  QORRep* rep = nullptr;
  if (name) QORReadUVR(QORUnicodeString(name), options, rep);
  return rep;
}

// Those that fail stay null.
QOR_EXPORT HRESULT QORReadUVFiles(const char** names, unsigned count, QORRep** reps) {
  if (!names || !reps) return E_INVALIDARG;
  HRESULT result = S_OK;
  for (unsigned i = 0; i < count; ++i) {
    if (!(reps[i] = QORReadUVFile(names[i]))) result = E_FAIL;
  }
  return result;
}

}  // extern "C"

// The library has a function of this name for C++, which calls this one.
QOR_EXPORT HRESULT WriteUVFile(const char* path, QORRep* rep, float accuracy,
                               unsigned uvOptions) asm("QORWriteUV");
HRESULT WriteUVFile(const char* path, QORRep* rep, float accuracy, unsigned uvOptions) {
  Options options(QORVizUVRFormatUVGeometry);
  options.SetUVAccuracy(accuracy);
  options.SetUVOptions(uvOptions);
  options.SetQMVTargetVersion(QORDescribeQmv::NewestVersion);
  return path ? QORWriteUVR(QORUnicodeString(path), options, rep) : E_INVALIDARG;
}
