// Looks for the fonts of this machine.
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>
#include <set>

#include "Image/QORScreenFont.h"
#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "System/QORNumericLocale.h"
#include "System/QORSettingRepository.h"
#include "fonts/FontFormats.h"
#include "fonts/FontUtilities.h"
#include "fonts/QOR2DGeomText.h"
#include "fonts/QORFont.h"
#include "fonts/QORFontLinks.h"
#include "fonts/QORFontMapManager.h"
#include "fonts/QORFontReport.h"
#include "fonts/QORVizFontCriticalSection.h"

constinit EnvFontGeneralInformationType* QORFont::sEnvFontGenInfo = nullptr;
// -1 makes the next question start a search; 0 stands while a search runs, so nested questions
// return at once.
constinit int QORFont::sEnvFontCount = -1;
constinit int QORFont::sEnvIncludingTTEFontCount = 0;
constinit int QORFont::_numProxyFontsInEnv = 0;
constinit std::string* QORFont::sEnvFontRoot = nullptr;
constinit int16_t QORFont::sEnvFontRootCount = 0;
constinit const char* QORFont::sDefaultFontName = nullptr;
constinit const char* QORFont::sDefaultVariablePitchFontName = nullptr;
constinit const char* QORFont::sDefaultFixedPitchFontName = nullptr;
constinit const char* QORFont::sDefaultStrokeFontName = nullptr;
constinit QORFont* QORFont::sDefaultStrokeFont = nullptr;
constinit double QORFont::sApplicativePixelHeight[2] = {};
constinit int16_t QORFont::sTextFill = 1;
constinit double QORFont::sTextQual = 0.01;
constinit bool QORFont::sTestFont = false;
constinit bool QORFont::sTTFR17 = false;

