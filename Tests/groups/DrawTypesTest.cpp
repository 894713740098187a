// What frames show of primitives: every draw type, arrays of any layout, points with a size, instances.
#include <algorithm>
#include <gtest/gtest.h>

#include "iterators/QORVizIteratorVisitor.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QORGPTypes.h"
#include "reps/QOR3DBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "scenegraph/QORSGPrimitiveReadOnlyTransaction.h"
#include "scenegraph/QORSGReadOnlyTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "settings/QORVisualizationSettings.h"
#include "support/EnginePrimitives.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"

namespace {

// Red lies in the highest byte and alpha in the lowest, as in the pixels read back from a frame.
constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF, Blue = 0x0000FFFF;
// The index that ends one strip, loop or fan and starts the next within the same list.
constexpr uint16_t Restart = 0xFFFF;

using Pixels = std::vector<uint32_t>;

// Hands the primitive's reference to the group. The bounding sphere is set by hand; its radius of
// 5 covers all positions used here, which lie less than 2 units from the origin.
VisPrimitiveGroupRep* MakeGroup(Held<VisPrimitive> primitive, const VisAttribute& attribute) {
  VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep(primitive.release(), attribute);
  group->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 5, 0));
  return group;
}

// Takes over the reference. Draw information shows the same as display lists.
Pixels Draw(QOR3DRep* rep) {
  Stage stage;
  stage.Add(rep);
  stage.Draw();
  // Copied before the second frame, which is drawn with other settings and compared with it.
  const Pixels pixels = stage.GetPixels();
  l_QORSupport& letter = stage.GetSupport().GetLetter();
  VisQualityData quality = letter.GetCurrentQuality(true);
  // Switches the same stage to the other drawing path. Each test that draws through here thus
  // checks both paths without asking for it.
  quality.ForceCompiledPath = true;
  letter.ModifyQuality(VisQuality::Static, quality);
  stage.Draw();
  EXPECT_EQ(stage.GetPixels(), pixels);
  return pixels;
}

Pixels Draw(Held<VisPrimitive> primitive, const VisAttribute& attribute) {
  return Draw(MakeGroup(std::move(primitive), attribute));
}

// Only exact matches count; a pixel with a blended or shaded colour is left out.
int Count(const Pixels& pixels, uint32_t color) {
  return static_cast<int>(std::ranges::count(pixels, color));
}

// Turns scene units into a pixel. The origin is the middle of the frame, and y grows upwards while
// rows grow downwards, hence the minus. At 50 pixels per unit, the point (-1, 0.5) lies 50 columns
// left of the middle and 25 rows above it. The point must lie inside the frame, as nothing checks
// the range.
uint32_t At(const Pixels& pixels, float x, float y) {
  const auto column = static_cast<int>(Stage::Width / 2 + x * Stage::PixelsPerUnit),
             row = static_cast<int>(Stage::Height / 2 - y * Stage::PixelsPerUnit);
  return pixels[row * Stage::Width + column];
}

