/*
 * Runs reps through the culling pass and checks the display lists it leaves on the viewpoint. A
 * test adds reps to the fixture's viewpoint, Cull records one pass, and Count or Opcodes reads the
 * records of one element type; CountingRender then shows what a drawing render makes of such
 * lists. Some tests call BeginDraw and EndDraw themselves to feed single states or primitives to
 * the render. Lists belong to the viewpoint and are reset before a new pass, so they are read
 * before culling again.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <map>
#include <random>

#include "System/list.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "culling/QORLightSourceRender.h"
#include "culling/QORPooledDisplayList.h"
#include "drawing/QORDrawRender.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/l_QORVisClippingSectionsFilter.h"
#include "filters/l_QORVisClippingSphereFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/l_QORGraphicMaterial.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QOR3DLineRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

using testing::ElementsAre;
using testing::Pair;
using Code = QORDLOpcode;

namespace {

// The words of Volume, Skin, Edge and Free differ only in their low byte: 0x30, 0x20, 0x10 and
// 0x00. That byte is enough to send them to different element types.
constexpr QORGraphicAttributeSet Volume(0xFD040430, 255), Skin(0xFD040420, 255), Edge(0xFD040410, 255);
constexpr QORGraphicAttributeSet Transparent(0xFF0404B0, 0x10203080), Free(0xFD040400, 255);

QOR3DFaceGP* MakeFace() {
  // Static, so the arrays outlive the faces made from them. The triangle holds float offsets,
  // hence 0, 3, 6 for the corners 0, 1, 2, and one normal serves for the three of them.
  static const float vertices[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normal[] = {0, 0, 1};
  static const int triangle[] = {0, 3, 6};
  return new QOR3DFaceGP(vertices, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                         nullptr, 0, 5, nullptr, nullptr);
}

// A rep at the origin, as large as the sphere says.
QOR3DCustomRep* MakeRep(const QORGraphicAttributeSet& attributes, int faces = 1, float radius = 1) {
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  rep->SetGraphicAttributeSet(attributes);
  for (int i = 0; i < faces; ++i) rep->AddGP(MakeFace(), attributes);
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), radius));
  return rep;
}

// The child may be null, which gives a bag with a matrix and nothing to draw.
QOR3DBagRep* Place(QORRep* child, float x, float y, float z) {
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(x, y, z)));
  if (child) bag->AddChild(*child);
  return bag;
}

// Counts the faces of each element type that reach a driver.
struct CountingRender : QORDrawRender {
  explicit CountingRender(const QORSupport& support) : QORDrawRender(support) {
    SetCloneViewpointAtBeginDraw(false);
  }
  // Remembers which list is being played, so that the faces that follow are counted under its
  // type.
  void BeginDrawDL(QORVizElementType type) override { current = type; }
  void Draw3DFace(QOR3DFaceGP&) override {
    ++faces[current];
    depths.push_back(depth);
  }
  // Only the nesting is counted, no matrix is multiplied. Returning this render keeps the drawing
  // here. The override would hide the other overloads of PushMatrix, so the using declaration
  // brings them back.
  QORRender* PushMatrix(QOR4x4Matrix&) override {
    ++depth;
    return this;
  }
  using QORDrawRender::PushMatrix;
  void PopMatrix(QORRender*) override { --depth; }

  int current = 0, depth = 0;
  std::map<int, int> faces;
  std::vector<int> depths;
};

// Takes every support for the slave window number 2.
struct MultipipeHost : HalvornToVisuFConnectTool {
  MultipipeHost() { SetNonVisuMode(false); }
  bool MetaObject_QORGraphicWindowImpl(QORMetaClass*& meta) override {
    return (meta = QORSupport::MetaObject());
  }
  bool GetMultipipeDataImpl(const QORSupport*, VisMultipipeData*& data) override {
    // A non-null pointer is enough here: the overrides below ignore the data they get, so the
    // host's own address will do.
    return (data = reinterpret_cast<VisMultipipeData*>(this));
  }
  bool IsMultipipeActivatedImpl(VisMultipipeData*, int& activated) override { return (activated = 1); }
  bool IsSlaveWindowImpl(const QORSupport*, int& slave) override { return (slave = 1); }
  // The comma sets the index first and then returns true; returning the assignment itself, as
  // above, would work only for numbers other than 0.
  bool GetSlaveWindowIndexImpl(VisMultipipeData*, int& index) override { return index = 2, true; }
};

// Looks from (0, 0, 100) down on a square of about 50 by 50 around the origin.
struct CullingTest : testing::Test {
  CullingTest() {
    QORVisualizationScheduler::CreateInstance();
    // Taken before the support and the viewpoint exist and given back after both are released, so
    // the lock spans their whole lives.
    QORVisualizationScheduler::LockCachedDestructions();
    // With 500 pixels across about 50 units, one unit in the plane z = 0 takes about 10 pixels.
    support = new QORSupport(500, 500, nullptr);
    viewpoint = new QOR3DViewpoint(QORMathPointf(0, 0, 100), QORMathDirectionf(0, 0, -1),
                                   QORMathDirectionf(0, 1, 0), 1, 1000, QORProjectionPerspective, 100);
    viewpoints.Append(viewpoint);
  }
  ~CullingTest() override {
    // The lists are emptied while the viewpoint that holds them still exists.
    viewpoint->ResetFilledDisplayList();
    viewpoint->Release();
    support->Release();
    QORVisualizationScheduler::UnlockCachedDestructions();
  }

  // Resetting first makes list 0 the one of this pass. The render is gone when the function
  // returns, but the list stays with the viewpoint until the next reset.
  QORDisplayList& Cull() {
    viewpoint->ResetFilledDisplayList();
    QORCullingRender render(*support);
    render.Draw(viewpoints, 0, 0);
    return *viewpoint->GetFilledDisplayList()[0];
  }
  static std::vector<int> Opcodes(QORDisplayList& list, int type) {
    // The codes of one type lie side by side, so a pointer to the first and the count are enough
    // to copy them. A type without records gives an empty vector.
    const int* const codes = list.GetTypes(type, 0);
    return {codes, codes + list.GetNbElem(type)};
  }
  static int Count(QORDisplayList& list, int type, int opcode) {
    const std::vector<int> codes = Opcodes(list, type);
    return std::count(codes.begin(), codes.end(), opcode);
  }

  QORSupport* support;
  QOR3DViewpoint* viewpoint;
  list<QORViewpoint> viewpoints;
};

}  // namespace

TEST_F(CullingTest, AttributesChooseTheList) {
  // The reps get different numbers of faces where their look alone would not show a mix-up: had
  // the skin gone to the volumes, the count there would be 4 instead of 3.
  viewpoint->AddRep(MakeRep(Volume, 3));
  viewpoint->AddRep(MakeRep(Skin));
  viewpoint->AddRep(Place(MakeRep(Edge), 1, 1, 0));
  viewpoint->AddRep(MakeRep(Free, 2));
  viewpoint->AddRep(MakeRep(Transparent, 4));
  QORDisplayList& list = Cull();
  const std::map<int, int> expected{{QORVizVolumes, 3},
                                    {QORVizSkins, 1},
                                    {QORVizTransparentElements, 4},
                                    {QORVizEdges, 1},
                                    {QORVizDefaultElements, 2}};
  std::map<int, int> faces;
  for (int type = 0; type < QORVizElementTypeCount; ++type) {
    if (const int count = Count(list, type, Code::Face3D)) faces[type] = count;
  }
  EXPECT_EQ(expected, faces);
  // One depth record covers the four faces of the transparent rep.
  EXPECT_EQ(1, Count(list, QORVizTransparentElements, Code::Depth));

  CountingRender drawing(*support);
  drawing.Draw(viewpoints, 0, 0);
  EXPECT_EQ(expected, drawing.faces);
  // Only the edge sits in a bag with a matrix. Its depth of 1 comes after 8 faces (3 volumes, 1
  // skin, 4 transparent) and before the 2 default ones, so this also fixes the place of the edges
  // in the drawing order.
  EXPECT_THAT(drawing.depths, ElementsAre(0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0));
  // Pushes and pops must balance over the whole drawing.
  EXPECT_EQ(0, drawing.depth);
}

TEST_F(CullingTest, WhatIsOutOfViewLeavesNoTrace) {
  viewpoint->AddRep(Place(nullptr, 1, 0, 0));
  // The view reaches about 25 units to each side, so 200 is well beside it. The next rep, at z =
  // 200, is behind the eye at z = 100.
  viewpoint->AddRep(Place(MakeRep(Volume), 200, 0, 0));
  viewpoint->AddRep(Place(MakeRep(Volume), 0, 0, 200));
  viewpoint->AddRep(Place(MakeRep(Volume, 1, 0.001f), 0, 0, 0));  // less than a pixel
  QORDisplayList& list = Cull();
  EXPECT_EQ(0, list.ContainsGeometry(QORVizVolumes));
  // A bag whose content is dropped must not leave its matrix in the list either.
  EXPECT_EQ(0, Count(list, QORVizVolumes, Code::PushMatrix));

  // The two shifts cancel out, so the rep is at the origin and visible, although the outer bag
  // alone would put it beside the view. Culling has to go by the combined matrix.
  viewpoint->AddRep(Place(Place(MakeRep(Volume), -200, 0, 0), 200, 0, 0));
  QORDisplayList& seen = Cull();
  EXPECT_EQ(1, Count(seen, QORVizVolumes, Code::Face3D));
  EXPECT_EQ(2, Count(seen, QORVizVolumes, Code::PushMatrix));
  EXPECT_EQ(2, Count(seen, QORVizVolumes, Code::PopMatrix));
  // Matrices are recorded only in lists that get geometry under them.
  EXPECT_EQ(0, Count(seen, QORVizSkins, Code::PushMatrix));
}

// Which cuts spare what is painted over everything, only the driver knows.
TEST_F(CullingTest, WhatIsCutAwayLeavesNoTrace) {
  const float point[] = {0, 0, 0}, normal[] = {1, 0, 0};
  const QORHolder<QORVisFilter> planes(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0));
  const QORHolder<QORVisClippingSphereFilter> spheres(QORVisClippingSphereFilter::Create(0));
  // In the bag's frame the sphere reaches from x = 2 to x = 12. The reps have radius 1, so the one
  // at 5 lies wholly within and the one at -5 wholly outside; the plane at x = 0 parts them as
  // well.
  spheres->AddClippingSphere({7, 0, 0}, 5);
  for (QORVisFilter* const filter : {planes.get(), static_cast<QORVisFilter*>(spheres.get())}) {
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    bag->AddFilter(filter);
    bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(-3, 0, 0)));
    for (const float x : {-5.f, 5.f})
      for (const auto& look : {Volume, Free}) bag->AddChild(*Place(MakeRep(look), x, 0, 0));
    viewpoint->AddRep(bag);
    QORDisplayList& list = Cull();
    EXPECT_EQ(1, Count(list, QORVizVolumes, Code::Face3D));
    // One matrix is that of the filter bag, the other that of the surviving rep's bag. The bag of
    // the rep that was cut away adds none.
    EXPECT_EQ(2, Count(list, QORVizVolumes, Code::PushMatrix));
    EXPECT_EQ(2, Count(list, QORVizDefaultElements, Code::Face3D));
    // The bag must go before the next filter has its turn, or its reps would be counted again.
    bag->Destroy();
  }
}

TEST_F(CullingTest, AScissorLeavesOutWhatLiesBesideIt) {
  viewpoint->SetMain3DViewpoint(1);
  // The reps get 1, 2, 3 and 4 faces, beginning at the lower left. A count of 2 can therefore come
  // only from the second rep, at (15, -15), and not from a mix of others.
  int faces = 0;
  for (const float y : {-15.f, 15.f})
    for (const float x : {-15.f, 15.f}) viewpoint->AddRep(Place(MakeRep(Volume, ++faces), x, y, 0));
  QORCullingRender render(*support);
  // The window's centre is at pixel 250, so this covers the quarter with positive x and negative
  // y.
  render.SetScissor(250, 0, 250, 250);  // at the right, from the lower edge on
  render.Draw(viewpoints, 0, 0);
  EXPECT_EQ(2, Count(*viewpoint->GetFilledDisplayList()[0], QORVizVolumes, Code::Face3D));
}

TEST_F(CullingTest, AHostCutsItShort) {
  // Asks for it as soon as it is visited.
  struct Impatient : QOR3DCustomRep {
    // The sphere around the origin puts the rep in view, so the render does visit it.
    explicit Impatient(QORSupport& shown) : support(shown) { SetBoundingElement({{}, 1}); }
    void DrawShading(QORRender&, int) override { support.SetInterruptDraw(1); }
    QORSupport& support;
  };
  viewpoint->SetMain3DViewpoint(1);
  viewpoint->AddRep(MakeRep(Volume));
  viewpoint->AddRep(new Impatient(*support));
  viewpoint->AddRep(MakeRep(Volume));
  viewpoint->AddRep(Place(new Impatient(*support), 1, 0, 0));
  // The first volume is recorded before the interruption; the one added behind the impatient rep
  // is not reached.
  EXPECT_EQ(1, Count(Cull(), QORVizVolumes, Code::Face3D));
  // The request of the pass before still stands, so this one records nothing.
  EXPECT_EQ(0, Count(Cull(), QORVizVolumes, Code::Face3D));
  support->StopTimer();
  viewpoint->SetMain3DViewpoint(0);
  // The impatient reps ask again, but on a viewpoint that is not the main one the pass runs to its
  // end and records both volumes.
  EXPECT_EQ(2, Count(Cull(), QORVizVolumes, Code::Face3D));
}

// Plain reps take a short way, but not into a render of a derived class.
TEST_F(CullingTest, PlainRepsAreRecordedLikeOthers) {
  // Adds nothing; being a different type is enough to keep the render off the short way, so its
  // records serve as the measure for the plain render.
  struct Derived : QORCullingRender {
    using QORCullingRender::QORCullingRender;
  };
  const float point[] = {0, 0, 0}, normal[] = {1, 0, 0};
  const QORHolder<QORVisFilter> filter(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0));
  const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
  // The fixed seed gives the same sequence of numbers in each run, so a failure can be repeated.
  std::mt19937 random(1);
  // True about once in count calls.
  const auto oneOf = [&](unsigned count) { return random() % count == 0; };
  // Gives a few reps, about one in twenty for each trait, a state that plain reps do not have.
  // Mixed into the tree, they make the render change between its two ways at many places.
  const auto makeSpecial = [&](QOR3DRep& rep) {
    if (oneOf(20)) rep.SetShowMode(1, 0);
    if (oneOf(20)) rep.SetHighlightMode(1, 0);
    if (oneOf(20)) rep.SetInheritanceMode(QORInheritColor);
    if (oneOf(20)) rep.SetGraphicMaterial(material.get());
    if (oneOf(20)) rep.SetViewMode(QORViewEdges, 1, 0);
    if (oneOf(20)) rep.SetFiltered(1);
    if (oneOf(20)) rep.SetWorldScalable(0);
  };
  // A lambda cannot name itself, so it is handed to itself as the first argument. Depth counts
  // down to 0, where a part is made; above that a bag gets four children.
  const auto grow = [&](auto& self, int depth) -> QOR3DRep* {
    constexpr QORGraphicAttributeSet Looks[] = {Volume, Skin, Edge, Transparent, Free},
                                     TransparentEdge(0xFF040490, 0x10203080);
    if (depth == 0) {
      // At about 10 pixels a unit, a size of 0.01 stays below one pixel, so such parts can be
      // dropped for their size.
      const float size = oneOf(9) ? 0.01f : 1;
      QOR3DRep* part = nullptr;
      if (oneOf(6)) {
        part = QOR3DLineRep::CreateRep({0, 0, 0}, {size, 0, 0});
        if (oneOf(2)) part->SetGraphicAttributeSet(TransparentEdge);
      } else {
        // The number of faces may be 0, so reps without geometry occur as well.
        part = MakeRep(Looks[random() % 5], random() % 3, size);
      }
      makeSpecial(*part);
      return part;
    }
    QOR3DFilterBagRep* const filtered = oneOf(9) ? QOR3DFilterBagRep::CreateRep() : nullptr;
    if (filtered) filtered->AddFilter(filter.get());
    QOR3DBagRep* const bag = filtered ? filtered : QOR3DBagRep::CreateRep();
    // Whole numbers from -16 to 16. Shifts add up over the levels, so some parts end up outside
    // the view.
    const auto shift = [&] { return static_cast<float>(random() % 33) - 16; };
    if (!oneOf(5))
      bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(shift(), shift(), shift()), QORMathVectorf(shift(), 1, 2),
                                  QORMathPointf()));
    for (int i = 0; i < 4; ++i) bag->AddChild(*self(self, depth - 1));
    makeSpecial(*bag);
    return bag;
  };
  // Eight trees of depth 4 with four children per bag hold 8 * 256 = 2048 parts.
  for (int i = 0; i < 8; ++i) viewpoint->AddRep(grow(grow, 4));

  // Runs one pass with the given render and flattens its lists into type, opcode and pointer, so
  // that two passes can be compared record by record, order included.
  const auto record = [&](QORCullingRender&& render) {
    viewpoint->ResetFilledDisplayList();
    render.Draw(viewpoints, 0, 0);
    QORDisplayList& list = *viewpoint->GetFilledDisplayList()[0];
    std::vector<std::tuple<int, int, void*>> records;
    for (int type = 0; type < QORVizElementTypeCount; ++type) {
      for (int i = 0; i < list.GetNbElem(type); ++i) {
        const int code = *list.GetTypes(type, i);
        // These records point to sets of planes made during the pass, whose addresses differ from
        // one pass to the next. Only their presence and place are compared.
        const bool isCopy = code == Code::ClippingPlanes || code == Code::EndClippingPlanes;
        records.emplace_back(type, code, isCopy ? nullptr : *list.GetList(type, i));
      }
    }
    return records;
  };
  // Without a least size, matrices are only multiplied where somebody asks for the place.
  for (const int leastSize : {support->GetCullingPrecision(), 0}) {
    support->SetCullingPrecision(leastSize);
    for (const int materials : {0, 1}) {
      support->SetViewMode(QORViewMaterials, materials);
      record(Derived(*support));  // the first time, parts get texture coordinates
      const auto usual = record(Derived(*support));
      // Guards against two nearly empty recordings that would be equal without proving much.
      EXPECT_GT(usual.size(), 2000u);
      EXPECT_TRUE(record(QORCullingRender(*support)) == usual)
          << "with materials: " << materials << ", least size: " << leastSize;
    }
  }
}

TEST_F(CullingTest, RepsImposeTheirColor) {
  QOR3DBagRep* const bag = Place(MakeRep(Volume), 1, 0, 0);
  bag->SetColorRGBA(10, 20, 30, 255);
  bag->SetInheritanceMode(0x4);
  viewpoint->AddRep(bag);
  viewpoint->AddRep(MakeRep(Volume));
  QORDisplayList& list = Cull();
  std::vector<unsigned> colors;
  for (int i = 0; i < list.GetNbElem(QORVizVolumes); ++i) {
    // A look without kinds imposes nothing, and it ends the color of the bag before the second
    // rep. It is noted as 0.
    if (*list.GetTypes(QORVizVolumes, i) != Code::ImposedLook) continue;
    const auto& look = *static_cast<const QORImposedLook*>(*list.GetList(QORVizVolumes, i));
    colors.push_back(look.kinds ? look.attributes.GetSecondWord() >> 8 : 0);
  }
  // The color is 10, 20, 30, or 0x0A, 0x14, 0x1E in hexadecimal; the shift by 8 bits drops the
  // last byte of the word.
  EXPECT_THAT(colors, ElementsAre(0x0A141E, 0));
}

// Also behind one whose mode is that of the view.
TEST_F(CullingTest, EachRepHasItsOwnViewMode) {
  constexpr int Usual = QORViewFaces | QORViewEdges;
  support->SetViewMode(Usual, 1);
  for (const int mode : {Usual, int(QORViewFaces)}) {
    QOR3DCustomRep* const rep = MakeRep(Volume);
    rep->SetViewMode(mode, 1, 0);
    viewpoint->AddRep(rep);
  }
  // Two records for each rep, the first included, although its mode is already that of the view.
  EXPECT_EQ(Count(Cull(), QORVizVolumes, Code::RepViewMode), 4);
}

TEST_F(CullingTest, ChoosesListsByPriority) {
  struct Choosing : QORCullingRender {
    using QORCullingRender::QORCullingRender;
    // Setting the attributes makes the render choose its element type; the derived class is there
    // to read the protected result.
    int Choose(uint32_t word) {
      SetCurrentAttribute(QORGraphicAttributeSet(word, 255));
      return _currentElementType;
    }
  } render(*support);
  render.BeginDraw(*viewpoint);
  render.InheritElementType(QORVizDefaultElements, 2);
  // Puts the priority at bit 8 and leaves the low byte 0: priority 9 gives 0xFD040900.
  const auto priority = [](uint32_t p) { return 0xFD040000 | p << 8; };
  // Pairs each priority with the element type expected without and with advanced priorities.
  for (const auto& [p, plain, advanced] : {std::tuple(0, 13, 14), {8, 29, 31}, {9, 32, 33}, {15, 44, 45}}) {
    render.SetAdvancedPriority(0);
    EXPECT_EQ(plain, render.Choose(priority(p)));
    // Another word goes in between, so the second choice does not merely repeat the attributes
    // already set.
    render.Choose(0);
    render.SetAdvancedPriority(1);
    EXPECT_EQ(advanced, render.Choose(priority(p)));
  }
  // With the inherited type taken back, the low byte 0x10 leads to the edges again.
  render.InheritElementType(0, 0);
  EXPECT_EQ(QORVizEdges, render.Choose(0xFD040410));
  render.SetFurtive(1);
  // The furtive state wins over the word, which would lead to the default elements otherwise.
  EXPECT_EQ(QORVizFurtiveElements, render.Choose(0xFD040400));
  render.EndDraw(*viewpoint);
}

TEST_F(CullingTest, MaterialsChooseTheListAsWell) {
  support->SetViewMode(8, 1);
  QORCullingRender render(*support);
  render.BeginDraw(*viewpoint);
  QORGraphicMaterial* const glass = new QORGraphicMaterial;
  glass->SetMaterialPropertiesActivation(1);
  glass->SetCoefficient(QORTransparency, 0.5f);
  QOR3DFaceGP* const face = MakeFace();
  render.SetCurrentAttribute(Volume);
  render.SetCurrentMaterial(glass);
  // The attributes still say volume, but the half transparent material moves the face to the
  // transparent list.
  render.Draw3DFace(*face);
  glass->GetLetter().SetContainsSparseTexture(true);
  // Set again after the change, so the render looks at the material anew before the next face.
  render.SetCurrentMaterial(glass);
  render.Draw3DFace(*face);
  // Without a material the attributes alone decide, and the same face goes to the volumes.
  render.SetCurrentMaterial(nullptr);
  render.Draw3DFace(*face);
  render.EndDraw(*viewpoint);
  QORDisplayList& list = *viewpoint->GetFilledDisplayList()[0];
  EXPECT_EQ(1, Count(list, QORVizTransparentElements, Code::Face3D));
  EXPECT_EQ(1, Count(list, QORVizVolumes, Code::Face3D));
  EXPECT_EQ(1, Count(list, QORVizSparseElements, Code::Face3D));
  // The sparse list needs an attribute record of its own, because the attributes were set before
  // that list was in use.
  EXPECT_EQ(1, Count(list, QORVizSparseElements, Code::Attribute));
  face->Release();
  glass->Release();
}

TEST_F(CullingTest, DialogsAreDrawnWhateverTheirSize) {
  viewpoint->AddRep(MakeRep(Volume));
  // Reps added from here on belong to the dialog. This one is so small that an ordinary pass would
  // drop it.
  viewpoint->SetAddToDialogFlag(1);
  viewpoint->AddRep(MakeRep(Volume, 1, 0.001f));
  QORCullingRender render(*support);
  render.DrawDialog(viewpoints, 0, 0);
  // Before the main pass there are no lists for the dialog to join, so nothing is recorded.
  EXPECT_EQ(0, viewpoint->GetFilledDisplayList().Size());
  render.Draw(viewpoints, 0, 0);
  render.DrawDialog(viewpoints, 0, 0);
  // Stops the test here if the second list is missing, since the next line reads it. Draw made the
  // first list, DrawDialog the second.
  ASSERT_EQ(2, viewpoint->GetFilledDisplayList().Size());
  QORDisplayList& list = *viewpoint->GetFilledDisplayList()[1];
  EXPECT_EQ(2, list.ContainsGeometry(QORVizVolumes));
}

TEST_F(CullingTest, OcclusionMayLeaveOutlines) {
  support->SetOcclusionMode(2);
  viewpoint->AddRep(Place(MakeRep(Volume), 1, 0, 0));
  viewpoint->AddRep(MakeRep(Transparent));
  QORDisplayList& list = Cull();
  // The opaque rep leaves an outline beside its face, while the transparent one is left out
  // altogether.
  EXPECT_EQ(1, Count(list, QORVizVolumes, Code::Line3D));
  EXPECT_EQ(1, Count(list, QORVizVolumes, Code::Face3D));
  EXPECT_EQ(0, list.ContainsGeometry(QORVizTransparentElements));
}

// Sets of planes are merged with those around them while there is room for six planes.
TEST_F(CullingTest, ClippingPlanesNest) {
  QORCullingRender render(*support);
  render.BeginDraw(*viewpoint);
  VisClipPlaneDesc plane{};
  // Seven sets of one plane each are nested below by passing the same description again.
  plane.count = 1;
  for (int i = 0; i < 7; ++i) render.AddClippingPlanes(reinterpret_cast<float*>(&plane));
  for (int i = 0; i < 7; ++i) render.RemoveClippingPlanes(reinterpret_cast<float*>(&plane));
  render.EndDraw(*viewpoint);

  QORDisplayList& list = *viewpoint->GetFilledDisplayList()[0];
  std::vector<std::pair<int, int>> sets;  // with the number of the last plane
  int firstId = -1;
  for (int i = 0; i < list.GetNbElem(QORVizEdges); ++i) {
    if (*list.GetTypes(QORVizEdges, i) != Code::ClippingPlanes) continue;
    const VisClipPlaneDesc& set = *static_cast<VisClipPlaneDesc*>(*list.GetList(QORVizEdges, i));
    // The numbers are compared relative to the first one, so it does not matter where the render
    // starts counting.
    if (firstId < 0) firstId = set.runIds[0];
    sets.emplace_back(set.count, set.runIds[set.count - 1] - firstId);
  }
  // Adding gives sets of 1 to 6 planes; the seventh plane finds no room and starts a set of its
  // own, Pair(1, 6). Taking it away records no new set, since the six around it still hold. The
  // next removals leave 5, 4, 3, 2 and 1 planes, which makes 7 + 5 = 12 sets.
  EXPECT_THAT(sets, ElementsAre(Pair(1, 0), Pair(2, 1), Pair(3, 2), Pair(4, 3), Pair(5, 4), Pair(6, 5),
                                Pair(1, 6), Pair(5, 4), Pair(4, 3), Pair(3, 2), Pair(2, 1), Pair(1, 0)));
  // Each set is closed once: five when a larger one takes their place, seven when planes are
  // removed.
  EXPECT_EQ(12, Count(list, QORVizEdges, Code::EndClippingPlanes));
}

TEST_F(CullingTest, TransparentFacesCarryTheirSectionsAndFurtiveClippingIsAnnounced) {
  const QORHolder<l_QORVisClippingSectionsFilter> sections(l_QORVisClippingSectionsFilter::Create());
  const QORHolder<l_QORVisClippingSphereFilter> spheres(l_QORVisClippingSphereFilter::Create());
  QORGraphicAttributeSet glass = Volume;
  glass.SetTransparentMode(1);
  QOR3DRep* const rep = MakeRep(glass);
  viewpoint->AddRep(rep);
  support->SetTransparencyMode(1);
  QORCullingRender render(*support);
  render.BeginDraw(*viewpoint);
  render.AddClippingSections(sections.get());
  rep->Draw(render, 1);
  render.RemoveClippingSections(sections.get());
  // From here on the clipping is furtive and goes to lists of its own, which the second
  // expectation reads.
  render.SetFurtive(1);
  render.SetDrawType(1);
  render.AddClippingSpheres(spheres.get());
  render.AddClippingSections(sections.get());
  render.RemoveClippingSections(sections.get());
  render.RemoveClippingSpheres(spheres.get());
  render.EndDraw(*viewpoint);

  const auto records = [list = viewpoint->GetFilledDisplayList()[0]](int type) {
    std::vector<int> codes;
    for (int i = 0; i < list->GetNbElem(type); ++i) {
      const int code = *list->GetTypes(type, i);
      // Keeps the faces, the furtive marks and the clipping records. The range test depends on the
      // order of the opcodes, so a new opcode between its ends would show up here as well.
      if (code == Code::Face3D || code == Code::Furtive ||
          (code >= Code::EndScissor && code <= Code::ClippingSpheres))
        codes.push_back(code);
    }
    return codes;
  };
  EXPECT_THAT(
      records(QORVizTransparentElements),
      ElementsAre(Code::ClippingSections, Code::ElementSections, Code::Face3D, Code::EndElementSections,
                  Code::ElementSections, Code::EndElementSections, Code::EndClippingSections));
  // The spheres are enclosed by a furtive record on either side, and the sections nested within
  // them leave no record in this list.
  EXPECT_THAT(records(QORVizFurtiveEdges),
              ElementsAre(Code::Furtive, Code::ClippingSpheres, Code::EndClippingSpheres, Code::Furtive));
}

// A wire frame switches the polygon mode for each face.
TEST_F(CullingTest, StatesOfSinglePartsLeaveOtherListsAlone) {
  support->SetViewMode(1, 0);
  // At x from 0 to 19 the reps are all in view, so the count of 20 is not reduced by culling.
  for (int i = 0; i < 20; ++i) viewpoint->AddRep(Place(MakeRep(Volume), i, 1, 0));
  QORDisplayList& list = Cull();
  EXPECT_EQ(20, Count(list, QORVizEdges, Code::Face3D));
  // One switch for each of the 20 faces and one more.
  EXPECT_EQ(21, Count(list, QORVizEdges, Code::PolygonMode));
  // If the switches went to the other lists too, this one would hold at least 20 records.
  EXPECT_LT(list.GetNbElem(QORVizDefaultElements), 10);
}

TEST_F(CullingTest, SlaveWindowsHaveRulesOfTheirOwn) {
  // Must outlive the render's work, since it answers the questions about slave windows.
  const MultipipeHost host;
  QORCullingRender render(*support);
  render.BeginDraw(*viewpoint);
  const auto sphere = [](float radius) { return QOR3DBoundingSphere(QORMathPointf(), radius); };
  EXPECT_TRUE(render.IsToSmall(sphere(0.1f)));
  EXPECT_FALSE(render.IsToSmall(sphere(2)));
  // The coarsest sag allowed for this sphere. The levels below lie one percent under and over it,
  // so a small error in the limit changes the choice.
  const float sag = 101 * support->GetSagPrecision() / support->GetMMInSupportUnit() / 1500;
  const float sags[] = {0, sag * 0.99f, sag * 1.01f};
  // Level 2 is just too coarse, so level 1 is taken. With a count of 2 the result is the same, and
  // with a count of 1 only level 0 is left to choose.
  EXPECT_EQ(1, render.Get3DLODNumber(sphere(1), 3, sags));
  EXPECT_EQ(1, render.Get3DLODNumber(sphere(1), 2, sags));
  EXPECT_EQ(0, render.Get3DLODNumber(sphere(1), 1, sags));
  render.EndDraw(*viewpoint);
}

// The last attributes within a bracket still hold behind it.
TEST_F(CullingTest, SlaveWindowsLeaveOutTheirBrackets) {
  const MultipipeHost host;
  QOR3DFaceGP* const face = MakeFace();
  QORDisplayList list;
  for (const int window : {1, 2}) {
    // The bracket carries the number of its window. Each holds different attributes, so the test
    // can tell whose are in force at the end.
    list.AddState(QORVizSkins, QORDLValue::From(window), Code::BeginSlaveWindow);
    list.SetAttribute(QORVizSkins, window == 1 ? Skin : Transparent);
    list.AddGeometry(QORVizSkins, face, Code::Face3D);
    list.AddState(QORVizSkins, QORDLValue::From(window), Code::EndSlaveWindow);
  }
  list.AddGeometry(QORVizSkins, face, Code::Face3D);
  CountingRender drawing(*support);
  drawing.DrawDL(list, QORVizSkins);
  // Three faces were recorded, one in each bracket and one behind them. Two are drawn, so one
  // bracket is left out.
  EXPECT_EQ(2u, drawing.depths.size());
  // These were set last, within the bracket for window 2.
  EXPECT_EQ(Transparent, drawing.GetCurrentAttribute());
  face->Release();
}

TEST_F(CullingTest, TheLightSourceRenderRecordsOnlyLights) {
  QOR3DBagRep* const bag = Place(MakeRep(Volume, 3), 1, 1, 0);
  bag->AddChild(QOR3DLightSourceRep::CreateRep());
  viewpoint->AddRep(bag);
  // At 100000 units to the side this bag is far out of view, yet its light must be recorded:
  // lights are not culled by their place.
  QOR3DBagRep* const farAway = QOR3DBagRep::CreateRep();
  farAway->SetMatrix(QOR4x4Matrix(QORMathVectorf(1e5f, 0, 0)));
  farAway->AddChild(QOR3DLightSourceRep::CreateRep());
  viewpoint->AddRep(farAway);
  QORLightSourceRender render(*support);
  render.Draw(*viewpoint);
  QORDisplayList& list = *viewpoint->GetFilledDisplayList()[0];
  int lights = 0;
  // Goes through the lists of all types, so the test does not depend on which of them takes the
  // lights.
  for (int type = 0; type < QORVizElementTypeCount; ++type) {
    EXPECT_EQ(Count(list, type, Code::Face3D), 0);
    lights += Count(list, type, Code::LightSource);
  }
  EXPECT_EQ(lights, 2);
}
