/*
 * Keeps the content of a group at one size on the screen. Drawing pushes a scaling about an
 * anchor, worked out from the scale factor and the viewpoint, around what the base class draws.
 * The bounds are made by KeepSize, which also stores the unscaled bounds they came from, so that
 * more content can be added later without scaling twice. The factor and the invariant point enter
 * both drawing and bounds, so changing them is told as a change of size.
 */
#include "reps/Vis3DFixedSizeNodeGroupRep.h"

#include "adapters/VisSG3DNodeGroupAdapter.h"
#include "base/QORSizeInBytes.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepChange.h"
#include "render/QORRender.h"

using Group = Vis3DFixedSizeNodeGroupRep;

QORImplementClass(Vis3DFixedSizeNodeGroupRep, Vis3DNodeGroupRep);

namespace {

class Adapter final : public VisSG3DGroupAdapter<IVisSG3DFixedSizeNodeGroup> {
 public:
  HRESULT SetScaleFactor(float factor) override {
    Own().SetScaleFactor(factor);
    return S_OK;
  }
  HRESULT GetScaleFactor(float& factor) override { return GetScaleFactors(factor, factor); }
  // There is one factor, so the lower and the upper limit both write it and the later call wins.
  HRESULT SetMinScaleFactor(float factor) override { return SetScaleFactor(factor); }
  HRESULT SetMaxScaleFactor(float factor) override { return SetScaleFactor(factor); }
  HRESULT GetScaleFactors(float& min, float& max) override {
    Own().GetFixedSizeRange(min, max);
    return S_OK;
  }
  HRESULT SetInvariantPoint(float x, float y, float z) override {
    Own().SetInvariantPoint(QORMathPointf(x, y, z));
    return S_OK;
  }
  HRESULT ResetInvariantPoint() override {
    if (!Own().GetInvariantPoint()) return S_FALSE;
    Own().ResetInvariantPoint();
    return S_OK;
  }
  // Without a stored point this gives the origin and S_FALSE, although scaling then goes about the
  // centre of the bounds.
  HRESULT GetInvariantPoint(float& x, float& y, float& z) override {
    const QORMathPointf* const stored = Own().GetInvariantPoint();
    const QORMathPointf point = stored ? *stored : QORMathPointf();
    x = point.x, y = point.y, z = point.z;
    return stored ? S_OK : S_FALSE;
  }

 private:
  Group& Own() { return *static_cast<Group*>(Rep()); }
};

}  // namespace

Group::~Vis3DFixedSizeNodeGroupRep() = default;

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
  return Vis3DNodeGroupRep::QueryInterface(iid == IID_IVisSG3DFixedSizeNodeGroup ? IID_IVisSGNode : iid, out);
}

IVisSG3DFixedSizeNodeGroup* Group::GetIVisSG3DFixedSizeNodeGroup() const {
  return static_cast<IVisSG3DFixedSizeNodeGroup*>(GetInterface());
}

unsigned Group::GetSizeInBytes(int mode) {
  return QORSizeInBytes(mode, sizeof(*this), 0, 0,
                        [this](int m) { return Vis3DNodeGroupRep::GetSizeInBytes(m); });
}

void Group::Changed() {
  QORTellChange(*this, QORChange::Size);
}

// A negative factor is kept: drawing then mirrors the content through the anchor, while the bounds
// use its absolute value.
void Group::SetScaleFactor(float factor) {
  if (factor == 0) factor = 1;
  if (std::exchange(_scaleFactor, factor) != factor) Changed();
}

void Group::SetInvariantPoint(const QORMathPointf& point) {
  _invariantPoint = point;
  Changed();
}

void Group::SetInvariantPoint(QORMathPointf* point) {
  if (!point) return ResetInvariantPoint();
  // The group's own point lies inside the optional and must not be deleted, hence the comparison.
  // Another one is copied before the temporary pointer frees it.
  if (point != GetInvariantPoint()) SetInvariantPoint(*std::unique_ptr<QORMathPointf>(point));
}

void Group::ResetInvariantPoint() {
  if (std::exchange(_invariantPoint, {})) Changed();
}

