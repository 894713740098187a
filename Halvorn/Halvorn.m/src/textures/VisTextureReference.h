#pragma once

#include "textures/IVisTexturePtr.h"

class QORTexturePixelImage;

// A texture as a material parameter holds it: a texture of the graphics driver, and the image that it was
// made from, if there is one.
class QOR_EXPORT VisTextureReference {
 public:
  VisTextureReference() = default;
  VisTextureReference(const IVisTexturePtr& texture) : m_gpuTexture(texture) {}
  VisTextureReference(QORTexturePixelImage* image, bool flag) { SetCPUTexture(image, flag); }
  VisTextureReference(const VisTextureReference& other);
  VisTextureReference& operator=(const VisTextureReference& other);
  ~VisTextureReference();

  friend bool operator==(const VisTextureReference& a, const VisTextureReference& b) {
    return a.m_cpuTexture == b.m_cpuTexture && a.m_gpuTexture == b.m_gpuTexture;
  }

  // Has the driver make a texture; an image that it makes none of is not kept. Null leaves the texture.
  void SetCPUTexture(QORTexturePixelImage* image, bool flag);
  void SetGPUTexture(const IVisTexturePtr& texture);
  QORTexturePixelImage* GetCPUTexture() const { return m_cpuTexture; }
  const IVisTexturePtr& GetGPUTexture() const { return m_gpuTexture; }

 private:
  void HoldImage(QORTexturePixelImage* image);

  QORTexturePixelImage* m_cpuTexture = nullptr;
  IVisTexturePtr m_gpuTexture;
};
