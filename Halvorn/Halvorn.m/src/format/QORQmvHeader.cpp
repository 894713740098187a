/*
 * Gathers what a tessellated-geometry file says about its own tessellation, and moves it into and
 * out of a streamer. The values come from the settings of the session, from setters or from a
 * file. Stream and UnStream go through them in one fixed order without any tags, so a change to
 * one has to be made in the other as well. ReadFrom looks up the streamer that suits the version
 * of the file and leaves the rest to UnStream.
 */
#include "format/QORQmvHeader.h"

#include <algorithm>
#include <ctime>
#include <memory>

#include "System/QORGetEnv.h"
#include "format/QORDescribeQmv.h"
#include "format/QORQMVContainer.h"
#include "settings/QORGeomVisuTessParamAccess.h"
#include "stream/QORStreamer.h"

HRESULT QORQmvHeader::FillFromSession(int version, bool overridden) {
  using Access = QORGeomVisuTessParamAccess;
  using Param = QORGeomVisuTessParam;
  _version = version;
  _timeStamp = static_cast<int>(std::time(nullptr));
  // Only the presence of the variables counts, not their value: one that is set to "0" switches
  // its option on as well.
  _wireGaps = QORGetEnv("QORTessWYSIWYG") != nullptr;
  _edgeSmoothness = QORGetEnv("QORVisEdgeSmoothness") != nullptr;
  const std::unique_ptr<Access> access(Access::CreateParamAccess(nullptr));
  Param parameters;
  // A failure here leaves the version, the time stamp and the two switches above already set, and
  // the other values as they were.
  if (!access || FAILED(access->GetParam(overridden ? Access::Overridden : Access::Stored,
                                         Access::Accuracies | Access::MeshQuality, parameters)))
    return E_FAIL;
  Param::AccuracyMode mode3D = Param::Proportional, mode2D = Param::Proportional;
  bool adaptive = false;
  // Entries in braces are evaluated from left to right, so each mode is known before the sag that
  // is asked for by it. No failure cuts the list short: whatever can be had is filled in, and the
  // results are judged together at the end.
  const HRESULT results[] = {parameters.GetAccuracyMode(Param::Dimension3D, mode3D),
                             parameters.GetAccuracy(Param::Dimension3D, mode3D, _3DSag),
                             parameters.GetAccuracyMode(Param::Dimension2D, mode2D),
                             parameters.GetAccuracy(Param::Dimension2D, mode2D, _2DSag),
                             parameters.GetAccuracy(Param::DimensionCurve, Param::Fixed, _curveAccuracy),
                             parameters.GetOptimizedMeshMode(_tessellation[1]),
                             parameters.GetAdaptiveQualityActivated(adaptive)};
  _3DMode = mode3D;
  _2DMode = mode2D;
  _adaptiveQuality = adaptive;
  return std::ranges::all_of(results, [](HRESULT result) { return SUCCEEDED(result); }) ? S_OK : E_FAIL;
}

void QORQmvHeader::Get3DSagInformations(int& mode, double& sag, double& curves) const {
  mode = _3DMode;
  sag = _3DSag;
  curves = _curveAccuracy;
}
void QORQmvHeader::Set3DSagInformations(int mode, double sag, double curves) {
  _3DMode = mode;
  _3DSag = sag;
  _curveAccuracy = curves;
}
void QORQmvHeader::Get2DSagInformations(int& mode, double& sag) const {
  mode = _2DMode;
  sag = _2DSag;
}
void QORQmvHeader::Set2DSagInformations(int mode, double sag) {
  _2DMode = mode;
  _2DSag = sag;
}
void QORQmvHeader::GetTessellationInformations(unsigned& first, unsigned& optimizedMesh) const {
  first = _tessellation[0];
  optimizedMesh = _tessellation[1];
}
void QORQmvHeader::SetTessellationInformations(unsigned first, unsigned optimizedMesh) {
  _tessellation[0] = first;
  _tessellation[1] = optimizedMesh;
}

bool QORQmvHeader::GetBoundingBox(float box[6]) const {
  // Without a box the caller's array stays untouched, so its content means nothing after false.
  if (_hasBox) std::copy_n(_box, 6, box);
  return _hasBox;
}
void QORQmvHeader::SetBoundingBox(const float box[6]) {
  std::copy_n(box, 6, _box);
  _hasBox = true;
}

void QORQmvHeader::Stream(QORStreamer& streamer) const {
  // One byte goes in front, which UnStream skips without looking at it.
  streamer.WriteChar(1);
  streamer.WriteLong(_version);
  streamer.WriteLong(_timeStamp);
  streamer.WriteInt(_3DMode);
  streamer.WriteDouble(_3DSag);
  streamer.WriteDouble(_curveAccuracy);
  streamer.WriteInt(_2DMode);
  streamer.WriteDouble(_2DSag);
  for (const unsigned value : {_adaptiveQuality, _tessellation[0], _tessellation[1]})
    streamer.WriteUInt(value);
  for (const int value : {_wireGaps, _edgeSmoothness, _xoTextMode}) streamer.WriteInt(value);
  streamer.WriteBoolean(_hasBox);
  // The six floats are in the stream only after a true flag; a reader that took them without
  // asking would be 24 bytes off for the data behind them.
  if (_hasBox) streamer.WriteFloat(_box, 6);
  _data.Stream(streamer);
}

void QORQmvHeader::UnStream(QORStreamer& streamer) {
  streamer.Advance(1);
  streamer.ReadLong(_version);
  streamer.ReadLong(_timeStamp);
  streamer.ReadInt(_3DMode);
  streamer.ReadDouble(_3DSag);
  streamer.ReadDouble(_curveAccuracy);
  streamer.ReadInt(_2DMode);
  streamer.ReadDouble(_2DSag);
  // Pointers, since a list of the values themselves would hold copies, and the members would stay
  // unread.
  for (unsigned* const value : {&_adaptiveQuality, &_tessellation[0], &_tessellation[1]})
    streamer.ReadUInt(*value);
  for (int* const value : {&_wireGaps, &_edgeSmoothness, &_xoTextMode}) streamer.ReadInt(*value);
  _hasBox = streamer.ReadBoolean();
  if (_hasBox) streamer.ReadFloat(_box, 6);
  _data.UnStream(streamer);
}

bool QORQmvHeader::ReadFrom(QORQMVContainer& file) {
  // Version 210042400 and later have a streamer of this name in the file itself; 210042399 still
  // has a child container of that name, whose main stream is taken.
  const bool isStreamer = file.GetQMVVersion() >= StreamerVersion;
  const QORQMVContainer* const container = isStreamer ? &file : file.GetChildContainer(Name);
  QORStreamer* const streamer =
      container ? container->GetStreamer(isStreamer ? Name : QORQMVContainer::MainStream) : nullptr;
  if (!streamer) return false;
  // WriteHeader puts this description in front in the streamer form only, so it is read in that
  // case only.
  if (isStreamer) QORDescribeQmv::UnStream(*streamer);
  UnStream(*streamer);
  // The members have been overwritten by then, even when the answer is false.
  return !streamer->IsCorrupted();
}
