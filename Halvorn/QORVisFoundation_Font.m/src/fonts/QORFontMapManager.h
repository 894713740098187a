#pragma once

#include <initializer_list>
#include <string>
#include <vector>

#include "System/QORUnicodeString.h"

class QORFont;

// A font file of other systems that texts ask for, and the free one that takes its place.
struct MappedFontInfo {
  QORUnicodeString substituteFile;
  float scale = 1;  // of texts shown with the substitute
  QORUnicodeString windowsFile, familyName, fullName;
};

// Knows the substitutes of fonts that documents expect and this machine may lack. The font registry tells it
// what it found. Names are compared without regard to case.
class QOR_EXPORT QORFontMapManager {
 public:
  static QORFontMapManager& sGetFontMapManager();
  static const std::vector<MappedFontInfo>& sGetMappedFontInfo();

  // Null for a file that has no substitute.
  const MappedFontInfo* FindSubstituteFontFile(const QORUnicodeString& windowsFile) const;
  // Empty without one.
  QORUnicodeString GetSubstituteFontFile(const QORUnicodeString& windowsFile) const;
  QORUnicodeString GetMappedFamilyName(const QORUnicodeString& windowsFile) const;
  QORUnicodeString GetMappedFullName(const QORUnicodeString& windowsFile) const;
  bool IsSubstituteFontFile(const QORUnicodeString& file) const;

  // Whether the file is one of those expected.
  bool MarkFontFilePresent(const QORUnicodeString& windowsFile);
  bool IsFontFileMissing(const QORUnicodeString& windowsFile) const;
  // The expected files that were not found, in alphabetical order.
  std::vector<QORUnicodeString> ListMissingFontFiles() const;
  // Takes all of them for missing.
  void InitFontPresenceMap();

  // Whether the font was read from the substitute of the file that it is named after.
  bool IsFontSubstituted(const QORFont* font) const;
  // Of texts in this font: 1, or what its substitute is to be shown with.
  float GetTextScale(const QORFont* font) const;

 private:
  QORFontMapManager() { InitFontPresenceMap(); }

  std::vector<bool> _present;  // one for each row
};

// Whether a file name ends with a point and exactly this extension.
QOR_EXPORT bool HasFileExtension(const char* file, const char* extension);
bool HasFileExtension(const char* file, std::initializer_list<const char*> extensions);

using FontFileList = std::vector<std::string>;

// Names of the readable font files of a directory with this extension, at most 2,000, or 10,000 when
// "AlternateFontMode" is set. A folder of such a name is reported.
QOR_EXPORT FontFileList ListFontDirectory(const std::string& directory, const char* extension);
