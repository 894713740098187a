/*
 * Holds copies of clipping planes and scissors and tells which points, and what part of a
 * triangle, they leave. Push copies a filter by its kind, and questions run from the last entry
 * pushed to the first. Other kinds stay as entries without a filter, which cut nothing but make
 * IsComplete false. Questions change only the caller's WorkSpace and a local context, so each
 * thread needs a WorkSpace of its own.
 */
#include "bounds/vBoundingBoxFilterStack.h"

#include <ranges>

#include "filters/l_QORVisClippingFilter.h"
#include "filters/l_QORVisScissorFilter.h"

namespace {

l_QORVisFilter::Point4 ToPoint4(const QORMathPoint& point) {
  return {point.x, point.y, point.z, 1};
}

l_QORVisFilter* Copy(l_QORVisClippingFilter& source, const QOR4x4Matrix& matrix) {
  int *count, *flags;
  float *points, *normals;
  source.GetClippingPlane(&count, &points, &normals, &flags, nullptr);
  auto* const copy =
      l_QORVisClippingFilter::Create(*count, points, normals, flags, nullptr,
                                     VisClipPlaneDesc::CutsAllLines | VisClipPlaneDesc::SparesUncut);
  copy->SetToleranceScale(source.GetToleranceScale());
  // Only the copy is moved; the source keeps its planes.
  copy->TransformPlanes(matrix);
  return copy;
}

l_QORVisFilter* Copy(l_QORVisScissorFilter& source, const QOR4x4Matrix& matrix, bool& leavesTriangles) {
  int polygonCount;
  float *counts, *points, radius, a, b, step;
  QORMathPointf origin;
  QORMathDirectionf u, v;
  QORGraphicAttributeSet attributes;
  source.GetData(polygonCount, &counts, &points, origin, u, v, &attributes);
  if (polygonCount == 0) return nullptr;
  l_QORVisScissorFilter::Matrix inColumns;
  l_QORVisScissorFilter::Matrix(matrix.GetElements()).ComputeTranspose(inColumns);
  // The counts arrive as floats, and the vector that turns them into ints lives only until this
  // call ends.
  auto* const copy =
      l_QORVisScissorFilter::Create_MT(polygonCount, std::vector<int>(counts, counts + polygonCount).data(),
                                       points, origin, u, v, attributes, inColumns);
  source.GetCircularBoundary(radius, a, b, step);
  copy->SetCircularBoundary(radius, a, b, step);
  // Only a single polygon with a circular boundary is marked as leaving one polygon. One polygon
  // with radius 0 already counts as leaving triangles.
  leavesTriangles = !(radius > 0 && polygonCount == 1);
  return copy;
}

}  // namespace

void vBoundingBoxFilterStack::Initialize(const vBoundingBoxFilterStack& source) {
  // Clearing the entries would otherwise destroy the source itself.
  if (this == &source) return;
  _entries.clear();
  for (const Entry& entry : source._entries) {
    if (entry.filter)
      Push(entry.filter.get(), entry.matrix);
    else
      _entries.push_back({nullptr, entry.matrix});
  }
}

void vBoundingBoxFilterStack::Push(l_QORVisFilter* filter, const QOR4x4Matrix& matrix) {
  if (!filter) return;
  Entry entry{nullptr, matrix};
  if (filter->getType() == VisFilterType_ClippingPlanes) {
    entry.filter.reset(Copy(static_cast<l_QORVisClippingFilter&>(*filter), matrix));
  } else if (filter->getType() == VisFilterType_Scissor) {
    entry.filter.reset(Copy(static_cast<l_QORVisScissorFilter&>(*filter), matrix, entry.leavesTriangles));
    if (!entry.filter) return;
  }
  _entries.push_back(std::move(entry));
}

int vBoundingBoxFilterStack::Pop() {
  if (!_entries.empty()) _entries.pop_back();
  return 0;
}

bool vBoundingBoxFilterStack::IsComplete() const {
  return std::ranges::all_of(_entries, [](const Entry& entry) { return entry.filter != nullptr; });
}

bool vBoundingBoxFilterStack::IsPointFiltered(const QORMathPoint& point) const {
  VisFilterContext context;
  return std::ranges::any_of(_entries | std::views::reverse, [&](const Entry& entry) {
    return entry.filter &&
           entry.filter->IsPointFiltered(ToPoint4(point), context) == VisFilterResult_Filtered;
  });
}

// From letter to letter goes one polygon; or triangles, as a concave scissor takes nothing else and leaves
// several pieces.
QORExtent vBoundingBoxFilterStack::ClipTriangle(const QORMathPoint* corners, WorkSpace& space) const {
  auto& [pieces, kept, in, out] = space;
  VisFilterContext context;
  // One entry that leaves triangles is enough to put the whole pass into triangles.
  const bool isOnePolygon = std::ranges::none_of(_entries, &Entry::leavesTriangles);
  pieces.Clear();
  for (int i = 0; i < 3; ++i) pieces.AddPoint(ToPoint4(corners[i]));
  for (const Entry& entry : _entries | std::views::reverse) {
    if (!entry.filter || pieces.GetNumPoints() == 0) continue;
    kept.Clear();
    if (isOnePolygon) {
      // When the filter keeps the polygon whole, pieces stays as it is; only a cut takes over the
      // new outline.
      const VisFilterResult result = entry.filter->IsPolygonFiltered(pieces, kept, context);
      if (result == VisFilterResult_Filtered) return {};
      if (result == VisFilterResult_Cut) pieces.Swap(kept);
      continue;
    }
    // Each piece is asked separately: a filtered one adds nothing to kept, an untouched one is
    // copied, and a cut one is split into triangles below.
    for (unsigned i = 0; i < pieces.GetNumPoints(); i += 3) {
      in.Clear(), out.Clear();
      in.AddTriangle(&pieces.GetPoint(i));
      const VisFilterResult result = entry.filter->IsPolygonFiltered(in, out, context);
      if (result == VisFilterResult_Kept) kept.AddBufferVerts(in);
      if (result != VisFilterResult_Cut) continue;
      // A polygon of 5 points becomes the fan 0 1 2, 0 2 3, 0 3 4. Six points that are already
      // triangles are taken as 0 1 2 and 3 4 5.
      for (unsigned last = 2; last < out.GetNumPoints(); last += entry.leavesTriangles ? 3 : 1) {
        for (const unsigned corner : {entry.leavesTriangles ? last - 2 : 0, last - 1, last})
          kept.AddPoint(out.GetPoint(corner));
      }
    }
    // What this entry kept is the input of the next. If that is nothing, the remaining entries are
    // skipped and the extent stays empty.
    pieces.Swap(kept);
  }
  QORExtent extent;
  for (const auto& point : pieces.GetPoints()) extent.Add(QORMathPoint(point.x, point.y, point.z));
  return extent;
}
