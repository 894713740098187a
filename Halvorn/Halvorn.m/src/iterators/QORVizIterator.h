#pragma once

#include "base/QORVizBaseIUnknown.h"

class QORVizIteratorVisitor;
class QORVizMetaClass;
class QORVizMetaClassList;

// What StartIteration is asked for.
enum QORVizIterationFlag : unsigned {
  QORVizIteratePrimitives = 1,  // of a collection
  QORVizIterateGraphicProperties = 2,
  QORVizIterateVertices = 1,  // of a mesh or a curve
  QORVizIterateNormals = 2,
  QORVizIterateThreadSafe = 4  // the library's own iterations always are
};

// Opens the body of an iterator interface: its identifier, its kind and its name.
#define QORVizDeclareIterator(Class, identifier)                \
 public:                                                        \
  static constexpr GUID sIID_##Class = QORMakeGuid(identifier); \
  static const GUID& GetIID() {                                 \
    return sIID_##Class;                                        \
  }                                                             \
  HRESULT QueryInterface(const IID& iid, void** out) override;  \
  const QORVizMetaClass& MetaClass() const override;            \
  const char* VizIsA() const override

#define QORVizImplementIterator(Class, Base, kind)                                  \
  HRESULT Class::QueryInterface(const IID& iid, void** out) {                       \
    return iid == GetIID() ? AnswerInterface(out) : Base::QueryInterface(iid, out); \
  }                                                                                 \
  const QORVizMetaClass& Class::MetaClass() const {                                 \
    return kind;                                                                    \
  }                                                                                 \
  const char* Class::VizIsA() const {                                               \
    return #Class;                                                                  \
  }                                                                                 \
  static_assert(true)

// Iterators read a scene without knowing its classes and without changing it: nodes, their content, and the
// triangles, points and exact shapes in that. Drive them by hand, or hand them a QORVizIteratorVisitor.
//
// Whoever gets an iterator has one reference on it and keeps the rep alive meanwhile. An iterator serves one
// thread; any number of them may read one scene. Lists of unknown length are read by StartIteration, GetNext
// until it fails, and EndIteration; such iterations may nest.
class QOR_EXPORT QORVizIterator : public QORVizBaseIUnknown {
 public:
  static constexpr GUID sIID_QORVizIterator = QORMakeGuid("{AAAD2B5E-B1F5-4B96-BBB7-C4AD3F406E0F}");
  static const GUID& GetIID() { return sIID_QORVizIterator; }
  // Null when there is no memory.
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* iterator, size_t size);

  // Interfaces follow the classes. Kinds don't quite: curves and points are not of the kind of primitives.
  HRESULT QueryInterface(const IID& iid, void** out) override;
  using QORVizBaseIUnknown::IsAKindOf;
  virtual int IsAKindOf(const QORVizMetaClassList& kinds) const;
  virtual int IsAKindOf(const QORVizMetaClass& kind) const;
  virtual const QORVizMetaClass& MetaClass() const;
  virtual const char* VizIsA() const;

  // Shows the visitor what lies here and below; `data` is handed down as it is.
  virtual void Accept(QORVizIteratorVisitor& visitor, void* data);
  // The modeller's identifier of what is walked; 0 for none.
  virtual unsigned GetID();
  uint32_t GetRefCount() const { return m_cRef; }

 protected:
  HRESULT AnswerInterface(void** out);
};
