/*
 * Finds the partner of a face by picking, not by comparing geometry. The target hangs in a private
 * viewpoint while the source's bags are walked; MapRep splits a rep into elements, LookAt turns
 * the camera onto one of them, and Map draws, chooses a hit and records the pair. The four result
 * lists grow together, so one position in all of them names one pair. Viewpoint, support, render
 * and hits are reused from element to element, so each must be set anew before a draw.
 */
#include "meshtools/QORRepMapping.h"

#include <algorithm>
#include <cmath>

#include "bounds/QORMeasuredSurface.h"
#include "graph/QORBagNesting.h"
#include "graph/QORSGHelper.h"
#include "graph/QORSceneWalk.h"
#include "graph/QORSupportTypes.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "shapes/QOR3DCanonicalMeshBuilders.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "shapes/QOR3DTubeRep.h"
#include "support/QORSupport.h"
#include "surfacic/QORSurfacicRep.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORRepMapping, QORBaseUnknown);

namespace {

constexpr int SupportSize = 300;
constexpr float UsualDepth = 0.6f;

// Two tessellations lie up to their sags apart.
float GetDepth(double sag) {
  // A sag of 0.1 gives 0.3, more than the 0.2 by which two surfaces of that sag can differ.
  // Without a positive sag the usual depth stands in.
  return sag > 0 ? static_cast<float>(3 * sag) : UsualDepth;
}

void SetColor(QORGraphicAttributeSet& attributes, const QORGraphicAttributeSet& source) {
  // The colour travels in the second word. The first word stays that of the attributes being
  // changed.
  attributes = QORGraphicAttributeSet(attributes.GetFirstWord(), source.GetSecondWord());
}

}  // namespace

QORRepMapping::QORRepMapping()
    : _viewpoint(new QOR3DViewpoint), _support(new QORSupport(SupportSize, SupportSize, nullptr)) {
  constexpr int OwnDistances = 3;
  constexpr float Middle = SupportSize / 2, Window = 1;
  _viewpoint->BeginModification();
  _viewpoint->SetProjectionType(QORProjectionParallel);
  _viewpoint->SetClippingMode(OwnDistances);
  _viewpoints.AppendItem(_viewpoint.get());
  // The render works on the support and the hit list, so both are declared before it in the class:
  // members are destroyed in reverse order, and the render goes first.
  _render = std::make_unique<QORPickingRender>(*_support, Middle, Middle, Window, Window, _hits);
  _render->SetViewMode(QORViewEdges, 0);
  _render->StopAfterFirstPick(1);
}

QORRepMapping::~QORRepMapping() {
  Clear();
}

// The numbers were made with new in Map and belong to the lists, so they are deleted before the
// lists let go of them. The reps belong to their scenes and are only dropped from the lists.
void QORRepMapping::Clear() {
  for (list<int>* const numbers : {&_targetSubElements, &_sourceIndices}) {
    for (int* const number : *numbers) delete number;
    numbers->Empty();
  }
  _targetReps.Empty();
  _sourceReps.Empty();
}

HRESULT QORRepMapping::DoColorMapping(int on) {
  _copiesColors = on != 0;
  return S_OK;
}

HRESULT QORRepMapping::GetMapping(const list<QORRep>** targetReps, const list<int>** targetSubElements,
                                  const list<QORRep>** sourceReps, const list<int>** sourceIndices) const {
  *targetReps = &_targetReps, *targetSubElements = &_targetSubElements;
  *sourceReps = &_sourceReps, *sourceIndices = &_sourceIndices;
  return S_OK;
}

HRESULT QORRepMapping::DoMapping(QOR3DBagRep* target, QOR3DBagRep* source) {
  // This comes before Clear, so a refused call leaves the results of the last run as they were.
  if (!target || !source) return E_FAIL;
  Clear();
  _viewpoint->AddRep(target);
  // Walk reads the matrices of child bags only, so that of the source itself has to come in here.
  Walk(*source, QORSGHelper::GetMatrix(*source));
  _viewpoint->RemoveRep(target);
  _hits.Reset();
  return S_OK;
}

