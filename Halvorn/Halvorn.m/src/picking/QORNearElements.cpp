/*
 * Narrows a long list down to the elements that a pick may hit, by means of a tree of boxes that
 * is kept for each owner. Find has Build make the boxes when there are none yet, asks the picking
 * render which of them it meets, and adds the elements that have no box. From then on FindFrom
 * leads through the sorted numbers. Wherever this can't be done, _areAllNear stays true and the
 * whole list is shown, so doubt costs time but loses no hit.
 */
#include "picking/QORNearElements.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <typeinfo>

#include "geometry/QORBoxTree.h"
#include "mesh/QORPickTrees.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizVertexBuffer.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"

namespace {

using Box = QORBoxTree::Box;
using Element = QORNearElements::Element;

struct Elements {
  int count;
  std::vector<unsigned> withoutBox;  // these are always near
  QORBoxTree boxes;
};
constinit QORPickTrees<Elements> lists;

// False when there is no finite one.
bool AddVertices(const void* indices, unsigned indexType, unsigned count, bool packed,
                 const QORVizVertexBuffer& buffer, Box& box) {
  const float* const vertices = buffer.GetVerticesReadOnly();
  const size_t floats = vertices ? size_t{3} * buffer.GetNumberOfVertices() : 0;
  return QORVizIndices::Visit(indices, indexType, [&](auto* list) {
    for (unsigned i = 0; i < count; ++i) {
      // Packed indices count vertices, the others count floats: packed 4 and unpacked 12 both lead
      // to offset 12.
      const size_t offset = size_t{list[i]} * (packed ? 3 : 1);
      if (offset + 3 > floats) continue;  // a pick passes over it too
      const float* const point = vertices + offset;
      // One point that isn't finite denies the element its box, and so it is always shown.
      if (!std::isfinite(point[0]) || !std::isfinite(point[1]) || !std::isfinite(point[2])) return false;
      box.Add(point);
    }
    return true;
  });
}

// Segments are shortened on their way through the tests, which rounds their ends.
bool AddRounding(Box& box) {
  // Still empty, with low above high, when no vertex was added.
  if (box.limits[0][0] > box.limits[1][0]) return false;
  for (int axis = 0; axis < 3; ++axis) {
    float &low = box.limits[0][axis], &high = box.limits[1][axis];
    // In proportion to the size of the coordinates, as float rounding is: at 1000 the box grows by
    // 0.001. A box whose extent overflows is refused.
    const float margin = 1e-6f * std::max(std::abs(low), std::abs(high));
    low -= margin, high += margin;
    if (!std::isfinite(high - low)) return false;
  }
  return true;
}

// Of the kinds that are told by their vertices, exactly.
bool FindBox(const Element& element, Box& box) {
  for (size_t i = 0; i < element.points.size(); i += 3) box.Add(&element.points[i]);
  if (!element.points.empty()) return AddRounding(box);
  if (!element.primitive || !element.buffer) return false;
  const QORVizPrimitive& primitive = *element.primitive;
  // Compared exactly, as a derived class might draw something other than these vertices. It falls
  // to the last branch and goes without a box.
  if (typeid(primitive) == typeid(QORViz3DFace)) {
    QORViz3DFaceView view;
    static_cast<const QORViz3DFace&>(primitive).GetView(view);
    for (const auto section : {view.Triangles, view.Strips, view.Fans})
      if (view.count[section] && !AddVertices(view.indices[section], view.indexType,
                                              view.GetIndexCount(section), view.packed, *element.buffer, box))
        return false;
  } else if (typeid(primitive) == typeid(QORViz3DEdge)) {
    const auto& edge = static_cast<const QORViz3DEdge&>(primitive);
    const void* indices;
    unsigned count, type;
    edge.GetReadOnly(indices, count, type, 0);
    if (!indices || !AddVertices(indices, type, count, edge.IsPacked() != 0, *element.buffer, box))
      return false;
  } else {
    return false;
  }
  return AddRounding(box);
}

std::shared_ptr<const Elements> Build(int count, const std::function<Element(int)>& getElement,
                                      auto& buffers) {
  std::vector<Box> boxes(static_cast<size_t>(count));
  std::vector<unsigned> withBox, withoutBox;
  for (int i = 0; i < count; ++i) {
    const Element element = getElement(i);
    // Noted so that Forget with a buffer can find the lists that were built from its vertices.
    if (element.buffer) buffers.push_back(element.buffer);
    // No boxes are made from geometry that is still being changed; the null result makes Find show
    // all elements.
    if (element.isInEdition || (element.buffer && element.buffer->IsInEdition())) return nullptr;
    (FindBox(element, boxes[static_cast<size_t>(i)]) ? withBox : withoutBox)
        .push_back(static_cast<unsigned>(i));
  }
  std::ranges::sort(buffers);
  buffers.erase(std::ranges::unique(buffers).begin(), buffers.end());
  buffers.shrink_to_fit();
  return std::make_shared<const Elements>(
      count, std::move(withoutBox), QORBoxTree(std::move(withBox), [&](unsigned i) { return boxes[i]; }));
}

}  // namespace

