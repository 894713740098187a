/*
 * Feeds a QORDrawRender with display lists, colors, viewpoints and engine primitives and compares
 * what reaches the driver. LoggingRender overrides the driver's entries and writes each call down
 * as text; Take hands the log over and empties it. The DrawRender fixture joins a support, such a
 * render and one display list, which the tests fill by hand and replay for one element type at a
 * time. The last test uses a plain QORDrawRender, since it needs real matrices.
 */
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "Engine/VisCore.h"
#include "System/list.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORDisplayList.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "drawing/QORDrawRender.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QORDynamicGP.h"
#include "primitives/VisGPGPUPrimitive.h"
#include "support/QORSupport.h"
#include "support/ReportCapture.h"
#include "support/VisSubSupportData.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Calls = std::vector<std::string>;
using Op = QORDLOpcode;

// A driver that writes down what it is told.
class LoggingRender : public QORDrawRender {
 public:
  explicit LoggingRender(const QORSupport& support) : QORDrawRender(support) {}

  using QORDrawRender::IsClippingAllowed;
  using QORDrawRender::PushMatrix;
  // Returning itself keeps everything under the matrix in the same log.
  QORRender* PushMatrix(QOR4x4Matrix&) override {
    calls.push_back("push");
    return this;
  }
  void PopMatrix(QORRender*) override { calls.push_back("pop"); }
  void Draw3DLine(QOR3DLineGP& gp) override { calls.push_back("line " + std::to_string(gp.GetZRWId())); }
  void SetLineAttributes(const int& thickness, const int&) override {
    calls.push_back("width " + std::to_string(thickness));
  }
  void SetColor(float r, float g, float b, float a) override { Log("color", {r, g, b, a}); }
  void SetNormal(float x, float y, float z) override { Log("normal", {x, y, z}); }
  void SetMaterialProperties(QORGraphicMaterial&) override { calls.push_back("material"); }
  void SetAlphaTransparency(int on) override { calls.push_back(on ? "dialog" : "end of dialog"); }
  void BeginDrawDL(QORVizElementType type) override { calls.push_back("begin " + std::to_string(type)); }
  void EndDrawDL(QORVizElementType type) override { calls.push_back("end " + std::to_string(type)); }
  void SetPointSpriteRenderingState() override { calls.push_back("sprites"); }
  void UnsetPointSpriteRenderingState() override { calls.push_back("end of sprites"); }
  void DrawArrays(unsigned count) override { calls.push_back("arrays " + std::to_string(count)); }
  void DrawElements(unsigned count) override { calls.push_back("elements " + std::to_string(count)); }

  // Empties the log as well, so each check sees just the calls since the one before.
  Calls Take() { return std::exchange(calls, {}); }
  Calls calls;

 private:
  // Scales by 255 and rounds, so that bytes come out as they went in: 128 / 255 is logged as 128,
  // where cutting off the fraction could give 127.
  void Log(const char* what, std::initializer_list<float> values) {
    std::string text = what;
    for (const float value : values) text += " " + std::to_string(static_cast<int>(std::lround(value * 255)));
    calls.push_back(text);
  }
};

class DrawRender : public testing::Test {
 protected:
  ~DrawRender() override {
    for (QOR3DLineGP* const line : _lines) line->Release();
    _support->Release();
  }

  // The fixture keeps the reference and releases it at the end, so lines outlive each replay. The
  // id is what Draw3DLine logs, which makes the order of lines visible.
  QOR3DLineGP* Line(unsigned id) {
    _lines.push_back(new QOR3DLineGP);
    _lines.back()->SetZRWId(id);
    return _lines.back();
  }
  void AddLine(int type, unsigned id) { _displayList.AddGeometry(type, Line(id), Op::Line3D); }
  // Clears the log first, so that calls from setting up or filtering do not mix with those of the
  // replay.
  Calls Replay(int type) {
    _render.calls.clear();
    _render.DrawDL(_displayList, static_cast<QORVizElementType>(type));
    return _render.Take();
  }

