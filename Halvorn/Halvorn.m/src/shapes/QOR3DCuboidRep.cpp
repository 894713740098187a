/*
 * Keeps a box as a corner and three edge vectors and builds from them the faces and lines that it
 * lists and draws. The constructor and Modify both run BuildFaces, which renews the bounding
 * sphere and the primitives. Faces are packed without gaps in the order of the mask's bits, so
 * code that walks the sides has to count along to find their slots. DrawShading prefers ready draw
 * lists and falls back to DrawShading_Legacy, while DrawPath uses only the latter, with sides and
 * edges in separate passes.
 */
#include "shapes/QOR3DCuboidRep.h"

#include <algorithm>
#include <bit>

#include "Math/QORTolerance.h"
#include "composites/QORSGDrawOverride.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepChange.h"
#include "graph/QORRepPath.h"
#include "graph/QORSupportTypes.h"
#include "mesh/QORBodyLook.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "reps/QOR3DLeafRep.h"
#include "reps/QORRepGeometry.h"
#include "shapes/QOR3DCanonicalMeshBuilders.h"
#include "shapes/QORShapeDrawing.h"

QORImplementClass(QOR3DCuboidRep, QOR3DRep);

using namespace QORShapeDrawing;
using Utils = vImplDrawableUtils;

// The mask is fixed for life, so each later BuildFaces fills the same slots.
QOR3DCuboidRep::QOR3DCuboidRep(const QORMathPointf& corner, const QORMathVectorf& u, const QORMathVectorf& v,
                               const QORMathVectorf& w, int mask)
    : _corner(corner), _edges{u, v, w}, _mask(mask) {
  SetType(*this, QORTypeVolume);
  BuildFaces();
}

// The draw information goes while the primitives still exist, as members are destroyed after this
// body.
QOR3DCuboidRep::~QOR3DCuboidRep() {
  ClearDrawInformation();
}

QOR3DCuboidRep* QOR3DCuboidRep::CreateRep(const QORMathPointf& corner, const QORMathVectorf& u,
                                          const QORMathVectorf& v, const QORMathVectorf& w, int color) {
  // One test of the opposite corner covers all four arguments, since an infinity or NaN in any of
  // them survives the sum. It also refuses finite numbers whose sum overflows a float, such as
  // 3e38 and 3e38.
  if (!QOR3DCanonical::IsFinite(QORMathPoint(corner + u + v + w))) return nullptr;
  auto* const rep = new QOR3DCuboidRep(corner, u, v, w, AllSides);
  if (!rep) return nullptr;
  rep->SetColor(static_cast<unsigned>(color));
  vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
  return rep;
}

QOR3DCuboidRep* QOR3DCuboidRep::CreateRep(int mask) {
  auto* const rep = new QOR3DCuboidRep({-1, -1, -1}, {2, 0, 0}, {0, 2, 0}, {0, 0, 2}, mask);
  if (rep) vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
  return rep;
}

void QOR3DCuboidRep::Modify(const QORMathPointf& corner) {
  Modify(corner, _edges[0], _edges[1], _edges[2]);
}

void QOR3DCuboidRep::Modify(const QORMathPointf& corner, const QORMathVectorf& u, const QORMathVectorf& v,
                            const QORMathVectorf& w) {
  if (!QOR3DCanonical::IsFinite(QORMathPoint(corner + u + v + w))) return;
  // The draw information is dropped before the shape changes, and the change is told only when the
  // new primitives are in place.
  ClearDrawInformation();
  _corner = corner;
  _edges[0] = u, _edges[1] = v, _edges[2] = w;
  BuildFaces();
  QORTellChange(*this, QORChange::Primitives);
}

// The order of a and b makes a ^ b point outwards when u, v and w are right-handed. Side 0 gets w
// and v, whose product points against u; side 3 starts at the far corner with -v and -w, whose
// product points along u.
QOR3DCuboidRep::Side QOR3DCuboidRep::GetSide(int side) const {
  const QORMathVectorf &next = _edges[(side + 1) % 3], &last = _edges[(side + 2) % 3];
  if (side < 3) return {_corner, last, next};
  return {_corner + _edges[0] + _edges[1] + _edges[2], -next, -last};
}

