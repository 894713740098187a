/*
 * Picks faces with the ray through the middle of the window and answers with the normal there.
 * Faces, cylinders and curved pipes all end in PickTriangle3D: a face through the base class, the
 * tubes through a mesh that DoThePickingStuff hands to PickFace. A normal of the whole face goes
 * before the normals of the corners, and the plane of the triangle serves where neither can be
 * used.
 */
#include "picking/QORPickingNormalRender.h"

#include <utility>

#include "mesh/QORViz3DFace.h"
#include "picking/QORPickPathList.h"
#include "primitives/QORMeshArrays.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"

QORImplementClass(QORPickingNormalRender, QORPickingRender);

QORPickingNormalRender::QORPickingNormalRender(const QORSupport& support, float x, float y, float dx,
                                               float dy, QORPickPathList& hits)
    : QORPickingRender(support, x, y, dx, dy, hits) {
  // This has to follow the base constructor, which may have set a limit of its own. Each smooth
  // triangle stores a hit, so one curved face can fill a short list.
  hits.SetMaxPickLimit(QORPickPathList::NoPickLimit);
}

void QORPickingNormalRender::DrawQORViz3DFace(QORViz3DFace* face) {
  QORViz3DFaceView view;
  // Null when the face gives no view or has no single normal; PickTriangle3D then mixes the
  // normals of the corners.
  _faceNormal = face && face->GetView(view) ? view.normal : nullptr;
  QORPickingRender::DrawQORViz3DFace(face);
  // The pointer belongs to this face. Left set, it would give its normal to the tubes that are
  // tested next.
  _faceNormal = nullptr;
}

void QORPickingNormalRender::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  PickTube(gp);
}

void QORPickingNormalRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  PickTube(gp);
}

void QORPickingNormalRender::PickTube(const QOR3DTubeGP& gp) {
  const QORMeshOfPrimitive mesh(gp);
  DoThePickingStuff(mesh.vertices, mesh.normals, mesh.triangleCount, mesh.stripCount, mesh.fanCount,
                    mesh.triangles, mesh.strips, mesh.fans, mesh.stripLengths, mesh.fanLengths);
}

void QORPickingNormalRender::DoThePickingStuff(const float* vertices, const float* normals, int triangleCount,
                                               int stripCount, int fanCount, const int* triangles,
                                               const int* strips, const int* fans, const int* stripLengths,
                                               const int* fanLengths) {
  // Without normals a mesh isn't tested at all, not even against the planes of its triangles.
  if (!vertices || !normals) return;
  const auto toUnsigned = [](const int* array) { return reinterpret_cast<const unsigned*>(array); };
  QORViz3DFaceView view;
  view.indices[view.Triangles] = triangles;
  view.indices[view.Strips] = strips;
  view.indices[view.Fans] = fans;
  view.lengths[view.Strips] = toUnsigned(stripLengths);
  view.lengths[view.Fans] = toUnsigned(fanLengths);
  view.count[view.Triangles] = static_cast<unsigned>(triangleCount);
  view.count[view.Strips] = static_cast<unsigned>(stripCount);
  view.count[view.Fans] = static_cast<unsigned>(fanCount);
  PickFace({view, vertices, SIZE_MAX, normals});
}

// By how much of the corners b and c there is in the place.
QORMathVector QORPickingNormalRender::MixNormals(double u, double v) const {
  // The weights add up to 1: u = 0.25 and v = 0.5 leave 0.25 for the first corner. The sum of unit
  // normals is mostly shorter than 1, so the caller has to normalise it.
  const auto normal = [this](int corner) { return QORMathVector(_vertexNormals + _corners[corner]); };
  return normal(0) * (1 - u - v) + normal(1) * u + normal(2) * v;
}

int QORPickingNormalRender::PickTriangle3D(const float* a, const float* b, const float* c,
                                           const float* normal, int id) {
  if (const float* const flat = normal ? normal : _faceNormal)
    return QORPickingRender::PickTriangle3D(a, b, c, flat, id);
  if (!a || !b || !c || IsOnSheet()) return 0;
  const Trap& trap = GetTrap();
  QORMathPointf room[3];
  const float *const p = trap.Place(a, room[0]), *const q = trap.Place(b, room[1]),
                     *const r = trap.Place(c, room[2]);
  if (!trap.window.IsInsideTriangle(p, q, r)) return 0;
  const QORMathPoint corner(p);
  const QORMathVector ab = QORMathPoint(q) - corner, ac = QORMathPoint(r) - corner, plane = ab ^ ac;
  // Seen edge on, a triangle gives no reliable crossing with the ray.
  if (IsEdgeOn(plane)) return 0;
  const std::optional<Crossing> crossing = Intersect(trap._pickOrigin, trap._pickRay, corner, ab, ac);
  if (!crossing) return 0;
  const QORMathPoint hit = corner + ab * crossing->u + ac * crossing->v;
  float depth;
  if (!GetDepth(hit, depth) || !trap.clipping.Keeps(hit, corner, ab, ac, IsOfSolid())) return 0;

  const bool isMixed = _vertexNormals && !trap.flattening;
  // Below a flattening the triangle is tested where the matrix puts it, and the normals of its
  // corners don't fit there; its plane does.
  const QORMathVector across = isMixed ? MixNormals(crossing->u, crossing->v) : plane;
  SetPickPath(hit, QORMathDirectionf(QORMathDirection(across)), depth, 2, id);
  // Whoever wants one triangle only puts it into the list, and stops there.
  if (!isMixed || StopsAfterFirstPick()) return 1;
  // The hit is stored here, so the result is 0: nothing is left for the caller to add, and the
  // walk goes on to the next triangle.
  AddPickPath();
  return 0;
}
