// Textures and graphic materials in the frames of the software driver.

#include <GL/osmesa.h>
#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <random>

#include "System/QORHolder.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialTextureSampler.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DFaceGP.h"
#include "raster/SoftMapping.h"
#include "raster/SoftMaterial.h"
#include "raster/SoftSampler.h"
#include "raster/SoftTexture.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QOR3DLodRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "support/Roads.h"
#include "support/Stage.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "textures/IVisTexture.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/VisTextureFactory.h"

namespace {

using Image = QORHolder<QORTexturePixelImage>;
using Material = QORHolder<QORGraphicMaterial>;

constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF, Blue = 0x0000FFFF, White = 0xFFFFFFFF,
                   Black = 0x000000FF;
constexpr int CenterX = Stage::Width / 2, CenterY = Stage::Height / 2, Half = Stage::PixelsPerUnit / 2;

// From the lower left to the upper right.
Image MakeImage(int width, int height, const std::vector<uint32_t>& colors) {
  // Bytes go out from the highest to the lowest, which is red, green, blue, alpha. The image gets
  // no length, so colors must hold width * height entries.
  std::vector<unsigned char> bytes;
  for (const uint32_t color : colors)
    for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(color >> shift & 255);
  return Image(new QORTexturePixelImage(width, height, RGBA, bytes.data()));
}

Image MakeQuarters(uint32_t last = White) {
  return MakeImage(2, 2, {Red, Green, Blue, last});
}

// Shows the texels as they are.
template <class Class = QORGraphicMaterial>
Material MakeMaterial(const Image& image, QORMappingFunction mapping = QORNoMapping) {
  // Replacing the colour and taking the nearest texel makes a pixel equal to one texel, so that
  // tests can compare colours exactly.
  return Material(new Class(image.get(), QORTextureReplace, QORTextureNearest, QORTextureNearest, mapping,
                            QORTextureRepeat, QORTextureRepeat, nullptr, nullptr));
}

QOR3DCustomRep* Wear(QOR3DCustomRep* rep, const Material& material) {
  rep->SetMaterialInheritance(1);
  rep->SetGraphicMaterial(material.get());
  return rep;
}

// The grey look is none of the texture colours, so it tells where a face is shown without its
// texture.
QOR3DCustomRep* MakeQuad(const float* points, const float* normal, const float* coordinates) {
  return MakeRep(MakeFlatFace({points, 12}, normal, coordinates), FaceLook(0x808080FF));
}

QOR3DCustomRep* MakeTile() {
  // The tile runs from -1 to 1 and the coordinates from 0 to 1, so a point at (-0.5, -0.5) has the
  // coordinates (0.25, 0.25), the middle of the first of 2 by 2 texels. This is where DrawQuarters
  // looks.
  const float points[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normal[] = {0, 0, 1};
  const float coordinates[] = {0, 0, 1, 0, 1, 1, 0, 1};
  return MakeQuad(points, normal, coordinates);
}

struct MaterialStage : Stage {
  explicit MaterialStage(QORProjectionType projection = QORProjectionParallel) : Stage(projection) {
    GetSupport().SetViewMode(QORViewMaterials, 1);
  }
  // Around the centre, in the order of texels.
  std::vector<uint32_t> DrawQuarters() {
    // Rows of the picture count downwards, so CenterY + Half is the lower half. The result has the
    // order of MakeQuarters: lower left, lower right, upper left, upper right.
    Draw();
    return {At(CenterX - Half, CenterY + Half), At(CenterX + Half, CenterY + Half),
            At(CenterX - Half, CenterY - Half), At(CenterX + Half, CenterY - Half)};
  }
};

using Colors = std::vector<uint32_t>;

// The comparison with OpenGL: a lit square that leans back, with coordinates beyond 0 and 1.

constexpr float Slanted[] = {-1.2f, -1, 2, 1.2f, -1, 2, 1.2f, 1.2f, -4, -1.2f, 1.2f, -4};
// Of length 1, since 0.36 + 0.64 = 1. It has to be, as the OpenGL class doesn't enable
// GL_NORMALIZE.
constexpr float SlantedNormal[] = {0, 0.6f, 0.8f};
// Opposite corners add up to the same sum, (1.2, 0.9), so the coordinates are linear over the
// square. It doesn't matter then along which diagonal either side splits it into triangles.
constexpr float SlantedCoordinates[] = {-0.6f, -0.7f, 1.7f, -0.5f, 1.8f, 1.6f, -0.5f, 1.4f};
constexpr float Ambient[] = {0.9f, 0.7f, 0.5f, 1}, Diffuse[] = {0.6f, 0.8f, 1, 1},
                Specular[] = {0.2f, 0.3f, 0.1f, 1};
constexpr float HalfLight[] = {0.5f, 0.5f, 0.5f, 1};
constexpr float Tint[] = {0.1f, 0.9f, 0.4f, 1}, Shininess = 1.0f / 32;

struct Sampling {
  QORTextureFunction function;
  QORTextureFilter filter;
  QORTextureWrapping wrapping;

  // Magnification knows no levels, so it takes the part of the filter that acts within a level:
  // QORTextureLinearMipMapNearest gives linear, QORTextureNearestMipMapLinear gives nearest. The
  // comparison relies on the linear ones coming last among the filters with levels.
  QORTextureFilter GetMagnification() const {
    return filter == QORTextureLinear || filter >= QORTextureLinearMipMapNearest ? QORTextureLinear
                                                                                 : QORTextureNearest;
  }
};

Image MakeWaves(int size, QORPixelImageFormat format) {
  Colors colors;
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) {
      // A whole number of waves fits into the image, so it repeats without a seam, and values stay
      // between 28 and 228. Red, green and alpha change slowly, while the blue wave repeats after
      // 8 texels along x, which shows whether a reduced image is averaged properly.
      const auto wave = [&](int alongX, int alongY) {
        return static_cast<uint32_t>(128 + 100 * std::sin(2 * M_PI * (alongX * x + alongY * y) / size));
      };
      colors.push_back(wave(1, 0) << 24 | wave(0, 2) << 16 | wave(size / 8, size / 16) << 8 | wave(1, 1));
    }
  Image image = MakeImage(size, size, colors);
  image->ChangeFormat(format);
  return image;
}

Colors DrawOurs(const Image& image, const Sampling& sampling) {
  const Material material(new QORGraphicMaterial(Ambient, Diffuse, Specular, Shininess, 1, 1, 1, 0, 0));
  material->SetTextureImage(image.get());
  material->SetTextureFunction(sampling.function);
  material->SetTextureFilter(sampling.GetMagnification(), sampling.filter);
  for (const QORComposanteName axis : {QORComposanteS, QORComposanteT})
    material->SetTextureWrapping(axis, sampling.wrapping);
  material->SetColor(QORTextureColor, Tint[0], Tint[1], Tint[2]);
  MaterialStage stage(QORProjectionPerspective);
  stage.GetSupport().SetBackgroundColor(0, 0, 1);
  stage.Add(Wear(MakeQuad(Slanted, SlantedNormal, SlantedCoordinates), material));
  QOR3DLightSourceRep* const light =
      QOR3DLightSourceRep::CreateRep(QORDirectionalLight, {}, {}, {0, 0, -1}, 180);
  // Light 0 of OpenGL has white gloss and shines along -z by default, so the class below leaves
  // both alone. Here they must be given to get the same light.
  constexpr float Gloss[] = {1, 1, 1, 1};
  light->SetColorParameters(nullptr, HalfLight, Gloss);
  stage.Add(light);
  stage.Draw();
  return stage.GetPixels();
}

class OpenGL {
 public:
  // Members are initialized before this body runs, so the context and its pixels exist already.
  // Drawing goes straight into _pixels, which therefore may not change its size while the context
  // is in use. The calls below act on whichever context is current.
  OpenGL() {
    OSMesaMakeCurrent(_context, _pixels.data(), GL_UNSIGNED_BYTE, Stage::Width, Stage::Height);
    OSMesaPixelStore(OSMESA_Y_UP, 0);
    glMatrixMode(GL_PROJECTION);
    // The frustum is 0.4 by 0.3 at distance 1, so 4 by 3 units at distance 10, where the plane z =
    // 0 lies. This must agree with the view of the perspective stage, or the pictures differ at
    // texel edges whatever the textures do.
    glFrustum(-0.2, 0.2, -0.15, 0.15, 1, 100);
    glMatrixMode(GL_MODELVIEW);
    glTranslated(0, 0, -10);
    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, HalfLight);
    glLightModeli(GL_LIGHT_MODEL_LOCAL_VIEWER, 1);
    glLightfv(GL_LIGHT0, GL_DIFFUSE, HalfLight);
    glMaterialfv(GL_FRONT, GL_AMBIENT, Ambient);
    glMaterialfv(GL_FRONT, GL_DIFFUSE, Diffuse);
    glMaterialfv(GL_FRONT, GL_SPECULAR, Specular);
    // OpenGL takes the exponent itself: 128 / 32 = 4.
    glMaterialf(GL_FRONT, GL_SHININESS, 128 * Shininess);
    glTexEnvfv(GL_TEXTURE_ENV, GL_TEXTURE_ENV_COLOR, Tint);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    for (const GLenum feature : {GL_LIGHTING, GL_LIGHT0, GL_TEXTURE_2D, GL_BLEND}) glEnable(feature);
    glClearColor(0, 0, 1, 1);
  }
  ~OpenGL() { OSMesaDestroyContext(_context); }

