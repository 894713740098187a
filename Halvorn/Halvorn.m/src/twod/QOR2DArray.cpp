/*
 * Writes arrays as a count followed by their items and reads them back, checking the count before
 * any memory is taken for it.
 */
#include "twod/QOR2DArray.h"

#include <cstdint>

#include "stream/QORStreamer.h"

namespace {

// The streamer may have to turn the bytes of each number.
void Read(QORStreamer& streamer, QORMathPoint2Df* items, int count) {
  for (int i = 0; i < count; ++i) streamer.ReadFloat(&items[i].x, 2);
}
void Read(QORStreamer& streamer, float* items, int count) {
  streamer.ReadFloat(items, count);
}
void Read(QORStreamer& streamer, int* items, int count) {
  streamer.ReadInt(items, count);
}
void Read(QORStreamer& streamer, unsigned char* items, int count) {
  streamer.ReadData(reinterpret_cast<char*>(items), count);
}

}  // namespace

// Adds in 64 bits, so large counts can't wrap. {3, 4, 5} gives 12; a null array, a negative count
// or a sum beyond int gives 0.
int QOR2DSumUp(const int* counts, int count) {
  int64_t sum = 0;
  for (int i = 0; counts && i < count; ++i) {
    if (counts[i] < 0) return 0;
    sum += counts[i];
  }
  return sum <= INT32_MAX ? static_cast<int>(sum) : 0;
}

template <class T>
void QOR2DArray<T>::Stream(QORStreamer& streamer) const {
  streamer.WriteInt(_count);
  if (_count != 0) streamer.WriteData(_items, static_cast<unsigned>(_count) * sizeof(T));
}

template <class T>
void QOR2DArray<T>::UnStream(QORStreamer& streamer) {
  *this = QOR2DArray();
  int count;
  streamer.ReadInt(count);
  if (count <= 0 || !streamer.CheckCount(count, sizeof(T))) return;
  *this = QOR2DArray(count, nullptr);
  // A positive count with an empty array means that the memory wasn't there.
  if (_count == 0) return streamer.SetCorrupted();
  Read(streamer, const_cast<T*>(_items), count);
}

// The template bodies are visible only here, so another item type needs a line here and a Read of
// its own.
template class QOR2DArray<QORMathPoint2Df>;
template class QOR2DArray<float>;
template class QOR2DArray<int>;
template class QOR2DArray<unsigned char>;
