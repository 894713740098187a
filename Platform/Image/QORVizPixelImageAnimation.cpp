/*
 * Reads an MNG animation into complete frames and their timing. The static creator loads the file
 * and passes it to Read, which checks the signature and header and then walks the chunks in order.
 * Each embedded PNG becomes a frame; once a DEFI chunk has given a place, images are laid over the
 * frame before them. FRAM and TERM chunks set the delays and the repetition, and success is
 * reported only at MEND. The animation holds one reference to each frame, released in its
 * destructor.
 */
#include "Image/QORVizPixelImageAnimation.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string_view>

#include "Image/QORPixelImageCodec.h"
#include "Image/QORPixelImageIO.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"

QORImplementClass(QORVizPixelImageAnimation, QORBaseUnknown);

namespace {

constexpr char signature[] = "\x8AMNG\r\n\x1A\n";
constexpr char pngSignature[] = "\x89PNG\r\n\x1A\n";

// The highest byte comes first: 0, 1, 0, 2 gives 65538. The first byte is widened before the
// shift, as values from 128 on would not fit an int.
uint32_t GetLong(const unsigned char* bytes) {
  return uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
}

// Points into the bytes of the file, so it is valid while they are kept.
struct Chunk {
  std::string_view name;
  const unsigned char* data;
  uint32_t size;
};

// Reads the chunk at the position and moves behind it; on failure the position stays. The 12 bytes
// are length, name and checksum, so a chunk with 13 bytes of data moves it by 25.
bool NextChunk(const unsigned char*& at, const unsigned char* end, Chunk& chunk) {
  if (end - at < 12) return false;
  chunk.size = GetLong(at);
  // Compared with what is left instead of adding to the pointer, so that a huge length cannot
  // overflow.
  if (chunk.size > size_t(end - at) - 12) return false;
  chunk.name = {reinterpret_cast<const char*>(at + 4), 4};
  chunk.data = at + 8;
  at += 12 + size_t{chunk.size};
  return true;
}

// The delay in ticks that a FRAM chunk sets, behind a mode, a name and four marks of what it changes.
bool ReadFrameDelay(const Chunk& chunk, uint32_t& ticks) {
  if (chunk.size == 0) return false;
  const unsigned char* const end = chunk.data + chunk.size;
  // The name ends with a zero byte. When there is none, the result lies behind the end and the
  // next line refuses it.
  const unsigned char* const marks = std::find(chunk.data + 1, end, 0) + 1;
  // Four marks and four bytes of delay have to follow. A first mark of 0 means that the delay is
  // not changed.
  if (marks >= end || end - marks < 8 || marks[0] == 0) return false;
  ticks = GetLong(marks + 4);
  return true;
}

// Where an image lies in the picture, as a DEFI chunk says. Only images that are shown at once have number 0.
struct Place {
  // Accepts the form of 12 bytes with number 0 that is shown at once; Read gives up on the file
  // for others.
  bool Read(const Chunk& chunk) {
    constexpr unsigned char Shown[3] = {};  // the number and a mark that hides it
    if (chunk.size != 12 || !std::equal(Shown, std::end(Shown), chunk.data)) return false;
    left = static_cast<int32_t>(GetLong(chunk.data + 4));
    top = static_cast<int32_t>(GetLong(chunk.data + 8));
    return true;
  }

  // Wide enough that adding the size of an image cannot overflow.
  int64_t left = 0, top = 0;
};

using ImageHolder = QORHolder<QORPixelImage>;

// The part of the picture that the image covers changes, the rest stays as it was.
ImageHolder LayOver(const QORPixelImage* below, const QORPixelImage& image, const Place& place, int width,
                    int height) {
  int belowWidth = width, belowHeight = height;
  if (below) below->GetSize(belowWidth, belowHeight);
  ImageHolder whole;
  // Sizes can differ here only when there is a frame below. The inner call gets none, so it goes
  // one step deep.
  if (belowWidth != width || belowHeight != height)  // it came without a place
    whole = LayOver(nullptr, *below, Place(), width, height);
  else
    whole.reset(below ? below->Duplicate(RGBA) : new QORPixelImage(width, height, RGBA));
  const ImageHolder part(image.Duplicate(RGBA));
  if (!whole || !part) return {};
  int partWidth, partHeight;
  part->GetSize(partWidth, partHeight);
  unsigned char* const target = whole->GetPixelsToModify();
  const unsigned char* const source = part->GetPixelsToRead();
  if (!target || !source) return {};
  for (int row = 0; row < partHeight; ++row) {
    // The place counts from the top, rows from the bottom: in a height of 100, an image of 20 rows
    // at top 10 covers rows 70 to 89.
    const int64_t y = height - (place.top + partHeight) + row;  // the lowest row comes first
    for (int column = 0; column < partWidth; ++column) {
      const int64_t x = place.left + column;
      if (x < 0 || x >= width || y < 0 || y >= height) continue;
      const unsigned char* const over = source + 4 * (size_t(row) * partWidth + column);
      unsigned char* const pixel = target + 4 * (y * width + x);
      // Colours are weighted by their share of the alpha. Alpha 128 over an opaque pixel leaves a
      // rest of 127, so 200 over 100 gives 150. An alpha of 0 skips the division.
      const int rest = pixel[3] * (255 - over[3]) / 255, alpha = over[3] + rest;
      for (int i = 0; alpha > 0 && i < 3; ++i)
        pixel[i] = static_cast<unsigned char>((over[i] * over[3] + pixel[i] * rest) / alpha);
      pixel[3] = static_cast<unsigned char>(alpha);
    }
  }
  return whole;
}

}  // namespace