  void SetImage(const Image& image) {
    int width, height;
    image->GetSize(width, height);
    const GLenum format = image->GetFormat() == RGBA ? GL_RGBA : GL_RGB;
    // Must be set before glTexImage2D, since the levels are made when the first one is loaded. The
    // rows of RGB images have 48 and 768 bytes, multiples of the 4 to which OpenGL aligns rows by
    // default; a width such as 10, with rows of 30 bytes, would need another alignment.
    glTexParameteri(GL_TEXTURE_2D, GL_GENERATE_MIPMAP, GL_TRUE);
    glTexImage2D(GL_TEXTURE_2D, 0, format, width, height, 0, format, GL_UNSIGNED_BYTE,
                 image->GetPixelsToRead());
  }

  Colors Draw(const Sampling& sampling) {
    // The tables are indexed by our enumerators, so their order has to follow these. The wrapping
    // table has GL_CLAMP_TO_EDGE twice, as two of our wrappings compare with it.
    constexpr GLint Functions[] = {GL_DECAL, GL_MODULATE, GL_BLEND, GL_REPLACE};
    constexpr GLint Filters[] = {GL_NEAREST,
                                 GL_LINEAR,
                                 GL_NEAREST_MIPMAP_NEAREST,
                                 GL_NEAREST_MIPMAP_LINEAR,
                                 GL_LINEAR_MIPMAP_NEAREST,
                                 GL_LINEAR_MIPMAP_LINEAR};
    constexpr GLint Wrappings[] = {GL_CLAMP_TO_EDGE, GL_REPEAT, GL_CLAMP_TO_BORDER, GL_CLAMP_TO_EDGE,
                                   GL_MIRRORED_REPEAT};
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, Functions[sampling.function]);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, Filters[sampling.GetMagnification()]);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, Filters[sampling.filter]);
    for (const GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
      glTexParameteri(GL_TEXTURE_2D, axis, Wrappings[sampling.wrapping]);
    glClear(GL_COLOR_BUFFER_BIT);
    glBegin(GL_TRIANGLE_FAN);
    glNormal3fv(SlantedNormal);
    for (int i = 0; i < 4; ++i) {
      glTexCoord2fv(SlantedCoordinates + 2 * i);
      glVertex3fv(Slanted + 3 * i);
    }
    glEnd();
    glFinish();
    Colors colors = _pixels;
    // OSMesa writes red first in memory, which a little-endian machine reads as the lowest byte.
    // Swapping the bytes puts red on top, as in the colours of the stage. glFinish above makes
    // sure that the picture is complete before it is copied.
    for (uint32_t& color : colors) color = __builtin_bswap32(color);
    return colors;
  }

 private:
  OSMesaContext _context = OSMesaCreateContext(OSMESA_RGBA, nullptr);
  Colors _pixels = Colors(Stage::Width * Stage::Height);
};

struct Errors {
  int worst = 0, above3 = 0, count = 0;
  double mean = 0;
};

// Over a part of the picture that lies well within the square.
Errors Compare(const Colors& ours, const Colors& theirs) {
  Errors errors;
  for (int y = 36; y < 134; ++y) {
    // Half the width of the part compared, which grows from 40 in row 36 to 70 in row 133, since
    // the lower edge of the square is nearer to the eye. That makes 10750 pixels without any of
    // the outline, where both sides may round differently.
    const int reach = 40 + (y - 36) * 31 / 98;
    for (int x = CenterX - reach; x < CenterX + reach; ++x) {
      int error = 0;
      // Starting at 8 leaves out the alpha in the lowest byte. The largest difference among red,
      // green and blue counts as the error of the pixel.
      for (int shift = 8; shift < 32; shift += 8) {
        const auto get = [&](const Colors& colors) {
          return static_cast<int>(colors[y * Stage::Width + x] >> shift & 255);
        };
        error = std::max(error, std::abs(get(ours) - get(theirs)));
      }
      errors.worst = std::max(errors.worst, error);
      errors.above3 += error > 3;
      errors.mean += error;
      ++errors.count;
    }
  }
  errors.mean /= errors.count;
  return errors;
}

}  // namespace

TEST(Texture, AgreesWithOpenGL) {
  OpenGL reference;
  for (const QORPixelImageFormat format : {RGB, RGBA})
    for (const int size : {16, 256}) {  // magnified, and reduced
      const Image image = MakeWaves(size, format);
      reference.SetImage(image);
      for (int filter = QORTextureNearest; filter <= QORTextureLinearMipMapLinear; ++filter)
        for (int wrapping = QORTextureClamp; wrapping <= QORTextureMirror; ++wrapping)
          for (int function = QORTextureDecal; function <= QORTextureReplace; ++function) {
            // OpenGL makes a program for each case: all functions only with one wrapping.
            if (wrapping != QORTextureClampToBorder && function != (filter + wrapping) % 4) continue;
            // Our colours count as much as their alpha, so those of a clear border don't show.
            if (wrapping == QORTextureClampToBorder && format == RGBA) continue;
            // Apart from the border, the function follows from (filter + wrapping) % 4: filter 0
            // with wrapping 1 takes function 1. Over the six filters all four functions come up.
            // In all, 144 pictures are compared, 96 of them for RGB.
            const Sampling sampling{QORTextureFunction{function}, QORTextureFilter{filter},
                                    QORTextureWrapping{wrapping}};
            const Errors errors = Compare(DrawOurs(image, sampling), reference.Draw(sampling));
            SCOPED_TRACE(testing::Message()
                         << "format " << format << ", size " << size << ", function " << function
                         << ", filter " << filter << ", wrapping " << wrapping);
            // Filters with levels may choose a level a little differently, so only the mean is
            // limited. Linear ones have no jumps and must agree at each pixel. With nearest texels
            // a pixel on an edge can fall to either side and be far off, so 10 of the 10750 pixels
            // may differ by more than 3.
            if (size > 16 && filter > QORTextureLinear)
              EXPECT_LE(errors.mean, 2);
            else if (sampling.GetMagnification() == QORTextureLinear)
              EXPECT_LE(errors.worst, format == RGBA ? 5 : 3);
            else  // the edges between texels
              EXPECT_LE(errors.above3, errors.count / 1000);
          }
    }
}

