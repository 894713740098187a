// The iterators of the library's own classes of reps, and their factories.

#include "base/QORVizMetaClass.h"
#include "format/LinkArrival.h"
#include "format/QORQMVRep.h"
#include "geometry/QOR4x4Matrix.h"
#include "iterators/AttributeIterators.h"
#include "iterators/BodyIterators.h"
#include "iterators/IteratorFactory.h"
#include "iterators/PrimitiveIterators.h"
#include "iterators/QORVizSceneGraphIterator.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QORGraphicPrimitive.h"
#include "reps/QOR3DAxisSystemRep.h"
#include "reps/QOR3DCurveRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DLineRep.h"
#include "reps/QOR3DPlanRep.h"
#include "reps/QORMapOnce.h"
#include "reps/QORRepGeometry.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "surfacic/QOR3DGeomRep.h"
#include "surfacic/QORVizUV3DRep.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

// A null rep gives a null iterator, so entries of lists can be passed in unchecked.
QORVizSceneGraphIterator* IteratorOrNull(QORRep* rep) {
  return rep ? CreateSceneGraphIterator(*rep) : nullptr;
}

QORVizGraphicPropertiesIterator* CreateProperties(const QORGraphicPrimitive* gp,
                                                  const QORGraphicAttributeSet& attributes) {
  // Without a primitive there is no kind to go by, and the plain properties have to do.
  if (!gp) return CreatePlainProperties(attributes);
  const QORVizMetaClass& kind = gp->MetaClass();
  if (kind.IsAKindOf(QORVizMetaBounding)) return CreateSurfaceProperties(attributes);
  if (kind.IsAKindOf(QORVizMetaEdge) || kind.IsAKindOf(QORVizMetaCurve))
    return CreateCurveProperties(attributes);
  // Only points need the primitive itself here, for its symbol; the other kinds get by with the
  // attributes.
  if (kind.IsAKindOf(QORVizMetaPoint)) return CreatePointProperties(attributes, GetSymbol(gp));
  return CreatePlainProperties(attributes);
}

template <class Rep>
class QOR3DRepSceneGraphIterator : public QORVizSceneGraphIterator {
 public:
  // Done in the constructor, so it comes before whatever this iterator reads from the rep, also in
  // the constructor bodies of derived classes such as PlainNodeIterator. The rep is kept by
  // reference and must outlive the iterator.
  explicit QOR3DRepSceneGraphIterator(Rep& rep) : _rep(rep) { QORMapBeforeReading(rep); }

  unsigned GetID() override { return _rep.GetDIZId(); }
  int Is3D() override { return 1; }
  // A leaf unless a derived class says otherwise; the ones with children override this along with
  // GetNbChildren and GetChild.
  int IsLeaf() override { return 1; }
  unsigned GetNbParents() override { return _rep.GetNbParents(); }
  QORVizSceneGraphIterator* GetParent(unsigned index) override {
    return index < GetNbParents() ? IteratorOrNull(_rep.GetRepParents(index)) : nullptr;
  }

  HRESULT GetBoundingSphere(QOR3DBoundingSphere& sphere) override {
    // Held until the copy is made, as `own` is a reference and not a copy yet. An invalid sphere
    // gives E_FAIL and leaves the caller's as it was.
    const QORArrivalLock lock;
    const QOR3DBoundingSphere& own = _rep.GetBoundingElement();
    if (own.IsInvalid()) return E_FAIL;
    sphere = own;
    return S_OK;
  }

 protected:
  Rep& _rep;
};

class QOR3DBagRepSceneGraphIterator : public QOR3DRepSceneGraphIterator<QOR3DBagRep> {
 public:
  using QOR3DRepSceneGraphIterator::QOR3DRepSceneGraphIterator;

  // Goes through the virtual GetChildren, so a derived class that finds its children in another
  // way needs to replace only that one.
  int IsLeaf() override { return GetNbChildren() == 0; }
  unsigned GetNbChildren() override {
    const list<QORRep>* const children = GetChildren();
    return children ? children->Size() : 0;
  }
  QORVizSceneGraphIterator* GetChild(unsigned index) override {
    const list<QORRep>* const children = GetChildren();
    return children ? IteratorOrNull((*children)[index]) : nullptr;
  }

  HRESULT GetMatrix(QOR4x4Matrix& matrix) const override {
    if (!_rep.GetMatrix()) return E_FAIL;
    matrix = *_rep.GetMatrix();
    return S_OK;
  }

 protected:
  virtual const list<QORRep>* GetChildren() const { return _rep.GetChildren(); }
};

class QOR2DTo3DRepSceneGraphIterator final : public QOR3DBagRepSceneGraphIterator {
 public:
  using QOR3DBagRepSceneGraphIterator::QOR3DBagRepSceneGraphIterator;