void QORRepMapping::Walk(QORRep& bag, const QOR4x4Matrix& placement) {
  // One such object lives in each call of the recursion, which ends when bags lie too deep in each
  // other.
  const QORBagNesting nesting;
  const list<QORRep>* const children = bag.GetChildren();
  if (nesting.IsTooDeep() || !children) return;
  for (QORRep* const child : *children) {
    if (QORSysDynamicCast<QOR3DBagRep>(child)) {
      Walk(*child, QORSGHelper::GetMatrix(*child) * placement);
    } else if (child) {
      MapRep(*child, placement);
    }
  }
}

void QORRepMapping::MapRep(QORRep& rep, const QOR4x4Matrix& placement) {
  // Picks the measured surface by the class of the primitive. The answer tells whether a pair was
  // recorded, which ends the loop over a custom rep below; other primitives, such as lines, give
  // false.
  const auto map = [&](QORGraphicPrimitive* gp, int index, float depth) {
    const Element element{rep, index, placement, depth};
    if (auto* const face = QORSysDynamicCast<QOR3DFaceGP>(gp)) return Map(element, QORMeasuredSurface(*face));
    if (auto* const cylinder = QORSysDynamicCast<QOR3DCylinderGP>(gp))
      return Map(element, QORMeasuredSurface(*cylinder));
    auto* const pipe = QORSysDynamicCast<QOR3DCurvedPipeGP>(gp);
    return pipe && Map(element, QORMeasuredSurface(*pipe));
  };
  if (const auto* const tube = dynamic_cast<QOR3DTubeRep*>(&rep)) {
    map(rep.GetGeomElement(0), WholeRep, GetDepth(tube->GeomSag()));
  } else if (const auto* const custom = QORSysDynamicCast<QOR3DCustomRep>(&rep)) {
    // When primitive 0 is a line, 1 meets nothing and 2 meets the target, only the pair for index
    // 2 is recorded and later primitives aren't tried.
    for (int i = 0; i < custom->GetGPSize() && !map(custom->GetGP(i), i, UsualDepth); ++i) {
    }
  } else if (const auto* const body = QORSysDynamicCast<QORSurfacicRep>(&rep)) {
    // Here each face is looked up by itself, whether or not those before it met something.
    for (int i = 0; i < body->GeomNumberOfFaces(); ++i) map(body->GeomFace(i), i, GetDepth(body->GeomSag()));
  } else if (auto* const shape = QORSysDynamicCast<QOR3DCanonicalRep>(&rep)) {
    const float depth = GetDepth(QOR3DCanonical::ComputeMeshSAG(*shape));
    // A canonical shape is measured as a whole, not by primitives, so it goes to Map without the
    // lambda.
    Map({rep, WholeRep, placement, depth}, QORMeasuredSurface(*shape));
  }
}

// Onto the middle of its largest triangle. False when it has none.
bool QORRepMapping::LookAt(const QORMeasuredSurface& surface, const QOR4x4Matrix& placement, float depth) {
  double largest = 0;
  QORMathPoint center;
  QORMathVector normal, side;
  surface.ForEachTriangle([&](const float* a, const float* b, const float* c) {
    const QORMathPoint origin = placement * QORMathPoint(a);
    const QORMathVector first = placement * QORMathPoint(b) - origin,
                        second = placement * QORMathPoint(c) - origin;
    const QORMathVector across = first ^ second;
    // The cross product is as long as twice the triangle's area, and squares are enough to
    // compare: legs of 2 and 3 at a right angle give 36. Written with a negation, the test also
    // turns away NaN; the second test turns away overflow.
    if (!(across.SquareNorm() > largest) || !std::isfinite(across.SquareNorm())) return;
    largest = across.SquareNorm();
    // The centroid lies strictly inside the triangle, so the line of sight doesn't run along an
    // edge shared with a neighbour. Corners (0,0), (3,0) and (0,3) give (1,1).
    center = origin + (first + second) / 3;
    normal = across;
    side = first;
  });
  if (largest == 0) return false;
  // The depth is in the rep's own units and the camera works in those of the scene. A depth of 0.6
  // under a scaling of 2 leaves a slab from -1.2 to 1.2 around the centre, and whatever lies
  // outside is clipped.
  const auto reach = static_cast<float>(depth * placement.GetScaling());
  _viewpoint->SetClippingValue(-reach, reach);
  _viewpoint->SetFocus(reach);
  // The first edge lies in the triangle's plane, so it is at right angles to the normal, and it
  // can't have zero length when the area isn't zero.
  _viewpoint->Set(center, QORMathDirectionf(QORMathDirection(normal)),
                  QORMathDirectionf(QORMathDirection(side)));
  return true;
}

