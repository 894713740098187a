#include "composites/QORSGCompositesFactoryDefaultImpl.h"

#include "composites/QORCompBoundingElement.h"
#include "composites/QORCompHierarchy.h"
#include "composites/QORCompMesh.h"
#include "composites/QORCompModelIdentification.h"
#include "composites/QORCompPolyhedralFlags.h"
#include "composites/QORCompRenderable.h"
#include "composites/QORCompShading.h"
#include "composites/QORCompTransform.h"
#include "composites/QORCompositePtrList.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGOptionManager.h"
#include "composites/QORSGProfiler.h"
#include "io/QORIOBuffer.h"

namespace {

struct Kind {
  QORTraitRawInfo trait;
  QORSGComposite* (*make)(QORSGContext*);
  bool hasKnownTag = false;  // found by its tag, too
};

template <class Composite>
QORSGComposite* Make(QORSGContext*) {
  return new Composite;
}

constexpr Kind kinds[] = {
    {QORCompModelIdentification::Trait(),
     [](QORSGContext* context) -> QORSGComposite* {
       return new QORCompModelIdentificationDefaultImpl(context);
     }},
    {QORSGCompositeRing::Trait(),
     [](QORSGContext* context) -> QORSGComposite* {
       return context ? new QORSGCompositeRingDefaultImpl(*context) : new QORSGCompositeRingDefaultImpl;
     }},
    {QORSGProfiler::Trait(), Make<QORSGProfilerDefaultImpl>},
    {QORSGOptionManager::Trait(), Make<QORSGOptionManagerDefaultImpl>},
    {QORCompHierarchy::Trait(), Make<QORCompHierarchyDefaultImpl>, true},
    {QORCompMesh::Trait(), Make<QORCompMeshDefaultImpl>, true},
    {QORCompTransform::Trait(), Make<QORCompTransformDefaultImpl>, true},
    {QORCompShading::Trait(), Make<QORCompShadingDefaultImpl>, true},
    {QORCompBoundingElement::Trait(), Make<QORCompBoundingElementDefaultImpl>, true},
    {QORCompRenderable::Trait(), Make<QORCompRenderableDefaultImpl>, true},
    {QORCompPolyhedralFlags::Trait(), Make<QORCompPolyhedralFlagsDefaultImpl>},
};

}  // namespace

QORTraitRawInfo QORSGCompositesFactoryDefaultImpl::GetTraitByGUID(const GUID& guid) {
  for (const Kind& kind : kinds) {
    if (kind.trait.GetTraitGUID() == guid) return kind.trait;
  }
  return guid == QORSGComposite::Trait().GetTraitGUID() ? QORSGComposite::Trait() : QORTraitRawInfo();
}

QORTraitRawInfo QORSGCompositesFactoryDefaultImpl::GetTraitByTag(const int& tag) {
  for (const Kind& kind : kinds) {
    if (kind.hasKnownTag && kind.trait.GetTraitTag() == tag) return kind.trait;
  }
  return {};
}

QORCompositeTPtr<QORSGComposite> QORSGCompositesFactoryDefaultImpl::GetComp(const QORTraitRawInfo& trait,
                                                                            QORSGContext* context) {
  for (const Kind& kind : kinds) {
    if (kind.trait.GetTraitGUID() == trait.GetTraitGUID() &&
        kind.trait.GetCompositeMode() == trait.GetCompositeMode())
      return kind.make(context);
  }
  return nullptr;
}

QORCompositeTPtr<QORSGComposite> QORSGCompositesFactoryDefaultImpl::GetCompByGUID(const GUID& guid,
                                                                                  QORSGContext* context) {
  return GetComp(GetTraitByGUID(guid), context);
}

QORCompositeTPtr<QORSGComposite> QORSGCompositesFactoryDefaultImpl::GetCompByTag(int tag,
                                                                                 QORSGContext* context) {
  return GetComp(GetTraitByTag(tag), context);
}

QORCompositePtrList* QORSGCompositesFactoryDefaultImpl::GetCompositesList() const {
  return new QORCompositePtrList;
}

HRESULT QORSGCompositesFactoryDefaultImpl::ReturnCompositesListToPool(QORCompositePtrList*& list) const {
  if (!list) return E_INVALIDARG;
  delete std::exchange(list, nullptr);
  return S_OK;
}

QORIOBuffer* QORSGCompositesFactoryDefaultImpl::GetBuffer() const {
  return new QORIOBufferDefaultImpl;
}
