/*
 * Keeps the options of a UVR stream, writes and reads its envelope, and passes the work on UV
 * geometry to entry points that are looked up by name in other libraries. The constructor takes
 * its defaults from the environment, and SetTargetVersion replaces the three versions together.
 * Stream and UnStream mirror each other step by step: version, format and, for UV geometry alone,
 * a header and an accuracy. A change to one needs the same change to the other, or later reads
 * start at the wrong place.
 */
#include "mesh/QORVizUVRStreamOptions.h"

#include <cstdio>
#include <cstdlib>

#include "System/QORGetEntryPoint.h"
#include "System/QORGetEnv.h"
#include "settings/QORGeomVisuTessParamHelper.h"
#include "stream/QORStreamer.h"

using Options = QORVizUVRStreamOptions;

namespace {

// Older envelopes start with the format, which is a lower number.
constexpr int FirstWrittenVersion = 5;
// Compared with the version of the UV coding, not with that of the envelope. The three targets set
// 10, 12 and 13, so UV geometry written for them carries an accuracy.
constexpr unsigned FirstWithAccuracy = 10;
// A failure other than E_FAIL, so a caller can tell a file that is too new from a library that is
// missing.
constexpr auto NewerVersion = static_cast<HRESULT>(0x800E0500);
constexpr const char* Encoding = "QORUVEncoding";

// The later variable wins: with UVVersion at 12 and UVUseVertexTangent set as well, two warnings
// are printed and the result is 14.
unsigned FindUVVersion() {
  constexpr unsigned WithVertexTangents = 14;
  unsigned version = 13;
  const auto force = [&](unsigned forced) {
    std::printf("WARNING : UV version forced to %d.\n", static_cast<int>(version = forced));
  };
  if (const char* const text = QORGetEnv("UVVersion")) force(static_cast<unsigned>(std::atoi(text)));
  if (QORGetEnv("UVUseVertexTangent")) force(WithVertexTangents);
  return version;
}

// The arguments have the types that the entry takes.
template <class... Arguments>
HRESULT Call(const char* library, const char* entry, std::type_identity_t<Arguments>... arguments) {
  // The cast cannot be checked, so the types spelled out at each call must match the signature of
  // the entry exactly. They are never deduced, as deduction would turn the references into copies.
  const QORLibraryHandler* const handler = QORGetEntryPoint(library, entry, nullptr, 1, 1, 0);
  return handler ? reinterpret_cast<HRESULT (*)(Arguments...)>(handler->EntryPoint)(arguments...) : E_FAIL;
}

}  // namespace

Options::QORVizUVRStreamOptions(_QORVizUVRFormat format) {
  // Read once, when the first object is made: later changes of the environment have no effect. The
  // accuracy below is asked for anew each time.
  static const unsigned uvVersion = FindUVVersion(), uvOptions = QORGetEnv("UVPolarVectors") ? 100 : 0,
                        fittingLevel = QORGetEnv("UVLevel3") ? 3 : 7;
  _values.format = format;
  _values.uvVersion = uvVersion, _values.uvOptions = uvOptions, _values.fittingLevel = fittingLevel;
  _values.uvAccuracy = static_cast<float>(QORGeomVisuTessParamHelper::Get3DFixedAccuracy());
}

HRESULT Options::SetTargetVersion(unsigned target, unsigned) {
  constexpr struct {
    unsigned envelope;
    QORVizTargetQMV qmv;
    unsigned uv;
  } Targets[] = {{5, 1101730, 10}, {6, 1101860, 12}, {7, 1102110, 13}};
  // Target 0 wraps round to the largest unsigned number, so this one test refuses both 0 and 4.
  // Nothing has been changed by then.
  if (target - 1 >= std::size(Targets)) return E_FAIL;
  const auto& [envelope, qmv, uv] = Targets[target - 1];
  _values.version = envelope, _values.target = qmv, _values.uvVersion = uv;
  return S_OK;
}