TEST(DrawTypes, ShowTheSameElementsAsPlainLists) {
  // A zigzag from left to right.
  const std::vector<float> points = {-1.5f, -1, 0, -1.5f, 1, 0, 0, -1, 0, 0, 1, 0, 1.5f, -1, 0, 1.5f, 1, 0};
  // Each case pairs a list with the plain lines or triangles it must equal. The strip 0 1 2 3
  // becomes 0 1 2 and 2 1 3, with two corners swapped so that both triangles turn the same way. A
  // loop adds the line back to its start, separately for each part between restarts. Index 600
  // lies beyond the six vertices, so its triangle is dropped and 0 1 2 remains.
  const struct {
    unsigned type;
    std::vector<uint16_t> indices;
    unsigned plainType;
    // An empty list stands for the vertices in the order in which they lie, here 0 to 5.
    std::vector<uint16_t> plain;
  } cases[] = {
      {VisDrawType_LineStrip, {0, 1, 2, 3}, VisDrawType_Lines, {0, 1, 1, 2, 2, 3}},
      {VisDrawType_LineLoop, {0, 1, 3, 2}, VisDrawType_Lines, {0, 1, 1, 3, 3, 2, 2, 0}},
      {VisDrawType_LineStripRestart, {0, 1, Restart, 4, 5}, VisDrawType_Lines, {0, 1, 4, 5}},
      {VisDrawType_LineLoopRestart,
       {0, 1, 2, Restart, 3, 5, 4},
       VisDrawType_Lines,
       {0, 1, 1, 2, 2, 0, 3, 5, 5, 4, 4, 3}},
      {VisDrawType_TriangleStrip, {0, 1, 2, 3}, VisDrawType_Triangles, {0, 1, 2, 2, 1, 3}},
      {VisDrawType_TriangleFan, {0, 1, 3, 2}, VisDrawType_Triangles, {0, 1, 3, 0, 3, 2}},
      {VisDrawType_TriangleStripRestart,
       {0, 1, 2, Restart, 3, 4, 5},
       VisDrawType_Triangles,
       {0, 1, 2, 3, 4, 5}},
      {VisDrawType_TriangleFanRestart,
       {2, 0, 1, 3, Restart, 2, 4, 5},
       VisDrawType_Triangles,
       {2, 0, 1, 2, 1, 3, 2, 4, 5}},
      {VisDrawType_Lines, {0, 1, 2, 3, 4, 5}, VisDrawType_Lines, {}},
      {VisDrawType_Triangles, {0, 1, 2, 3, 4, 5}, VisDrawType_Triangles, {}},
      {VisDrawType_Points, {0, 1, 2, 3, 4, 5}, VisDrawType_Points, {}},
      {VisDrawType_Triangles, {0, 1, 2, 3, 4, 600}, VisDrawType_Triangles, {0, 1, 2}},
  };
  for (const auto& each : cases) {
    const bool isFaces = each.type & VisDrawTypeMask_Triangles;
    const Held<VisAttribute> look = MakeAttribute(isFaces ? FaceLook(Red) : LineLook(Red));
    const Pixels shown = Draw(MakeVisPrimitive(points, each.type, each.indices), *look);
    // Keeps two blank frames from passing as equal. A single triangle of 1.5 by 2 units covers 75
    // x 100 / 2 = 3750 pixels, well above the limit.
    EXPECT_GT(Count(shown, Red), isFaces ? 3000 : 5) << each.type;
    EXPECT_EQ(shown, Draw(MakeVisPrimitive(points, each.plainType, each.plain), *look)) << each.type;
  }
}

// The corners of a triangle from the lowest one on, so that only its front counts.
using Triangle = std::array<std::array<float, 3>, 3>;
// The corner function gives a pointer to three floats for each index from 0 to 2.
Triangle MakeTriangle(auto&& corner) {
  Triangle triangle;
  for (int i = 0; i < 3; ++i) std::copy_n(corner(i), 3, triangle[i].begin());
  // Rotating changes the first corner but not the sense of turning: B C A becomes A B C, while A C
  // B stays different from it.
  std::ranges::rotate(triangle, std::ranges::min_element(triangle));
  return triangle;
}

// Does all its work in the constructor: afterwards the triangles are complete, and sorted so that
// the order of the visit does not matter.
struct TriangleVisitor : QORVizIteratorVisitor {
  explicit TriangleVisitor(QORRep& rep) {
    // Must come before the visit, since it is what asks for triangles.
    VisitTriangles(1);
    Visit(rep);
    std::ranges::sort(found);
  }
  void VisitTriangle(QORVizMeshIterator::QORVizMeshItem& item) override {
    found.push_back(MakeTriangle([&](int i) { return item.vertices[i]; }));
  }
  std::vector<Triangle> found;
};

