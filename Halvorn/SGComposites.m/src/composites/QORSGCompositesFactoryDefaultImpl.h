/*
 * Declares the factory that a QORSGContext makes for itself on first demand. It adds no fields:
 * what it knows stands in constant tables beside the code, so its answers depend on the arguments
 * alone.
 */
#pragma once

#include "composites/QORSGCompositesFactory.h"

class QOR_EXPORT QORSGCompositesFactoryDefaultImpl
    : public QORSGCompositeHost1<QORSGCompositesFactory, QORSGComposite> {
 public:
  QORTraitRawInfo GetTraitByGUID(const GUID& guid) override;
  QORTraitRawInfo GetTraitByTag(const int& tag) override;
  /* The lookups by GUID and by tag end here, after they have turned their identifier into a trait. */
  QORCompositeTPtr<QORSGComposite> GetComp(const QORTraitRawInfo& trait, QORSGContext* context) override;
  QORCompositeTPtr<QORSGComposite> GetCompByGUID(const GUID& guid, QORSGContext* context) override;
  QORCompositeTPtr<QORSGComposite> GetCompByTag(int tag, QORSGContext* context) override;
  QORCompositePtrList* GetCompositesList() const override;
  /* Takes the pointer by reference to set it to null. */
  HRESULT ReturnCompositesListToPool(QORCompositePtrList*& list) const override;
  QORIOBuffer* GetBuffer() const override;
  HRESULT GetSerializationContext(const QORCompositeTPtr<QORCompStream>& stream,
                                  QORCompositeTPtr<QORCompSerializationContext>& context) override;
  HRESULT GetSerializationContextForQMV(const QORCompositeTPtr<QORCompStream>& stream,
                                        QORCompositeTPtr<QORCompSerializationContext>& context) override;
  QORCompositeTPtr<QORCompSerializationSurrogate> GetSerializationSurrogateByGUID(const GUID& guid) override;
};