// The diagonals of a skew box differ.
void QOR3DCuboidRep::SetSphere() {
  const QORMathVectorf diagonal = _edges[0] + _edges[1] + _edges[2];
  // All four diagonals cross in the middle, so half the longest is the radius. For (1,0,0),
  // (-1,1,0) and (0,0,1) the first diagonal measures 1.41, but the one less twice u measures 2.45,
  // hence a radius of 1.22.
  float longest = diagonal.Norm();
  for (const QORMathVectorf& edge : _edges) longest = std::max(longest, (diagonal - edge * 2).Norm());
  QOR3DRep::SetBoundingElement({_corner + diagonal / 2, longest / 2});
}

void QOR3DCuboidRep::BuildFaces() {
  SetSphere();
  for (int side = 0, count = 0; side < SideCount; ++side) {
    // A side that the mask leaves out takes no slot: with sides 0 and 2 alone, side 2 is in
    // _faces[1].
    if (!(_mask & 1 << side)) continue;
    const auto [origin, a, b] = GetSide(side);
    const QORMathPointf points[] = {origin, origin + a, origin + b, origin + a + b};
    const QORMathDirectionf normal(a ^ b);
    // Offsets into the twelve floats of the points, which must therefore lie without padding. The
    // arrays are local, hence QORCopyArrays below.
    const int strip[] = {0, 3, 6, 9}, length = 4;
    _faces[count++].reset(new QOR3DPlanarFaceGP(&points[0].x, 12, &normal.x, nullptr, 0, strip, 1, &length,
                                                nullptr, 0, nullptr, nullptr, 3, QORCopyArrays, nullptr,
                                                nullptr));
  }
  for (int i = 0; i < EdgeCount; ++i) {
    const int along = i / 4;
    const QORMathPointf start =
        _corner + _edges[(along + 2) % 3] * (i / 2 % 2) + _edges[(along + 1) % 3] * (i % 2);
    const QORMathPointf ends[] = {start, start + _edges[along]};
    _lines[i].reset(new QOR3DLineGP(&ends[0].x, 2, QORCopyPoints, QORLineSegments));
  }
}

int QOR3DCuboidRep::GetNumberOfElt(int kind) const {
  // The bits of the edges are masked off, or they would count as sides.
  return kind == Faces   ? std::popcount(static_cast<unsigned>(_mask & AllSides))
         : kind == Edges ? EdgeCount
                         : 0;
}

QORGraphicPrimitive* QOR3DCuboidRep::GetElement(int kind, int index) const {
  return index >= 0 && index < GetNumberOfElt(kind) ? (kind == Faces ? _faces[index] : _lines[index]).get()
                                                    : nullptr;
}

QORGraphicPrimitive* QOR3DCuboidRep::GetGeomElement(int index) {
  // Lines start at 6 however many sides there are. With two sides, 2 to 5 give null.
  return index < SideCount ? GetElement(Faces, index) : GetElement(Edges, index - SideCount);
}

int QOR3DCuboidRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  // Null is refused at once, as it would match the gap that a missing side leaves. What isn't
  // found ends at -1 too.
  int index = gp ? SideCount + EdgeCount - 1 : -1;
  while (index >= 0 && GetGeomElement(index) != gp) --index;
  return index;
}

std::vector<QORGraphicPrimitive*> QOR3DCuboidRep::GetShownElements() const {
  std::vector<QORGraphicPrimitive*> shown;
  for (const auto& face : _faces) {
    if (face) shown.push_back(face.get());
  }
  for (int i = 0; i < EdgeCount; ++i) {
    if (_lines[i] && ShowsEdge(_mask, i)) shown.push_back(_lines[i].get());
  }
  return shown;
}

void QOR3DCuboidRep::ListGeometry(QORRepGeometry& geometry) {
  for (QORGraphicPrimitive* const gp : GetShownElements())
    geometry.Add(QORHold(gp), QORSysDynamicCast<QOR3DLineGP>(gp) ? GetLookOfLines() : GetRepGAS());
}

void QOR3DCuboidRep::UpdateTextureCoordinates(QORMappingOperator* mapping) {
  QORGraphicPrimitive* faces[SideCount];
  // Slots without a side stay null in this array, and lines take no part in the mapping.
  std::ranges::transform(_faces, faces, [](const auto& face) { return face.get(); });
  MapPrimitives(mapping, faces);
}

vDrawInformation* QOR3DCuboidRep::GetDrawInformation() {
  return vImplDrawableUtils::NeedDrawInformation(*this);
}

