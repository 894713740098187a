#pragma once

#include <memory>

#include "opentype/SfntFontData.h"

class QORFont;

// The tables that one question is answered from: those that a font keeps or, while the variable
// DISABLEOPENTYPEPERFO is set, those of its file as it is now. What a font has worked out stays either way,
// and so do the programs of cubic outlines.
class SfntTables {
 public:
  // What places pairs of glyphs is read only for questions about these.
  enum Extent { Headers, WithPairs };

  // Fonts of other formats keep none.
  SfntTables(const QORFont& font, const SfntFontData* kept, Extent extent = Headers);
  static bool sReadsFilesAnew();

  // False for other formats. Also when the file can't be read anew; then all tables are missing.
  explicit operator bool() const { return _isRead; }
  const SfntFontData& operator*() const { return *_data; }
  const SfntFontData* operator->() const { return _data; }

 private:
  const SfntFontData* _data;
  bool _isRead;
  std::unique_ptr<SfntFontData> _fresh;
};
