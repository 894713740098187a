#pragma once

#include "Image/QORPixelImage.h"
#include "System/QORHandler.h"

class QORString;
class QORVisPixelImage;

// Changing pictures by name, as the resource manager keeps them. Those that changed wait until all of them
// are brought to their textures at once.
class QOR_EXPORT QORPixelImageManager {
 public:
  // A new one with a reference for the caller; null when the name is taken.
  static QORPixelImage* GenerateImage(const QORString& name, unsigned width, unsigned height,
                                      QORPixelImageFormat format);
  // Without a reference; null when there is none.
  static QORPixelImage* GetImage(const QORString& name);
  static QORVisPixelImage* GetVisImage(const QORString& name);
  // With one, as others may remove the picture at any time.
  static QORHandler<QORVisPixelImage> HoldVisImage(const QORString& name);
  static void RemoveImage(const QORString& name);
  // What becomes of a picture that has the name already: it stays as it is; it gets the pixels if it has
  // their size and format; or it gets them in any case.
  enum Existing { Keep, Overwrite, Replace };
  // A copy of the image under this name.
  static void Publish(const QORString& name, const QORPixelImage& image, Existing existing);

  // Tells that the picture changed.
  static void InvalidateImage(const QORString& name);
  static void Update();
};
