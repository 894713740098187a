/*
 * Follows the calls that a rep makes on its render while it is drawn, without looking at a
 * picture. Probe turns the calls into lines of text, and each visit hands over its log, which a
 * test compares as a whole, order included. Door merely notes whether a path gets into a rep.
 * DrawingTest opens a frame before a test body runs and closes it afterwards. Its leaves hold
 * markers, whose symbol numbers tell which primitive was reached.
 */
#include <gtest/gtest.h>

#include "filters/QORVisClippingFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "graph/QORSupportTypes.h"
#include "primitives/PrimitiveSupport.h"
#include "primitives/QOR3DMarkerGP.h"
#include "render/RenderFixture.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "support/Held.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using Calls = std::vector<std::string>;

// Writes down which primitives reach it, and how they are announced.
class Probe : public QORRepRender {
 public:
  explicit Probe(const QORSupport& support) : QORRepRender(support) {}

  void Draw3DMarker(QOR3DMarkerGP& marker) override {
    log.Add("marker", marker.GetSymbolType(), Get3DViewpoint() ? ViewedFrom() : 0);
  }
  // The number is what remains of these two modes during the call, which tells several passes over
  // one face apart.
  void Draw3DFace(QOR3DFaceGP&) override { log.Add("face", ViewMode(QORViewFaces | QORViewOutlines)); }
  void InheritElementType(int type, int mode) override {
    if (logsTypes) log.Add("type", type, mode);
  }
  void SetPolygonMode(int mode) override { log.Add("polygon", mode); }
  void AddInstance(QORRep*) override { log.Add("instance"); }
  void PushFilter(QORVisFilter*) override { log.Add("filter", ViewedFrom()); }
  void PopFilter(QORVisFilter*) override { log.Add("end", ViewedFrom()); }

  // Setting -1 to 0 clears every mode bit, so modes left by an earlier visit can't leak into this
  // one.
  Calls Visit(QORRep& rep, int viewMode) {
    SetViewMode(-1, 0);
    SetViewMode(viewMode, 1);
    rep.Draw(*this, 0);
    return log.Take();
  }
  // Rewinds the path first, so that one path can be drawn several times. The rep must be the first
  // of the path. View modes stay as they were set before the call.
  Calls VisitPath(QORRep& rep, QORRepPath& path) {
    path.InitToTopRep();
    path.NextElement();
    rep.DrawPath(*this, 0, path);
    return log.Take();
  }

  Log log;
  bool logsTypes = false;

 private:
  // The eye is given in the frame of what is being drawn, so a bag shifted by 5 shows as -5.
  int ViewedFrom() const { return static_cast<int>(Get3DViewpoint()->GetOrigin().x); }
};

// Tells whether a path leads into a rep.
class Door : public QORRepRender {
 public:
  explicit Door(const QORSupport& support) : QORRepRender(support) {}

  using QORRepRender::DrawRepresentation;
  // The comma sets the flag and still returns 0.
  int DrawRepresentation(QORRep&, int, void*&) override { return _isPassed = true, 0; }
  int EndDrawRepresentation(QORRep&, void*&) override { return 1; }
  int FilterRepresentation(QORRep&) override { return _isPassed = true; }

  bool Passes(QORRep& rep, bool showSpace) {
    _showSpace = showSpace;
    _isPassed = false;
    const Held<QORRepPath> path(new QORRepPath);
    path->AddRep(rep, 0);
    rep.DrawPath(*this, 0, *path);
    return _isPassed;
  }

 private:
  bool _isPassed = false;
};

class DrawingTest : public RenderTest {
 protected:
  DrawingTest() : render(support) { render.BeginDraw(viewpoint); }
  ~DrawingTest() override { render.EndDraw(viewpoint); }

  // The markers all lie at the origin and share one attribute type. The sphere of radius 5 is set
  // by hand, so a shift of 500 takes the leaf well out of view.
  static QOR3DCustomRep* MakeLeaf(std::initializer_list<QORSymbolType> symbols, unsigned type = 0) {
    QOR3DCustomRep* const leaf = QOR3DCustomRep::CreateRep();
    const float origin[3] = {};
    QORGraphicAttributeSet attributes;
    attributes.SetType(type);
    for (const QORSymbolType symbol : symbols)
      leaf->AddGP(new QOR3DMarkerGP(origin, 1, symbol, 0), attributes);
    leaf->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 5));
    return leaf;
  }

  Probe render;
};

}  // namespace

// STAR logs 7 and DOT 8. The inner bag is taken out in three ways, each undone before the next, so
// that a single cause accounts for its missing marker.
TEST_F(DrawingTest, BagsMoveTheirChildren) {
  QOR3DBagRep* const inner = QOR3DBagRep::CreateRep();
  inner->AddChild(MakeLeaf({STAR}));
  inner->SetMatrix(QOR4x4Matrix(QORMathVectorf(5, 0, 0)));
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  root->AddChild(inner);
  root->AddChild(MakeLeaf({DOT}));
  EXPECT_EQ(render.Visit(*root, QORViewFaces), (Calls{"marker 7 -5", "marker 8 0"}));

  // Out of view, hidden, and filtered.
  inner->SetMatrix(QOR4x4Matrix(QORMathVectorf(500, 0, 0)));
  EXPECT_EQ(render.Visit(*root, QORViewFaces), (Calls{"marker 8 0"}));
  inner->ResetMatrix();
  inner->SetShowMode(1, 0);
  EXPECT_EQ(render.Visit(*root, QORViewFaces), (Calls{"marker 8 0"}));
  inner->SetShowMode(0, 0);
  inner->SetFiltered(1);
  EXPECT_EQ(render.Visit(*root, QORViewFaces), (Calls{"marker 8 0"}));
  root->Destroy();
}

