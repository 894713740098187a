#pragma once

#include "System/QORUnicodeString.h"
#include "System/QORUuid.h"
#include "composites/QORSGCompositeHost.h"

class QORBaseUnknown;
class QORILockBytes2;
class QORModelIdentificator;

// Holds the identifier that the host's data management knows a model by.
class QOR_EXPORT QORPLMIDHolder {
 public:
  virtual ~QORPLMIDHolder() = default;
};

// Tells what model is being loaded or shown, and where it comes from. The composite keeps references on the
// objects it is given and owns the identifier; setting what it holds already answers S_FALSE.
class QOR_EXPORT QORCompModelIdentification : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"391E8D70-B91C-439A-8533-AB6FE2263951", QORTraitRawInfo::Single};
  }

  virtual HRESULT SetModelIdentificator(QORBaseUnknown* model) = 0;
  virtual HRESULT SetModelIdentificator(const QORModelIdentificator& identificator) = 0;
  virtual QORBaseUnknown* GetModelIdentificator() = 0;
  // Models have no context number: E_NOTIMPL and -1.
  virtual HRESULT SetCtxId(int id) = 0;
  virtual int GetCtxId() = 0;
  virtual HRESULT SetUuid(const QORUuid& uuid) = 0;
  virtual const QORUuid& GetUuid() const = 0;
  virtual HRESULT SetPLMID(QORPLMIDHolder* id) = 0;
  virtual HRESULT GetPLMID(QORPLMIDHolder*& id) const = 0;
  virtual HRESULT SetILB2(QORILockBytes2* storage) = 0;
  virtual QORILockBytes2* GetILB2() = 0;
  virtual HRESULT SetStorageUri(const QORUnicodeString& uri) = 0;
  virtual const QORUnicodeString& GetStorageUri() const = 0;
  virtual HRESULT SetUserData(void* data) = 0;
  virtual void* GetUserData() = 0;
};

class QOR_EXPORT QORCompModelIdentificationDefaultImpl
    : public QORSGCompositeHost1NoListeners<QORCompModelIdentification, QORSGComposite> {
 public:
  using QORSGCompositeHostNoListeners::QORSGCompositeHostNoListeners;

  HRESULT SetModelIdentificator(QORBaseUnknown* model) override;
  HRESULT SetModelIdentificator(const QORModelIdentificator& identificator) override;
  QORBaseUnknown* GetModelIdentificator() override { return _model; }
  HRESULT SetCtxId(int) override { return E_NOTIMPL; }
  int GetCtxId() override { return -1; }
  HRESULT SetUuid(const QORUuid& uuid) override;
  const QORUuid& GetUuid() const override { return _uuid; }
  HRESULT SetPLMID(QORPLMIDHolder* id) override;
  HRESULT GetPLMID(QORPLMIDHolder*& id) const override;
  HRESULT SetILB2(QORILockBytes2* storage) override;
  QORILockBytes2* GetILB2() override { return _storage; }
  HRESULT SetStorageUri(const QORUnicodeString& uri) override;
  const QORUnicodeString& GetStorageUri() const override { return _uri; }
  HRESULT SetUserData(void* data) override;
  void* GetUserData() override { return _userData; }

 protected:
  ~QORCompModelIdentificationDefaultImpl() override;

 private:
  QORBaseUnknown* _model = nullptr;
  void* _userData = nullptr;
  QORUuid _uuid{""};
  QORPLMIDHolder* _plmId = nullptr;
  QORILockBytes2* _storage = nullptr;
  QORUnicodeString _uri;
};

// The identifier of the business object behind a rep, "BAD" until it is set.
class QOR_EXPORT QORCompRepIdentifier : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"6FBC0B85-21DB-425D-9645-4C0B404B8A19", QORTraitRawInfo::Single};
  }

  virtual HRESULT SetBOID(const QORUnicodeString& id) = 0;
  virtual const QORUnicodeString& GetBOID() const = 0;
};

class QOR_EXPORT QORCompRepIdentifierImpl
    : public QORSGCompositeHost1NoListeners<QORCompRepIdentifier, QORSGComposite> {
 public:
  HRESULT SetBOID(const QORUnicodeString& id) override;
  const QORUnicodeString& GetBOID() const override { return _id; }

 private:
  QORUnicodeString _id = "BAD";
};