  HRESULT IsOnPlaneSupport(const QORMathPointf& point, const QORMathVectorf& normal) override {
    // The plane of a 2D rep is the one that the x and y axes span, whatever it contains, so its
    // content needn't be asked.
    return IsPlaneOnPlane({}, {1, 0, 0}, {0, 1, 0}, point, normal);
  }
};

class QORQMVRepSceneGraphIterator final : public QOR3DBagRepSceneGraphIterator {
 public:
  using QOR3DBagRepSceneGraphIterator::QOR3DBagRepSceneGraphIterator;

  HRESULT GetBoundingSphere(QOR3DBoundingSphere& sphere) override {
    GetChildren();  // reads the file, without which the sphere is empty
    return QOR3DBagRepSceneGraphIterator::GetBoundingSphere(sphere);
  }

 private:
  const list<QORRep>* GetChildren() const override {
    // A list that was found is kept, while a null one is asked for again at the next call. The
    // cast is unchecked: the constructor takes any bag, so this class must be made for a QORQMVRep
    // only, as its factory is registered.
    if (!_children) _children = static_cast<QORQMVRep&>(_rep).SafeGetChildren();
    return _children;
  }

  mutable const list<QORRep>* _children = nullptr;
};

// Takes the primitives from where they lie, as a scene may have millions of such reps. Only what has no
// iterator of its own comes from the list for readers, and what that has beyond the primitives of the rep.
class QOR3DCustomRepCollectionIterator final : public QORVizIndexedCollectionIterator {
 public:
  explicit QOR3DCustomRepCollectionIterator(QOR3DCustomRep& rep) : _rep(rep) {}

  unsigned GetID() override { return _rep.GetDIZId(); }

 private:
  bool HasItem(unsigned index) override {
    // Indices below GetGPSize are the rep's own primitives, and a null one counts as missing.
    // Those above exist only once CreatePrimitive has made the list: with 3 primitives and a list
    // of 5, items 3 and 4 appear only after one of the first three needed the list.
    if (static_cast<int>(index) < _rep.GetGPSize()) return _rep.GetGP(index);
    return _list && index < _list->GetCount();
  }
  QORVizPrimitiveIterator* CreatePrimitive(unsigned index) override {
    // Tried first, so that a rep whose primitives all have iterators never pays for a list. The
    // list is then asked with the same index, which relies on it having the primitives of the rep
    // first and in the same order.
    if (QORVizPrimitiveIterator* const own = QORVizCreatePrimitiveIterator(_rep.GetGP(index))) return own;
    if (!_list) _list = std::make_unique<QORRepGeometry>(_rep);
    return QORVizCreatePrimitiveIterator(_list->GetPrimitive(index).get());
  }

  QORVizGraphicPropertiesIterator* CreateGraphicProperties(unsigned index) override {
    // Once there is a list, it gives the looks of all items, also of those whose iterator came
    // straight from the rep.
    if (_list) return CreateProperties(_list->GetModel(index), _list->GetLook(index));
    QORGraphicAttributeSet attributes;
    _rep.GetAttribut(index, attributes);
    return CreateProperties(_rep.GetGP(index), attributes);
  }

  QOR3DCustomRep& _rep;
  std::unique_ptr<QORRepGeometry> _list;
};

// Of any rep.
class GeometryCollectionIterator final : public QORVizIndexedCollectionIterator {
 public:
  // Reads the geometry at once, not on demand, so IsEmpty can answer before the first item is
  // asked for.
  explicit GeometryCollectionIterator(QOR3DRep& rep) : _rep(rep), _geometry(rep) {}

  unsigned GetID() override { return _rep.GetDIZId(); }
  bool IsEmpty() const { return _geometry.GetCount() == 0; }
  void ReportLoss() const { _geometry.ReportLoss(); }

 private:
  bool HasItem(unsigned index) override { return index < _geometry.GetCount(); }
  QORVizPrimitiveIterator* CreatePrimitive(unsigned index) override {
    return QORVizCreatePrimitiveIterator(_geometry.GetPrimitive(index).get());
  }
  QORVizGraphicPropertiesIterator* CreateGraphicProperties(unsigned index) override {
    return CreateProperties(_geometry.GetModel(index), _geometry.GetLook(index));
  }

  QOR3DRep& _rep;
  const QORRepGeometry _geometry;
};

template <class Rep, class Collection>
class CollectionNodeIterator : public QOR3DRepSceneGraphIterator<Rep> {
 public:
  using QOR3DRepSceneGraphIterator<Rep>::QOR3DRepSceneGraphIterator;

