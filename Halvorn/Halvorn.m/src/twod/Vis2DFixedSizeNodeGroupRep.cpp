/*
 * Scales a bag's content against the zoom. PushPlacement puts a scaling, worked out for the
 * current render, in front of the bag's own matrix. As the model size of the content then differs
 * from view to view, AddBoundingElement stores it as a point with a reach in millimetres. Setters
 * report a change of size only when a value really changes.
 */
#include "twod/Vis2DFixedSizeNodeGroupRep.h"

#include <algorithm>

#include "adapters/VisSG2DNodeAdapter.h"
#include "adapters/VisSGNodeGroupAdapter.h"
#include "geometry/QOR3x3Matrix.h"
#include "graph/QORRepChange.h"
#include "render/QORRender.h"

using Group = Vis2DFixedSizeNodeGroupRep;

QORImplementClass(Vis2DFixedSizeNodeGroupRep, QOR2DBagRep);

namespace {

class Adapter final : public VisSGNodeGroupAdapter<VisSG2DNodeAdapter<IVisSG2DFixedSizeNodeGroup>> {
 public:
  HRESULT SetScaleFactor(float factor) override {
    Own().SetScaleFactor(factor);
    return S_OK;
  }
  HRESULT GetScaleFactor(float& factor) override {
    factor = Own().GetScaleFactor();
    return S_OK;
  }
  HRESULT SetInvariantPoint(float x, float y) override {
    Own().SetInvariantPoint(QORMathPoint2Df(x, y));
    return S_OK;
  }
  HRESULT ResetInvariantPoint() override {
    if (!Own().GetInvariantPoint()) return S_FALSE;
    Own().ResetInvariantPoint();
    return S_OK;
  }
  HRESULT GetInvariantPoint(float& x, float& y) override {
    // Both coordinates are written in either case: without a point they are 0 and the result is
    // S_FALSE.
    const QORMathPoint2Df* const point = Own().GetInvariantPoint();
    x = point ? point->x : 0, y = point ? point->y : 0;
    return point ? S_OK : S_FALSE;
  }

 private:
  // The cast holds because the group's operator new is what allocates this adapter.
  Group& Own() { return *static_cast<Group*>(Rep()); }
};

}  // namespace

Group::~Vis2DFixedSizeNodeGroupRep() = default;

Group* Group::CreateRep() {
  return new Group;
}

void* Group::operator new(size_t size) noexcept {
  return VisSGAllocate<Adapter>(size);
}
void Group::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT Group::QueryInterface(const IID& iid, void** out) {
  return QOR2DBagRep::QueryInterface(iid == IID_IVisSG2DFixedSizeNodeGroup ? IID_IVisSGNode : iid, out);
}

IVisSG2DFixedSizeNodeGroup* Group::GetIVisSG2DFixedSizeNodeGroup() const {
  return static_cast<IVisSG2DFixedSizeNodeGroup*>(GetInterface());
}

void Group::Changed() {
  QORTellChange(*this, QORChange::Size);
}

void Group::SetScaleFactor(float factor) {
  // A factor of 0 would collapse the content into a point.
  if (factor == 0) factor = 1;
  if (std::exchange(_scaleFactor, factor) != factor) Changed();
}

void Group::SetInvariantPoint(const QORMathPoint2Df& point) {
  if (_invariantPoint == point) return;
  _invariantPoint = point;
  Changed();
}

void Group::ResetInvariantPoint() {
  if (std::exchange(_invariantPoint, {})) Changed();
}

QOR3x3Matrix Group::GetFixedScalingMatrix(QORRender& render) const {
  const QORMathVector2Df origin = GetMatrix() ? GetMatrix()->GetTranslation() : QORMathVector2Df();
  // In a 3D view the ratio depends on the place, so it is asked for at the origin of the bag.
  const float ratio = render.Get3DViewpoint()
                          ? render.GetMMFromModelRatio(QORMathPointf(origin.x, origin.y, 0))
                          : render.GetMMFromModelRatio();
  // Zero, infinity and NaN all fall back to 1, which keeps the matrix invertible.
  const float k = std::isnormal(ratio * _scaleFactor) ? ratio * _scaleFactor : 1;
  const QORMathPoint2Df anchor = _invariantPoint.value_or(QORMathPoint2Df());
  // The shift brings the anchor to the origin: with k = 2 and the anchor (3, 4) it is (-6, -8),
  // and 2 * 3 - 6 = 0.
  return {QORMathVector2Df(k, 0), QORMathVector2Df(0, k), QORMathPoint2Df(-k * anchor.x, -k * anchor.y)};
}

QORRender* Group::PushPlacement(QORRender& render, bool& pushed) {
  QOR3x3Matrix placement = GetFixedScalingMatrix(render);
  if (GetMatrix()) placement *= *GetMatrix();
  // Tells the caller whether a matrix was pushed; for an identity the same render goes on.
  pushed = !placement.IsIdentity();
  return pushed ? render.PushMatrix(placement) : &render;
}

void Group::AddBoundingElement(const QOR2DBoundingBox& content) {
  const QOR3x3Matrix* const matrix = GetMatrix();
  QOR2DBoundingBox box = content;
  // The box arrives with the bag's matrix applied. That is undone here, as the anchor is given in
  // units of the content.
  if (matrix) box *= matrix->GetInvertedMatrix();
  const QORMathPoint2Df anchor = _invariantPoint.value_or(QORMathPoint2Df());
  // The farthest side counts: x from 1 to 5 and y from 0 to 2 around the anchor (2, 0) reach 3.
  // With a scale factor of 2 and no matrix, that makes 6 millimetres.
  const float reach = box.sizeMM + std::max({std::abs(box.xmin - anchor.x), std::abs(box.xmax - anchor.x),
                                             std::abs(box.ymin - anchor.y), std::abs(box.ymax - anchor.y)});
  // It stays empty, infinite or invalid.
  box.xmin = box.xmax = box.ymin = box.ymax = 0;
  box.sizeMM = reach * std::abs(_scaleFactor) * (matrix ? matrix->GetScaling() : 1);
  if (matrix) box *= *matrix;
  // Calls the base directly, so that the finished box is not converted once more.
  QOR2DRep::AddBoundingElement(box);
}
