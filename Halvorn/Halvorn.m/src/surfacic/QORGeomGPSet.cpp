/*
 * Keeps primitives in sets, one set for each element type, chained by rising type. Allocate picks
 * the kind of set from the type, and Insert and Get rely on the rising order. References and share
 * counts change hands in SetGP, which the destructor also uses to empty the slots. The subclasses
 * add the storage of attributes.
 */
#include "surfacic/QORGeomGPSet.h"

#include <algorithm>
#include <utility>

#include "System/QORCheck.h"
#include "System/QORFatalError.h"
#include "System/QORNewOrThrow.h"
#include "primitives/QORGPShareCountHandler.h"
#include "primitives/QORGraphicPrimitive.h"

// A negative size counts as 0. QORVolumeElement lies above the range, so it shares one attribute
// set like the types below QORFreePoint.
QORGeomGPSet* QORGeomGPSet::Allocate(int size, QORGeomType type) {
  size = std::max(size, 0);
  if (type >= QORFreePoint && type <= QOROtherElement) return new QORGeomGPSetPerGAS(size, type);
  return new QORGeomGPSetOneGAS(size, type);
}

template <class Set>
Set* QORGeomGPSet::Convert(QORGeomGPSetOneGAS* old, QORGeomGPSet* previous) {
  if (!old) return nullptr;
  Set* const set = new Set(static_cast<int>(old->_gps.size()), old->_type);
  set->_withBuffer = old->_withBuffer;
  // The swap leaves the old set with null slots, and the exchange below leaves it without a
  // successor, so deleting it releases no primitive and no other set.
  set->_gps.swap(old->_gps);
  set->_common = std::move(old->_common);
  set->_next = std::exchange(old->_next, nullptr);
  delete old;
  // Without a previous set the caller must keep the returned pointer as its new head.
  if (previous) previous->_next = set;
  return set;
}

QORGeomGPSetUpgraded* QORGeomGPSet::ConstructUpgraded(QORGeomGPSetOneGAS* old, QORGeomGPSet* previous) {
  return Convert<QORGeomGPSetUpgraded>(old, previous);
}
QORGeomGPSetOneGAS* QORGeomGPSet::ConstructDowngraded(QORGeomGPSetUpgraded* old, QORGeomGPSet* previous) {
  return Convert<QORGeomGPSetOneGAS>(old, previous);
}

QORGeomGPSet::~QORGeomGPSet() {
  for (int i = 0; Has(i); ++i) SetGP(i, nullptr);
  delete _next;
}

HRESULT QORGeomGPSet::Resize(unsigned size) {
  // Shrinking would drop slots without releasing their primitives.
  if (size < _gps.size()) return E_FAIL;
  _gps.resize(size);
  return S_OK;
}

HRESULT QORGeomGPSet::SetGP(int index, QORGraphicPrimitive* iGP) {
  if (!Has(index) || (iGP && !QORCheckTrue(!iGP->IsInEdition()))) return E_FAIL;
  // Raising comes before lowering, so setting the same primitive again doesn't let its share count
  // dip in between.
  if (iGP) QORGPShareCountHandler::IncreaseShareCount(*iGP);
  if (QORGraphicPrimitive* const former = std::exchange(_gps[index], iGP)) {
    QORGPShareCountHandler::DecreaseShareCount(*former);
    former->Release();
  }
  return S_OK;
}

unsigned QORGeomGPSet::CountBytes(int mode, size_t object, size_t attributes) const {
  if (mode == 3) return static_cast<unsigned>(object);
  size_t size = (mode == 1 ? object : 0) + attributes + (_next ? _next->GetSizeInBytes(0) : 0);
  for (int i = 0; i < GetSize(); ++i) size += sizeof(void*) + (_gps[i] ? _gps[i]->GetSizeInBytes(1) : 0);
  return static_cast<unsigned>(size);
}

QORGeomGPSet* QORGeomGPSet::Get(QORGeomType type) {
  QORGeomGPSet* set = this;
  while (set && set->_type < type) set = set->GetNext();
  return set && set->_type == type ? set : nullptr;
}

// Merges two sorted lists by recursion: 0, 7 with 3, 8 gives 0, 3, 7, 8.
QORGeomGPSet* QORGeomGPSet::Insert(QORGeomGPSet* sets) {
  if (!sets) return this;
  if (_type == sets->_type)
    QORFatalError("AssertionFailed:where->m_type < toInsert->m_type", nullptr, __FILE__, __LINE__);
  const bool isFirst = _type < sets->_type;
  QORGeomGPSet *const head = isFirst ? this : sets, *const other = isFirst ? sets : this;
  head->_next = other->Insert(head->_next);
  return head;
}

HRESULT QORGeomGPSetOneGAS::SetGAS(QORGraphicAttributeSet* attributes) {
  // Resetting to the same pointer would free the block that is kept.
  if (attributes != _common.get()) _common.reset(attributes);
  return S_OK;
}

unsigned QORGeomGPSetOneGAS::GetSizeInBytes(int mode) const {
  return CountBytes(mode, sizeof(QORGeomGPSetOneGAS), _common ? sizeof *_common : 0);
}

HRESULT QORGeomGPSetPerGAS::Resize(unsigned size) {
  if (size < _own.size()) return E_FAIL;
  // Has checks the slots alone, so this array must be just as long.
  _own.resize(size);
  return QORGeomGPSet::Resize(size);
}

HRESULT QORGeomGPSetPerGAS::SetGAS(int index, QORGraphicAttributeSet* attributes) {
  if (!Has(index)) return E_FAIL;
  if (attributes != _own[index].get()) _own[index].reset(attributes);
  return S_OK;
}

unsigned QORGeomGPSetPerGAS::GetSizeInBytes(int mode) const {
  size_t attributes = 0;
  for (int i = 0; i < GetSize(); ++i) attributes += sizeof(void*) + (_own[i] ? sizeof *_own[i] : 0);
  return CountBytes(mode, sizeof(QORGeomGPSetPerGAS), attributes);
}

HRESULT QORGeomGPSetUpgraded::Resize(unsigned size) {
  if (size == 0 || size < _values.size()) return E_FAIL;
  _values.resize(size);
  return QORGeomGPSet::Resize(size);
}

HRESULT QORGeomGPSetUpgraded::SetGAS(int index, QORGraphicAttributeSet* attributes) {
  // The value is copied, so the block stays the caller's even on success.
  if (!Has(index) || !attributes) return E_FAIL;
  _values[index] = *attributes;
  return S_OK;
}

QORGraphicAttributeSet* QORAllocateAttributes(const QORGraphicAttributeSet& attributes) {
  // The owners use std::free, so the block must not come from new.
  return new (QOROrThrow(std::malloc(sizeof attributes))) QORGraphicAttributeSet(attributes);
}