namespace {

constexpr char StrokeFontName[] = "SSS2.font";

// The two test switches are only ever turned on here, so one that is already set survives a new
// search. The fill switch is worked out afresh each time.
void ReadSwitches() {
  QORFont::sTestFont |= QORGetEnv("QOR_TEST_FONT") != nullptr;
  QORFont::sTTFR17 |= QORGetEnv("QOR_TTF_R17") != nullptr;

  // Only these three spellings turn filling off. An unset variable or any other value, "0"
  // included, leaves it on.
  const std::string fill = QORGetEnv("QORTextFill") ? QORGetEnv("QORTextFill") : "";
  QORFont::sTextFill = fill != "false" && fill != "FALSE" && fill != "False";
  if (const char* const quality = QORGetEnv("QORTextQual")) {
    // The C locale makes atof take "." as the decimal point whatever the user's language. Text
    // without a number gives 0 and fails the range check, which keeps the earlier quality; 0.0002
    // passes and is raised to 0.001.
    const QORNumericLocaleC locale;
    const double value = atof(quality);
    if (value > 0 && value < 1) QORFont::sTextQual = std::max(value, 0.001);
  }
}

bool UsesSystemFonts() {
  // The environment gives the starting value, which the repository's setting may overwrite.
  int use = QORGetEnv("DisableSystemFonts") == nullptr;
  if (const QORSettingRepository* const settings = QORSettingRepository::GetRepository("FrameGeneral")) {
    settings->ReadSetting("SystemFonts", &use);
  }
  return use != 0;
}

// Folders with ";" between them.
std::string GetSearchPath(bool withSystemFonts) {
  std::string path;
  // The suffix goes behind the whole value of the variable. With QORUserSettingPath "/u" and
  // QORFontPath "/a;/b" the result is "/u;/a;/b". The order counts, since earlier folders win when
  // a name turns up twice.
  const auto append = [&](const char* variable, const char* folder = "") {
    if (const char* const value = QORGetEnv(variable))
      path.append(path.empty() ? "" : ";").append(value) += folder;
  };
  append("QORUserSettingPath");
  append("QORFontPath");
  if (withSystemFonts) {
    append("WinDir");
    append("LOCALAPPDATA", "/Microsoft/Windows/Fonts");
  }
  return path;
}

bool IsCollection(const std::string& name) {
  return HasFileExtension(name.c_str(), {"ttc", "TTC"});
}

// The system's fonts lie in folders of its own choice. They come in the same order of kinds as the others.
void AddSystemFonts(std::vector<FontFile>& files) {
  const std::vector<QORUnicodeString> installed = QORScreenFont::GetInstalledFiles();
  constexpr std::pair<const char*, const char*> extensions[] = {
      {"ttf", "TTF"}, {"otf", "OTF"}, {"ttc", "TTC"}, {"pfb", "PFB"},
      {"pfa", "PFA"}, {"ps", "PS"},   {"cid", "CID"}};
  // Kinds are the outer loop, so all TTF files come before the first OTF file, however the system
  // lists them.
  for (const auto& [small, capitals] : extensions) {
    for (const QORUnicodeString& path : installed) {
      const char* const text = path.ConvertToChar();
      if (!HasFileExtension(text, {small, capitals})) continue;
      // Fonts are known by file name, so the folder is cut off; a path without a slash is taken
      // whole.
      const char* const separator = strrchr(text, '/');
      files.push_back({separator ? separator + 1 : text, text});
    }
  }
}

int16_t TypeOf(const char* name) {
  if (HasFileExtension(name, {"font", "FONT"})) return QORFontTypeStroke;
  if (HasFileExtension(name, {"otf", "OTF"})) return QORFontTypeOpenType;
  if (HasFileExtension(name, {"ttf", "TTF", "ttc", "TTC", "tte", "TTE"})) return QORFontTypeTrueType;
  if (HasFileExtension(name, {"cid", "CID"})) return QORFontTypeCID;
  // Whatever no test above recognises counts as PostScript, which covers pfb, pfa and ps.
  return QORFontTypePostScript;
}

EnvFontGeneralInformationType MakeEntry(const FontFile& file) {
  EnvFontGeneralInformationType entry;
  entry.fontName = file.name;
  entry.fontPath = file.path;
  // "SSS2.font" gives "font". Without a dot, rfind answers npos, adding 1 wraps to 0, and the
  // whole name becomes the extension.
  entry.fileExtension = file.name.substr(file.name.rfind('.') + 1);
  entry.characterSet = "Undef";
  entry.fontType = TypeOf(file.name.c_str());
  // All faces of a collection share one path, so the name has to go along to tell which face is
  // meant.
  if (IsCollection(file.name)) entry.faceOffset = GetEmbeddedFontOffset(file.name, file.path);
  return entry;
}

// Entries for fonts that documents expect and this machine replaces.
std::vector<EnvFontGeneralInformationType> MakeProxies(
    const std::vector<EnvFontGeneralInformationType>& fonts) {
  QORFontMapManager& map = QORFontMapManager::sGetFontMapManager();
  // The order matters: the presence map is set up first, then every font is marked, and only then
  // can the map list what is missing.
  map.InitFontPresenceMap();
  std::map<QORUnicodeString, const EnvFontGeneralInformationType*> substitutes;
  for (const EnvFontGeneralInformationType& font : fonts) {
    QORUnicodeString name = font.fontName.c_str();
    map.MarkFontFilePresent(name);
    if (!map.IsSubstituteFontFile(name)) continue;
    // Keys are in lower case, so the map manager's substitute names must be as well to be found.
    // emplace keeps the first font of a name, so earlier entries win.
    name.ToLower();
    substitutes.emplace(name, &font);
  }
  std::vector<EnvFontGeneralInformationType> proxies;
  for (const QORUnicodeString& missing : map.ListMissingFontFiles()) {
    const auto substitute = substitutes.find(map.GetSubstituteFontFile(missing));
    if (substitute == substitutes.end()) continue;
    // A proxy carries the missing font's name but the substitute's path, so asking for the missing
    // name opens the file that is there.
    EnvFontGeneralInformationType entry = MakeEntry({missing.ConvertToChar(), substitute->second->fontPath});
    entry.characterSet.clear();
    entry.fontType = QORFontTypeTrueType;
    proxies.push_back(std::move(entry));
  }
  return proxies;
}

// The files with the user's own characters come last.
void FillTable(const std::vector<FontFile>& files, size_t firstUserFile) {
  std::vector<EnvFontGeneralInformationType> fonts, userFonts;
  for (size_t i = 0; i < files.size(); ++i)
    (i < firstUserFile ? fonts : userFonts).push_back(MakeEntry(files[i]));
  std::vector<EnvFontGeneralInformationType> proxies = MakeProxies(fonts);

  // With 200 fonts, 5 proxies and 3 user files the table has 208 entries: fonts at 0 to 199,
  // proxies at 200 to 204, user files from 205. sEnvFontCount is then 205, and the count that
  // includes user files 208.
  const size_t count = fonts.size() + proxies.size() + userFonts.size();
  auto* const table = new EnvFontGeneralInformationType[count];
  // Only the elements are moved; the vectors keep their sizes, which the counts below still use.
  auto* end = std::move(fonts.begin(), fonts.end(), table);
  end = std::move(proxies.begin(), proxies.end(), end);
  std::move(userFonts.begin(), userFonts.end(), end);
  QORFont::sEnvFontGenInfo = table;
  QORFont::sEnvFontCount = static_cast<int>(count - userFonts.size());
  QORFont::sEnvIncludingTTEFontCount = static_cast<int>(count);
  QORFont::_numProxyFontsInEnv = static_cast<int>(proxies.size());
}

}  // namespace

