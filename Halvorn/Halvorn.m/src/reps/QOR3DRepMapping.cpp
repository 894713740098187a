// Texture coordinates that a mapping operator computes for a part, and who hears of it.

#include <algorithm>
#include <iterator>
#include <new>
#include <ranges>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORBagNesting.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORParentsLock.h"
#include "graph/QORRepChange.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialStack.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizExplodeGeometry.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizVertexBuffer.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QORGraphicPrimitive.h"
#include "reps/QOR3DRep.h"

namespace {

uint32_t GetMappingState(const QORMappingOperator& mapping, const QORUnicodeString& set) {
  return mapping.GetState() + 31 * set.ComputeHashKey();
}

// Quickly, as it is asked for each part: false only where no place has an operator, or no other place than
// the one whose operator is known.
bool MayBeMapped(const QORRep& rep, bool isKnown = false) {
  const QORParentsLock lock;
  const QORRep* each = &rep;
  for (int depth = 0; each && depth < QORBagNesting::MaxDepth; ++depth) {
    if (each->GetRepAbove(1) || (!isKnown && each->GetListOfMaterialApplication().Size() != 0)) return true;
    each = each->GetRepAbove(0);
  }
  return false;
}

// Looks through the places of a rep for the first one with something that computes texture coordinates.
class MappingSearch {
 public:
  explicit MappingSearch(const QORRep& rep) {
    const QORParentsLock lock;
    Climb(rep);
  }
  // Without an operator when there is none.
  const QORMaterialStackEntry& GetFound() const { return _found; }

 private:
  bool Climb(const QORRep& rep) {
    _path.push_back(&rep);
    bool isEnd = false, isTop = true;
    for (int i = 0; !isEnd && _placesLeft > 0 && std::ssize(_path) < QORBagNesting::MaxDepth; ++i) {
      const QORRep* const above = rep.GetRepAbove(i);
      if (!above) break;
      isTop = false;
      isEnd = Climb(*above);
    }
    if (isTop && _placesLeft-- > 0) isEnd = Look();
    _path.pop_back();
    return isEnd;
  }
  bool Look() {
    QORMaterialStack materials;
    for (const QORRep* const each : std::views::reverse(_path)) {
      const list<QORMaterialApplication>& applications = each->GetListOfMaterialApplication();
      if (applications.Size() != 0)
        materials.PushMaterialApplication(VisMaterialApplication::ChooseForRep(applications), 0);
    }
    if (materials.Top().FindMappingOperator()) _found = materials.Top();
    return _found.FindMappingOperator();
  }

  std::vector<const QORRep*> _path;
  int _placesLeft = 1000;
  QORMaterialStackEntry _found;
};

// Before their texture coordinates change, or those of the host come back: faces whose vertices belong to
// other reps, too, get some of their own. Answers whether any did.
bool LeaveSharedVertices(std::span<QORGraphicPrimitive* const> primitives, bool isMapped) {
  std::vector<QORVizEditModeList_> faces;
  std::unordered_map<const QOR3DBoundingGP*, size_t> places;
  for (QORGraphicPrimitive* const gp : primitives) {
    auto* const face = QORSysDynamicCast<QOR3DFaceGP>(gp);
    QORVizVertexBuffer* const buffer = face ? face->GetVertexBuffer() : nullptr;
    if (!buffer || buffer->GetShareCount() <= 1 || !(isMapped || buffer->GetHostTextures())) continue;
    places.emplace(face, faces.size());
    faces.push_back({QORVizRenumbering::GetIndices(*face), face, 0, {}, buffer});
  }
  if (faces.empty()) return false;
  for (QORGraphicPrimitive* const gp : primitives) {
    auto* const edge = QORSysDynamicCast<QOR3DEdgeGP>(gp);
    QOR3DBoundingGP *first = nullptr, *second;
    if (edge) edge->GetBoundingGPs(&first, &second);
    if (const auto place = places.find(first); place != places.end())
      faces[place->second].edges.AppendItem(edge);
  }
  return QORVizLeaveSharedBuffers(faces);
}

// Whose texture coordinates this thread computes for a frame.
constinit thread_local const QOR3DRep* mappedForFrame = nullptr;

}  // namespace

