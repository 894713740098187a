/*
 * Resolves the look of each occurrence: its attributes, inheritance flags and view mode. Make
 * reads them from the rep, then joins them with the nearest feature above in a fixed order: flags,
 * view mode, attributes, filters. A node that would show the same as what is above it gets no
 * feature, so lookups go to the nearest one up the tree. A change therefore has to be taken down
 * the whole branch. The post-process also gathers, from the leaves up, whether unobserved content
 * is shown or hidden.
 */
#include "occurrence/VisSGAttributesFeature.h"

#include "Engine/VisSGTypes.h"
#include "graph/QORImposedLook.h"
#include "graph/QORSupportTypes.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGPostProcessHandler.h"
#include "occurrence/VisSGRepClass.h"
#include "reps/QOR3DFilterBagRep.h"

namespace {

using Own = VisSGAttributesFeature;
using Set = QORGraphicAttributeSet;
using enum Own::Bit;
using enum Own::Mode;
using enum Own::ViewBit;

constexpr uint64_t InheritsColor = k_Inherit << Own::k_ColorShift,
                   InheritsAlpha = k_Inherit << Own::k_AlphaShift;
// Of a rep's inheritance mode.
constexpr unsigned InheritBackground = 0x100, InheritLook = 0x4000, InheritTopPriority = 0x10000;

// A bit as reps know it and as the feature stores it. The tables are read in both directions.
struct Translation {
  uint64_t ofRep, own;
};
constexpr Translation InheritanceBits[] = {{QORInheritHighlight, k_Highlight},
                                           {QORInheritColor, InheritsColor},
                                           {QORInheritThickness, k_LineWidth},
                                           {QORInheritLineType, k_LineType},
                                           {InheritBackground, k_Background3DViewMode},
                                           {QORInheritASMColor, k_AsmColor},
                                           {QORInheritAlpha, InheritsAlpha},
                                           {InheritLook, k_GASLook},
                                           {InheritTopPriority, k_TopPriority},
                                           {QORInherit2DMode, k__2DMode}};
constexpr Translation ViewBits[] = {{QORViewFaces, k_RepViewMesh},
                                    {QORViewEdges, k_RepViewEdge},
                                    {QORViewOutlines, k_RepViewOutline},
                                    {QORViewMaterials, k_RepViewMaterial},
                                    {QORViewMonochromeFaces, k_RepViewHRD},
                                    {QORViewHiddenEdges, k_RepViewHiddenEdge},
                                    {QORViewPolygons, k_RepViewPolygon},
                                    {QORViewNothing, k_RepViewNothing},
                                    {QORViewTransparentSmoothEdges, k_RepViewWithHalfSmoothEdge},
                                    {QORViewWithoutSmoothEdges, k_RepViewWithoutSmoothEdge},
                                    {1 << 15, k_RepViewWitoutVertex},
                                    {QORViewWithoutWires, k_RepViewWithoutWires},
                                    {QORViewWithoutAxes, k_RepViewWithoutAxis},
                                    {QORViewWithoutPoints, k_RepViewWithoutPoints},
                                    {1 << 29, k_RepViewWithoutSmallCurvatureStepEdge}};

// The two member pointers choose the direction. Bits without an entry in the table are dropped, so
// a new bit needs a line there to get through.
uint64_t Translate(uint64_t word, std::span<const Translation> table, uint64_t Translation::*from,
                   uint64_t Translation::*to) {
  uint64_t result = 0;
  if (word == 0) return result;
  for (const Translation& bit : table) result |= word & bit.*from ? bit.*to : 0;
  return result;
}

void TakeColor(Set& set, const Set& source) {
  set.SetColor(source.GetColor());
  // This index says that the real colour is in the second word, which is taken whole, alpha
  // included. An indexed colour leaves the son's second word alone.
  if (source.GetColor() == Set::RGBAColor) set = {set.GetFirstWord(), source.GetSecondWord()};
}

void TakeAlpha(Set& set, const Set& source) {
  // Alpha is the low byte of the second word; the other bits keep the colour.
  set = {set.GetFirstWord(), (set.GetSecondWord() & ~0xFFu) | source.GetAlpha()};
}

// The filter mode that a son inherits in one field: the stronger one, but a son may force its own.
uint64_t CombineFilterModes(uint64_t father, uint64_t combined, unsigned shift) {
  // A field holds the node's own mode, and two bits higher the inherited one. The father's two are
  // merged, as either counts for his sons.
  const uint64_t above = (father >> shift | father >> (shift + 2)) & k_FilterMask,
                 own = combined >> shift & k_FilterMask;
  // With 2 above and 0 of its own, a son gets 2 in the inherited bits while its own bits stay 0.
  const uint64_t mode = own == k_ForceInherit ? own : std::max(above, own);
  return (combined & ~(k_FilterInheritMask << shift)) | mode << (shift + 2);
}

// Whose filter decides a field; null for nobody's.
const Set* FindFilterSet(uint64_t father, const Set& fatherSet, uint64_t son, const Set& sonSet) {
  constexpr uint64_t AnyFilter = k_FilterMask | k_FilterInheritMask;
  // The father decides if he has a filter, unless the son forces its own or the inherited mode
  // leaves it to the scene.
  if (father & AnyFilter && !(son & k_ForceInherit) && (father & k_FilterInheritMask) != k_FilterScenegraph)
    return &fatherSet;
  // Without a filter of its own the son falls back on the scene too; the attributes then stay as
  // they were resolved.
  const bool byScene = (son & k_FilterMask) == k_Scenegraph || !(son & k_FilterMask);
  return byScene ? nullptr : &sonSet;
}

void ExtractFilters(Own::TempAttr& own, const QOR3DFilterBagRep& bag) {
  // Two flags, since a filter that turns the mode off must differ from no filter at all.
  if (const auto mode = bag.GetZModeFilterValue(); mode != bag.NoZModeFilter)
    own.flags |= k_HasZmodeFilter | (mode == bag.ZModeOn ? uint64_t{k_ZmodeFilterValue} : 0);
  int modes = 0;
  if (FAILED(bag.GetGASInheritFilterValue(modes)) || modes == 0) return;
  if (Set imposed;
      !(own.flags & (k_AsmColor | InheritsColor)) && SUCCEEDED(bag.GetGASFilterAttribute(imposed)))
    TakeColor(own.attributes, imposed);
  // The bit of a kind turns its inheritance on, and the bit of twice that value turns it off. So
  // QORInheritColor sets the colour flag and 2 * QORInheritColor clears it. If both are there the
  // clearing wins, as it comes last.
  constexpr unsigned Colors = QORInheritASMColor | QORInheritColor;
  own.flags = (own.flags | k_HasGASFilter | Own::ConvertInheritance(modes & Colors)) &
              ~Own::ConvertInheritance(modes / 2 & Colors);
}

class AttributesPostProcess : public VisSGDeferredPostProcess {
 public:
  explicit AttributesPostProcess(VisSGOccurrenceObserver& observer)
      : VisSGDeferredPostProcess(observer, VisSGPostProcess_Attributes, VisSGFeature_Attributes) {}

