#pragma once

#include "composites/QORSGCompositeHost.h"

// A rep that culling renders draw in place of the ring's rep while the support wants that.
class QOR_EXPORT QORCompAlternateRep : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"D31334EB-E49F-40B5-8C8D-AF48522620A7", 19, QORTraitRawInfo::Single};
  }

  // The composite keeps a reference.
  virtual void SetAlternateRep(QORRep* rep) = 0;
  virtual QORRep* GetAlternateRep() const = 0;
};

class QOR_EXPORT QORCompAlternateRepImpl
    : public QORSGCompositeHost1NoListeners<QORCompAlternateRep, QORSGComposite> {
 public:
  void SetAlternateRep(QORRep* rep) override;
  QORRep* GetAlternateRep() const override { return _rep; }

 protected:
  ~QORCompAlternateRepImpl() override { QORCompAlternateRepImpl::SetAlternateRep(nullptr); }

 private:
  QORRep* _rep = nullptr;
};
