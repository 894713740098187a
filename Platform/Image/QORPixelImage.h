#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "System/QOREventSubscriber.h"

class QORStreamer;
class QORString;
class QORUnicodeString;

// Values are stored in files.
enum QORPixelImageFormat : int32_t {
  L = 0,
  LA = 1,
  RGB = 2,
  RGBA = 3,
  BILEVEL = 4,    // one bit, held as run-length rows
  BADFORMAT = 5,  // of an invalid image
  RGB_S3TC_DXT1 = 6,
  RGBA_S3TC_DXT1 = 7,
  RGBA_S3TC_DXT3 = 8,
  RGBA_S3TC_DXT5 = 9,
  RGB_f = 10,
  RGBA_f = 11,
  B8G8R8 = 12,
  B8G8R8A8 = 13,
  R_f = 14,
  R_16f = 15,
  R_16 = 16,
  RGB_16f = 17,
  RGB_16 = 18,
  RGBA_16f = 19,
  RGBA_16 = 20,
  Specific = 21
};

// What an image does with the pixels it is given. Blocks that change hands come from the global `operator
// new` and go to `::operator delete`.
enum QORDeallocatePixels : int32_t {
  QORPixelsDelete = 0,  // the image owns the block
  QORPixelsOwn = 1,     // the same
  QORPixelsKeep = 2     // the caller keeps the block, the image copies it
};

enum QORReadOnlyState : int32_t { QORReadOnly = 0, QORReadWrite = 1 };

// How the pixels of an image are coded in a stream.
enum QORStreamFormat : int32_t {
  QORStreamDefault = 0,
  QORStreamRaw = 3,
  QORStreamPNG = 4,
  QORStreamJPEG = 5
};

// The raw bytes of an image, valid while the image is unchanged.
class QORMMPIBuffer {
 public:
  const unsigned char* GetBufferForRead() const { return m_Bytes; }
  size_t GetSize() const { return m_Size; }

 private:
  friend class QORPixelImage;
  const unsigned char* m_Bytes = nullptr;
  size_t m_Size = 0;
};

// A picture in memory, at most 65,535 pixels wide and high. Rows are packed; row 0 is the bottom row.
// Operations that answer an int give 0 for success.
//
// Copies share their pixels until somebody asks for those of one to modify them. From then on these are its
// own, and may lie elsewhere than before.
class QOR_EXPORT QORPixelImage : public QOREventSubscriber {
  QORDeclareClass;

  // An invalid image, to be filled by UnStream.
  QORPixelImage();
  // Zeroed pixels. Failure shows as format BADFORMAT.
  QORPixelImage(int width, int height, QORPixelImageFormat format);
  QORPixelImage(int width, int height, QORPixelImageFormat format, unsigned char* pixels,
                QORDeallocatePixels mode);
  // For the floating formats.
  QORPixelImage(int width, int height, QORPixelImageFormat format, float* pixels, QORDeallocatePixels mode);
  // Copies can be written to, whatever the source.
  QORPixelImage(const QORPixelImage& other);
  QORPixelImage& operator=(const QORPixelImage& other);

  // Reads a file; null on failure. The format is told by the content, or given by name: "PNG", "JPEG", "BMP",
  // "TIFF", "HDR", "TGA", "SGI".
  static QORPixelImage* CreateFromFile(const QORString& path, int readOnlyState = QORReadWrite, int = 0);
  static QORPixelImage* CreateFromFile(const QORString& format, const QORString& path, int readOnlyState,
                                       int);
  static QORPixelImage* CreateFromFileEx(const QORUnicodeString& path, int readOnlyState = QORReadWrite);

  // "PNG", "JPEG", "BMP", "TIFF" for byte and bilevel pixels, "HDR" for floating ones. Answers 0 for success.
  virtual int WriteToFile(const QORString& format, const QORString& path);
  HRESULT WriteToFileEx(const QORString& format, const QORUnicodeString& path);

  bool IsValid() const { return m_Format != BADFORMAT; }
  virtual void GetSize(int& width, int& height) const;
  virtual QORPixelImageFormat GetFormat() const;
  // 0 for bilevel and compressed images.
  virtual int GetbytesPerPixel() const;
  int GetBytesPerPixel() const { return GetbytesPerPixel(); }
  virtual int GetBitsPerPixel() const;

  // Null for floating, bilevel and invalid images, and when a copy finds no memory for pixels of its own.
  virtual const unsigned char* GetPixelsToRead() const;
  unsigned char* GetPixelsToModify();
  // Null for all but the floating formats RGB_f, RGBA_f and R_f.
  const float* GetFloatingPixelsToRead() const;
  virtual float* GetFloatingPixelsToModify();
  // Whatever the format; null without pixels.
  const QORMMPIBuffer* GetPixelsBufferToRead() const;
  using Pixels = std::shared_ptr<unsigned char[]>;
  // These stay as they are while somebody holds them. Null where somebody may write to them at any time, and
  // for formats without a byte for each channel.
  Pixels GetSharedPixels() const;

