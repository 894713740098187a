/*
 * Free functions on reps, faces, viewers and strings. The two functions for bounds run through
 * ValidBounds, which goes down the children, asks IsRepValid before it measures a rep and
 * remembers its results for the length of one call. Compare2Faces reads both faces through
 * Corners, which holds their arrays until it is destroyed. The one thing kept between calls is the
 * viewer hook, which one function stores and another calls.
 */
#include "meshtools/QORRepServices.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <numeric>
#include <string>
#include <unordered_map>
#include <utility>

#include "Math/QORMathTransformation.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "graph/QORBagNesting.h"
#include "graph/QORSceneWalk.h"
#include "primitives/QOR3DBoundingGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "twod/QOR2DBagRep.h"

namespace {

// Only bits that are set can refuse: with 0, both empty and infinite bounds pass.
bool IsRefused(const QORBoundingElement& bounds, int refusals) {
  return ((refusals & QORRefuseEmpty) && bounds.IsEmpty()) ||
         ((refusals & QORRefuseInfinite) && bounds.IsInfinite());
}

// The bounds of valid content, kept for reps that are met again.
class ValidBounds {
 public:
  explicit ValidBounds(int refusals) : _refusals(refusals) {}

  template <class Bounds, class Rep>
  Bounds Get(Rep* rep) {
    const QORBagNesting nesting;
    // Validity is asked before the map, so a refused rep gets no entry and is tested again
    // whenever it is met.
    if (nesting.IsTooDeep() || !IsRepValid(rep, _refusals)) return {};
    // The argument is a mere tag that picks the map by its type. A 2D rep thus never finds a
    // sphere.
    auto& known = Known(Bounds());
    if (const auto found = known.find(rep); found != known.end()) return found->second;
    // Measure comes back to Get for the children and may add to this same map, which can
    // invalidate the iterator from the search. The reference to the map stays good, so the result
    // is stored through that.
    const Bounds bounds = Measure<Bounds>(*rep);
    return known[rep] = bounds;
  }

 private:
  std::unordered_map<QORRep*, QOR3DBoundingSphere>& Known(const QOR3DBoundingSphere&) { return _spheres; }
  std::unordered_map<QORRep*, QOR2DBoundingBox>& Known(const QOR2DBoundingBox&) { return _boxes; }

  // Takes bounds from the rep's own space to that of its parent. Measure calls it after joining
  // the children, whose bounds are in the rep's space by then.
  static void Place(QOR3DRep& rep, QOR3DBoundingSphere& sphere) {
    if (const QOR4x4Matrix* const placement = rep.GetPlacement()) sphere *= *placement;
  }
  static void Place(QOR2DRep& rep, QOR2DBoundingBox& box) {
    const auto* const bag = QORSysDynamicCast<QOR2DBagRep>(&rep);
    if (bag && bag->GetMatrix()) box *= *bag->GetMatrix();
  }
  static void Add(QOR3DBoundingSphere& sphere, const QOR2DBoundingBox& flat) {
    if (flat.HasVolume()) sphere += QOR3DBoundingSphere(flat);
  }
  static void Add(QOR2DBoundingBox& box, const QOR2DBoundingBox& flat) { box += flat; }

  template <class Bounds>
  Bounds Measure(auto& rep) {
    list<QORRep> children;
    {
      // The object is needed only while the children are fetched. They are copied out so that the
      // recursion, which makes its own, runs after this one has ended.
      const QORAllSemanticLevels levels;
      const list<QORRep>* const all = rep.GetChildren();
      // Without a list of children the rep's own bounds are the answer, and Place isn't applied to
      // them. An empty list goes on and ends at the test for volume below.
      if (!all) return rep.GetBoundingElement();
      children = *all;
    }
    Bounds bounds;
    bounds.SetEmpty();
    QOR2DBoundingBox flat;
    flat.SetEmpty();
    for (QORRep* const child : children) {
      if (auto* const child2D = QORSysDynamicCast<QOR2DRep>(child)) {
        // Flat children are gathered apart from the others and joined once, after the loop. For a
        // sphere this makes one conversion of the common box in place of one for each child.
        flat += Get<QOR2DBoundingBox>(child2D);
      } else if constexpr (std::is_same_v<Bounds, QOR3DBoundingSphere>) {
        if (child->IsA3DRep()) bounds += Get<QOR3DBoundingSphere>(static_cast<QOR3DRep*>(child));
      }
    }
    Add(bounds, flat);
    if (!bounds.HasVolume()) return {};
    Place(rep, bounds);
    return bounds;
  }

