/*
 * Decides whether a question is answered from the tables a font keeps or from a new reading of its
 * file, which belongs to this object and ends with it.
 */
#include "opentype/SfntTables.h"

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "opentype/QOROpenTypeFont.h"

bool SfntTables::sReadsFilesAnew() {
  // The variable is looked up on the first call only; a later change has no effect on the running
  // process.
  static const bool isSet = QORGetEnv("DISABLEOPENTYPEPERFO");
  return isSet;
}

SfntTables::SfntTables(const QORFont& font, const SfntFontData* kept, Extent extent)
    : _data(kept), _isRead(kept) {
  if (!kept || !sReadsFilesAnew()) return;
  const auto* const openType = dynamic_cast<const QOROpenTypeFont*>(&font);
  const unsigned faceOffset = openType ? openType->GetFontFaceOffset() : 0;
  const QORFileHolder file(QOROpenFile(font._fontFilePath.c_str(), "rb"));
  _fresh = std::make_unique<SfntFontData>();
  // Set before the file is read, so that the operators have an object to refer to even if reading
  // fails.
  _data = _fresh.get();
  _isRead = SUCCEEDED(extent == WithPairs ? _fresh->LoadSfntTableDirectory(file.get(), faceOffset)
                                          : _fresh->LoadSfntHeaders(file.get(), faceOffset));
}
