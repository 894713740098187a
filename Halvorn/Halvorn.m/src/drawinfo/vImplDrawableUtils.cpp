/*
 * Finds, builds and replays the draw information of reps, which lies in a composite in the rep's
 * ring. The Need functions add a missing composite and have the drawable of the rep's class
 * compute into it, all under one mutex. For drawing, the lists that suit the view mode are walked,
 * each record is resolved to a look, and PushDraw sends it to the render. State that a draw sets
 * on the render is taken back after it, so that the next one starts clean.
 */
#include "drawinfo/vImplDrawableUtils.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <set>
#include <string_view>

#include "System/QORGetEnv.h"
#include "base/QORVizBaseCodeExtension.h"
#include "base/QORVizStaticCodeExtension.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "composites/QORSGContext.h"
#include "culling/QORCullingRender.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vIDrawable.h"
#include "drawinfo/vIVertexAssembly.h"
#include "graph/QORRep.h"
#include "graph/QORRepDrawInfoServices.h"
#include "graph/QORSupportTypes.h"
#include "graph/QORVizElementType.h"
#include "mesh/QORBodyLook.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORRepRender.h"
#include "reps/QOR3DCustomRep.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "surfacic/QOR3DGeomRep.h"
#include "surfacic/QORSurfacicRep.h"
#include "threading/QORParallelFor.h"

// Adds a composite only where none is found, so a repeated call merely sets the status again.
void vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(QORRep& rep) {
  if (!GetComposite(rep)) {
    QORSGGetRenderRing(&rep, true)
        ->AddComposite(QORSGCompositeRing::CompositePtr(new QORCompDrawInformationSingle), QORRingAnnounce);
  }
  VisSGObservableStatus::SetObservable(rep, 1);
}

// The ring is written even when there is no composite and the answer is false.
bool vImplDrawableUtils::GetRepDrawInfoBorrowPtr(CompositeBorrow& composite, const QORRep& rep,
                                                 QORSGCompositeRing** ring) {
  if (ring) *ring = rep.GetCompositeRing();
  return QORRepDrawInfoServices::GetCompDrawInformationsBorrow(rep, composite);
}

// Each output may be null if it isn't wanted. On false, info and data stay untouched, so callers
// set them to null before. Whoever passes a composite keeps the borrow beyond the call; otherwise
// it ends here.
bool vImplDrawableUtils::GetRepDrawInfoPointers(QORSGCompositeRing** ring, CompositeBorrow* composite,
                                                vDrawInformation** info, vDrawableData** data,
                                                const QORRep& rep, unsigned lod) {
  CompositeBorrow local;
  CompositeBorrow& found = composite ? *composite : local;
  if (!GetRepDrawInfoBorrowPtr(found, rep, ring)) return false;
  if (info) found->GetVDrawInformation(lod, *info);
  if (data) *data = found->GetIDrawableData();
  return true;
}

// The borrow ends with the call, so the caller gets a bare pointer that holds nothing itself.
QORCompDrawInformations* vImplDrawableUtils::GetComposite(const QORRep& rep) {
  CompositeBorrow composite;
  return GetRepDrawInfoBorrowPtr(composite, rep) ? composite.Ptr() : nullptr;
}

vDrawInformation* vImplDrawableUtils::GetRepDrawInformation(const QORRep& rep, unsigned lod) {
  vDrawInformation* info = nullptr;
  GetRepDrawInfoPointers(nullptr, nullptr, &info, nullptr, rep, lod);
  return info;
}

vDrawableData* vImplDrawableUtils::GetRepDrawableData(const QORRep& rep) {
  const QORCompDrawInformations* const composite = GetComposite(rep);
  return composite ? composite->GetIDrawableData() : nullptr;
}