// Runs the search once, under the lock its callers hold. Each step feeds the next: the switches
// decide which folders count, the roots where to look, and the files which defaults can be chosen.
// The table comes last, so a font error in an earlier step leaves none half filled.
void QORFont::sInitializeStaticData() {
  if (sEnvFontCount != -1) return;
  sEnvFontCount = 0;  // what is asked meanwhile finds an empty registry
  const bool isFilled = CatchFontErrors([] {
    InitFallbackFontLists();
    ReadSwitches();
    const bool withSystemFonts = UsesSystemFonts();
    sFindFontRoots(withSystemFonts);
    std::vector<FontFile> files = sFindFontFiles(withSystemFonts);
    // Everything from this index on is a user file; FillTable splits the list here.
    const size_t firstUserFile = files.size();
    sUpdateFontNameListForTTE(files);
    sChooseDefaultFonts(files);
    FillTable(files, firstUserFile);
  });
  if (isFilled) {
    // The count is set by now, so questions asked from here on see the full table instead of
    // starting a search.
    InitializeFontClasses();
  } else {
    sResetEnvironment();  // the next question looks again
  }
}

// Adds to sEnvFontRootCount as it stands, so that must be 0 on entry or the array would overflow.
void QORFont::sFindFontRoots(bool withSystemFonts) {
  constexpr int maxRoots = 15;
  constexpr size_t maxLength = 1013;
  const std::string path = GetSearchPath(withSystemFonts);
  // The extra slot is for the library's own folder, which thus finds room even after 15 others.
  sEnvFontRoot = new std::string[maxRoots + 1];
  for (size_t begin = 0; begin < path.size() && sEnvFontRootCount < maxRoots;) {
    // Without a further ";" the piece runs to the end of the path. "/a;;/b" gives "/a", an empty
    // piece that is skipped, and "/b".
    const size_t end = std::min(path.find(';', begin), path.size());
    const std::string root = path.substr(begin, end - begin);
    // One overlong folder ends the whole search with an error, whether it exists or not.
    if (root.size() > maxLength) QORThrowFontError(FoEnPathTooLong, path.c_str());
    QORFileInfo info;
    // Folders that don't exist use up none of the 15 places.
    if (!root.empty() && QORGetFileInfo(root.c_str(), info) == 0) sEnvFontRoot[sEnvFontRootCount++] = root;
    begin = end + 1;
  }
  const std::string own = QORGetResourceDirectory();
  if (!own.empty()) sEnvFontRoot[sEnvFontRootCount++] = own + "/fonts";
  if (sEnvFontRootCount == 0) QORThrowFontError(FoInNotDefined);
}

