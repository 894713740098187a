#pragma once

#include "composites/QORSGCompositeHost.h"

// Where a tessellated rep comes from and what is known of its topology, as one byte each. Their values belong
// to the code that sets and reads them.
class QOR_EXPORT QORCompPolyhedralFlags : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"54F0B133-4C36-4A44-910C-99AF828751D7", 17, QORTraitRawInfo::Single};
  }

  virtual HRESULT GetRepOriginFlag(unsigned char& flag) const = 0;
  virtual HRESULT SetRepOriginFlag(unsigned char flag) = 0;
  virtual HRESULT GetTopologyFlag(unsigned char& flag) const = 0;
  virtual HRESULT SetTopologyFlag(unsigned char flag) = 0;
};

// Always of context 0.
class QOR_EXPORT QORCompPolyhedralFlagsDefaultImpl
    : public QORSGCompositeHost1Dedicated<QORCompPolyhedralFlags, QORSGComposite> {
 public:
  HRESULT SetOwner(QORCompositeTWeakPtr<QORSGComposite> owner) override;
  QORCompositeTWeakPtr<QORSGComposite> GetOwner() const override { return _owner; }
  const QORSGContext* GetContext() const override;
  QORSGContext* GetContext() override;

  HRESULT GetRepOriginFlag(unsigned char& flag) const override;
  HRESULT SetRepOriginFlag(unsigned char flag) override;
  HRESULT GetTopologyFlag(unsigned char& flag) const override;
  HRESULT SetTopologyFlag(unsigned char flag) override;

 private:
  QORCompositeTWeakPtr<QORSGComposite> _owner = nullptr;
  unsigned char _repOrigin = 0;
  unsigned char _topology = 0;
};

// The flags of a rep. Without `create`, E_FAIL means that the rep has no ring for them, and `flags` is null
// when the ring has none.
QOR_EXPORT HRESULT GetPolyhedralFlagsFromRep(QORRep* rep, QORCompositeTPtr<QORCompPolyhedralFlags>& flags,
                                             bool create);
