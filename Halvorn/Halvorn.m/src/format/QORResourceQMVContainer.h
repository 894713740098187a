#pragma once

#include <atomic>
#include <mutex>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "composites/QORCompositePtr.h"
#include "format/QORQMVContainer.h"
#include "textures/IVisTexturePtr.h"
#include "textures/QORTexturePixelImage.h"

class QORShaderEffectAbstraction;
class QORString;

// Where a file keeps what several materials share: each object once, and references to it in the streams of
// the materials. Its streamer has shared objects of its own. Materials of one file may be read on several
// threads, but are written on one.
class QOR_EXPORT QORResourceQMVContainer : public QORQMVContainer {
 public:
  static constexpr char Name[] = "Resources";
  explicit QORResourceQMVContainer(QORQMVContainer* parent);

  // That of the file which the container belongs to. A file that is written gets it now; null when one that
  // is read has none.
  static QORResourceQMVContainer* Find(QORQMVContainer& container);

  QORStreamer* GetResourceStreamer() { return GetStreamer(ResourceStream); }
  QORStreamer& CreateResourceStreamer() { return CreateStreamer(ResourceStream); }

  // Writes a reference to an image. Null stands for a blank one, and an animation is not stored. Equal
  // pictures of several images are there once, unless older releases are to read them.
  void AddResource(QORStreamer& streamer, QORTexturePixelImage* image);
  // The image that such a reference names, with a reference for the caller, or null.
  void GetResource(QORStreamer& streamer, QORTexturePixelImage*& image);
  // Further references to an image that was read yield the other one.
  void ReplaceResource(QORTexturePixelImage* image, QORTexturePixelImage* replacement);
  // Further references to an image that was read yield null; a writer stores it anew.
  void RemoveResource(QORTexturePixelImage* image);
  // What a file name stands for, see QORTexturePixelImage::GetImage.
  static QORTexturePixelImage* GetImage(const QORString& fileName, QORReadOnlyState state) {
    return QORTexturePixelImage::GetImage(fileName, state);
  }

  // The same for an effect, of which each reader gets its own object.
  void AddResource(QORStreamer& streamer, const QORShaderEffectAbstraction& effect);
  void GetResource(QORStreamer& streamer, QORShaderEffectAbstraction& effect);

  // Stores a texture as a file of the kind `extension`, at [begin, end) of the resource streamer. Answers how
  // many were stored before it, -1 for none. Equal pictures of several textures are there once, unless older
  // releases are to read them.
  int AddTexture(const IVisTexturePtr& texture, int& begin, int& end, QORString& extension);
  // Empty when there is no readable texture; false when that is because the file is damaged.
  bool GetTexture(int begin, int end, IVisTexturePtr& texture);
  // For a file that only its writer reads, once and in memory: what he gets shares its texels and
  // pixels with what was stored.
  void LendTextures() { _lendsTextures = true; }
  void BorrowTextures(const QORResourceQMVContainer& lender) { _lender = &lender; }
  // One for all that ask with this image of the file.
  IVisTexturePtr GetTextureOf(QORPixelImage& image);

 private:
  static constexpr char ResourceStream[] = "MainQMVResourceStreamer";
  using ImagePtr = QORCompositeTPtr<QORTexturePixelImage>;

  // Whoever asks first reads it, others wait.
  template <class T>
  struct Resource {
    std::mutex mutex;
    bool isRead = false;
    bool isDamaged = false;
    T object;
  };
  template <class T>
  using Resources = std::unordered_map<int, Resource<T>>;  // by position

  struct StoredTexture {
    IVisTexturePtr texture;
    int begin = 0, end = 0;
    const char* extension = "";
    IVisTexturePtr lent = {};
  };

  QORStreamer& GetWriter();
  // The position of one with the same picture, -1 when none is stored.
  int FindSame(const QORTexturePixelImage& image, int position);
  // False when the file is damaged.
  bool GetImage(int position, ImagePtr& image);
  ImagePtr ReadImage(int position);
  ImagePtr ReadSame(int position, int place);
  // False when more was read than there is: then records overlap, which only damage brings about.
  bool CountRead(int64_t bytes);
  bool SpendOnTexture(std::string_view picture);
  StoredTexture StoreTexture(const IVisTexturePtr& texture);
  // Null when no texture with this picture is stored.
  const StoredTexture* FindPicture(const IVisTexture& texture);
  // False when the file is damaged.
  bool ReadTexture(int begin, int end, IVisTexturePtr& texture);
  bool ReadSamePicture(QORStreamer& record, int place, IVisTexturePtr& texture);

  ImagePtr _blankImage;
  std::unordered_map<const QORTexturePixelImage*, int> _imagePositions;
  // With their positions, by the hash of their pixels.
  std::unordered_multimap<uint64_t, std::pair<const QORTexturePixelImage*, int>> _imagesByPixels;
  std::unordered_map<int, ImagePtr> _lentImages;          // by position
  std::unordered_map<std::string, int> _effectPositions;  // by name
  std::vector<StoredTexture> _storedTextures;
  std::unordered_map<const IVisTexture*, int> _textureIndices;
  std::unordered_multimap<unsigned, int> _pictures;  // indices of textures by the hash of their texels
  bool _lendsTextures = false;
  const QORResourceQMVContainer* _lender = nullptr;

  std::mutex _mutex;  // of the maps when reading
  Resources<ImagePtr> _images;
  Resources<IVisTexturePtr> _textures;
  std::unordered_map<const QORPixelImage*, std::pair<QORCompositeTPtr<QORPixelImage>, IVisTexturePtr>>
      _imageTextures;
  std::atomic<int64_t> _bytesRead{0};
};