Element::Element(const QORVizPrimitive* primitive_, const QORVizVertexBuffer* buffer_)
    : primitive(primitive_), buffer(buffer_) {}

Element::Element(const QORGraphicPrimitive& gp) : isInEdition(gp.IsInEdition()) {
  int isOwned = 0;
  // Other classes leave primitive and buffer null, so FindBox refuses them and they are always
  // shown.
  if (typeid(gp) == typeid(QOR3DFaceGP) || typeid(gp) == typeid(QOR3DPlanarFaceGP)) {
    const auto& face = static_cast<const QOR3DFaceGP&>(gp);
    primitive = face.GetVizPrimitive(isOwned);
    buffer = face.GetVertexBuffer();
  } else if (typeid(gp) == typeid(QOR3DEdgeGP)) {
    const auto& edge = static_cast<const QOR3DEdgeGP&>(gp);
    primitive = edge.GetVizPrimitive(isOwned);
    buffer = edge.GetVertexBuffer();
  }
}

void QORNearElements::Find(QORRender& render, const void* owner, int count,
                           const std::function<Element(int)>& getElement) {
  auto* const pick = render.IsAPickingRender() ? dynamic_cast<QORPickingRender*>(&render) : nullptr;
  if (!pick) return;
  const auto elements = lists.Find(owner, 0, [&](auto& buffers) {
    // Build runs while this inner function is being created, so the buffers are filled before it
    // is returned. Calling it only hands over the finished result.
    return [made = Build(count, getElement, buffers)](QORBoxTree::Work) { return made; };
  });
  // The list has changed its length since the boxes were made, so their numbers no longer fit.
  // This time all elements are shown, and a later pick can build anew.
  if (elements && elements->count != count) return lists.Forget(owner);
  if (!elements || !pick->FindElements(elements->boxes, _near)) return;
  pick->FindCutElements(elements->boxes, _near);
  // Set only after the tree has answered, as From reads _near from here on.
  _areAllNear = false;
  const auto middle = static_cast<ptrdiff_t>(_near.size());
  _near.insert(_near.end(), elements->withoutBox.begin(), elements->withoutBox.end());
  // Needs both parts in ascending order, and so does the search in FindFrom. The second part has
  // it from Build; the first has to come so from the render.
  std::inplace_merge(_near.begin(), _near.begin() + middle, _near.end());
}

int QORNearElements::FindFrom(int number) const {
  const auto next = std::ranges::lower_bound(_near, static_cast<unsigned>(number));
  // With 3 and 17 near, 4 leads to 17, and 18 leads to the largest int, which ends a loop that
  // runs up to the count.
  return next == _near.end() ? std::numeric_limits<int>::max() : static_cast<int>(*next);
}

void QORNearElements::Forget(const void* owner) {
  lists.Forget(owner);
}

void QORNearElements::Forget(const QORVizVertexBuffer& buffer) {
  lists.Forget(buffer);
}