std::vector<FontFile> QORFont::sFindFontFiles(bool withSystemFonts) {
  using Extensions = std::initializer_list<const char*>;
  static constexpr Extensions stroke = {"font", "FONT"}, trueType = {"ttf", "TTF"}, openType = {"otf", "OTF"};
  static constexpr Extensions collections = {"ttc", "TTC"};
  static constexpr Extensions postScript = {"pfb", "pfa", "ps", "PFB", "PFA", "PS", "cid", "CID"};
  const bool withTestFonts = sTestFont || IsSessionRecorded();
  std::vector<FontFile> files;
  const auto look = [&](const char* folder, Extensions extensions) {
    sLookForFilesFromGivenSubDirectory(files, folder, extensions);
  };

  look("Stroke", stroke);
  look("Fonts", trueType);
  look("TrueType", trueType);
  look("Fonts", openType);
  look("TrueType", openType);
  look("OpenType", openType);
  if (withTestFonts) look("ExtraFiles/OpenType", openType);
  // Collections are expanded from this index on, once their files are listed and before PostScript
  // files follow.
  const size_t firstCollection = files.size();
  look("Fonts", collections);
  if (withTestFonts) look("ExtraFiles/TrueTypeCollection", collections);
  sUpdateFontNameListForTTC(files, firstCollection);
  look("PostScript", postScript);
  if (withTestFonts) look("ExtraFiles/PostScript", postScript);
  // Where WinDir is set, it is already one of the font roots and its "Fonts" folder has been
  // searched above.
  if (withSystemFonts && !QORGetEnv("WinDir")) {
    const size_t firstOfSystem = files.size();
    AddSystemFonts(files);
    sUpdateFontNameListForTTC(files, firstOfSystem);
  }
  if (files.empty()) QORThrowFontError(FoInNoFont, "");
  return files;
}

void QORFont::sUpdateFontNameListForTTC(std::vector<FontFile>& files, size_t first) {
  // The count is taken before names are added, so the loop doesn't visit its own additions.
  const size_t count = files.size();
  for (size_t i = first; i < count; ++i) {
    if (!IsCollection(files[i].name)) continue;
    // Copies are needed: push_back may move the vector's storage and leave references into it
    // dangling.
    const std::string path = files[i].path;
    const std::string base = files[i].name.substr(0, files[i].name.size() - 4);
    const int fonts = GetEmbeddedFontCount(path);
    // "abc.ttc" with three fonts keeps its entry for the first and gains "abc_1.ttc" and
    // "abc_2.ttc", all with the same path. A file with one font gains nothing.
    for (int k = 1; k < fonts; ++k) files.push_back({base + "_" + std::to_string(k) + ".ttc", path});
  }
}

void QORFont::sUpdateFontNameListForTTE(std::vector<FontFile>& files) {
  std::vector<FontFile> userFiles;
  // Test runs and recorded sessions take simulated user files, so the machine's own stay out of
  // them.
  if (sTestFont || IsSessionRecorded()) {
    ListEudcFontsFromSimulation(userFiles);
  } else {
    ListEudcFonts(userFiles);
  }
  files.insert(files.end(), userFiles.begin(), userFiles.end());
}