HRESULT Options::Stream(QORStreamer& streamer) {
  if (_values.version >= FirstWrittenVersion) streamer.WriteInt(static_cast<int>(_values.version));
  streamer.WriteInt(_values.format);
  if (_values.format != QORVizUVRFormatUVGeometry) return S_OK;
  const HRESULT result = WriteUVHeader(streamer);
  if (_values.uvVersion >= FirstWithAccuracy) streamer.WriteFloat(_values.uvAccuracy);
  return result;
}

HRESULT Options::UnStream(QORStreamer& streamer) {
  streamer.ReadInt(_values.format);
  // The first number is either a version or a format, so formats must stay below 5. The numbers 7,
  // 1 give version 7 and format 1; a lone 1 gives version 0 and format 1.
  _values.version = _values.format >= FirstWrittenVersion ? static_cast<unsigned>(_values.format) : 0;
  if (_values.version != 0) streamer.ReadInt(_values.format);
  if (_values.version > NewestVersion) return NewerVersion;
  if (_values.format != QORVizUVRFormatUVGeometry) return S_OK;
  const HRESULT result = ReadUVHeader(streamer);
  // Replaces the value from the constructor, so that a file without an accuracy reads the same
  // under any setting.
  _values.uvAccuracy = 0.1f;
  if (_values.uvVersion >= FirstWithAccuracy) streamer.ReadFloat(_values.uvAccuracy);
  return result;
}

HRESULT Options::WriteUVHeader(QORStreamer& streamer) {
  return Call<QORStreamer&, Options&>(Encoding, "QORWriteUVHeader", streamer, *this);
}

HRESULT Options::ReadUVHeader(QORStreamer& streamer) {
  return Call<QORStreamer&, Options&>(Encoding, "QORReadUVHeader", streamer, *this);
}

HRESULT Options::WriteUVBody(QORStreamer& streamer, QORRep* rep, unsigned char flag, unsigned value) {
  return Call<QORStreamer&, Options&, QORRep*, unsigned char, unsigned>(Encoding, "QORWriteUVBody", streamer,
                                                                        *this, rep, flag, value);
}

// Needs another library than its neighbours, so it can fail where they work. In that case `fitted`
// keeps the value that the caller gave it.
HRESULT Options::FitAndWriteUVBody(QORStreamer& streamer, QORRep* rep, unsigned char& fitted) {
  return Call<QORStreamer&, Options&, QORRep*, unsigned char&>("GeomPolybodyToUV", "QORFitAndWriteUVBody",
                                                               streamer, *this, rep, fitted);
}

HRESULT Options::ReadUVBody(QORStreamer& streamer, QORRep*& rep) {
  return Call<QORStreamer&, Options&, QORRep*&>(Encoding, "QORReadUVBody", streamer, *this, rep);
}

HRESULT Options::CleanupUV() {
  return Call<>(Encoding, "QORCleanupUV");
}

HRESULT QORReadUV(const char** names, unsigned count, QORRep** reps) {
  return Call<const char**, unsigned, QORRep**>(Encoding, "QORReadUVFiles", names, count, reps);
}

HRESULT QORReadUV(const char* name, QORUVDecoder& decoder) {
  return Call<const char*, QORUVDecoder&>(Encoding, "QORReadUVWithDecoder", name, decoder);
}

QORRep* QORReadUV(const char* name) {
  // Looked up by hand because Call takes the result of an entry to be an HRESULT, and this one
  // returns a pointer.
  const QORLibraryHandler* const handler = QORGetEntryPoint(Encoding, "QORReadUVFile", nullptr, 1, 1, 0);
  return handler ? reinterpret_cast<QORRep* (*)(const char*)>(handler->EntryPoint)(name) : nullptr;
}

HRESULT QORWriteUV(const char* path, QORRep* rep, float accuracy, unsigned options) {
  return Call<const char*, QORRep*, float, unsigned>(Encoding, "QORWriteUV", path, rep, accuracy, options);
}