  // Declared before the render, whose initializer already needs it.
  QORSupport* _support = new QORSupport(800, 600, nullptr);
  LoggingRender _render{*_support};
  QORDisplayList _displayList;

 private:
  std::vector<QOR3DLineGP*> _lines;
};

constexpr int Edges = QORVizEdges;

// Four vertices: as points, and three of them as a triangle.
VisGPGPUPrimitive* MakePrimitive() {
  VisCoreFactory* factory;
  VisCoreFactory::GetCoreFactory(factory);
  VisRawBuffer* buffer;
  // Four vertices of three floats take 48 bytes. The contents are left unset, as the tests look
  // only at counts and buffers.
  factory->CreateCPUGPURawBuffer(48, VisRawBufferAllocation_Default, VisRawBufferContent_Any, nullptr,
                                 &buffer);
  VisVerticesDescription* vertices;
  factory->CreateVerticesDescription(&vertices);
  vertices->SetComponent(_VisVertexComponent{}, buffer, 4, 3, VisDataType_Float, 0, {}, 0);
  VisIndicesDescription* indices;
  factory->CreateIndicesDescription(&indices);
  // The same buffer serves as indices too, so there is one raw buffer behind both descriptions.
  indices->SetIndices(buffer, 3, VisDataType_UInt8, 0);
  VisGPGPUPrimitive* const primitive = new VisGPGPUPrimitive;
  primitive->SetVerticesDescription(vertices);
  // Without indices the points are drawn as arrays over all four vertices; the triangles below are
  // drawn as three elements.
  primitive->StoreIndicesDescription(nullptr, VisDrawType_Points);
  primitive->StoreIndicesDescription(indices, VisDrawType_Triangles);
  // The primitive has to keep what it needs from here on. The caller owns the primitive and
  // releases it.
  indices->Release();
  vertices->Release();
  buffer->Release();
  return primitive;
}

}  // namespace

TEST_F(DrawRender, ReplaysElementsWithTheirStates) {
  const QORGraphicAttributeSet thick(0xFF042410, 0xFF0000FF);
  // The color word goes into the list ahead of the word with the other attributes, and the replay
  // still sends one width and one color before the line.
  _displayList.AddSpecialState(Edges, QORDLValue::From(thick.GetSecondWord()), Op::AttributeColor);
  _displayList.AddSpecialState(Edges, QORDLValue::From(thick.GetFirstWord()), Op::Attribute);
  AddLine(Edges, 1);
  _displayList.PushMatrix(QOR4x4Matrix(QORMathVectorf(1, 0, 0)));
  AddLine(Edges, 2);
  // This line lies under the same matrix but belongs to another type, so a replay of the edges
  // passes it by.
  AddLine(QORVizVolumes, 3);
  _displayList.PopMatrix();
  AddLine(Edges, 4);
  EXPECT_EQ(Replay(Edges),
            (Calls{"width 2", "color 255 0 0 255", "line 1", "push", "line 2", "pop", "line 4"}));
  EXPECT_EQ(Replay(QORVizSkins), Calls{}) << "nothing is drawn there";

  // A filtered type is left out as a whole, with its states and matrices, until the filters are
  // reset.
  _render.FilterDisplayList(static_cast<QORVizElementType>(Edges), 1);
  EXPECT_EQ(Replay(Edges), Calls{});
  _render.InitFilterDisplayList(0);
  EXPECT_FALSE(Replay(Edges).empty());
}

TEST_F(DrawRender, LeavesOutDialogs) {
  AddLine(Edges, 1);
  _displayList.AddDialogState(1);
  AddLine(Edges, 2);
  _displayList.AddDialogState(0);
  AddLine(Edges, 3);
  _displayList.SetContainsGeometry(Edges, 2);
  EXPECT_EQ(Replay(Edges), (Calls{"line 1", "dialog", "line 2", "end of dialog", "line 3"}));
  _render.FilterDialog(1);
  EXPECT_EQ(Replay(Edges), (Calls{"line 1", "line 3"}));
}