TEST(Texture, ShowsOnlyWhereMaterialsDo) {
  MaterialStage stage;
  QOR3DCustomRep* const tile = Wear(MakeTile(), MakeMaterial(MakeQuarters()));
  stage.Add(tile);
  stage.Add(MakeSquare(1.6f, 0, 0, 0.3f, Blue));
  // This square has a material with a texture but no coordinates and must keep its own colour. It
  // is as far from the centre as the blue one, 1.6 units or 80 pixels.
  stage.Add(Wear(MakeSquare(-1.6f, 0, 0, 0.3f, Green), MakeMaterial(MakeQuarters())));
  EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, Green, Blue, White}));
  EXPECT_EQ(stage.At(CenterX + 80, CenterY), Blue) << "the next rep";
  EXPECT_EQ(stage.At(CenterX - 80, CenterY), Green) << "a face without coordinates";
  stage.GetSupport().SetViewMode(QORViewMaterials, 0);
  EXPECT_EQ(stage.DrawQuarters(), Colors(4, 0x808080FF));
}

TEST(Texture, LeavesAFaceWithoutCoordinatesPlainInAWeldedBody) {
  const float left[] = {-1, -1, 0, 0, -1, 0, 0, 1, 0, -1, 1, 0},
              right[] = {0, -1, 0, 1, -1, 0, 1, 1, 0, 0, 1, 0}, normal[] = {0, 0, 1};
  const float coordinates[] = {0.1f, 0.1f, 0.2f, 0.1f, 0.2f, 0.2f, 0.1f, 0.2f};
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  body->AddGeomFace(MakeFlatFace({left, 12}, normal, coordinates), QORAllocateAttributes(FaceLook(Green)));
  body->AddGeomFace(MakeFlatFace({right, 12}, normal, nullptr), QORAllocateAttributes(FaceLook(Green)));
  body->AddMaterialApplication({MakeMaterial(MakeQuarters()).get(), 1, 0});
  MaterialStage stage;
  stage.Add(body);
  // Switching back and forth makes the body build its common vertices and give them up again,
  // twice. The right face must stay green throughout: coordinates of 0 made up for it would show
  // the red texel.
  for (const int isApart : {1, 0, 1, 0}) {
    ASSERT_EQ(body->SetEditMode(isApart), S_OK);
    EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, Green, Red, Green}));
  }
}

TEST(Texture, FollowsChangesOfTexels) {
  for (const bool hasEngine : {false, true}) {
    MaterialStage stage;
    stage.GetSupport().GetLetter().ForceActivateOptimizedRendering(hasEngine);
    const Image image = MakeQuarters();
    stage.Add(Wear(MakeTile(), MakeMaterial(image)));
    stage.Add(MakeSquare(0, 0, -1, 1, Green));
    EXPECT_EQ(stage.DrawQuarters()[0], Red);
    // Byte 2 is the blue of the first texel, at the lower left, so red becomes 0xFF00FFFF. The
    // drawing can't notice a write into the pixels, therefore SetImagePixelsModification has to
    // follow.
    image->GetPixelsToModify()[2] = 255;
    image->SetImagePixelsModification();
    EXPECT_EQ(stage.DrawQuarters()[0], 0xFF00FFFF);
    // With an alpha of 0 the green square behind shows through the first quarter. This takes
    // UpdateTransparency as well, because the tile has to change over to the transparent elements.
    // Changing to RGB drops the alpha, and the quarter is opaque again.
    image->GetPixelsToModify()[3] = 0;
    image->SetImagePixelsModification();
    image->UpdateTransparency();
    EXPECT_EQ(stage.DrawQuarters(), (Colors{Green, Green, Blue, White}))
        << "now among the transparent elements";
    image->ChangeFormat(RGB);
    EXPECT_EQ(stage.DrawQuarters()[0], 0xFF00FFFF);
  }
}

// Of two faces only one has the set: the other one shows its default coordinates.
TEST(Texture, LiesByTheCoordinatesThatItsMaterialNames) {
  const float left[] = {-1, -1, 0, 0, -1, 0, 0, 1, 0, -1, 1, 0},
              right[] = {0, -1, 0, 1, -1, 0, 1, 1, 0, 0, 1, 0}, normal[] = {0, 0, 1};
  const float inGreen[] = {0.7f, 0.1f, 0.8f, 0.1f, 0.8f, 0.2f, 0.7f, 0.2f},
              inWhite[] = {0.7f, 0.7f, 0.8f, 0.7f, 0.8f, 0.8f, 0.7f, 0.8f};
  const Colors shown = {Green, White, Green, White};
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    SCOPED_TRACE(roadNames[road]);
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    // Both faces get coordinates within the green texel, and the second one also gets the set
    // "own" within the white one. As the material names "own", the right half must turn white, and
    // the left half, which lacks the set, must fall back to green.
    for (const auto& corners : {left, right})
      body->AddGeomFace(MakeFlatFace({corners, 12}, normal, inGreen), nullptr);
    QORVisTextureCoordinateSet* const own = QORVisTextureCoordinateSet::Build(4, 2, inWhite);
    own->SetIdentifier("own");
    QORVizVertexBufferEditHelper edit;
    ASSERT_EQ(edit.Reset(body->GeomFace(1)->GetVertexBuffer(), body), S_OK);
    ASSERT_EQ(edit.AddTextureCoordinateSet(own), S_OK);
    // Ends the edit of the vertex buffer before anything is drawn from it.
    edit.Reset(nullptr, nullptr);
    QORMaterialApplication application(MakeMaterial(MakeQuarters()).get(), 1, 0);
    QORMaterialApplicationOperations::SetExplicitMapping(&application, VisMaterialEnum::eUVSlot_Default,
                                                         "own", nullptr);
    body->AddMaterialApplication(application);
    MaterialStage stage;
    Take(stage, road);
    stage.Add(body);
    EXPECT_EQ(stage.DrawQuarters(), shown);
    QORPickPathList hits;
    QORPickingRender render(stage.GetSupport(), 0, 0, 1, 1, hits);
    render.SetViewMode(QORViewMaterials, 1);
    EXPECT_EQ(body->RenderVBO_UpdateFaces(render), S_OK);
    EXPECT_EQ(stage.DrawQuarters(), shown) << "as one face";
    body->SetEditMode(0);
    EXPECT_EQ(stage.DrawQuarters(), shown) << "with vertices in common";
  }
}

TEST(Texture, LiesWhereAnOperatorComputesAnySet) {
  const float corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normal[] = {0, 0, 1};
  const std::vector<float> inWhite(8, 0.75f);
  using Set = QORVisTextureCoordinateSet;
  for (const char* const set : {Set::s_DefaultTCSet, Set::s_LegacyUVSet, "own"}) {
    for (const Road road : {DisplayLists, DrawInformation, Engine}) {
      QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
      body->AddGeomFace(MakeFlatFace(corners, normal, inWhite.data()), nullptr);
      QORMaterialApplication application(MakeMaterial(MakeQuarters()).get(), 1, 0);
      QORMaterialApplicationOperations::SetExplicitMapping(
          &application, VisMaterialEnum::eUVSlot_Default, set,
          QORHolder<QORMappingOperator>(new QORMappingOperator).get());
      body->AddMaterialApplication(application);
      MaterialStage stage;
      Take(stage, road);
      stage.Add(body);
      EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, Green, Blue, White})) << set << ' ' << roadNames[road];
      // Once the operator is gone, the coordinates that it computed may not linger: all vertices
      // of the face lie at 0.75, so the four quarters must turn white. For "own", a set that the
      // face lacks, that means its default coordinates.
      body->RemoveMaterialApplication(application);
      QORMaterialApplication plain(application.GetGraphicMaterial(), 1, 0);
      QORMaterialApplicationOperations::SetExplicitMapping(&plain, VisMaterialEnum::eUVSlot_Default, set,
                                                           nullptr);
      body->AddMaterialApplication(plain);
      EXPECT_EQ(stage.DrawQuarters(), Colors(4, White)) << "without it, " << set << ' ' << roadNames[road];
    }
  }
}

