/*
 * Makes composites and serialization surrogates from two constant tables. An identifier is first
 * turned into the trait of a known kind, and GetComp then calls the function beside that trait.
 * The serialization contexts get one channel for each surrogate that suits them, each with a
 * surrogate of its own. A new kind needs an entry in kinds to be made here, and a new surrogate
 * one in surrogates to get a channel.
 */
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
#include "composites/QORSGContext.h"
#include "composites/QORSGOptionManager.h"
#include "composites/QORSGProfiler.h"
#include "io/QORIOBuffer.h"
#include "serialization/QORSGChannel.h"
#include "serialization/QORSGSerializationContext.h"
#include "serialization/QORSGSerializationSurrogateConnectedMesh.h"
#include "serialization/QORSGSerializationSurrogates.h"

namespace {

struct Kind {
  QORTraitRawInfo trait;
  QORSGComposite* (*make)(QORSGContext*);
  // Where this is false, only the GUID leads to the kind: GetTraitByTag gives the null trait for
  // the tag of polyhedral flags, while GetTraitByGUID finds them.
  bool hasKnownTag = false;  // found by its tag, too
};

// For kinds that don't need the context. The parameter stays, so that the function fits
// Kind::make.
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
       // Without a context the ring is made by its default constructor, as a null pointer can't be
       // turned into a reference.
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

struct Surrogate {
  // Refers to the Id of the surrogate class, which therefore has to be a static member and not a
  // temporary.
  const GUID& guid;
  QORCompSerializationSurrogate* (*make)();
  bool isForQMV = false;  // tessellated-geometry files hold such composites
};

template <class T>
QORCompSerializationSurrogate* MakeSurrogate() {
  return new T;
}
template <class T>
constexpr Surrogate For{T::Id, MakeSurrogate<T>};
template <class T>
constexpr Surrogate ForQMV{T::Id, MakeSurrogate<T>, true};

constexpr Surrogate surrogates[] = {
    ForQMV<QORSGSerializationSurrogateComposite>,
    ForQMV<QORSGSerializationSurrogateRing>,
    For<QORSGSerializationSurrogateProfiler>,
    For<QORSGSerializationSurrogateOption>,
    For<QORSGSerializationSurrogateHierarchy>,
    For<QORSGSerializationSurrogateTransform>,
    For<QORSGSerializationSurrogateMesh>,
    For<QORSGSerializationSurrogateShading>,
    For<QORSGSerializationSurrogateBoundingElement>,
    ForQMV<QORSGSerializationSurrogatePolyhedralFlags>,
};

// Gives the context its stream and then its channels. For QMV three of the ten surrogates are
// used: composite, ring and polyhedral flags.
HRESULT AddChannels(QORCompSerializationContext::Ptr& context, const QORCompStream::Ptr& stream,
                    bool isForQMV) {
  HRESULT result = context->SetStream(stream);
  for (const Surrogate& known : surrogates) {
    // After a failure the remaining entries are passed over without making anything, so the first
    // failure is what the caller gets.
    if (FAILED(result) || (isForQMV && !known.isForQMV)) continue;
    const QORCompSerializationSurrogate::Ptr surrogate(known.make());
    result =
        context->AddChannel(surrogate->GetSupportedTrait(), new QORSGChannel(context, stream, surrogate));
  }
  return result;
}

}  // namespace

QORTraitRawInfo QORSGCompositesFactoryDefaultImpl::GetTraitByGUID(const GUID& guid) {
  for (const Kind& kind : kinds) {
    if (kind.trait.GetTraitGUID() == guid) return kind.trait;
  }
  // The base trait is known although no entry makes it: GetCompByGUID with its GUID returns null.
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
    // The GUID isn't enough, the mode has to match as well. The tag isn't compared.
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
  // There is no pool: the list is deleted. The caller's pointer becomes null, so giving it back
  // twice ends in E_INVALIDARG and not in a second delete.
  delete std::exchange(list, nullptr);
  return S_OK;
}

QORIOBuffer* QORSGCompositesFactoryDefaultImpl::GetBuffer() const {
  return new QORIOBufferDefaultImpl;
}

HRESULT QORSGCompositesFactoryDefaultImpl::GetSerializationContext(
    const QORCompStream::Ptr& stream, QORCompSerializationContext::Ptr& context) {
  // Belongs to no QORSGContext, unlike the one for QMV, which gets the default context. The
  // caller's pointer is set even if a channel fails afterwards, so the result has to be checked.
  context = QORSGSerializationContext::Create(nullptr, this);
  return AddChannels(context, stream, false);
}

HRESULT QORSGCompositesFactoryDefaultImpl::GetSerializationContextForQMV(
    const QORCompStream::Ptr& stream, QORCompSerializationContext::Ptr& context) {
  context = QORSGSerializationContext::CreateForQMV(&QORSGContext::Get(QORSGContext::Default), this);
  context->SetPropagationPolicy(QORSGPropagateOwner, nullptr);
  return AddChannels(context, stream, true);
}

QORCompSerializationSurrogate::Ptr QORSGCompositesFactoryDefaultImpl::GetSerializationSurrogateByGUID(
    const GUID& guid) {
  for (const Surrogate& known : surrogates) {
    // Each call makes a new surrogate; those in the channels of a context aren't shared.
    if (known.guid == guid) return known.make();
  }
  // Contexts don't have this one from the start.
  using ConnectedMesh = QORSGSerializationSurrogateConnectedMesh;
  return guid == ConnectedMesh::Id ? new ConnectedMesh : nullptr;
}
