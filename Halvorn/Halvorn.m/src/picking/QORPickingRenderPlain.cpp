// The short way of a pick past most of a scene: through plain bags and faces to the triangles that the ray
// meets. Only what leads to one is visited.

#include <span>
#include <utility>

#include "System/QORHostMode.h"
#include "graph/QORBagNesting.h"
#include "graph/QORSupportTypes.h"
#include "mesh/QORVizFaceTree.h"
#include "mesh/QORVizVertexBuffer.h"
#include "picking/QORPickedCaps.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QORPlainReps.h"
#include "support/QORSupport.h"

// Its matrix is pushed at once. The path and the attributes wait until something in the bag is visited.
struct QORPickingRender::PlainBag {
  PlainBag* const outer;
  QOR3DBagRep& bag;
  const bool isMoved;
  bool isEntered = false;
};

bool QORPickingRender::TakesPlainReps() const {
  return !IsOnSheet() && _pickingEnabled && _showSpace && !HasFilters() && !_layersFilter &&
         _annotationCounter == 0 && !_ignoreCompiledRep && _compiledRepDepth == 0 &&
         _renderingStyleIndex < 0 && _background3DViewMode == 0 && !_widensForHandles &&
         !(_viewMode & (QORViewWithoutAxes | QORViewMaterials)) &&
         !(_support->GetViewMode() & QORViewRepModes) && !_support->GetSeeThruMode();
}

bool QORPickingRender::LooksAhead() const {
  return QORIsExactly<QORPickingRender>(*this) && TakesPlainReps() && _skipDepth == 0 &&
         _scissorPolygon.empty() && !(_caps && _caps->ShowContours()) && _useWindowSizeForFaces != 1 &&
         !_outerFlattening && _window.GetNbPlanes() >= 6 && _supportPlanesViewport.GetNbPlanes() == 0;
}

int QORPickingRender::FindNextInReach(const list<QORRep>& reps, int first) {
  // A rep may leave the scale of the world, or widen the window.
  if (_worldScaled || _widensForHandles || LooksBeyondWindow() || IsFlattened()) return first;
  const bool looksAhead = LooksAhead();
  for (int i = first;; ++i) {
    i = SkipRepsOutside(reps, i);
    if (!looksAhead || !reps[i] || !PassPlain(*reps[i])) return i;
  }
}

// False for a rep that has to be visited.
bool QORPickingRender::PassPlain(QORRep& rep) {
  const bool isBag = QORIsExactly<QOR3DBagRep>(rep);
  if (!isBag && !QORIsExactly<QOR3DCustomRep>(rep)) return false;
  QOR3DRep& part = static_cast<QOR3DRep&>(rep);
  if (!QORIsPlain(part) || part.QOR3DRep::GetRepPickMode(~0)) return false;
  if (!IsPickable(part.GetRepGAS())) return true;
  if (_modelCulling != 0 && QORRepRender::IsToSmall(std::as_const(part).GetBoundingElement()))
    return !isA2X();
  if (!isBag) return !MayShowCap(part) && IsMissed(static_cast<QOR3DCustomRep&>(part));
  PassPlainBag(static_cast<QOR3DBagRep&>(part));
  return true;
}

void QORPickingRender::PassPlainBag(QOR3DBagRep& bag) {
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return;
  QOR4x4Matrix* const matrix = bag.GetMatrix();
  PlainBag way{_plainBag, bag, matrix && !matrix->IsIdentity()};
  _plainBag = &way;
  if (way.isMoved) {
    QORRepRender::PushMatrix(*matrix);
    LeaveFrame();
  }
  const bool isFlattened = way.isMoved && IsFlattened();
  const list<QORRep>& children = *bag.QOR3DBagRep::GetChildren();
  for (int i = 0; i < children.Size();) {
    // What they hold comes from memory while those behind them are looked at.
    constexpr int Most = 16;
    int near[Most], count = 0;
    for (; count < Most && (i = isFlattened ? i : SkipRepsOutside(children, i)) < children.Size(); ++i) {
      if (children[i]) children[i]->FetchContent();
      near[count++] = i;
    }
    for (const int index : std::span(near, count)) {
      QORRep* const child = children[index];
      if (!child || (!isFlattened && PassPlain(*child))) continue;
      EnterPlainBags(&way);
      child->Draw(*this, 0);
    }
  }
  _plainBag = way.outer;
  if (way.isEntered) PopReference();
  if (way.isEntered && way.isMoved) {
    PopMatrix(this);
  } else if (way.isMoved) {
    QORRepRender::PopMatrix(this);
    LeaveFrame();
  }
}

// As their own visits would do it, but for the matrices.
void QORPickingRender::EnterPlainBags(PlainBag* innermost) {
  if (!innermost || innermost->isEntered) return;
  EnterPlainBags(innermost->outer);
  innermost->isEntered = true;
  Accept(innermost->bag.GetRepGAS(), innermost->bag);
  if (innermost->isMoved) {
    QORRepRender::PushReference();
    _references[_referenceDepth] = 0;
  }
  PushReference();
}

bool QORPickingRender::MayShowCap(const QOR3DRep& part) const {
  if (!_caps || !_caps->AreNeeded()) return false;
  const QOR3DBoundingSphere& sphere = part.GetBoundingElement();
  if (sphere.IsInfinite() || sphere.IsContain() || sphere.GetRadiusMM() != 0) return true;
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  return _caps->MayShow(center, radius);
}

// Whether the ray passes by all faces of a part that has nothing else.
bool QORPickingRender::IsMissed(const QOR3DCustomRep& part) {
  for (const QORGPSlot& slot : part.GetSlots()) {
    if (!QORIsExactly<QOR3DFaceGP>(*slot.gp) || slot.gp->IsInEdition()) return false;
    const auto& gp = static_cast<const QOR3DFaceGP&>(*slot.gp);
    const QORVizVertexBuffer* const buffer = gp.GetVertexBuffer();
    int isOwned;
    const QORViz3DFace* const face = gp.GetVizPrimitive(isOwned);
    QORViz3DFaceView view;
    if (!buffer || !face || !face->GetView(view)) return false;
    auto tree = QORVizFaceTree::Find(view, *buffer);
    const Mesh mesh{view, buffer->GetVerticesReadOnly(), size_t{3} * buffer->GetNumberOfVertices(), nullptr,
                    tree.get()};
    if (!mesh.vertices || mesh.count == 0) return false;
    if (!_lineIsHere) MoveLine();
    if (!tree) {
      // A large one has a tree the next time.
      if (!QORVizFaceTree::IsWorthwhile(view) && MeetsNone(mesh)) continue;
      return false;
    }
    _metAhead.triangles.clear();
    FindMet(mesh, _metAhead.triangles);
    _metAhead.tree = std::move(tree);
    if (!_metAhead.triangles.empty()) return false;
  }
  return true;
}