// Whichever set the material of the body names.
TEST(Texture, OfAFaceLiesWhereItsOperatorComputes) {
  const float corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normal[] = {0, 0, 1};
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    for (const bool isLight : {false, true}) {
      QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
      body->AddGeomFace(MakeFlatFace(corners, normal), nullptr);
      const QORHolder<QORGraphicMaterial> ofFace = MakeMaterial(MakeQuarters());
      // The face has no coordinates, so the picture can only come from this operator. The material
      // of the body names a set that doesn't exist, which may not keep the face from using its
      // own.
      ofFace->SetMappingOperator(QORHolder<QORMappingOperator>(new QORMappingOperator).get());
      body->SetGeomFaceMaterial(0, ofFace.get(), 1);
      QORMaterialApplication ofBody(MakeMaterial(MakeQuarters()).get(), 1, 0);
      QORMaterialApplicationOperations::SetExplicitMapping(&ofBody, VisMaterialEnum::eUVSlot_Default, "own",
                                                           nullptr);
      body->AddMaterialApplication(ofBody);
      QOR3DRep* shown = body;
      if (isLight) {
        auto* const proxy = QORVizSurfacicRepProxy::CreateRep();
        // The proxy must stand on its own, as the body is destroyed before anything is drawn.
        proxy->BuildFrom(body, 1);
        body->Destroy();
        shown = proxy;
      }
      MaterialStage stage;
      Take(stage, road);
      stage.Add(shown);
      EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, Green, Blue, White})) << roadNames[road] << ' ' << isLight;
    }
  }
}

// Each in a set of its own.
TEST(Texture, OfFacesWithVerticesInCommonLieWhereTheirOperatorsCompute) {
  const float corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normal[] = {0, 0, 1};
  const std::vector<float> inWhite(8, 0.75f);
  // Indices count floats, not vertices: 0, 3, 6 are the vertices 0, 1, 2. Both triangles use the
  // corners at the lower left and the upper right. The lower right quarter shows the first face,
  // with the operator of its own material, and the upper left one the second, with that of the
  // body.
  const int below[] = {0, 3, 6}, above[] = {0, 6, 9};
  QORHolder<QOR3DFaceGP> whole(MakeFlatFace(corners, normal, inWhite.data()));
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  for (const int* const triangle : {below, above})
    body->AddGeomFace(new QOR3DFaceGP(whole->GetVertexBuffer(), triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                      nullptr, normal),
                      nullptr);
  whole.reset();
  const QORHolder<QORMappingOperator> mapping(new QORMappingOperator);
  const QORHolder<QORGraphicMaterial> ofFace = MakeMaterial(MakeQuarters());
  ofFace->SetMappingOperator(mapping.get());
  body->SetGeomFaceMaterial(0, ofFace.get(), 1);
  QORMaterialApplication ofBody(MakeMaterial(MakeQuarters()).get(), 1, 0);
  QORMaterialApplicationOperations::SetExplicitMapping(&ofBody, VisMaterialEnum::eUVSlot_Default, "own",
                                                       mapping.get());
  body->AddMaterialApplication(ofBody);
  MaterialStage stage;
  stage.Add(body);
  EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, Green, Blue, White}));
}

// Each in its own way, though no material comes between them.
TEST(Texture, LightMapsLieByTheCoordinatesThatTheyName) {
  const float left[] = {-1, -1, 0, 0, -1, 0, 0, 1, 0, -1, 1, 0},
              right[] = {0, -1, 0, 1, -1, 0, 1, 1, 0, 0, 1, 0}, normal[] = {0, 0, 1};
  // The default coordinates point to the white texel and the set "own" to the red one. Only the
  // left body names "own" for its light map, so red on the left and white on the right tell which
  // set was used.
  const std::vector<float> inWhite(8, 0.75f), inRed(8, 0.25f);
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    SCOPED_TRACE(roadNames[road]);
    MaterialStage stage;
    Take(stage, road);
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    stage.Add(bag);
    std::vector<QORSurfacicRep*> bodies;
    for (const auto& corners : {left, right}) {
      QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
      body->AddGeomFace(MakeFlatFace({corners, 12}, normal, inWhite.data()),
                        QORAllocateAttributes(FaceLook(White)));
      QORVisTextureCoordinateSet* const own = QORVisTextureCoordinateSet::Build(4, 2, inRed.data());
      own->SetIdentifier("own");
      QORVizVertexBufferEditHelper edit;
      ASSERT_EQ(edit.Reset(body->GeomFace(0)->GetVertexBuffer(), body), S_OK);
      ASSERT_EQ(edit.AddTextureCoordinateSet(own), S_OK);
      edit.Reset(nullptr, nullptr);
      QORMaterialApplication application(nullptr, 1, 0);
      application.GetVisuImpl()->SetLightMapTexture(
          VisTextureFactory::CreateTexture(MakeQuarters().get(), true, true));
      application.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
      if (corners == left)
        QORMaterialApplicationOperations::SetExplicitMapping(&application, VisMaterialEnum::eUVSlot_Lightmap,
                                                             "own", nullptr);
      body->AddMaterialApplication(application);
      bag->AddChild(*body);
      bodies.push_back(body);
    }
    EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, White, Red, White}));
    const QORMaterialApplication plain(Material(new QORGraphicMaterial).get(), 1, 0);
    bag->AddMaterialApplication(plain);
    EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, White, Red, White})) << "below a material";
    bag->RemoveMaterialApplication(plain);
    using Operations = QORMaterialApplicationOperations;
    // Only the first texel is white. Read by "own", at 0.25, the texture changes nothing; read by
    // the default coordinates, at 0.75, it would turn the bodies black. So the sets of texture and
    // light map may not be mixed up.
    QORMaterialApplication above(MakeMaterial(MakeImage(2, 2, {White, Black, Black, Black})).get(), 1, 0);
    Operations::SetExplicitMapping(&above, VisMaterialEnum::eUVSlot_Default, "own", nullptr);
    bag->AddMaterialApplication(above);
    EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, White, Red, White})) << "with a texture by a set of its own";
    // The operator fills the set of the default slot. The light maps have to keep the coordinates
    // of the vertex buffer.
    QORMaterialApplication computed(Material(new QORGraphicMaterial).get(), 1, 0);
    Operations::SetExplicitMapping(&computed, VisMaterialEnum::eUVSlot_Default, "computed",
                                   QORHolder<QORMappingOperator>(new QORMappingOperator).get());
    for (QORSurfacicRep* const body : bodies) body->AddMaterialApplication(computed);
    EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, White, Red, White})) << "below a material with an operator";
  }
}

TEST(Texture, CutsHolesWhereAlphaIsTested) {
  struct CutOut : QORGraphicMaterial {
    using QORGraphicMaterial::QORGraphicMaterial;
    bool IsAlphaTestEnabled() const override { return true; }
  };
  MaterialStage stage;
  // The test cuts between 0x70 = 112 and 0x90 = 144. The first texel vanishes and the second one
  // is drawn fully opaque: plain green is expected, not green mixed with white. The last texel,
  // with an alpha of 0, is cut as well.
  stage.Add(Wear(MakeTile(), MakeMaterial<CutOut>(MakeImage(2, 2, {0xFF000070, 0x00FF0090, Blue, 0}))));
  // Edges come later than faces: they show where these have left no depth.
  QOR3DCustomRep* const behind = MakeSquare(0, 0, -1, 1, White);
  behind->SetAttribut(0, LineLook(White));
  stage.Add(behind);
  EXPECT_EQ(stage.DrawQuarters(), (Colors{White, Green, Blue, White}));
}

