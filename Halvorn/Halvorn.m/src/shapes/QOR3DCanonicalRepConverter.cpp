/*
 * Turns cylinders and curved pipes into canonical shapes, and canonical shapes into surfacic
 * bodies. The first way measures the points of a primitive and picks the simplest shape that fits
 * within a tolerance: a cylinder or cone for two centres, else a torus or part of one, else a
 * curved pipe. The second way makes either one face from the whole mesh or a face for each one
 * that the topology iterator numbers. Both kinds of body get their faces before their edges and
 * end in HandOver, which sets the output, so it stays null after a failure.
 */
#include "shapes/QOR3DCanonicalRepConverter.h"

#include <cmath>

#include "mesh/QORBodyLook.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "sections/QORVisMeasurableGP.h"
#include "shapes/QOR3DCanonicalMeshBuilders.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCanonicalTopologyIterator.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "shapes/QOR3DCylinderGP.h"
#include "shapes/QOR3DCylinderRep.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using Point = QORMathPoint;
using Unit = QORMathDirection;

// To canonical shapes.

HRESULT Recognize(QOR3DCylinderGP* gp, QOR3DCanonicalRep*& shape) {
  float *points, *normals, axis[3], unitAxis[3];
  int count = 0;
  if (gp) gp->Get(&points, &count, &normals, axis, unitAxis);
  if (count < 3) return E_FAIL;
  // The centre is the mean of the ring's points, which holds where they are spread evenly:
  // (1,0,0), (0,1,0), (-1,0,0) and (0,-1,0) give the origin and radius 1. The axis that isn't of
  // unit length is used below, as it also carries the height.
  QORMathVector sum;
  for (int i = 0; i < count; ++i) sum += QORMathVector(points + 3 * i);
  const Point base(sum / count);
  shape =
      QOR3DCanonicalCylinderRep::CreateRep(base, base + QORMathVector(axis), base.DistanceTo(Point(points)));
  return S_OK;
}

QOR3DCanonicalRep* MakeStraight(const std::vector<Point>& ends, double first, double second,
                                double tolerance) {
  // With a tolerance of 0.01, radii 5 and 5.005 make a cylinder of radius 5, while 5 and 0.004
  // make a cone. Its small radius becomes exactly 0, which AttachMeasurableGeometry tests for.
  if (std::abs(first - second) < tolerance)
    return QOR3DCanonicalCylinderRep::CreateRep(ends[0], ends[1], first);
  return QOR3DCanonicalConeRep::CreateRep(ends[0], ends[1], first < tolerance ? 0 : first,
                                          second < tolerance ? 0 : second);
}

// The mean of the circles through each three neighbours, if they all agree.
bool FindCircle(const std::vector<Point>& line, double tolerance, Point& center, double& radius) {
  ComputeCircleThroughThreePoints(line[0], line[1], line[2], center, radius);
  for (size_t i = 3; i < line.size(); ++i) {
    Point otherCenter;
    double otherRadius;
    ComputeCircleThroughThreePoints(line[i - 2], line[i - 1], line[i], otherCenter, otherRadius);
    // Compares with the mean so far, not with the first circle. The negation also rejects NaN,
    // which comes from points on one line. At i = 3 the second circle joins the mean with weight
    // 1/2, at i = 4 the third with 1/3.
    if (!(otherCenter.DistanceTo(center) + std::abs(otherRadius - radius) <= tolerance)) return false;
    center += (otherCenter - center) / (i - 1.);
    radius += (otherRadius - radius) / (i - 1.);
  }
  return true;
}

// False unless the line is a whole circle or at most half of one.
bool MakeTorus(const std::vector<Point>& line, double pipeRadius, double tolerance,
               QOR3DCanonicalRep*& shape) {
  Point center;
  double radius;
  // Four points give two circles, the fewest that can disagree; three would fit a circle whatever
  // their shape.
  if (line.size() < 4 || !FindCircle(line, tolerance, center, radius)) return false;
  // The second point decides the side of the normal, so that the arc runs from u towards v. Each
  // direction uses those before it, so their order matters.
  const Unit u(center, line[0]), normal(u ^ Unit(center, line[1])), v(normal ^ u), end(center, line.back());
  if (line[0].DistanceTo(line.back()) <= tolerance) {
    shape = QOR3DCanonicalTorusRep::CreateRep(center, normal, pipeRadius, radius);
    return true;
  }
  // The end of a half circle may lie just beyond.
  if (end * v * radius < -tolerance) return false;
  // The angle between two directions doesn't tell which way the arc turned, so 270 degrees would
  // come out as 90. The test above therefore refuses ends below the diameter along u.
  shape =
      QOR3DCanonicalPartialTorusRep::CreateRep({center, u, v, normal}, pipeRadius, radius, end.GetAngleTo(u));
  return true;
}

