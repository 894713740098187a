/*
 * Checks how composites attached to a rep change what a render draws for it. Probe draws nothing
 * itself: it notes the symbol of the markers that reach it, so a test tells by STAR or DOT whether
 * the rep or its substitute was drawn. The fixture opens the draw on its viewpoint before the test
 * body and closes it afterwards. In between, tests attach composites to the shared leaf rep,
 * switch the render's picking, culling or bounds state and visit the leaf again.
 */
#include "composites/QORCompAlternateRep.h"
#include "composites/QORCompClassicRep.h"
#include "composites/QORCompRenderable.h"
#include "composites/QORCompactingLODRender.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGDrawOverride.h"
#include "graph/QORRepPath.h"
#include "occurrence/VisSGObservableStatus.h"
#include "primitives/QOR3DMarkerGP.h"
#include "render/RenderFixture.h"
#include "reps/QOR3DCustomRep.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

class Probe : public QORRepRender {
 public:
  explicit Probe(const QORSupport& support) : QORRepRender(support) { SetViewMode(1, 1); }

  bool IsA3DBoundingBoxRender() const override { return bounds; }
  void Draw3DMarker(QOR3DMarkerGP& marker) override { drawn.push_back(marker.GetSymbolType()); }
  // Starts from an empty list, so the result holds the markers of this visit only; an empty result
  // means that a composite has answered in the rep's place.
  std::vector<int> Visit(QORRep& rep) {
    drawn.clear();
    rep.Draw(*this, 0);
    return drawn;
  }
  void Pick(bool on) { _isPicking = on; }
  void Cull(bool on) { _isCulling = on; }

  bool bounds = false;
  std::vector<int> drawn;
};

class Pickable : public QORSGCompositeHost1<QORCompPickable, QORSGComposite> {
 public:
  explicit Pickable(HRESULT answer) : answer(answer) {}
  HRESULT Pick(QORRepRender&, int) override { return answer; }
  // May be changed between visits: S_OK keeps the rep from being drawn, S_FALSE lets the drawing
  // go on.
  HRESULT answer;
};
class PathDrawer : public QORSGCompositeHost1<QORCompRenderPath, QORSGComposite> {
 public:
  HRESULT RenderPath(QORRender&, int, QORRepPath&) override { return S_OK; }
};

using Symbols = std::vector<int>;

class QORSGDrawOverrideTest : public RenderTest {
 protected:
  QORSGDrawOverrideTest() : render(support) { render.BeginDraw(viewpoint); }
  ~QORSGDrawOverrideTest() override {
    render.EndDraw(viewpoint);
    rep->Destroy();
  }

  static QOR3DCustomRep* MakeLeaf(QORSymbolType symbol) {
    QOR3DCustomRep* const leaf = QOR3DCustomRep::CreateRep();
    const float origin[3] = {};
    leaf->AddGP(new QOR3DMarkerGP(origin, 1, symbol, 0), {});
    leaf->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 5));
    return leaf;
  }
  void Attach(std::initializer_list<QORCompositeTPtr<QORSGComposite>> composites) {
    const QORSGCompositeRing::Ptr ring(new QORSGCompositeRingDefaultImpl(QORSGContext::Get(0)));
    for (const auto& composite : composites) ring->AddComposite(composite, QORRingAnnounce);
    ring->SetAssociation(rep, QORAssociateRing);
  }

  Probe render;
  QOR3DCustomRep* rep = MakeLeaf(STAR);
};

}  // namespace

