/*
 * Presents a geometric rep, a vertex buffer rep or one refinement level as a body whose elements
 * are reached by list and index. Each class checks the index against its own count and hands the
 * element it finds to CreateElement, which chooses the face, edge, point or curve iterator by the
 * list. Attributes take the same path through CreateProperties in the two rep classes. These two
 * keep only a reference to their rep, which must therefore outlive them.
 */
#include "iterators/BodyIterators.h"

#include "iterators/AttributeIterators.h"
#include "iterators/PrimitiveIterators.h"
#include "mesh/QORVizPrimitive.h"
#include "mesh/QORVizRefinementLevel.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "surfacic/QOR3DGeomRep.h"
#include "surfacic/QORVizUV3DRep.h"

namespace {

bool IsList(QORVizBodyList list) {
  return list >= 0 && list < QORVizBodyListCount;
}

bool HoldsPoints(QORVizBodyList list) {
  return list >= QORVizBodyBoundaryPoints && list <= QORVizBodyFreePoints;
}

// For the lists after the edges.
template <class Type>
Type GetElementType(QORVizBodyList list) {
  // QORVizBodyBoundaryEdges maps to 0, the next list to 1 and so on. The element enums must
  // therefore keep the order of the lists; a list inserted among them would shift the types of
  // those after it.
  return static_cast<Type>(list - QORVizBodyBoundaryEdges);
}

// For any list.
QORVizGeomType GetPackedType(QORVizBodyList list) {
  // Faces and edges are named one by one because the subtraction only holds for the lists after
  // them.
  return list == QORVizBodyFaces   ? QORVizFace
         : list == QORVizBodyEdges ? QORVizEdge
                                   : GetElementType<QORVizGeomType>(list);
}

// The element is a graphic primitive, or a packed one and its buffer.
template <class... Element>
QORVizPrimitiveIterator* CreateElement(QORVizBodyList list, Element*... element) {
  // The pack expands to one argument for a graphic primitive and to two for a packed one with its
  // buffer, which selects the matching overload.
  if (list == QORVizBodyFaces) return CreateFaceIterator(element...);
  if (list == QORVizBodyEdges) return CreateEdgeIterator(element..., QORVizCurveEdgeOfBody);
  if (HoldsPoints(list)) return CreatePointIterator(element...);
  return CreateCurveIterator(element..., GetElementType<QORVizCurveType>(list));
}

template <class Element>
QORVizGraphicPropertiesIterator* CreateProperties(QORVizBodyList list, const Element* element,
                                                  const QORGraphicAttributeSet& attributes) {
  if (list == QORVizBodyFaces) return CreateSurfaceProperties(attributes);
  // The symbol is asked of the element itself, and only for point lists, since the attribute set
  // does not supply it.
  return HoldsPoints(list) ? CreatePointProperties(attributes, GetSymbol(element))
                           : CreateCurveProperties(attributes);
}

template <class Rep>
class RepBodyIterator : public QORVizBodyIterator {
 public:
  explicit RepBodyIterator(Rep& rep) : _rep(rep) {}

  unsigned GetID() override { return _rep.GetDIZId(); }
  // Decided by the number of faces at the time of the call, so the answer follows changes in the
  // rep.
  QORVizBodyType GetType() const override {
    return GetNbFaces() ? QORVizBodyWithFaces : QORVizBodyWithoutFaces;
  }

 protected:
  Rep& _rep;
};

class QOR3DGeomRepBodyIterator final : public RepBodyIterator<QOR3DGeomRep> {
 public:
  using RepBodyIterator::RepBodyIterator;

  float GetSag() const override { return _rep.GeomSag(); }

  unsigned GetNbElements(QORVizBodyList list) const override {
    if (list == QORVizBodyFaces) return _rep.GeomNumberOfFaces();
    if (list == QORVizBodyEdges) return _rep.GeomNumberOfEdges();
    // A list outside the enum counts 0 elements, so the index checks below turn it down before the
    // rep is asked for an element.
    return IsList(list) ? _rep.GeomNumberOfElt(GetElementType<QORGeomType>(list)) : 0;
  }

  QORVizPrimitiveIterator* GetElementIterator(QORVizBodyList list, unsigned index) override {
    return CreateElement(list, Find(list, index));
  }

  QORVizGraphicPropertiesIterator* GetElementGraphicProperties(QORVizBodyList list, unsigned index) override {
    if (index >= GetNbElements(list)) return nullptr;
    QORGraphicAttributeSet attributes;
    // The edges share one attribute set, so the index plays no part for them beyond the range
    // check.
    const HRESULT result =
        list == QORVizBodyFaces ? _rep.GetGeomFaceAttribut(index, attributes)
        : list == QORVizBodyEdges
            ? _rep.GetGeomEdgesAttribut(attributes)
            : _rep.GetGeomEltAttribut(GetElementType<QORGeomType>(list), index, attributes);
    return SUCCEEDED(result) ? CreateProperties(list, Find(list, index), attributes) : nullptr;
  }