TEST_F(DrawRender, SetsMaterialsOnlyWhenTheyChange) {
  QORGraphicMaterial* const material = new QORGraphicMaterial;
  AddLine(Edges, 1);
  _displayList.AddState(Edges, material, Op::Material);
  AddLine(Edges, 2);
  // The operand of a material state is either a material or a small number in its place. The 2
  // leaves the current material as it is and sends nothing, while the 1 used below leaves none
  // current.
  _displayList.AddState(Edges, reinterpret_cast<void*>(2), Op::Material);
  AddLine(Edges, 3);
  EXPECT_EQ(Replay(Edges), (Calls{"line 1", "material", "line 2", "line 3"}));
  EXPECT_EQ(_render.GetCurrentMaterial(), material);
  // The list only grows, so the second replay runs through the material and the 2 again before it
  // ends with the 1.
  _displayList.AddState(Edges, reinterpret_cast<void*>(1), Op::Material);
  Replay(Edges);
  EXPECT_EQ(_render.GetCurrentMaterial(), nullptr);
  // Released last, since the display list still names it during both replays.
  material->Release();
}

TEST_F(DrawRender, BracketsEachElementType) {
  QORVisualizationScheduler::LockCachedDestructions();
  QOR3DViewpoint* const viewpoint = new QOR3DViewpoint;
  list<QORViewpoint> viewpoints;
  viewpoints.AppendItem(viewpoint);
  // Layer type 4 draws the element types 46 and 47, and 48 and 49 as furtive ones.
  _support->SetDisplayLayerType(4);
  _render.calls.clear();
  _render.Draw(viewpoints, 0, 0);
  EXPECT_EQ(_render.Take(), (Calls{"begin 46", "end 46", "begin 47", "end 47"}));
  _render.DrawFurtive(viewpoints, 0, 0);
  EXPECT_EQ(_render.Take(), (Calls{"begin 48", "end 48", "begin 49", "end 49"}));
  _support->SetDisplayLayerType(3);
  _render.Draw(viewpoints, 0, 0);
  // Layer type 3 covers the types 2 to 45. That makes 44 of them with a begin and an end each, or
  // 88 calls.
  EXPECT_EQ(_render.Take().size(), 2u * (45 - 2 + 1));
  viewpoint->Release();
  QORVisualizationScheduler::UnlockCachedDestructions();
}

TEST_F(DrawRender, TurnsColoursIntoWhatTheDriverGets) {
  // The lowest byte is alpha, so 0x80 arrives as 128.
  _render.SetForegroundRGBA(static_cast<int>(0xFF000080));
  EXPECT_EQ(_render.Take(), Calls{"color 255 0 0 128"});
  unsigned char bytes[] = {255, 0, 0, 255};
  _render.SetVisColor(1, VisDataType_UInt8x4, bytes);
  // Two bytes do not make a color, and opaque white is sent in their place.
  _render.SetVisColor(1, VisDataType_UInt8x2, bytes);
  // The log multiplies by 255 and still shows 127, so the driver gets 127 / 255 or about 0.498 and
  // not a normal of length one.
  signed char normal[] = {127, 0, -127};
  _render.SetVisNormal(1, VisDataType_Int8x3, normal);
  EXPECT_EQ(_render.Take(), (Calls{"color 255 0 0 255", "color 255 255 255 255", "normal 127 0 -127"}));
  _render.SetAlphaFilterValue(1);
  EXPECT_EQ(_render.Take(), Calls{});
  // The same attributes are sent once more, for the driver to apply the new value.
  _render.SetAlphaFilterValue(0.5f);
  EXPECT_FALSE(_render.Take().empty());
}

