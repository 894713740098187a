#pragma once

#include <string_view>

#include "stream/QORStreamer.h"

// What the streams of index and metadata share: a version, the number of entries, and texts.
namespace QORSGEntryStream {

inline void WriteHead(QORStreamer& streamer, size_t count) {
  streamer.WriteChar(0);
  streamer.WriteLong(static_cast<int>(count));
}

// The number of entries; 0 when the stream can't hold so many.
inline int ReadHead(QORStreamer& streamer) {
  constexpr unsigned SmallestEntry = 2;
  char version;
  int count;
  streamer.ReadChar(version);
  streamer.ReadLong(count);
  return streamer.CheckCount(count, SmallestEntry) ? count : 0;
}

// What WriteString wrote, in the bytes of the stream.
inline std::string_view ReadText(QORStreamer& streamer) {
  int length;
  streamer.ReadInt(length);
  if (!streamer.CheckCount(length, 1)) return {};
  const std::string_view text(streamer.GetBuffer() + streamer.GetCurrentPosition(), length);
  streamer.Advance(length);
  return text.substr(0, text.find('\0'));
}

}  // namespace QORSGEntryStream
