/*
 * Writes a tessellated face to a stream and rebuilds one from it. Stream takes a view of the block
 * and hands it to one of two writers: one keeps triangles, strips and fans apart, the other
 * flattens them into triangles when a run length would not fit the older length coding. Both write
 * the flags, the counts, the total, the normal and then the indices, with run lengths before the
 * indices where there are runs. UnStream reads in that same order, so a change on one side needs
 * its match on the other.
 */
#include <algorithm>
#include <bit>
#include <cstdlib>
#include <vector>

#include "System/QORGetEnv.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizArrays.h"
#include "stream/QORStreamer.h"

namespace {

constexpr char StreamId = 1;
// The three section bits are reached as HasTriangles << section, so their order must stay that of
// View::Section: Fans is 2, and 1 << 2 gives HasFans.
enum Flags : unsigned char {
  HasTriangles = 1,
  HasStrips = 2,
  HasFans = 4,
  HasNormal = 8,
  VertexNumbers = 64
};

using View = QORViz3DFaceView;
constexpr View::Section Sections[] = {View::Triangles, View::Strips, View::Fans};
constexpr View::Section RunSections[] = {View::Strips, View::Fans};

// Before, the lengths of strips and fans were written like vertex numbers.
bool HasPlainLengths(int version) {
  // True for 1101910 up to 2099999 and from 2100170 on; false for 1101909 and for 2100169.
  return version > 1101909 && !(version >= 2100000 && version < 2100170);
}

// The variable is read once per process, so later changes to it have no effect. Unset means
// allowed; "0" or text without a leading number forbids it.
bool MayWriteAsTriangles() {
  static const char* const value = QORGetEnv("QORVisUVRIndicesPatch");
  static const bool isAllowed = !value || std::atoi(value) != 0;
  return isAllowed;
}

// A length fits if it needs no more bits than the vertex count does: with 5 vertices, three bits,
// so up to 7. The shift is done in 64 bits because a count of 32 bits would overflow a narrower
// one.
bool AreLengthsWritable(const View& view, const QORStreamer& streamer) {
  const auto vertexCount = static_cast<unsigned>(streamer.GetNumberOfVertices());
  if (vertexCount == 0 || HasPlainLengths(streamer.GetCurrentVersion())) return true;
  const unsigned longest = static_cast<unsigned>((uint64_t{1} << std::bit_width(vertexCount)) - 1);
  for (const auto section : RunSections) {
    for (unsigned i = 0; i < view.count[section]; ++i) {
      if (view.lengths[section][i] > longest) return false;
    }
  }
  return true;
}

void WriteStart(QORStreamer& streamer, const View& view, unsigned char flags) {
  streamer.WriteUChar(flags | (view.normal ? HasNormal : 0));
}
void WriteTotal(QORStreamer& streamer, const View& view, unsigned total) {
  streamer.WriteInt(static_cast<int>(total), 1);
  if (view.normal) streamer.WriteFloat(view.normal, 3);
}

// A strip of 4 indices becomes 2 triangles and 6 corners. The total written is three times the
// triangle count, which is what UnStream checks when there are no runs.
void WriteAsTriangles(QORStreamer& streamer, const View& view) {
  std::vector<unsigned> corners;
  view.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) { corners.insert(corners.end(), {a, b, c}); });
  WriteStart(streamer, view, HasTriangles);
  streamer.WriteUInt(static_cast<unsigned>(corners.size() / 3));
  WriteTotal(streamer, view, static_cast<unsigned>(corners.size()));
  streamer.PackVertices(static_cast<unsigned>(corners.size()), [&](unsigned i) { return corners[i]; });
}

void Write(QORStreamer& streamer, const View& view) {
  unsigned char flags = VertexNumbers;
  for (const auto section : Sections) {
    if (view.count[section]) flags |= HasTriangles << section;
  }
  WriteStart(streamer, view, flags);
  for (const auto section : Sections) {
    if (view.count[section]) streamer.WriteUInt(view.count[section]);
  }
  WriteTotal(streamer, view, view.GetIndexCount());

  const bool plainLengths = HasPlainLengths(streamer.GetCurrentVersion());
  for (const auto section : RunSections) {
    for (unsigned i = 0; i < view.count[section]; ++i) {
      const int length = static_cast<int>(view.lengths[section][i]);
      plainLengths ? streamer.WriteInt(length, 0) : streamer.packc(length);
    }
  }
  for (const auto section : Sections) {
    const unsigned count = view.GetIndexCount(section);
    if (count == 0) continue;
    QORVizIndices::Visit(view.indices[section], view.indexType, [&](auto* list) {
      if (view.packed) return streamer.PackVertices(count, [=](unsigned i) -> unsigned { return list[i]; });
      // Float offsets go out as vertex numbers, offset 12 as 4, so the stream does not depend on
      // how the face stores them.
      streamer.PackVertices(count, [=](unsigned i) -> unsigned { return list[i] / 3u; });
    });
  }
}

}  // namespace

