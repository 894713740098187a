/*
 * Keeps a counted image beside the driver's texture; changes of the image pointer go through
 * HoldImage, which keeps the count right.
 */
#include "textures/VisTextureReference.h"

#include "textures/QORTexturePixelImage.h"
#include "textures/VisTextureFactory.h"

VisTextureReference::VisTextureReference(const VisTextureReference& other)
    : m_gpuTexture(other.m_gpuTexture) {
  HoldImage(other.m_cpuTexture);
}

VisTextureReference& VisTextureReference::operator=(const VisTextureReference& other) {
  m_gpuTexture = other.m_gpuTexture;
  HoldImage(other.m_cpuTexture);
  return *this;
}

VisTextureReference::~VisTextureReference() {
  HoldImage(nullptr);
}

void VisTextureReference::HoldImage(QORTexturePixelImage* image) {
  // Adding before releasing keeps an image alive that is assigned to itself.
  if (image) image->AddRef();
  if (m_cpuTexture) m_cpuTexture->Release();
  m_cpuTexture = image;
}

void VisTextureReference::SetCPUTexture(QORTexturePixelImage* image, bool flag) {
  if (image == m_cpuTexture) return;
  if (image) m_gpuTexture = VisTextureFactory::CreateTexture(image, flag, false);
  // A null image drops the held one too, while the texture stays.
  HoldImage(m_gpuTexture ? image : nullptr);
}

void VisTextureReference::SetGPUTexture(const IVisTexturePtr& texture) {
  m_gpuTexture = texture;
  HoldImage(nullptr);
}
