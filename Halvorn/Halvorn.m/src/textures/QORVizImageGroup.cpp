/*
 * Implements the container behind levels, faces and slices: a list of referenced images and the
 * size they are measured against. Copy and UnStream work alike: they make an image, offer it to
 * the subclass through Add, which may refuse it, and then drop their own reference. Append,
 * RemoveAt and RemoveAll keep the reference counts in step with the list. The list exists only
 * from the first Append on, and GetCount hides the difference between no list and an empty one.
 */
#include "textures/QORVizImageGroup.h"

#include "Engine/VKLTexture.h"
#include "System/QORHolder.h"
#include "stream/QORStreamer.h"
#include "textures/QORVizElementImages.h"

template <class Base, class Element>
QORVizImageGroup<Base, Element>::QORVizImageGroup(const QORVizImageGroup& other)
    : Base(other), m_width(other.m_width), m_height(other.m_height) {
  if (!other.m_images) return;
  // Append and not Add, because the subclass is not built yet and its Add cannot be reached from
  // here.
  for (Element* image : *other.m_images) Append(image);
}

template <class Base, class Element>
QORVizImageGroup<Base, Element>::~QORVizImageGroup() {
  RemoveAll();
}

template <class Base, class Element>
void QORVizImageGroup<Base, Element>::GetSize(int& width, int& height) const {
  width = m_width, height = m_height;
}

template <class Base, class Element>
bool QORVizImageGroup<Base, Element>::Fits(const QORPixelImage* image, unsigned level) const {
  if (!image || image->GetFormat() != Base::GetFormat()) return false;
  unsigned levelWidth, levelHeight, depth;
  // Levels count from 0 here but positions from 1, so the next level to add is number GetCount().
  // In an 8 by 4 group that has one level, the next must be 4 by 2.
  VKL::vTextureUtils::ComputeImageSize(m_width, m_height, 1, level, &levelWidth, &levelHeight, &depth);
  int width, height;
  image->GetSize(width, height);
  return static_cast<unsigned>(width) == levelWidth && static_cast<unsigned>(height) == levelHeight;
}

template <class Base, class Element>
void QORVizImageGroup<Base, Element>::Append(Element* image) {
  if (!m_images) m_images = std::make_unique<QORListPtr<Element>>(0);
  // The list counts no references, so this one is taken by hand and given back in RemoveAt or
  // RemoveAll.
  image->AddRef();
  m_images->Append(image);
}

template <class Base, class Element>
void QORVizImageGroup<Base, Element>::RemoveAt(int position) {
  // The position must be from 1 to GetCount(). The pointer is fetched first because the list
  // forgets it.
  Element* const image = Find(position);
  m_images->RemovePosition(position);
  image->Release();
}

template <class Base, class Element>
void QORVizImageGroup<Base, Element>::RemoveAll() {
  // The list is moved out first, so the group already counts as empty while the images are
  // released, and a second call finds nothing to do.
  const auto images = std::move(m_images);
  if (!images) return;
  for (Element* image : *images) image->Release();
}

template <class Base, class Element>
Element* QORVizImageGroup<Base, Element>::Find(unsigned position) const {
  return position >= 1 && position <= GetCount() ? (*m_images)[static_cast<int>(position)] : nullptr;
}

template <class Base, class Element>
int QORVizImageGroup<Base, Element>::ChangeFormat(QORPixelImageFormat format) {
  if (format == Base::GetFormat()) return 0;
  // All locks are checked before any image is changed, as a refusal halfway would leave images of
  // different formats.
  bool isLocked = Base::IsReadOnly();
  for (unsigned i = 1; i <= GetCount(); ++i) isLocked = isLocked || Find(i)->IsReadOnly();
  if (isLocked) return 1;
  // All have the same format: what the first one cannot do, none can.
  for (unsigned i = 1; i <= GetCount(); ++i)
    if (Find(i)->ChangeFormat(format) != 0) return 1;
  // The group's own image has no pixels; allocating it at 0 by 0 only records the new format.
  return Base::Allocate(0, 0, format);
}

template <class Base, class Element>
QORPixelImage* QORVizImageGroup<Base, Element>::Copy(QORPixelImageFormat format, bool isConversion) const {
  QORVizImageGroup* const copy = CreateEmpty(format);
  for (unsigned i = 1; copy && i <= GetCount(); ++i) {
    // The holder drops the creator's reference after each turn, which leaves the copy with the one
    // it took itself.
    const QORHolder<QORPixelImage> image(isConversion ? Find(i)->Duplicate(format) : Find(i)->Duplicate());
    copy->Add(QORSysDynamicCast<Element>(image.get()));
  }
  return copy;
}

