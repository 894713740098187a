/*
 * Decides for each rep of a traversal whether it lies in a given plane, and hides, lowlights or
 * leaves unpicked what does not. The filter's settings live in its Letter, which puts a new Walk
 * on the filters stack for each traversal unless the mode is off. The Walk keeps a stack of
 * planes, one for each level, each carried into the coordinates of the rep it has entered. Locate
 * compares a rep with that plane, first through iterators and then by a test drawing. For renders
 * the verdict is kept in their 2D-mode state, so entering and leaving a rep must pair up exactly.
 */
#include "filters/QORVis2DModeFilter.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Math/QORMathPlane.h"
#include "filters/QORVisFilterAdapter.h"
#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisPublisher.h"
#include "filters/QORVisVisitorQueries.h"
#include "filters/l_QORVisFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "iterators/QORVizCollectionIterator.h"
#include "iterators/QORVizIteratorFactory.h"
#include "iterators/QORVizMeasurableIterator.h"
#include "iterators/QORVizSceneGraphIterator.h"
#include "picking/QORIsInPlaneSupportRender.h"
#include "render/QORRepRender.h"
#include "support/QORFallbackSupport.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

constexpr QORGraphicAttributeSet Lowlighted(0xFD040404, 255);
constexpr int BeginLowlight = 0x40000, EndLowlight = 0x80000;
// The 2D-mode states of a render.
enum State { OffPlane = -1, Undecided = 0, InPlane = 1 };

// The points p with normal * p + offset = 0.
struct Plane {
  // In the coordinates of what the matrix places; no inverse is needed.
  Plane Below(const QOR4x4Matrix* placement) const {
    if (!placement) return *this;
    // A local point (x, y, z) lands on origin + x*u + y*v + z*w; put into the plane's equation,
    // this gives the new normal and offset. With normal (0, 0, 1) and offset -5, a placement that
    // only doubles the size gives normal (0, 0, 2) and the same offset, which is the plane z = 2.5
    // below it. The normal thus loses its unit length, and Locate has to divide by it.
    QORMathVector u, v, w;
    QORMathPoint origin;
    placement->GetComponents(u, v, w, origin);
    return {QORMathVector(u * normal, v * normal, w * normal), offset + QORMathVector(origin) * normal};
  }

  QORMathVector normal;
  double offset;
};

bool IsSheet(const QORRep& rep) {
  return rep.GetMetaObject()->IsAKindOf(QOR2DTo3DRep::MetaObject());
}

// Its children decide, one by one.
bool IsGroup(QORRep& rep) {
  // A sheet counts as one whole even when it has children.
  return rep.GetChildren() && !IsSheet(rep);
}

// A plane with a normal of length 1, as iterators and renders take it.
struct Support {
  // Far from the origin floats are coarse.
  bool Holds(const float* vertex) const {
    constexpr float Far = 1e6f, FarTolerance = 0.2f;
    // One large coordinate is enough for the wider tolerance: near 1e6 neighbouring floats are
    // already 0.0625 apart.
    const bool isFar = std::any_of(vertex, vertex + 3, [](float x) { return std::fabs(x) >= Far; });
    return std::fabs(normal * (QORMathPoint(vertex) - origin)) <
           (isFar ? FarTolerance : QORIsInPlaneSupportRender::Tolerance);
  }
  State Ask(auto& iterator) const {
    const HRESULT result = iterator.IsOnPlaneSupport(QORMathPointf(origin), QORMathVectorf(normal));
    // A failure means that the iterator can't tell; a success other than S_OK is a clear no.
    return FAILED(result) ? Undecided : result == S_OK ? InPlane : OffPlane;
  }

  QORMathPoint origin;
  QORMathVector normal;
};

template <class Kind>
QORHolder<Kind> As(QORVizPrimitiveIterator& primitive) {
  // Stays null when the primitive lacks the interface, so that callers can test the holder for the
  // kind.
  void* found = nullptr;
  primitive.QueryInterface(Kind::GetIID(), &found);
  return QORHolder<Kind>(static_cast<Kind*>(found));
}

bool IsCurvedSurface(QORVizPrimitiveIterator& primitive) {
  const QORHolder<QORVizMeasurableIterator> shape(primitive.GetMeasurableIterator());
  QORVizMeasurableType type;
  // The type is read only after GetType has succeeded; a primitive without a measurable shape is
  // not taken for curved.
  return shape && SUCCEEDED(shape->GetType(type)) &&
         (type == QORVizMeasurableCylinder || type == QORVizMeasurableCone || type == QORVizMeasurableSphere);
}

