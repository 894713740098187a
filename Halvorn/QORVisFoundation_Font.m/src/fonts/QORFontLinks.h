#pragma once

#include <string>
#include <vector>

#include "System/QORListVal.h"
#include "System/QORSysTypes.h"

struct FontFile;

// Where characters are looked for that a font lacks. An entry is the name of a font file; a comma and the
// name of a face may follow.

// Fills the lists below. The registry calls it when it looks for fonts.
void InitFallbackFontLists();
// Files to try for any font.
QOR_EXPORT QORListValQORUnicodeString GetFontLinkList(const QORUnicodeString& fontName);
// The same while a session is recorded or replayed, so that it does not depend on the machine; else empty.
QOR_EXPORT QORListValQORUnicodeString GetRecordReplayFallbackFonts();

// What the system links to this font: S_OK and the entries, or E_FAIL.
QOR_EXPORT HRESULT ReadSystemFontLinks(const QORUnicodeString& fontName, QORUnicodeString& links);
// Adds the files with the user's own characters for this face, then those for all faces.
QOR_EXPORT void ReadEudcFontSettings(const QORUnicodeString& faceName, QORListValQORUnicodeString& files);
// All files with the user's own characters.
QOR_EXPORT void ListEudcFonts(std::vector<FontFile>& files);

// The three questions above, answered by a file of the recorded session.
QOR_EXPORT QORUnicodeString ReadFontLinkData(const QORUnicodeString& key, const char* path);
QOR_EXPORT void ReadEudcFontSimulation(const QORUnicodeString& faceName, QORListValQORUnicodeString& files);
QOR_EXPORT void ListEudcFontsFromSimulation(std::vector<FontFile>& files);

// The fonts that suit the user's language.
struct DefaultFontFiles {
  const char *font, *variablePitch, *fixedPitch, *stroke;
};
QOR_EXPORT DefaultFontFiles GetDefaultFontFilesForCodePage();
