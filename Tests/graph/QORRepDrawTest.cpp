/*
 * Checks in which of the two spaces, shown or hidden, a rep is drawn and in what order it calls
 * the render. The visitor writes one letter for each step, so a full visit of a leaf reads "bse":
 * begin, shading, end. An empty string means that the rep turned the visit down before it began.
 */
#include <gtest/gtest.h>
#include <string>

#include "System/QORSysWeakRef.h"
#include "graph/QORRep.h"
#include "render/QORRepRender.h"
#include "support/QORSupport.h"

namespace {

// Writes down what it is asked.
class Visitor : public QORRepRender {
 public:
  explicit Visitor(const QORSupport& support) : QORRepRender(support) {}
  using QORRepRender::DrawRepresentation;
  // The result decides whether the rep goes on to its shading; the end is called in either case.
  int DrawRepresentation(QORRep&, int, void*&) override {
    visits += 'b';
    return accepts;
  }
  int EndDrawRepresentation(QORRep&, void*&) override {
    visits += 'e';
    return 1;
  }
  bool IsHighlightOnHiddenObj() const override { return highlightsHidden; }

  // Clears the record first, so the returned letters belong to this one visit.
  std::string Visit(QORRep& rep, bool showSpace) {
    _showSpace = showSpace;
    visits.clear();
    rep.Draw(*this, 0);
    return visits;
  }

  int accepts = 1;
  bool highlightsHidden = false;
  std::string visits;
};

struct Leaf : QORRep {
  void DrawShading(QORRender& render, int) override { static_cast<Visitor&>(render).visits += 's'; }
};

}  // namespace

TEST(QORRep, DrawnInItsSpaceOnly) {
  QORHandler<QORSupport> support = QORHandler<QORSupport>::Adopt(new QORSupport(100, 100, nullptr));
  Visitor render(*support);
  Leaf* const rep = new Leaf;
  EXPECT_EQ(render.Visit(*rep, true), "bse");
  EXPECT_EQ(render.Visit(*rep, false), "");
  // Moves the rep to the hidden space, so the two answers swap.
  rep->SetShowMode(1, 0);
  EXPECT_EQ(render.Visit(*rep, true), "");
  EXPECT_EQ(render.Visit(*rep, false), "bse");
  render.highlightsHidden = true;
  EXPECT_EQ(render.Visit(*rep, true), "bse");
  render.highlightsHidden = false;
  rep->SetShowMode(0, 0);

  // Below a hidden bag everything is hidden.
  render.SetInsideHidden(1);
  EXPECT_EQ(render.Visit(*rep, false), "bse");
  render.SetInsideHidden(0);
  // A show-free rep shows in both spaces.
  rep->SetShowFreeMode(1);
  EXPECT_EQ(render.Visit(*rep, false), "bse");

  render.accepts = 0;
  EXPECT_EQ(render.Visit(*rep, true), "be");
  // A refused rep still gets its begin and end, but a filtered one gets neither.
  rep->SetFiltered(1);
  EXPECT_EQ(render.Visit(*rep, true), "");
  rep->Destroy();
}
