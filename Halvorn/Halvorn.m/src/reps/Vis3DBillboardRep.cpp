/*
 * Draws the children of a bag turned about the origin of the bag, so that they face the viewer.
 * While drawing, the turn is worked out from the viewpoint, pushed as a matrix around the drawing
 * of the bag, and popped again. As the turn changes with the view, the bounds are widened to a
 * sphere about the origin that holds the content in whatever direction it is turned. The adapter
 * offers the type through the scene graph interface and is stricter about its values than the rep.
 */
#include "reps/Vis3DBillboardRep.h"

#include "adapters/VisSG3DNodeGroupAdapter.h"
#include "base/QORSizeInBytes.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepChange.h"
#include "render/QORRender.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(Vis3DBillboardRep, QOR3DBagRep);

namespace {

const QORMathVector Up(0, 1, 0), Forward(0, 0, -1);

// The rep itself draws an unknown type as spherical; the adapter refuses to set or to report one.
bool IsKnown(Vis3DBillboardType type) {
  return type == Vis3DBillboardType_Cylindrical || type == Vis3DBillboardType_Spherical;
}

class Adapter final : public VisSG3DGroupAdapter<IVisSG3DBillboard> {
 public:
  HRESULT GetBillboardType(Vis3DBillboardType& type) override {
    if (!IsKnown(Own().GetBillboardType())) return E_FAIL;
    type = Own().GetBillboardType();
    return S_OK;
  }
  HRESULT SetBillboardType(Vis3DBillboardType type) override {
    if (!IsKnown(type)) return E_FAIL;
    Own().SetBillboardType(type);
    return S_OK;
  }

 private:
  Vis3DBillboardRep& Own() { return *static_cast<Vis3DBillboardRep*>(Rep()); }
};

}  // namespace

Vis3DBillboardRep::~Vis3DBillboardRep() = default;

Vis3DBillboardRep* Vis3DBillboardRep::CreateRep(Vis3DBillboardType type) {
  auto* const billboard = new Vis3DBillboardRep;
  // The operator new of this class is noexcept, so a failed allocation gives null here instead of
  // an exception.
  if (billboard) billboard->SetBillboardType(type);
  return billboard;
}

void* Vis3DBillboardRep::operator new(size_t size) noexcept {
  return VisSGAllocate<Adapter>(size);
}
void Vis3DBillboardRep::operator delete(void* rep) {
  VisSGFree(rep);
}

// A request for the billboard interface is passed on as one for the node interface, so both yield
// the same pointer. GetIVisSG3DBillboard relies on a like cast.
HRESULT Vis3DBillboardRep::QueryInterface(const IID& iid, void** out) {
  return QOR3DBagRep::QueryInterface(iid == IID_IVisSG3DBillboard ? IID_IVisSGNode : iid, out);
}

IVisSG3DBillboard* Vis3DBillboardRep::GetIVisSG3DBillboard() const {
  return static_cast<IVisSG3DBillboard*>(GetInterface());
}

unsigned Vis3DBillboardRep::GetSizeInBytes(int mode) {
  return QORSizeInBytes(mode, sizeof(*this), 0, 0, [this](int m) { return QOR3DBagRep::GetSizeInBytes(m); });
}

void Vis3DBillboardRep::SetBillboardType(Vis3DBillboardType type) {
  if (std::exchange(_type, type) != type) QORTellChange(*this, QORChange::Settings);
}

HRESULT Vis3DBillboardRep::GetCylindricalRotationMatrix(const QORMathDirectionf& direction,
                                                        QOR4x4Matrix& rotation) const {
  if (_type != Vis3DBillboardType_Cylindrical) return E_FAIL;
  // The result is also the identity, and so S_FALSE, for a direction of no length. With another
  // type the matrix is left as it was.
  ComputeAlignAxisTransform(QORMathVector(direction), Up, rotation);
  return rotation.IsIdentity() ? S_FALSE : S_OK;
}

