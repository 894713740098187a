#include "filters/QORVis2DModeFilter.h"

#include <cmath>
#include <vector>

#include "Math/QORMathPlane.h"
#include "System/QORHandler.h"
#include "filters/l_QORVisFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "picking/QORIsInPlaneSupportRender.h"
#include "render/QORRepRender.h"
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
  return rep.GetChildren() && !IsSheet(rep);
}

// The plane stands in the rep's own coordinates.
State Locate(QORRep& rep, const Plane& plane, QORRender& render) {
  if (IsGroup(rep)) return Undecided;
  const double length = plane.normal.Norm();
  if (length == 0) return std::fabs(plane.offset) < QORIsInPlaneSupportRender::Tolerance ? InPlane : OffPlane;
  const QORMathVector normal = plane.normal / length;
  const double distance = plane.offset / length;
  if (IsSheet(rep)) {
    const bool parallel = std::hypot(normal.x, normal.y) < QORGetDefaultTolerance().GetEpsilon();
    return parallel && std::fabs(distance) < QORIsInPlaneSupportRender::Tolerance ? InPlane : OffPlane;
  }
  QORIsInPlaneSupportRender test(render);
  test.SetPlane(QORMathVectorf(normal), QORMathPointf(QORMathPoint(normal * -distance)));
  rep.DrawShading(test, 1);
  return test.GetVerdict() == 0 ? InPlane : OffPlane;
}

class Letter : public l_QORVisFilter {
 public:
  Letter(const QORMathPlane& plane, QORVis2DModeType type)
      : _type(type), _planes{{plane.GetNormal(), -(QORMathVector(plane.GetOrigin()) * plane.GetNormal())}} {}

  void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
    if (_type == QORVis2DModeOff) return;
    render.Set2DMode(_type);
    l_QORVisFilter::Push(render, stack);
    if (Lowlights(render)) render.InheritAttributes(&Lowlighted, BeginLowlight);
  }

  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override {
    if (_type == QORVis2DModeOff) return;
    render.Set2DMode(QORVis2DModeOff);
    if (Lowlights(render)) render.InheritAttributes(&Lowlighted, EndLowlight);
    l_QORVisFilter::Pop(render, stack);
  }

  using l_QORVisFilter::IsFiltered;
  int IsFiltered(QORRep& rep, QORRender& render) override {
    const bool leavesOut =
        render.IsAPickingRender() ? _type != QORVis2DModeLowlight : _type == QORVis2DModeHide;
    return leavesOut && render.Get2DModeState() != InPlane &&
           Locate(rep, _planes.back().Below(rep.GetPlacement()), render) == OffPlane;
  }

  void FilterRepresentation(QORRep& rep, QORRender& render) override {
    _planes.push_back(_planes.back().Below(rep.GetPlacement()));
    if (!Lowlights(render)) {
      if (MarksWhatPasses(render) && !IsGroup(rep)) render.Set2DModeState(InPlane);
    } else if (render.Get2DModeState() != Undecided) {
      render.Lock2DMode();
    } else if (const State state = Locate(rep, _planes.back(), render); state != Undecided) {
      render.Set2DModeState(state);
      if (state == InPlane) render.InheritAttributes(&Lowlighted, EndLowlight);
    }
  }

  void EndFilterRepresentation(QORRep& rep, QORRender& render) override {
    _planes.pop_back();
    if (!Lowlights(render)) {
      if (MarksWhatPasses(render) && !IsGroup(rep)) render.Unlock2DMode();
    } else if (const int state = render.Get2DModeState(); state != Undecided) {
      render.Unlock2DMode();
      if (state == InPlane && render.Get2DModeState() == Undecided)
        render.InheritAttributes(&Lowlighted, BeginLowlight);
    }
  }

 private:
  bool Lowlights(const QORRender& render) const {
    return !render.IsAPickingRender() &&
           (_type == QORVis2DModeLowlight || _type == QORVis2DModeLowlightNoPick);
  }
  bool MarksWhatPasses(const QORRender& render) const {
    return render.IsAPickingRender() || _type == QORVis2DModeHide;
  }

  const QORVis2DModeType _type;
  std::vector<Plane> _planes;  // as the root sees it, and each rep on the way down
};

}  // namespace

QORVis2DModeFilter::QORVis2DModeFilter(const QORMathPlane& plane, QORVis2DModeType type) {
  SetLetter(QORHandler<l_QORVisFilter>::Adopt(new Letter(plane, type)));
}

QORVis2DModeFilter::~QORVis2DModeFilter() = default;

QORVis2DModeFilter* QORVis2DModeFilter::Create(const QORMathPlane& plane, QORVis2DModeType type) {
  return new QORVis2DModeFilter(plane, type);
}

int QORVis2DModeFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}
