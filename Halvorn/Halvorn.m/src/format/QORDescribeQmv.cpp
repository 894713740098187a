/*
 * Keeps the version that streams are written with, one for the whole process, and a separate one
 * per thread for marshalling, and writes and reads the short record of a 1, a version and a 0.
 */
#include "format/QORDescribeQmv.h"

#include "stream/QORStreamer.h"

constinit std::atomic<int> QORDescribeQmv::_CurrentVersion{NewestVersion};

static constinit thread_local int unMarshalVersion = QORDescribeQmv::NewestVersion;

void QORDescribeQmv::SetCurrentVersion(int version, int force) {
  // 1102110 and 2100000 are taken; 1500000 lies in the gap and changes nothing.
  const bool exists = version <= 1102110 || (version >= 2100000 && version <= NewestVersion);
  if (exists || force) _CurrentVersion = version;
}

int QORDescribeQmv::GetUnMarshalCurrentVersion() {
  return unMarshalVersion;
}

void QORDescribeQmv::SetUnMarshalCurrentVersion(int version) {
  unMarshalVersion = version;
}

void QORDescribeQmv::Stream(QORStreamer& streamer) {
  streamer.WriteChar(1);
  streamer.WriteLong(streamer.GetCurrentVersion());
  streamer.WriteUInt(0);
}

void QORDescribeQmv::UnStream(QORStreamer& streamer) {
  char isPresent;
  int version;
  unsigned flags;
  streamer.ReadChar(isPresent);
  streamer.ReadLong(version);
  streamer.ReadUInt(flags);
}
