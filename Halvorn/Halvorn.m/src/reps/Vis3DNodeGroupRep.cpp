/*
 * Adds a texture matrix, a rendering mode and a fixed size on the screen to a bag of children.
 * These attributes live in one object that is created when the first of them is set; other
 * attributes go to the bag. DrawShading puts them into effect around the drawing of the bag and
 * then restores the state of the render, while DrawPath applies the fixed size alone. A fixed size
 * also changes the bounds, because the room the content takes in the model then depends on the
 * view.
 */
#include "reps/Vis3DNodeGroupRep.h"

#include "base/QORSizeInBytes.h"
#include "culling/QORCullingRender.h"
#include "geometry/VisMatrixValue.h"
#include "graph/QORRepChange.h"
#include "graph/QORSupportTypes.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORRender.h"

QORImplementClass(Vis3DNodeGroupRep, QOR3DBagRep);

namespace {

constexpr int RenderingModeBits = 0xFFFF;

// Reading and writing both choose by this list, so an attribute is looked up where it was stored.
bool IsOwn(_VisAttributeID id) {
  return id == VisAttributeID_TextureMatrix || id == VisAttributeID_RenderingMode ||
         id == VisAttributeID_FixedSize;
}

void SetRenderingMode(QORRender& render, int mode) {
  // The bits are cleared first, or those of the former mode would mix with the new ones.
  render.SetViewMode(RenderingModeBits, 0);
  render.SetViewMode(mode, 1);
  render.SetRenderingMode(static_cast<unsigned>(mode));
}

}  // namespace

Vis3DNodeGroupRep::Vis3DNodeGroupRep() = default;
Vis3DNodeGroupRep::~Vis3DNodeGroupRep() = default;

Vis3DNodeGroupRep::Vis3DNodeGroupRep(const Vis3DNodeGroupRep& source)
    : QOR3DBagRep(source), _attribute(QORHold(source._attribute.get())) {}

Vis3DNodeGroupRep& Vis3DNodeGroupRep::operator=(const Vis3DNodeGroupRep& source) {
  QOR3DBagRep::operator=(source);
  _attribute = QORHold(source._attribute.get());
  return *this;
}

Vis3DNodeGroupRep* Vis3DNodeGroupRep::CreateRep() {
  auto* const group = new Vis3DNodeGroupRep;
  if (group) VisSGObservableStatus::SetObservable(*group, 1);
  return group;
}

unsigned Vis3DNodeGroupRep::GetSizeInBytes(int mode) {
  return QORSizeInBytes(mode, sizeof(*this), 0, _attribute ? sizeof(VisAttribute) : 0,
                        [this](int m) { return QOR3DBagRep::GetSizeInBytes(m); });
}

HRESULT Vis3DNodeGroupRep::GetAttribute(_VisAttributeID id, _VisDataType type, void* data) {
  if (!data || !IsOwn(id)) return QOR3DBagRep::GetAttribute(id, type, data);
  return _attribute ? _attribute->GetValue(id, type, data) : E_FAIL;
}

HRESULT Vis3DNodeGroupRep::SetAttribute(_VisAttributeID id, _VisDataType type, void* data) {
  if (!data || !IsOwn(id)) return QOR3DBagRep::SetAttribute(id, type, data);
  // Once this object exists, DrawShading no longer hands straight over to the bag, even if just
  // one of the three values was set.
  if (!_attribute) _attribute.reset(new VisAttribute);
  const HRESULT result = _attribute->SetValue(id, type, data);
  _NotifyObservers(id);
  return result;
}

void Vis3DNodeGroupRep::_NotifyObservers(_VisAttributeID id) {
  // The fixed size enters the bounds, so it is told as a change of size and not as a mere setting.
  QORTellChange(*this, id == VisAttributeID_TextureMatrix ? QORChange::TextureMatrix
                       : id == VisAttributeID_FixedSize   ? QORChange::Size
                                                          : QORChange::Settings);
}

// Empty means that no size was set, which differs from a size of 0: that one still counts as fixed
// for the bounds, but is drawn unscaled.
std::optional<float> Vis3DNodeGroupRep::GetFixedSize() const {
  float size;
  if (!_attribute || FAILED(_attribute->GetValue(VisAttributeID_FixedSize, VisDataType_Float, &size)))
    return {};
  return size;
}

// The sphere stays beside that: its radii tell the view where to put its near and far planes.
void Vis3DNodeGroupRep::AddInfiniteContent() {
  QOR3DBoundingSphere infinite;
  infinite.SetInfinite();
  GetSphere() += infinite;
}

bool Vis3DNodeGroupRep::MeasureContent(QORContent content) {
  const bool hasHidden = QOR3DBagRep::MeasureContent(content);
  if (GetFixedSize()) AddInfiniteContent();
  return hasHidden;
}

