/*
 * Draws the same content once directly through SoftGeometry and SoftRaster and once through a
 * SoftDrawQueue, and asks for equal colours in each pixel. A flag called waits picks the path:
 * without it a shape reaches the raster at once, and that picture is what the queued one must
 * match on 1, 2 and 8 threads. The scenes call Finish() before they copy the colours, as shapes
 * may wait until then. Further tests cover raster calls between queued faces, a shader that
 * throws, cutting meshes into pieces and dropping covered lines.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <numeric>
#include <random>
#include <tbb/global_control.h>
#include <tbb/task_arena.h>

#include "System/QORHolder.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "primitives/QORGPTypes.h"
#include "raster/SoftCutSpheres.h"
#include "raster/SoftDrawQueue.h"

namespace {

constexpr int Width = 301, Height = 203;

// A ball of triangles, some of which are larger than the others.
struct Mesh {
  // An own first point, which no triangle has, moves the mesh back in the order of distances.
  explicit Mesh(unsigned triangles, bool hasPointBehind = false) {
    // The number of triangles is the seed, so two meshes of equal size have the same triangles.
    // DrawTwins relies on that: its second mesh differs in the extra point alone.
    std::mt19937 random(triangles);
    const auto next = [&] { return static_cast<float>(random() % 2001) / 1000 - 1; };
    std::vector<float> points, normals;
    if (hasPointBehind) points = normals = {0, 0, -9};
    const unsigned first = hasPointBehind ? 1 : 0;
    for (unsigned i = 0; i < triangles; ++i) {
      // Triangles 0, 50, 100 and so on are ten times as large; a corner lies up to size away from
      // the center on each axis.
      const float center[] = {next(), next(), next()}, size = i % 50 ? 0.05f : 0.5f;
      for (int corner = 0; corner < 3; ++corner) {
        for (const float value : center) {
          points.push_back(value + size * next());
          normals.push_back(i % 7 == 0 ? 0 : next());  // none in a stream
        }
        indices.push_back(first + 3 * i + corner);
      }
    }
    const unsigned count = first + 3 * triangles;
    buffer = QORHolder<QORVizVertexBuffer>(new QORViz3DFaceMutableVertexBuffer(
        count, count, points.data(), normals.data(), nullptr, 0, nullptr, nullptr, QORCopyArrays));
    face.reset(new QORViz3DFace(indices.data(), triangles, nullptr, 0, nullptr, nullptr, 0, nullptr, 2,
                                nullptr, 1, 0, nullptr));
    face->GetView(view);
  }

  std::vector<uint32_t> indices;
  QORHolder<QORVizVertexBuffer> buffer;
  QORHolder<QORViz3DFace> face;
  QORViz3DFaceView view;
};

// Stripes over what the triangle looks like, and some holes unless it is solid.
struct Stripes final : SoftShader {
  explicit Stripes(bool isSolid) : isSolid(isSolid) {}
  bool IsSolid() const override { return isSolid; }
  // Takes the plain colours first and changes them in place. With an x of 0.12 the place is 2.4:
  // the remainder by 2 is 0.4, so the two low bytes are inverted, and the remainder by 5 is 2.4,
  // so no hole is made.
  void Shade(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const override {
    triangle.GetColors(x, y, count, colors);
    const SoftTriangle::Run run = triangle.GetPoints(SoftMatrix(), x, y);
    for (int i = 0; i < count; ++i) {
      const float place = run.At(i).value[0] * 20;
      if (std::fmod(std::abs(place), 2.0f) < 1) colors[i] ^= 0x00FFFF;
      if (!isSolid && std::fmod(std::abs(place), 5.0f) < 0.3f) colors[i] = 0;
    }
  }

  const bool isSolid;
};

// A wedge that lets more and more through.
struct Wedge final : SoftPicture {
  Wedge(int x, int y, float z, uint32_t color) : SoftPicture({y, y + Size}), x(x), z(z), color(color) {}
  // Row k below the top has k pixels, the top row none, which makes 0 + 1 + ... + 49 = 1225. The
  // highest i is 48, so the alpha stays at or below 240. Rows are limited to those asked for,
  // columns are not, and a wedge may reach beyond the sides of the picture.
  void ForEachPixel(SoftRaster::Rows rows, auto&& visit) const {
    for (int row = std::max(rows.top, GetRows().top); row < std::min(rows.bottom, GetRows().bottom); ++row)
      for (int i = 0; i < row - GetRows().top; ++i) visit(x + i, row, z, SoftColor::WithAlpha(color, 5 * i));
  }
  void Draw(SoftRaster& raster, SoftRaster::Rows rows) const override {
    ForEachPixel(rows, [&](auto... pixel) { raster.Mix(pixel...); });
  }

  static constexpr int Size = 50;
  const int x;
  const float z;
  const uint32_t color;
};

// Set() does nothing for Plain and Cut. The cutter is set by DrawScene, because the raster gets a
// pointer to spheres that must live as long as the drawing.
enum class State { Plain, Layers, Cut, Behind, Mask };

void Set(SoftRaster& raster, State state) {
  using Test = SoftRaster::DepthTest;
  if (state == State::Mask) {
    raster.BeginMask();
    raster.Triangle({0, 0, 0, 0}, {Width * 256, 0, 0, 0}, {0, Height * 256, 0, 0}, {});
    raster.EndMask();
  }
  if (state == State::Behind) {
    // Has to be drawn before the test becomes Farther, as it is the surface that later shapes are
    // compared with.
    raster.Triangle({0, 0, -0.1f, 0}, {Width * 512, 0, -0.1f, 0}, {0, Height * 512, -0.1f, 0}, {0xFF123456});
    raster.SetDepthTest(Test::Farther, false);
    raster.BeginHiddenLines();
  }
  if (state != State::Layers) return;
  raster.SetDepthTest(Test::Nearer, false);
  raster.BeginLayers();
}

void LookAhead(SoftGeometry& geometry) {
  SoftMatrix toClip;
  // The depth is divided by -z: z = -1 gives (101 - 200) / 99 = -1, and z = -100 gives (10100 -
  // 200) / 99 = 100, which divided by 100 is 1. So what lies from 1 to 100 ahead is kept.
  toClip.m[2][2] = -101.0 / 99, toClip.m[2][3] = -1;
  toClip.m[3][2] = -200.0 / 99, toClip.m[3][3] = 0;
  geometry.SetView(SoftMatrix(), toClip, {0, 0, Width, Height});
}

SoftCutSpheres MakeSphere(const SoftGeometry& geometry) {
  SoftCutSpheres spheres;
  SoftMatrix fromPicture;
  // Inverts the matrix that the geometry has now, so the view must be set before, as both callers
  // do with LookAhead().
  geometry.GetModelToPicture().GetInverse(fromPicture);
  const double center[] = {0, 0, -10};
  spheres.Add(center, 7, fromPicture);
  return spheres;
}

// The same faces and lines in many places, colours and ways to look, with a pixel after half of them.
std::vector<uint32_t> DrawScene(const std::vector<Mesh>& meshes, State state, bool waits) {
  SoftRaster raster(Width, Height);
  SoftGeometry geometry(raster);
  SoftDrawQueue queue(raster, geometry);
  LookAhead(geometry);
  const SoftCutSpheres spheres = MakeSphere(geometry);
  if (state == State::Cut) raster.SetCutter(&spheres);
  Set(raster, state);
  const std::shared_ptr<const SoftShader> shaders[] = {nullptr, std::make_shared<Stripes>(false), nullptr,
                                                       std::make_shared<Stripes>(true), nullptr};
  const unsigned offsets[] = {0, 3, 6, 0};
  const QORHolder<QORViz3DEdge> edge(new QORViz3DEdge(offsets, 4, 1, 1));
  const SoftEdgeIndices indices(*edge);
  constexpr int Items = 150;
  for (int i = 0; i < Items; ++i) {
    SoftMatrix model;
    // Depths run from 0 to -19, as i * 7 % 20 does, so some meshes lie beside the eye or across
    // the near plane and must be cut. An i divisible by 3 keeps the model of the item before.
    model.m[3][0] = 6 * std::sin(i), model.m[3][1] = 6 * std::cos(2 * i), model.m[3][2] = -(i * 7 % 20);
    if (i % 3 != 0) geometry.SetModel(model);
    SoftSurface surface;
    for (int channel = 0; channel < 3; ++channel)
      surface.diffuse[channel] = static_cast<float>(i * (channel + 3) % 11) / 10;
    surface.alpha = state == State::Layers ? 100 : 255;
    geometry.SetSurface(surface);
    geometry.SetLit(i % 5 != 0);
    geometry.SetFaceColor(0x80000000 + i * 4711);
    geometry.SetLineColor(0xA0000000 + i * 4711);
    geometry.SetBackFacesHidden(i % 4 == 0);
    geometry.SetOutlined(i % 50 == 0);
    geometry.SetLineStyle({.width = static_cast<uint16_t>(i % 7),
                           .pattern = static_cast<uint16_t>(i % 2 ? 0xFFFF : 0x3F07),
                           .ratio = static_cast<uint16_t>(1 + i % 2)});
    const Mesh& mesh = meshes[i % meshes.size()];
    const std::shared_ptr<const SoftShader>& shader = shaders[i % 5];
    const SoftTriangleRun run{mesh.indices, i % 6 == 1};
    const bool isRun = i % 6 < 2;
    if (waits)
      isRun ? queue.AddFace(*mesh.buffer, run, shader) : queue.AddFace(*mesh.buffer, *mesh.face, shader);
    else if (isRun)
      geometry.DrawFace(*mesh.buffer, run, shader.get());
    else
      geometry.DrawFace(*mesh.buffer, mesh.view, shader.get());
    const float* const points = mesh.buffer->GetVerticesReadOnly();
    const int count = std::min<int>(mesh.buffer->GetNumberOfVertices(), 200), kind = i % 3;
    const SoftSymbol::Runs symbol = SoftSymbol::Get(i % 2 ? BLANKED_CIRCLE : STAR);
    if (waits)
      queue.AddLine(count, kind, [&](int point) { return points + 3 * point; });
    else
      geometry.DrawLine(points, count, kind);
    for (int edge = 0; edge < 2; ++edge) {
      if (waits)
        queue.AddEdge(*mesh.buffer, indices);
      else
        geometry.DrawLine(*mesh.buffer, indices.count, QORLineOpen, indices);
    }
    if (waits) {
      for (int point = 0; point < count; ++point)
        queue.AddSymbol(points + 3 * point, symbol, 0xFF0000FF + 256 * point, 0xFF00FF00);
    } else {
      for (int point = 0; point < count; ++point) {
        // The direct path projects each point itself and leaves out those that Project() rejects,
        // which the queue has to do for its symbols too. With at most 200 points the colour grows
        // by up to 199 * 256, which stays within the second byte.
        SoftBands::Symbol mark{{}, 0xFF0000FF + 256u * point, 0xFF00FF00, symbol.get()};
        if (geometry.Project(points + 3 * point, mark.at)) SoftBands::Draw(raster, mark, {0, Height});
      }
    }
    const QORVizVertexBuffer& buffer = *mesh.buffer;
    // Points to the arrays of the buffer. The queue shares a copy of this struct alone, so the
    // arrays have to last until Finish(), which they do because the caller owns the meshes.
    const SoftMesh own = {points, buffer.GetNumberOfVertices(), buffer.GetNormalsReadOnly(),
                          buffer.GetNumberOfNormals(), mesh.view};
    const auto wedge = std::make_shared<Wedge>(i * 37 % Width - 20, i * 53 % Height - 20,
                                               static_cast<float>(i % 10) / 10, 471100 * i);
    if (waits) {
      queue.AddFace(std::make_shared<SoftMesh>(own), shader);
      queue.AddFace({points, 3 * own.pointCount}, mesh.indices);
      queue.AddPicture(wedge, Wedge::Size * Wedge::Size / 2);
    } else {
      geometry.DrawFace(own.points, own.pointCount, own.normals, own.normalCount, own.face, shader.get());
      geometry.DrawFace(own.points, own.pointCount, nullptr, 0, own.face);
      const SoftRaster::Blending blending(raster);
      wedge->ForEachPixel(wedge->GetRows(), [&](auto... pixel) { raster.Pixel(pixel...); });
    }
    // Goes to the raster on both paths, with no Finish() before it: whatever waits has to be drawn
    // first, or the pixel would end up under or over the wrong shapes.
    if (i == Items / 2) raster.Pixel(Width / 2, Height / 2, 0, 0xFFFFFFFF);
  }
  queue.Finish();
  if (state == State::Layers) raster.EndLayers();
  // The spheres are destroyed before the raster, which must not keep a pointer to them.
  raster.SetCutter(nullptr);
  return {raster.GetColors(), raster.GetColors() + Width * Height};
}

// Enough faces to be drawn from near to far. Each has twins of other colours in its place, one of them in the
// picture before.
std::vector<uint32_t> DrawTwins(const Mesh (&meshes)[2], bool isCut, bool waits) {
  SoftRaster raster(Width, Height);
  SoftGeometry geometry(raster);
  SoftDrawQueue queue(raster, geometry);
  LookAhead(geometry);
  const SoftCutSpheres spheres = MakeSphere(geometry);
  if (isCut) raster.SetCutter(&spheres);
  constexpr int Items = 90, Places = 30;
  for (int i = 0; i < Items; ++i) {
    const int place = i % Places;
    SoftMatrix model;
    model.m[3][0] = 4 * std::sin(place), model.m[3][1] = 3 * std::cos(2 * place);
    // 7 and 30 have no common divisor, so the 30 places get 30 different depths from -4 to -33;
    // place 5 gives 35 % 30 = 5 and so -9.
    model.m[3][2] = -(4 + place * 7 % Places);
    geometry.SetModel(model);
    geometry.SetLit(i % 5 != 0);
    geometry.SetFaceColor(0xFF000000 + i * 471100);
    const Mesh& mesh = meshes[i / Places % 2];
    if (waits)
      queue.AddFace(*mesh.buffer, *mesh.face);
    else
      geometry.DrawFace(*mesh.buffer, mesh.view, nullptr);
    // The first 30 are in the picture before the other 60 are added. Of the twins 5, 35 and 65,
    // the first then meets the others as pixels, while 35 and 65 wait together at equal depths,
    // where the order of drawing can decide which colour stays.
    if (i + 1 == Places) queue.Finish();
  }
  queue.Finish();
  raster.SetCutter(nullptr);
  return {raster.GetColors(), raster.GetColors() + Width * Height};
}

void ForThreads(auto&& draw) {
  for (const int threads : {1, 2, 8}) {
    const tbb::global_control limit(tbb::global_control::max_allowed_parallelism, threads);
    tbb::task_arena(threads).execute([&] { draw(threads); });
  }
}

struct FlatView {
  FlatView() {
    SoftMatrix toClip;
    toClip.m[2][2] = -0.1;
    geometry.SetView(SoftMatrix(), toClip, {0, 0, Width, Height});
  }

  SoftRaster raster{Width, Height};
  SoftGeometry geometry{raster};
  SoftDrawQueue queue{raster, geometry};
};

}  // namespace

TEST(SoftDrawQueue, DrawsTheSameOnAnyNumberOfThreads) {
  std::vector<Mesh> meshes;
  for (const unsigned triangles : {3, 40, 500, 9000}) meshes.emplace_back(triangles);
  for (const State state : {State::Plain, State::Layers, State::Cut, State::Behind, State::Mask}) {
    const std::vector<uint32_t> expected = DrawScene(meshes, state, false);
    EXPECT_GT(std::ranges::count_if(expected, [&](uint32_t color) { return color != expected[0]; }), 5000);
    ForThreads([&](int threads) {
      EXPECT_EQ(DrawScene(meshes, state, true), expected)
          << threads << " threads, state " << static_cast<int>(state);
    });
  }
}

// Only a few faces wait here, and the picture must still follow every change of the raster.
TEST(SoftDrawQueue, DrawsBeforeAnythingElse) {
  const Mesh mesh(500);
  FlatView view;
  auto& [raster, geometry, queue] = view;
  constexpr uint32_t White = 0xFFFFFFFF, Red = 0xFF0000FF;
  geometry.SetLit(false);
  geometry.SetFaceColor(White);
  queue.AddFace(*mesh.buffer, *mesh.face);
  // The clip is the whole picture, and the call matters for its side effect: the waiting faces
  // must be in the raster after it, with no Finish().
  raster.SetClip({0, 0, Width, Height});
  const uint32_t *const first = raster.GetColors(), *const white =
                                                        std::find(first, first + Width * Height, White);
  ASSERT_NE(white, first + Width * Height);
  queue.AddFace(*mesh.buffer, *mesh.face);
  // Turns the offset into a place: 604 is 2 * 301 + 2, so x and y are both 2. The faces added just
  // before must be drawn by this call, so that Finish() has none left to put over the red pixel.
  raster.Pixel(static_cast<int>((white - first) % Width), static_cast<int>((white - first) / Width), -1, Red);
  queue.Finish();
  EXPECT_EQ(*white, Red);
}

// A shader that fails ends the drawing, and what waited is not drawn later, when its arrays may be gone.
TEST(SoftDrawQueue, ForgetsWhatFails) {
  struct Failing final : SoftShader {
    void Shade(const SoftTriangle&, int, int, int, uint32_t*) const override { throw std::bad_alloc(); }
  };
  FlatView view;
  auto& [raster, geometry, queue] = view;
  for (const unsigned triangles : {500, 20000}) {
    // Lives for one round, while the queue lives on. A face still waiting from the last round
    // would refer to a mesh that is gone.
    const Mesh mesh(triangles);
    queue.AddFace(*mesh.buffer, *mesh.face, std::make_shared<Failing>());
    EXPECT_THROW(queue.Finish(), std::bad_alloc);
    // Would throw again if the failed face still waited, as a change of the raster first draws
    // what waits.
    EXPECT_NO_THROW(raster.Clear(0));
    EXPECT_NO_THROW(queue.Finish());
  }
  // Nor does a buffer without points fail.
  const QORHolder<QORVizVertexBuffer> empty(
      new QORViz3DFaceMutableVertexBuffer(3, 0, nullptr, nullptr, nullptr, 0, nullptr, nullptr, 0));
  const Mesh mesh(1);
  queue.AddFace(*empty, *mesh.face, std::make_shared<Stripes>(true));
  queue.Finish();
}

// Strips and fans stay whole.
TEST(SoftDrawQueue, CutsLargeFacesIntoPieces) {
  using View = QORViz3DFaceView;
  std::vector<uint16_t> indices(5 * SoftMesh::PieceSize / 2);
  std::iota(indices.begin(), indices.end(), 0);
  std::vector<unsigned> lengths;
  // Starting at 0, the lengths repeat 3, 6, 5, as the sum leaves 0, 3 and 2 when divided by 7. A
  // length cannot exceed 9, so the condition keeps the last one inside the array.
  for (size_t sum = 0; sum + 9 < indices.size(); sum += lengths.back()) lengths.push_back(3 + sum % 7);
  SoftMesh mesh;
  mesh.face.indexType = 1, mesh.face.packed = true;
  for (const View::Section section : {View::Triangles, View::Strips, View::Fans}) {
    mesh.face.indices[section] = indices.data();
    mesh.face.count[section] = section == View::Triangles ? indices.size() / 3 : lengths.size();
    mesh.face.lengths[section] = section == View::Triangles ? nullptr : lengths.data();
  }
  std::vector<std::array<unsigned, 3>> whole, pieces;
  mesh.face.ForEachTriangle([&](auto... corners) { whole.push_back({corners...}); });
  mesh.ForEachPiece([&](const View& piece) {
    EXPECT_LT(piece.GetIndexCount(), SoftMesh::PieceSize + 9);
    piece.ForEachTriangle([&](auto... corners) { pieces.push_back({corners...}); });
  });
  EXPECT_EQ(pieces, whole);
}

TEST(SoftDrawQueue, DrawsManyFacesFromNearToFar) {
  const Mesh meshes[] = {Mesh(9000), Mesh(9000, true)};
  for (const bool isCut : {false, true}) {
    const std::vector<uint32_t> expected = DrawTwins(meshes, isCut, false);
    EXPECT_GT(std::ranges::count_if(expected, [&](uint32_t color) { return color != expected[0]; }), 5000);
    ForThreads([&](int threads) {
      EXPECT_EQ(DrawTwins(meshes, isCut, true), expected) << threads << " threads, cut: " << isCut;
    });
  }
}

// Few lines are drawn at once. Of many, those that can't show are dropped first.
TEST(SoftDrawQueue, DropsNoLineThatShows) {
  std::mt19937 random(1);
  const auto next = [&](int count) { return static_cast<int>(random() % count); };
  const auto getPlace = [&](int x, int y, int reach) {
    return SoftRaster::Vertex{x + next(2 * reach) - reach, y + next(2 * reach) - reach,
                              -0.5f + static_cast<float>(next(1000)) / 10000, 1};
  };
  constexpr int Size = 24, Side = Size * SoftRaster::Subpixels, Reach = 4 * SoftRaster::Subpixels;
  constexpr int Large = 10, Triangles = 60, Lines = 2000;
  constexpr uint32_t White = 0xFFFFFFFF;
  int seenCount = 0;
  for (int i = 0; i < Lines; ++i) {
    SoftRaster raster(Size, Size);
    for (int triangle = 0; triangle < Triangles; ++triangle) {
      const int x = next(Side), y = next(Side), reach = triangle < Large ? 2 * Side : Reach;
      raster.Triangle(getPlace(x, y, reach), getPlace(x, y, reach), getPlace(x, y, reach),
                      {.turn = static_cast<SoftRaster::Turn>(next(3))});
    }
    raster.BeginOutlines();
    // Copied after the triangles and BeginOutlines(), so that the two rasters differ in nothing
    // but the way the line is drawn.
    SoftRaster expected = raster;
    SoftRaster::LineStyle style{.width = static_cast<uint16_t>(next(6)), .isOutline = next(2) != 0};
    const int x = next(Side), y = next(Side);
    const SoftRaster::Vertex a = getPlace(x, y, Reach), b = getPlace(x, y, Reach);
    expected.Line(a, b, White, style);
    std::vector<SoftBands::Group> groups(1);
    groups[0].Begin(raster);
    groups[0].Take(a, b, White, style);
    SoftBands::Draw(raster, groups, [] { return [](auto&&...) { return SoftRaster::Paint(); }; });
    const std::span colors(expected.GetColors(), Size * Size);
    EXPECT_TRUE(std::ranges::equal(colors, std::span(raster.GetColors(), Size * Size))) << "line " << i;
    // A line that shows nowhere would prove little, so more than 1000 of the 2000 must leave white
    // pixels.
    seenCount += std::ranges::count(colors, White) != 0;
  }
  EXPECT_GT(seenCount, Lines / 2);
}