// Builds the turn from axis and angle: the cross product of b and a gives the axis and the sine,
// their dot product the cosine. The matrix is reset first, so an early return leaves no turn.
void Vis3DBillboardRep::ComputeAlignAxisTransform(QORMathVector a, QORMathVector b, QOR4x4Matrix& turn) {
  constexpr double Parallel = 0.999999, Tiny = 1e-12;
  turn = QOR4x4Matrix();
  // Written as a negated test so that a length that is not a number ends here too.
  if (!(a.Norm() > Tiny && b.Norm() > Tiny)) return;
  a /= a.Norm(), b /= b.Norm();
  const double c = a * b;
  // Directions less than about 0.08 degrees apart count as equal and give an exact identity.
  if (c > Parallel) return;
  QORMathVector u = b ^ a;
  const double s = u.Norm(), t = 1 - c;
  // Half a turn about y leaves the content upright, and one about z leaves it facing.
  if (s < Tiny) {
    u = std::abs(b.y) < 0.9 ? Up : Forward;
    // Opposite directions have no cross product to serve as axis. Half a turn takes b to its
    // opposite only about an axis at right angles to it, so the part along b is taken off.
    u -= b * (u * b);
  }
  u /= u.Norm();
  const double x = u.x, y = u.y, z = u.z;
  // The vectors are the images of the x, y and z axes. For b = (0, 0, -1) and a = (1, 0, 0) the
  // axis is (0, -1, 0) with s = 1 and c = 0, so z goes to (-1, 0, 0) and b lands on a.
  turn = QOR4x4Matrix(QORMathVector(x * x * t + c, x * y * t + s * z, x * z * t - s * y),
                      QORMathVector(x * y * t - s * z, y * y * t + c, y * z * t + s * x),
                      QORMathVector(x * z * t + s * y, y * z * t - s * x, z * z * t + c), QORMathVector());
}

void Vis3DBillboardRep::ComputeCylindricalTransform(QORRender& render, QOR4x4Matrix& turn) {
  const QOR3DViewpoint* const viewpoint = render.Get3DViewpoint();
  if (!viewpoint) return;
  const QORMathDirectionf& sight = viewpoint->GetSightDirection();
  // Without its y part the sight leaves only turns about the y axis. Looking straight up or down
  // leaves a null vector, and so no turn.
  ComputeAlignAxisTransform(QORMathVector(sight.x, 0, sight.z), Forward, turn);
}

void Vis3DBillboardRep::ComputeSphericalTransform(QORRender& render, QOR4x4Matrix& turn) {
  const QOR3DViewpoint* const viewpoint = render.Get3DViewpoint();
  if (!viewpoint) return;
  QOR4x4Matrix facing, back, roll;
  ComputeAlignAxisTransform(QORMathVector(viewpoint->GetSightDirection()), Forward, facing);
  facing.GetInvertedMatrix(back);
  // The viewer's up is taken back to the frame before the facing turn, where the roll is a turn
  // about z. With the sight along -z and up at (1, 0, 0), the facing is the identity and the roll
  // a quarter turn that takes y to x.
  const QORMathVector up = back * QORMathVector(viewpoint->GetUpDirection());
  ComputeAlignAxisTransform(QORMathVector(up.x, up.y, 0), Up, roll);
  turn.multiply(roll, facing);
}

void Vis3DBillboardRep::DrawTurned(QORRender& render, auto&& draw) const {
  QOR4x4Matrix turn;
  if (_type == Vis3DBillboardType_Cylindrical)
    ComputeCylindricalTransform(render, turn);
  else
    ComputeSphericalTransform(render, turn);
  QORRender* const turned = render.PushMatrix(turn);
  // Without a pushed render nothing is drawn, and there is nothing to pop.
  if (!turned) return;
  draw(*turned);
  render.PopMatrix(turned);
}

void Vis3DBillboardRep::DrawShading(QORRender& render, int inside) {
  DrawTurned(render, [&](QORRender& turned) { QOR3DBagRep::DrawShading(turned, inside); });
}

// Takes the same turn as DrawShading, so that a path lies on what was shaded.
void Vis3DBillboardRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  DrawTurned(render, [&](QORRender& turned) { QOR3DBagRep::DrawPath(turned, inside, path); });
}

// The centre can swing to any place at its distance from the origin, so that distance is added to
// the radius: a centre at (3, 4, 0) with radius 2 gives radius 7 about the origin. A radius in
// millimetres grows likewise if there is one.
static QOR3DBoundingSphere Turn(const QOR3DBoundingSphere& content) {
  const QORMathPointf origin;
  const float distance = origin.DistanceTo(content.GetCenter()), radiusMM = content.GetRadiusMM();
  QOR3DBoundingSphere turned = content;
  turned.SetExtent(origin, distance + content.GetRadius(), radiusMM > 0 ? radiusMM + distance : radiusMM);
  return turned;
}

bool Vis3DBillboardRep::MeasureContent(QORContent content) {
  const bool hasHidden = QOR3DBagRep::MeasureContent(content);
  GetSphere() = Turn(GetSphere());
  return hasHidden;
}

void Vis3DBillboardRep::AddBoundingElement(const QOR3DBoundingSphere& content) {
  QOR3DRep::AddBoundingElement(content);
  KeepBounds(nullptr, nullptr);
  // Joining the new content may have moved the centre off the origin, so the sphere is widened
  // about it once more.
  GetSphere() = Turn(GetSphere());
}

void Vis3DBillboardRep::SetBoundingElement(const QOR3DBoundingSphere& content) {
  QOR3DRep::SetBoundingElement(Turn(content));
}
