/*
 * Owns the hits of a pick and puts them in the order in which they matter. Each pointer in the
 * list stands for one reference: adding takes it over, copying adds one, and what sorting or
 * filtering drops is released on the spot. SortGraphicAttributeSet adjusts depth, priority and
 * dimension of some hits, deals all of them out to four groups, sorts each group by keys of its
 * own and joins them again.
 */
#include "picking/QORPickPathList.h"

#include <algorithm>
#include <array>
#include <vector>

#include "geometry/MultipleSort.h"
#include "graph/QORRep.h"
#include "picking/QORPickPathAdjacency.h"
#include "picking/QORViewOrder.h"
#include "viewpoint/QORViewpoint.h"

namespace {

using Paths = std::vector<QORPickPath*>;
using Keys = std::array<float, 4>;

constexpr QORVizPickPathHiddenMode HiddenByOthers{1};

// Hits in drawings that have no depth.
bool IsFlat(const QORPickPath& path) {
  return path.GetPriority() >= -16 && path.GetPriority() <= -1;
}

bool IsDialog(const QORViewpoint* viewpoint) {
  return viewpoint && viewpoint->IsMainDialogViewpoint();
}
bool IsAxis(const QORViewpoint* viewpoint) {
  return viewpoint && viewpoint->IsV3DViewpoint();
}

// The attributes of the rep that was hit say how much it matters.
int GetLeafPriority(QORPickPath& path) {
  path.InitToLeafRep();
  const QORRep* const leaf = path.NextElement();
  return leaf ? static_cast<int>(leaf->GetRepGAS().GetPriority()) : 0;
}

// Answers the keys in the order of the paths. Equals stay as they were: what was drawn last comes first.
std::vector<Keys> Sort(Paths& paths, int keyCount, auto&& getKeys) {
  // Each path gets a row of its keys and, last, its index, which decides between equals. With
  // three keys a row has four values, so that of path 2 starts at 8. If places[8] is 0, this path
  // comes first, and its keys are now found at 0 to 2.
  const int size = keyCount + 1;
  std::vector<float> values;
  for (size_t i = 0; i < paths.size(); ++i) {
    const Keys keys = getKeys(*paths[i]);
    values.insert(values.end(), keys.begin(), keys.begin() + keyCount);
    values.push_back(static_cast<float>(i));
  }
  std::vector<int> places(values.size());
  MultipleSort(values.data(), size, static_cast<int>(values.size()), places.data());
  const Paths unsorted = paths;
  std::vector<Keys> sorted(paths.size());
  for (size_t i = 0; i < paths.size(); ++i) {
    const int place = places[i * size] / size;
    paths[place] = unsorted[i];
    std::copy_n(values.begin() + place * size, keyCount, sorted[place].begin());
  }
  return sorted;
}

void SortByDepth(Paths& paths, QORPickPriority priority) {
  const bool closest = priority == QORPickClosest || priority == QORPickClosestPriority;
  const std::vector<Keys> keys = Sort(paths, closest ? 4 : 3, [priority](const QORPickPath& path) -> Keys {
    const float dimension = path.GetDimension(), depth = path.GetDeep(), distance = path.GetDistance();
    const float rank = static_cast<float>(path.GetPriority());
    switch (priority) {
      // Smaller keys come first. A point at distance 3 beats a line at distance 0, and a line at
      // distance 1 beats one at distance 2, even if it lies deeper.
      case QORPickClosest:
        return {dimension, distance, depth, rank};
      case QORPickClosestPriority:
        return {dimension, distance, rank, depth};
      case QORPickThinnest:
        return {dimension, rank, depth};
      default:
        return {depth, rank, dimension};
    }
  });
  // If a line ties for first place in all keys and there are at least three hits, the first two
  // trade places. The unused fourth key is 0 in both and doesn't disturb the comparison.
  if (!closest && paths.size() > 2 && static_cast<int>(paths[0]->GetDimension()) == 1 && keys[0] == keys[1])
    std::swap(paths[0], paths[1]);
}

// Points and lines in sight come first, then those that something hides, then faces in sight. Answers -1 for
// what is of no interest.
int GetVisibilityRank(const QORPickPath& path) {
  const bool isFace = path.GetDimension() >= 2;
  QORVizPickPathHiddenMode mode;
  const unsigned char hidden = path.IsHidden(mode);
  if (!hidden) return isFace ? 2 : 0;
  return hidden == 1 && mode == HiddenByOthers && !isFace ? 1 : -1;
}

// Keeps the sorted order within each rank. The groups carry the list's references, so what is left
// out has to be released here.
void PutHiddenBehind(Paths& sorted) {
  Paths ranks[3];
  for (QORPickPath* path : sorted) {
    const int rank = GetVisibilityRank(*path);
    if (rank < 0)
      path->Release();
    else
      ranks[rank].push_back(path);
  }
  sorted.clear();
  for (const Paths& paths : ranks) sorted.insert(sorted.end(), paths.begin(), paths.end());
}

}  // namespace

QORPickPathList::QORPickPathList(const QORPickPathList& other)
    : _paths(other._paths), _maxPickLimit(other._maxPickLimit) {
  for (QORPickPath* path : _paths) path->AddRef();
}

QORPickPathList& QORPickPathList::operator=(const QORPickPathList& other) {
  // Otherwise Reset would release the very paths that are to be copied.
  if (this == &other) return *this;
  Reset();
  _paths = other._paths;
  for (QORPickPath* path : _paths) path->AddRef();
  return *this;
}

