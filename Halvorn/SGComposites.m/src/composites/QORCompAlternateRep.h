#pragma once

#include "composites/QORSGCompositeHost.h"

class QORSurfacicRep;

// A rep that culling renders draw in place of the ring's rep while the support wants that.
class QOR_EXPORT QORCompAlternateRep : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"D31334EB-E49F-40B5-8C8D-AF48522620A7", 19, QORTraitRawInfo::Single};
  }

  // The composite keeps a reference.
  virtual void SetAlternateRep(QORSurfacicRep* rep) = 0;
  virtual QORSurfacicRep* GetAlternateRep() const = 0;
};

class QOR_EXPORT QORCompAlternateRepImpl
    : public QORSGCompositeHost1NoListeners<QORCompAlternateRep, QORSGComposite> {
 public:
  void SetAlternateRep(QORSurfacicRep* rep) override;
  QORSurfacicRep* GetAlternateRep() const override { return _rep; }

 protected:
  ~QORCompAlternateRepImpl() override { QORCompAlternateRepImpl::SetAlternateRep(nullptr); }

 private:
  QORSurfacicRep* _rep = nullptr;
};