auto vImplDrawableUtils::GetLook(const vDrawInformation& info, const DrawRecord& draw,
                                 const QORGraphicAttributeSet& fallback) -> Look {
  const unsigned index = draw.GetPoolIndex();
  // An index past the end of its pool is treated as having no pool: index 7 in a pool of 5 gives
  // the fallback look.
  switch (index < info.GetPoolSize(draw.GetPool()) ? draw.GetPool() : DrawRecord::NoPool) {
    case DrawRecord::GASPool:
      return {info.GetGAS(index).gas};
    case DrawRecord::MaterialPool:
      return {info.GetMatAttrib(index)->gas, info.GetMatAttrib(index)->GetMaterial(), nullptr, nullptr,
              info.GetMatAttrib(index)->decals};
    case DrawRecord::PointPool:
      return {info.GetPointAttrib(index).gas, nullptr, &info.GetGASPointPool()[index]};
    case DrawRecord::SGXaPool:
      return {info.GetSGXaAttrib(index)->gas, nullptr, nullptr, info.GetSGXaAttrib(index)};
    default: {
      // Without a pool, the index is no index but a set of change bits. An index that was out of
      // range must not be read as such bits, hence the 0.
      const uint32_t changes = draw.GetPool() == DrawRecord::NoPool ? index : 0;
      QORGraphicAttributeSet own = QORBodyLook::WithoutHighlights(fallback);
      if (vDrawableSemantic::IsLines(draw.kind)) own.SetType(QORTypeEdge);
      if (changes & DrawRecord::DefaultColor) own.SetColor(QORGraphicAttributeSet::DefaultColor);
      if (changes & DrawRecord::Opaque) {
        // Fills the low byte of the second word and keeps the rest: 0x11223340 becomes 0x112233FF.
        own = {own.GetFirstWord(), own.GetSecondWord() | 0xFF};
        own.SetTransparentMode(0);
      }
      // Comes last, because it derives the hidden look from the attributes with all other changes
      // in them.
      if (changes & DrawRecord::Dashed) own = QORBodyLook::AsHidden({own}).attributes;
      return {own};
    }
  }
}

