/*
 * Writes and reads the eight lists of values. Stream first puts one byte that tells which lists
 * hold anything, then a count and the values of each of those, and UnStream follows the same path
 * back. Both rely on ForEachList for the order and on the overloads of Write and Read for the form
 * of each type.
 */
#include "stream/QORSGData.h"

#include <cstdlib>

#include "stream/QORStreamer.h"

namespace {

void Write(QORStreamer& streamer, bool v) {
  streamer.WriteBit(v);
}
void Write(QORStreamer& streamer, char v) {
  streamer.WriteChar(v);
}
void Write(QORStreamer& streamer, unsigned char v) {
  streamer.WriteUChar(v);
}
void Write(QORStreamer& streamer, int v) {
  streamer.WriteInt(v);
}
void Write(QORStreamer& streamer, unsigned v) {
  streamer.WriteUInt(v);
}
void Write(QORStreamer& streamer, float v) {
  streamer.WriteFloat(v);
}
void Write(QORStreamer& streamer, double v) {
  streamer.WriteDouble(v);
}
void Write(QORStreamer& streamer, const QORUnicodeString& v) {
  streamer.WriteString(v.ConvertToChar());
}

void Read(QORStreamer& streamer, bool& v) {
  v = streamer.ReadBit() != 0;
}
void Read(QORStreamer& streamer, char& v) {
  streamer.ReadChar(v);
}
void Read(QORStreamer& streamer, unsigned char& v) {
  streamer.ReadUChar(v);
}
void Read(QORStreamer& streamer, int& v) {
  streamer.ReadInt(v);
}
void Read(QORStreamer& streamer, unsigned& v) {
  streamer.ReadUInt(v);
}
void Read(QORStreamer& streamer, float& v) {
  streamer.ReadFloat(v);
}
void Read(QORStreamer& streamer, double& v) {
  streamer.ReadDouble(v);
}
// ReadString gives the text in a block from malloc, which has to be freed here.
void Read(QORStreamer& streamer, QORUnicodeString& v) {
  char* text;
  streamer.ReadString(text);
  v = QORUnicodeString(text);
  std::free(text);
}

}  // namespace

// The position in this order is the list's bit in a stream, so changing it makes stored data
// unreadable.
template <class Self, class F>
void QORSGData::ForEachList(Self& self, F f) {
  f(self._Bools), f(self._Chars), f(self._UChars), f(self._Ints);
  f(self._UInts), f(self._Floats), f(self._Doubles), f(self._Strings);
}

bool QORSGData::IsEmpty() const {
  unsigned count = 0;
  ForEachList(*this, [&](const auto& list) { count += Count(list); });
  return count == 0;
}

void QORSGData::Stream(QORStreamer& streamer) const {
  unsigned present = 0, bit = 1;
  ForEachList(*this, [&](const auto& list) {
    // With ints and strings alone, bits 3 and 7 are set and the byte is 136.
    if (Count(list) != 0) present |= bit;
    bit <<= 1;
  });
  streamer.WriteUChar(static_cast<unsigned char>(present));
  ForEachList(*this, [&](const auto& list) {
    if (Count(list) == 0) return;
    streamer.WriteUInt(Count(list));
    for (const auto& value : *list) Write(streamer, value);
  });
}

void QORSGData::UnStream(QORStreamer& streamer) {
  Clean();
  unsigned char present;
  streamer.ReadUChar(present);
  ForEachList(*this, [&]<class T>(Values<T>& list) {
    const bool isPresent = present & 1;
    present >>= 1;
    if (!isPresent) return;
    unsigned count;
    streamer.ReadUInt(count);
    constexpr int PerByte = std::is_same_v<T, bool> ? 8 : 1;
    // A bool takes one bit, so 20 of them ask for at least 2 bytes. The count is tested before any
    // value is added, and a refused list stays empty.
    if (!streamer.CheckCount(count / PerByte, 1)) return;
    for (T value; count > 0 && !streamer.IsCorrupted(); --count) {
      Read(streamer, value);
      Add(list, value, nullptr);
    }
  });
}