 private:
  bool _UpdatePostProcess(const Context& context, Node& node) override {
    VisSGDeferredPostProcess::_UpdatePostProcess(context, node);
    constexpr uint64_t Shown = Node::UnobservedShowInHierarchy, Hidden = Node::UnobservedNoShowInHierarchy;
    uint64_t found = 0;
    if (!node.IsObservable()) {
      // An unobserved node has no sons to ask, so its own show mode and that of the nearest
      // feature decide.
      const Own* const above = Node::Nearest<Own>(&node);
      found = node.GetSGNode()->GetRepGAS().GetShowMode() ||
                      (above && above->GetGraphicAttributeSet().GetShowMode())
                  ? Hidden
                  : Shown;
      // What lies in it is not known.
      if (node.IsTerminal() && node.GetSGNode()->GetChildren()) found |= Hidden;
    }
    // With a child missing from the graph nothing can be ruled out, so both flags are set.
    if (node.Has(Node::MissingChildInOccurrenceGraph | Node::VisitedInFrames)) found = Shown | Hidden;
    // The sons add their flags to those of the node, and the loop below picks out the two that
    // matter.
    node.ForEachAliveSon([&](const Node& son) { found |= son.GetFlags(); });
    for (const uint64_t flag : {Shown, Hidden}) node.SetInView(flag, found & flag, &GetObserver());
    return true;
  }
};

}  // namespace

