/*
 * Draws primitives made of index sets into a pick render that logs the points, segments and
 * triangles it is asked to test, and checks how the sets are taken apart, numbered and merged into
 * pick paths. Vertices and Indices lend their raw buffers to a VisPrimitive, whose Draw calls back
 * into the overrides of Probe; these write the log and, if told to hit, add a path. The fixture
 * keeps picking between BeginDraw and EndDraw. Paths gather in a list that render and fixture
 * share, so a test resets it between picks.
 */
#include <cstring>
#include <gtest/gtest.h>

#include "Engine/VisCore.h"
#include "picking/PickSupport.h"
#include "primitives/VisPrimitive.h"
#include "support/Held.h"
#include "textures/l_VisDescriptions.h"

namespace {

// Counts like the objects of the engine; what these tests don't need fails.
template <class Interface>
using Counted = l_VisDescription<Interface>;

class Buffer : public Counted<VisRawBuffer> {
 public:
  template <class T>
  explicit Buffer(const std::vector<T>& values) : _bytes(values.size() * sizeof(T)) {
    // An empty vector may have a null data pointer, which memcpy must not get even for zero bytes.
    if (!values.empty()) std::memcpy(_bytes.data(), values.data(), _bytes.size());
  }
  unsigned GetSizeInBytes() const override { return static_cast<unsigned>(_bytes.size()); }
  HRESULT GetDataPointer(unsigned offset, void*& pointer) override {
    // The pointer leads into the buffer's own bytes, so it holds only as long as the buffer lives.
    pointer = _bytes.data() + offset;
    return S_OK;
  }
  HRESULT StartUpdate() override { return E_FAIL; }
  HRESULT TransferData(std::shared_ptr<uint8_t[]>&&) override { return E_FAIL; }
  HRESULT SetData(const void*, unsigned, unsigned) override { return E_FAIL; }
  HRESULT EndUpdate() override { return E_FAIL; }
  uint8_t* Map(unsigned, unsigned, unsigned) override { return nullptr; }
  HRESULT Unmap(void*&) override { return E_FAIL; }
  HRESULT GetData(void*, unsigned, unsigned) override { return E_FAIL; }
  HRESULT GetContentHint(_VisRawBufferContentHint&) const override { return E_FAIL; }
  HRESULT GetUpdateStatus(UpdateStatus&) override { return E_FAIL; }
  HRESULT DataUploaded() override { return E_FAIL; }
  HRESULT ResetUpdateStatus() override { return E_FAIL; }

 private:
  std::vector<uint8_t> _bytes;
};

// Positions in one buffer; each is followed by some value of another component.
class Vertices : public Counted<VisVerticesDescription> {
 public:
  using Component = _VisVertexComponent;
  using Cardinality = _VisVerticesDescriptionCardinality;

  template <class T>
  Vertices(const std::vector<T>& values, unsigned dimension, _VisDataType type)
      : _dimension(dimension), _type(type), _stride(static_cast<unsigned>((dimension + 1) * sizeof(T))) {
    std::vector<T> interleaved;
    // The filler 77 makes a wrong stride show up. Points (0,0,0) and (1,0,0) become 0 0 0 77 1 0 0
    // 77 with a stride of 16 bytes; a reader stepping by 12 would take (77,1,0) for the second
    // vertex.
    for (size_t i = 0; i < values.size(); i += dimension) {
      interleaved.insert(interleaved.end(), values.begin() + i, values.begin() + i + dimension);
      interleaved.push_back(77);
    }
    _count = static_cast<unsigned>(values.size() / dimension);
    _buffer = new Buffer(interleaved);
  }
  ~Vertices() override { _buffer->Release(); }

