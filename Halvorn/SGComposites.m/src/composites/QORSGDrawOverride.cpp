/*
 * Looks for something that can draw, cull or pick in place of a rep. Both entry points first try
 * an alternate rep, then find the context of the render, take the rep's ring of composites chained
 * for that context, and borrow from it the composite that suits the kind of render. A false answer
 * sends the rep on to its own drawing, so each step that finds nothing simply gives up. Along the
 * way a render may be given the default context, and out-of-core composites may add jobs to the
 * manager's frame.
 */
#include "composites/QORSGDrawOverride.h"

#include "composites/QORCompAlternateRep.h"
#include "composites/QORCompBoundingElement.h"
#include "composites/QORCompRenderable.h"
#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGManager.h"
#include "graph/QORRepDrawInfoServices.h"
#include "io/QORCompOutOfCore.h"
#include "render/QORRepRender.h"
#include "silhouettes/QOROutlineCullingRender.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

template <class Kind>
QOROnStackBorrowPtr<Kind> Borrow(QORSGCompositeRing& ring) {
  // The ring's result code is dropped, so callers must test the view itself.
  QOROnStackBorrowPtr<Kind> view;
  ring.BorrowViewFromTag(Kind::Trait().GetTraitTag(), view);
  return view;
}

// What a culling render draws in place of the rep; null for the rep itself.
QORRep* TakeAlternateRep(QORRep& rep, const QORRender& render) {
  const QORSupport* const support = render.IsACullingRender() ? render.GetSupport() : nullptr;
  if (!support || !support->GetLetter().IsAlternateRepVisuActivated()) return nullptr;
  // Alternates hang on the ring reserved for the render engine, so the context of the viewer plays
  // no part in finding them.
  QORSGCompositeRing* const ring = rep.GetCompositeRing()->GetReserved(QORSGContext::RenderEngine);
  const auto composite = ring ? Borrow<QORCompAlternateRep>(*ring) : nullptr;
  QORRep* const alternate = composite ? composite->GetAlternateRep() : nullptr;
  // A rep that is its own alternate must be refused: drawing it would lead straight back here
  // without end.
  if (!alternate || alternate == &rep) return nullptr;
  // Only once: it is an edit to whoever watches the scene.
  if (QORRepDrawInfoServices::GetDrawInformation(rep)) rep.ClearDrawInformation();
  return alternate;
}

// Its outline, not that of the rep which the render was told of.
void AnnounceOutline(QORRep& alternate, QORRender& render) {
  if (render.IsAOutlineCullingRender()) static_cast<QOROutlineCullingRender&>(render).BeginRep(alternate);
}

QORRepRender* AsRepRender(QORRender& render) {
  // The kind is checked first because the static_cast itself checks nothing.
  return render.GetMetaObject()->IsAKindOf(QORRepRender::MetaObject()) ? static_cast<QORRepRender*>(&render)
                                                                       : nullptr;
}

QORSGContext* GetContextOfViewer(const QORRender& render) {
  const QOR3DViewpoint* const viewpoint = render.Get3DViewpoint();
  QORSGContext* context = nullptr;
  if (viewpoint) QORSGContext::GetExternalAssociation(viewpoint->GetViewer(), context);
  return context;
}

// A render without a context gets that of its viewer, or the default one for good.
QORSGContext* ResolveContext(QORRepRender& render) {
  if (QORSGContext* const context = render.GetSGContext()) return context;
  if (!render.Get3DViewpoint()) return nullptr;
  // The context of a viewer is returned but not stored, so it is looked up again for the next rep.
  // Only the default is kept on the render, and from then on the first line answers.
  if (QORSGContext* const context = GetContextOfViewer(render)) return context;
  render.SetSGContext(&QORSGContext::Get(QORSGContext::Default));
  return render.GetSGContext();
}

void ScheduleJobs(QORCompOutOfCore& rep, QORSGManager& manager) {
  QORSGMsgLoopJobs* jobs = nullptr;
  manager.AcquireMsgLoopJobs(jobs);
  // Without jobs there is nothing to give back. Past this point the jobs must be returned on every
  // path.
  if (!jobs) return;
  rep.ScheduleJobs(1, 1.0f, *jobs);
  manager.ReturnMsgLoopJobs(jobs);
}