// What a transaction reads of the only primitive of a rep.
struct FlatBuffers {
  explicit FlatBuffers(QORRep& rep) {
    QORSceneGraph graph;
    graph.AttachTo(&rep);
    QORSGReadOnlyTransaction* cursor = nullptr;
    QORSGPrimitiveReadOnlyTransaction* primitive = nullptr;
    graph.CreateReadOnlyTransaction(cursor);
    cursor->CreatePrimitiveReadOnlyTransaction(primitive, 0);
    // Sizes are in bytes while the vectors count elements: nine 16-bit indices take 18 bytes. The
    // vector has to be resized before the buffer is copied into it.
    const auto read = [&](auto& values, QORSGPrimitiveBufferType type) {
      const unsigned size = primitive->GetBufferSize(type);
      values.resize(size / sizeof values[0]);
      EXPECT_EQ(primitive->FillBuffer(values.data(), size, type), S_OK);
    };
    read(vertices, SGBufferVertices);
    read(indices, SGBufferIndices16);
    // Closed in reverse order of creation: first the primitive's transaction, then the cursor that
    // made it.
    cursor->ClosePrimitiveTransaction(primitive);
    graph.CloseTransaction(cursor);
  }
  std::vector<Triangle> GetTriangles() const {
    std::vector<Triangle> triangles;
    // Adding 2 to the index, rather than subtracting it from the unsigned size, keeps the loop
    // from running on an empty list. Each vertex is three floats, so index 4 starts at float 12.
    for (size_t i = 0; i + 2 < indices.size(); i += 3)
      triangles.push_back(MakeTriangle([&](int k) { return &vertices[3 * indices[i + k]]; }));
    std::ranges::sort(triangles);
    return triangles;
  }
  std::vector<float> vertices;
  std::vector<uint16_t> indices;
};