DefaultFontFiles QORFont::sComputeDefaultFontName() {
  // Read once per process; a later change of the variable has no effect, even after
  // sResetEnvironment.
  static const bool isInternal =
      QORGetEnv("QOR_INTERNAL_FONTLINK") && strcmp(QORGetEnv("QOR_INTERNAL_FONTLINK"), "1") == 0;
  // Static because the registry keeps pointers to this name after the function has returned.
  static constexpr char internalFont[] = "Glyphor Regular.ttf";
  return isInternal ? DefaultFontFiles{internalFont, internalFont, internalFont, StrokeFontName}
                    : GetDefaultFontFilesForCodePage();
}

void QORFont::sChooseDefaultFonts(const std::vector<FontFile>& files) {
  const auto isInstalled = [&](const char* name) {
    return std::any_of(files.begin(), files.end(), [&](const FontFile& file) { return file.name == name; });
  };
  // The stroke font is required because every default below falls back to it.
  if (!isInstalled(StrokeFontName)) QORThrowFontError(FoInNoDefaultFont, "", StrokeFontName);
  // Answers the pointer it was given, not a copy, so the wanted names must live as long as the
  // registry uses them. Names are compared exactly, case included.
  const auto choose = [&](const char* name) { return isInstalled(name) ? name : StrokeFontName; };
  const DefaultFontFiles wanted = sComputeDefaultFontName();
  sDefaultFontName = choose(wanted.font);
  sDefaultVariablePitchFontName = choose(wanted.variablePitch);
  sDefaultFixedPitchFontName = choose(wanted.fixedPitch);
  sDefaultStrokeFontName = choose(wanted.stroke);
}

void QORFont::sLookForFilesFromGivenSubDirectory(std::vector<FontFile>& files, const char* subDirectory,
                                                 std::initializer_list<const char*> extensions) {
  const QORVizFontCriticalSection lock;
  const bool stroke = strcmp(subDirectory, "Stroke") == 0;
  // Holds the names of this call only. Roots are searched in order, so a file in an earlier root
  // hides one of the same name in a later root.
  std::set<std::string> listed;
  for (const char* const extension : extensions) {
    for (const std::string& root : sGetFontRoots()) {
      const std::string directory = root + "/" + subDirectory;
      for (const std::string& name : ListFontDirectory(directory, extension)) {
        if (name.starts_with('.') || !listed.insert(name).second) continue;
        const std::string path = directory + "/" + name;
        files.push_back({name, path});
        if (!stroke) continue;
        // Each stroke file also stands for its slanted form: "SSS2.font" adds "SSS2_Italic.font"
        // with the same path. The new name counts as listed, so a real file of that name found
        // later is passed over.
        std::string italic = name;
        if (const size_t at = italic.find(".font"); at != italic.npos) italic.erase(at, 5);
        italic += "_Italic.font";
        listed.insert(italic);
        files.push_back({italic, path});
      }
    }
  }
}

const char* QORFont::sGetDefaultFont() {
  const QORVizFontCriticalSection lock;
  sInitializeStaticData();
  // The name may already be chosen while the search still runs, or be left from one that failed;
  // the count keeps it from being handed out then.
  return sEnvFontCount < 1 ? nullptr : sDefaultFontName;
}

void QORFont::sGetDefaultFont(const char*& name, const char*& variablePitchName,
                              const char*& fixedPitchName) {
  // sGetDefaultFont takes the same lock again, so the lock must allow nesting. Holding it here
  // makes all three names come from one search.
  const QORVizFontCriticalSection lock;
  name = sGetDefaultFont();
  // The first name decides for all, so callers get either three names or three nulls.
  variablePitchName = name ? sDefaultVariablePitchFontName : nullptr;
  fixedPitchName = name ? sDefaultFixedPitchFontName : nullptr;
}

const char* QORFont::sGetDefaultStrokeFontName() {
  const QORVizFontCriticalSection lock;
  sInitializeStaticData();
  // This is "SSS2.font" when the stroke font wanted for this machine isn't installed.
  return sEnvFontCount < 1 ? nullptr : sDefaultStrokeFontName;
}