State LocatePrimitive(QORVizPrimitiveIterator& primitive, const Support& plane) {
  if (As<QORVizFaceIterator>(primitive) || IsCurvedSurface(primitive)) return OffPlane;
  bool isInPlane = true;
  if (const auto curve = As<QORVizCurveIterator>(primitive)) {
    void* handle = nullptr;
    if (FAILED(curve->StartIteration(handle, QORVizIterateVertices))) return InPlane;
    // The flag is tested before GetNext, so the first vertex off the plane ends the reading.
    for (QORVizCurveIterator::QORVizCurveItem item; isInPlane && SUCCEEDED(curve->GetNext(handle, item));)
      isInPlane = plane.Holds(item.vertex);
    curve->EndIteration(handle);
  } else if (const auto points = As<QORVizPointIterator>(primitive)) {
    // A null vertex marks the end of the points.
    for (unsigned i = 0; isInPlane && points->GetVertex(i); ++i)
      isInPlane = plane.Holds(points->GetVertex(i));
  } else {
    return plane.Ask(primitive);
  }
  return isInPlane ? InPlane : OffPlane;
}

// Undecided for what iterators don't know, such as texts.
State LocateByIterators(QORRep& rep, const Support& plane) {
  // Other classes are quicker drawn than read.
  const QORHolder<QORVizSceneGraphIteratorFactory> factory(QORVizSceneGraphIteratorFactory::For(rep));
  const QORHolder<QORVizSceneGraphIterator> node(factory ? factory->CreateIterator() : nullptr);
  if (!node) return Undecided;
  // The node may answer for all its content at once; only when it can't are its primitives read
  // one by one.
  if (const State state = plane.Ask(*node); state != Undecided) return state;
  const QORHolder<QORVizCollectionIterator> content(node->GetCollectionIterator());
  void* handle = nullptr;
  if (!content || FAILED(content->StartIteration(handle, QORVizIteratePrimitives))) return Undecided;
  State state = InPlane;
  for (QORVizCollectionIterator::QORVizCollectionItem item; state == InPlane;) {
    const HRESULT result = content->GetNext(handle, item);
    // E_NOTIMPL stands for an item that can't be read, not for the end: it makes the state
    // Undecided, and the caller then draws the rep instead. Other failures end the content, and
    // the state stays InPlane if no primitive spoke against it.
    if (FAILED(result) && result != E_NOTIMPL) break;
    state =
        SUCCEEDED(result) && item.GetPrimitive() ? LocatePrimitive(*item.GetPrimitive(), plane) : Undecided;
  }
  content->EndIteration(handle);
  return state;
}

// The plane stands in the rep's own coordinates.
State Locate(QORRep& rep, const Plane& plane, QORRender& render) {
  // This is the only case that leaves Locate undecided; for other reps it answers InPlane or
  // OffPlane.
  if (IsGroup(rep)) return Undecided;
  const double length = plane.normal.Norm();
  // The placement has flattened the rep along the normal, so all its points are equally far from
  // the plane and the offset alone decides. It also keeps the divisions below from dividing by
  // zero.
  if (length == 0) return std::fabs(plane.offset) < QORIsInPlaneSupportRender::Tolerance ? InPlane : OffPlane;
  const QORMathVector normal = plane.normal / length;
  const double distance = plane.offset / length;
  if (IsSheet(rep)) {
    // A sheet's content lies at z = 0 of its own coordinates, so the normal must run along z and
    // the plane pass through the origin. Normal (0, 0, 1) with distance -2 is parallel but 2 away,
    // hence OffPlane.
    const bool parallel = std::hypot(normal.x, normal.y) < QORGetDefaultTolerance().GetEpsilon();
    return parallel && std::fabs(distance) < QORIsInPlaneSupportRender::Tolerance ? InPlane : OffPlane;
  }
  // The point of the plane nearest to the origin. Normal (0, 0, 2) and offset -5 give a unit
  // normal of (0, 0, 1), a distance of -2.5 and the point (0, 0, 2.5).
  const Support support{QORMathPoint(normal * -distance), normal};
  if (const State state = LocateByIterators(rep, support); state != Undecided) return state;
  QORIsInPlaneSupportRender test(render);
  test.SetPlane(QORMathVectorf(normal), QORMathPointf(support.origin));
  rep.DrawShading(test, 1);
  return test.GetVerdict() == 0 ? InPlane : OffPlane;
}

