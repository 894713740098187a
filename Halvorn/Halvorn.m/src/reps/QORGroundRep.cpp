/*
 * Draws a square ground with two families of grid lines and, if wanted, a mark for the model
 * origin. The shape is the source of everything: the setters change it and end in Build, which
 * throws away all primitives and makes new ones. DrawShading first finds out from which side the
 * ground is seen, and DrawElements then draws each primitive with the look of the same index,
 * except for the face seen from below. Streams hold the shape and the looks, not the primitives.
 */
#include "reps/QORGroundRep.h"

#include <algorithm>

#include "graph/QORSupportTypes.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "render/QORRender.h"
#include "reps/QORRepGeometry.h"
#include "stream/QORStreamer.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORGroundRep, QOR3DRep);

namespace {

constexpr unsigned FaceColor = QORColorLowlight, PlainGridColor = QORColorWhite;
constexpr uint32_t BelowColor = 0x42665580, Reddish = 0x786464FF, Greenish = 0x647864FF, Bluish = 0x646478FF;
// Of both families of lines, for the types from 1 on.
constexpr uint32_t GridColors[][2] = {{Reddish, Reddish}, {Greenish, Greenish}, {Bluish, Bluish},
                                      {Greenish, Bluish}, {Bluish, Reddish},    {Reddish, Greenish}};

QORGraphicAttributeSet GetLineLook() {
  QORGraphicAttributeSet look;
  look.SetType(QORTypeEdge), look.SetThickness(1);
  return look;
}

QORGraphicAttributeSet GetGridLook(int type, int family) {
  QORGraphicAttributeSet look = GetLineLook();
  if (type == 0) look.SetColor(PlainGridColor);
  // Type 0 keeps the plain color for both families, and types outside 0 to 6 keep the color of a
  // new look. Type 5 takes row 4 of the table: the first family is Bluish, the second Reddish.
  if (type < 1 || type > std::ssize(GridColors)) return look;
  look.SetColor(QORGraphicAttributeSet::RGBAColor);
  return {look.GetFirstWord(), GridColors[type - 1][family]};
}

// Lines from one side to the other, whose ends the function gives by their places from -1 to 1.
QORGraphicPrimitive* CreateGrid(auto getEnd) {
  constexpr int EachSide = 5;
  QORMathPointf points[2 * (2 * EachSide + 1)], *next = points;
  // Eleven lines of two points each, at -1, -0.8 and so on up to 1.
  for (int i = -EachSide; i <= EachSide; ++i)
    for (const float along : {-1.f, 1.f}) *next++ = getEnd(along, static_cast<float>(i) / EachSide);
  return new QOR3DLineGP(&points[0].x, std::ssize(points), QORCopyPoints, QORLineSegments);
}

}  // namespace

QORGroundRep::QORGroundRep(const QORMathPointf& modelOrigin, const QORMathDirectionf& vertical, float size,
                           int showFace, int onOrigin, int type, int showOriginMark, int drawFromBelow)
    : _shape{showFace != 0,
             showOriginMark != 0,
             drawFromBelow != 0,
             size,
             modelOrigin,
             onOrigin ? modelOrigin : modelOrigin - vertical * size,
             {},
             vertical} {
  _looks[Face].SetType(QORTypeSkin), _looks[Face].SetColor(FaceColor);
  _looks[Whole].SetType(QORTypeVolume), _looks[Whole].SetColor(FaceColor);
  _looks[FaceFromBelow] = QORGraphicAttributeSet::FromRGBA(BelowColor, QORTypeSkin);
  _looks[FaceFromBelow].SetTransparentMode(1), _looks[FaceFromBelow].SetPickMode(1);
  _looks[FirstGrid] = GetGridLook(type, 0), _looks[SecondGrid] = GetGridLook(type, 1);
  _looks[OriginMark] = GetLineLook();
  _looks[OriginMark].SetPickMode(1);
  // The origin was left empty above. This sets it from the base origin and builds the primitives.
  Translate(0);
}

