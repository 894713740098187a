/*
 * Writes a pixel image as a number that marks the layout, a fixed row of fields and then the
 * pixels, and reads it back. In writing, bilevel images go out row by row and compressed ones as
 * they are; the others are encoded, with raw pixels as the way out when that fails. In reading,
 * Start takes the first number and settles the byte order, its ReadRecord takes the fields, and
 * ReadPixels picks a reader by the encoding.
 */
#include "format/QORExtIPixelImageStreaming.h"

#include <algorithm>
#include <string>

#include "Engine/VKLReadTexels.h"
#include "Image/QORPixelImageIO.h"
#include "System/QORHolder.h"
#include "System/QORTie.h"
#include "stream/QORStreamer.h"

QORImplementClass(QORExtIPixelImageStreaming, QORIPixelImageStreaming, QORMetaClass::FurtherExtension,
                  "QORPixelImage");

QORBaseUnknown* CreateBOAQORIPixelImageStreamingQORExtIPixelImageStreaming(QORBaseUnknown* image) {
  return QORCreateBOA<QORExtIPixelImageStreaming>(image);
}

namespace {

enum Magic : uint32_t {
  Plain = 0xFADA0100,
  WithLineProgression = 0xFADA010F,  // for compressed images
  Old = 0xBADD0100,                  // without encoding
  Older = 0xFADA01FF,                // likewise
  None = 0                           // the oldest begin with the width
};
enum Encoding { Invalid = 1, Rows = 2, Raw = 3, PNG = 4, JPEG = 5 };

bool HasEncoding(Magic magic) {
  return magic == Plain || magic == WithLineProgression;
}

struct Record {
  int encoding = Invalid;
  int width = 0;
  int height = 0;
  int byteCount = 0;
  int format = BADFORMAT;
  int code = 2;
  float xPixelSize = 0;
  float yPixelSize = 0;
};

// Relies on the enumeration keeping the S3TC formats together between these two.
bool IsCompressed(int format) {
  return format >= RGB_S3TC_DXT1 && format <= RGBA_S3TC_DXT5;
}

// Whether records hold the pixels of this format as they are.
bool IsRawFormat(int format) {
  return (format >= L && format <= RGBA) || IsCompressed(format) || format == RGB_f || format == RGBA_f ||
         format == R_f;
}

// Zero for a format without a raw form, which ReadRaw takes as the sign that no pixel bytes
// follow.
size_t GetRawSize(const Record& record) {
  const auto format = static_cast<QORPixelImageFormat>(record.format);
  return IsRawFormat(format) ? QORPixelImage::GetByteCount(record.width, record.height, format) : 0;
}

// Zero if a side is zero or negative. The 64-bit factor stands first so that the product is 64
// bits wide: 70000 by 70000 gives 4900000000, too much for an int.
uint64_t GetPixelCount(const Record& record) {
  return record.width > 0 && record.height > 0 ? uint64_t{1} * record.width * record.height : 0;
}

// For what the record becomes in memory; decoders make 4 bytes of a pixel at most.
void ChargeUnfolded(QORStreamer& streamer, const Record& record) {
  const uint64_t pixels = GetPixelCount(record);
  // A bilevel image of 800 by 600 counts 480000 / 8 = 60000 bytes, an encoded one of that size at
  // least 4 * 480000 = 1920000. The raw size counts where it is larger, as it can be with float
  // formats.
  const uint64_t size =
      record.encoding == Rows ? pixels / 8 : std::max<uint64_t>(4 * pixels, GetRawSize(record));
  streamer.Charge(size);
  streamer.SettleCharges();  // each picture may have a streamer of its own
}

void Write(QORStreamer& streamer, Magic magic, const Record& record) {
  streamer.WriteInt(static_cast<int>(magic));
  streamer.WriteInt(record.encoding);
  streamer.WriteInt(record.width);
  streamer.WriteInt(record.height);
  streamer.WriteInt(record.byteCount);
  streamer.WriteInt(record.format);
  streamer.WriteInt(record.code);
  streamer.WriteFloat(record.xPixelSize);
  streamer.WriteFloat(record.yPixelSize);
}

// Returns before anything is written when encoding fails, so the caller can still put another
// record in its place. The record is a copy, so the byte count of an encoding stays out of that
// other one.
bool WriteEncoded(QORStreamer& streamer, Magic magic, Record record, const QORPixelImage& image) {
  unsigned char* bytes = nullptr;
  const int result = record.encoding == PNG ? WriteToMemoryPNGPixelImage(image, bytes, record.byteCount)
                                            : WriteToMemoryJPEGPixelImage(image, bytes, record.byteCount, 75);
  if (result != 0) return false;
  ChargeUnfolded(streamer, record);
  Write(streamer, magic, record);
  streamer.WriteData(bytes, record.byteCount);
  ::operator delete(bytes);
  return true;
}

// Reads the first number, which also tells the byte order of what follows; that holds for the record only.
class Start {
 public:
  explicit Start(QORStreamer& streamer) : m_streamer(streamer), m_conversion(streamer.GetConversion()) {
    int first;
    streamer.ReadInt(first);
    const auto value = static_cast<uint32_t>(first);
    // A stream of the other byte order shows Plain as 0x0001DAFA, which is 0xFADA0100 once
    // swapped. The conversion is then turned on for the fields and pixels that follow.
    const auto swapped = __builtin_bswap32(value);
    if (IsMagic(value)) {
      m_magic = static_cast<Magic>(value);
    } else if (IsMagic(swapped)) {
      m_magic = static_cast<Magic>(swapped);
      streamer.SetConversion(1);
    } else {
      // Without a mark the number is already the width. It is kept, since ReadRecord can't read it
      // again.
      m_width = first;
    }
  }
  Start(const Start&) = delete;
  Start& operator=(const Start&) = delete;
  ~Start() { m_streamer.SetConversion(m_conversion); }

