#pragma once

#include "Image/QORPixelImage.h"
#include "System/QORHandler.h"
#include "System/QORString.h"

template <class T>
class list;
enum QORMaterialNotificationType : int32_t;

// Kinds of texture images, each a class of its own. Values are stored in files.
enum QORTexturePixelImageType : int32_t {
  QORPlainTexture = 0,
  QORTextureWithMipMap = 1,
  QORVolumeTexture = 2,
  QORVolumeTextureWithMipMap = 3,
  QORCubicEnvMap = 4,
  QORCubicEnvMapWithMipMap = 5
};

// A picture that materials and lights use as their texture. It knows the file it came from, whether it has
// transparent pixels, and which copy of it the graphics driver holds.
//
// Images that are asked for by the name of their file are shared: a list of the process owns them.
class QOR_EXPORT QORTexturePixelImage : public QORPixelImage {
  QORDeclareClass;

  QORTexturePixelImage(int width, int height, QORPixelImageFormat format);
  // Copies the pixels.
  QORTexturePixelImage(int width, int height, QORPixelImageFormat format, const unsigned char* pixels);
  // A copy; a bilevel image becomes a grey one.
  explicit QORTexturePixelImage(const QORPixelImage& image);
  QORTexturePixelImage(const QORTexturePixelImage& other);
  QORTexturePixelImage& operator=(const QORTexturePixelImage&) = delete;
  static QORTexturePixelImage* Create(const QORPixelImage& image);

  // The shared image of this name, read from its file at the first request; null when that fails. The list
  // keeps it: callers who hold on to it take a reference.
  static QORTexturePixelImage* GetImage(const QORString& name, QORReadOnlyState state);
  static QORTexturePixelImage* GetImageFromList(const QORString& name);
  // The same with a reference, for all who don't know what others take from the list meanwhile.
  static QORHandler<QORTexturePixelImage> HoldImage(const QORString& name, QORReadOnlyState state);
  static QORHandler<QORTexturePixelImage> HoldImageFromList(const QORString& name);
  static QORTexturePixelImage* GetImageFromList(int index);
  // The list takes and gives back a reference. Both answer 1 when there was nothing to do.
  static int AddList(QORTexturePixelImage* image);
  static int RemoveList(QORTexturePixelImage* image);
  static void EmptyList();
  static list<QORTexturePixelImage>& GetListImage();  // to be read
  static int GetListLength();

  virtual const QORString& GetPathName() const { return m_pathName; }
  virtual void SetPathName(const QORString& name);
  virtual QORTexturePixelImageType GetTextureType() const { return QORPlainTexture; }
  // Whether there are pixels that are not opaque. After a change of format every image with alpha counts.
  int IsTransparent() const;
  // Looks at the pixels again, after they were changed in place.
  void UpdateTransparency() { SetTransparency(HasTransparentPixels(), IsTransparent()); }
  // Images of the same name are equal, others when they have the same pixels.
  virtual bool IsEqual(const QORTexturePixelImage& other) const;
  using QORPixelImage::IsEqual;

  // Where a shared object and its provider come from; null when unknown.
  const char* GetUUID() const { return m_uuid.IsEmpty() ? nullptr : m_uuid.CastToCharPtr(); }
  const char* GetProvider() const { return m_provider.IsEmpty() ? nullptr : m_provider.CastToCharPtr(); }
  void SetUUID(const QORString& uuid) { m_uuid = uuid; }
  void SetProvider(const QORString& provider) { m_provider = provider; }

  // The driver's copy; 0 when there is none that is up to date.
  uint32_t GetStorageID() const { return m_storageID; }
  void SetStorageID(uint32_t id) { m_storageID = id, m_isKnownToDriver |= id != 0; }
  // Watchers of views hear of it. Materials hear only of pictures that turn transparent or opaque: for these
  // the engine looks at all their parts anew.
  void SetImagePixelsModification() override;
  static void SetAllImagePixelsModification();

  virtual void SendMaterialNotification(QORMaterialNotificationType type);

  int ChangeFormat(QORPixelImageFormat format) override;
  // Always copies the pixels. Takes byte and compressed formats, and refuses the mode QORPixelsKeep.
  int Modify(int width, int height, QORPixelImageFormat format, unsigned char* pixels,
             QORDeallocatePixels mode) override;

  // "DDS" takes all images of a texture, the other formats only a plain one.
  int WriteToFile(const QORString& format, const QORString& path) override;

  // The image's record and its path name.
  HRESULT Stream(QORStreamer& streamer, int option, QORStreamFormat format) override;
  HRESULT Stream(QORStreamer& streamer, int option) override;
  HRESULT UnStream(QORStreamer& streamer) override;

 protected:
  ~QORTexturePixelImage() override;

 private:
  void Register();
  // Both under the lock of the list.
  void Enlist();
  void Unlist();
  bool HasTransparentPixels() const;
  void SetTransparency(bool mayBeTransparent, int before);

  QORString m_pathName;
  QORString m_uuid;
  QORString m_provider;
  uint64_t m_listNumber = 0;  // 0 when the list of shared images lacks it
  uint32_t m_storageID = 0;
  bool m_mayBeTransparent = true;
  bool m_isKnownToDriver = false;  // also when its copy is out of date
};

// The first image of any texture as a plain one: of a cube map the face towards +X, of a volume its first
// slice, always the largest level. The caller owns it; null when there is none.
QOR_EXPORT QORPixelImage* ExtractPixelImageFromTexture(const QORTexturePixelImage* texture);