QORGroundRep::QORGroundRep(const QORGroundRep& source) : QOR3DRep(), _shape(source._shape) {
  Translate(0);
}

QORGroundRep& QORGroundRep::operator=(const QORGroundRep& source) {
  if (this == &source) return *this;
  QOR3DRep::operator=(source);
  // The primitives aren't copied, since each rep destroys its own. Translate makes new ones from
  // the copied shape.
  _shape = source._shape, _looks = source._looks;
  Translate(0);
  return *this;
}

QORGroundRep::~QORGroundRep() {
  std::ranges::for_each(_gps, QORGraphicPrimitive::Destroy);
}

QORGroundRep* QORGroundRep::CreateRep(const QORMathPointf& modelOrigin, const QORMathDirectionf& vertical,
                                      float size, int showFace, int onOrigin, int type, int showOriginMark,
                                      int drawFromBelow) {
  return new QORGroundRep(modelOrigin, vertical, size, showFace, onOrigin, type, showOriginMark,
                          drawFromBelow);
}

// Moves the ground but not the model origin, so the mark keeps showing the latter.
void QORGroundRep::SetOrigin(const QORMathPointf& origin) {
  _shape.baseOrigin = origin;
  Translate(0);
}

// A new vertical also puts the ground through the model origin, whatever SetOrigin or Translate
// did before. An equal one changes nothing.
void QORGroundRep::SetVertical(const QORMathDirectionf& vertical) {
  if (vertical == _shape.vertical) return;
  _shape.vertical = vertical;
  SetOrigin(_shape.modelOrigin);
}

// The distance counts from the base origin and doesn't add up: after Translate(5) twice the ground
// is 5 away, not 10.
void QORGroundRep::Translate(float distance) {
  _shape.origin = _shape.baseOrigin + _shape.vertical * distance;
  Build();
}

void QORGroundRep::Build() {
  const QORMathPointf& origin = _shape.origin;
  const QORMathDirectionf& vertical = _shape.vertical;
  const float size = _shape.size;
  // The corners are about 1.41 times the size from the origin, well inside this sphere.
  SetBoundingElement(QOR3DBoundingSphere(origin, 3 * std::abs(size)));
  std::ranges::for_each(_gps, QORGraphicPrimitive::Destroy);
  // The mark isn't always built again, so its old pointer must not stay behind.
  _gps = {};

  // The sides follow the axes of the model where the vertical is one of them.
  QORMathVectorf side = vertical ^ QORMathDirectionf(1, 1, 1);
  // The product vanishes where the vertical runs along (1, 1, 1). The x axis isn't parallel to
  // that and gives a usable side.
  if (side.SquareNorm() < 1e-8f) side = vertical ^ QORMathVectorf(1, 0, 0);
  // u and w lie diagonally to the axes, and their difference and sum turn them back by 45 degrees.
  // For the vertical (0, 0, 1), u is (0.71, 0.71, 0) and w is (-0.71, 0.71, 0), so a becomes (1,
  // 0, 0) and b (0, 1, 0).
  const QORMathDirectionf u(side ^ vertical), w(vertical ^ u), a(u - w), b(u + w);
  // One rounding for all, so that the outermost lines lie on the rim of the face.
  const auto at = [&](float alongA, float alongB) { return origin + a * alongA + b * alongB; };
  const QORMathPointf corners[] = {at(-size, -size), at(-size, size), at(size, size), at(size, -size)};
  const int fan[] = {0, 3, 6, 9}, length = 4;
  _gps[Face] = new QOR3DPlanarFaceGP(&corners[0].x, 12, &vertical.x, nullptr, 0, nullptr, 0, nullptr, fan, 1,
                                     &length, nullptr, 3, QORCopyArrays, nullptr, nullptr);
  _gps[FirstGrid] = CreateGrid([&](float along, float across) { return at(size * along, size * across); });
  _gps[SecondGrid] = CreateGrid([&](float along, float across) { return at(size * across, size * along); });
  if (!_shape.showsOriginMark) return;

  // The model origin in the axes of the ground. Its height above the ground drops out, as a and b
  // are at right angles to the vertical.
  const float s = (_shape.modelOrigin - origin) * a, t = (_shape.modelOrigin - origin) * b,
              stroke = 0.6f * size;
  // Two strokes from the mark along a and b, cut off at the rim: with a size of 100 and s at 70,
  // the first would end at 130 and ends at 100.
  const QORMathPointf mark[] = {at(s, t), at(std::min(size, s + stroke), t), at(s, t),
                                at(s, std::min(size, t + stroke))};
  _gps[OriginMark] = new QOR3DLineGP(&mark[0].x, 4, QORCopyPoints, QORLineSegments);
}