void Own::Assign(const TempAttr& resolved) {
  _attributes = resolved.attributes;
  _viewMode = resolved.viewMode;
  SetAllFlags(resolved.flags);
}

unsigned Own::GetFlagsForRender() const {
  // Filter fields and other internal flags have no entry in the table, so renders don't see them.
  return static_cast<unsigned>(Translate(_bits, InheritanceBits, &Translation::own, &Translation::ofRep));
}

uint64_t Own::GetRepViewMode() const {
  return Translate(_viewMode, ViewBits, &Translation::own, &Translation::ofRep);
}

uint64_t Own::ConvertInheritance(unsigned mode) {
  return Translate(mode, InheritanceBits, &Translation::ofRep, &Translation::own);
}

uint64_t Own::ConvertViewMode(int viewMode, int notForced) {
  // The cast to unsigned keeps a set top bit from spreading into the upper half of the 64-bit
  // word.
  return Translate(static_cast<unsigned>(viewMode), ViewBits, &Translation::ofRep, &Translation::own) |
         (notForced ? 0 : uint64_t{k_forceRepViewModeMask});
}

uint64_t Own::RepViewModeInheritance(uint64_t father, uint64_t son) {
  // The father's bits are taken as a block: if he has one of them, the son's are dropped rather
  // than added. The forcing bits of both add up.
  return ((father & k_RepViewAlwaysMask ? father : son) & k_RepViewAlwaysMask) |
         ((father | son) & k_forceRepViewModeMask);
}

void Own::ExtractInfoFromRep(TempAttr& own, QORRep& rep) {
  own = {rep.GetRepGAS(), ConvertInheritance(rep.GetInheritanceMode())};
  const auto* const bag =
      VisSGRepClass::Of(rep).isFilterBag ? static_cast<QOR3DFilterBagRep*>(&rep) : nullptr;
  int viewMode = 0, notForced = 1;
  // A view mode in the bag's filter goes before that of the rep. It isn't forced, as notForced
  // keeps its 1.
  if (!bag || FAILED(bag->GetRepViewModeInFilter(viewMode)))
    viewMode = rep.ViewMode(QORViewAnyBits, &notForced);
  // A mode of 0 adds nothing, not even the forcing bits.
  if (viewMode) own.viewMode = ConvertViewMode(viewMode, notForced);
  if (bag) ExtractFilters(own, *bag);
  if (uint32_t forced = 0;
      SUCCEEDED(rep.GetAttribute(VisAttributeID_RenderingMode, VisDataType_UInt32, &forced)) && forced) {
    // Added to the mode found above and passed with 0 for notForced, so that the whole is forced.
    own.viewMode |= ConvertViewMode(
        viewMode | static_cast<int>(forced & (QORViewFaces | QORViewEdges | QORViewMaterials)), 0);
  }
  if (!rep.IsIn3DBackground()) own.flags |= k_Background3DViewMode;
  if (rep.IsFiltered()) own.flags |= k_Filtered;
  // The index is stored in the flags themselves, and only where the look flag says that it counts.
  if (own.flags & k_GASLook)
    own.flags |= static_cast<uint64_t>(rep.GetDefaultLookIdx()) << k_GASLookValueShift;
}

