/*
 * Joins adjoining triangles into one ring of vertices and cuts the ring up again by ears, in the
 * plane or in space. MergeGroups sorts triangles by their walls, and MergeTriangles grows a
 * polygon from each group until nothing more adjoins, then triangulates it. Vertices are compared
 * by address, so equal places held by different vertices don't connect. The normal of the ring
 * decides what counts as inside, for adding triangles as well as for finding ears.
 */
#include "sections/QORVisSectionPolygon.h"

namespace {

QORMathPoint PlaceOf(const QORVisPolyhedronVertex* vertex) {
  return vertex->GetVertex();
}

QORMathPoint PlaceOf(const QORVisTriangle2DVertex* vertex) {
  return {vertex->GetX(), vertex->GetY(), 0};
}

QORMathVector NormalOf(const auto* a, const auto* b, const auto* c) {
  return (PlaceOf(b) - PlaceOf(a)) ^ (PlaceOf(c) - PlaceOf(a));
}

double AreaOf(const auto& triangles) {
  double area = 0;
  for (const auto* const triangle : triangles) area += triangle->GetArea();
  return area;
}

}  // namespace

template <class Triangle>
bool QORVisSectionPolygon<Triangle>::AddTriangle(const Triangle& triangle) {
  const auto corner = [&](int index) { return triangle.GetVertex(index % 3); };
  if (!corner(0) || !corner(1) || !corner(2)) return false;
  if (_ring.IsEmpty()) {
    _ring.AppendAll(std::array{corner(0), corner(1), corner(2)});
    _normal = NormalOf(corner(0), corner(1), corner(2));
    return true;
  }
  for (int i = 0; i < _ring.Size(); ++i) {
    if (_ring[i] != corner(0) && _ring[i] != corner(1) && _ring[i] != corner(2)) continue;
    for (int k = 0; k < 3; ++k) {
      // The pairs are sorted, so the edge matches whichever way the triangle runs.
      if (std::minmax({At(i), At(i + 1)}) != std::minmax({corner(k), corner(k + 1)})) continue;
      const QORMathVector normal = NormalOf(At(i), corner(k + 2), At(i + 1));
      if (normal * _normal < 0) continue;  // it lies on the inner side of this edge
      if (normal.SquareNorm() > _normal.SquareNorm()) _normal = normal;
      // After the last vertex this appends, which is right for the edge that closes the ring.
      _ring.Insert(i + 1, corner(k + 2));
      RemoveSpikes();
      return true;
    }
  }
  return false;
}

// A triangle that fills a notch repeats a vertex. Adding A, B, C at edge A-B of the ring A, B, C,
// D gives A, C, B, C, D; B goes as the tip of a spike, then the double C, and A, C, D is left.
// Each removal can create another spike further back, so the search starts again.
template <class Triangle>
void QORVisSectionPolygon<Triangle>::RemoveSpikes() {
  for (int i = 0; i < _ring.Size() && _ring.Size() > 3; ++i) {
    if (At(i) != At(i + 1) && At(i) != At(i + 2)) continue;
    _ring.RemoveAt((i + 1) % _ring.Size());
    i = -1;
  }
}

template <class Triangle>
void QORVisSectionPolygon<Triangle>::Simplify() {
  RemoveSpikes();
  for (int i = 0; i < _ring.Size() && _ring.Size() > 3; ++i) {
    const QORMathPoint middle = PlaceOf(At(i + 1));
    if (!(middle - PlaceOf(At(i))).IsParallel(PlaceOf(At(i + 2)) - middle)) continue;
    _ring.RemoveAt((i + 1) % _ring.Size());
    i = -1;
  }
}

template <class Triangle>
double QORVisSectionPolygon<Triangle>::Turn(const Vertex* a, const Vertex* b, const Vertex* c) const {
  return NormalOf(a, b, c) * _normal;
}

// Other vertices on the border of the triangle also forbid the ear. The corners are excluded by
// address, since a ring around a hole may pass the same vertex twice.
template <class Triangle>
bool QORVisSectionPolygon<Triangle>::IsEar(int index) const {
  const Vertex *const a = At(index), *const b = At(index + 1), *const c = At(index + 2);
  return Turn(a, b, c) > 0 && std::ranges::none_of(_ring, [&](const Vertex* p) {
           return p != a && p != b && p != c && Turn(a, b, p) >= 0 && Turn(b, c, p) >= 0 &&
                  Turn(c, a, p) >= 0;
         });
}