TEST_F(DrawRender, OnlyMarkedPointsShowThroughAnImposedColour) {
  constexpr int MarkedPoint = 239;
  const auto show = [&](int color) {
    // The number goes into the top byte. With 239 the shift runs into the sign bit and the result
    // is negative, which is well defined since C++20 and keeps the pattern 0xEF040400.
    _render.SetCurrentAttribute(color << 24 | 0x040400, 255);
    return _render.Take();
  };
  QORImposedLook imposed;
  imposed.Add(QORGraphicAttributeSet::FromRGBA(0x00FF00FF, QORTypeEdge), QORInheritColor);
  _render.SetImposedLook(imposed);
  EXPECT_EQ(show(5), Calls{"color 0 255 0 255"});
  // The imposed color is the one sent last, so nothing is sent again.
  EXPECT_EQ(show(7), Calls{});
  EXPECT_EQ(show(MarkedPoint).size(), 1u);
  // The marked point has changed the color in between, so the imposed one has to be sent anew.
  EXPECT_EQ(show(5), Calls{"color 0 255 0 255"});
}

TEST_F(DrawRender, FindsTheRectangleOfAView) {
  struct Case {
    int view[4];
    bool inSubSupport;
    int expected[4];
  };
  // A view of zero size stands for the whole support of 800 by 600, and a set rectangle comes back
  // as it is. In a sub-support, a view as large as the support shrinks to the 200 by 100 of the
  // sub-support, with its corner at 0, 0.
  for (const Case& c :
       {Case{{0, 0, 0, 0}, false, {0, 0, 800, 600}}, Case{{10, 20, 300, 200}, false, {10, 20, 300, 200}},
        Case{{0, 0, 800, 600}, true, {0, 0, 200, 100}},
        Case{{400, 300, 50, 50}, true, {700, 550, -100, -150}}}) {
    VisSubSupportData data;
    if (c.inSubSupport) data.SetSubSupportPositionAndSize(100, 50, 200, 100);
    data.SetAsSubSupport(c.inSubSupport);
    _render.SetSubSupportData(data);
    QOR3DViewpoint* const viewpoint = new QOR3DViewpoint;
    viewpoint->SetGLViewport(c.view[0], c.view[1], c.view[2], c.view[3]);
    int found[4];
    _render.GetGLViewport(*viewpoint, found[0], found[1], found[2], found[3]);
    EXPECT_TRUE(std::equal(found, found + 4, c.expected)) << testing::PrintToString(found);
    viewpoint->Release();
  }
}

TEST_F(DrawRender, TellsWhatIsClipped) {
  // For type 47 the lowest bit decides: flags 5 allow clipping and 4 do not. With the same 4, type
  // 30 is clipped and 31 is not. In a furtive pass type 48 is clipped without any flag, while type
  // 4 is refused even with all four bits set.
  const auto isAllowed = [](int type, unsigned flags, bool furtive) {
    return LoggingRender::IsClippingAllowed(static_cast<QORVizElementType>(type), flags, furtive);
  };
  EXPECT_TRUE(isAllowed(47, 5, false));
  EXPECT_FALSE(isAllowed(47, 4, false));
  EXPECT_TRUE(isAllowed(48, 0, true));
  EXPECT_TRUE(isAllowed(30, 4, false));
  EXPECT_FALSE(isAllowed(31, 4, false));
  EXPECT_FALSE(isAllowed(4, 15, true));
}

TEST_F(DrawRender, DrawsDynamicPrimitivesInTheirView) {
  struct Dynamic : QORDynamicGP {
    // Writes down what it was given, so that the test can look at it after the call.
    void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint,
                       const QORViewport* viewport) override {
      seenViewpoint = viewpoint;
      seenViewport = viewport;
      pixelSize = render.GetPixelFromModelRatio();
    }
    const QORViewpoint* seenViewpoint = nullptr;
    const QORViewport* seenViewport = nullptr;
    float pixelSize = 0;
  };
  Dynamic* const gp = new Dynamic;
  QOR3DViewpoint* const viewpoint = new QOR3DViewpoint;
  QOR3DViewport viewport;
  // Without a viewpoint the viewport does not reach the primitive either.
  _render.DrawDynamicGP(*gp, nullptr, &viewport);
  EXPECT_EQ(gp->seenViewport, nullptr);
  _render.DrawDynamicGP(*gp, viewpoint, &viewport);
  EXPECT_EQ(gp->seenViewpoint, viewpoint);
  EXPECT_EQ(gp->seenViewport, &viewport);
  EXPECT_EQ(_render.GetViewpoint(), nullptr) << "as before";
  viewpoint->Release();
  gp->Release();
}

