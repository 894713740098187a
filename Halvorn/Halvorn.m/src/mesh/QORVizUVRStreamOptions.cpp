#include "mesh/QORVizUVRStreamOptions.h"

#include "stream/QORStreamer.h"

namespace {

// Older envelopes start with the format, which is a lower number.
constexpr int FirstWrittenVersion = 5;
constexpr _QORVizUVRFormat UVGeometry = 1;
constexpr auto NewerVersion = static_cast<HRESULT>(0x800E0500);

}  // namespace

HRESULT QORVizUVRStreamOptions::Stream(QORStreamer& streamer) const {
  if (_version >= FirstWrittenVersion) streamer.WriteInt(static_cast<int>(_version));
  streamer.WriteInt(_format);
  return _format == UVGeometry ? E_FAIL : S_OK;
}

HRESULT QORVizUVRStreamOptions::UnStream(QORStreamer& streamer) {
  streamer.ReadInt(_format);
  _version = _format >= FirstWrittenVersion ? static_cast<unsigned>(_format) : 0;
  if (_version != 0) streamer.ReadInt(_format);
  if (_version > NewestVersion) return NewerVersion;
  return _format == UVGeometry ? E_FAIL : S_OK;
}