QORPickPathList::~QORPickPathList() {
  Reset();
}

QORPickPathList& QORPickPathList::operator+=(QORPickPath* path) {
  if (path && _paths.Size() < _maxPickLimit) _paths.AppendItem(path);
  return *this;
}

QORPickPathList& QORPickPathList::operator-=(QORPickPath* path) {
  _paths.RemoveUnique(path);
  return *this;
}

void QORPickPathList::Reset() {
  // Emptying the list only forgets the pointers, so the references have to go first.
  // SortGraphicAttributeSet counts on this when it empties the list and refills it with the same
  // paths.
  for (QORPickPath* path : _paths) path->Release();
  _paths.Empty();
}

// Looks at the present order and wants exact equality. Hits that sorting puts into inFront all
// have depth 0, so two of them at the head count as overlapping.
int QORPickPathList::GetOverlapInformation() const {
  return _paths.Size() >= 2 && _paths[0]->GetDeep() == _paths[1]->GetDeep();
}

void QORPickPathList::SelectFacesFromConnectedEdges() {
  QORRawColl<int> edges, faces, kept;
  for (int i = 0; i < _paths.Size(); ++i) {
    // Hits without a z-buffer count as neither edge nor face and are kept.
    const float dimension = _paths[i]->GetZBuffer() ? _paths[i]->GetDimension() : -1;
    if (dimension == 1)
      edges.Append(i);
    else if (dimension == 2)
      faces.Append(i);
    else
      kept.Append(i);
  }
  if (edges.Size() == 0 || faces.Size() == 0) return;
  QORRawColl<int> connected;
  ComputeRepPathesAdjacency(*this, edges, faces, connected);
  kept.Append(connected);
  // The walk below only moves forward, so the indices must ascend and not repeat. Take 0 a face, 1
  // an edge, 2 a face on that edge and 3 a point: kept is 3, 1, 2, becomes 1, 2, 3, and path 0 is
  // released.
  std::sort(kept.begin(), kept.end());

  const list<QORPickPath> all = std::move(_paths);
  _paths = {};
  auto next = kept.begin();
  for (int i = 0; i < all.Size(); ++i) {
    if (next != kept.end() && *next == i) {
      _paths.AppendItem(all[i]);
      ++next;
    } else {
      all[i]->Release();
    }
  }
}

void QORPickPathList::SortGraphicAttributeSet(QORPickPriority priority) {
  // Asked before the loop, which overwrites priorities.
  const bool hasFlat =
      std::any_of(_paths.begin(), _paths.end(), [](QORPickPath* path) { return IsFlat(*path); });
  const QORViewOrder views(_paths);
  Paths onTop, axes, inFront, byDepth;
  bool below3D = false;
  // Goes from the last hit to the first, so below3D tells whether a 3D view has come up already. A
  // flat hit reached after that lies behind the view and is released, while one reached before it
  // stays.
  for (int i = _paths.Size(); i-- > 0;) {
    QORPickPath& path = *_paths[i];
    const QORViewpoint* const viewpoint = path.GetViewpoint();
    const bool dialog = IsDialog(viewpoint);
    if (dialog) {
      path.SetDimension(0);
      path.SetPriority(hasFlat ? -112 : -96);
    }
    if (!below3D && viewpoint) below3D = viewpoint->Is3D();

    if (path.IsOnTop()) {
      onTop.push_back(&path);
    } else if (IsAxis(viewpoint)) {
      path.SetDimension(0);
      // A leaf priority of 5 gives -85, which sorts before the -80 of a leaf with 0.
      path.SetPriority(-80 - GetLeafPriority(path));
      axes.push_back(&path);
    } else if (path.GetZBuffer() && !dialog) {
      byDepth.push_back(&path);
    } else if (!dialog && IsFlat(path) && viewpoint && !viewpoint->Is3D() && below3D) {
      path.Release();
    } else {
      path.SetDeep(0);
      inFront.push_back(&path);
    }
  }

  const bool closest = priority == QORPickClosest || priority == QORPickClosestPriority;
  Sort(axes, 3, [](const QORPickPath& path) -> Keys {
    return {static_cast<float>(path.GetPriority()), path.GetDeep(), path.GetDimension()};
  });
  // Areas of a sheet that only reach into the window come behind those under its middle.
  Sort(inFront, 3, [closest](const QORPickPath& path) -> Keys {
    const float rank = static_cast<float>(path.GetPriority()), dimension = path.GetDimension(),
                distance = path.GetDistance();
    return closest ? Keys{dimension, distance, rank} : Keys{rank, dimension, distance > 0 ? 1.f : 0.f};
  });
  SortByDepth(onTop, priority);
  SortByDepth(byDepth, priority);
  if (closest) PutHiddenBehind(byDepth);

  Paths all;
  for (const Paths* const group : {&onTop, &axes, &inFront, &byDepth})
    all.insert(all.end(), group->begin(), group->end());
  // The rank of the view now outweighs the group, and a negative rank counts as 0. Within one view
  // the stable sort keeps the order of the groups.
  if (views.HasSeveral())
    std::ranges::stable_sort(
        all, {}, [&](const QORPickPath* path) { return std::max(views.GetRank(path->GetViewpoint()), 0); });
  _paths.Empty();
  for (QORPickPath* const path : all) _paths.AppendItem(path);
}
