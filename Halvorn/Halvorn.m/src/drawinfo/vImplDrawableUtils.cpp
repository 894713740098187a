#include "drawinfo/vImplDrawableUtils.h"

#include "composites/QORSGCompositeRingOVL.h"
#include "drawinfo/vDrawInformation.h"
#include "graph/QORRep.h"
#include "graph/QORRepDrawInfoServices.h"
#include "graph/QORSupportTypes.h"
#include "graph/QORVizElementType.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORRepRender.h"

void vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(QORRep& rep) {
  if (!GetComposite(rep)) {
    QORSGGetRenderRing(&rep, true)
        ->AddComposite(QORSGCompositeRing::CompositePtr(new QORCompDrawInformationSingle), QORRingAnnounce);
  }
  VisSGObservableStatus::SetObservable(rep, 1);
}

bool vImplDrawableUtils::GetRepDrawInfoBorrowPtr(CompositeBorrow& composite, const QORRep& rep,
                                                 QORSGCompositeRing** ring) {
  if (ring) *ring = rep.GetCompositeRing();
  return QORRepDrawInfoServices::GetCompDrawInformationsBorrow(rep, composite);
}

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

namespace {

struct Look {
  QORGraphicAttributeSet attributes;
  const VisMaterialApplication* material = nullptr;
  const vGfxAttribSGXa* extras = nullptr;
};

Look GetLook(const vDrawInformation& info, const DrawRecord& draw, const QORRep& rep) {
  const unsigned index = draw.GetPoolIndex();
  switch (index < info.GetPoolSize(draw.GetPool()) ? draw.GetPool() : DrawRecord::NoPool) {
    case DrawRecord::GASPool:
      return {info.GetGAS(index).gas};
    case DrawRecord::MaterialPool:
      return {info.GetMatAttrib(index)->gas, info.GetMatAttrib(index)->GetMaterial()};
    case DrawRecord::SGXaPool:
      return {info.GetSGXaAttrib(index)->gas, nullptr, info.GetSGXaAttrib(index)};
    default:
      return {rep.GetRepGAS()};
  }
}

void SetExtras(QORRender& render, const vGfxAttribSGXa& extras) {
  render.SetPointTypeAttribute(extras.pointType);
  render.SetPointSizeAttribute(extras.pointSize);
  if (extras.instanceCount != 0) {
    render.SetCurrentVisAttributeNumInstance(extras.instanceCount);
    render.SetCurrentVisAttributeInstanceBuffer(extras.instanceBuffer);
  }
  if (extras.indirectDrawCount != 0) {
    render.SetCurrentDrawIndirectDrawCount(extras.indirectDrawCount);
    render.SetCurrentDrawIndirectBuffer(extras.indirectDrawBuffer);
  }
}

void ResetExtras(QORRender& render, const vGfxAttribSGXa& extras) {
  if (extras.indirectDrawCount != 0) {
    render.SetCurrentDrawIndirectDrawCount(0);
    render.SetCurrentDrawIndirectBuffer(nullptr);
  }
  if (extras.instanceCount != 0) {
    render.SetCurrentVisAttributeNumInstance(0);
    render.SetCurrentVisAttributeInstanceBuffer(nullptr);
  }
}

// Sets what the flags of the draw ask for, or takes it back.
void ApplyFlags(QORRender& render, const DrawRecord& draw, int on) {
  if (draw.flags & DrawRecord::HiddenEdges) render.InheritElementType(QORVizHiddenEdges, on);
  if (draw.flags & DrawRecord::Filled) {
    render.SetPolygonMode(!on);
  } else if (draw.flags & DrawRecord::AsEdges && vDrawableSemantic::IsTriangles(draw.kind)) {
    render.SetPolygonMode(on);
    render.InheritElementType(QORVizEdges, on);
  }
}

void Push(QORRender& render, const vIVertexAssembly* assembly, const DrawRecord& draw,
          const VisMaterialApplication* material) {
  auto* const withMaterials = material ? dynamic_cast<QORRepRender*>(&render) : nullptr;
  uint32_t word = 0;
  void* pushed = &word;
  if (withMaterials) withMaterials->PushMaterial(material, pushed);
  // Where outlines come without faces, a render would keep the draw from being seen.
  const int outlines = render.ViewMode(QORViewOutlines);
  if (!render.ViewMode(QORViewFaces)) render.SetViewMode(QORViewOutlines, 0);
  render.SetVertexAssembly(assembly);
  render.PushSimpleDraw(draw.range);
  render.SetViewMode(QORViewOutlines, outlines);
  if (withMaterials) withMaterials->PopMaterial(pushed);
}

void Render(QORRender& render, const QORRep& rep, const vDrawInformation& info, const DrawRecord& draw) {
  const vIVertexAssembly* const assembly = info.GetVertexAssembly(draw.range.assembly);
  if (!assembly) return;
  const Look look = GetLook(info, draw, rep);
  const bool isEdge = vDrawableSemantic::IsLines(draw.kind) && rep.GetRepGAS().GetType() != 0;
  if (isEdge) render.InheritElementType(QORVizEdges, 1);
  if (look.extras) SetExtras(render, *look.extras);
  ApplyFlags(render, draw, 1);
  if (render.IsDrawable(look.attributes)) Push(render, assembly, draw, look.material);
  ApplyFlags(render, draw, 0);
  if (isEdge) render.InheritElementType(QORVizEdges, 0);
  if (look.extras) ResetExtras(render, *look.extras);
}

}  // namespace

void vImplDrawableUtils::RenderDrawInformation(QORRender& render, QORRep& rep) {
  const vDrawInformation* const info = rep.GetDrawInformation();
  if (!info) return;
  const auto viewMode = static_cast<uint32_t>(render.ViewMode(-1));
  for (unsigned cursor = 0; const LODListHeader* const lists = info->NextDraw(cursor, viewMode);) {
    for (const DrawRecord& draw : lists->GetPackedRecord(0)->GetDraws()) Render(render, rep, *info, draw);
  }
  render.SetVertexAssembly(nullptr);
}
