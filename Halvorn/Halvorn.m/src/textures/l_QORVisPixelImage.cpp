/*
 * Wraps a pixel image with a texture that is made on demand and then kept, and with two places for
 * waiting copies of its pixels. QueueBuffer fills them in order and PopBuffer moves the second to
 * the front.
 */
#include "textures/l_QORVisPixelImage.h"

#include <cstring>
#include <new>

#include "Image/QORPixelImage.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"

QORImplementClass(l_QORVisPixelImage, QORBaseUnknown);

l_QORVisPixelImage::l_QORVisPixelImage(QORPixelImage* image) : m_image(image) {
  MakeTexture();
}

l_QORVisPixelImage::~l_QORVisPixelImage() = default;

bool l_QORVisPixelImage::MakeTexture() {
  if (m_texture) return true;
  if (m_image) m_texture = VisTextureFactory::CreateTexture(m_image, true, false);
  // A name set before the texture existed is applied now.
  if (m_texture) m_texture->SetName(m_name.CastToCharPtr());
  return static_cast<bool>(m_texture);
}

IVisTexturePtr l_QORVisPixelImage::GetTexture() {
  MakeTexture();
  return m_texture;
}

void l_QORVisPixelImage::SetName(const QORString& name) {
  m_name = name;
  if (m_texture) m_texture->SetName(name.CastToCharPtr());
}

// Answers the place filled, or -1. Two calls give 0 and 1, a third gives -1 until PopBuffer frees
// the second place.
int l_QORVisPixelImage::QueueBuffer() {
  if (!m_image || m_buffers[1]) return -1;
  int width, height;
  m_image->GetSize(width, height);
  const size_t size = QORPixelImage::GetByteCount(width, height, m_image->GetFormat());
  // The image's own pixels, not those that wait here already.
  const void* pixels = m_image->QORPixelImage::GetPixelsToRead();
  if (!pixels) pixels = m_image->GetFloatingPixelsToRead();
  const int place = m_buffers[0] ? 1 : 0;
  if (!pixels || size == 0) return -1;
  m_buffers[place].reset(new (std::nothrow) unsigned char[size]);
  // Failed memory leaves the place empty, so a later call can try it again.
  if (!m_buffers[place]) return -1;
  std::memcpy(m_buffers[place].get(), pixels, size);
  return place;
}

void l_QORVisPixelImage::PopBuffer() {
  m_buffers[0] = std::move(m_buffers[1]);
}

void l_QORVisPixelImage::CleanBuffer() {
  m_buffers[0].reset();
  m_buffers[1].reset();
}

void l_QORVisPixelImage::Update() {
  if (!m_image) return;
  if (m_texture) {
    m_texture->Update(m_image, 0, false, true);
  } else {
    MakeTexture();
  }
}
