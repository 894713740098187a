#pragma once

#include "composites/QORSGComposite.h"

class VisRawBuffer;

// The bones of a rep that moves: for each vertex the numbers of four of them, and their weights. Drivers of a
// host's own may bend the skin by them; the one that comes with the library draws it in its rest pose.
class QOR_EXPORT QORCompSkeleton : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"30CF89F1-4B26-4ADD-8E77-94BD36EA397A", 14, QORTraitRawInfo::Single};
  }

  virtual HRESULT SetSkeleton(VisRawBuffer* numbers, VisRawBuffer* weights) = 0;
  virtual HRESULT GetSkeleton(VisRawBuffer*& numbers, VisRawBuffer*& weights) const = 0;
  virtual void RemoveSkeleton() = 0;
};

// What moves the skin of such a rep: two buffers, each with a count.
class QOR_EXPORT QORCompSkinAnimation : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"A7BC80B8-0A79-4E74-BFD8-4645162DE080", 15, QORTraitRawInfo::Single};
  }

  virtual HRESULT SetAnimation(VisRawBuffer* first, unsigned firstCount, VisRawBuffer* second,
                               unsigned secondCount) = 0;
  virtual HRESULT GetAnimation(VisRawBuffer*& first, unsigned& firstCount, VisRawBuffer*& second,
                               unsigned& secondCount) const = 0;
  virtual void RemoveAnimation() = 0;
};
