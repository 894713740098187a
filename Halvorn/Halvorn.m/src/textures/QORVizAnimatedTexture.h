#pragma once

#include "textures/QORVizImageGroup.h"

class QORUnicodeString;

// A texture that changes in time: frames of one size and format, counted from 0, and their timing in seconds.
class QOR_EXPORT QORVizAnimatedTexture : public QORVizImageGroup<QORTexturePixelImage, QORTexturePixelImage> {
  QORDeclareClass;

  QORVizAnimatedTexture(int width, int height, QORPixelImageFormat format)
      : QORVizImageGroup(width, height, format) {}

  // A frame of this size is taken as it is, and converted. In place of another one comes a copy: a larger
  // frame loses its right and upper part, a smaller one lies in the upper left corner.
  void AddFrame(QORTexturePixelImage* frame) { Add(frame); }
  QORTexturePixelImage* GetFrame(unsigned index) const { return Find(index + 1); }
  unsigned GetFramesCount() const { return GetCount(); }
  QORListPtr<QORTexturePixelImage>* GetFrameList() const { return GetList(); }

  void GetFrameDelay(float& delay) const { delay = m_frameDelay; }
  void SetFrameDelay(float delay) { m_frameDelay = delay; }
  // Pause after the last frame.
  void GetTermDelay(float& delay) const { delay = m_termDelay; }
  void SetTermDelay(float delay) { m_termDelay = delay; }
  void GetIterationMax(unsigned& count) const { count = m_iterationMax; }
  void SetIterationMax(unsigned count) { m_iterationMax = count; }

  // The timing is not copied.
  QORPixelImage* Duplicate() const override;
  QORPixelImage* Duplicate(QORPixelImageFormat format) const override;

  // These textures are not stored.
  HRESULT Stream(QORStreamer&, int, QORStreamFormat) override { return S_OK; }
  HRESULT Stream(QORStreamer&, int) override { return S_OK; }
  HRESULT UnStream(QORStreamer&) override { return S_OK; }
  static void GetStreamFormat(QORStreamer&, QORStreamFormat&) {}

 protected:
  ~QORVizAnimatedTexture() override = default;
  void Add(QORTexturePixelImage* frame) override;
  QORVizAnimatedTexture* CreateEmpty(QORPixelImageFormat format) const override;
  QORTexturePixelImage* CreateImage() const override;

 private:
  float m_frameDelay = 0;
  float m_termDelay = 0;
  unsigned m_iterationMax = 0;
};

// Reads a file whose name ends with ".mng". The caller owns the texture; null when there is none.
QOR_EXPORT QORVizAnimatedTexture* CreateAnimatedTextureFromMNGFile(const QORUnicodeString& path);