  QORVizCollectionIterator* GetCollectionIterator() override {
    // Made at the first call and shared by later ones. The node keeps its own hold, and the caller
    // gets another that it has to give back, as AcceptContent does by putting the pointer in a
    // QORHolder.
    if (!_collection) _collection.reset(new Collection(this->_rep));
    return QORHold(_collection.get()).release();
  }

 private:
  QORHolder<Collection> _collection;
};

template <class Rep>
class BodyNodeIterator : public QOR3DRepSceneGraphIterator<Rep> {
 public:
  using QOR3DRepSceneGraphIterator<Rep>::QOR3DRepSceneGraphIterator;

  QORVizBodyIterator* GetBodyIterator(float& sag) override {
    if (!_body) _body.reset(CreateBody(this->_rep));
    // The wanted sag isn't looked at, as there is just one body to give; the caller learns the sag
    // of that one. Without a body it stays as it was.
    if (_body) sag = _body->GetSag();
    return QORHold(_body.get()).release();
  }
  QORVizCollectionIterator* GetCollectionIterator() override {
    // Only a place for the answer, which nobody needs here: the body itself serves as the
    // collection.
    float sag = 0;
    return GetBodyIterator(sag);
  }

 private:
  QORHolder<QORVizBodyIterator> _body;
};

// The largest sag asks for the coarse mesh.
class QORVizUV3DRepSceneGraphIterator final : public BodyNodeIterator<QORVizUV3DRep> {
 public:
  using BodyNodeIterator::BodyNodeIterator;

  QORVizBodyIterator* GetBodyIterator(float& sag) override {
    // Only FLT_MAX itself leads to the body that BodyNodeIterator keeps. Any other sag goes to
    // CreateRefinedBody, and what that answers isn't kept in the node.
    if (float unused; sag == FLT_MAX) return BodyNodeIterator::GetBodyIterator(unused);
    return CreateRefinedBody(_rep, sag);
  }
  // The inherited method would call GetBodyIterator with a sag of 0, which asks for a refined body
  // here.
  QORVizCollectionIterator* GetCollectionIterator() override { return nullptr; }
};

HRESULT IsSymbolOnPlane(const QORGraphicPrimitive* gp, const QORMathPointf& point,
                        const QORMathVectorf& normal) {
  // A missing symbol counts as not lying in the plane, so the caller gets a definite no and not
  // E_NOTIMPL.
  if (!gp) return S_FALSE;
  QORMathPointf origin;
  QORMathDirectionf u, v;
  // Unchecked, so callers may pass only a QOR3DFixedPlanGP or null.
  static_cast<const QOR3DFixedPlanGP*>(gp)->Get(origin, u, v);
  return IsPlaneOnPlane(origin, u, v, point, normal);
}

class QOR3DAxisSystemRepSceneGraphIterator final
    : public CollectionNodeIterator<QOR3DAxisSystemRep, QOR3DCustomRepCollectionIterator> {
 public:
  using CollectionNodeIterator::CollectionNodeIterator;

  HRESULT IsOnPlaneSupport(const QORMathPointf& point, const QORMathVectorf& normal) override {
    return IsSymbolOnPlane(_rep.GetPlane(), point, normal);
  }
};

// Answers for the plane, but has neither a body nor a collection: both stay null as in the base
// class.
class QOR3DPlanRepSceneGraphIterator final : public QOR3DRepSceneGraphIterator<QOR3DPlanRep> {
 public:
  using QOR3DRepSceneGraphIterator::QOR3DRepSceneGraphIterator;

  HRESULT IsOnPlaneSupport(const QORMathPointf& point, const QORMathVectorf& normal) override {
    return IsSymbolOnPlane(_rep.GetGeomElement(0), point, normal);
  }
};

// Of a class without a factory: it has children, or shows something itself.
class PlainNodeIterator final : public QOR3DRepSceneGraphIterator<QOR3DRep> {
 public:
  explicit PlainNodeIterator(QOR3DRep& rep) : QOR3DRepSceneGraphIterator(rep) {
    void* state = nullptr;
    // The children are gathered once, at construction, so that they can be counted and reached by
    // index. Later changes to the rep don't show in this iterator.
    rep.StartIterationOnChildren(state);
    for (QORRep* child = nullptr; SUCCEEDED(rep.GetNextChild(state, child));) _children.push_back(child);
    rep.EndIterationOnChildren(state);
    // GetNextChild gives them in the opposite order to the one wanted here: A, B, C becomes C, B,
    // A, and child 0 is the one that came last.
    std::ranges::reverse(_children);
  }

  void Accept(QORVizIteratorVisitor& visitor, void* data) override {
    QOR3DRepSceneGraphIterator::Accept(visitor, data);
    // Comes after the visit because the collection is made only during it, when AcceptContent asks
    // for it. A node with children has none and reports nothing.
    if (_collection) _collection->ReportLoss();
  }