  Magic GetMagic() const { return m_magic; }
  // What follows, up to the pixels.
  Record ReadRecord() {
    Record record;
    if (HasEncoding(m_magic)) m_streamer.ReadInt(record.encoding);
    record.width = m_width;
    if (m_magic != None) m_streamer.ReadInt(record.width);
    m_streamer.ReadInt(record.height);
    m_streamer.ReadInt(record.byteCount);
    m_streamer.ReadInt(record.format);
    m_streamer.ReadInt(record.code);
    m_streamer.ReadFloat(record.xPixelSize);
    m_streamer.ReadFloat(record.yPixelSize);
    // Layouts without an encoding field imply it: bilevel means rows, a bad format means no image,
    // anything else raw pixels.
    if (!HasEncoding(m_magic))
      record.encoding = record.format == BILEVEL ? Rows : record.format == BADFORMAT ? Invalid : Raw;
    return record;
  }

 private:
  // Zero isn't among the marks, although None has that value: a first number of 0 is taken as a
  // width.
  static bool IsMagic(uint32_t value) {
    return value == Plain || value == WithLineProgression || value == Old || value == Older;
  }

  QORStreamer& m_streamer;
  const int m_conversion;
  Magic m_magic = None;
  int m_width = 0;
};

bool ReadRows(QORStreamer& streamer, const Record& record, QORPixelImage& image) {
  // Comes before Allocate, so that the check of IsCorrupted can still stop the reading before the
  // image takes memory.
  ChargeUnfolded(streamer, record);
  if (streamer.IsCorrupted() || record.format != BILEVEL || !streamer.CheckCount(record.height, 1) ||
      image.Allocate(record.width, record.height, BILEVEL) != 0)
    return false;
  bool isSound = true;
  // A bad row doesn't end the loop. Each row has its own count, so reading goes on with the next
  // one, and the result makes the caller invalidate the image.
  for (int y = 0; y < record.height; ++y) {
    int count;
    streamer.ReadInt(count);
    if (count <= 0 || !streamer.CheckCount(count, 1)) {
      isSound = false;
      continue;
    }
    std::vector<unsigned char> row(count);
    streamer.ReadUChar(row.data(), count);
    image.SetRow(y, std::move(row));
  }
  return isSound;
}

bool ReadRaw(QORStreamer& streamer, Magic magic, const Record& record, QORPixelImage& image) {
  int lineProgression = 0;
  // StreamPixelImage writes this number under the same condition. It has to be taken before the
  // returns below, or it would be left in the stream in front of the next record.
  if (magic == WithLineProgression && IsCompressed(record.format)) streamer.ReadInt(lineProgression);
  const size_t size = GetRawSize(record);
  // With an encoding field, the byte count must agree with the size that follows from width,
  // height and format; older layouts aren't held to that. The limit is tested first, so the casts
  // of the size to int, here and below, can't overflow.
  const bool isSound =
      size <= INT32_MAX && (!HasEncoding(magic) || record.byteCount == static_cast<int>(size));
  if (!isSound) streamer.SetCorrupted();
  // Nothing follows for other formats.
  if (size == 0 && (record.width != 0 || record.height != 0)) return false;
  if (!isSound || !streamer.CheckCount(size, 1) ||
      image.Allocate(record.width, record.height, static_cast<QORPixelImageFormat>(record.format)) != 0)
    return false;
  image.SetDXTnLineProgression(lineProgression);
  // Reached only by an image of 0 by 0, which has no pixels to read.
  if (size == 0) return true;
  if (float* const floats = image.QORPixelImage::GetFloatingPixelsToModify()) {
    // The count is in numbers, not bytes: a size of 64 gives 16. Reading floats as such lets the
    // streamer put their bytes in order.
    streamer.ReadFloat(floats, static_cast<int>(size / sizeof(float)));
  } else {
    streamer.ReadUChar(image.GetPixelsToModify(), static_cast<int>(size));
  }
  return true;
}

bool ReadEncoded(QORStreamer& streamer, const Record& record, QORPixelImage& image) {
  ChargeUnfolded(streamer, record);
  if (streamer.IsCorrupted() || !streamer.CheckCount(record.byteCount, 1)) return false;
  const uint64_t pixels = GetPixelCount(record);
  // The decoders work on the streamer's own buffer, without a copy. The position moves on before
  // decoding, so a picture that can't be decoded is passed all the same.
  const char* const bytes = streamer.GetBuffer() + streamer.GetCurrentPosition();
  streamer.Advance(record.byteCount);
  const auto format = static_cast<QORPixelImageFormat>(record.format);
  // Fills the image on the way and returns its pixels for sharing. A picture of another size than
  // the record's yields nothing, because the shared pixels are later set with the size from the
  // record.
  const auto decode = [&]() -> VKL::vReadTexels::Texels {
    const QORHolder<QORPixelImage> decoded(record.encoding == PNG
                                               ? ReadMemoryPNGPixelImage(bytes, record.byteCount, pixels)
                                               : ReadMemoryJPEGPixelImage(bytes, record.byteCount, pixels));
    int width = 0, height = 0;
    if (!decoded) return {};
    decoded->GetSize(width, height);
    if (width != record.width || height != record.height) return {};
    // The file formats hold blue first as red first, and JPEG has no alpha.
    const bool hasFormat = decoded->ChangeFormat(format) == 0;
    // The image keeps its decoded pixels even if their format couldn't be changed. They aren't
    // shared then, as they don't fit the format named in the kind.
    image.QORPixelImage::operator=(*decoded);
    return {hasFormat ? image.GetSharedPixels() : nullptr, {}};
  };
  // The same bytes under another size or format would need another result, so both are part of the
  // kind: 64, 32 and 5 make "image 64 32 5".
  std::string kind = "image";
  for (const int value : {record.width, record.height, record.format}) kind += ' ' + std::to_string(value);
  const VKL::vSharedBytes shared =
      VKL::vReadTexels::Get({bytes, static_cast<size_t>(record.byteCount)}, kind, decode).bytes;
  // If the pixels aren't those that decode has just put into the image, the image still has to
  // take them, with the size and format of the record.
  if (shared && shared != image.GetSharedPixels())
    image.SetSharedPixels(record.width, record.height, format, shared);
  return image.IsValid();
}

bool ReadPixels(QORStreamer& streamer, Magic magic, const Record& record, QORPixelImage& image) {
  switch (record.encoding) {
    case Rows:
      return ReadRows(streamer, record, image);
    case Raw:
      return ReadRaw(streamer, magic, record, image);
    case PNG:
    case JPEG:
      return ReadEncoded(streamer, record, image);
    // Also the way of an invalid image's record, which has no pixels behind it.
    default:
      return false;
  }
}

}  // namespace

