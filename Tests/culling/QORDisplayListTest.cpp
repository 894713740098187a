/*
 * Checks which entries a display list ends up with and in what order, and how pooled lists are
 * handed out and given back. Most list tests fill the fixture's list through its helpers and read
 * it back by element type, as opcodes or as the numbers behind the entries. Looks, matrices,
 * vertex buffers and impositions wait until geometry of the type arrives, so several tests look at
 * the list between calls as well as at the end. The last two tests make their own list and pool,
 * since they need a 2D list and control over lifetimes.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "culling/QORDLPool.h"
#include "culling/QORDisplayList.h"
#include "culling/QORPooledDisplayList.h"
#include "geometry/QOR4x4Matrix.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Code = QORDLOpcode;

namespace {

constexpr uint32_t Grey = 0xFD040430;  // a volume in the default colour
constexpr uint32_t True = 0xFF040430;  // a volume in the colour of the second word

// Carries a number inside a pointer, so that Values can tell by it which entry was recorded. The
// result must not be dereferenced.
void* Address(int number) {
  return QORDLValue::From(number);
}

struct DisplayListTest : testing::Test {
  std::vector<int> Opcodes(int type) {
    // The codes are copied as one run from element 0, which relies on the codes of a type lying
    // side by side.
    const int* const codes = list.GetTypes(type, 0);
    return {codes, codes + list.GetNbElem(type)};
  }
  std::vector<int> Values(int type) {
    std::vector<int> values;
    for (int i = 0; i < list.GetNbElem(type); ++i)
      values.push_back(QORDLValue::ToInt(*list.GetList(type, i)));
    return values;
  }
  // Sends the second word ahead of the first, the order in which the tests expect AttributeColor
  // and Attribute to be written.
  void SetAttribute(int type, uint32_t first, uint32_t second = 255) {
    list.AddSpecialState(type, QORDLValue::From(second), Code::AttributeColor);
    list.AddSpecialState(type, QORDLValue::From(first), Code::Attribute);
  }
  void AddFace(int type = QORVizVolumes) { list.AddGeometry(type, Address(7), Code::Face3D); }

  QORDisplayList list;
};

}  // namespace

TEST_F(DisplayListTest, AttributesAreWrittenBeforeGeometryWhenTheyChange) {
  SetAttribute(QORVizVolumes, Grey);
  EXPECT_THAT(Opcodes(QORVizVolumes), IsEmpty());
  AddFace();
  SetAttribute(QORVizVolumes, True, 0x11223344);
  // The look is Grey again before a face arrives, equal to what was last written, so the next face
  // adds just itself.
  SetAttribute(QORVizVolumes, Grey, 1);  // the second word is of no account
  AddFace();
  EXPECT_THAT(Opcodes(QORVizVolumes),
              ElementsAre(Code::AttributeColor, Code::Attribute, Code::Face3D, Code::Face3D));
  SetAttribute(QORVizVolumes, True, 0x11223344);
  AddFace();
  SetAttribute(QORVizVolumes, True, 0x11223355);
  AddFace();
  // Four entries so far, then two looks with a face each: 4 + 3 + 3 = 10. The last look starts at
  // index 7, with its colour.
  EXPECT_EQ(10, list.GetNbElem(QORVizVolumes));
  EXPECT_EQ(0x11223355, QORDLValue::ToInt(*list.GetList(QORVizVolumes, 7)));
}

TEST_F(DisplayListTest, MatricesReachTheListsThatHaveContent) {
  QOR4x4Matrix outer(QORMathVectorf(1, 0, 0)), inner(QORMathVectorf(0, 1, 0));
  list.PushMatrix(outer);
  AddFace(QORVizSkins);
  // Pushed and popped with no geometry between, so this pair leaves no trace; the same matrix
  // pushed again below does.
  list.PushMatrix(inner);
  list.PopMatrix();
  list.PushMatrix(inner);
  AddFace();
  // Changing the matrix after the push must not change what was recorded, so the list cannot rely
  // on the caller's object.
  inner = QOR4x4Matrix();
  list.PopMatrix();
  list.PopMatrix();
  list.PushMatrix(inner);
  list.PopMatrix();

  EXPECT_THAT(Opcodes(QORVizSkins), ElementsAre(Code::PushMatrix, Code::Face3D, Code::PopMatrix));
  EXPECT_THAT(Opcodes(QORVizVolumes), ElementsAre(Code::PushMatrix, Code::PushMatrix, Code::Face3D,
                                                  Code::PopMatrix, Code::PopMatrix));
  EXPECT_THAT(Opcodes(QORVizEdges), IsEmpty());
  // A matrix applied to the origin gives its translation, enough to tell outer from inner.
  const auto translation = [&](int index) {
    return *static_cast<QOR4x4Matrix*>(*list.GetList(QORVizVolumes, index)) * QORMathPoint();
  };
  EXPECT_EQ(QORMathPoint(1, 0, 0), translation(0));
  EXPECT_EQ(QORMathPoint(0, 1, 0), translation(1));
}

TEST_F(DisplayListTest, MatricesMayBeRecordedByHand) {
  QOR4x4Matrix matrix;
  float column[4] = {};
  list.AddSpecialGeometry(&matrix, Code::PushMatrix);
  // A state between push and pop is no content: the matrix pair and the state are dropped together
  // when no geometry comes.
  list.AddState(QORVizSkins, column, Code::NormalColumn);
  list.AddSpecialState(nullptr, Code::PopMatrix);
  EXPECT_THAT(Opcodes(QORVizSkins), IsEmpty());
  list.AddSpecialGeometry(QORVizTransparentElements, &matrix, Code::PushMatrix);
  list.AddSpecialState(QORVizTransparentElements, nullptr, Code::PopMatrix);
  EXPECT_THAT(Opcodes(QORVizTransparentElements), IsEmpty());
  list.AddSpecialGeometry(QORVizTransparentElements, &matrix, Code::PushMatrix);
  AddFace(QORVizTransparentElements);
  list.AddSpecialState(QORVizTransparentElements, nullptr, Code::PopMatrix);
  EXPECT_THAT(Opcodes(QORVizTransparentElements),
              ElementsAre(Code::PushMatrix, Code::Face3D, Code::PopMatrix));
}

TEST_F(DisplayListTest, OnlyTheLastVertexBufferIsRecorded) {
  AddFace(QORVizSkins);
  list.AddSpecialState(Address(1), Code::VertexBuffer);
  list.AddSpecialState(Address(2), Code::VertexBuffer);
  AddFace();
  // A null buffer is recorded too and reads back as 0. Skins got its face before buffers 1 and 2,
  // so it shows neither of them, but it does get the 0 without a further face.
  list.AddSpecialState(nullptr, Code::VertexBuffer);
  AddFace();
  EXPECT_THAT(Values(QORVizVolumes), ElementsAre(2, 7, 0, 7));
  EXPECT_THAT(Values(QORVizSkins), ElementsAre(7, 0));
}

TEST_F(DisplayListTest, ImpositionsWaitForGeometry) {
  constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF;
  constexpr int Begin = QORInheritColor, End = QOREndInheritance(Begin);
  const auto countLooks = [&] { return std::ranges::count(Opcodes(QORVizVolumes), Code::ImposedLook); };
  SetAttribute(QORVizVolumes, Grey);
  list.AddStateInheritAttribute(Red, True, Begin);
  list.AddStateInheritAttribute(Green, True, Begin);  // the outer one holds
  AddFace();
  list.AddStateInheritAttribute(Green, True, End);
  AddFace();
  EXPECT_THAT(Opcodes(QORVizVolumes), ElementsAre(Code::ImposedLook, Code::AttributeColor, Code::Attribute,
                                                  Code::Face3D, Code::Face3D));
  list.AddStateInheritAttribute(Red, True, End);
  // The red imposition has ended and the green one begun, yet nothing is written until a face
  // comes. Then a single entry leads from red to green, which makes two looks rather than three.
  list.AddStateInheritAttribute(Green, True, Begin);
  EXPECT_EQ(countLooks(), 1);
  AddFace();  // from one colour to the next
  EXPECT_EQ(countLooks(), 2);
  // Ending the inheritance by type writes the third look for volumes, while skins, which has no
  // content, stays empty.
  list.EndStateInheritAttribute(QORVizVolumes);
  list.EndStateInheritAttribute(QORVizSkins);
  EXPECT_EQ(countLooks(), 3);
  EXPECT_THAT(Opcodes(QORVizSkins), IsEmpty());
}

TEST_F(DisplayListTest, ViewModesOfRepsEndWhereTheyBegan) {
  list.SetRepViewMode(5);
  AddFace();
  AddFace();
  // The closing -1 is written only where faces followed the 5, so skins gets neither.
  list.SetRepViewMode(-1);
  EXPECT_THAT(Values(QORVizVolumes), ElementsAre(5, 7, 7, -1));
  EXPECT_THAT(Opcodes(QORVizSkins), IsEmpty());
}

TEST_F(DisplayListTest, BatchesAreWrittenBackwards) {
  void* edges[200];
  for (int i = 0; i < 200; ++i) edges[i] = Address(i);
  // The last element of the batch comes first, so 199 is at the front and 0 at the back.
  list.AddGeometries(QORVizEdges, edges, 200, Code::Edge3D);
  ASSERT_EQ(200, list.GetNbElem(QORVizEdges));
  EXPECT_EQ(199, Values(QORVizEdges).front());
  EXPECT_EQ(0, Values(QORVizEdges).back());
  EXPECT_EQ(1, list.ContainsGeometry(QORVizEdges));
}

TEST_F(DisplayListTest, ResetKeepsTheRoom) {
  char big[3000] = "text";
  for (int i = 0; i < 1000; ++i) {
    EXPECT_STREQ("text", static_cast<char*>(list.DuplicateElem(big, sizeof(big))));
    AddFace();
  }
  // The first round copies 1000 blocks of 3000 bytes. An equal second round after Reset must fit
  // into the memory already held, so the size may not grow.
  const unsigned size = list.GetSizeInBytes();
  list.Reset();
  EXPECT_THAT(Opcodes(QORVizVolumes), IsEmpty());
  EXPECT_EQ(0, list.ContainsGeometry(QORVizVolumes));
  for (int i = 0; i < 1000; ++i) {
    list.DuplicateElem(big, sizeof(big));
    AddFace();
  }
  EXPECT_EQ(size, list.GetSizeInBytes());
}

TEST(QORDisplayList, A2DListHasOnlyItsOwnTypes) {
  QORDisplayList list(DisplayList2D);
  // Given without a type, the state reaches each type of the 2D list at once, while the one for
  // volumes below is dropped. Each type from QORVizFurtiveElements up therefore has one entry and
  // those before it have none.
  list.AddState(nullptr, Code::BeginMultipleDraw);
  list.AddState(QORVizVolumes, nullptr, Code::Quality);
  for (int type = 0; type < QORVizGPGPUElements; ++type) {
    EXPECT_EQ(type >= QORVizFurtiveElements, list.GetNbElem(type)) << type;
  }
  list.AddSpecialState(Address(3), Code::Reference);
  list.AddGeometry(QORViz2DElements, Address(7), Code::Line2D);
  // Index 0 is the state from the start; the special state waited for the line and comes right
  // before it.
  EXPECT_EQ(3, QORDLValue::ToInt(*list.GetList(QORViz2DElements, 1)));
}

TEST(QORDLPool, HandsOutListsByKey) {
  QORDLPool* const pool = new QORDLPool;
  // With 0 as first argument the pool makes no list and only hands out a released one of the same
  // key; with 1 it makes a new one if none is free.
  EXPECT_EQ(nullptr, pool->GetDL(0, 1));
  QORPooledDisplayList* const first = pool->GetDL(1, 1);
  QORPooledDisplayList* const second = pool->GetDL(1, 1);
  EXPECT_NE(first, second);
  first->ReleaseDL();
  EXPECT_EQ(nullptr, pool->GetDL(0, 2));
  EXPECT_EQ(first, pool->GetDL(0, 1));
  second->ReleaseDL();
  // AddRef returns the new count, so two releases are needed to bring it to 0 and end the pool.
  EXPECT_EQ(2u, pool->AddRef());
  pool->Release();
  EXPECT_EQ(0u, pool->Release());
  first->AddGeometry(QORVizVolumes, nullptr, Code::Face3D);  // in use, so it outlives the pool
  first->ReleaseDL();
}