// Compares three ways of reading the same faces: the flattened buffers of a transaction, the mesh
// iterator and the frame itself. They must agree on which side of each triangle is its front,
// across all strip and fan types.
TEST(DrawTypes, TransactionsIteratorsAndFramesAgreeOnTheFront) {
  const std::vector<float> points = {-1.5f, -1, 0, -1.5f, 1, 0, 0, -1, 0, 0, 1, 0, 1.5f, -1, 0, 1.5f, 1, 0};
  const Held<VisAttribute> look = MakeAttribute(FaceLook(Red));
  std::vector<Held<QOR3DRep>> reps;
  const std::pair<unsigned, std::vector<uint16_t>> cases[] = {
      {VisDrawType_Triangles, {0, 2, 1, 2, 3, 4, 3, 4, 5}},
      {VisDrawType_TriangleStrip, {0, 2, 1, 3, 5}},
      {VisDrawType_TriangleFan, {0, 2, 3, 1}},
      {VisDrawType_TriangleStripRestart, {1, 0, 3, 2, Restart, 2, 4, 3, 5, Restart, 0, 1}},
      {VisDrawType_TriangleFanRestart, {2, 4, 5, 3, Restart, 2, 1, 0}}};
  for (const auto& [type, indices] : cases)
    reps.emplace_back(MakeGroup(MakeVisPrimitive(points, type, indices), *look));
  const float normal[] = {0, 0, 1};
  // These indexes count floats rather than vertices: 0, 6, 3 are the vertices 0, 2 and 1. The
  // strip runs over vertices 1 to 4 and the fan over 3 to 5.
  const int triangle[] = {0, 6, 3}, strip[] = {3, 6, 9, 12}, fan[] = {9, 12, 15}, four = 4, three = 3;
  reps.emplace_back(MakeRep(new QOR3DFaceGP(points.data(), 18, normal, 3, triangle, 1, strip, 1, &four, fan,
                                            1, &three, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                            FaceLook(Red)));

  // In the first case 0 2 1 and 3 4 5 turn counterclockwise and 2 3 4 does not, which leaves two.
  // In the fourth, the last part has only two indices and gives no triangle.
  constexpr int fronts[] = {2, 2, 2, 4, 3, 4};  // triangles that face the viewer
  const int former = QORGetBackFaceCullingMode();
  // Hides the triangles seen from behind, so the number of red pixels tells how many face the
  // viewer. The mode is global, which is why the former one is put back at the end.
  QORSetBackFaceCullingMode(1);
  for (const Held<QOR3DRep>& rep : reps) {
    SCOPED_TRACE(&rep - reps.data());
    const FlatBuffers flat(*rep);
    if (rep.get() == reps.back().get()) {  // the others have no iterator
      EXPECT_EQ(flat.GetTriangles(), TriangleVisitor(*rep).found);
    }
    const Pixels shown = Draw(rep.get());  // nobody's but ours since a scene graph had it
    // Each front triangle is 75 by 100 pixels in size and covers half of that; two of them give
    // 7500.
    EXPECT_EQ(Count(shown, Red), fronts[&rep - reps.data()] * 75 * 100 / 2);
    // Draws the flattened buffers as plain triangles. A triangle turned the wrong way on
    // flattening would vanish here and change the frame.
    EXPECT_EQ(shown, Draw(MakeVisPrimitive(flat.vertices, VisDrawType_Triangles, flat.indices), *look));
  }
  QORSetBackFaceCullingMode(former);
}

TEST(DrawTypes, VerticesBringTheirColorsInInterleavedArrays) {
  // One record takes 20 bytes: 4 for the colour, 12 for the position and 4 that no component
  // reads.
  struct Vertex {
    uint32_t color;
    float position[3], unused;
  };
  // After a word that belongs to nobody. Bytes lie as red, green, blue and alpha.
  const std::vector<Vertex> vertices = {
      {0xFF0000FF, {-1, -1, 0}, 0}, {0xFF00FF00, {1, -1, 0}, 0}, {0xFFFF0000, {-1, 1, 0}, 0}};
  // One leading word and three records of five words make 16 words. The data thus starts at byte
  // 4, and an offset that was ignored would show.
  std::vector<uint32_t> words(1 + vertices.size() * sizeof(Vertex) / 4);
  std::memcpy(&words[1], vertices.data(), vertices.size() * sizeof(Vertex));
  const auto buffer = MakeRawBuffer(words);
  VisVerticesDescription* description = nullptr;
  CoreFactory().CreateVerticesDescription(&description);
  const Held<VisVerticesDescription> hold(description);
  // Position starts at byte 8, after the leading word and the colour, and repeats every 20 bytes;
  // the colour below starts at byte 4.
  ASSERT_EQ(description->SetComponent(VisVertexComponent_Position, buffer.get(), 3, 3, VisDataType_Float, 8,
                                      VisVerticesDescriptionCardinality_PerVertex, sizeof(Vertex)),
            S_OK);
  ASSERT_EQ(description->SetComponent(VisVertexComponent_Color, buffer.get(), 3, 1, VisDataType_UInt8x4, 4,
                                      VisVerticesDescriptionCardinality_PerVertex, sizeof(Vertex)),
            S_OK);
  // All primitives made here share the one description and differ only in their draw type.
  const auto make = [&](unsigned drawType) {
    Held<VisPrimitive> primitive(new VisPrimitive);
    primitive->SetVerticesDescription(description);
    AddIndexSet(*primitive, drawType);
    return primitive;
  };
  // Place 0 is red, 1 green and 2 blue, taken from the highest byte downwards.
  const auto channel = [](uint32_t color, int place) {
    return static_cast<int>(color >> (24 - 8 * place) & 255);
  };
  const Pixels face = Draw(make(VisDrawType_Triangles), *MakeAttribute(FaceLook(Red)));
  EXPECT_GT(channel(At(face, -0.95f, -0.95f), 0), 230);
  // This point is the triangle's centroid, where each corner weighs a third: 255 / 3 = 85 in each
  // channel.
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(channel(At(face, -1 / 3.0f, -1 / 3.0f), i), 85, 4);
  const Pixels line = Draw(make(VisDrawType_LineStrip), *MakeAttribute(LineLook(Red)));
  // Halfway along the line from the red to the green vertex, each of the two channels is near 255
  // / 2.
  EXPECT_NEAR(channel(At(line, 0, -1), 0), 128, 8);
  EXPECT_NEAR(channel(At(line, 0, -1), 1), 128, 8);
  // Dashes run on from colour to colour.
  constexpr uint32_t Dotted = 2;
  QORGraphicAttributeSet dotted = LineLook(Red);
  dotted.SetLineType(Dotted);
  // Drops alpha and reduces each pixel to lit or unlit, so that lines of different colours can be
  // compared by their dash pattern alone.
  const auto getDots = [](Pixels pixels) {
    for (uint32_t& color : pixels) color = color >> 8 != 0;
    return pixels;
  };
  const Pixels plain =
      Draw(MakeVisPrimitive({-1, -1, 0, 1, -1, 0, -1, 1, 0}, VisDrawType_LineStrip), *MakeAttribute(dotted));
  EXPECT_EQ(getDots(Draw(make(VisDrawType_LineStrip), *MakeAttribute(dotted))), getDots(plain));
  // Both segments span 100 pixels along their longer axis, so an unbroken line would light about
  // 200; fewer than 150 shows that there are gaps.
  EXPECT_LT(Count(plain, Red), 150);
  const Pixels points = Draw(make(VisDrawType_Points), *MakeAttribute(LineLook(Red)));
  EXPECT_TRUE(Count(points, Red) == 1 && Count(points, Green) == 1 && Count(points, Blue) == 1);
}

// The two points are 100 pixels apart and so never overlap, which is why each expected count is
// twice that of one point.
TEST(DrawTypes, PointsHaveASizeAndAShape) {
  const auto count = [](uint32_t type, uint32_t size) {
    const Held<VisAttribute> look = MakeAttribute(LineLook(Red));
    look->SetValue(VisAttributeID_PointType, VisDataType_UInt32, &type);
    look->SetValue(VisAttributeID_PointSize, VisDataType_UInt32, &size);
    return Count(Draw(MakeVisPrimitive({-1, 0, 0, 1, 0, 0}, VisDrawType_Points), *look), Red);
  };
  EXPECT_EQ(count(NOTUSED, 7), 2 * 7 * 7);
  EXPECT_EQ(count(FULLSQUARE, 20), 2 * 20 * 20);
  // A circle of diameter 20 covers about 3.14 x 10 x 10 = 314 pixels; the tolerance allows for its
  // jagged rim.
  EXPECT_NEAR(count(FULLCIRCLE, 20), 2 * 314, 20);
  // Even with size 0 a dot shows as 3 by 3 pixels.
  EXPECT_EQ(count(DOT, 0), 2 * 3 * 3);
}

TEST(DrawTypes, InstancesStandWhereTheirBufferSays) {
  const std::vector<float> square = {-0.2f, -0.2f, 0, 0.2f, -0.2f, 0, 0.2f, 0.2f, 0, -0.2f, 0.2f, 0};
  // The buffer and the attribute live in this function, so both outlast the drawing that reads
  // them.
  const auto draw = [&](const std::vector<float>& places, uint32_t count) {
    const Held<VisAttribute> look = MakeAttribute(FaceLook(Red));
    look->SetValue(VisAttributeID_InstanceCount, VisDataType_UInt32, &count);
    const auto buffer = MakeRawBuffer(places, VisRawBufferContent_Other);
    // The attribute is set through the address of a pointer, so the pointer needs a variable of
    // its own.
    VisRawBuffer* held = buffer.get();
    look->SetValue(VisAttributeID_InstanceBuffer, VisDataType_Pointer, &held);
    return Draw(MakeVisPrimitive(square, VisDrawType_TriangleFan), *look);
  };
  // The square is 0.4 units wide, which makes 20 pixels at 50 per unit.
  constexpr int Once = 20 * 20;
  // Twelve floats for three instances are four each: a position followed by 1.
  const Pixels points = draw({-1, 0, 0, 1, 0, 0.5f, 0, 1, 1, 1, 0, 1}, 3);
  EXPECT_EQ(Count(points, Red), 3 * Once);
  EXPECT_TRUE(At(points, -1, 0) == Red && At(points, 0, 0.5f) == Red && At(points, 1, 1) == Red);
  const Pixels matrices = draw(
      {2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, -1, 0, 0, 1, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 1}, 2);
  // Here each instance has sixteen floats, a matrix with the translation in its last four. The
  // first doubles the square and covers four times the area, the second keeps its size, which
  // makes five in all.
  EXPECT_EQ(Count(matrices, Red), 5 * Once);
}

}  // namespace
