#include "composites/QORCompositePtrList.h"

HRESULT QORCompositePtrList::Copy(const QORCompositePtrList& other) {
  const Lock lock(_mutex);
  _writeView() = other._readView();
  return S_OK;
}

bool QORCompositePtrList::SameContent(const QORCompositePtrList& other) const {
  const Buffer &own = _readView(), &others = other._readView();
  return own.size() <= others.size() && std::equal(own.begin(), own.end(), others.begin());
}

HRESULT QORCompositePtrList::TraverseAll(QORSGTraverse<QORCompositeTPtr<QORSGComposite>>& visitor) {
  for (QORCompositeTPtr<QORSGComposite> composite : _readView()) {
    if (composite && !visitor(composite)) break;
  }
  return S_OK;
}

HRESULT QORCompositePtrList::TraverseAll(
    QORSGConstTraverse<QORCompositeTPtr<QORSGComposite>>& visitor) const {
  for (const QORCompositeTPtr<QORSGComposite>& composite : _readView()) {
    if (composite && !visitor(composite)) break;
  }
  return S_OK;
}