void QOR3DRep::SetIsValidTC(int valid) {
  if (valid & 1) {
    for (const QORMaterialApplication* const held : GetListOfMaterialApplication())
      held->GetVisuImpl()->SetMapped();
    _modes &= Lasting | Mapped | ValidTC;
    _modes |= ValidTC;
  } else {
    ForgetTextureCoordinates();
    _modes |= RenewsBelow;
    NotifyObservers(VisSGGeometry_TCInvalid);
  }
}
int QOR3DRep::GetIsValidTC() {
  if (!(_modes.load(std::memory_order_acquire) & ValidTC)) return 0;
  return !_materials || std::ranges::all_of(*_materials, [](const QORMaterialApplication* held) {
    return held->GetVisuImpl()->IsMapped();
  });
}
void QOR3DRep::MapForFrame(QORMappingOperator* mapping, unsigned layer, unsigned inheritance,
                           const QORUnicodeString& set) {
  const uint32_t state = mapping ? GetMappingState(*mapping, set) : 0;
  // All places show what the first one with an operator computes, whoever is drawn first. Nor does everybody
  // know the operator of this one.
  if ((!mapping && GetMappedAs() != 0) ||
      (QORMappingOperator::IsInUse() && MayBeMapped(*this, mapping != nullptr))) {
    const QORMaterialStackEntry first = MappingSearch(*this).GetFound();
    QORMappingOperator* const its = first.FindMappingOperator();
    if (its && GetMappingState(*its, first.FindMappedSet()) != state)
      return MapForFrame(its, first.layer, first.inheritance, first.FindMappedSet());
  }
  if (_modes & Mapped && GetMappedAs() == state) {
    _modes |= ValidTC;
    if (GetIsValidTC()) return;  // no face has got an operator of its own
  }
  // What another place was recorded with has no texture coordinates.
  if (state != 0 && GetMappedAs() == 0 && vImplDrawableUtils::GetRepDrawInformation(*this, 0))
    QORGraphRevision::MappedVertices.Change();
  {
    const struct Mapping {  // ends also when there is no memory
      ~Mapping() { mappedForFrame = outer; }
      const QOR3DRep* const outer;
    } under{std::exchange(mappedForFrame, this)};
    UpdateTextureCoordinatesWithLegacy(mapping, layer, inheritance, set);
  }
  SetMappedAs(state);
  _modes |= Mapped;
}
void QOR3DRep::CheckTextureCoordinatesOf(QOR3DRep& child) const {
  if (_modes & RenewsBelow) {
    child.ForgetTextureCoordinates();
    child._modes |= RenewsBelow;
  } else {
    child._modes &= Lasting | RenewsBelow | Mapped;
  }
}
bool QOR3DRep::MapsBelow() try {
  if (GetMappedAs() != 0) return true;
  return QORMappingOperator::IsInUse() && !GetIsValidTC() && MayBeMapped(*this) &&
         MappingSearch(*this).GetFound().FindMappingOperator();
} catch (const std::bad_alloc&) {  // it may: who takes a rep out of a bag goes on
  return true;
}
// Also below bags that nobody has looked into: their parts may be seen in other places, or alone.
void QOR3DRep::CheckOtherPlaces() {
  std::unordered_set<const QOR3DRep*> shared;
  const auto check = [&shared](const auto& self, QOR3DRep& rep) -> void {
    const QORBagNesting nesting;
    if (nesting.IsTooDeep()) return;
    rep._modes &= Lasting | RenewsBelow | Mapped;
    const list<QORRep>* const children = rep.GetChildren();
    if (rep.GetRepAbove(1)) {
      if (children && !shared.insert(&rep).second) return;
      rep.NotifyObservers(VisSGGeometry_TCInvalid);
    }
    if (!children) return;
    // Nobody looks below a bag again before a frame has.
    rep._modes &= ~Mapped;
    rep.SetMappedAs(0);
    for (QORRep* const child : *children) {
      auto* const below = child->IsA3DRep() ? static_cast<QOR3DRep*>(child) : nullptr;
      if (below && (below->GetChildren() || below->GetMappedAs() != 0 || below->_modes & ValidTC))
        self(self, *below);
    }
  };
  check(check, *this);
}
bool QOR3DRep::IsMappedForFrame() const {
  return mappedForFrame == this;
}
QORHostTextures QOR3DRep::GetStepBeforeMapping() const {
  return IsMappedForFrame() ? QORHostTextures::SetAside : QORHostTextures::Replace;
}
void QOR3DRep::MapPrimitives(const QORMappingOperator* mapping,
                             std::span<QORGraphicPrimitive* const> primitives) {
  if (!mapping && !IsMappedForFrame()) return;
  bool isChanged = mapping;
  if (LeaveSharedVertices(primitives, mapping != nullptr)) {
    if (IsMappedForFrame()) QORGraphRevision::MappedVertices.Change();
    QORTellChange(*this, QORChange::Arrays);
  }
  for (QORGraphicPrimitive* const gp : primitives) {
    if (gp && gp->HandleHostTextures(mapping ? GetStepBeforeMapping() : QORHostTextures::ComeBack))
      isChanged = true;
    if (gp && mapping) gp->ComputeTextureCoordinates(*mapping);
  }
  if (isChanged) TextureCoordinatesChanged();
}
void QOR3DRep::TextureCoordinatesChanged() {
  if (!IsMappedForFrame()) _modes &= Lasting | RenewsBelow | ValidTC;
  QORTellChange(*this, QORChange::TextureCoordinates);
}
int QOR3DRep::IsUVMeshToCompute() const {
  return 0;
}