TEST_F(QORSGDrawOverrideTest, AlternateRepIsDrawnWhereWanted) {
  QORSurfacicRep* const other = QORSurfacicRep::CreateRep();
  const float origin[3] = {};
  other->AddGeomElt(QORFreePoint, new QOR3DMarkerGP(origin, 1, DOT, 1), nullptr);
  const QORCompositeTPtr<QORCompAlternateRep> composite(new QORCompAlternateRepImpl);
  composite->SetAlternateRep(other);
  QORSGGetRenderRing(rep, true)->AddComposite(composite, QORRingAnnounce);
  support.GetLetter().ActivateAlternateRepVisu(true);
  // Activation alone is not enough: the alternate is drawn only while the render is culling as
  // well.
  EXPECT_EQ(render.Visit(*rep), Symbols{STAR});
  render.Cull(true);
  EXPECT_EQ(render.Visit(*rep), Symbols{DOT});
  support.GetLetter().ActivateAlternateRepVisu(false);
  EXPECT_EQ(render.Visit(*rep), Symbols{STAR});
  composite->SetAlternateRep(nullptr);
  // The composite has given back its reference, so the one left is for Destroy below.
  EXPECT_EQ(other->GetRefCount(), 1u);
  other->Destroy();
}

// The rep of the classic composite is drawn only for a bounding box render. If that composite
// holds the visited rep itself, or none, the rep's own marker is drawn instead.
TEST_F(QORSGDrawOverrideTest, RenderableDrawsForBounds) {
  QOR3DCustomRep* const other = MakeLeaf(DOT);
  const QORCompositeTPtr<QORCompClassicRep> classicRep(new QORCompClassicRepDefaultImpl);
  classicRep->SetRep(other, 1);
  Attach({new QORCompRenderableDefaultImpl, classicRep});
  EXPECT_EQ(render.Visit(*rep), Symbols{STAR});
  render.bounds = true;
  EXPECT_EQ(render.Visit(*rep), Symbols{DOT});
  classicRep->SetRep(rep, 1);  // must not go round for ever
  EXPECT_EQ(render.Visit(*rep), Symbols{STAR});
  classicRep->SetRep(nullptr, 1);
  EXPECT_EQ(render.Visit(*rep), Symbols{STAR});
  other->Destroy();
}

TEST_F(QORSGDrawOverrideTest, PickableAnswersForItsRep) {
  render.Pick(true);
  const QORCompositeTPtr<Pickable> pickable(new Pickable(S_FALSE));
  Attach({pickable});
  EXPECT_EQ(render.Visit(*rep), Symbols{STAR});
  pickable->answer = S_OK;
  EXPECT_EQ(render.Visit(*rep), Symbols{});
}

// The override needs a composite that renders paths, a context on the render, and a rep that is
// either unobserved or being picked. The steps below add or take away one of these at a time.
TEST_F(QORSGDrawOverrideTest, PathIsDrawnForUnobservedReps) {
  QORRepPath path;
  VisSGObservableStatus::SetObservable(*rep, 0);
  EXPECT_FALSE(QORSGDrawPathOverride(rep, &render, 0, path));
  Attach({new PathDrawer});
  EXPECT_FALSE(QORSGDrawPathOverride(rep, &render, 0, path));  // the render has no context yet
  render.SetSGContext(&QORSGContext::Get(0));
  EXPECT_TRUE(QORSGDrawPathOverride(rep, &render, 0, path));
  VisSGObservableStatus::SetObservable(*rep, 1);
  EXPECT_FALSE(QORSGDrawPathOverride(rep, &render, 0, path));
  render.Pick(true);
  EXPECT_TRUE(QORSGDrawPathOverride(rep, &render, 0, path));
}

TEST_F(QORSGDrawOverrideTest, CompactingRenderSeesEverythingButLoadsLittle) {
  QORCompactingLODRender compacting(support);
  EXPECT_EQ(compacting.IsInside(QOR3DBoundingSphere()), 1);
  int granted = 0;
  while (compacting.AllowForceDownload()) ++granted;
  EXPECT_EQ(granted, 100);
  // The hundred downloads are used up by now, so this grants exactly one more: the next call
  // succeeds and the one after it fails.
  compacting.IncrAllowForceDownload();
  EXPECT_EQ(compacting.AllowForceDownload(), 1);
  EXPECT_EQ(compacting.AllowForceDownload(), 0);
}