// The floor passes the eye, so that its corners have no place in the picture.
TEST(Texture, StaysInPlaceOnCutFaces) {
  const float points[] = {-50, -1, 50, 50, -1, 50, 50, -1, -50, -50, -1, -50}, normal[] = {0, 1, 0};
  const float coordinates[] = {0, 0, 1, 0, 1, 1, 0, 1};
  MaterialStage stage(QORProjectionPerspective);
  QOR3DCustomRep* const floor = Wear(MakeQuad(points, normal, coordinates), MakeMaterial(MakeQuarters()));
  // The corners are 50 * sqrt(2) = 70.7 away from the middle, so a radius of 71 encloses the
  // floor.
  floor->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0, -1, 0), 71, 0));
  stage.Add(floor);
  stage.Draw();
  // The middle of the floor, and so of the texture, is one unit below the centre of the view at
  // distance 10, which is PixelsPerUnit rows down. The four pixels around that point must have the
  // four colours, so a shift by one pixel would be noticed.
  constexpr int Middle = CenterY + Stage::PixelsPerUnit;
  EXPECT_EQ((Colors{stage.At(CenterX - 1, Middle), stage.At(CenterX, Middle),
                    stage.At(CenterX - 1, Middle - 1), stage.At(CenterX, Middle - 1)}),
            (Colors{Red, Green, Blue, White}));
}

TEST(Texture, TakesCoordinatesFromMappingsAndTransforms) {
  MaterialStage stage;
  const Material material = MakeMaterial(MakeQuarters(), QORPlanarMapping);
  // These planes give s = 0.5y + 0.5 and t = 0.5x + 0.5, which swaps the axes. The lower right
  // quarter, at (0.5, -0.5), gets s = 0.25 and t = 0.75 and so the blue texel instead of the green
  // one.
  material->SetPlanar(QORComposanteS, 0, 0.5f, 0, 0.5f);
  material->SetPlanar(QORComposanteT, 0.5f, 0, 0, 0.5f);
  const float base[] = {0, 0, -1}, axis[] = {0, 0, 1};
  QOR3DCustomRep* const rep =
      Wear(MakeRep(new QOR3DCylinderGP(base, axis, 1, 0.01f), FaceLook(Black)), material);
  stage.Add(rep);
  EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, Blue, Green, White})) << "planes, on a cylinder";
  rep->SetUVTranslation(0.5f, 0);
  EXPECT_EQ(stage.DrawQuarters(), (Colors{Green, White, Red, Blue}));
  // The shift is taken back so that the half turn acts alone. It makes (-0.25, -0.25) of (0.25,
  // 0.25), and repeating brings that to (0.75, 0.75), the white texel.
  rep->SetUVTranslation(0, 0);
  rep->SetUVRotation(static_cast<float>(M_PI));
  EXPECT_EQ(stage.DrawQuarters(), (Colors{White, Green, Blue, Red}));

  MaterialStage other;
  const Material computed = MakeMaterial(MakeQuarters());
  computed->SetMappingOperator(QORHolder<QORMappingOperator>(new QORMappingOperator).get());
  other.Add(Wear(MakeSquare(0, 0, 0, 1, Black), computed));
  EXPECT_EQ(other.DrawQuarters(), (Colors{Red, Green, Blue, White})) << "an operator";

  MaterialStage tube;
  auto* const mapped = new QOR3DCylinderGP(base, axis, 1, 0.01f);
  mapped->ComputeTextureCoordinates(*QORHolder<QORMappingOperator>(new QORMappingOperator));
  tube.Add(Wear(MakeRep(mapped, FaceLook(Black)), MakeMaterial(MakeQuarters())));
  EXPECT_EQ(tube.DrawQuarters(), (Colors{Red, Green, Blue, White})) << "a cylinder's own";

  // A square pipe that points at the eye.
  const auto copy = [](std::initializer_list<float> values) {
    auto* const array = static_cast<float*>(std::malloc(values.size() * sizeof(float)));
    return std::ranges::copy(values, array), array;
  };
  MaterialStage pipe;
  // Two points of the path and four corners at each of them, hence eight triples in the second
  // array.
  auto* const bent = new QOR3DCurvedPipeGP(
      copy({0, 0, -1, 0, 0, 0}), 2,
      copy({-1, -1, -1, 1, -1, -1, 1, 1, -1, -1, 1, -1, -1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}), 4, base,
      axis, 1.5f);
  bent->ComputeTextureCoordinates(*QORHolder<QORMappingOperator>(new QORMappingOperator));
  pipe.Add(Wear(MakeRep(bent, FaceLook(Black)), MakeMaterial(MakeQuarters())));
  EXPECT_EQ(pipe.DrawQuarters(), (Colors{Red, Green, Blue, White})) << "a pipe's own";

  MaterialStage third;
  // One row of four texels goes around the ball. Counterclockwise from the lower left come red,
  // green, blue and white; DrawQuarters lists the upper left before the upper right, so the last
  // two are swapped below.
  third.Add(Wear(MakeBall(0, 0, 0, 1, Black),
                 MakeMaterial(MakeImage(4, 1, {Red, Green, Blue, White}), QORSphericalNormalizedMapping)));
  EXPECT_EQ(third.DrawQuarters(), (Colors{Red, Green, White, Blue})) << "around a sphere";
}

// Upside down.
struct Turned : QORMappingOperator {
  using QORMappingOperator::ComputeTextureCoordinates;
  void ComputeTextureCoordinates(const float* vertices, int count, const float*, int, const float*, int,
                                 float* textures) const override {
    // Writes three floats per vertex, the third being 0. At -0.5 it gives 0.5 + 0.25 = 0.75 where
    // the upright picture has 0.25, and this in both directions.
    for (int i = 0; i < 3 * count; ++i) textures[i] = i % 3 == 2 ? 0 : 0.5f - vertices[i] / 2;
  }
};

TEST(Texture, AnOperatorTouchesNoOtherPartAndHoldsForNewFaces) {
  const Material own = MakeMaterial(MakeQuarters()), computed = MakeMaterial(MakeQuarters());
  computed->SetMappingOperator(QORHolder<QORMappingOperator>(new Turned).get());
  const Colors upright{Red, Green, Blue, White}, turned{White, Blue, Green, Red};
  for (const bool isMappedFirst : {true, false}) {
    SCOPED_TRACE(isMappedFirst);
    MaterialStage stages[2];
    QOR3DCustomRep* const tile = Wear(MakeTile(), own);
    // A copy of the primitive in a rep of its own. Whatever the operator computes for it may not
    // reach the tile from which it was copied, whichever of them is drawn first.
    auto* const copy = new QOR3DFaceGP(*static_cast<QOR3DFaceGP*>(tile->GetGP(0)));
    stages[0].Add(tile);
    stages[1].Add(Wear(MakeRep(copy, FaceLook(Black)), computed));
    if (isMappedFirst) stages[1].Draw();
    EXPECT_EQ(stages[0].DrawQuarters(), upright);
    EXPECT_EQ(stages[1].DrawQuarters(), turned);
    EXPECT_EQ(stages[0].DrawQuarters(), upright);
  }

  // Of a part in two places, the plain one is drawn first.
  for (const bool isLevel : {false, true}) {
    SCOPED_TRACE(isLevel);
    MaterialStage stage;
    const float corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normal[] = {0, 0, 1};
    QOR3DCustomRep* const part = MakeSquare(0, 0, 0, 1, Black);
    QOR3DRep* shown = part;
    if (isLevel) {
      QOR3DLodRep* const lod = QOR3DLodRep::CreateRep();
      lod->AddLod(part, 0);
      shown = lod;
    }
    // The plain place is 5 further back, so the dressed one covers it and decides the picture,
    // though it is drawn later.
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(0, 0, -5)), shown));
    QOR3DBagRep* const dressed = MakeBag(QOR4x4Matrix(), shown);
    dressed->AddMaterialApplication(QORMaterialApplication(computed.get(), 1, 1));
    stage.Add(dressed);
    EXPECT_EQ(stage.DrawQuarters(), turned);
    // Holds the former primitive while Modify exchanges it. The new face brings no coordinates, so
    // the operator has to run for it without any change to the material.
    const QORHolder<QORGraphicPrimitive> former(part->GetGP(0));
    part->Modify(former.get(), MakeFlatFace(corners, normal));
    EXPECT_EQ(stage.DrawQuarters(), turned);
    dressed->RemoveChild(*shown);
    // This picture is drawn while the part has only its plain place. When it returns to the
    // dressed one, the operator must take hold again.
    stage.Draw();
    dressed->AddChild(*shown);
    EXPECT_EQ(stage.DrawQuarters(), turned) << "it was in the plain place only";
  }
}