bool BoundsRep(QORSGCompositeRing& ring, QORRepRender& render, int inside) {
  const auto element = Borrow<QORCompBoundingElement>(ring);
  return element && SUCCEEDED(element->Render(render, inside));
}

}  // namespace

bool QORSGDrawOverride::DrawsShading(QORRep& rep, QORRender& render, int inside, int* decision) {
  if (QORRep* const alternate = TakeAlternateRep(rep, render)) {
    AnnounceOutline(*alternate, render);
    alternate->DrawShading(render, inside);
    return true;
  }
  const bool isPicking = render.IsAPickingRender();
  // Past this line a culling render is also a picking one, so the later test for a culling render
  // without a manager concerns only renders that are both.
  if (render.IsACullingRender() && !isPicking) return false;
  QORRepRender* const repRender = AsRepRender(render);
  if (!repRender) return false;
  // This branch works on the rep's own ring and needs neither context nor manager. Other renders
  // that aren't of the named kind leave here with false.
  if (!isPicking && !render.IsA3DBoundingBoxRender()) {
    return render.IsAKindOf("QOR3DBoundingBoxRender") &&
           BoundsRep(*rep.GetCompositeRing(), *repRender, inside);
  }
  QORSGContext* const context = ResolveContext(*repRender);
  if (!context) return false;
  // An own pointer, because the getter hands out a reference to the member that SetSGManager
  // replaces.
  const QORCompositeTPtr<QORSGManager> manager = context->GetSGManager();
  if (render.IsACullingRender() && !manager) return false;
  const QORSGCompositeRing::Ptr ring = rep.GetCompositeRing()->GetChainedRingForContext(*context);
  if (!ring) return false;
  if (isPicking) {
    const auto pickable = Borrow<QORCompPickable>(*ring);
    // Only S_OK counts as picked. With S_FALSE the rep goes on to be picked itself, whereas Render
    // below is satisfied with any success code.
    return pickable && pickable->Pick(*repRender, inside) == S_OK;
  }

  int ownDecision = -1;
  // With a place of its own the code below needn't care whether the caller passed one.
  if (!decision) decision = &ownDecision;
  if (*decision == -1) *decision = rep.IsOkToDraw(render, inside);
  // Nothing is drawn, yet the answer is true, because a rep that isn't to be drawn has nothing
  // left to do either.
  if (*decision == 0) return true;
  // Runs before the renderable, and its result doesn't change what follows.
  if (const auto cullable = Borrow<QORCompCullable>(*ring)) cullable->Cull(*repRender, inside);
  const auto renderable = Borrow<QORCompRenderable>(*ring);
  if (renderable && SUCCEEDED(renderable->Render(*repRender, inside))) return true;
  const auto outOfCore = Borrow<QORCompOutOfCore>(*ring);
  // Reached only when no renderable succeeded. The jobs come from the manager, so without one
  // nothing is scheduled; the rep draws itself in both cases.
  if (outOfCore && manager) ScheduleJobs(*outOfCore.Ptr(), *manager);
  return false;
}

bool QORSGDrawOverride::DrawsPath(QORRep& rep, QORRender& render, int inside, QORRepPath& path) {
  if (QORRep* const alternate = TakeAlternateRep(rep, render)) {
    alternate->DrawPath(render, inside, path);
    return true;
  }
  if (rep.IsObservable() && !render.IsAPickingRender()) return false;
  const QORRepRender* const repRender = AsRepRender(render);
  // The render's own context comes before that of its viewer. Unlike for shading, there is no
  // fallback on the default context and nothing is stored on the render.
  QORSGContext* context = repRender ? repRender->GetSGContext() : nullptr;
  if (!context) context = GetContextOfViewer(render);
  if (!context) return false;
  const QORSGCompositeRing::Ptr ring = rep.GetCompositeRing()->GetChainedRingForContext(*context);
  if (!ring) return false;
  const QORCompositeTPtr<QORSGComposite> renderPath = ring->GetView(QORCompRenderPath::Trait());
  // The cast relies on the trait asked for above. Any code but S_OK, S_FALSE included, leaves the
  // path to the rep.
  return renderPath &&
         static_cast<QORCompRenderPath*>(renderPath.Get())->RenderPath(render, inside, path) == S_OK;
}