TEST_F(DrawRender, HandsOverPrimitivesOfTheEngine) {
  VisGPGPUPrimitive* const primitive = MakePrimitive();
  _render.DrawVisPrimitive(*primitive);
  EXPECT_EQ(_render.Take(), (Calls{"sprites", "arrays 4", "end of sprites", "elements 3"}));
  // The hint leaves out the set of points together with its sprite state, and the triangles
  // remain.
  _render.SetDrawHints(VisDrawType_Points);
  _render.DrawVisPrimitive(*primitive);
  EXPECT_EQ(_render.Take(), Calls{"elements 3"});

  // Its buffers are bound once; without a host nobody computes.
  QORVisGPUStorageManager manager;
  _render.SetGPUStorageManager(&manager);
  ReportCapture reports;
  _render.DrawVisGPGPUPrimitive(*primitive);
  primitive->EnableComputation(true);
  _render.DrawVisGPGPUPrimitive(*primitive);
  // The primitive was drawn twice, yet has one id for its vertices and one for its indices.
  EXPECT_EQ(primitive->GetVBOIDs().size(), 1u);
  EXPECT_EQ(primitive->GetIBOIDs().size(), 1u);
  EXPECT_EQ(reports.Texts(), Calls{"Fail to compute the GPGPU Primitive"});
  primitive->Release();
}

// Whether or not somebody has looked through the matrices above.
TEST_F(DrawRender, CopiesSeeTheViewInTheirFrame) {
  QOR3DViewpoint* const viewpoint =
      new QOR3DViewpoint(QORMathPointf(0, 0, 10), QORMathDirectionf(0, 0, -1), QORMathDirectionf(0, 1, 0), 1,
                         100, QORProjectionPerspective, 10);
  QOR4x4Matrix shift(QORMathVectorf(1, 0, 0));
  QOR4x4Matrix twice(QORMathVector(2, 0, 0), QORMathVector(0, 2, 0), QORMathVector(0, 0, 2), QORMathVector());
  // LoggingRender would return itself from PushMatrix, so a plain render is used, whose copies
  // have a view of their own.
  QORDrawRender render(*_support);
  render.BeginDraw(*viewpoint);
  for (const bool looksBetween : {false, true}) {
    // The viewpoint starts at (0, 0, 10). Seen from under the shift it is at (-1, 0, 10), and the
    // scale by two below halves that to (-0.5, 0, 5).
    QORRender* const outer = render.PushMatrix(shift);
    // Asking for the viewpoint here may make the copy work it out early; the results below must be
    // the same either way.
    if (looksBetween) outer->GetViewpoint();
    // A frame is pushed and popped before the one that counts. Had its view been left behind, x
    // would start from -2 instead of -1.
    outer->PopMatrix(outer->PushMatrix(shift));
    QORRender* const inner = outer->PushMatrix(twice);
    EXPECT_FLOAT_EQ(inner->Get3DViewpoint()->GetOrigin().x, -0.5f);
    EXPECT_FLOAT_EQ(inner->Get3DViewpoint()->GetOrigin().z, 5);
    // Frames are popped from the inside out, each by the render that pushed it.
    outer->PopMatrix(inner);
    render.PopMatrix(outer);
    EXPECT_EQ(render.Get3DViewpoint()->GetOrigin().x, 0);
  }
  render.EndDraw(*viewpoint);
  viewpoint->Release();
}
