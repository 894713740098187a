#pragma once

#include <memory>

#include "System/QORListVal.h"
#include "textures/QORTexturePixelImage.h"

// A texture, or a part of one, that consists of other images: faces, slices, levels. Its own pixels are
// empty; its size and format are those that the images must have. The group holds a reference to each of
// them, and copies of a group share them. Images that don't fit are left out, by the rules of the class.
template <class Base, class Element>
class QOR_EXPORT QORVizImageGroup : public Base {
 public:
  QORVizImageGroup& operator=(const QORVizImageGroup&) = delete;

  void GetSize(int& width, int& height) const override;
  // In place, also for those who share the images.
  int ChangeFormat(QORPixelImageFormat format) override;
  // With copies of the images, but without those that cannot be converted.
  QORPixelImage* Duplicate() const override;
  QORPixelImage* Duplicate(QORPixelImageFormat format) const override;

  // Reading replaces the images. It is all or nothing: a damaged record leaves the group without images.
  HRESULT Stream(QORStreamer& streamer, int option, QORStreamFormat format) override;
  HRESULT Stream(QORStreamer& streamer, int option) override;
  HRESULT UnStream(QORStreamer& streamer) override;
  // Reads the start of a record; leaves the output alone when the record is of a later version.
  static void GetStreamFormat(QORStreamer& streamer, QORStreamFormat& format);

 protected:
  // The base is built as an empty image from what follows the size.
  template <class... Arguments>
  QORVizImageGroup(int width, int height, Arguments... arguments)
      : Base(0, 0, arguments...), m_width(width), m_height(height) {}
  QORVizImageGroup(const QORVizImageGroup& other);
  ~QORVizImageGroup() override;

  // Takes a reference to an image that fits.
  virtual void Add(Element* image) = 0;
  // Groups without images: one like this, and one that a record of an image can be read into.
  virtual QORVizImageGroup* CreateEmpty(QORPixelImageFormat format) const = 0;
  virtual Element* CreateImage() const = 0;
  // Groups whose images are groups themselves store how many images the first of these has; -1 for others.
  virtual int GetInnerCount() const { return -1; }
  // Whether the image at this position of a record fits that number.
  virtual bool HasInnerCount(const Element*, unsigned /*position*/, unsigned /*depth*/,
                             unsigned /*count*/) const {
    return true;
  }
  // What a record tells of the group's own place in a texture.
  virtual void WritePlace(QORStreamer&) const {}
  virtual void ReadPlace(QORStreamer&) {}

  template <class Group>
  Group* CreateLike(QORPixelImageFormat format) const {
    return new Group(m_width, m_height, format);
  }
  bool Fits(const QORPixelImage* image, unsigned level = 0) const;
  void Append(Element* image);
  void RemoveAt(int position);
  void RemoveAll();
  // From 1; null outside.
  Element* Find(unsigned position) const;
  unsigned GetCount() const { return m_images ? static_cast<unsigned>(m_images->Size()) : 0; }
  // Null until there is an image.
  QORListPtr<Element>* GetList() const { return m_images.get(); }

 private:
  QORPixelImage* Copy(QORPixelImageFormat format, bool isConversion) const;

  std::unique_ptr<QORListPtr<Element>> m_images;
  int m_width, m_height;
};
