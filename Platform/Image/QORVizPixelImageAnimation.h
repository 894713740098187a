#pragma once

#include <vector>

#include "Image/QORPixelImage.h"

// The frames of an animated picture and their timing in seconds.
class QOR_EXPORT QORVizPixelImageAnimation : public QORBaseUnknown {
  QORDeclareClass;

  // One reference for the caller; null when the file is damaged or needs more than PNG
  // frames, which may cover a part of the picture.
  static QORVizPixelImageAnimation* CreateQORVizPixelImageAnimationFromMNG(const QORUnicodeString& path,
                                                                           int = 0);

  void GetSize(int& width, int& height) const;
  int GetFramesCount() const { return static_cast<int>(m_Frames.size()); }
  // From 1; the caller releases it. Null outside.
  QORPixelImage* GetFrame(int number) const;

  float GetFrameDelay() const { return m_FrameDelay; }
  // How often the frames are shown, 0 for ever.
  unsigned int GetIterationMax() const { return m_IterationMax; }
  // Pause before the next round.
  float GetTermDelay() const { return m_TermDelay; }

 protected:
  ~QORVizPixelImageAnimation() override;

 private:
  QORVizPixelImageAnimation() = default;
  bool Read(const unsigned char* bytes, size_t count);

  int m_Width = 0, m_Height = 0;
  std::vector<QORPixelImage*> m_Frames;
  float m_FrameDelay = 0;
  unsigned int m_IterationMax = 1;
  float m_TermDelay = 0;
};