 private:
  QORGraphicPrimitive* Find(QORVizBodyList list, unsigned index) const {
    if (index >= GetNbElements(list)) return nullptr;
    if (list == QORVizBodyFaces) return _rep.GeomFace(index);
    if (list == QORVizBodyEdges) return _rep.GeomEdge(index);
    return _rep.GeomElt(GetElementType<QORGeomType>(list), index);
  }
};

class QORVizVertexBufferRepBodyIterator final : public RepBodyIterator<QORVizVertexBufferRep> {
 public:
  using RepBodyIterator::RepBodyIterator;

  float GetSag() const override { return _rep.GetSag(); }

  unsigned GetNbElements(QORVizBodyList list) const override {
    const QORVizPrimitiveSet* const set = FindSet(list);
    return set ? set->GetNumberOfPrimitives() : 0;
  }

  QORVizPrimitiveIterator* GetElementIterator(QORVizBodyList list, unsigned index) override {
    QORVizPrimitiveSet* const set = FindSet(list);
    if (!set || index >= set->GetNumberOfPrimitives()) return nullptr;
    // A set may have a buffer for each primitive; where it gives none, the primitive uses the
    // buffer of the whole rep.
    QORVizVertexBuffer* const own = set->WithVertexBuffer() ? set->GetVertexBuffer(index) : nullptr;
    return CreateElement(list, set->GetPrimitive(index), own ? own : _rep.GetVertexBuffer());
  }

  QORVizGraphicPropertiesIterator* GetElementGraphicProperties(QORVizBodyList list, unsigned index) override {
    QORVizPrimitiveSet* const set = FindSet(list);
    if (!set || index >= set->GetNumberOfPrimitives()) return nullptr;
    const QORGraphicAttributeSet* attributes = set->GetGraphicAttributeSet(index);
    // Attributes of the single primitive come first, then those of the whole set. With neither,
    // the element has no properties and the result is null.
    if (!attributes) attributes = set->GetGraphicAttributeSet();
    return attributes ? CreateProperties(list, set->GetPrimitive(index), *attributes) : nullptr;
  }

 private:
  QORVizPrimitiveSet* FindSet(QORVizBodyList list) const {
    return IsList(list) ? _rep.GetSet(GetPackedType(list)) : nullptr;
  }
};

// It knows no attributes.
class QORVizRefinementLevelBodyIterator final : public QORVizBodyIterator {
 public:
  QORVizRefinementLevelBodyIterator(const QORVizRefinementLevel& level, float sag)
      : _level(level), _sag(sag) {}

  float GetSag() const override { return _sag; }
  unsigned GetNbElements(QORVizBodyList list) const override {
    return IsList(list) ? _level.GetNbPrimitives(GetPackedType(list)) : 0;
  }
  QORVizPrimitiveIterator* GetElementIterator(QORVizBodyList list, unsigned index) override {
    // Points give null here even where GetNbElements counts them, so callers must expect null for
    // an index within range.
    if (index >= GetNbElements(list) || HoldsPoints(list)) return nullptr;
    QORVizPrimitiveIterator* const element =
        CreateElement(list, _level.GetPrimitive(GetPackedType(list), index), _level.GetVertexBuffer());
    // The element works on a primitive and a buffer of the level held here, so this body is made
    // its owner.
    if (element) element->SetOwner(*this);
    return element;
  }

 private:
  // A copy, since the level filled in CreateRefinedBody ends with that function.
  const QORVizRefinementLevel _level;
  const float _sag;
};

}  // namespace

QORVizBodyIterator* CreateRefinedBody(QORVizUV3DRep& rep, float sag) {
  QORVizRefinementLevel level;
  // The sag is first turned into a level and the rep is then refined to it. The body reports the
  // sag that was asked for, not one belonging to the level found.
  if (FAILED(rep.RefineToLevel(rep.FindLevelForSag(sag), level))) return nullptr;
  return new QORVizRefinementLevelBodyIterator(level, sag);
}

QORVizBodyIterator* CreateBody(QOR3DGeomRep& rep) {
  return new QOR3DGeomRepBodyIterator(rep);
}

QORVizBodyIterator* CreateBody(QORVizVertexBufferRep& rep) {
  return new QORVizVertexBufferRepBodyIterator(rep);
}
