/*
 * Stores a model's identity under three kinds of ownership. The model and the storage are counted
 * references that change only through Hold, the identifier is deleted when it is replaced, and the
 * user pointer is merely kept. The destructor ends the first two kinds and leaves the user pointer
 * alone.
 */
#include "composites/QORCompModelIdentification.h"

#include "System/QORILockBytes2.h"
#include "graph/QORModelIdentificator.h"

namespace {

// Keeps a reference on the new object in place of that on the old one.
template <class T>
HRESULT Hold(T*& held, T* object) {
  if (object == held) return S_FALSE;
  // The new object is referenced before the old one is released, since that release may drop the
  // last other reference to it.
  if (object) object->AddRef();
  if (T* const previous = std::exchange(held, object)) previous->Release();
  return S_OK;
}

}  // namespace

QORCompModelIdentificationDefaultImpl::~QORCompModelIdentificationDefaultImpl() {
  // The type is spelled out because T can't be deduced from nullptr.
  Hold<QORBaseUnknown>(_model, nullptr);
  Hold<QORILockBytes2>(_storage, nullptr);
  delete _plmId;
}

HRESULT QORCompModelIdentificationDefaultImpl::SetModelIdentificator(QORBaseUnknown* model) {
  return Hold(_model, model);
}

HRESULT QORCompModelIdentificationDefaultImpl::SetModelIdentificator(
    const QORModelIdentificator& identificator) {
  return SetModelIdentificator(identificator.GetId());
}

HRESULT QORCompModelIdentificationDefaultImpl::SetUuid(const QORUuid& uuid) {
  _uuid = uuid;
  return S_OK;
}

HRESULT QORCompModelIdentificationDefaultImpl::SetPLMID(QORPLMIDHolder* id) {
  if (id == _plmId) return S_FALSE;
  // The caller gives up the new identifier here; GetPLMID lends it without passing on ownership.
  delete std::exchange(_plmId, id);
  return S_OK;
}

HRESULT QORCompModelIdentificationDefaultImpl::GetPLMID(QORPLMIDHolder*& id) const {
  id = _plmId;
  return S_OK;
}

HRESULT QORCompModelIdentificationDefaultImpl::SetILB2(QORILockBytes2* storage) {
  return Hold(_storage, storage);
}

HRESULT QORCompModelIdentificationDefaultImpl::SetStorageUri(const QORUnicodeString& uri) {
  _uri = uri;
  return S_OK;
}

HRESULT QORCompModelIdentificationDefaultImpl::SetUserData(void* data) {
  _userData = data;
  return S_OK;
}

HRESULT QORCompRepIdentifierImpl::SetBOID(const QORUnicodeString& id) {
  _id = id;
  return S_OK;
}