QORPixelImage* QORExtIPixelImageStreaming::GetImage() const {
  return QORSysDynamicCast<QORPixelImage>(this);
}

HRESULT QORExtIPixelImageStreaming::StreamPixelImage(QORStreamer& streamer, int mode) {
  const QORPixelImage* const image = GetImage();
  if (!image) return E_FAIL;
  const int version = streamer.GetCurrentVersion();
  // Each series of versions has its own threshold: 1102000 and 2100200 get the line progression,
  // 1101910 and 2100190 don't.
  const Magic magic =
      (version > 1101910 && version < 2100000) || version > 2100190 ? WithLineProgression : Plain;
  Record record;
  // An invalid image still gets all fields, with sizes of 0, because the reader expects them.
  if (!image->IsValid()) {
    Write(streamer, magic, record);
    return S_OK;
  }

  image->QORPixelImage::GetSize(record.width, record.height);
  record.format = image->QORPixelImage::GetFormat();
  record.code = image->GetImageCode();
  record.xPixelSize = image->GetXPixelSize();
  record.yPixelSize = image->GetYPixelSize();
  if (record.format == BILEVEL) {
    record.encoding = Rows;
    ChargeUnfolded(streamer, record);
    Write(streamer, magic, record);
    // The record's byte count stays 0 for rows; each row brings its own length instead.
    for (int y = 0; y < record.height; ++y) {
      const std::vector<unsigned char>& row = image->GetRow(y);
      streamer.WriteInt(static_cast<int>(row.size()));
      streamer.WriteData(row.data(), static_cast<unsigned>(row.size()));
    }
    return S_OK;
  }

  // Compressed pixels stay raw whatever the mode. Otherwise a mode from 3 to 5 is the encoding
  // itself, and another, such as the 0 of StreamPixelImageDefault, means PNG.
  record.encoding = IsCompressed(record.format) ? Raw : mode >= Raw && mode <= JPEG ? mode : PNG;
  if (!IsRawFormat(record.format) && record.encoding == Raw) record.encoding = PNG;
  if (record.encoding != Raw && WriteEncoded(streamer, magic, record, *image)) return S_OK;
  // There is neither an encoding nor a raw form to fall back on. The record of an invalid image
  // keeps the stream readable, while the caller learns of the failure.
  if (!IsRawFormat(record.format)) {
    Write(streamer, magic, {});
    return E_FAIL;
  }
  record.encoding = Raw;
  record.byteCount = static_cast<int>(GetRawSize(record));
  Write(streamer, magic, record);
  if (magic == WithLineProgression && IsCompressed(record.format))
    streamer.WriteInt(image->GetDXTnLineProgression());
  if (const QORMMPIBuffer* const pixels = image->GetPixelsBufferToRead())
    streamer.WriteData(pixels->GetBufferForRead(), static_cast<unsigned>(pixels->GetSize()));
  return S_OK;
}