// Also by renders without a view.
bool QORGroundRep::IsSeenFromAbove(const QORRender& render) const {
  const QOR3DViewpoint* const viewpoint = render.Get3DViewpoint();
  if (!viewpoint) return true;
  const QORMathVector vertical(_shape.vertical);
  // In perspective the side on which the eye lies decides, in a parallel view whether the sight
  // goes against the vertical. A ground seen edge-on counts as seen from above.
  return viewpoint->GetProjectionType() == QORProjectionPerspective
             ? vertical * (viewpoint->GetEyePosition() - QORMathPoint(_shape.origin)) >= 0
             : vertical * QORMathVector(viewpoint->GetSightDirection()) <= 0;
}

void QORGroundRep::DrawShading(QORRender& render, int) {
  if (!render.ViewMode(~0)) return;
  render.IsDrawable(_looks[Whole]);
  const bool isFromAbove = IsSeenFromAbove(render);
  render.SetClippingMode(0);
  if (isFromAbove || _shape.drawsFromBelow) DrawElements(render, isFromAbove);
  // Set again even if nothing was drawn, so that clipping isn't left off for what follows.
  render.SetClippingMode(1);
}

void QORGroundRep::DrawElements(QORRender& render, bool isFromAbove) {
  // A highlighted ground shows only its lines and its mark, without the face.
  if (_gps[Face] && _shape.showsFace && render.ViewMode(QORViewFaces) &&
      render.IsDrawable(_looks[isFromAbove ? Face : FaceFromBelow], GetBoundingElement(), *this, nullptr) &&
      !GetRepGAS().GetHighlightMode())
    _gps[Face]->Draw(render);
  for (const Element lines : {FirstGrid, SecondGrid, OriginMark}) {
    if (_gps[lines] && render.IsDrawable(_looks[lines], *this, nullptr)) _gps[lines]->Draw(render);
  }
}

void QORGroundRep::ListGeometry(QORRepGeometry& geometry) {
  // Starting at FirstGrid leaves the face out. The face is listed with its look from above, as
  // there is no viewer here.
  for (int i = _shape.showsFace ? Face : FirstGrid; i < PrimitiveCount; ++i)
    geometry.Add(QORHold(_gps[i]), _looks[i]);
}

void QORGroundRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  for (const bool flag : {_shape.showsFace, _shape.showsOriginMark, _shape.drawsFromBelow})
    streamer.WriteBoolean(flag);
  streamer.WriteFloat(_shape.size);
  for (const QORGraphicAttributeSet& look : _looks) streamer.WriteAttribute(look);
  for (const float* const vector :
       {&_shape.modelOrigin.x, &_shape.baseOrigin.x, &_shape.origin.x, &_shape.vertical.x})
    streamer.WriteFloat(vector, 3);
}

void QORGroundRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  for (bool* const flag : {&_shape.showsFace, &_shape.showsOriginMark, &_shape.drawsFromBelow})
    *flag = streamer.ReadBoolean();
  streamer.ReadFloat(_shape.size);
  for (QORGraphicAttributeSet& look : _looks) streamer.ReadAttribute(look);
  for (float* const vector :
       {&_shape.modelOrigin.x, &_shape.baseOrigin.x, &_shape.origin.x, &_shape.vertical.x})
    streamer.ReadFloat(vector, 3);
  // Build and not Translate, because the origin itself was read: a ground that was translated
  // stays where it was.
  Build();
}
