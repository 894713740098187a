/*
 * Maps Windows font files to substitutes through one sorted table and records which of the Windows
 * files were found. The table is built on first use and then stays unchanged; _present runs
 * parallel to it, so the position of a row is also its place in _present. Lookups by Windows file
 * go through FindSubstituteFontFile, which relies on lower-case, sorted names. After
 * InitFontPresenceMap every row counts as missing until MarkFontFilePresent is called for it, so
 * files must be marked before the missing ones are listed. A separate part filters the files of a
 * directory by extension.
 */
#include "fonts/QORFontMapManager.h"

#include <algorithm>
#include <cstring>
#include <sys/stat.h>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "fonts/QORFont.h"
#include "fonts/QORFontReport.h"

namespace {

// Holds plain pointers so that the tables can be constexpr; the string objects are made in
// InitFontSubstitutionTable.
struct Row {
  const char* windowsFile;
  const char* substituteFile;
  float scale;
  const char* familyName;
  const char* fullName;
};

constexpr Row Substitutes[] = {
    {"arial.ttf", "liberationsans-regular.ttf", 0.961118f, "arial", "arial"},
    {"arialbd.ttf", "liberationsans-bold.ttf", 0.961118f, "arial", "arial bold"},
    {"ariali.ttf", "liberationsans-italic.ttf", 0.961118f, "Arial", "arial italic"},
    {"arialbi.ttf", "liberationsans-bolditalic.ttf", 0.961118f, "arial", "arial bold italic"},
    {"times.ttf", "liberationserif-regular.ttf", 0.974765f, "times new roman", "times new roman"},
    {"timesbd.ttf", "liberationserif-bold.ttf", 0.974765f, "times new roman", "times new roman bold"},
    {"timesi.ttf", "liberationserif-italic.ttf", 0.974765f, "times new roman", "times new roman italic"},
    {"timesbi.ttf", "liberationserif-bolditalic.ttf", 0.974765f, "times new roman",
     "times new roman bold italic"},
    {"cour.ttf", "liberationmono-regular.ttf", 1, "courier new", "courier new"},
    {"courbd.ttf", "liberationmono-bold.ttf", 1, "courier new", "courier new bold"},
    {"couri.ttf", "liberationmono-italic.ttf", 1, "courier new", "courier new italic"},
    {"courbi.ttf", "liberationmono-bolditalic.ttf", 1, "courier new", "courier new bold italic"},
    {"simfang.ttf", "notoserifsc-extralight.otf", 1.06789f, "simfang", "simfang"},
    {"fangsong.ttf", "notoserifsc-extralight.otf", 1.06789f, "fangsong", "fangsong"},
    {"arialn.ttf", "liberationsans-regular.ttf", 0.788058f, "arial narrow", "arial narrow"},
    {"arialnb.ttf", "liberationsans-bold.ttf", 0.788003f, "arial narrow", "arial narrow bold"},
    {"arialni.ttf", "liberationsans-italic.ttf", 0.788058f, "arial narrow", "arial narrow italic"},
    {"msgothic.ttc", "notosansjp-regular.otf", 0.960142f, "ms gothic", "ms gothic"},
    {"consola.ttf", "notosansmono-regular.ttf", 1.02951f, "consolas", "consolas"},
};

// With names that no machine has, for tests.
constexpr Row TestSubstitutes[] = {
    {"testfontmaparial.ttf", "liberationsans-regular.ttf", 1, "test arial", "test arial"},
    {"testfontmaptimes.ttf", "liberationserif-regular.ttf", 1, "test times new roman",
     "test times new roman"},
    {"testfontmapcour.ttf", "liberationmono-regular.ttf", 1, "test courier new", "test courier new"},
    {"testfontmaparialb.ttf", "liberationsans-bold.ttf", 1, "test arial", "test arial bold"},
    {"testfontmaptimesb.ttf", "liberationserif-bold.ttf", 1, "test times new roman",
     "test times new roman bold"},
    {"testfontmapcourb.ttf", "liberationmono-bold.ttf", 1, "test courier new", "test courier new bold"},
    {"testfontmapariali.ttf", "liberationsans-italic.ttf", 1, "test arial", "test arial italic"},
    {"testfontmaptimesi.ttf", "liberationserif-italic.ttf", 1, "test times new roman",
     "test times new roman italic"},
    {"testfontmapcouri.ttf", "liberationmono-italic.ttf", 1, "test courier new", "test courier new italic"},
    {"testfontsimfang.ttf", "notoserifsc-extralight.otf", 1, "simfang", "simfang"},
    {"testfontfangsong.ttf", "notoserifsc-extralight.otf", 1, "fangsong", "fangsong"},
    {"abc.ttf", "xyz.ttf", 1, "abc", "abc"},
};

std::vector<MappedFontInfo> InitFontSubstitutionTable() {
  std::vector<MappedFontInfo> table;
  const auto add = [&](const Row& row) {
    // The order changes here: MappedFontInfo starts with the substitute and has the Windows file
    // third. Fields are filled by position and most are strings, so two swapped names would still
    // compile.
    table.push_back({row.substituteFile, row.scale, row.windowsFile, row.familyName, row.fullName});
  };
  std::for_each(std::begin(Substitutes), std::end(Substitutes), add);
  // Evaluated only when the table is first built; setting the variable afterwards adds no rows.
  if (QORGetEnv("Test_Font_Mapping"))
    std::for_each(std::begin(TestSubstitutes), std::end(TestSubstitutes), add);
  // The binary search in FindSubstituteFontFile needs this same comparison; change both or
  // neither. ListMissingFontFiles owes its alphabetical order to it too.
  std::sort(table.begin(), table.end(),
            [](const MappedFontInfo& a, const MappedFontInfo& b) { return a.windowsFile < b.windowsFile; });
  return table;
}

}  // namespace