TEST_F(DrawingTest, AWireFrameHasItsOwnPass) {
  QOR3DCustomRep* const leaf = QOR3DCustomRep::CreateRep();
  QORGraphicAttributeSet ofShape;
  ofShape.SetType(3);
  leaf->AddGP(MakeSquare(), ofShape);
  // With faces and outlines asked for, the face arrives twice, under a different mode each time
  // and with an instance in between. For edges alone the polygon mode is switched for the call and
  // put back, or it would hold for later faces too.
  EXPECT_EQ(render.Visit(*leaf, QORViewFaces | QORViewOutlines), (Calls{"face 4", "instance", "face 1"}));
  EXPECT_EQ(render.Visit(*leaf, QORViewEdges), (Calls{"polygon 1", "face 0", "polygon 0"}));
  EXPECT_EQ(render.Visit(*leaf, 0), Calls{});
  // A search of hidden lines takes shapes as one instance.
  const float origin[3] = {};
  leaf->AddGP(new QOR3DMarkerGP(origin, 1, STAR, 0), {});
  EXPECT_EQ(render.Visit(*leaf, QORViewHiddenLines), (Calls{"marker 7 0", "instance"}));
  leaf->Destroy();
}

// Else a plane would cut the highlight of a part elsewhere than the part.
TEST_F(DrawingTest, FiltersLieInTheFrameOfTheChildren) {
  // The eye is at -5 in both filter calls, as it is for the markers, so the matrix is in force
  // before the filter is pushed and until it is popped. On a path that ends at the bag, the
  // children are drawn one by one, each between its own pair of filter calls.
  const float point[3] = {}, normal[3] = {1, 0, 0};
  const Held<QORVisClippingFilter> plane(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0));
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddChild(MakeLeaf({STAR}));
  bag->AddChild(MakeLeaf({DOT}));
  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(5, 0, 0)));
  bag->AddFilter(plane.get());
  EXPECT_EQ(render.Visit(*bag, QORViewFaces), (Calls{"filter -5", "marker 7 -5", "marker 8 -5", "end -5"}));
  const Held<QORRepPath> path(new QORRepPath);
  path->AddRep(*bag, 0);
  EXPECT_EQ(render.VisitPath(*bag, *path),
            (Calls{"filter -5", "marker 7 -5", "end -5", "filter -5", "marker 8 -5", "end -5"}));
  bag->Destroy();
}

TEST_F(DrawingTest, PathsLeadToSubElements) {
  QOR3DCustomRep* const leaf = MakeLeaf({STAR, DOT, PLUS});
  QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
  root->AddChild(MakeLeaf({CROSS}));
  root->AddChild(leaf);
  render.SetViewMode(QORViewFaces, 1);
  QORRepPath* const path = new QORRepPath;
  path->AddRep(*root, 0);
  path->AddRep(*leaf, 0);
  EXPECT_EQ(render.VisitPath(*root, *path), (Calls{"marker 7 0", "marker 8 0", "marker 2 0"}));
  // Index 3 is past the three primitives, 0 to 2, and is passed over. The others are drawn in the
  // order of the list, hence 2 (PLUS) before 0 (STAR).
  int chosen[] = {2, 3, 0};
  list<int> subElements;
  for (int& index : chosen) subElements.AppendItem(&index);
  path->SetSubElementList(subElements);
  EXPECT_EQ(render.VisitPath(*root, *path), (Calls{"marker 2 0", "marker 7 0"}));

  // Edges and faces have no place in a furtive drawing.
  path->SetFurtive(1);
  render.logsTypes = true;
  QORGraphicAttributeSet attributes;
  attributes.SetType(2);
  // Primitive 2 now has type 2 and drops out of the furtive drawing, though it is still on the
  // list. Primitive 0 keeps type 0 and stays.
  leaf->SetAttribut(2, attributes);
  EXPECT_EQ(render.VisitPath(*root, *path), (Calls{"type 68 1", "marker 7 0", "type 68 1"}));
  path->Release();
  root->Destroy();
}

TEST_F(DrawingTest, PathsLeadToRepsOfTheSpaceThatIsDrawn) {
  const Held<QOR3DRep> custom(MakeLeaf({STAR})), group(VisPrimitiveGroupRep::CreateRep()),
      tube(QOR3DCylinderRep::CreateRep({0, 0, 0}, {0, 0, 1}, 1, nullptr)), body(QORSurfacicRep::CreateRep());
  Door door(support);
  for (QOR3DRep* const rep : {custom.get(), group.get(), tube.get(), body.get()}) {
    SCOPED_TRACE(rep->IsA());
    // Returns whether the rep is entered when the shown space is drawn, then when the hidden one
    // is. Without the free mode a rep is in one of the two; with it, a visible rep is in both.
    const auto seen = [&](bool hidden, bool free) {
      rep->SetShowMode(hidden, 0);
      rep->SetShowFreeMode(free);
      return std::pair(door.Passes(*rep, true), door.Passes(*rep, false));
    };
    EXPECT_EQ(seen(false, false), std::pair(true, false));
    EXPECT_EQ(seen(true, false), std::pair(false, true));
    EXPECT_EQ(seen(false, true), std::pair(true, true));
    // What is hidden in both spaces is highlighted in both, but for bodies.
    const bool isHighlighted = rep != body.get();
    EXPECT_EQ(seen(true, true), std::pair(isHighlighted, isHighlighted));
  }
}