// In the frame of the parents.
QORMathPointf Group::GetAnchor(const QOR3DBoundingSphere& bounds) const {
  // The bounds are in the frame of the parents already, whereas the invariant point is stored in
  // that of the children and has to go through the matrix.
  if (!_invariantPoint) return bounds.GetCenter();
  return _matrix ? *_matrix * *_invariantPoint : *_invariantPoint;
}

float Group::GetOwnScaling() const {
  const auto scaling = static_cast<float>(_matrix ? _matrix->GetScaling() : 1);
  // A scaling within a thousandth of 1, such as 1.0005, counts as 1, and so does one that is not
  // positive, since callers divide by the result.
  return scaling > 0 && (scaling < 0.999f || scaling > 1.001f) ? scaling : 1;
}

bool Group::MeasureContent(QORContent which) {
  _content.SetEmpty();
  // While the bag measures, the overrides below gather the content in _content, which therefore
  // has to be empty before. The matrix is applied to the sum once, and KeepSize then replaces the
  // interim bounds.
  const bool hasHidden = QOR3DBagRep::MeasureContent(which);
  QOR3DBoundingSphere content = _content;
  if (_matrix) content *= *_matrix;
  content.SetValid();
  GetSphere() = KeepSize(content);
  // Asks the base class, as the override here is true for every such group. It has to follow the
  // assignment above, which would wipe out the infinite content.
  if (Vis3DNodeGroupRep::HasFixedSize()) AddInfiniteContent();
  return hasHidden;
}

// Scaling what is scaled already would let the bounds grow with every child.
void Group::AddBoundingElement(const QOR3DBoundingSphere& content) {
  // An empty sphere means that _content is out of date, so the sum starts anew.
  QOR3DBoundingSphere all = GetSphere().IsEmpty() ? QOR3DBoundingSphere() : _content;
  KeepBounds(nullptr, nullptr);
  GetSphere() = KeepSize(all += content);
}

void Group::SetBoundingElement(const QOR3DBoundingSphere& content) {
  Vis3DNodeGroupRep::SetBoundingElement(KeepSize(content));
}

// With factor 2, a centre 3 away from the anchor, radius 2 and 1 mm, the radius becomes (3 + 2) *
// 2 = 10 and the millimetres 10 + 1 = 11. A matrix that scales by 0.5 doubles these to 22; one
// that enlarges leaves them at 11.
QOR3DBoundingSphere Group::KeepSize(const QOR3DBoundingSphere& content) {
  _content = content;
  const QORMathPointf anchor = GetAnchor(content);
  const float distance = anchor.DistanceTo(content.GetCenter()), factor = std::abs(_scaleFactor);
  const float radius = (distance + content.GetRadius()) * factor;
  const float radiusMM = radius + content.GetRadiusMM();  // of what is scaled, and of symbols in it
  // Drawing undoes a matrix that shrinks the content.
  QOR3DBoundingSphere bounds = content;
  bounds.SetExtent(anchor, radius, radiusMM / std::min(GetOwnScaling(), 1.f));
  return bounds;
}

QOR4x4Matrix Group::GetFixedScalingMatrix(QORRender& render) {
  const QORMathPointf anchor = GetAnchor(GetScaledBounds(render));
  // The group's own matrix acts inside this scaling, so its share is divided out: factor 3 with a
  // matrix that scales by 2 gives 1.5 here, and 3 in the end.
  return GetScalingAbout(render, anchor, _scaleFactor / GetOwnScaling());
}

void Group::DrawShading(QORRender& render, int inside) {
  QOR4x4Matrix scaling = GetFixedScalingMatrix(render);
  QORRender* const scaled = render.PushMatrix(scaling);
  if (!scaled) return;
  Vis3DNodeGroupRep::DrawShading(*scaled, inside);
  render.PopMatrix(scaled);
}

// Uses the same scaling as DrawShading, so that a path meets the content where it was drawn.
void Group::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  QOR4x4Matrix scaling = GetFixedScalingMatrix(render);
  QORRender* const scaled = render.PushMatrix(scaling);
  if (!scaled) return;
  Vis3DNodeGroupRep::DrawPath(*scaled, inside, path);
  render.PopMatrix(scaled);
}
