/*
 * Draws 600 faces once through a SoftFaceQueue and once directly, and expects the same pixels on
 * 1, 2 and 8 threads. A face is added while IsOpen() is true and otherwise goes straight to the
 * geometry; the scene asks again for each face. Line and pixel calls go past the queue, so faces
 * that wait must be drawn before them for the pictures to match. Finish() draws the rest before
 * the colours are copied.
 */
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <random>
#include <tbb/global_control.h>
#include <tbb/task_arena.h>

#include "SoftFaceQueue.h"
#include "System/QORHolder.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "primitives/QORGPTypes.h"

namespace {

constexpr int Width = 301, Height = 203;

// A ball of triangles, some of which are larger than the others.
struct Mesh {
  explicit Mesh(unsigned triangles) {
    std::mt19937 random(triangles);
    const auto next = [&] { return static_cast<float>(random() % 2001) / 1000 - 1; };
    std::vector<float> points, normals;
    for (unsigned i = 0; i < triangles; ++i) {
      const float center[] = {next(), next(), next()}, size = i % 50 ? 0.05f : 0.5f;
      for (int corner = 0; corner < 3; ++corner) {
        for (const float value : center) {
          points.push_back(value + size * next());
          normals.push_back(i % 7 == 0 ? 0 : next());  // none in a stream
        }
        indices.push_back(3 * i + corner);
      }
    }
    const unsigned count = 3 * triangles;
    buffer = QORHolder<QORVizVertexBuffer>(new QORViz3DFaceMutableVertexBuffer(
        count, count, points.data(), normals.data(), nullptr, 0, nullptr, nullptr, QORCopyArrays));
    face.packed = true;
    // The view holds a bare pointer into the indices of this mesh, so the vector must not grow
    // after this.
    face.indices[QORViz3DFaceView::Triangles] = indices.data();
    face.count[QORViz3DFaceView::Triangles] = triangles;
  }

  std::vector<uint32_t> indices;
  QORHolder<QORVizVertexBuffer> buffer;
  QORViz3DFaceView face;
};

// The same faces in many places, colours and ways to look, with a line after half of them.
std::vector<uint32_t> DrawScene(const std::vector<Mesh>& meshes, bool waits) {
  SoftRaster raster(Width, Height);
  SoftGeometry geometry(raster);
  SoftFaceQueue queue(raster, geometry);
  SoftMatrix toClip;
  toClip.m[2][2] = -101.0 / 99, toClip.m[2][3] = -1;
  toClip.m[3][2] = -200.0 / 99, toClip.m[3][3] = 0;
  geometry.SetView(SoftMatrix(), toClip, {0, 0, Width, Height});
  raster.SetFaceOffset(1);
  constexpr int Faces = 600;
  for (int i = 0; i < Faces; ++i) {
    SoftMatrix model;
    model.m[3][0] = 6 * std::sin(i), model.m[3][1] = 6 * std::cos(2 * i), model.m[3][2] = -(i * 7 % 20);
    // Every third face keeps the model of the one before; the first is drawn with the model that
    // the geometry starts with.
    if (i % 3 != 0) geometry.SetModel(model);
    SoftSurface surface;
    for (int channel = 0; channel < 3; ++channel)
      surface.diffuse[channel] = static_cast<float>(i * (channel + 3) % 11) / 10;
    geometry.SetSurface(surface);
    geometry.SetLit(i % 5 != 0);
    // The largest addend, 599 * 4711 = 2821889, is less than 2^24, so the top byte stays 0xFF.
    geometry.SetFaceColor(0xFF000000 + i * 4711);
    geometry.SetBackFacesHidden(i % 4 == 0);
    const Mesh& mesh = meshes[i % meshes.size()];
    const auto draw = [&](const auto& shape) {
      if (waits && queue.IsOpen())
        queue.Add(*mesh.buffer, shape);
      else
        geometry.DrawFace(*mesh.buffer, shape);
    };
    i % 6 < 2 ? draw(SoftTriangleRun{mesh.indices, i % 6 == 1}) : draw(mesh.face);
    const float line[] = {-9, -9, -9, 9, 9, -9};
    // Drawn at once on both paths, after face 300. Faces that wait must reach the raster first, or
    // the line would meet a picture that lacks them.
    if (i == Faces / 2) geometry.DrawLine(line, 2, 1);
  }
  queue.Finish();
  return {raster.GetColors(), raster.GetColors() + Width * Height};
}

}  // namespace

TEST(SoftFaceQueue, DrawsTheSameOnAnyNumberOfThreads) {
  std::vector<Mesh> meshes;
  for (const unsigned triangles : {3, 40, 500, 9000}) meshes.emplace_back(triangles);
  const std::vector<uint32_t> expected = DrawScene(meshes, false);
  for (const int threads : {1, 2, 8}) {
    const tbb::global_control limit(tbb::global_control::max_allowed_parallelism, threads);
    tbb::task_arena(threads).execute([&] { EXPECT_EQ(DrawScene(meshes, true), expected) << threads; });
  }
}

// Only a few faces wait here, and the picture must still follow every change of the raster.
TEST(SoftFaceQueue, DrawsBeforeAnythingElse) {
  const Mesh mesh(500);
  SoftRaster raster(Width, Height);
  SoftGeometry geometry(raster);
  SoftFaceQueue queue(raster, geometry);
  SoftMatrix toClip;
  toClip.m[2][2] = -0.1;
  geometry.SetView(SoftMatrix(), toClip, {0, 0, Width, Height});
  constexpr uint32_t White = 0xFFFFFFFF, Red = 0xFF0000FF;
  geometry.SetLit(false);
  geometry.SetFaceColor(White);
  queue.Add(*mesh.buffer, mesh.face);
  raster.SetClip({0, 0, Width, Height});
  const uint32_t *const first = raster.GetColors(), *const white =
                                                        std::find(first, first + Width * Height, White);
  ASSERT_NE(white, first + Width * Height);
  queue.Add(*mesh.buffer, mesh.face);
  // The offset is y * Width + x; 604, for example, is the pixel (2, 2). The second batch of white
  // faces has to be drawn by this call, before the red pixel.
  raster.Pixel(static_cast<int>((white - first) % Width), static_cast<int>((white - first) / Width), 0, Red);
  queue.Finish();
  EXPECT_EQ(*white, Red);
  // With blending on, the queue is closed, and a caller such as DrawScene draws directly instead.
  raster.SetBlend(true);
  EXPECT_FALSE(queue.IsOpen());
}