namespace {

using Look = vImplDrawableUtils::Look;

// Makes them current, or takes them back.
void SetExtras(QORRender& render, const vGfxAttribSGXa& extras, bool on) {
  // Point type and size are only set here; PushDraw puts them back to 0. Everything below is taken
  // back under the same condition under which it was set, so the extras must not change between
  // the two calls.
  if (on) {
    render.SetPointTypeAttribute(extras.pointType);
    render.SetPointSizeAttribute(extras.pointSize);
  }
  if (extras.instanceCount != 0 || extras.instanceBuffer) {
    render.SetCurrentVisAttributeNumInstance(on ? extras.instanceCount : 0);
    render.SetCurrentVisAttributeInstanceBuffer(on ? extras.instanceBuffer : nullptr);
  }
  if (extras.boneTransformationBuffer) {
    render.SetCurrentVisAttributeBoneTransformationBuffer(on ? extras.boneTransformationBuffer : nullptr);
    // Only a culling render takes the number of bones; others get just the buffer.
    if (auto* const culling = dynamic_cast<QORCullingRender*>(&render))
      culling->SetCurrentVisAttributeNumBone(on ? extras.boneCount : 0);
  }
  if (extras.boneInstanceCount > 1 && extras.bonePositionsBuffer) {
    render.SetCurrentVisAttributeNumBoneInstance(on ? extras.boneInstanceCount : 0);
    render.SetCurrentVisAttributeBonePositionsBuffer(on ? extras.bonePositionsBuffer : nullptr);
  }
  if (extras.indirectDrawCount != 0) {
    render.SetCurrentDrawIndirectDrawCount(on ? extras.indirectDrawCount : 0);
    render.SetCurrentDrawIndirectBuffer(on ? extras.indirectDrawBuffer : nullptr);
  }
}

// Sets what the flags of the draw ask for, or takes it back.
void ApplyFlags(QORRender& render, const DrawRecord& draw, int on) {
  if (draw.flags & DrawRecord::HiddenEdges) render.InheritElementType(QORVizHiddenEdges, on);
  if (draw.flags & DrawRecord::Filled) {
    // While on, polygon mode is off whatever the view says; afterwards it follows the view again.
    // In a polygon view it thus goes from 1 to 0 and back to 1. Filled takes precedence over
    // AsEdges.
    render.SetPolygonMode(!on && render.ViewMode(QORViewPolygons));
  } else if (draw.flags & DrawRecord::AsEdges && vDrawableSemantic::IsTriangles(draw.kind)) {
    // The reverse: on for the draw, then as the view has it. Lines need no such change, so only
    // triangles come here.
    render.SetPolygonMode(on || render.ViewMode(QORViewPolygons));
    render.InheritElementType(QORVizEdges, on);
  }
}

void Push(QORRender& render, const vIVertexAssembly* assembly, const DrawRecord& draw, const Look& look) {
  // Most draws have neither material nor decals, and skip the cast. A render that is no
  // QORRepRender draws without them.
  auto* const withMaterials =
      look.material || !look.decals.empty() ? dynamic_cast<QORRepRender*>(&render) : nullptr;
  uint32_t word = 0;
  // The same pointer goes to the push and later to PopLookOfFace, so the word must live until the
  // end of this function.
  void* pushed = &word;
  if (withMaterials && draw.flags & DrawRecord::PartMaterial)
    withMaterials->PushMaterial(look.material, pushed);
  else if (withMaterials)
    withMaterials->PushLookOfFace(look.material, look.decals, pushed);
  // Where outlines come without faces, a render would keep the draw from being seen.
  const int outlines = render.ViewMode(QORViewOutlines);
  if (!render.ViewMode(QORViewFaces)) render.SetViewMode(QORViewOutlines, 0);
  render.SetVertexAssembly(assembly);
  render.PushSimpleDraw(draw.range);
  render.SetViewMode(QORViewOutlines, outlines);
  if (withMaterials) withMaterials->PopLookOfFace(pushed);
}

void Render(QORRender& render, const QORRep& rep, const vDrawInformation& info, const DrawRecord& draw) {
  if (!info.GetVertexAssembly(draw.range.assembly)) return;
  // Draws of the point pool take the attributes of the rep here. Their look has no point entry, so
  // PushDraw leaves point size and type alone.
  const Look look = draw.GetPool() == DrawRecord::PointPool
                        ? Look{rep.GetRepGAS()}
                        : vImplDrawableUtils::GetLook(info, draw, rep.GetRepGAS());
  // Clear ones lie among the clear faces.
  const bool isEdge = vDrawableSemantic::IsLines(draw.kind) && !look.attributes.GetTransparentMode() &&
                      rep.GetRepGAS().GetType() != QORTypeOverlay;
  // Element type and flags are set before IsDrawable is asked, and taken back in reverse order
  // whether or not the draw was pushed.
  if (isEdge) render.InheritElementType(QORVizEdges, 1);
  ApplyFlags(render, draw, 1);
  if (render.IsDrawable(look.attributes)) vImplDrawableUtils::PushDraw(render, info, draw, look);
  ApplyFlags(render, draw, 0);
  if (isEdge) render.InheritElementType(QORVizEdges, 0);
}

}  // namespace

void vImplDrawableUtils::RenderDrawInformation(QORRender& render, QORRep& rep) {
  const vDrawInformation* const info = rep.GetDrawInformation();
  if (!info) return;
  const auto viewMode = static_cast<uint32_t>(render.ViewMode(-1));
  // NextDraw advances the cursor and answers null after the last list.
  for (unsigned cursor = 0; const LODListHeader* const lists = info->NextDraw(cursor, viewMode);) {
    // Takes the first block of each list whatever the sag; ForEachRecord is the one that chooses a
    // level.
    for (const DrawRecord& draw : lists->GetPackedRecord(0)->GetDraws()) Render(render, rep, *info, draw);
  }
  // Leaves no assembly current for whatever is drawn next.
  render.SetVertexAssembly(nullptr);
}

