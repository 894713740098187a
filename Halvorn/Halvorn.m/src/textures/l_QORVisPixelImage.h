#pragma once

#include <memory>

#include "System/QORBaseUnknown.h"
#include "System/QORString.h"
#include "textures/IVisTexturePtr.h"

class QORPixelImage;

// The texture that shows a pixel image, and up to two copies of its pixels that wait to be uploaded while the
// image goes on changing.
class QOR_EXPORT l_QORVisPixelImage : public QORBaseUnknown {
  QORDeclareClass;

  // The image owns this object.
  explicit l_QORVisPixelImage(QORPixelImage* image);

  // Made when there is none yet; empty when that fails.
  IVisTexturePtr GetTexture();
  void SetName(const QORString& name);

  // Copies the pixels. 0 or 1 tells their place in the queue, -1 that it is full or there are no pixels.
  int QueueBuffer();
  // The first copy, null when none waits.
  unsigned char* GetCurrentBuffer() const { return m_buffers[0].get(); }
  void PopBuffer();
  void CleanBuffer();
  // The texture takes on the pixels of the image.
  void Update();

 protected:
  ~l_QORVisPixelImage() override;

 private:
  bool MakeTexture();

  IVisTexturePtr m_texture;
  QORPixelImage* const m_image;
  QORString m_name;
  std::unique_ptr<unsigned char[]> m_buffers[2];
};
