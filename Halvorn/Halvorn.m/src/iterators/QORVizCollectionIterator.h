#pragma once

#include "System/QORHolder.h"
#include "iterators/QORVizGraphicPropertiesIterator.h"
#include "iterators/QORVizPrimitiveIterator.h"

// The primitives of a rep, each with its look.
class QOR_EXPORT QORVizCollectionIterator : public QORVizIterator {
  QORVizDeclareIterator(QORVizCollectionIterator, "{ED3A8B59-1CBF-4580-99DD-650F3A27ABDF}");

  // It has a reference of its own on both; the getters add none.
  class QORVizCollectionItem {
   public:
    QORVizPrimitiveIterator* GetPrimitive() const { return _primitive.get(); }
    void SetPrimitive(QORVizPrimitiveIterator* primitive) { _primitive = QORHold(primitive); }
    QORVizGraphicPropertiesIterator* GetGraphicProperties() const { return _properties.get(); }
    void SetGraphicProperties(QORVizGraphicPropertiesIterator* properties) {
      _properties = QORHold(properties);
    }

   private:
    friend class QORVizIndexedCollectionIterator;
    QORHolder<QORVizPrimitiveIterator> _primitive;
    QORHolder<QORVizGraphicPropertiesIterator> _properties;
  };

  void Accept(QORVizIteratorVisitor& visitor, void* data) override;

  virtual HRESULT StartIteration(void*& handle, unsigned flags);
  // From then on only primitives that answer one of these interfaces come.
  virtual HRESULT SetIterationFilters(void* handle, unsigned count, const GUID* iids);
  // E_FAIL after the last one; E_NOTIMPL at a primitive that has no iterator, such as a text.
  virtual HRESULT GetNext(void* handle, QORVizCollectionItem& item);
  virtual HRESULT EndIteration(void* handle);

 protected:
  // Whether GetNext moves on when it answers E_NOTIMPL, so that a visitor may see the rest.
  virtual bool GoesOnAfterUnknownItem() const { return false; }

 private:
  void AcceptItems(QORVizIteratorVisitor& visitor, void* data);
};

// A collection whose items are numbered: a derived class only makes their iterators.
class QOR_EXPORT QORVizIndexedCollectionIterator : public QORVizCollectionIterator {
 public:
  HRESULT StartIteration(void*& handle, unsigned flags) override;
  HRESULT SetIterationFilters(void* handle, unsigned count, const GUID* iids) override;
  HRESULT GetNext(void* handle, QORVizCollectionItem& item) override;
  HRESULT EndIteration(void* handle) override;

 protected:
  bool GoesOnAfterUnknownItem() const override { return true; }
  // The first number without an item ends the collection.
  virtual bool HasItem(unsigned index) = 0;
  virtual QORVizPrimitiveIterator* CreatePrimitive(unsigned index) = 0;
  virtual QORVizGraphicPropertiesIterator* CreateGraphicProperties(unsigned index) = 0;
};