QORCompDrawInformations* vImplDrawableUtils::NeedComposite(QORRep& rep) {
  if (QORCompDrawInformations* const composite = GetComposite(rep)) return composite;
  // Only observable reps of these two kinds get a composite; for all others the answer is null,
  // and nothing is built.
  if (!rep.IsObservable() || !(dynamic_cast<QOR3DGeomRep*>(&rep) || dynamic_cast<QOR3DCustomRep*>(&rep)))
    return nullptr;
  QORSGCompositeRing::Ptr ring = QORSGGetRenderRing(&rep, false);
  const bool isNew = !ring;
  if (isNew) ring = new QORSGCompositeRingOVL(QORSGContext::Get(QORSGContext::RenderEngine));
  ring->AddComposite(QORSGCompositeRing::CompositePtr(new QORCompDrawInformationSingle), QORRingSilent);
  // Picks on other threads find a ring that is complete.
  if (isNew) ring->SetAssociation(&rep, QORAssociateChain);
  // Looked up again, so that the answer is what the rep really offers, or null.
  return GetComposite(rep);
}

static std::recursive_mutex& GetBuildMutex() {
  // Recursive, because NeedDrawInformations calls NeedDrawInformation while it holds the lock.
  // Never deleted, so that it can still be locked while globals are destroyed.
  static auto& mutex = *new std::recursive_mutex;
  return mutex;
}

static vDrawInformation* Compute(QORRep& rep) {
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, &rep);
  vDrawInformation* info = nullptr;
  // A missing drawable and a failed computation both end in null.
  return drawable && SUCCEEDED(drawable->ComputeDrawInfo(rep, 0, info)) ? info : nullptr;
}

vDrawInformation* vImplDrawableUtils::NeedDrawInformation(QORRep& rep) {
  const std::lock_guard lock(GetBuildMutex());
  // Looked up under the lock, so that a second thread asking for the same rep finds what the first
  // one built. Without a composite, the null is passed on and nothing is computed.
  vDrawInformation* const info = GetRepDrawInformation(rep, 0);
  return info || !NeedComposite(rep) ? info : Compute(rep);
}

void vImplDrawableUtils::NeedDrawInformations(std::span<QOR3DRep* const> bodies) {
  const std::lock_guard lock(GetBuildMutex());
  std::vector<QOR3DRep*> missing;
  for (QOR3DRep* const body : bodies) {
    if (!GetRepDrawInformation(*body, 0)) missing.push_back(body);
  }
  // The same body may come twice, and must not be computed by two threads at once. Sorting brings
  // equal pointers together for unique.
  std::ranges::sort(missing);
  missing.erase(std::ranges::unique(missing).begin(), missing.end());
  // Whatever changes the rep or its ring is done here, on one thread. Bodies that can't have a
  // composite drop out.
  std::erase_if(missing, [](QOR3DRep* body) {
    body->GetBoundingElement();  // computed when it is first asked for
    return !NeedComposite(*body);
  });
  // The first one of a class loads the libraries that all need.
  std::set<const QORMetaClass*> classes;
  // With classes A, A, B, B, B, one A and one B are built here and three bodies remain. One that
  // fails stays in the list and is tried again below.
  std::erase_if(missing, [&](QOR3DRep* body) {
    return classes.insert(body->GetMetaObject()).second && NeedDrawInformation(*body);
  });
  // Unless extensions may come from several threads, the others wait until they are wanted.
  if (!QORVizBaseCodeExtension::GetCodeExtensionUseMultiPro()) return;
  constexpr size_t Share = 32;
  // Rounded up: 70 bodies make 3 shares of 32, 32 and 6, and none make 0. The shares call Compute
  // directly, since this thread holds the mutex until they are done and NeedDrawInformation would
  // wait for it forever.
  QORParallelFor((missing.size() + Share - 1) / Share, [&](size_t share) {
    const std::span rest = std::span(missing).subspan(share * Share);
    for (QOR3DRep* const body : rest.first(std::min(Share, rest.size()))) Compute(*body);
  });
}

