/*
 * Builds animated textures whose frames all share one size and format. Add is the gate for each
 * frame, whether it comes from a caller, from Duplicate or from an MNG file, and converts or fits
 * it before it is appended. The MNG reader goes through the animation twice: first to find a
 * format that suits the frames, then to copy them into the texture. The timing is set last.
 */
#include "textures/QORVizAnimatedTexture.h"

#include <algorithm>

#include "Image/QORVizPixelImageAnimation.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "textures/QORVizFileExtension.h"

QORImplementClass(QORVizAnimatedTexture, QORTexturePixelImage);

void QORVizAnimatedTexture::Add(QORTexturePixelImage* frame) {
  if (!frame) return;
  int width, height, frameWidth, frameHeight;
  GetSize(width, height);
  frame->GetSize(frameWidth, frameHeight);
  if (width == frameWidth && height == frameHeight) {
    // Converts the caller's own image in place, so whoever needs the former format has to pass a
    // copy.
    frame->ChangeFormat(GetFormat());
    Append(frame);
    return;
  }
  const QORHolder<QORTexturePixelImage> fitted(new QORTexturePixelImage(width, height, GetFormat()));
  // Rows count from the bottom: a frame 60 high in a texture 100 high starts at row 40 and touches
  // the top. A taller frame starts at 0 and loses its upper part. If the insertion fails, no frame
  // is added.
  if (fitted && fitted->InsertPixelImage(0, std::max(height - frameHeight, 0), frame) == 0)
    Append(fitted.get());
}

QORPixelImage* QORVizAnimatedTexture::Duplicate() const {
  return Duplicate(GetFormat());
}

QORPixelImage* QORVizAnimatedTexture::Duplicate(QORPixelImageFormat format) const {
  QORVizAnimatedTexture* const copy = CreateEmpty(format);
  for (unsigned i = 0; copy && i < GetFramesCount(); ++i) {
    // Add may convert the frame it gets to the new format, so it is given a copy and the frames of
    // this texture stay as they are.
    const QORHolder<QORTexturePixelImage> frame(new QORTexturePixelImage(*GetFrame(i)));
    copy->Add(frame.get());
  }
  return copy;
}

QORVizAnimatedTexture* QORVizAnimatedTexture::CreateEmpty(QORPixelImageFormat format) const {
  return CreateLike<QORVizAnimatedTexture>(format);
}

QORTexturePixelImage* QORVizAnimatedTexture::CreateImage() const {
  return new QORTexturePixelImage(0, 0, GetFormat());
}

namespace {

// The plainest of grey, grey with alpha, colour and colour with alpha that holds both.
QORPixelImageFormat Merge(QORPixelImageFormat common, QORPixelImageFormat frame) {
  // Compressed frames call for RGBA at once, whatever was common so far.
  if (frame == RGB_S3TC_DXT1 || frame == RGBA_S3TC_DXT3 || frame == RGBA_S3TC_DXT5) return RGBA;
  if (frame < LA || frame > RGBA) return common;
  // Grey gives way to the format of the frame. Grey with alpha followed by RGB ends as RGBA, since
  // neither of the two holds both.
  return common == L || common == frame ? frame : RGBA;
}

// Small frames may lie in a large picture, and each becomes as large. Beyond a gigabyte that is only worth it
// when the file could hold such frames at all.
bool IsPlausible(const QORUnicodeString& path, uint64_t pixelCount) {
  QORFileInfo info;
  // At four bytes a pixel, 2^28 pixels make a gigabyte. Exactly that many need a file of at least
  // 260111 bytes. Smaller totals pass without a look at the file; for larger ones a failed query
  // counts as implausible.
  return pixelCount < 1 << 28 || (QORGetFileInfo(path, info) == 0 && pixelCount / 1032 <= info.size);
}

}  // namespace

QORVizAnimatedTexture* CreateAnimatedTextureFromMNGFile(const QORUnicodeString& path) {
  if (!QORVizHasExtension(path, ".mng")) return nullptr;
  using Animation = QORVizPixelImageAnimation;
  const QORHolder<Animation> animation(Animation::CreateQORVizPixelImageAnimationFromMNG(path, 0));
  if (!animation) return nullptr;

  QORPixelImageFormat format = L;
  // The animation counts its frames from 1, the texture from 0.
  for (int i = 1; i <= animation->GetFramesCount(); ++i) {
    const QORHolder<QORPixelImage> frame(animation->GetFrame(i));
    if (frame) format = Merge(format, frame->GetFormat());
  }
  int width, height;
  animation->GetSize(width, height);
  // Checked before any frame is copied at full size. The first factor is widened so that the whole
  // product is computed in 64 bits.
  if (!IsPlausible(path, uint64_t(width) * height * animation->GetFramesCount())) return nullptr;
  auto* const texture = new QORVizAnimatedTexture(width, height, format);
  if (!texture) return nullptr;
  for (int i = 1; i <= animation->GetFramesCount(); ++i) {
    const QORHolder<QORPixelImage> frame(animation->GetFrame(i));
    // Frames that cannot be had are left out, so the texture may have fewer than the animation and
    // later ones move up.
    if (!frame) continue;
    const QORHolder<QORTexturePixelImage> copy(new QORTexturePixelImage(*frame));
    texture->AddFrame(copy.get());
  }
  texture->SetFrameDelay(animation->GetFrameDelay());
  texture->SetIterationMax(animation->GetIterationMax());
  texture->SetTermDelay(animation->GetTermDelay());
  return texture;
}
