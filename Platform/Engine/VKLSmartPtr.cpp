/*
 * Ends counted objects and frees the links that their references share. The last strong reference
 * or Destroy may come first, and whichever sets _destroyed runs _Destroy. The link is freed once
 * its weak count reaches 0.
 */
#include "Engine/VKLSmartPtr.h"

namespace VKL {

constinit vSmartPtrLink vSmartPtrObject::s_NullLink{nullptr, 0xFFFFFFFFu, 0};

vSmartPtrObject::vSmartPtrObject() : _link(new vSmartPtrLink{this, 0, 1}) {}

vSmartPtrObject::~vSmartPtrObject() {
  _link->object = nullptr;
  if (_link->weak.fetch_sub(1) == 1) vSmartPtrManager::ReleaseLink(_link);
}

unsigned vSmartPtrObject::GetReferenceCount() const {
  return _link->strong;
}

// Leaves out the object's own share; all strong references together still count as one.
unsigned vSmartPtrObject::GetWeakReferenceCount() const {
  return _link->weak - 1;
}

void vSmartPtrObject::Destroy() {
  if (_destroyed.exchange(1) == 0) _Destroy();
}

void vSmartPtrObject::_Destroy() {
  delete this;
}

void vSmartPtrManager::ReleaseLink(vSmartPtrLink* link) {
  delete link;
}

void vSmartPtrManager::DropLastReference(vSmartPtrLink* link) {
  if (vSmartPtrObject* const object = link->object; object && object->_destroyed.exchange(1) == 0)
    object->_Destroy();
  // Also when the object was destroyed before its references went: the link must not stay behind.
  if (link->weak.fetch_sub(1) == 1) ReleaseLink(link);
}

}  // namespace VKL