bool Lowlights(const QORRender& render, QORVis2DModeType type) {
  return !render.IsAPickingRender() && (type == QORVis2DModeLowlight || type == QORVis2DModeLowlightNoPick);
}

// Follows one traversal down, with the plane as each rep on its way sees it.
class Walk final : public l_QORVisFilter {
 public:
  // The offset follows from the origin lying in the plane: origin (0, 0, 5) and normal (0, 0, 1)
  // give -5.
  Walk(const QORMathPlane& plane, QORVis2DModeType type)
      : _type(type), _planes{{plane.GetNormal(), -(QORMathVector(plane.GetOrigin()) * plane.GetNormal())}} {}

  using l_QORVisFilter::IsFiltered;
  int IsFiltered(QORRep& rep, QORRender& render) override {
    // The rep has not been entered yet, so its placement is applied here without being pushed.
    // Below a rep already found in the plane nothing is tested again.
    return LeavesOut(render.IsAPickingRender()) && render.Get2DModeState() != InPlane &&
           Locate(rep, _planes.back().Below(rep.GetPlacement()), render) == OffPlane;
  }

  void FilterRepresentation(QORRep& rep, QORRender& render) override {
    _planes.push_back(_planes.back().Below(rep.GetPlacement()));
    if (!Lowlights(render)) {
      // Spares the children of a sheet that has passed their own test in IsFiltered.
      if (MarksWhatPasses(render) && !IsGroup(rep)) render.Set2DModeState(InPlane);
    } else if (render.Get2DModeState() != Undecided) {
      // A rep above has decided for all below it; the lock only counts the level, for the unlock
      // on the way out.
      render.Lock2DMode();
    } else if (const State state = Locate(rep, _planes.back(), render); state != Undecided) {
      render.Set2DModeState(state);
      // Lowlight is on from the root, so only what lies in the plane has to switch it off. Groups
      // stay Undecided and leave it on for their children to decide.
      if (state == InPlane) render.InheritAttributes(&Lowlighted, EndLowlight);
    }
  }

  void EndFilterRepresentation(QORRep& rep, QORRender& render) override {
    _planes.pop_back();
    if (!Lowlights(render)) {
      // The condition must match the one in FilterRepresentation, or states and unlocks no longer
      // pair up.
      if (MarksWhatPasses(render) && !IsGroup(rep)) render.Unlock2DMode();
    } else if (const int state = render.Get2DModeState(); state != Undecided) {
      render.Unlock2DMode();
      // Back at Undecided, this was the rep that had switched the lowlight off, so it goes on
      // again for its siblings.
      if (state == InPlane && render.Get2DModeState() == Undecided)
        render.InheritAttributes(&Lowlighted, BeginLowlight);
    }
  }

  HRESULT IsFiltered(IVisSGNode& node, VisSGVisitor& visitor, int& filtered) override {
    QORRep* const rep = QORVisRepOfNode(node);
    if (!rep) return E_FAIL;
    filtered = 0;
    if (!LeavesOut(QORVisVisitorPicks(visitor))) return S_OK;
    // A visitor brings no render, but Locate may need one for its test drawing.
    QORRender withoutView(QORFallbackSupport::GetInstance());
    filtered = Locate(*rep, _planes.back().Below(rep->GetPlacement()), withoutView) == OffPlane;
    return S_OK;
  }

  HRESULT FilterSGNode(IVisSGNode& node, VisSGVisitor&) override {
    const QORRep* const rep = QORVisRepOfNode(node);
    // A node without a rep still pushes a plane, unchanged, so that both stacks grow and shrink
    // together.
    _planes.push_back(_planes.back().Below(rep ? rep->GetPlacement() : nullptr));
    _nodes.push_back(&node);
    return S_OK;
  }

  // Visitors also end the nodes that they did not enter.
  HRESULT EndFilterSGNode(IVisSGNode& node, VisSGVisitor&) override {
    // Popping for a node that was not entered would take away the plane of one still being
    // visited.
    if (_nodes.empty() || _nodes.back() != &node) return S_OK;
    _nodes.pop_back();
    _planes.pop_back();
    return S_OK;
  }