const std::vector<MappedFontInfo>& QORFontMapManager::sGetMappedFontInfo() {
  // Never freed and never changed, so row pointers given to callers stay valid and their distance
  // from data() remains the row number.
  static const auto& table = *new std::vector<MappedFontInfo>(InitFontSubstitutionTable());
  return table;
}

QORFontMapManager& QORFontMapManager::sGetFontMapManager() {
  // The constructor sizes _present by the table, so creating the manager also builds the table.
  static auto& manager = *new QORFontMapManager;
  return manager;
}

const MappedFontInfo* QORFontMapManager::FindSubstituteFontFile(const QORUnicodeString& windowsFile) const {
  QORUnicodeString key = windowsFile;
  key.ToLower();
  const std::vector<MappedFontInfo>& table = sGetMappedFontInfo();
  // Finds the first row that is not less than the key, which need not be equal to it: "arialx.ttf"
  // lands on the row of consola.ttf. The comparison below turns such a near hit into null.
  // "Arial.TTF" is lowered first and finds arial.ttf.
  const auto row = std::lower_bound(
      table.begin(), table.end(), key,
      [](const MappedFontInfo& info, const QORUnicodeString& name) { return info.windowsFile < name; });
  return row != table.end() && row->windowsFile == key ? &*row : nullptr;
}

QORUnicodeString QORFontMapManager::GetSubstituteFontFile(const QORUnicodeString& windowsFile) const {
  const MappedFontInfo* const row = FindSubstituteFontFile(windowsFile);
  return row ? row->substituteFile : QORUnicodeString();
}

QORUnicodeString QORFontMapManager::GetMappedFamilyName(const QORUnicodeString& windowsFile) const {
  const MappedFontInfo* const row = FindSubstituteFontFile(windowsFile);
  return row ? row->familyName : QORUnicodeString();
}

QORUnicodeString QORFontMapManager::GetMappedFullName(const QORUnicodeString& windowsFile) const {
  const MappedFontInfo* const row = FindSubstituteFontFile(windowsFile);
  return row ? row->fullName : QORUnicodeString();
}

bool QORFontMapManager::IsSubstituteFontFile(const QORUnicodeString& file) const {
  if (file.IsEmpty()) return false;
  const std::vector<MappedFontInfo>& table = sGetMappedFontInfo();
  // Has to look through the rows one by one, since they are sorted by Windows file and not by
  // substitute.
  return std::any_of(table.begin(), table.end(),
                     [&](const MappedFontInfo& row) { return row.substituteFile.Compare(file); });
}

bool QORFontMapManager::MarkFontFilePresent(const QORUnicodeString& windowsFile) {
  const MappedFontInfo* const row = FindSubstituteFontFile(windowsFile);
  // The distance from the start of the table is the row number and so the index into _present. A
  // file without a row marks nothing and the answer is false.
  if (row) _present[row - sGetMappedFontInfo().data()] = true;
  return row;
}