uint64_t Own::CombineInheritance(uint64_t father, uint64_t son) {
  constexpr uint64_t Passed = k_ClassicInherit | k_OtherFlagsMask | InheritsAlpha | InheritsColor;
  // A bag that filters colours cuts off colour inheritance from above. This must happen before the
  // father's flags are merged in.
  if (son & k_HasGASFilter) father &= ~(InheritsColor | k_AsmColor);
  // The inner call settles the colour field and the outer one the alpha field, both against the
  // same father's flags.
  return CombineFilterModes(father, CombineFilterModes(father, (father & Passed) | son, k_ColorShift),
                            k_AlphaShift);
}

void Own::ApplyInheritance(const Own& father, TempAttr& son, const QORGraphicAttributeSet& filterSet) {
  // What the father shows of the kinds that are imposed is what the outermost rep imposes.
  const QORGraphicAttributeSet& above = father._attributes;
  QORImposedLook imposed;
  // The father's render flags tell which kinds he imposes; kinds that aren't imposed stay the
  // son's own.
  imposed.Add(above, QORImposedLook::GetKinds(static_cast<int>(father.GetFlagsForRender()), above));
  const uint32_t passed = above.GetFirstWord() & (Set::ShowFree | Set::Hidden);
  QORGraphicAttributeSet& own = son.attributes;
  own = imposed.Apply(own);
  // Added after the imposed look, so that what lies below a hidden father is hidden as well.
  own = {own.GetFirstWord() | passed, own.GetSecondWord()};
  // Lowlight replaces even an imposed colour. A colour filter, applied last, can still replace
  // this one.
  if (own.GetLowlightMode()) own.SetColor(QORColorLowlight);
  if (father.Has(k_GASLook)) son.flags |= father._bits & k_GASLookValueMask;
  ApplyInheritanceFilter(father._filterSet, father.GetAllFlags(), son, filterSet);
}

// Filters have the last word, after ordinary inheritance. The son's flags must have been through
// CombineInheritance if there is a father.
void Own::ApplyInheritanceFilter(const QORGraphicAttributeSet& fatherFilterSet, uint64_t father,
                                 TempAttr& son, const QORGraphicAttributeSet& filterSet) {
  const auto deciding = [&](unsigned shift) {
    // Shifts the field down to bit 0, where FindFilterSet looks for it.
    return FindFilterSet(father >> shift, fatherFilterSet, son.flags >> shift, filterSet);
  };
  if (const auto* const set = deciding(k_ColorShift)) TakeColor(son.attributes, *set);
  // Must follow the colour, which may bring an alpha of its own from another set.
  if (const auto* const set = deciding(k_AlphaShift)) TakeAlpha(son.attributes, *set);
  const uint64_t above = father >> k_RepViewFilterInhShift, own = son.flags >> k_RepViewFilterInhShift;
  // With no view filter above, the son's field stays as it is.
  if (above & (k_FilterMask | k_FilterInheritMask)) {
    if ((own & k_FilterMask) == k_Scenegraph || (above & k_FilterInheritMask) == k_FilterScenegraph) {
      // Left to the scene, mesh and edge follow the son's resolved view mode, which is why that is
      // settled first.
      son.flags = (son.flags & ~(k_RepViewFilterMesh | k_RepViewFilterEdge)) |
                  (son.viewMode & (k_RepViewMesh | k_RepViewEdge)) << k_RepViewFilterShift;
    } else if (!(own & k_ForceInherit)) {
      // The father's field is taken whole, his inherited bits included, so that it reaches the
      // sons below as well.
      son.flags = (son.flags & ~k_RepViewFilterMask) | (father & k_RepViewFilterMask);
    }
  }
  // Flag and value go together: a son with a filter of its own takes neither.
  if (!(son.flags & k_HasZmodeFilter)) son.flags |= father & (k_HasZmodeFilter | k_ZmodeFilterValue);
}