 private:
  bool LeavesOut(bool picks) const {
    // QORVis2DModeLowlightNoPick, for example, leaves reps out of picking but still draws them,
    // lowlighted.
    return picks ? _type != QORVis2DModeLowlight : _type == QORVis2DModeHide;
  }
  bool Lowlights(const QORRender& render) const { return ::Lowlights(render, _type); }
  bool MarksWhatPasses(const QORRender& render) const {
    return render.IsAPickingRender() || _type == QORVis2DModeHide;
  }

  const QORVis2DModeType _type;
  std::vector<Plane> _planes;
  std::vector<const IVisSGNode*> _nodes;  // that a visitor is in
};

// Holds the settings between traversals. Each Walk copies them, so a change reaches only the
// traversals that start after it.
class Letter : public l_QORVisFilter {
 public:
  Letter(const QORMathPlane& plane, QORVis2DModeType type) : _plane(plane), _type(type) {}

  QORVis2DModeType GetType() const { return _type; }
  void SetType(QORVis2DModeType type) { _type = type; }
  const QORMathPlane& GetPlane() const { return _plane; }
  void SetPlane(const QORMathPlane& plane) { _plane = plane; }

  void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
    if (_type == QORVis2DModeOff) return;
    render.Set2DMode(_type);
    PushWalk(stack);
    if (Lowlights(render, _type)) render.InheritAttributes(&Lowlighted, BeginLowlight);
  }

  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override {
    // Pop goes by the mode again, so it must not change after Push: once off, the render would
    // keep its 2D mode and the base's Pop would be skipped.
    if (_type == QORVis2DModeOff) return;
    render.Set2DMode(QORVis2DModeOff);
    if (Lowlights(render, _type)) render.InheritAttributes(&Lowlighted, EndLowlight);
    l_QORVisFilter::Pop(render, stack);
  }

  HRESULT Push(VisSGVisitor&, QORVisFiltersStack& stack) override {
    if (_type != QORVis2DModeOff) PushWalk(stack);
    return S_OK;
  }

  HRESULT Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) override {
    return _type == QORVis2DModeOff ? S_OK : l_QORVisFilter::Pop(visitor, stack);
  }

  HRESULT Publish(QORVisPublisher& publisher) override {
    return publisher.PublishSection("QORVis2DModeFilter");
  }

 private:
  void PushWalk(QORVisFiltersStack& stack) const {
    // The holder gives up its reference at the end of the statement, which leaves the Walk to the
    // stack.
    stack.PushFilter(QORHolder<Walk>(new Walk(_plane, _type)).get());
  }

  QORMathPlane _plane;
  QORVis2DModeType _type;
};

}  // namespace

QORVis2DModeFilter::QORVis2DModeFilter(const QORMathPlane& plane, QORVis2DModeType type)
    : QORVisFilter(new Letter(plane, type)) {}

QORVis2DModeFilter::~QORVis2DModeFilter() = default;

QORVis2DModeFilter* QORVis2DModeFilter::Create(const QORMathPlane& plane, QORVis2DModeType type) {
  return new QORVis2DModeFilter(plane, type);
}

int QORVis2DModeFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void* QORVis2DModeFilter::operator new(size_t size) noexcept {
  // Makes room for the adapter that carries the filter's IVisSG2DModeFilter interface; the memory
  // has to go back through VisSGFree.
  return VisSGAllocate<QORVisFilterAdapter<IVisSG2DModeFilter>>(size);
}

void QORVis2DModeFilter::operator delete(void* filter) {
  VisSGFree(filter);
}

HRESULT QORVis2DModeFilter::QueryInterface(const GUID& iid, void** out) {
  // The adapter's one interface serves both ids, so the base is asked for the general one.
  return QORVisFilter::QueryInterface(iid == IID_IVisSG2DModeFilter ? IID_IVisSGFilter : iid, out);
}

QORVis2DModeType QORVis2DModeFilter::Get2DModeType() const {
  return GetLetterAs<Letter>().GetType();
}

void QORVis2DModeFilter::Set2DModeType(QORVis2DModeType type) {
  // The value is stored first, so that whoever hears of the change reads the new one.
  GetLetterAs<Letter>().SetType(type);
  NotifyChange();
}

const QORMathPlane& QORVis2DModeFilter::GetPlane() const {
  return GetLetterAs<Letter>().GetPlane();
}

void QORVis2DModeFilter::SetPlane(const QORMathPlane& plane) {
  GetLetterAs<Letter>().SetPlane(plane);
  NotifyChange();
}
