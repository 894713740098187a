/*
 * Checks the byte stream below the scene files: what one QORStreamer writes is handed, with its
 * length and version, to a second one that has to read the same values in the same order. The
 * golden bytes pin the layout itself, since a change made to writer and reader alike would pass a
 * round trip. The rest covers damaged lengths, shared objects and reversed byte order.
 */
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

#include "System/QORBaseUnknown.h"
#include "stream/QORStreamer.h"

namespace {

std::string Bytes(const QORStreamer& streamer) {
  return {streamer.GetBuffer(), streamer.GetLength()};
}

std::string IntBytes(int value, int force) {
  QORStreamer streamer;
  streamer.WriteInt(value, force);
  return Bytes(streamer);
}

}  // namespace

TEST(QORStreamer, GoldenBytes) {
  EXPECT_EQ(IntBytes(254, 0), "\xFE");
  // 255 marks the long form and so cannot stand for itself: it goes as the mark plus four bytes,
  // lowest first. The length 5 keeps the zeros in the string.
  EXPECT_EQ(IntBytes(255, 0), std::string("\xFF\xFF\0\0\0", 5));
  EXPECT_EQ(IntBytes(-1, 0), "\xFF\xFF\xFF\xFF\xFF");
  EXPECT_EQ(IntBytes(1, 1), std::string("\xFF\1\0\0\0", 5));
}

TEST(QORStreamer, ReadsBackWhatEachVersionWrites) {
  for (const int version : {1101410, 1102110, 210042530}) {
    QORStreamer out;
    out.SetCurrentVersion(version);
    const int place = static_cast<int>(out.GetLength());
    // Forced into the long form, so that WriteIntAt can later put 77 over it without moving what
    // follows.
    out.WriteInt(0, 1);
    out.WriteBit(1);
    out.WriteString("caf\xC3\xA9");
    out.WriteBit(0);
    out.WriteUInt(4000000000u);
    for (int i = 0; i < 31; ++i) out.WriteBit(i % 3 == 0);
    out.WriteString(nullptr);
    out.WriteIntAt(77, place);
    out.WriteDouble(0.1);

    QORStreamer in(out.GetBuffer(), out.GetLength(), version);
    int count;
    in.ReadInt(count);
    EXPECT_EQ(count, 77);
    EXPECT_EQ(in.ReadBit(), 1);
    char* text;
    in.ReadString(text);
    EXPECT_STREQ(text, "caf\xC3\xA9");
    std::free(text);
    EXPECT_EQ(in.ReadBit(), 0);
    unsigned large;
    in.ReadUInt(large);
    EXPECT_EQ(large, 4000000000u);
    for (int i = 0; i < 31; ++i) EXPECT_EQ(in.ReadBit(), i % 3 == 0) << i;
    in.ReadString(text);
    EXPECT_STREQ(text, "");
    std::free(text);
    double value;
    in.ReadDouble(value);
    EXPECT_EQ(value, 0.1);
    EXPECT_EQ(in.GetRemaining(), 0u);
    EXPECT_FALSE(in.IsCorrupted());
  }
}

TEST(QORStreamer, VertexNumbersAreAsWideAsNeeded) {
  constexpr struct {
    int vertices, last;
    // The number of vertices picks the width, not the value: 255 would fit one byte, but among 256
    // vertices it takes two. With no vertices known, 300000 takes five.
    unsigned bytes;
  } cases[] = {{0, 300000, 5}, {255, 254, 1}, {256, 255, 2}, {65536, 65535, 3}, {1 << 24, (1 << 24) - 1, 5}};
  for (const auto& c : cases) {
    QORStreamer out;
    out.SetNumberOfVertices(c.vertices);
    out.packc(c.last);
    EXPECT_EQ(out.GetLength(), c.bytes) << c.vertices;
    QORStreamer in(out.GetBuffer(), out.GetLength(), out.GetCurrentVersion());
    in.SetNumberOfVertices(c.vertices);
    int offset;
    in.unpackc(&offset, 1, 3);
    EXPECT_EQ(offset, 3 * c.last) << c.vertices;
    EXPECT_EQ(in.GetRemaining(), 0u);
  }
}

TEST(QORStreamer, DamageStaysInItsFrame) {
  QORStreamer out;
  const int frame = out.BeginFrame();
  out.WriteInt(1000000000);  // a count that nothing follows
  out.EndFrame(frame);
  out.WriteInt(5);

  QORStreamer in(out.GetBuffer(), out.GetLength(), out.GetCurrentVersion());
  QORStreamer::Frame body;
  in.EnterFrame(body);
  int count, values[2] = {1, 1};
  in.ReadInt(count);
  EXPECT_FALSE(in.CheckCount(count, 4));
  // The frame ends after the count, so these come back as zero instead of taking the 5 that lies
  // behind it.
  in.ReadInt(values, 2);
  EXPECT_EQ(values[1], 0);
  in.LeaveFrame(body);
  in.ReadInt(count);
  EXPECT_EQ(count, 5);
  EXPECT_TRUE(in.IsCorrupted());

  // A length beyond the end is cut.
  const unsigned char wrong[] = {255, 255, 255, 255, 7};
  // The first four bytes are the length, far more than the one byte left. The advance would lead
  // past that byte too, and leaves the position at 4.
  QORStreamer cut(wrong, sizeof wrong, 210042530);
  cut.EnterFrame(body);
  EXPECT_EQ(cut.GetRemaining(), 1u);
  cut.Advance(int64_t{1} << 40);
  EXPECT_EQ(cut.GetCurrentPosition(), 4);
}

TEST(QORStreamer, SharedObjectsKeepTheirTypeAndLife) {
  struct Image : QORBaseUnknown {
    uint32_t Count() const { return m_cRef; }
  };
  Image image;
  {
    QORStreamer streamer;
    EXPECT_EQ(streamer.IsValidIndex(-1), 1);
    EXPECT_EQ(streamer.GetMultiRefObject<Image>(-1), nullptr);
    // 0 is the next free index and no damage yet, unlike the 9 below, which skips some.
    EXPECT_EQ(streamer.IsValidIndex(0), 0);
    streamer.AddMultiRefObject(&image, 0);
    EXPECT_EQ(streamer.IsValidIndex(0), 1);
    EXPECT_EQ(streamer.GetMultiRefObject<Image>(0), &image);
    // Lookup goes by the type given when adding, so even a base class finds nothing.
    EXPECT_EQ(streamer.GetMultiRefObject<QORBaseUnknown>(0), nullptr);
    EXPECT_EQ(streamer.FindIndex(&image), 0);
    EXPECT_EQ(image.Count(), 2u);
    EXPECT_FALSE(streamer.IsCorrupted());
    EXPECT_EQ(streamer.IsValidIndex(9), 0);
    EXPECT_TRUE(streamer.IsCorrupted());
  }
  EXPECT_EQ(image.Count(), 1u);
}

TEST(QORStreamer, ReversesValuesOnDemand) {
  const unsigned char bytes[] = {1, 2, 3, 4, 1, 2};
  QORStreamer in(bytes, sizeof bytes, 210042530);
  in.SetConversion(1);
  int value;
  unsigned short half;
  in.ReadLong(value);
  in.ReadUShort(half);
  EXPECT_EQ(value, 0x01020304);
  EXPECT_EQ(half, 0x0102);
}