  const int _refusals;
  std::unordered_map<QORRep*, QOR3DBoundingSphere> _spheres;
  std::unordered_map<QORRep*, QOR2DBoundingBox> _boxes;
};

// A face's corners in the order of its triangles, strips and fans.
class Corners {
 public:
  // The face either lends its arrays or allocates them, and _allocated tells which. The destructor
  // clears only allocated ones, and copying is forbidden since two objects would clear the same
  // arrays.
  explicit Corners(const QOR3DBoundingGP& face) {
    face.GetReadOnly(&_allocated, &_vertices, &_vertexFloats, &_normals, &_normalFloats, &_indices[0],
                     &_counts[0], &_indices[1], &_counts[1], &_lengths[0], &_indices[2], &_counts[2],
                     &_lengths[1], nullptr, nullptr, nullptr);
  }
  Corners(const Corners&) = delete;
  Corners& operator=(const Corners&) = delete;
  ~Corners() {
    if (_allocated)
      QOR3DBoundingGP::Clear(&_allocated, &_vertices, &_vertexFloats, &_normals, &_normalFloats, &_indices[0],
                             &_counts[0], &_indices[1], &_counts[1], &_lengths[0], &_indices[2], &_counts[2],
                             &_lengths[1]);
  }

  int CountDifferences(const Corners& other) const {
    // Other counts add 1 in all, however many of the three differ. After that only places that
    // both faces have are compared: 2 triangles against 3, with the first two alike, give 1, not
    // 4.
    int differences = !std::ranges::equal(_counts, other._counts);
    for (int section = 0; section < 3; ++section) {
      const int count = std::min(GetIndexCount(section), other.GetIndexCount(section));
      for (int i = 0; i < count; ++i) {
        const float *const a = At(section, i), *const b = other.At(section, i);
        // Coordinates must match exactly. Two bad indices count as equal, a bad one against a good
        // one as a difference. Order matters too: the same triangle begun at another corner
        // differs in all three places if its corners are distinct.
        differences += a && b ? !std::equal(a, a + 3, b) : a != b;
      }
    }
    return differences;
  }

 private:
  int GetIndexCount(int section) const {
    // Triangles have three indices each; strips and fans have the sum of their lengths, so 4 and 5
    // make 9.
    if (section == 0) return 3 * _counts[0];
    const int* const lengths = _lengths[section - 1];
    return lengths ? std::reduce(lengths, lengths + _counts[section]) : 0;
  }
  // Null for an index that names no vertex.
  const float* At(int section, int i) const {
    // An index is an offset into the floats, not the number of a vertex: 6 means the third vertex.
    // With 9 floats, 6 reads up to 8 and is accepted, while 7 would run past the end.
    const int offset = _indices[section][i];
    return offset >= 0 && offset + 2 < _vertexFloats ? _vertices + offset : nullptr;
  }

  int _allocated = 0, _vertexFloats = 0, _normalFloats = 0, _counts[3] = {};
  const float *_vertices = nullptr, *_normals = nullptr;
  const int *_indices[3] = {}, *_lengths[2] = {};
};

// Atomic, so one thread may register the hook while another asks for it. constinit has it ready
// before any dynamic initialization runs.
constinit std::atomic<QORVizViewer* (*)(QORViewer*)> s_viewerAccess{nullptr};

}  // namespace

