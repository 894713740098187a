// A lit floor with a trilinear texture that fills 1920 x 1080 pixels: the software driver, and OSMesa where
// it is installed. Both use one thread.
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <random>
#include <vector>

#include "System/QORHolder.h"
#include "drawing/QORGraphicsDriver.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "materials/QORGraphicMaterial.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DCustomRep.h"
#include "support/QORSupport.h"
#include "textures/QORTexturePixelImage.h"
#include "viewpoint/QOR3DViewpoint.h"

#ifdef HALVORN_HAS_OSMESA
#include <GL/osmesa.h>
#endif

namespace {

constexpr int Width = 1920, Height = 1080, TextureSize = 1024;
// The eye is at z = 10 and sees 45 degrees from top to bottom.
constexpr float Points[] = {-20, -5, 4, 20, -5, 4, 20, 10, -10, -20, 10, -10};
// Each normal already has length 1, as 0.6² + 0.8² = 1. The OSMesa version only moves the model,
// so GL can light with them unscaled.
constexpr float Normals[] = {-0.6f, 0, 0.8f, 0.6f, 0, 0.8f, 0, 0.6f, 0.8f, 0, 0.8f, 0.6f};
// The image repeats 12 times across the floor and 6 times along it, so both drivers must wrap it.
// GL does that by default.
constexpr float Coordinates[] = {0, 0, 12, 0, 12, 6, 0, 6};

std::vector<unsigned char> MakeTexels() {
  std::vector<unsigned char> texels(3 * TextureSize * TextureSize);
  // The generator keeps its default seed, so each call gives the same bytes and both benchmarks
  // show the same noise.
  std::mt19937 random;
  for (unsigned char& texel : texels) texel = static_cast<unsigned char>(random());
  return texels;
}

void Halvorn(benchmark::State& state) {
  const QORHolder<QORTexturePixelImage> image(
      new QORTexturePixelImage(TextureSize, TextureSize, RGB, MakeTexels().data()));
  const QORHolder<QORGraphicMaterial> material(
      new QORGraphicMaterial(image.get(), QORTextureModulate, QORTextureLinear, QORTextureLinearMipMapLinear,
                             QORNoMapping, QORTextureRepeat, QORTextureRepeat, nullptr, nullptr));
  // These are offsets into the arrays of floats, not numbers of points: 3 is where the second
  // point starts, 9 the fourth.
  const int triangles[] = {0, 3, 6, 0, 6, 9};
  QOR3DCustomRep* const floor =
      QOR3DCustomRep::CreateRep(new QOR3DFaceGP(Points, 12, Normals, 12, triangles, 2, {}, 0, {}, {}, 0, {},
                                                Coordinates, 2, QORCopyArrays, {}, {}),
                                QORGraphicAttributeSet::FromRGBA(0xFFFFFFFF, QORTypeSkin));
  // The farthest corner, (20, 10, -10), lies √600 or about 24.5 from the origin, so a radius of 25
  // holds the whole floor.
  floor->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0, 0, 0), 25, 0));
  floor->SetMaterialInheritance(1);
  floor->SetGraphicMaterial(material.get());

  const QORHolder<QORSupport> description(new QORSupport(Width, Height, nullptr));
  const QORHolder<QORSupport> support(createSupport(description.get(), nullptr, nullptr));
  auto* const viewpoint =
      new QOR3DViewpoint({0, 0, 10}, {0, 0, -1}, {0, 1, 0}, 1, 100, QORProjectionPerspective, 10);
  viewpoint->SetAngle(22.5f);
  viewpoint->AddRep(floor);
  support->AddViewpoint(viewpoint, QORSupport::AfterEquals);
  support->SetViewMode(QORViewMaterials, 1);
  // One picture comes before the timing, so that what is set up only once doesn't count.
  support->Draw();
  for (auto _ : state) support->Draw();
}
BENCHMARK(Halvorn)->Unit(benchmark::kMillisecond);

#ifdef HALVORN_HAS_OSMESA
void OSMesa(benchmark::State& state) {
  // Mesa's llvmpipe reads this when it starts, so it must be set before the context is made. With
  // 0 it rasterizes in the calling thread.
  setenv("LP_NUM_THREADS", "0", 1);
  std::vector<uint32_t> pixels(Width * Height);
  const OSMesaContext context = OSMesaCreateContextExt(OSMESA_RGBA, 24, 0, 0, nullptr);
  OSMesaMakeCurrent(context, pixels.data(), GL_UNSIGNED_BYTE, Width, Height);
  // 0.41421356 is the tangent of 22.5 degrees, half the field of view, at the near distance of 1.
  // Right becomes about 0.736.
  constexpr double Top = 0.41421356, Right = Top * Width / Height;
  glMatrixMode(GL_PROJECTION);
  glFrustum(-Right, Right, -Top, Top, 1, 100);
  glMatrixMode(GL_MODELVIEW);
  glTranslated(0, 0, -10);
  // This must precede the upload, which then makes the smaller levels too. Without them the mipmap
  // filter below would leave the texture incomplete, and GL would draw without it.
  glTexParameteri(GL_TEXTURE_2D, GL_GENERATE_MIPMAP, GL_TRUE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB, TextureSize, TextureSize, 0, GL_RGB, GL_UNSIGNED_BYTE,
               MakeTexels().data());
  for (const GLenum feature : {GL_LIGHTING, GL_LIGHT0, GL_TEXTURE_2D, GL_DEPTH_TEST}) glEnable(feature);
  const auto draw = [] {
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glBegin(GL_TRIANGLE_FAN);
    for (int i = 0; i < 4; ++i) {
      glNormal3fv(Normals + 3 * i);
      glTexCoord2fv(Coordinates + 2 * i);
      glVertex3fv(Points + 3 * i);
    }
    glEnd();
    // GL may only have queued the commands so far; waiting for them puts the drawing itself into
    // the measured time.
    glFinish();
  };
  draw();
  for (auto _ : state) draw();
  OSMesaDestroyContext(context);
}
BENCHMARK(OSMesa)->Unit(benchmark::kMillisecond);
#endif

}  // namespace

BENCHMARK_MAIN();