template <class Base, class Element>
QORPixelImage* QORVizImageGroup<Base, Element>::Duplicate() const {
  return Copy(Base::GetFormat(), false);
}

template <class Base, class Element>
QORPixelImage* QORVizImageGroup<Base, Element>::Duplicate(QORPixelImageFormat format) const {
  return Copy(format, true);
}

template <class Base, class Element>
HRESULT QORVizImageGroup<Base, Element>::Stream(QORStreamer& streamer, int option, QORStreamFormat format) {
  streamer.WriteInt(0);
  streamer.WriteInt(format);
  WritePlace(streamer);
  streamer.WriteUInt(GetCount());
  streamer.WriteUInt(m_width);
  streamer.WriteUInt(m_height);
  streamer.WriteInt(Base::GetFormat());
  // Written only by groups of groups. The reader decides by the same sign, so both sides stay in
  // step.
  if (GetInnerCount() >= 0) streamer.WriteUInt(GetInnerCount());
  HRESULT result = S_OK;
  // A failure does not end the loop, since the header has already announced this many images.
  for (unsigned i = 1; i <= GetCount(); ++i)
    if (FAILED(Find(i)->Stream(streamer, option, format))) result = E_FAIL;
  return result;
}

template <class Base, class Element>
HRESULT QORVizImageGroup<Base, Element>::Stream(QORStreamer& streamer, int option) {
  return this->Stream(streamer, option, QORStreamDefault);
}

template <class Base, class Element>
HRESULT QORVizImageGroup<Base, Element>::UnStream(QORStreamer& streamer) {
  // Happens before the version check, so a record of another version also empties the group but
  // leaves its size and format.
  RemoveAll();
  int version, streamFormat, format;
  streamer.ReadInt(version);
  if (version != 0) return E_FAIL;
  streamer.ReadInt(streamFormat);
  ReadPlace(streamer);
  const bool hasInnerCount = GetInnerCount() >= 0;
  unsigned count, width, height, innerCount = 0;
  streamer.ReadUInt(count);
  streamer.ReadUInt(width);
  streamer.ReadUInt(height);
  streamer.ReadInt(format);
  if (hasInnerCount) streamer.ReadUInt(innerCount);
  // Size and format must be set before the images are read, because Fits measures them against
  // these.
  m_width = static_cast<int>(width), m_height = static_cast<int>(height);
  Base::Allocate(0, 0, static_cast<QORPixelImageFormat>(format));

  constexpr unsigned MostLevels = 32;  // no side can be halved more often
  if (innerCount > MostLevels) return E_FAIL;
  bool isSound = innerCount > 0 || !hasInnerCount;
  // A damaged count cannot keep the loop running once the stream reports corruption.
  for (unsigned i = 1; i <= count && !streamer.IsCorrupted(); ++i) {
    const QORHolder<Element> image(CreateImage());
    if (!image) return RemoveAll(), E_FAIL;
    // UnStream stands first so that it runs for each image even after a mismatch; behind isSound
    // it would be skipped and the stream would lose its place.
    isSound =
        SUCCEEDED(image->UnStream(streamer)) && isSound && HasInnerCount(image.get(), i, count, innerCount);
    Add(image.get());
  }
  // The counts differ when Add has refused an image.
  if (isSound && GetCount() == count && !streamer.IsCorrupted()) return S_OK;
  RemoveAll();
  // An empty group of groups stores an inner count of 0 and so is not sound above, yet it is a
  // valid record.
  return count == 0 ? S_OK : E_FAIL;
}

template <class Base, class Element>
void QORVizImageGroup<Base, Element>::GetStreamFormat(QORStreamer& streamer, QORStreamFormat& format) {
  QORVizFacePixelImage::GetStreamFormat(streamer, format);
}

// The template's code exists only for these pairs; a new pair of base and element needs its own
// line.
template class QORVizImageGroup<QORVizFacePixelImage, QORVizMipMapPixelImage>;
template class QORVizImageGroup<QORVizSlicePixelImage, QORVizMipMapPixelImage>;
template class QORVizImageGroup<QORTexturePixelImage, QORVizMipMapPixelImage>;
template class QORVizImageGroup<QORTexturePixelImage, QORVizFacePixelImage>;
template class QORVizImageGroup<QORTexturePixelImage, QORVizSlicePixelImage>;
template class QORVizImageGroup<QORTexturePixelImage, QORTexturePixelImage>;