int IsRepValid(QORRep* rep, int refusals) {
  if (!rep || rep->IsHidden()) return 0;
  if (!rep->IsA3DRep()) {
    auto* const rep2D = QORSysDynamicCast<QOR2DRep>(rep);
    // For 2D reps only the bits for empty and infinite matter. A rep that is neither 3D nor 2D has
    // no bounds to test here and counts as valid.
    return !rep2D || !IsRefused(rep2D->GetBoundingElement(), refusals);
  }
  const QOR3DBoundingSphere& sphere = static_cast<QOR3DRep*>(rep)->GetBoundingElement();
  return !IsRefused(sphere, refusals) && !((refusals & QORRefuseWithoutRadius) && sphere.GetRadius() == 0) &&
         !((refusals & QORRefuseCompass) && rep->IsAKindOf("QORAfr3DCompassBagRep")) &&
         !((refusals & QORRefuseReferent) && rep->IsAKindOf("QORBrisformReferent3DBagRep"));
}

QOR3DBoundingSphere GetBoundingSphere(QOR3DRep* rep, int refusals) {
  // A new ValidBounds for each call means that changes to the scene show in the next one, and that
  // results for different refusals never mix.
  return ValidBounds(refusals).Get<QOR3DBoundingSphere>(rep);
}

QOR2DBoundingBox QORGet2DBoundingBox(QOR2DRep* rep, int refusals) {
  return ValidBounds(refusals).Get<QOR2DBoundingBox>(rep);
}

HRESULT ComputeBoundingBoxFromRep(QORSupport& support, QORRep& rep, QORMathPointf& min, QORMathPointf& max) {
  QOR3DBoundingBoxRender render(support, QORMathTransformation(), QOR3DBoundingBoxRender::BoxOnly, false);
  // The rep draws itself into a render that gathers a box. S_OK comes back whatever was drawn, so
  // it doesn't tell whether there was anything.
  rep.Draw(render, 0);
  render.GetBoundingBox(min, max);
  return S_OK;
}

HRESULT QORVisGetLayerFilter(const QORRep* rep, unsigned char filter[]) {
  const auto* const bag = QORSysDynamicCast<QOR3DFilterBagRep>(rep);
  return bag ? bag->GetLayerFilter(filter) : E_FAIL;
}

HRESULT QORVisSetSemanticFilter(QORRep* rep, unsigned char type, unsigned filtered) {
  QORVisitEachRepOnce(rep, [=](QORRep& next) {
    const auto* const bag = QORSysDynamicCast<QOR3DSemanticBagRep>(&next);
    if (bag && bag->GetType() == type) next.SetFiltered(filtered);
    // True keeps the visit going, since further bags may be of this type.
    return true;
  });
  return S_OK;
}

int Compare2Faces(QOR3DBoundingGP* a, QOR3DBoundingGP* b) {
  return a && b ? Corners(*a).CountDifferences(Corners(*b)) : -1;
}

int QORVizSetViewerAccessFunc(QORVizViewer* (*hook)(QORViewer*)) {
  s_viewerAccess = hook;
  return 0;
}

QORVizViewer* QORVizGetVizViewer(QORViewer* viewer) {
  // Loaded once, so the pointer that is tested is the one that is called, even if the hook is
  // replaced in between.
  const auto hook = s_viewerAccess.load();
  return hook ? hook(viewer) : nullptr;
}

char16_t* ConvertCharPtrToUnicode(const char* text) {
  // The extra place is for the terminating zero, which the transform copies like any other
  // character. The text must not be null.
  const size_t size = std::strlen(text) + 1;
  char16_t* const wide = new char16_t[size];
  // Where char is signed, 0xE9 would widen to 0xFFE9; by way of unsigned char it becomes 0x00E9.
  std::transform(text, text + size, wide, [](char c) { return static_cast<unsigned char>(c); });
  return wide;
}

char* ConvertUnicodeToCharPtr(const char16_t* text) {
  const size_t size = std::char_traits<char16_t>::length(text) + 1;
  char* const narrow = new char[size];
  std::transform(text, text + size, narrow, [](char16_t c) { return static_cast<char>(c); });
  return narrow;
}