HRESULT Recognize(QOR3DCurvedPipeGP* gp, double tolerance, QOR3DCanonicalRep*& shape) {
  float *centers, *rings, *startNormal, *endNormal, inverseRadius;
  int count = 0, ringSize;
  if (gp) gp->Get(&centers, &count, &rings, &ringSize, &startNormal, &endNormal, &inverseRadius);
  if (count < 2 || ringSize < 1 || !centers || !rings) return E_FAIL;
  std::vector<Point> line;
  for (int i = 0; i < count; ++i) line.emplace_back(centers + 3 * i);
  const double radius = 1. / inverseRadius;
  if (count == 2) {
    // Each end's radius is measured from the first point of its own ring, so the two may differ.
    // With 8 points a ring, the second ring starts at float 24.
    shape = MakeStraight(line, line[0].DistanceTo(Point(rings)),
                         line[1].DistanceTo(Point(rings + 3 * ringSize)), tolerance);
  } else if (!MakeTorus(line, radius, tolerance, shape)) {
    // A normal that points into the pipe is replaced by the direction of the end segment, not
    // flipped. For a pipe that starts along +x, outwards is -x, so a start normal of +x gives -x.
    const auto outwards = [](const Unit& normal, const Unit& segment) {
      return normal * segment < 0 ? segment : normal;
    };
    shape = QOR3DCanonicalCurvedPipeRep::CreateRep(
        line, radius, outwards(Unit(startNormal), Unit(line[1], line[0])),
        outwards(Unit(endNormal), Unit(line[count - 2], line.back())));
  }
  return S_OK;
}

// To bodies.

HRESULT AttachMeasurableGeometry(QOR3DCanonicalRep& shape, QORGraphicPrimitive* gp) {
  QORVisMeasurableGP measurable(gp);
  Point first, second;
  double radius, other;
  if (const auto* const sphere = QORSysDynamicCast<QOR3DCanonicalSphereRep>(&shape)) {
    sphere->GetCenter(first), sphere->GetRadius(radius);
    return measurable.SetSphere(first, radius);
  }
  if (const auto* const cylinder = QORSysDynamicCast<QOR3DCanonicalCylinderRep>(&shape)) {
    cylinder->GetPoints(first, second), cylinder->GetRadius(radius);
    return measurable.SetCylinder(first, second - first, radius);
  }
  if (const auto* const cone = QORSysDynamicCast<QOR3DCanonicalConeRep>(&shape)) {
    cone->GetPoints(first, second), cone->GetRadii(radius, other);
    // Half the angle at the tip: radius 5 and height 5 give 45 degrees. The second point is the
    // tip, hence the test that its radius is 0, and the axis runs from there to the base.
    const double degrees = std::atan2(radius, first.DistanceTo(second)) * 180 / std::numbers::pi;
    return other == 0 ? measurable.SetCone(second, first - second, degrees) : E_FAIL;
  }
  if (const auto* const torus = QORSysDynamicCast<QOR3DCanonicalTorusRep>(&shape)) {
    Unit normal;
    torus->GetRadii(other, radius);
    return FAILED(torus->GetTorusPlane(first, normal)) ? E_FAIL
                                                       : measurable.SetTorus(first, normal, radius, other);
  }
  return E_NOTIMPL;
}

std::vector<int> AsOffsets(std::span<const int> vertices) {
  std::vector<int> offsets(vertices.begin(), vertices.end());
  for (int& offset : offsets) offset *= 3;
  return offsets;
}

bool AddFace(QORSurfacicRep& body, QOR3DCanonicalRep& shape, QOR3DFaceGP* face) {
  // The first face carries the measurable geometry for the whole body. The result is ignored,
  // because shapes that have none still become bodies.
  if (body.GeomNumberOfFaces() == 0) AttachMeasurableGeometry(shape, face);
  return SUCCEEDED(
      body.AddGeomFace(face, QORAllocateAttributes(QORBodyLook::WithoutHighlights(shape.GetRepGAS()))));
}

void AddEdge(QORSurfacicRep& body, int face1, int face2, const int* vertices, int count) {
  // Looks the faces up by number, so they must have been added already. The temporary offsets last
  // until the constructor returns.
  body.AddGeomEdge(new QOR3DEdgeGP(body.GeomFace(face1), body.GeomFace(face2),
                                   AsOffsets({vertices, size_t(count)}).data(), count));
}

HRESULT HandOver(QORHolder<QORSurfacicRep> made, QOR3DCanonicalRep& shape, QORSurfacicRep*& body) {
  made->SetGraphicAttributeSet(shape.GetRepGAS());
  made->SetBoundingElement(shape.GetBoundingElement());
  // A sag of 0 means the usual one for a canonical shape; the body gets that as a number.
  made->SetGeomSag(shape.GeomSag() > 0 ? shape.GeomSag()
                                       : static_cast<float>(QOR3DCanonical::ComputeUsualSag()));
  body = made.release();
  return S_OK;
}

}  // namespace