QORVizPixelImageAnimation::~QORVizPixelImageAnimation() {
  for (QORPixelImage* frame : m_Frames) frame->Release();
}

void QORVizPixelImageAnimation::GetSize(int& width, int& height) const {
  width = m_Width, height = m_Height;
}

QORPixelImage* QORVizPixelImageAnimation::GetFrame(int number) const {
  if (number < 1 || number > GetFramesCount()) return nullptr;
  QORPixelImage* const frame = m_Frames[number - 1];
  frame->AddRef();
  return frame;
}

QORVizPixelImageAnimation* QORVizPixelImageAnimation::CreateQORVizPixelImageAnimationFromMNG(
    const QORUnicodeString& path, int) {
  std::vector<char> content;
  if (QORReadFile(path, content) != 0) return nullptr;
  QORVizPixelImageAnimation* const animation = new QORVizPixelImageAnimation;
  if (animation && animation->Read(reinterpret_cast<const unsigned char*>(content.data()), content.size()))
    return animation;
  // Releases the frames read so far as well, through the destructor.
  if (animation) animation->Release();
  return nullptr;
}

bool QORVizPixelImageAnimation::Read(const unsigned char* bytes, size_t count) {
  const unsigned char *at = bytes + 8, *const end = bytes + count;
  Chunk chunk;
  if (!QORStartsWith(bytes, count, signature, 8) || !NextChunk(at, end, chunk)) return false;
  if (chunk.name != "MHDR" || chunk.size < 12) return false;
  const uint32_t width = GetLong(chunk.data), height = GetLong(chunk.data + 4),
                 rate = GetLong(chunk.data + 8);
  if (width < 1 || height < 1 || width > 65535 || height > 65535) return false;
  m_Width = static_cast<int>(width), m_Height = static_cast<int>(height);
  // The rate is in ticks per second: at 1000 a delay of 40 ticks is 0.04 seconds. A rate of 0
  // makes the delays 0.
  const float tick = rate > 0 ? 1.f / rate : 0;
  m_FrameDelay = tick;
  // One allowance for the pixels of all frames together, derived from the size of the file, so
  // that a small file cannot ask for endless memory.
  uint64_t pixelsLeft = QORMaxPixels(count);
  std::optional<Place> place;

  // The start stays at the length of the current chunk while the position moves on, so an image
  // can be copied from its IHDR to the end of its IEND.
  for (const unsigned char* start = at; NextChunk(at, end, chunk); start = at) {
    const bool isAncillary = chunk.name[0] & 32;
    if (chunk.name == "MEND") return true;
    if (chunk.name == "IHDR") {
      // A PNG stream without its signature.
      while (chunk.name != "IEND")
        if (!NextChunk(at, end, chunk)) return false;
      std::vector<unsigned char> png(pngSignature, pngSignature + 8);
      png.insert(png.end(), start, at);
      ImageHolder frame(ReadMemoryPNGPixelImage(png.data(), png.size(), pixelsLeft));
      if (frame && place) {
        // A laid-over frame has the size of the whole picture however small its image is, so that
        // size is checked before it is made.
        if (uint64_t{width} * height > pixelsLeft) return false;
        frame = LayOver(m_Frames.empty() ? nullptr : m_Frames.back(), *frame, *place, m_Width, m_Height);
      }
      if (!frame) return false;
      m_Frames.push_back(frame.release());
      int frameWidth, frameHeight;
      m_Frames.back()->GetSize(frameWidth, frameHeight);
      pixelsLeft -= uint64_t{1} * frameWidth * frameHeight;
    } else if (chunk.name == "DEFI") {
      // The place holds for the images that follow, until another DEFI replaces it.
      if (!place.emplace().Read(chunk)) return false;
    } else if (chunk.name == "FRAM") {
      uint32_t ticks;
      // There is one delay for the whole animation, so the last FRAM chunk that sets one counts.
      if (ReadFrameDelay(chunk, ticks)) m_FrameDelay = ticks * tick;
    } else if (chunk.name == "TERM") {
      // Action 3 repeats; the largest number stands for ever.
      if (chunk.size < 10 || chunk.data[0] != 3) continue;
      // Behind the action and one more byte come four bytes of delay and four of the number of
      // rounds.
      m_TermDelay = GetLong(chunk.data + 2) * tick;
      m_IterationMax = GetLong(chunk.data + 6);
      if (m_IterationMax >= 0x7FFFFFFF) m_IterationMax = 0;
    } else if (!isAncillary && chunk.name != "BACK" && chunk.name != "SAVE" && chunk.name != "SEEK") {
      return false;  // pictures that are made from others
    }
  }
  // The chunks ended without MEND, so the file is cut off or damaged.
  return false;
}