// It is seen where nothing changes.
TEST(Texture, APartHasAnOperatorAsLongAsAnyOfItsPlaces) {
  const Material own = MakeMaterial(MakeQuarters()), computed = MakeMaterial(MakeQuarters());
  computed->SetMappingOperator(QORHolder<QORMappingOperator>(new Turned).get());
  const Colors upright{Red, Green, Blue, White}, turned{White, Blue, Green, Red};
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    SCOPED_TRACE(roadNames[road]);
    MaterialStage stage;
    Take(stage, road);
    QOR3DCustomRep* const part = MakeTile();
    QOR3DBagRep* const plain = MakeBag(QOR4x4Matrix(), part);
    plain->AddMaterialApplication(QORMaterialApplication(own.get(), 1, 1));
    stage.Add(plain);
    QOR3DBagRep* const group = MakeBag(QOR4x4Matrix(), part);
    // The place with the operator lies behind the plain one and is covered by it. The picture
    // turns all the same, because the part has one set of coordinates for all its places. The
    // steps below build on each other and remove the operator's place or its material at different
    // levels of the tree.
    QOR3DBagRep* const behind = MakeBag(QOR4x4Matrix(QORMathVectorf(0, 0, -5)), group);
    const auto dress = [&] { behind->AddMaterialApplication(QORMaterialApplication(computed.get(), 1, 1)); };
    stage.Add(behind);
    EXPECT_EQ(stage.DrawQuarters(), upright);
    const std::pair<std::function<void()>, Colors> steps[] = {
        {dress, turned},
        {[&] { group->RemoveChild(*part); }, upright},
        {[&] { group->AddChild(*part); }, turned},
        {[&] { behind->RemoveChild(*group); }, upright},
        {[&] { behind->AddChild(*group); }, turned},
        {[&] { behind->SetShowMode(0, 0); }, turned},
        {[&] { behind->RemoveAllMaterialApplication(); }, upright},
        {dress, turned}};
    for (int step = 0; const auto& [edit, expected] : steps) {
      edit();
      EXPECT_EQ(stage.DrawQuarters(), expected) << "step " << step++;
    }
  }
}

// Everywhere at one place of the texture, which the host moves.
struct Placed : QORMappingOperator {
  using QORMappingOperator::ComputeTextureCoordinates;
  void ComputeTextureCoordinates(const float*, int count, const float*, int, const float*, int,
                                 float* textures) const override {
    // All vertices get the same point, so a face has a single colour: red at 0.25 and white at
    // 0.75.
    for (int i = 0; i < 3 * count; ++i) textures[i] = i % 3 == 2 ? 0 : place;
  }
  float place = 0.25f;
};

TEST(Texture, FacesOfOneMaterialFollowAnOperatorOfTheirOwn) {
  const Material material = MakeMaterial(MakeQuarters());
  for (const Road road : {DisplayLists, DrawInformation, Engine}) {
    SCOPED_TRACE(roadNames[road]);
    MaterialStage stage;
    Take(stage, road);
    const QORHolder<Placed> left(new Placed), right(new Placed);
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    for (const float x : {-1, 0}) {
      const float corners[] = {x, -1, 0, x + 1, -1, 0, x + 1, 1, 0, x, 1, 0}, normal[] = {0, 0, 1};
      // Both faces share the material and differ only in the operator of their application, so the
      // material alone can't tell their coordinates apart.
      QORMaterialApplication application(material.get(), 1, 0);
      application.SetMappingOperator((x < 0 ? left : right).get());
      list<QORMaterialApplication> worn;
      worn.AppendItem(&application);
      body->AddGeomFace(MakeFlatFace(corners, normal), QORAllocateAttributes(FaceLook(Black)), worn, nullptr);
    }
    stage.Add(MakeBag(QOR4x4Matrix(), body));
    stage.Draw();  // the next one follows what this one computes
    EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, Red, Red, Red}));
    right->place = 0.75f;
    // Nothing else tells that place has changed. Only the right half may turn white, as the left
    // face follows an operator of its own.
    right->SendMaterialNotification(QORMaterialMappingChanged);
    EXPECT_EQ(stage.DrawQuarters(), (Colors{Red, White, Red, White}));
  }
}

TEST(Texture, PlacesWithDifferentOperatorsShowTheFirst) {
  const Material computed[] = {MakeMaterial(MakeQuarters()), MakeMaterial(MakeQuarters())};
  computed[0]->SetMappingOperator(QORHolder<QORMappingOperator>(new Turned).get());
  computed[1]->SetMappingOperator(QORHolder<QORMappingOperator>(new QORMappingOperator).get());
  QOR3DCustomRep* const part = MakeTile();
  MaterialStage stages[2];
  for (int i = 0; i < 2; ++i) {
    QOR3DBagRep* const place = MakeBag(QOR4x4Matrix(), part);
    place->AddMaterialApplication(QORMaterialApplication(computed[i].get(), 1, 1));
    stages[i].Add(place);
  }
  // The place of stage 1 is drawn first, and yet both stages show the turned picture of stage 0:
  // what counts is the order in which the places were added, not that of drawing.
  for (const int drawn : {1, 0, 1, 0}) {
    EXPECT_EQ(stages[drawn].DrawQuarters(), (Colors{White, Blue, Green, Red})) << "in place " << drawn;
  }
}