  int IsLeaf() override { return _children.empty(); }
  unsigned GetNbChildren() override { return static_cast<unsigned>(_children.size()); }
  QORVizSceneGraphIterator* GetChild(unsigned index) override {
    return index < _children.size() ? IteratorOrNull(_children[index]) : nullptr;
  }
  HRESULT GetMatrix(QOR4x4Matrix& matrix) const override {
    if (!_rep.GetPlacement()) return E_FAIL;
    matrix = *_rep.GetPlacement();
    return S_OK;
  }

  QORVizCollectionIterator* GetCollectionIterator() override {
    // Geometry is read only for a rep without children. An empty collection is answered as null
    // but kept, so it isn't read again and can still report its loss.
    if (!_collection && _children.empty()) _collection.reset(new GeometryCollectionIterator(_rep));
    return _collection && !_collection->IsEmpty() ? QORHold(_collection.get()).release() : nullptr;
  }

 private:
  std::vector<QORRep*> _children;
  QORHolder<GeometryCollectionIterator> _collection;
};

using QOR3DCurveRepSceneGraphIterator = CollectionNodeIterator<QOR3DCurveRep, GeometryCollectionIterator>;
using QOR3DLineRepSceneGraphIterator = CollectionNodeIterator<QOR3DLineRep, GeometryCollectionIterator>;
using QOR3DCurvedPipeRepSceneGraphIterator =
    CollectionNodeIterator<QOR3DCurvedPipeRep, GeometryCollectionIterator>;
using QOR3DCustomRepSceneGraphIterator =
    CollectionNodeIterator<QOR3DCustomRep, QOR3DCustomRepCollectionIterator>;
using QOR3DGeomRepSceneGraphIterator = BodyNodeIterator<QOR3DGeomRep>;
using QORVizVertexBufferRepSceneGraphIterator = BodyNodeIterator<QORVizVertexBufferRep>;

// Runs by itself as the library is loaded, so the factories are registered without a call from
// elsewhere.
[[gnu::constructor]] void RegisterFactories() {
// Pastes the names together: QOR3DBagRep stands for the iterator QOR3DBagRepSceneGraphIterator and
// the factory "QOR3DBagRepSceneGraphIteratorFactory". A new rep therefore needs a class or an
// alias of exactly that form.
#define RegisterFactory(Rep)                                                                \
  IteratorFactory<QORVizSceneGraphIteratorFactory, Rep, Rep##SceneGraphIterator>::Register( \
      #Rep "SceneGraphIteratorFactory")
  RegisterFactory(QOR2DTo3DRep);
  RegisterFactory(QOR3DAxisSystemRep);
  RegisterFactory(QOR3DBagRep);
  RegisterFactory(QOR3DCurveRep);
  RegisterFactory(QOR3DCurvedPipeRep);
  RegisterFactory(QOR3DCustomRep);
  RegisterFactory(QOR3DGeomRep);
  RegisterFactory(QOR3DLineRep);
  RegisterFactory(QOR3DPlanRep);
  RegisterFactory(QORQMVRep);
  RegisterFactory(QORVizUV3DRep);
  RegisterFactory(QORVizVertexBufferRep);
#undef RegisterFactory
}

}  // namespace

QORVizSceneGraphIterator* CreateSceneGraphIterator(QORRep& rep) {
  // A factory has the last word, even when it gives null; only without one does the rep get a
  // plain node, provided it is a QOR3DRep.
  const QORHolder<QORVizSceneGraphIteratorFactory> factory(QORVizSceneGraphIteratorFactory::For(rep));
  if (factory) return factory->CreateIterator();
  auto* const plain = QORSysDynamicCast<QOR3DRep>(&rep);
  return plain ? new PlainNodeIterator(*plain) : nullptr;
}

QORVizBodyIterator* CreateBodyIterator(QORRep& rep, float& sag) {
  QORMapBeforeReading(rep);
  // These two kinds get their body without a node around it, and the sag stays untouched.
  if (auto* const body = QORSysDynamicCast<QOR3DGeomRep>(&rep)) return CreateBody(*body);
  auto* const packed = QORSysDynamicCast<QORVizVertexBufferRep>(&rep);
  // A QORVizUV3DRep is kept out of this short way, as its node chooses the body by the sag.
  if (packed && !QORSysDynamicCast<QORVizUV3DRep>(&rep)) return CreateBody(*packed);
  const QORHolder<QORVizSceneGraphIterator> node(CreateSceneGraphIterator(rep));
  // The node goes away on return. The body outlives it through the hold that GetBodyIterator gives
  // to the caller.
  return node ? node->GetBodyIterator(sag) : nullptr;
}
