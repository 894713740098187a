#include "surfacic/QORGeomGPSet.h"

#include <algorithm>
#include <new>
#include <utility>

#include "primitives/QORGPShareCountHandler.h"
#include "primitives/QORGraphicPrimitive.h"

QORGeomGPSet* QORGeomGPSet::Allocate(int size, QORGeomType type) {
  return new QORGeomGPSet(std::max(size, 0), type);
}

QORGeomGPSet::~QORGeomGPSet() {
  for (int i = 0; i < GetSize(); ++i) SetGP(i, nullptr);
}

HRESULT QORGeomGPSet::Resize(unsigned size) {
  if (size < _slots.size()) return E_FAIL;
  _slots.resize(size);
  return S_OK;
}

QORGraphicPrimitive* QORGeomGPSet::GetGP(int index) const {
  return Has(index) ? _slots[index].gp : nullptr;
}

HRESULT QORGeomGPSet::SetGP(int index, QORGraphicPrimitive* gp) {
  if (!Has(index) || (gp && gp->IsInEdition())) return E_FAIL;
  if (gp) QORGPShareCountHandler::IncreaseShareCount(*gp);
  if (QORGraphicPrimitive* const former = std::exchange(_slots[index].gp, gp)) {
    QORGPShareCountHandler::DecreaseShareCount(*former);
    former->Release();
  }
  return S_OK;
}

HRESULT QORGeomGPSet::SetGAS(QORGraphicAttributeSet* attributes) {
  if (WithGAS()) return E_FAIL;
  if (attributes != GetGAS()) _common.reset(attributes);
  return S_OK;
}

QORGraphicAttributeSet* QORGeomGPSet::GetGAS(int index) const {
  return Has(index) ? _slots[index].attributes.get() : nullptr;
}

HRESULT QORGeomGPSet::SetGAS(int index, QORGraphicAttributeSet* attributes) {
  if (!WithGAS() || !Has(index)) return E_FAIL;
  if (attributes != GetGAS(index)) _slots[index].attributes.reset(attributes);
  return S_OK;
}

QORGeomGPSet* QORGeomGPSet::Get(QORGeomType type) {
  QORGeomGPSet* set = this;
  while (set && set->_type < type) set = set->GetNext();
  return set && set->_type == type ? set : nullptr;
}

QORGeomGPSet* QORGeomGPSet::Insert(QORGeomGPSet* sets) {
  if (!sets) return this;
  const bool isFirst = _type <= sets->_type;
  QORGeomGPSet *const head = isFirst ? this : sets, *const other = isFirst ? sets : this;
  head->_next.reset(other->Insert(head->_next.release()));
  return head;
}

QORGraphicAttributeSet* QORAllocateAttributes(const QORGraphicAttributeSet& attributes) {
  void* const block = std::malloc(sizeof(attributes));
  return block ? new (block) QORGraphicAttributeSet(attributes) : nullptr;
}
