#pragma once

#include <array>
#include <map>
#include <memory>

// The glyphs of a font's characters at each level of detail, for the life of the font.
template <class Glyph>
class SfntGlyphCache {
 public:
  // make(factor) answers a missing glyph; the factor is 1 unless the level lies from 10 to 90 percent.
  template <class Make>
  Glyph* Get(char16_t code, int level, const Make& make) {
    const bool isReduced = level >= 10 && level <= 90;
    std::unique_ptr<Page>& page = (isReduced ? reducedLevelGlyphs[level] : glyphs)[code / PageSize];
    if (!page) page = std::make_unique<Page>();
    std::unique_ptr<Glyph>& glyph = (*page)[code % PageSize];
    if (!glyph) glyph = make(isReduced ? static_cast<float>(level) / 100 : 1);
    return glyph.get();
  }

 private:
  // Pages are made when a character of theirs is used.
  static constexpr size_t PageSize = 256;
  using Page = std::array<std::unique_ptr<Glyph>, PageSize>;
  using Pages = std::array<std::unique_ptr<Page>, 65536 / PageSize>;

  Pages glyphs;
  std::map<int, Pages> reducedLevelGlyphs;
};