// A small triangle at (-2, 0, 1), facing away from the axis, where the angle jumps between its two pixels.
TEST(Texture, ProjectsInAllWaysWithoutSeam) {
  using Enum = VisMaterialEnum;
  constexpr float Pi = M_PI, Step = 0.001f;
  const float points[3][3] = {{-2, Step, 1}, {-2, -Step, 1}, {-2, Step, 1 + 2 * Step}}, normal[] = {-1, 0, 0};
  SoftTriangle triangle;
  for (size_t i = 0; i < 3; ++i) triangle.corners[i] = {i, points[i], normal, 1};
  // The corners fall on the centres of the pixels (0, 0), (1, 0) and (0, 1). Mapping the first
  // pixel therefore gives the coordinates of the first corner, and perX spans the step to the
  // second corner, across the jump.
  triangle.FindWeights({{0.5, 0.5, 1}, {1.5, 0.5, 1}, {0.5, 1.5, 1}});
  // The point lies 2 from the axis and 1 up. Its angle is pi, so the cylinder expects 2 * pi, the
  // length of the arc, and the normalized one 0.5 + pi / (2 * pi) = 1. Keeping angles divides the
  // height by the circumference: 1 / (4 * pi).
  const float latitude = std::atan(0.5f), radius = std::sqrt(5.0f);
  const struct {
    Enum::MappingOperator projection;
    float u, v;
  } cases[] = {{Enum::eMappingPlanar, -2, 0},
               {Enum::eMappingSpherical, Pi * radius, latitude * radius},
               {Enum::eMappingSphericalNormalized, 1, 0.5f + latitude / Pi},
               {Enum::eMappingCubic, 0, 1},
               {Enum::eMappingCylindrical, 2 * Pi, 1},
               {Enum::eMappingInfiniteCylindrical, 2 * Pi, 1},
               {Enum::eMappingInfiniteCylindricalNormalized, 1, 1},
               {Enum::eMappingInfiniteCylindricalNormalizedAnglePreserving, 1, 1 / (4 * Pi)}};
  for (const auto& [projection, u, v] : cases) {
    SoftMapping mapping;
    mapping.projection = projection;
    SoftTriangle::Sample place;
    mapping.Map(triangle, 0, 0, 1, &place);
    EXPECT_NEAR(place.value[0], u, 0.01) << projection;
    EXPECT_NEAR(place.value[1], v, 0.01) << projection;
    // The two pixels are 0.002 apart. If the angle jumped from pi to -pi between them, the
    // cylinder would change by 4 * pi here, and a filter would take the smallest level along the
    // seam.
    EXPECT_NEAR(place.perX[0], 0, 0.01) << projection;
  }
}

// Between x and y, no component of the normal across the axis of a cone is as large as on them.
TEST(Texture, GoesAroundConesWithoutPatches) {
  for (const float azimuth : {0.0f, 0.785f}) {
    // At 0.785 both x and y of the normal are about 0.54, less than its z of 0.64, though together
    // they make 0.77. A projection that picked the largest component would take this place for a
    // lid. The arc must be 2 * 0.785 = 1.57 instead.
    const float x = std::cos(azimuth), y = std::sin(azimuth), normal[] = {0.77f * x, 0.77f * y, 0.64f};
    const float points[3][3] = {{2 * x, 2 * y, 1}, {2 * x, 2 * y, 1.01f}, {1.99f * x, 1.99f * y, 1}};
    SoftTriangle triangle;
    for (size_t i = 0; i < 3; ++i) triangle.corners[i] = {i, points[i], normal, 1};
    triangle.FindWeights({{0.5, 0.5, 1}, {1.5, 0.5, 1}, {0.5, 1.5, 1}});
    SoftMapping mapping;
    mapping.projection = VisMaterialEnum::eMappingCylindrical;
    SoftTriangle::Sample place;
    mapping.Map(triangle, 0, 0, 1, &place);
    EXPECT_NEAR(place.value[0], 2 * azimuth, 0.01);
    EXPECT_NEAR(place.value[1], 1, 0.01);
  }
}

TEST(Texture, ReadsEveryFormat) {
  // Formats with one channel spread it over red, green and blue, and those without alpha count as
  // opaque. Floats are cut to the range from 0 to 1: 2 becomes 255, while NaN and -1 become 0.
  const struct {
    QORPixelImageFormat format;
    std::vector<unsigned char> bytes;
    uint32_t color;
  } cases[] = {{L, {0x40}, 0x404040FF},
               {LA, {0x40, 0x80}, 0x40404080},
               {RGB, {1, 2, 3}, 0x010203FF},
               {B8G8R8, {1, 2, 3}, 0x030201FF},
               {B8G8R8A8, {1, 2, 3, 4}, 0x03020104},
               {RGB_S3TC_DXT1, {0, 0xF8, 0, 0, 0, 0, 0, 0}, Red},
               {RGBA_S3TC_DXT5, {0x80, 0, 0, 0, 0, 0, 0, 0, 0x1F, 0, 0, 0, 0, 0, 0, 0}, 0x0000FF80},
               {R_f, {0, 0, 0, 0x3F}, 0x808080FF},
               {RGB_f, {0, 0, 0, 0x40, 0, 0, 0xC0, 0x7F, 0, 0, 0x80, 0xBF}, Red},  // 2, NaN, -1
               {R_16, {0x40, 0x40}, 0x404040FF},
               {RGBA_16f, {0, 0x3C, 0, 0x38, 0, 0xBC, 0, 0x34}, 0xFF800040}};
  for (const auto& [format, bytes, color] : cases) {
    const Image image(new QORTexturePixelImage(1, 1, format));
    std::ranges::copy(bytes, const_cast<unsigned char*>(image->GetPixelsBufferToRead()->GetBufferForRead()));
    const auto texture = SoftTexture::Get(*image);
    ASSERT_TRUE(texture) << format;
    // Texels keep red in the lowest byte, while the colours expected here have it on top, hence
    // the swap.
    EXPECT_EQ(__builtin_bswap32(texture->GetLevels()[0].texels[0]), color) << format;
    SoftTexture::Forget(image.get());
  }
}

// From a DDS file with the extended header, which has the top row first.
IVisTexturePtr LoadDDS(uint32_t format, uint32_t width, uint32_t height, const std::vector<uint32_t>& data) {
  // Height comes before width. Zeros fill the header up to 19 words, 13 more make it 32 words or
  // 128 bytes, and the extended header adds 5, of which the first is the format. The size below is
  // given in bytes.
  std::vector<uint32_t> file = {0x20534444, 124, 0x1007, height, width};
  file.resize(19);
  file.insert(file.end(), {32, 4, 0x30315844, 0, 0, 0, 0, 0, 0x1000, 0, 0, 0, 0, format, 3, 0, 1, 0});
  file.insert(file.end(), data.begin(), data.end());
  return VisTextureFactory::CreateTextureFromBuffer(file.data(), 4 * file.size(), true, true);
}

// Random blocks, enough for each partition in each mode.
TEST(Texture, DecodesFilesAsOpenGLDoes) {
  const struct {
    uint32_t inFile;
    GLenum inOpenGL;
    int blockSize, channelCount;
  } formats[] = {{80, GL_COMPRESSED_RED_RGTC1, 8, 1},
                 {83, GL_COMPRESSED_RG_RGTC2, 16, 2},
                 {95, GL_COMPRESSED_RGB_BPTC_UNSIGNED_FLOAT, 16, 3},
                 {98, GL_COMPRESSED_RGBA_BPTC_UNORM, 16, 4}};
  const OSMesaContext context = OSMesaCreateContext(OSMESA_RGBA, nullptr);
  uint32_t pixel;
  OSMesaMakeCurrent(context, &pixel, GL_UNSIGNED_BYTE, 1, 1);
  std::mt19937 random(7);
  for (const auto& [inFile, inOpenGL, blockSize, channelCount] : formats)
    for (const auto& [width, height] : {std::pair(510, 513), {8, 8}, {3, 2}}) {
      // Blocks cover 4 by 4 texels, and incomplete ones count in full. At 3 by 2 there is a single
      // block, so 8 bytes make 2 words; 510 by 513 takes 128 * 129 blocks. These sizes also try
      // blocks that the edge cuts off.
      std::vector<uint32_t> data((width + 3) / 4 * ((height + 3) / 4) * blockSize / 4);
      // The reference matters: a copy of the generator would leave random itself unchanged, and
      // each picture would begin with the same blocks.
      std::ranges::generate(data, std::ref(random));
      glCompressedTexImage2D(GL_TEXTURE_2D, 0, inOpenGL, width, height, 0, 4 * data.size(), data.data());
      std::vector<float> theirs(4 * width * height);
      glGetTexImage(GL_TEXTURE_2D, 0, GL_RGBA, GL_FLOAT, theirs.data());

      const IVisTexturePtr texture = LoadDDS(inFile, width, height, data);
      ASSERT_TRUE(texture) << inFile;
      const auto ours = SoftTexture::Get(*texture);
      SoftTexture::Forget(texture.Get());
      ASSERT_TRUE(ours) << inFile;
      float worst = 0;
      for (int i = 0; i < width * height; ++i) {
        // The file has its top row first and our levels the bottom one, so rows are counted from
        // the other end: at a height of 8, the first row of OpenGL is compared with row 7.
        const uint32_t texel = ours->GetLevels()[0].texels[(height - 1 - i / width) * width + i % width];
        // Compares only the channels that the format has. Decoded floats can exceed 1, where ours
        // stop at 255, so theirs are limited first.
        for (int c = 0; c < channelCount; ++c)
          worst = std::max(worst, std::abs((texel >> 8 * c & 255) - 255 * std::min(theirs[4 * i + c], 1.0f)));
      }
      EXPECT_LT(worst, 2.5f) << inFile << ", " << width << " wide";
    }
  OSMesaDestroyContext(context);
}