// Whether a clipping box takes away every side and edge.
bool QOR3DCuboidRep::IsClippedAway(QORRender& render) const {
  // A box whose mask shows nothing counts as clipped away as soon as there is a clipping box.
  return QORHasClippingBox(render) && std::ranges::none_of(GetShownElements(), [&](QORGraphicPrimitive* gp) {
           return gp->DetailCulling(&render);
         });
}

// The side bits of mask must be those of _mask or none at all, because next finds the slots by
// counting them.
void QOR3DCuboidRep::DrawShading_Legacy(QORRender& render, int inside, int mask) {
  if (!(inside ? render.IsDrawable(GetRepGAS(), *this, GetGraphicMaterial())
               : render.IsDrawable(GetRepGAS(), GetBoundingElement(), *this, GetGraphicMaterial())))
    return;
  float scale = 1;
  render.GetToleranceScale(scale);
  const double longest = std::max({_edges[0].Norm(), _edges[1].Norm(), _edges[2].Norm()});
  // A side is left out when one of the edges that span it is no longer than this share of the
  // longest edge. A plate with hardly any w still draws sides 2 and 5, and a box of size zero
  // draws none.
  const double least = scale * QORGetDefaultTolerance().GetEpsilon() * longest;
  const bool showsSides = render.IsDrawable(GetRepGAS());
  for (int side = 0, next = 0; showsSides && side < SideCount; ++side) {
    if (!(mask & 1 << side)) continue;
    // Counted on even when the side isn't drawn, or the later sides would take the wrong face.
    QORGraphicPrimitive* const face = _faces[next++].get();
    if (face && _edges[(side + 1) % 3].Norm() > least && _edges[(side + 2) % 3].Norm() > least)
      face->Draw(render);
  }
  if (!(mask & AllEdges) || !render.IsDrawable(GetLookOfLines())) return;
  for (int i = 0; i < EdgeCount; ++i) {
    if (_lines[i] && ShowsEdge(mask, i)) _lines[i]->Draw(render);
  }
}

QORGraphicAttributeSet QOR3DCuboidRep::GetLookOfLines() const {
  QORGraphicAttributeSet look(GetRepGAS().GetFirstWord(), GetRepGAS().GetSecondWord() | 0xFF);
  look.SetType(QORTypeEdge);
  look.SetTransparentMode(0);
  return look;
}

void QOR3DCuboidRep::DrawShading(QORRender& render, int inside) {
  if (!render.ViewMode(QORViewAnyBits) || QORSGDrawShadingOverride(this, &render, inside, nullptr) ||
      IsClippedAway(render))
    return;
  // A render that looks for outlines wants to see the sides.
  const vDrawInformation* const info =
      render.ViewMode(QORViewOutlines) ? nullptr : FindDrawLists(render, *this);
  if (!info) return DrawShading_Legacy(render, inside, _mask);
  Utils::ForEachDraw(render, *info, 0, [&](const DrawRecord& draw, const Utils::Look& look) {
    // Lines and sides have looks of their own, so one may be drawn where the other isn't.
    if (render.IsDrawable(vDrawableSemantic::IsLines(draw.kind) ? GetLookOfLines() : GetRepGAS()))
      Utils::PushDraw(render, *info, draw, look);
  });
}

void QOR3DCuboidRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (IsFiltered()) return;
  const bool furtive = path.GetFurtive(), isSurface = !furtive && GetRepGAS().GetType() >= QORTypeSkin;
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context)) {
    // Sides and edges are drawn in two passes because the element type has to change between them.
    // A furtive path skips the sides and draws all twelve edges, whatever the mask shows.
    if (furtive || isSurface) render.InheritElementType(furtive ? QORVizFurtiveEdges : QORVizVolumes, 1);
    if (!QORSGDrawShadingOverride(this, &render, inside, nullptr) && !IsClippedAway(render)) {
      if (!furtive) DrawShading_Legacy(render, inside, _mask & AllSides);
      if (isSurface) render.InheritElementType(QORVizEdges, 1);  // after those that they mark
      DrawShading_Legacy(render, inside, furtive ? int{AllEdges} : _mask & AllEdges);
    }
  }
  // Called even when DrawRepresentation returned false, and the element type is reset in either
  // case, so that nothing drawn later inherits it.
  render.EndDrawRepresentation(*this, context);
  render.InheritElementType(QORBodyLook::AnyElement, 1);
}
