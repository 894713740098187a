/*
 * Stands for one picked primitive, either handed over directly or looked up later by its index.
 * The setters keep at most one of the two kinds, and the getters answer null once a weakly
 * referenced rep is gone. The light model fills the same members through these setters when it is
 * first asked, and then lets the base class answer.
 */
#include "picking/QORModelForSubElement.h"

#include <utility>

#include "base/QORVisSceneGraphCompatibility.h"
#include "mesh/QORVizPrimitiveSet.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

QORImplementClass(QORModelForSubElement, QORBaseUnknown);
QORImplementClass(QORLightModelForSubElement, QORModelForSubElement);

namespace {

template <class Rep>
Rep* As(QORRep* rep) {
  // The kind is checked before the cast and includes derived classes; a null rep gives null.
  return rep && rep->GetMetaObject()->IsAKindOf(Rep::MetaObject()) ? static_cast<Rep*>(rep) : nullptr;
}

}  // namespace

void QORModelForSubElement::SetGraphicalObject(QORGraphicPrimitive* gp) {
  if (!gp) return;
  _gp = gp;
  _primitive = nullptr;
}

void QORModelForSubElement::SetPrimitive(QORVizPrimitive* primitive) {
  if (!primitive) return;
  _gp = nullptr;
  _primitive = primitive;
}

QORGraphicPrimitive* QORModelForSubElement::GetGraphicalObject() {
  if (QORGetUVImpactMode()) DumpUVNonCompatibleStack();
  if (!_gp || IsRepGone()) return nullptr;
  _gp->AddRef();
  return _gp;
}

QORVizPrimitive* QORModelForSubElement::GetPrimitive() {
  return IsRepGone() ? nullptr : _primitive;
}

int QORModelForSubElement::IsEqual(const QORBaseUnknown* other) const {
  // The index has to agree as well as the primitive; otherwise the base class decides.
  if (const auto* const model = QORSysDynamicCast<QORModelForSubElement>(other);
      model && model->_gp == _gp && model->_primitive == _primitive && model->_index == _index)
    return 1;
  return QORBaseUnknown::IsEqual(other);
}

QORRep* QORLightModelForSubElement::LoadRep() {
  if (auto* const proxy = As<QORVizSurfacicRepProxy>(GiveRep())) proxy->SwitchToFull();
  // Asked again, as the switch may change what the weak reference gives.
  return GiveRep();
}

QORGraphicPrimitive* QORLightModelForSubElement::GetGraphicalObject() {
  // Marked before the search, so a failed one isn't repeated either.
  if (!std::exchange(_isResolved, true)) {
    if (auto* const rep = As<QORSurfacicRep>(LoadRep()); rep && GetIndex() >= 0)
      SetGraphicalObject(rep->GetGeomElement(GetIndex()));
  }
  return QORModelForSubElement::GetGraphicalObject();
}

QORVizPrimitive* QORLightModelForSubElement::GetPrimitive() {
  if (QORVizPrimitive* const primitive = QORModelForSubElement::GetPrimitive()) return primitive;
  const auto* const proxy = As<QORVizSurfacicRepProxy>(GiveRep());
  // After GetGraphicalObject has tried its search, packed primitives are no longer looked up.
  if (_isResolved || !proxy || GetIndex() < 0) return nullptr;
  unsigned index = static_cast<unsigned>(GetIndex());
  // The index runs on through the sets in this order, so the order is part of its meaning. With 10
  // faces and 4 edges, index 12 passes the faces and becomes 12 - 10 = 2, the third edge.
  for (const QORVizGeomType type :
       {QORVizFace, QORVizEdge, QORVizBoundaryEdge, QORVizInternalSharpEdge, QORVizInternalSmoothEdge}) {
    QORVizPrimitiveSet* const set = proxy->GetSet(type);
    if (!set) continue;
    const unsigned count = set->GetNumberOfPrimitives();
    if (index < count) {
      SetPrimitive(set->GetPrimitive(index));
      return QORModelForSubElement::GetPrimitive();
    }
    index -= count;
  }
  return nullptr;
}