  // Answers for positions alone. The caller gets a reference of its own to the buffer and has to
  // release it; offset and stride are in bytes.
  HRESULT GetComponentByName(Component component, VisRawBuffer*& buffer, unsigned& count,
                             unsigned& multiplicity, _VisDataType& type, unsigned& offset,
                             Cardinality& cardinality, unsigned& stride) override {
    if (component != VisVertexComponent_Position) return E_FAIL;
    (buffer = _buffer)->AddRef();
    count = _count, multiplicity = _dimension, type = _type, offset = 0, stride = _stride;
    cardinality = VisVerticesDescriptionCardinality_PerVertex;
    return S_OK;
  }
  HRESULT SetComponent(Component, VisRawBuffer*, unsigned, unsigned, _VisDataType, unsigned, Cardinality,
                       unsigned) override {
    return E_FAIL;
  }
  HRESULT GetNumberOfComponents(unsigned&) override { return E_FAIL; }
  HRESULT GetComponent(unsigned, Component&, VisRawBuffer*&, unsigned&, unsigned&, _VisDataType&, unsigned&,
                       Cardinality&, unsigned&) override {
    return E_FAIL;
  }
  HRESULT GetComponent(unsigned, Component&, VisRawBuffer*&, unsigned&, unsigned&, _VisDataType&, unsigned&,
                       Cardinality&) override {
    return E_FAIL;
  }
  HRESULT GetComponentByName(Component, VisRawBuffer*&, unsigned&, unsigned&, _VisDataType&, unsigned&,
                             Cardinality&) override {
    return E_FAIL;
  }
  HRESULT GetComponentValue(unsigned, unsigned, _VisDataType, void*) override { return E_FAIL; }
  HRESULT GetComponentCardinality(unsigned, Cardinality&) override { return E_FAIL; }
  HRESULT GetComponentNbVertices(unsigned, unsigned&) override { return E_FAIL; }
  HRESULT GetComponentStride(unsigned, unsigned&) override { return E_FAIL; }
  HRESULT GetComponentIndex(Component, unsigned&) override { return E_FAIL; }

 private:
  Buffer* _buffer;
  unsigned _count, _dimension;
  _VisDataType _type;
  unsigned _stride;
};

class Indices : public Counted<VisIndicesDescription> {
 public:
  explicit Indices(const std::vector<uint8_t>& indices)
      : _buffer(new Buffer(indices)), _count(static_cast<unsigned>(indices.size())) {}
  ~Indices() override { _buffer->Release(); }
  HRESULT SetIndices(VisRawBuffer*, unsigned, _VisDataType, unsigned) override { return E_FAIL; }
  // Indices are single bytes, which is why 255, the largest value, serves as the restart mark in
  // the tests below.
  HRESULT GetIndices(VisRawBuffer*& buffer, unsigned& count, _VisDataType& type, unsigned& offset) override {
    (buffer = _buffer)->AddRef();
    count = _count, type = VisDataType_UInt8, offset = 0;
    return S_OK;
  }

 private:
  Buffer* _buffer;
  unsigned _count;
};

struct IndexSet {
  unsigned drawType;
  std::vector<uint8_t> indices;
};

// Writes down what is tested; every test hits when it is told so.
class Probe : public QORPickingRender {
 public:
  using QORPickingRender::QORPickingRender;

  // Takes over the caller's reference to the vertices, so a fresh object can be passed straight
  // in. The primitive's own references keep vertices and indices alive until it is released after
  // drawing. The log is cleared first and thus tells of this draw alone.
  std::vector<std::string> Pick(VisVerticesDescription* vertices, const std::vector<IndexSet>& sets) {
    VisPrimitive* const primitive = new VisPrimitive;
    primitive->SetVerticesDescription(vertices);
    vertices->Release();
    for (const IndexSet& set : sets) {
      Indices* const indices = new Indices(set.indices);
      primitive->StoreIndicesDescription(indices, set.drawType);
      indices->Release();
    }
    log.clear();
    primitive->Draw(*this);
    primitive->Release();
    return log;
  }

  std::vector<std::string> log;
  bool hits = false;

 protected:
  // A vertex is told by its x.
  int Log(std::initializer_list<const float*> points, int id) {
    std::string entry;
    for (const float* point : points) entry += std::to_string(static_cast<int>(point[0])) + " ";
    log.push_back(entry + "#" + std::to_string(id));
    // Without hits the right side isn't evaluated: the test counts as a miss and no path is added.
    // With it, the path gets depth 0.5 and the item's id.
    return hits && SetPickPath(QORMathPoint(), QORMathDirectionf(0, 0, 1), 0.5f, 2, id);
  }
  using QORPickingRender::PickLine2D;
  using QORPickingRender::PickLine3D;
  using QORPickingRender::PickPoint3D;
  using QORPickingRender::PickTriangle3D;
  // The overrides replace the geometric tests, so where the vertices lie doesn't matter. Each
  // would hide the base's other overloads of its name, hence the using declarations above.
  int PickPoint3D(const float* point, float, const float*, int id) override { return Log({point}, id); }
  int PickLine3D(const float* a, const float* b, float, const float*, int id) override {
    return Log({a, b}, id);
  }
  // This overload gets no id, so its entries end in #0.
  int PickLine2D(const float* a, const float* b, float) override { return Log({a, b}, 0); }
  int PickTriangle3D(const float* a, const float* b, const float* c, const float*, int id) override {
    return Log({a, b, c}, id);
  }
};

class VisPrimitiveTest : public testing::Test {
 protected:
  using Log = std::vector<std::string>;

