// Outlines a second, beside FreeType's.
#include <benchmark/benchmark.h>
#include <ft2build.h>
#include <vector>
#include FT_FREETYPE_H

#include "opentype/QOROpenTypeFont.h"

namespace {

// The benchmarks choose a font by its position here, so the ranges registered at the end must
// match the length of this list.
constexpr const char* Fonts[] = {"DejaVuSans.ttf", "LiberationSerif-Italic.ttf", "NimbusRoman-Regular.otf",
                                 "NotoSansCJK-Regular.ttc"};

// A font by its number in the list above, and glyphs all over it.
struct Sample {
  explicit Sample(const benchmark::State& state)
      : font(dynamic_cast<QOROpenTypeFont*>(QORFont::sGetFont(Fonts[state.range(0)], 21000, false))) {
    constexpr int count = 500;
    const int all = font->GetSfnt().GetNumGlyphs();
    // Evenly spread: of 6,000 glyphs every twelfth is taken. A font with fewer than 500 glyphs has
    // some taken repeatedly, but the index stays below the total.
    for (int i = 0; i < count; ++i) glyphs.push_back(all * i / count);
  }
  // To be called after the loop, when the number of iterations is final. An item is one glyph, so
  // the rate is in outlines a second.
  void Count(benchmark::State& state) const {
    state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(glyphs.size()));
    state.SetLabel(font->_fontName);
  }
  QOROpenTypeFont* font;
  std::vector<int> glyphs;
};

void FreeTypeOutlines(benchmark::State& state) {
  const Sample sample(state);
  FT_Library library;
  FT_Face face;
  if (FT_Init_FreeType(&library) != 0 ||
      FT_New_Face(library, sample.font->_fontFilePath.c_str(), 0, &face) != 0)
    return state.SkipWithError("no font");
  for (auto _ : state) {
    for (const int glyph : sample.glyphs) {
      // Unscaled outlines are in the font's own units, so no size has to be set on the face first.
      FT_Load_Glyph(face, static_cast<FT_UInt>(glyph), FT_LOAD_NO_SCALE | FT_LOAD_NO_HINTING);
      benchmark::DoNotOptimize(face->glyph->outline.points);
    }
  }
  sample.Count(state);
  FT_Done_Face(face);
  FT_Done_FreeType(library);
}

void Outlines(benchmark::State& state) {
  const Sample sample(state);
  // One object receives all outlines in turn.
  GlyphOutline outline;
  for (auto _ : state) {
    for (const int glyph : sample.glyphs) {
      sample.font->LoadOutline(glyph, outline);
      benchmark::DoNotOptimize(outline.points.data());
    }
  }
  sample.Count(state);
}

// With the records that a font keeps for its texts: outlines as lines of ten pieces a curve.
void GlyphRecords(benchmark::State& state) {
  const Sample sample(state);
  for (auto _ : state) {
    for (const int glyph : sample.glyphs) {
      // The record is made and destroyed for each glyph, so both are part of the time.
      QOROpenTypeGlyph record(*sample.font, 0, glyph);
      benchmark::DoNotOptimize(record.GetGlyphPolylineList().points);
    }
  }
  sample.Count(state);
}

BENCHMARK(FreeTypeOutlines)->DenseRange(0, 3);
BENCHMARK(Outlines)->DenseRange(0, 3);
BENCHMARK(GlyphRecords)->DenseRange(0, 3);

}  // namespace

BENCHMARK_MAIN();
