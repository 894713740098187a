#pragma once

#include "Image/QORPixelImage.h"

class l_QORVisPixelImage;

// A picture that an application goes on changing and that is shown as a texture. Whoever changed it calls
// SetUpdated; the texture follows at the next Update. In synchronous mode it then gets the pixels as they
// were when they were marked, and readers see those as well.
class QOR_EXPORT QORVisPixelImage : public QORPixelImage {
  QORDeclareClass;

  QORVisPixelImage();
  QORVisPixelImage(int width, int height, QORPixelImageFormat format);
  QORVisPixelImage(int width, int height, QORPixelImageFormat format, float* pixels,
                   QORDeallocatePixels mode);

  const unsigned char* GetPixelsToRead() const override;
  float* GetFloatingPixelsToModify() override;

  void SetSyncMode(int isSynchronous) { m_isSynchronous = isSynchronous != 0; }
  bool GetUpdated() const { return m_isUpdated; }
  void SetUpdated(bool isUpdated);
  void Update();

  // Belongs to the image.
  virtual l_QORVisPixelImage* GetLetter() { return m_letter; }

 protected:
  ~QORVisPixelImage() override;

 private:
  // Those that wait for the texture, if any, instead of these.
  template <class T>
  T* PreferWaiting(T* pixels) const;

  bool m_isUpdated = false;
  bool m_isSynchronous = false;
  l_QORVisPixelImage* m_letter = nullptr;
};
