#pragma once

#include "composites/QORSGCompositeHost.h"

class QORCompSerializationContext;
class QORCompSerializationSurrogate;
class QORCompStream;
class QORCompositePtrList;
class QORIOBuffer;

// Makes composites from identifiers. Every context has one.
class QOR_EXPORT QORSGCompositesFactory : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"5B1112E4-D43C-44E1-B5C1-6BD896E14211", QORTraitRawInfo::Unplaced};
  }

  // The null trait for unknown kinds. Not every kind is known by its tag.
  virtual QORTraitRawInfo GetTraitByGUID(const GUID& guid) = 0;
  virtual QORTraitRawInfo GetTraitByTag(const int& tag) = 0;

  // A new, empty composite; null for kinds that the factory doesn't know. The trait's tag doesn't matter.
  virtual QORCompositeTPtr<QORSGComposite> GetComp(const QORTraitRawInfo& trait, QORSGContext* context) = 0;
  virtual QORCompositeTPtr<QORSGComposite> GetCompByGUID(const GUID& guid, QORSGContext* context) = 0;
  virtual QORCompositeTPtr<QORSGComposite> GetCompByTag(int tag, QORSGContext* context) = 0;

  // The caller's, until it gives the list back.
  virtual QORCompositePtrList* GetCompositesList() const = 0;
  virtual HRESULT ReturnCompositesListToPool(QORCompositePtrList*& list) const = 0;
  // New and empty, without a reference.
  virtual QORIOBuffer* GetBuffer() const = 0;

  // For the composites of all kinds that have a surrogate, or for those that tessellated-geometry files hold.
  virtual HRESULT GetSerializationContext(const QORCompositeTPtr<QORCompStream>& stream,
                                          QORCompositeTPtr<QORCompSerializationContext>& context) = 0;
  virtual HRESULT GetSerializationContextForQMV(const QORCompositeTPtr<QORCompStream>& stream,
                                                QORCompositeTPtr<QORCompSerializationContext>& context) = 0;
  // A new one; null for an unknown identifier.
  virtual QORCompositeTPtr<QORCompSerializationSurrogate> GetSerializationSurrogateByGUID(
      const GUID& guid) = 0;
};