bool QORFontMapManager::IsFontFileMissing(const QORUnicodeString& windowsFile) const {
  const MappedFontInfo* const row = FindSubstituteFontFile(windowsFile);
  // A file that is not in the table is not called missing, though it was never marked either.
  return row && !_present[row - sGetMappedFontInfo().data()];
}

std::vector<QORUnicodeString> QORFontMapManager::ListMissingFontFiles() const {
  std::vector<QORUnicodeString> missing;
  // The row must be taken by reference: its address gives the index, and a copy would lie outside
  // the table.
  for (const MappedFontInfo& row : sGetMappedFontInfo()) {
    if (!_present[&row - sGetMappedFontInfo().data()]) missing.push_back(row.windowsFile);
  }
  return missing;
}

void QORFontMapManager::InitFontPresenceMap() {
  // Sets the length as well as the values, so it must run before any access to _present; the
  // constructor sees to that. A later call forgets all marks.
  _present.assign(sGetMappedFontInfo().size(), false);
}

bool QORFontMapManager::IsFontSubstituted(const QORFont* font) const {
  // The font's name serves as the Windows file name here. A null font, or a name without a row,
  // counts as not substituted.
  const MappedFontInfo* const row = font ? FindSubstituteFontFile(font->_fontName.c_str()) : nullptr;
  if (!row) return false;
  const std::string& path = font->_fontFilePath;
  const size_t separator = path.find_last_of("/\\");
  // Without a separator find_last_of gives npos, and npos + 1 wraps to 0, so the whole path is
  // taken as the file name. For "/a/b.ttf" the separator is at 2 and "b.ttf" remains.
  return row->substituteFile.Compare(path.substr(separator + 1).c_str());
}

float QORFontMapManager::GetTextScale(const QORFont* font) const {
  // A true answer implies a font and a row, so the result of the second lookup needs no null
  // check. A font named arial.ttf that was read from liberationsans-regular.ttf gets 0.961118;
  // read from arial.ttf itself it gets 1.
  return IsFontSubstituted(font) ? FindSubstituteFontFile(font->_fontName.c_str())->scale : 1;
}

bool HasFileExtension(const char* file, const char* extension) {
  if (!file || !extension) return false;
  const size_t length = strlen(file), extensionLength = strlen(extension);
  // The length test comes first because the subtraction is unsigned and would wrap for short
  // names. "a.ttf" with "ttf" has 5 > 3 and the point at index 1. The extension is passed without
  // its point, and case matters: "a.TTF" doesn't match.
  return length > extensionLength && file[length - extensionLength - 1] == '.' &&
         strcmp(file + length - extensionLength, extension) == 0;
}

bool HasFileExtension(const char* file, std::initializer_list<const char*> extensions) {
  return std::any_of(extensions.begin(), extensions.end(),
                     [&](const char* extension) { return HasFileExtension(file, extension); });
}

FontFileList ListFontDirectory(const std::string& directory, const char* extension) {
  // Static, so the variable is read at the first call only.
  static const size_t capacity = QORGetEnv("AlternateFontMode") ? 10000 : 2000;
  std::vector<QORUnicodeString> names;
  // A directory that can't be listed gives an empty list, the same as one without fonts.
  if (QORListDirectory(directory.c_str(), names) != 0) return {};
  std::sort(names.begin(), names.end());  // the registry should not depend on the order of the disk

  FontFileList fonts;
  for (const QORUnicodeString& name : names) {
    // Counts accepted files, not names looked at. As the names are sorted, the first ones in that
    // order are kept.
    if (fonts.size() == capacity) break;
    if (!HasFileExtension(name.ConvertToChar(), extension)) continue;
    QORUnicodeString path;
    QORFileInfo info;
    // Mode 4 asks for read permission. Files that fail here are passed over without a report.
    if (QORMakePath(directory.c_str(), name, path) != 0 || QORFileAccess(path, 4) != 0) continue;
    if (QORGetFileInfo(path, info) != 0) continue;
    // Tested before the check for regular files, which would drop a folder silently. The listing
    // goes on after the report.
    if (info.IsDirectory()) {
      QORFontResourceError error(FoInFileInvalid);
      error.SetParameters(1, name);
      PrintFontError("QORFontListDir", error);
      continue;
    }
    // Opening a pipe would never end.
    if (S_ISREG(info.mode)) fonts.emplace_back(name.ConvertToChar());
  }
  return fonts;
}
