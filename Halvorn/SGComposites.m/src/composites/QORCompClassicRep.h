#pragma once

#include "composites/QORSGCompositeHost.h"

class QOR3DBoundingSphere;

// The rep that a ring stands for, for the composites around it.
class QOR_EXPORT QORCompClassicRep : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"E99CC910-09E4-45F4-9CC6-FB4C175E5AF7", 4, QORTraitRawInfo::Single};
  }

  // The composite keeps a reference. Without `releasePrevious`, that on the previous rep goes to the caller.
  virtual HRESULT SetRep(QORRep* rep, unsigned char releasePrevious) = 0;
  virtual QORRep* GetRep() const = 0;
  // Fails without a 3D rep.
  virtual HRESULT GetBoundingSphere(QOR3DBoundingSphere& sphere) const = 0;
};

class QOR_EXPORT QORCompClassicRepDefaultImpl
    : public QORSGCompositeHost1<QORCompClassicRep, QORSGComposite> {
 public:
  uint32_t GetSizeInBytes(int withObject) override;

  HRESULT SetRep(QORRep* rep, unsigned char releasePrevious) override;
  QORRep* GetRep() const override { return _rep; }
  HRESULT GetBoundingSphere(QOR3DBoundingSphere& sphere) const override;

 protected:
  ~QORCompClassicRepDefaultImpl() override;

 private:
  QORRep* _rep = nullptr;
};

// For composites that work on the rep of the classic-rep composite beside them: what they do on events of
// their ring, so that they always hold that composite.
HRESULT QORSGFollowClassicRep(const QORSGComposite& follower, const QORRingEvt& event,
                              QORCompositeTPtr<QORCompClassicRep>& classicRep);