bool QORRepMapping::Map(const Element& element, const QORMeasuredSurface& surface) {
  if (!LookAt(surface, element.placement, element.depth)) return false;
  // Without this, hits of the element before would take part in the choice below.
  _hits.Reset();
  _support->DrawWithRender(_render.get(), _viewpoints);
  const list<QORPickPath>& hits = _hits.GetPickPathList();
  // The smallest element is dereferenced below, which needs at least one hit. Depths of 0.45 and
  // 0.7 lie 0.05 and 0.2 from the middle, so the first is taken.
  if (hits.Size() == 0) return false;
  // The face lies half way through what is seen.
  const QORPickPath& hit = **std::ranges::min_element(
      hits, {}, [](const QORPickPath* path) { return std::abs(path->GetDeep() - 0.5f); });
  QORRep* const rep = hit[hit.Size() - 1];
  if (!rep) return false;
  const int subElement = hit.GetCurrentSubElement();
  _targetReps.AppendItem(rep);
  _targetSubElements.AppendItem(new int(subElement));
  _sourceReps.AppendItem(&element.rep);
  _sourceIndices.AppendItem(new int(element.index));
  if (_copiesColors) CopyColor(*rep, subElement, element);
  return true;
}

// Reads the colour by the kind of rep that was hit, then writes it by the kind of source rep. The
// sub-element is a face number for a surfacic rep and a primitive number for a custom one. A hit
// on some other kind, or attributes that can't be read, leave the source unchanged.
void QORRepMapping::CopyColor(QORRep& hit, int subElement, const Element& element) const {
  QORGraphicAttributeSet color, own;
  if (const auto* const body = QORSysDynamicCast<QORSurfacicRep>(&hit)) {
    if (FAILED(body->GetGeomFaceAttribut(subElement, color))) return;
  } else if (const auto* const custom = QORSysDynamicCast<QOR3DCustomRep>(&hit)) {
    if (FAILED(custom->GetAttribut(subElement, color))) return;
  } else if (dynamic_cast<QOR3DTubeRep*>(&hit)) {
    color = hit.GetRepGAS();
  } else {
    return;
  }
  if (auto* const body = QORSysDynamicCast<QORSurfacicRep>(&element.rep)) {
    // The face's own attributes are read first, because SetColor must keep their first word.
    if (FAILED(body->GetGeomFaceAttribut(element.index, own))) return;
    SetColor(own, color);
    body->SetGeomFaceAttribut(element.index, own);
    return;
  }
  own = element.rep.GetRepGAS();
  SetColor(own, color);
  element.rep.SetGraphicAttributeSet(own);
  auto* const custom = QORSysDynamicCast<QOR3DCustomRep>(&element.rep);
  // A custom rep is coloured as a whole from its one recorded hit, so its other surfaces take the
  // same colour as the one that was matched.
  for (int i = 0; custom && i < custom->GetGPSize(); ++i) {
    if (!dynamic_cast<QOR3DBoundingGP*>(custom->GetGP(i))) continue;  // such as a line
    custom->GetAttribut(i, own);
    SetColor(own, color);
    custom->SetAttribut(i, own);
  }
}
