// Draws pictures into a folder, and saves a scene there:   demo FOLDER
// Draws a saved scene, an exchange package ("zip") or a city model ("gml"):
//                                                          demo [--materials] SCENE PICTURE
#include <cstdio>
#include <cstdlib>
#include <string>

#include "City.h"
#include "Cuts.h"
#include "Documents.h"
#include "Environments.h"
#include "Gallery.h"
#include "Image/QORPixelImage.h"
#include "Image/QORScreenFont.h"
#include "Looks.h"
#include "Materials.h"
#include "Package.h"
#include "Pipes.h"
#include "Roads.h"
#include "Scenes.h"
#include "Selections.h"
#include "Shapes.h"
#include "Specimen.h"
#include "System/QORString.h"

namespace {

struct Colour {
  int red, green, blue;
};

// Goes from a, at share 0, to b, at share = whole, in whole numbers, so the result is rounded
// towards a: 24 to 120 at 128 of 255 gives 24 + 48 = 72. `whole` must not be 0.
Colour Mix(Colour a, Colour b, int share, int whole) {
  const auto mix = [=](int from, int to) { return from + (to - from) * share / whole; };
  return {mix(a.red, b.red), mix(a.green, b.green), mix(a.blue, b.blue)};
}

// Pixels are three bytes each, row after row from the bottom without gaps, so one pointer can run
// through them. The picture needs at least two rows, as height - 1 is the divisor.
void FillWithGradient(QORPixelImage& picture, Colour bottom, Colour top) {
  int width, height;
  picture.GetSize(width, height);
  unsigned char* pixel = picture.GetPixelsToModify();
  for (int y = 0; y < height; ++y) {
    const Colour colour = Mix(bottom, top, y, height - 1);
    for (int x = 0; x < width; ++x) {
      *pixel++ = static_cast<unsigned char>(colour.red);
      *pixel++ = static_cast<unsigned char>(colour.green);
      *pixel++ = static_cast<unsigned char>(colour.blue);
    }
  }
}

// The text begins at x and stands on the line y, counted from the bottom.
void DrawText(QORPixelImage& picture, const QORScreenFont& font, int x, int y, const QORUnicodeString& text,
              Colour colour) {
  int width, height;
  picture.GetSize(width, height);
  unsigned char* const pixels = picture.GetPixelsToModify();
  for (const QORScreenGlyph* const glyph : font.GetGlyphs(text)) {
    for (int at = 0; at < glyph->width * glyph->height; ++at) {
      // The coverage has one value for each pixel of the glyph, its lowest row first: with a width
      // of 10, entry 23 lies in column 3 of row 2.
      const int px = x + glyph->left + at % glyph->width, py = y + glyph->bottom + at / glyph->width;
      // Letters may reach over the border; those pixels are left out, as the index below would
      // land in another row or outside the picture.
      if (px < 0 || py < 0 || px >= width || py >= height) continue;
      unsigned char* const pixel = pixels + 3 * (py * width + px);
      // Coverage 0 keeps what is there, 255 replaces it, and values between smooth the edges of
      // the letters.
      const Colour mixed = Mix({pixel[0], pixel[1], pixel[2]}, colour, glyph->coverage[at], 255);
      pixel[0] = static_cast<unsigned char>(mixed.red);
      pixel[1] = static_cast<unsigned char>(mixed.green);
      pixel[2] = static_cast<unsigned char>(mixed.blue);
    }
    // A glyph without pixels, such as a blank, skips the loop but still moves x on.
    x += glyph->advance;
  }
}

bool Save(QORPixelImage& picture, const std::string& path) {
  // Zero means written. The path then goes to the standard output, and errors go to the other
  // stream.
  if (picture.WriteToFile("PNG", QORString(path)) == 0) {
    std::printf("%s\n", path.c_str());
    return true;
  }
  std::fprintf(stderr, "demo: cannot write %s\n", path.c_str());
  return false;
}

bool DrawTitle(const std::string& folder) {
  constexpr int width = 800, height = 450;
  QORPixelImage* const picture = new QORPixelImage(width, height, RGB);
  FillWithGradient(*picture, {24, 32, 48}, {120, 150, 190});

  const QORUnicodeString title("Halvorn"), subtitle("Scenes for engineers");
  const QORScreenFont large({"sans-serif", -96, 700}), small({"sans-serif", -24});
  // Centred by the measured width: a title 300 wide begins at (800 - 300) / 2 = 250.
  DrawText(*picture, large, (width - large.GetTextWidth(title)) / 2, 210, title, {255, 255, 255});
  DrawText(*picture, small, (width - small.GetTextWidth(subtitle)) / 2, 150, subtitle, {200, 215, 235});

  const bool isSaved = Save(*picture, folder + "/title.png");
  picture->Release();
  return isSaved;
}

// A sheet of small pictures with their names.
bool SaveSheet(const std::string& path,
               QORPixelImage* draw(const std::function<void(QORPixelImage&, int, int, const QORString&)>&)) {
  const QORScreenFont font({"sans-serif", -12});
  // `draw` makes the sheet and calls back for each name. The function holds a reference to the
  // local font, so it must not be kept after this call. Null means that there is no sheet, which
  // counts as a failure.
  QORPixelImage* const picture = draw([&font](QORPixelImage& sheet, int x, int y, const QORString& name) {
    DrawText(sheet, font, x, y, name.ConvertToUnicode(), {255, 255, 255});
  });
  const bool isSaved = picture && Save(*picture, path);
  if (picture) picture->Release();
  return isSaved;
}

}  // namespace

// Returns 0 when everything was drawn, 1 when something failed and 2 for wrong arguments.
int main(int argc, char** argv) {
  if (argc == 4 && argv[1] == std::string("--materials")) return DrawMaterialsFile(argv[2], argv[3]) ? 0 : 1;
  if (argc == 3) {
    const std::string file = argv[1];
    // The three functions share a signature, so the ending of the name picks one; any other ending
    // is taken for a saved scene.
    auto* const draw = file.ends_with(".gml") ? DrawCity : file.ends_with(".zip") ? DrawPackage : DrawFile;
    return draw(file, argv[2]) ? 0 : 1;
  }
  if (argc != 2) {
    std::fprintf(stderr, "demo FOLDER\ndemo [--materials] SCENE PICTURE\n");
    return 2;
  }
  if (!DrawRoads(argv[1])) return 1;
  // The 0 keeps a value that the user has already set.
  setenv("RTL_TEXT_SUPPORT", "visu", 0);  // texts come in the order in which they are read
  // With & instead of && the remaining pictures are still drawn after one fails. The order of the
  // calls is then up to the compiler, so none may need the file of another.
  const bool areDrawn =
      DrawTitle(argv[1]) & SaveSheet(argv[1] + std::string("/environments.png"), DrawEnvironments) &
      SaveSheet(argv[1] + std::string("/looks.png"), DrawLooks) & DrawScenes(argv[1]) & DrawGallery(argv[1]) &
      DrawSpecimen(argv[1]) & DrawCuts(argv[1]) & DrawSelections(argv[1]) & DrawShapes(argv[1]) &
      DrawMaterials(argv[1]) & DrawDocuments(argv[1]) & DrawPipes(argv[1]) & DrawAssembly(argv[1]);
  return areDrawn ? 0 : 1;
}