  VisPrimitiveTest() { render.BeginDraw(stage.GetViewpoint()); }
  ~VisPrimitiveTest() override { render.EndDraw(stage.GetViewpoint()); }

  // Vertex i lies at (i, 0, 0), for i from 0 to 7, so the x in the log is also the vertex's index.
  static Vertices* MakeVertices() {
    std::vector<float> points;
    for (int i = 0; i < 8; ++i) points.insert(points.end(), {static_cast<float>(i), 0, 0});
    return new Vertices(points, 3, VisDataType_Float);
  }
  Log Pick(unsigned drawType, const std::vector<uint8_t>& indices) {
    return render.Pick(MakeVertices(), {{drawType, indices}});
  }

  // The order counts: render is built from the stage and the list, and is destroyed before both.
  Stage stage;
  QORPickPathList hits;
  Probe render{stage.GetSupport(), 10, 10, 1, 1, hits};
};

}  // namespace

TEST_F(VisPrimitiveTest, TakesIndexSetsApart) {
  // Ids start at 1 and follow the order in the set, not the vertex numbers.
  EXPECT_EQ(Pick(VisDrawType_Points, {4, 2}), (Log{"4 #1", "2 #2"}));
  // The fifth index has no partner and is dropped.
  EXPECT_EQ(Pick(VisDrawType_Lines, {0, 1, 2, 3, 4}), (Log{"0 1 #1", "2 3 #2"}));
  EXPECT_EQ(Pick(VisDrawType_LineStrip, {0, 1, 2}), (Log{"0 1 #1", "1 2 #2"}));
  EXPECT_EQ(Pick(VisDrawType_LineLoop, {0, 1, 2}), (Log{"0 1 #1", "1 2 #2", "2 0 #3"}));
  // 255 ends the strip, so no segment joins 2 and 3, but the ids run on: 3 4 is the third segment.
  EXPECT_EQ(Pick(VisDrawType_LineStripRestart, {0, 1, 2, 255, 3, 4}), (Log{"0 1 #1", "1 2 #2", "3 4 #3"}));
  EXPECT_EQ(Pick(VisDrawType_Triangles, {0, 1, 2, 3, 4, 5, 6}), (Log{"0 1 2 #1", "3 4 5 #2"}));
  // In a strip the turning direction alternates. The second triangle, of vertices 1, 2 and 3, is
  // therefore tested as 1 3 2, which keeps it facing the same way as its neighbours.
  EXPECT_EQ(Pick(VisDrawType_TriangleStrip, {0, 1, 2, 3, 4}), (Log{"0 1 2 #1", "1 3 2 #2", "2 3 4 #3"}));
  // Two restarts in a row make no triangle, and the next fan turns around its own first vertex, 4.
  EXPECT_EQ(Pick(VisDrawType_TriangleFanRestart, {0, 1, 2, 3, 255, 255, 4, 5, 6}),
            (Log{"0 1 2 #1", "0 2 3 #2", "4 5 6 #3"}));
  // There are eight vertices, so the segment 2 99 is skipped. It still uses up its id, which
  // leaves 4 5 with #3.
  EXPECT_EQ(Pick(VisDrawType_Lines, {0, 1, 2, 99, 4, 5}), (Log{"0 1 #1", "4 5 #3"})) << "no such vertex";
  // One vertex closed on itself would be the segment 0 0; none is tested.
  EXPECT_EQ(Pick(VisDrawType_LineLoop, {0}), Log{});
}