// Ends after a full round without an ear. What is left of the ring is then dropped although the
// result is S_OK, so a caller that needs the whole area has to compare it, as MergeTriangles does.
template <class Triangle>
HRESULT QORVisSectionPolygon<Triangle>::Triangulate(Triangles& triangles) {
  if (_ring.Size() < 3) return E_FAIL;
  Simplify();
  for (int i = 0, failures = 0; _ring.Size() >= 3 && failures < _ring.Size(); i = (i + 1) % _ring.Size()) {
    ++failures;
    if (!IsEar(i)) continue;
    Triangle* const ear = triangles.Adopt(new Triangle(At(i), At(i + 1), At(i + 2)));
    if constexpr (requires { ear->GetFullNormal(); }) ear->SetFullNormal(_normal);
    _ring.RemoveAt((i + 1) % _ring.Size());
    Simplify();
    failures = 0;
  }
  _ring.Empty();
  return S_OK;
}

// Outline by outline. One that cannot be cut up again without loss keeps the triangles that it had, and so do
// large groups: the time would grow faster than they do.
template <class Triangle>
void QORVisSectionPolygon<Triangle>::MergeTriangles(std::vector<Triangle*> group, Triangles& merged) {
  constexpr double SameArea = 1e-6;
  constexpr size_t MostToMerge = 300;
  if (group.size() > MostToMerge) return merged.AppendAll(group);
  while (!group.empty()) {
    QORVisSectionPolygon polygon;
    Triangles taken, made;
    const auto take = [&](Triangle* triangle) {
      return polygon.AddTriangle(*triangle) && (taken.Append(triangle), true);
    };
    while (std::erase_if(group, take) > 0) continue;
    // Happens when the remaining triangles lack a vertex. The group would never shrink, and the
    // loop never end.
    if (taken.IsEmpty()) return;
    polygon.Triangulate(made);
    for (Triangle* const triangle : made) triangle->SetGeomAndSectionNum(taken[0]);
    merged.AppendAll(std::abs(AreaOf(made) - AreaOf(taken)) <= SameArea * AreaOf(taken) ? made : taken);
  }
}

template <class Triangle>
auto QORVisSectionPolygon<Triangle>::MergeGroups(const Triangles& triangles) -> Triangles {
  std::map<std::remove_cvref_t<decltype(triangles[0]->GetSections())>, std::vector<Triangle*>> groups;
  for (Triangle* const triangle : triangles) groups[triangle->GetSections()].push_back(triangle);
  Triangles merged;
  // The first triangle of a group hands over the whole group and leaves it empty for the later
  // ones. The result thus follows the order of the input and not that of the map's keys.
  for (const Triangle* const triangle : triangles)
    MergeTriangles(std::exchange(groups[triangle->GetSections()], {}), merged);
  return merged;
}

// The templates are defined here and not in the header, so a further triangle type needs its own
// line.
template class QORVisSectionPolygon<QORVisTriangle2D>;
template class QORVisSectionPolygon<QORVisTriangle3D>;

// A vertex on the plane is kept and makes no crossing, as the product is 0. If all lie beyond it,
// the ring ends empty and Triangulate answers E_FAIL.
void QORVisSectionPolygon3D::CutWithPlane(const QORMathVector& normal, double offset,
                                          Intersections& intersections) {
  const auto height = [&](const Vertex* vertex) {
    return normal * QORMathVector(vertex->GetVertex()) + offset;
  };
  QORVisHeldList<const Vertex> kept;
  for (int i = 0; i < _ring.Size(); ++i) {
    const Vertex *inner = _ring[i], *outer = _ring[(i + 1) % _ring.Size()];
    if (height(inner) <= 0) kept.Append(inner);
    if (!(height(inner) * height(outer) < 0)) continue;
    // Neighbours run along a common edge in opposite directions; sorted by side, both find the
    // same entry.
    if (height(inner) > 0) std::swap(inner, outer);
    // The entry holds the ends too, so that no other vertex gets their addresses.
    QORVisHeldList<const Vertex>& entry = intersections[{inner, outer}];
    if (entry.IsEmpty()) {
      // Heights of -1 and 3 give -1 / -4, a quarter of the way from inner to outer.
      const double fraction = height(inner) / (height(inner) - height(outer));
      entry.Adopt(new Vertex(inner->GetVertex() + (outer->GetVertex() - inner->GetVertex()) * fraction));
      entry.AppendAll(std::array{inner, outer});
    }
    kept.Append(entry[0]);
  }
  _ring = std::move(kept);
}