HRESULT QOR3DCanonicalRepConverter::ConvertToCanonicalRep(QORRep& rep, QOR3DCanonicalRep*& shape) {
  shape = nullptr;
  HRESULT result = E_NOTIMPL;
  if (const auto* const cylinder = QORSysDynamicCast<QOR3DCylinderRep>(&rep))
    result = Recognize(cylinder->GeomCylinder(), shape);
  // The tolerance grows with the pipe: a bounding sphere of radius 500 allows 0.5.
  if (auto* const pipe = QORSysDynamicCast<QOR3DCurvedPipeRep>(&rep))
    result = Recognize(pipe->GeomCurvedPipe(), 0.001 * pipe->GetBoundingElement().GetRadius(), shape);
  if (!shape) return result;
  shape->SetGraphicAttributeSet(rep.GetRepGAS());
  // A shape exists here just if one of the two casts above succeeded, which is what permits this
  // cast.
  shape->SetGeomSag(static_cast<QOR3DTubeRep&>(rep).GeomSag());
  return result;
}

HRESULT QOR3DCanonicalRepConverter::ConvertToSurfacicRep(QOR3DCanonicalRep& shape, QORSurfacicRep*& body,
                                                         bool withEdges) {
  body = nullptr;
  QOR3DCanonical::Mesh* found = nullptr;
  const HRESULT result = shape.GetMesh(found);
  const QORHolder<QOR3DCanonical::Mesh> mesh(found);
  if (FAILED(result) || !mesh) return result;
  const auto& [vertices, normals, strips, stripLengths, edges, edgeLengths] = mesh->GetArrays();
  QORHolder<QORSurfacicRep> made(QORSurfacicRep::CreateRep());
  if (!made) return E_FAIL;
  // The arrays are copied, since the mesh may go when its holder releases it at the end.
  auto* const face = new QOR3DFaceGP(vertices.data(), static_cast<int>(vertices.size()), normals.data(),
                                     static_cast<int>(normals.size()), nullptr, 0, AsOffsets(strips).data(),
                                     static_cast<int>(stripLengths.size()), stripLengths.data(), nullptr, 0,
                                     nullptr, nullptr, 3, QORCopyArrays, nullptr, nullptr);
  if (!AddFace(*made, shape, face)) return E_FAIL;
  // The polylines lie one after another: with lengths 5 and 3 they start at 0 and 5. The step adds
  // the length of the edge just made before i moves on. Both sides of each edge are the one face,
  // 0.
  for (size_t i = 0, first = 0; withEdges && i < edgeLengths.size(); first += edgeLengths[i++])
    AddEdge(*made, 0, 0, edges.data() + first, edgeLengths[i]);
  return HandOver(std::move(made), shape, body);
}

HRESULT QOR3DCanonicalRepConverter::ConvertToSurfacicRepWithTopology(QOR3DCanonicalRep& shape,
                                                                     QORSurfacicRep*& body, bool withEdges) {
  body = nullptr;
  const QOR3DCanonicalTopologyIterator topology(shape, VizPrimitiveCacheNone);
  const QORHolder<QORVizVertexBuffer> buffer(topology.GetVertexBuffer());
  QORHolder<QORSurfacicRep> made(QORSurfacicRep::CreateRep());
  if (!made || !buffer) return E_FAIL;
  for (int i = 0; i < topology.GetNbFaces(); ++i) {
    // The faces are made over one common buffer, which the body also receives below. They are
    // added in the iterator's order, so that the numbers from GetFacesOfEdge fit the body.
    if (!AddFace(*made, shape, new QOR3DFaceGP(buffer.get(), topology.GetFace(i, nullptr)))) return E_FAIL;
  }
  for (int i = 0; withEdges && i < topology.GetNbEdges(); ++i) {
    int count, face1, face2;
    const int* vertices;
    topology.GetEdge(i, count, vertices);
    topology.GetFacesOfEdge(i, face1, face2);
    AddEdge(*made, face1, face2, vertices, count);
  }
  made->SetVertexBuffer(buffer.get());
  return HandOver(std::move(made), shape, body);
}

HRESULT QOR3DCanonicalRepConverter::ConvertToSurfacicRepAccordingToSettings(int setting,
                                                                            QOR3DCanonicalRep& shape,
                                                                            QORSurfacicRep*& body) {
  body = nullptr;
  // The results of the conversions are dropped, because the body tells enough: it is null after a
  // failure and for a setting that isn't handled here.
  if (setting == OneFace) ConvertToSurfacicRep(shape, body, false);
  if (setting == FacesAndEdges || setting == Faces)
    ConvertToSurfacicRepWithTopology(shape, body, setting == FacesAndEdges);
  return body ? S_OK : E_FAIL;
}
