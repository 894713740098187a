/*
 * Feeds a picture that keeps changing to its texture through a letter object, created by each
 * constructor and released by the destructor. SetUpdated marks a change and, in synchronous mode,
 * also queues a buffer with the letter. Update lets the letter work, pops a buffer and keeps the
 * mark while another one waits.
 */
#include "textures/QORVisPixelImage.h"

#include "textures/l_QORVisPixelImage.h"

QORImplementClass(QORVisPixelImage, QORPixelImage);

QORVisPixelImage::QORVisPixelImage() {
  m_letter = new l_QORVisPixelImage(this);
}

QORVisPixelImage::QORVisPixelImage(int width, int height, QORPixelImageFormat format)
    : QORPixelImage(width, height, format) {
  m_letter = new l_QORVisPixelImage(this);
}

QORVisPixelImage::QORVisPixelImage(int width, int height, QORPixelImageFormat format, float* pixels,
                                   QORDeallocatePixels mode)
    : QORPixelImage(width, height, format, pixels, mode) {
  m_letter = new l_QORVisPixelImage(this);
}

QORVisPixelImage::~QORVisPixelImage() {
  m_letter->Release();
}

template <class T>
T* QORVisPixelImage::PreferWaiting(T* pixels) const {
  unsigned char* const waiting = m_isSynchronous && m_letter ? m_letter->GetCurrentBuffer() : nullptr;
  // The image's own pixels decide whether there is an answer at all: without them the result is
  // null, even if a buffer waits.
  return pixels && waiting ? reinterpret_cast<T*>(waiting) : pixels;
}

const unsigned char* QORVisPixelImage::GetPixelsToRead() const {
  return PreferWaiting(QORPixelImage::GetPixelsToRead());
}

float* QORVisPixelImage::GetFloatingPixelsToModify() {
  return PreferWaiting(QORPixelImage::GetFloatingPixelsToModify());
}

void QORVisPixelImage::SetUpdated(bool isUpdated) {
  m_isUpdated = isUpdated;
  if (isUpdated && m_isSynchronous) m_letter->QueueBuffer();
}

void QORVisPixelImage::Update() {
  if (!m_isUpdated) return;
  // Must come before PopBuffer, so that the letter still has the current buffer while it updates
  // the texture.
  m_letter->Update();
  m_letter->PopBuffer();
  m_isUpdated = m_letter->GetCurrentBuffer() != nullptr;  // another state waits for the next time
}
