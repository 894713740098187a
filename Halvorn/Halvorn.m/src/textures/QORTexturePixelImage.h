#pragma once

#include "Image/QORPixelImage.h"
#include "System/QORString.h"

// The picture of a texture. The graphics driver may keep a copy of it, which is out of date as soon as the
// pixels change.
class QOR_EXPORT QORTexturePixelImage : public QORPixelImage {
  QORDeclareClass;

  QORTexturePixelImage(int width, int height, QORPixelImageFormat format);
  // Copies the pixels.
  QORTexturePixelImage(int width, int height, QORPixelImageFormat format, const unsigned char* pixels);

  // Where it was read from.
  virtual const QORString& GetPathName() const { return _pathName; }
  virtual void SetPathName(const QORString& name) { _pathName = name; }

  // Of the driver's copy; 0 when there is none or it is out of date.
  unsigned GetStorageID() const { return _storageId; }
  void SetStorageID(unsigned id) { _storageId = id; }
  void SetImagePixelsModification() override { _storageId = 0; }
  int Modify(int width, int height, QORPixelImageFormat format, unsigned char* pixels,
             QORDeallocatePixels mode) override;

 protected:
  ~QORTexturePixelImage() override;

 private:
  QORString _pathName;
  unsigned _storageId = 0;
};
