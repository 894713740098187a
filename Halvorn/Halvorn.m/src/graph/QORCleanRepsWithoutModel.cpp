#include "graph/QORCleanRepsWithoutModel.h"

#include <utility>

#include "System/list.h"
#include "graph/QORRep.h"

HRESULT QORCleanRepsWithoutModel(QORRep*& rep, bool destroyRoot) {
  if (!rep) return E_INVALIDARG;
  // From the end, where a child leaves the list at no cost and moves no other.
  const list<QORRep>* const children = rep->GetChildren();
  for (int i = children ? children->Size() : 0; i-- > 0;) {
    QORRep* child = (*children)[i];
    if (child && child->GetNbParents() > 1)
      rep->RemoveChild(child);
    else
      QORCleanRepsWithoutModel(child, true);
  }
  if (!destroyRoot) return S_OK;
  rep->Empty();
  std::exchange(rep, nullptr)->Destroy();
  return S_OK;
}
