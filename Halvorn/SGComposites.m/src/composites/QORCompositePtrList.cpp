/*
 * Copies, compares and walks lists by their published halves.
 */
#include "composites/QORCompositePtrList.h"

HRESULT QORCompositePtrList::Copy(const QORCompositePtrList& other) {
  const Lock lock(_mutex);
  // Goes to the write half; readers see it after the next Switch.
  _writeView() = other._creadView();
  return S_OK;
}

bool QORCompositePtrList::SameContent(const QORCompositePtrList& other) const {
  const Buffer &own = _creadView(), &others = other._creadView();
  // The size check keeps std::equal inside the other list: [a, b] matches [a, b, c], but not the
  // reverse.
  return own.size() <= others.size() && std::equal(own.begin(), own.end(), others.begin());
}

HRESULT QORCompositePtrList::TraverseAll(QORSGTraverse<QORCompositeTPtr<QORSGComposite>>& visitor) {
  // A copy, so a visitor that reassigns it leaves the list alone.
  for (QORCompositeTPtr<QORSGComposite> composite : _creadView()) {
    if (composite && !visitor(composite)) break;
  }
  return S_OK;
}

HRESULT QORCompositePtrList::TraverseAll(
    QORSGConstTraverse<QORCompositeTPtr<QORSGComposite>>& visitor) const {
  for (const QORCompositeTPtr<QORSGComposite>& composite : _creadView()) {
    if (composite && !visitor(composite)) break;
  }
  return S_OK;
}