void Vis3DNodeGroupRep::SetBoundingElement(const QOR3DBoundingSphere& sphere) {
  QOR3DBagRep::SetBoundingElement(sphere);
  if (GetFixedSize()) AddInfiniteContent();
}

void Vis3DNodeGroupRep::AddBoundingElement(const QOR3DBoundingSphere& content) {
  QOR3DBagRep::AddBoundingElement(content);
  QOR3DBoundingSphere& sphere = GetSphere();
  // Half the size is the radius on the screen: a size of 30 asks for at least 15 mm. A larger
  // radius from the content stays.
  const float radiusMM = std::abs(GetFixedSize().value_or(0)) / 2;
  if (radiusMM > sphere.GetRadiusMM()) sphere.SetExtent(sphere.GetCenter(), sphere.GetRadius(), radiusMM);
}

const QOR3DBoundingSphere& Vis3DNodeGroupRep::GetScaledBounds(const QORRender& render) {
  return render.IsShowSpace() ? GetBoundingElement() : GetBoundsOf(QORContent::Whole);
}

// Takes the millimetres that one unit is to cover and turns them into a scaling for the current
// view that leaves the centre in place. With s = 0.5 and a centre at x = 10 the shift is 5, so 10
// stays at 10 and 14 goes to 12.
QOR4x4Matrix Vis3DNodeGroupRep::GetScalingAbout(QORRender& render, const QORMathPointf& center,
                                                float millimetres) {
  const float scale = render.Get3DViewpoint() ? millimetres * render.GetMMFromModelRatio(center) : 1;
  // Zero, infinite and undefined scales would flatten or lose the content, so they fall back to 1.
  const double s = std::isnormal(scale) ? scale : 1, rest = 1 - s;
  return QOR4x4Matrix(QORMathVector(s, 0, 0), QORMathVector(0, s, 0), QORMathVector(0, 0, s),
                      QORMathVector(rest * center.x, rest * center.y, rest * center.z));
}

void Vis3DNodeGroupRep::DrawAtFixedSize(QORRender& render, auto&& draw) {
  const std::optional<float> size = GetFixedSize();
  if (!size) return draw(render);
  const QOR3DBoundingSphere& sphere = GetScaledBounds(render);
  const float diameter = 2 * sphere.GetRadius();
  // The size is spread over the diameter: size 20 and radius 5 give 2 mm for a unit. A radius of 0
  // makes the quotient infinite or undefined, which GetScalingAbout turns into no scaling.
  QOR4x4Matrix scaling = GetScalingAbout(render, sphere.GetCenter(), *size / diameter);
  QORRender* const scaled = render.PushMatrix(scaling);
  if (!scaled) return;
  draw(*scaled);
  render.PopMatrix(scaled);
}

void Vis3DNodeGroupRep::DrawShading(QORRender& render, int inside) {
  if (!_attribute) return QOR3DBagRep::DrawShading(render, inside);
  // The test works on a copy, because the bag is to get the value of inside that came in. It
  // stands before the first change of state, so leaving here has nothing to undo.
  if (int wholeInside = inside; !OkToDraw(render, &wholeInside)) return;
  uint32_t mode = 0;
  _attribute->GetValue(VisAttributeID_RenderingMode, VisDataType_UInt32, &mode);
  // Has to be read before SetRenderingMode clears these bits, as it is what they are set back to
  // at the end.
  const int outerMode = render.ViewMode(RenderingModeBits);
  const bool leavesPolygons = mode != 0 && outerMode & QORViewPolygons;
  QOR4x4Matrix* const texture = _attribute->GetTextureMatrix();
  const bool movesTextures = texture && !texture->IsIdentity();

  if (leavesPolygons) render.SetPolygonMode(0);
  // A culling render also records the mode, and hands back the former one so that it can be
  // restored.
  QORCullingRender* const recorder = mode != 0 ? dynamic_cast<QORCullingRender*>(&render) : nullptr;
  const int recordedMode = recorder ? recorder->RecordViewMode(static_cast<int>(mode)) : 0;
  if (mode != 0) SetRenderingMode(render, static_cast<int>(mode));
  if (movesTextures) render.PushTextureMatrix(*texture);
  // The fixed size may hand over another render than the one whose state was set, so the bag has
  // to draw into the target.
  DrawAtFixedSize(render, [&](QORRender& target) { QOR3DBagRep::DrawShading(target, inside); });
  if (movesTextures) render.PopTextureMatrix();
  // From here on the state is put back under the same conditions as it was set; an early return in
  // between would leave it changed for whatever is drawn next.
  if (leavesPolygons) render.SetPolygonMode(1);
  if (mode != 0) SetRenderingMode(render, outerMode);
  if (recorder) recorder->RecordViewMode(recordedMode);
}

void Vis3DNodeGroupRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  DrawAtFixedSize(render, [&](QORRender& target) { QOR3DBagRep::DrawPath(target, inside, path); });
}