TEST(Texture, ReadsHalfFloatsVolumesAndNormalsOfTwoChannels) {
  constexpr uint32_t HalfFloats = 10, TwoChannels = 83;
  const Image front = MakeImage(1, 1, {Green}), back = MakeImage(1, 1, {Red});
  const QORPixelImage* const slices[] = {front.get(), back.get()};
  // With two channels the third is computed so that the normal has length 1: 0xDA stands for 0.71
  // and 0x80 for nearly 0, which leaves 0.70, or 0xD9. Of a volume the first slice is read, which
  // is the green one.
  const std::pair<IVisTexturePtr, uint32_t> cases[] = {
      {LoadDDS(HalfFloats, 1, 1, {0x38003C00, 0x34000000}), 0xFF800040},
      {LoadDDS(TwoChannels, 1, 1, {0xDA, 0, 0x80, 0}), 0xDA80D9FF},
      {VisTextureFactory::CreateTexture3D(slices, 2, true, true), Green}};
  for (const auto& [texture, color] : cases) {
    const auto read = SoftTexture::Get(*texture);
    SoftTexture::Forget(texture.Get());
    ASSERT_TRUE(read) << color;
    EXPECT_EQ(__builtin_bswap32(read->GetLevels()[0].texels[0]), color);
  }
}

TEST(Texture, CopiesHaveOneUntilAnImageChanges) {
  const Image image = MakeQuarters(), copy(new QORTexturePixelImage(*image));
  const auto texture = SoftTexture::Get(*image);
  EXPECT_EQ(SoftTexture::Get(*copy), texture);
  // Clears the red of the first texel, which leaves opaque black, 0xFF000000 with alpha on top.
  // The copy must part from the common texture at this change, while the original keeps the one it
  // had.
  copy->GetPixelsToModify()[0] = 0;
  copy->SetImagePixelsModification();
  EXPECT_EQ(SoftTexture::Get(*copy)->GetLevels()[0].texels[0], 0xFF000000);
  EXPECT_EQ(SoftTexture::Get(*image), texture);
}

// As most programs leave it in transparent pixels.
TEST(Texture, BlackOfClearTexelsDoesNotShow) {
  constexpr uint32_t Clear = 0;
  const Image image = MakeImage(4, 4,
                                {White, Clear, Clear, Clear, White, Clear, Clear, Clear,  //
                                 Clear, Clear, Clear, White, Clear, Clear, White, White});
  const IVisTexturePtr texture = VisTextureFactory::CreateTexture(image.get(), true, true);
  // Three ways to the same texels, by a texture, by an image and by the sampler of a material. All
  // of them have to weigh colours by alpha.
  const SoftSampler samplers[] = {{SoftTexture::Get(*texture, true), VisMaterialTextureSampler()},
                                  {SoftTexture::Get(*image, true), VisMaterialTextureSampler()},
                                  *SoftMaterial(*MakeMaterial(image)).legacy.sampler};
  for (const SoftSampler& sampler : samplers)
    for (const float size : {0.01f, 0.5f, 1.0f, 4.0f})
      for (float place = 0.05f; place < 1; place += 0.1f) {
        SoftLanes::Floats color;
        const SoftTriangle::Sample sample{{place, 0.3f}, {size, 0}, {0, size}};
        sampler.Sample(&sample, 1, &color);
        if (color[3] < 0.01f) continue;
        // Averaged without weights, a white and a clear texel would give 0.5. Weighed by alpha the
        // colour stays 1 and only alpha drops. Where alpha is nearly 0 there is no colour to
        // compare, so such places are skipped above.
        EXPECT_NEAR(color[0], 1, 0.02f) << size << ", " << place;
      }
}

// The first level of the texture waits until it is needed, that of the image doesn't.
TEST(Texture, ALargeOneIsTheSameFromNearAndFar) {
  constexpr int Width = 1024, Height = 512;
  std::mt19937 random(3);
  std::vector<uint32_t> colors(size_t{Width} * Height);
  std::ranges::generate(colors, std::ref(random));
  const Image image = MakeImage(Width, Height, colors);
  for (const bool weighsByAlpha : {false, true}) {
    const IVisTexturePtr texture = VisTextureFactory::CreateTexture(image.get(), true, true);
    const SoftSampler samplers[] = {{SoftTexture::Get(*texture, weighsByAlpha), VisMaterialTextureSampler()},
                                    {SoftTexture::Get(*image, weighsByAlpha), VisMaterialTextureSampler()}};
    // Texels per pixel, from far to near. The smaller levels are read before 0.5 magnifies the
    // first one, so the texture that waits with its first level has to supply it late and still
    // match to the last bit.
    for (const float texels : {8.f, 2.f, 1.5f, 0.5f})
      for (float place = 0.01f; place < 1; place += 0.07f) {
        const SoftTriangle::Sample sample{{place, 1 - place}, {texels / Width, 0}, {0, texels / Height}};
        SoftLanes::Floats found[2];
        for (int i = 0; i < 2; ++i) samplers[i].Sample(&sample, 1, &found[i]);
        for (int i = 0; i < 4; ++i) EXPECT_EQ(found[0][i], found[1][i]) << texels << ", " << place;
      }
  }
}

TEST(Texture, UsesTheLevelsThatAnImageBrings) {
  const Image image(new QORVizTextureWithMipMap(4, 4, L));
  const Material material = MakeMaterial(image);
  material->SetTextureFilter(QORTextureNearest, QORTextureNearestMipMapNearest);
  MaterialStage stage;
  QOR3DCustomRep* const tile = Wear(MakeTile(), material);
  stage.Add(tile);
  EXPECT_EQ(stage.DrawQuarters()[0], 0x808080FF) << "none yet";
  for (const int size : {4, 2}) {
    const QORHolder<QORVizMipMapPixelImage> level(new QORVizMipMapPixelImage(size, size, L));
    // The grey tells the level: 0x44 for the one of size 4 and 0x22 for that of size 2. No level
    // of size 1 is added.
    std::fill_n(level->GetPixelsToModify(), size * size, 0x11 * size);
    static_cast<QORVizTextureWithMipMap&>(*image).AddMipMap(level.get());
  }
  image->SetImagePixelsModification();
  // The tile is 100 pixels wide. Repeating 4 texels 50 times puts 2 on a pixel, which calls for
  // the second level. The huge scale asks for a level far beyond the last and must get the last
  // one that exists.
  for (const auto& [scale, color] :
       {std::pair{1.0f, 0x444444FFu}, {50.0f, 0x222222FFu}, {1e30f, 0x222222FFu}}) {
    tile->SetUVScale(scale);
    EXPECT_EQ(stage.DrawQuarters()[0], color) << scale;
  }
}