// A face with neither indices nor a normal is a single zero byte. The id, if written, must be
// consumed before UnStream, which starts at the flags.
void QORViz3DFace::Stream(QORStreamer& streamer, int withId) {
  if (withId) streamer.WriteChar(StreamId);
  View view;
  if (!GetView(view) && !view.normal) return streamer.WriteUChar(0);
  AreLengthsWritable(view, streamer) || !MayWriteAsTriangles() ? Write(streamer, view)
                                                               : WriteAsTriangles(streamer, view);
}

void QORViz3DFace::UnStream(QORStreamer& streamer) {
  unsigned char flags;
  streamer.ReadUChar(flags);
  if (flags == 0) return;

  unsigned counts[3] = {};
  for (const auto section : Sections) {
    if (flags & (HasTriangles << section)) streamer.ReadUInt(counts[section]);
  }
  int total;
  streamer.ReadInt(total);
  float readNormal[3] = {};
  if (flags & HasNormal) streamer.ReadFloat(readNormal, 3);

  // The lengths must add up to what was announced before anything is made of them.
  const int64_t runCount = int64_t{counts[View::Strips]} + counts[View::Fans];
  std::vector<unsigned> lengths;
  // Sums are kept in 64 bits: three times a count of 0x55555556 would wrap to 2 in 32 bits and
  // could pass the check against the total.
  int64_t indexCounts[3] = {int64_t{3} * counts[View::Triangles], 0, 0};
  if (streamer.CheckCount(runCount, 1)) lengths.reserve(static_cast<size_t>(runCount));
  const bool plainLengths = HasPlainLengths(streamer.GetCurrentVersion());
  for (const auto section : RunSections) {
    for (unsigned i = 0; i < counts[section] && !streamer.IsCorrupted(); ++i) {
      int length;
      plainLengths ? streamer.ReadInt(length) : streamer.unpackc(length);
      if (length < 0) streamer.SetCorrupted();
      lengths.push_back(static_cast<unsigned>(length));
      indexCounts[section] += length;
    }
  }
  // Two triangles, a strip of 4 and a fan of 5 must announce 15. Since the total is an int, a
  // match also means that the index counts survive the casts to unsigned below.
  if (indexCounts[0] + indexCounts[1] + indexCounts[2] != total || !streamer.CheckCount(total, 1)) {
    streamer.SetCorrupted();
  }
  if (streamer.IsCorrupted()) return Empty();

  const bool packed = streamer.LightSceneGraph();
  const unsigned indexType = packed ? ComputePackedUnStreamIndexType(streamer) : 2;
  void *triangles, *strips, *fans;
  unsigned *stripLengths, *fanLengths;
  float* normal;
  Allocate(counts[View::Triangles], triangles, counts[View::Strips],
           static_cast<unsigned>(indexCounts[View::Strips]), stripLengths, strips, counts[View::Fans],
           static_cast<unsigned>(indexCounts[View::Fans]), fanLengths, fans, flags & HasNormal, normal,
           indexType, packed, 0, 0, nullptr);
  if (normal) std::copy_n(readNormal, 3, normal);
  if (stripLengths) std::copy_n(lengths.data(), counts[View::Strips], stripLengths);
  // The lengths were read strips first, so those of the fans begin after as many entries as there
  // are strips.
  if (fanLengths) std::copy_n(lengths.data() + counts[View::Strips], counts[View::Fans], fanLengths);

  // The sections follow each other in the face as in the stream.
  void* const first = triangles ? triangles : strips ? strips : fans;
  // The factor turns vertex numbers back into float offsets, 4 into 12, unless the face keeps the
  // numbers.
  const int factor = packed ? 1 : 3;
  switch (indexType) {
    case 0:
      return streamer.unpackc(static_cast<unsigned char*>(first), total, factor);
    case 1:
      return streamer.unpackc(static_cast<unsigned short*>(first), total, factor);
    default:
      return streamer.unpackc(static_cast<int*>(first), total, factor);
  }
}