// Doesn't attach the feature. The caller does, and must be ready for null, which means that the
// node shows the same as what is above it.
Own* VisSGAttributesHandler::Make(QORRep& rep, Node* father, uint64_t filterFlags, const Set& filterSet) {
  Own::TempAttr own;
  Own::ExtractInfoFromRep(own, rep);
  own.flags |= filterFlags;
  const Own* const above = Node::Nearest<Own>(father);
  if (above) {
    own.flags = Own::CombineInheritance(above->GetAllFlags(), own.flags);
    own.viewMode = Own::RepViewModeInheritance(above->_viewMode, own.viewMode);
    Own::ApplyInheritance(*above, own, filterSet);
  } else if (filterFlags) {
    // At the top there is no father, but the node's own filter must still take effect; an empty
    // set and no flags stand in for him.
    Own::ApplyInheritanceFilter({}, 0, own, filterSet);
  }
  // This flag has served its purpose in CombineInheritance. Left in, it would spoil the comparison
  // below.
  own.flags &= ~k_HasGASFilter;
  // A node with a filter keeps its feature even if nothing differs, since its filter is remembered
  // there.
  if (!filterFlags && own == (above ? above->GetResolved() : Own::TempAttr())) return nullptr;
  Own* const feature = Own::Create(GetObserver(), own);
  // Kept apart from the resolved flags, which also hold what came from above. Refresh needs the
  // node's own alone.
  feature->_ownFilterFlags = filterFlags;
  // A feature without a filter of its own carries on the set from above, as its sons look no
  // further than the nearest feature.
  feature->_filterSet = filterFlags || !above ? filterSet : above->_filterSet;
  return feature;
}

bool VisSGAttributesHandler::Refresh(Node& node) {
  if (!Serves(node)) return false;
  const Own* const former = node.Own<VisSGAttributesFeature>();
  const uint64_t filterFlags = former ? former->_ownFilterFlags : 0;
  // Made before the erase below, because the filter is read from the former feature.
  Own* const fresh =
      Make(*node.GetSGNode(), node.GetFather(), filterFlags, filterFlags ? former->_filterSet : Set());
  EraseFeature(node);
  node.AddFeature(fresh);
  // Renders combine what the reps of a path impose in ways that no feature shows: an alpha below an imposed
  // colour, or a highlight that a lowlight of the same rep takes back.
  return true;
}

void VisSGAttributesHandler::Notify(Node& top) {
  // The whole branch is marked, since what is below inherits from this node even where it has no
  // feature of its own.
  top.SetDirtyRecursively(VisSGPostProcess_Attributes);
  VisSGHandlerOf::Notify(top);
}

void VisSGAttributesHandler::UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) {
  // Changes without a filter take the general way; what follows is for a filter set on a single
  // occurrence.
  if (!change.filterFlags) return VisSGHandlerOf::UpdateFeature(change, rep);
  Node* const son = GetObserver().RetrieveMatchingOccurrenceNode(GetObserver(), rep, change.targetNode);
  if (!son || son->IsMarkedForDeletion() || !Serves(*son)) return;
  // This flag alone, with no mode beside it, takes the filter away.
  const bool removes = change.filterFlags == k_HasAttrFilter;
  EraseFeature(*son);
  // The erase may come first here, as Make starts from the father and gets the filter from the
  // change.
  son->AddFeature(
      Make(rep, son->GetFather(), removes ? 0 : change.filterFlags, removes ? Set() : change.filterSet));
  // The features below were resolved against the old one, so they follow once the new one is in
  // place.
  RefreshBranch(*son);
  Notify(*son);
}

VisSGPostProcessHandler* CreateAsyncAttributesPostProcess(VisSGOccurrenceObserver& observer) {
  return new AttributesPostProcess(observer);
}