HRESULT QORExtIPixelImageStreaming::UnstreamPixelImage(QORStreamer& streamer) {
  QORPixelImage* const image = GetImage();
  if (!image) return E_FAIL;
  image->Invalidate();
  // Has to live until the pixels are read, since row lengths and floats are in the record's byte
  // order too; its destructor then gives the streamer back its former one.
  Start start(streamer);
  const Record record = start.ReadRecord();
  // An old layout without an image is a failure. One with an encoding field goes on and ends as an
  // invalid image with S_OK.
  if (!HasEncoding(start.GetMagic()) && record.encoding == Invalid) return E_FAIL;
  if (!ReadPixels(streamer, start.GetMagic(), record, *image)) {
    image->Invalidate();
    return S_OK;
  }
  image->SetImageCode(record.code);
  image->SetXPixelSize(record.xPixelSize);
  image->SetYPixelSize(record.yPixelSize);
  return S_OK;
}

// Doesn't move the streamer back: afterwards it stands behind the encoding, or behind all fields
// of an older layout.
HRESULT QORExtIPixelImageStreaming::GetStreamedPixelImageKind(QORStreamer& streamer, int& kind) {
  Start start(streamer);
  if (HasEncoding(start.GetMagic())) {
    streamer.ReadInt(kind);
    if (kind < Rows || kind > JPEG) kind = Invalid;
    return S_OK;
  }
  kind = start.ReadRecord().encoding;
  return kind == Invalid ? E_FAIL : S_OK;
}