  // Physical size of a pixel in millimetres, 0 when unknown.
  float GetXPixelSize() const { return m_XPixelSize; }
  float GetYPixelSize() const { return m_YPixelSize; }
  void SetXPixelSize(float size) { m_XPixelSize = size; }
  void SetYPixelSize(float size) { m_YPixelSize = size; }

  // In place; an image that cannot be converted stays as it is.
  virtual int ChangeFormat(QORPixelImageFormat format);
  // A copy with one reference; null when it cannot be made or converted.
  virtual QORPixelImage* Duplicate() const;
  virtual QORPixelImage* Duplicate(QORPixelImageFormat format) const;
  // New content; zeros without pixels. After a failure the caller still owns them.
  virtual int Modify(int width, int height, QORPixelImageFormat format, unsigned char* pixels,
                     QORDeallocatePixels mode);

  // Overwrites the part that lies inside this image with pixels of another, which may have another format.
  int InsertPixelImage(int x, int y, const QORPixelImage* image, int = 0);
  // The part between two corners, the second one excluded; null when there is none.
  QORPixelImage* CreateSubImage(int x0, int y0, int x1, int y1) const;
  // A resampled copy: mode 0 takes the nearest pixel, others interpolate between four. To less than half the
  // size that passes over pixels: halve it step by step.
  QORPixelImage* CreateZoomedImage(int width, int height, int mode) const;
  // The rows of a bilevel image, the first pixel in the highest bit. The caller frees them with
  // `::operator delete`.
  unsigned char* CreateUncompressedBitmap(int = 0, int = 0) const;

  // Order of the rows of a compressed image: 0 from the bottom, as in all other images, 1 from the top.
  int GetDXTnLineProgression() const { return m_LineProgression; }
  void SetDXTnLineProgression(int progression) { m_LineProgression = progression != 0; }
  // Reorders the blocks and toggles the progression. Heights above 3 must be multiples of 4.
  int InvertLineProgression();

  // From now on Modify, ChangeFormat and InsertPixelImage refuse. Pixel access and copies are not affected.
  void LockAsReadOnly() { m_ReadOnly = true; }
  bool IsReadOnly() const { return m_ReadOnly; }

  // Called after pixels were changed in place.
  virtual void SetImagePixelsModification();
  // Of the pixels, whatever their layout; 0 without any. It is kept until they change, or may do so because
  // somebody asks for them to modify them. Who writes later must tell.
  uint64_t GetPixelsHash() const;

  // The record is written and read by the image's streaming extension; E_FAIL without one.
  virtual HRESULT Stream(QORStreamer& streamer, int option, QORStreamFormat format);
  virtual HRESULT Stream(QORStreamer& streamer, int option);
  virtual HRESULT UnStream(QORStreamer& streamer);

  // For the streaming extension. These are neither virtual nor refused by a locked image.
  void Invalidate();
  // New zeroed content.
  int Allocate(int width, int height, QORPixelImageFormat format);
  // New content that others may have, too: as many bytes as GetByteCount answers.
  void SetSharedPixels(int width, int height, QORPixelImageFormat format, Pixels pixels);
  // A number that streams carry along; 2 for an invalid image.
  int GetImageCode() const { return m_ImageCode; }
  void SetImageCode(int code) { m_ImageCode = code; }
  // A run-length row of a bilevel image: PackBits over the bits.
  const std::vector<unsigned char>& GetRow(int row) const { return m_Rows[row]; }
  void SetRow(int row, std::vector<unsigned char> bytes) { m_Rows[row] = std::move(bytes); }

  // Bytes that pixels of this size and format take; 0 for bilevel and unknown formats and sizes out of range.
  static size_t GetByteCount(int width, int height, QORPixelImageFormat format);

 protected:
  ~QORPixelImage() override;

 private:
  struct Free {
    void operator()(void* block) const { ::operator delete(block); }
  };
  using Block = std::unique_ptr<unsigned char[], Free>;
  enum class Sharing : unsigned char {
    None,
    Possible,  // others may have the pixels, too
    Never      // somebody may write to them
  };

  void Hold(int width, int height, QORPixelImageFormat format, Pixels pixels);
  // Null when there is no memory to have them alone.
  unsigned char* GetOwnPixels();
  bool EndSharing();
  int Take(int width, int height, QORPixelImageFormat format, void* pixels, QORDeallocatePixels mode);
  int Convert(QORPixelImageFormat format);
  void ForgetHash() {
    if (m_Hash.load(std::memory_order_relaxed)) m_Hash.store(0, std::memory_order_relaxed);
  }

  QORPixelImageFormat m_Format = BADFORMAT;
  int m_Width = 0, m_Height = 0;
  float m_XPixelSize = 0, m_YPixelSize = 0;
  int m_ImageCode = 2;
  bool m_LineProgression = false;
  bool m_ReadOnly = false;
  Pixels m_Pixels;
  mutable std::atomic<Sharing> m_Sharing{Sharing::None};
  std::vector<std::vector<unsigned char>> m_Rows;  // of a bilevel image
  QORMMPIBuffer m_Buffer;                          // describes m_Pixels
  mutable std::atomic<uint64_t> m_Hash{0};         // 0 when it isn't known
};