TEST_F(VisPrimitiveTest, TellsWhichIndexSetWasHit) {
  const std::vector<IndexSet> sets = {{VisDrawType_Points, {7}},
                                      {VisDrawType_Lines, {0, 1, 2, 3}},
                                      {VisDrawType_Triangles, {0, 1, 2}},
                                      {VisDrawType_TriangleStrip, {3, 4, 5}}};
  render.hits = true;
  render.Pick(MakeVertices(), sets);
  ASSERT_EQ(hits.GetPathCount(), 1) << "all in one";
  int item;
  unsigned kind;
  hits.GetPickPathList()[0]->GetPrimitiveItem(item, kind);
  // Item 0 stands for no single item, since this path covers hits from all four sets.
  EXPECT_EQ(item, 0);
  EXPECT_EQ(kind, VisDrawTypeMask_Points);

  hits.Reset();
  // Mode 4 gives triangles paths of their own: one from the list and one from the strip, plus one
  // shared by the point and the segments, 1 + 1 + 1 = 3.
  render.SetSubSubElementsMode(4);
  render.Pick(MakeVertices(), sets);
  ASSERT_EQ(hits.GetPathCount(), 3) << "two triangles, and the rest in one";
  hits.GetPickPathList()[1]->GetPrimitiveItem(item, kind);
  EXPECT_EQ(item, 1);
  EXPECT_EQ(kind, VisDrawTypeMask_Triangles);

  hits.Reset();
  // Mode 3 does so for points and segments: 1 + 2, plus one for both triangles, makes 4.
  render.SetSubSubElementsMode(3);
  render.Pick(MakeVertices(), sets);
  ASSERT_EQ(hits.GetPathCount(), 4) << "two segments, a point, and the triangles in one";
  hits.GetPickPathList()[3]->GetPrimitiveItem(item, kind);
  EXPECT_EQ(kind, VisDrawTypeMask_Triangles);
  EXPECT_EQ(hits.GetPickPathList()[3]->GetDeep(), 0.5f);

  hits.Reset();
  render.SetSubSubElementsMode(0);
  render.StopAfterFirstPick(1);
  // The point comes first in the sets, yet a triangle is tested first here, and its hit ends the
  // drawing before the other sets are tried.
  EXPECT_EQ(render.Pick(MakeVertices(), sets), Log{"0 1 2 #1"});
  EXPECT_EQ(hits.GetPathCount(), 1);
}

TEST(VisPrimitive, ALineBehindAFaceLeavesItsNormalAlone) {
  Stage stage;
  stage.Add(MakeSquare(0, 0, 0, 2, 0));
  VisPrimitive* const primitive = new VisPrimitive;
  // The triangle lies at z = 1 and faces +z; the last two points make a segment at z = 0 behind
  // it. A pick in the middle of the window meets both.
  const std::vector<float> points = {-1, -1, 1, 1, -1, 1, 0, 1, 1, 0, 0, 0, 1, 0, 0};
  // Held gives up its reference at the end of the statement, so from then on the primitive's own
  // reference is what keeps the object.
  primitive->SetVerticesDescription(Held<Vertices>(new Vertices(points, 3, VisDataType_Float)).get());
  primitive->StoreIndicesDescription(Held<Indices>(new Indices({0, 1, 2})).get(), VisDrawType_Triangles);
  primitive->StoreIndicesDescription(Held<Indices>(new Indices({3, 4})).get(), VisDrawType_Lines);
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), Stage::Width / 2, Stage::Height / 2, 1, 1, hits);
  render.BeginDraw(stage.GetViewpoint());
  primitive->Draw(render);
  render.EndDraw(stage.GetViewpoint());
  primitive->Release();
  ASSERT_EQ(hits.GetPathCount(), 1);
  // The line is hit too and merged into the same path, but being farther away it must not replace
  // the triangle's normal.
  EXPECT_EQ(hits.GetPickPathList()[0]->GetNormal().z, 1);
}

TEST_F(VisPrimitiveTest, ReadsFlatAndDoublePositions) {
  // Two doubles per vertex: (0,0), (1,0) and (2,0). Flat positions go to the 2D line test.
  const std::vector<double> points = {0, 0, 1, 0, 2, 0};
  EXPECT_EQ(render.Pick(new Vertices(points, 2, VisDataType_Double), {{VisDrawType_LineStrip, {0, 1, 2}}}),
            (Log{"0 1 #0", "1 2 #0"}));
  // Integer positions aren't tested at all, though the three vertices and the index are valid.
  EXPECT_EQ(
      render.Pick(new Vertices(std::vector<int32_t>(9), 3, VisDataType_Int32), {{VisDrawType_Points, {0}}}),
      Log{});
}