QORCullingRender* vImplDrawableUtils::AsRecorder(QORRender& render) {
  auto* const culling =
      render.IsACullingRender() && render.GetMetaObject()->IsAKindOf(QORCullingRender::MetaObject())
          ? static_cast<QORCullingRender*>(&render)
          : nullptr;
  // Also null for a culling render that has draw information switched off, so callers need just
  // one test.
  return culling && culling->IsVDrawInfoEnabled() ? culling : nullptr;
}

bool vImplDrawableUtils::DriverDrawsRanges(const QORRender& render) {
  return render.GetSupport() && render.GetSupport()->HasDrawFeature(QORDrawsRanges);
}

bool vImplDrawableUtils::IsCompiledPathForced(const QORRender& render) {
  return render.GetSupport() && render.GetSupport()->GetLetter().GetCurrentQuality(true).ForceCompiledPath;
}

bool vImplDrawableUtils::IsDrawInformationForced() {
  // Read once, so later changes to the environment have no effect. The first variable counts as a
  // number, the second as text: "abc" leaves the first off but turns the second on.
  static const bool forced = [] {
    const char *const number = QORGetEnv("VolUseDI_3DCustomRep"),
                      *const text = QORGetEnv("VisForceDrawInfoUsageInVolatileFor3DCustomRep");
    return (number && std::atoi(number) != 0) || (text && std::string_view(text) != "0");
  }();
  return forced;
}

void vImplDrawableUtils::ForEachRecord(const vDrawInformation& info, int viewMode, float sag,
                                       const std::function<void(const DrawRecord&)>& action) {
  for (unsigned cursor = 0;
       const LODListHeader* const lists = info.NextDraw(cursor, static_cast<uint32_t>(viewMode));) {
    const auto act = [&](const DrawListHeader& draws) {
      for (const DrawRecord& draw : draws.GetDraws()) {
        // Actions can rely on the assembly being there.
        if (info.GetVertexAssembly(draw.range.assembly)) action(draw);
      }
    };
    // Usually one block is chosen by the sag. Size classes are not alternatives to one another, so
    // all their blocks are visited.
    if (info.GetLODMode() != vDrawInformation::SizeClasses) {
      act(*SelectDrawInfoLodBlock(lists, sag));
    } else {
      // A count of 0 still means one block.
      for (unsigned i = 0; i < std::max(lists->lodCount, 1u); ++i) act(*lists->GetPackedRecord(i));
    }
  }
}

void vImplDrawableUtils::ForEachDraw(const vDrawInformation& info, int viewMode, float sag,
                                     const DrawAction& action) {
  ForEachRecord(info, viewMode, sag, [&](const DrawRecord& draw) {
    // No rep is at hand, so records without a pool start from default attributes rather than from
    // those of a rep.
    Look look = GetLook(info, draw, {});
    action(draw, look);
  });
}

void vImplDrawableUtils::ForEachDraw(QORRender& render, const vDrawInformation& info, float sag,
                                     const DrawAction& action) {
  // All bits of the view mode are asked for, as the lists are chosen by the whole of it.
  ForEachDraw(info, render.ViewMode(~0), sag, action);
  render.SetVertexAssembly(nullptr);
}

void vImplDrawableUtils::PushDraw(QORRender& render, const vDrawInformation& info, const DrawRecord& draw,
                                  const Look& look) {
  // Point size and type must be current before the draw is pushed. If a look had both point and
  // extras, those of the extras would win.
  if (look.point) {
    render.SetPointSizeAttribute(look.point->pointSize);
    render.SetPointTypeAttribute(look.point->pointType);
  }
  if (look.extras) SetExtras(render, *look.extras, true);
  Push(render, info.GetVertexAssembly(draw.range.assembly), draw, look);
  if (look.extras) SetExtras(render, *look.extras, false);
  // SetExtras doesn't take point size and type back, so this covers both sources. A look with
  // neither leaves the render's values as they were.
  if (look.point || look.extras) {
    render.SetPointSizeAttribute(0);
    render.SetPointTypeAttribute(0);
  }
}
