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
#include "System/QORRecord.h"
#include "System/QORSettingRepository.h"
#include "fonts/FontFormats.h"
#include "fonts/QOR2DGeomText.h"
#include "fonts/QORFont.h"
#include "fonts/QORFontLinks.h"
#include "fonts/QORFontMapManager.h"
#include "fonts/QORFontResourceError.h"
#include "fonts/QORVizFontCriticalSection.h"

constinit EnvFontGeneralInformationType* QORFont::sEnvFontGenInfo = nullptr;
constinit int QORFont::sEnvFontCount = -1;
constinit int QORFont::sEnvIncludingTTEFontCount = 0;
constinit int QORFont::_numProxyFontsInEnv = 0;
constinit QORFont* QORFont::sDefaultStrokeFont = nullptr;
constinit double QORFont::sApplicativePixelHeight[2] = {};
constinit int16_t QORFont::sTextFill = 1;
constinit double QORFont::sTextQual = 0.01;
constinit bool QORFont::sTestFont = false;
constinit bool QORFont::sTTFR17 = false;

namespace {

constexpr char StrokeFontName[] = "SSS2.font";

struct Environment {
  std::vector<std::string> roots;
  std::string defaultFont, variablePitchFont, fixedPitchFont, strokeFont;
};
Environment& TheEnvironment() {
  static auto& environment = *new Environment;
  return environment;
}

bool IsRecordingOrReplaying() {
  const QORRecord* const record = QORRecord::GetMain();
  return record && (record->IsCapture() || record->IsReplay());
}

void ReadSwitches() {
  QORFont::sTestFont |= QORGetEnv("QOR_TEST_FONT") != nullptr;
  QORFont::sTTFR17 |= QORGetEnv("QOR_TTF_R17") != nullptr;

  const std::string fill = QORGetEnv("QORTextFill") ? QORGetEnv("QORTextFill") : "";
  QORFont::sTextFill = fill != "false" && fill != "FALSE" && fill != "False";
  if (const char* const quality = QORGetEnv("QORTextQual")) {
    const QORNumericLocaleC locale;
    const double value = atof(quality);
    if (value > 0 && value < 1) QORFont::sTextQual = std::max(value, 0.001);
  }
}

bool UsesSystemFonts() {
  int use = QORGetEnv("DisableSystemFonts") == nullptr;
  if (const QORSettingRepository* const settings = QORSettingRepository::GetRepository("FrameGeneral")) {
    settings->ReadSetting("SystemFonts", &use);
  }
  return use != 0;
}

void FindRoots(std::vector<std::string>& roots, bool withSystemFonts) {
  constexpr size_t maxRoots = 15, maxLength = 1013;
  std::string path;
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
  roots.clear();
  for (size_t begin = 0; begin < path.size() && roots.size() < maxRoots;) {
    const size_t end = std::min(path.find(';', begin), path.size());
    const std::string root = path.substr(begin, end - begin);
    if (root.size() > maxLength) QORThrowFontError(FoEnPathTooLong, path.c_str());
    QORFileInfo info;
    if (!root.empty() && QORGetFileInfo(root.c_str(), info) == 0) roots.push_back(root);
    begin = end + 1;
  }
  // The fonts that come with the library stand behind all others.
  const std::string own = QORGetResourceDirectory();
  if (!own.empty()) roots.push_back(own + "/fonts");
  if (roots.empty()) QORThrowFontError(FoInNotDefined);
}

bool IsCollection(const std::string& name) {
  return HasFileExtension(name.c_str(), "ttc") || HasFileExtension(name.c_str(), "TTC");
}

// A collection's own name stands for its first font; the others get names with numbers.
void UpdateFontNameListForTTC(std::vector<FontFile>& files, size_t first) {
  const size_t count = files.size();
  for (size_t i = first; i < count; ++i) {
    if (!IsCollection(files[i].name)) continue;
    const std::string path = files[i].path;
    const std::string base = files[i].name.substr(0, files[i].name.size() - 4);
    const int fonts = GetEmbeddedFontCount(path);
    for (int k = 1; k < fonts; ++k) files.push_back({base + "_" + std::to_string(k) + ".ttc", path});
  }
}

void FindFontsBelowRoots(std::vector<FontFile>& files) {
  using Extensions = std::initializer_list<const char*>;
  static constexpr Extensions stroke = {"font", "FONT"}, trueType = {"ttf", "TTF"}, openType = {"otf", "OTF"};
  static constexpr Extensions collections = {"ttc", "TTC"};
  static constexpr Extensions postScript = {"pfb", "pfa", "ps", "PFB", "PFA", "PS", "cid", "CID"};
  const bool testFonts = QORFont::sTestFont || IsRecordingOrReplaying();
  const auto look = QORFont::sLookForFilesFromGivenSubDirectory;

  look(files, "Stroke", stroke);
  look(files, "Fonts", trueType);
  look(files, "TrueType", trueType);
  look(files, "Fonts", openType);
  look(files, "TrueType", openType);
  look(files, "OpenType", openType);
  if (testFonts) look(files, "ExtraFiles/OpenType", openType);
  const size_t firstCollection = files.size();
  look(files, "Fonts", collections);
  if (testFonts) look(files, "ExtraFiles/TrueTypeCollection", collections);
  UpdateFontNameListForTTC(files, firstCollection);
  look(files, "PostScript", postScript);
  if (testFonts) look(files, "ExtraFiles/PostScript", postScript);
}

// The system's fonts lie in folders of its own choice. They come in the same order of kinds.
void FindSystemFonts(std::vector<FontFile>& files) {
  const std::vector<QORUnicodeString> installed = QORScreenFont::GetInstalledFiles();
  const size_t first = files.size();
  for (const char* const extension : {"ttf", "otf", "ttc", "pfb", "pfa", "ps", "cid"}) {
    std::string capitals = extension;
    for (char& c : capitals) c = static_cast<char>(c - 'a' + 'A');
    for (const QORUnicodeString& path : installed) {
      const char* const text = path.ConvertToChar();
      if (!HasFileExtension(text, extension) && !HasFileExtension(text, capitals.c_str())) continue;
      const char* const separator = strrchr(text, '/');
      files.push_back({separator ? separator + 1 : text, text});
    }
  }
  UpdateFontNameListForTTC(files, first);
}

void ChooseDefaultFonts(const std::vector<FontFile>& files, Environment& environment) {
  static const bool internal =
      QORGetEnv("QOR_INTERNAL_FONTLINK") && strcmp(QORGetEnv("QOR_INTERNAL_FONTLINK"), "1") == 0;
  constexpr char internalFont[] = "Glyphor Regular.ttf";
  const DefaultFontFiles wanted =
      internal ? DefaultFontFiles{internalFont, internalFont, internalFont, StrokeFontName}
               : GetDefaultFontFilesForCodePage();
  const auto choose = [&](std::string& chosen, const char* name) {
    const bool found =
        std::any_of(files.begin(), files.end(), [&](const FontFile& file) { return file.name == name; });
    chosen = found ? name : StrokeFontName;
    return found;
  };
  if (!choose(environment.strokeFont, StrokeFontName)) {
    QORThrowFontError(FoInNoDefaultFont, "", StrokeFontName);
  }
  choose(environment.defaultFont, wanted.font);
  choose(environment.variablePitchFont, wanted.variablePitch);
  choose(environment.fixedPitchFont, wanted.fixedPitch);
  choose(environment.strokeFont, wanted.stroke);
}

int16_t TypeOf(const char* name) {
  const auto has = [&](std::initializer_list<const char*> extensions) {
    return std::any_of(extensions.begin(), extensions.end(),
                       [&](const char* extension) { return HasFileExtension(name, extension); });
  };
  if (has({"font", "FONT"})) return QORFontTypeStroke;
  if (has({"otf", "OTF"})) return QORFontTypeOpenType;
  if (has({"ttf", "TTF", "ttc", "TTC", "tte", "TTE"})) return QORFontTypeTrueType;
  if (has({"cid", "CID"})) return QORFontTypeCID;
  return QORFontTypePostScript;
}

EnvFontGeneralInformationType MakeEntry(const FontFile& file) {
  EnvFontGeneralInformationType entry;
  entry.fontName = file.name;
  entry.fontPath = file.path;
  entry.fileExtension = file.name.substr(file.name.rfind('.') + 1);
  entry.characterSet = "Undef";
  entry.fontType = TypeOf(file.name.c_str());
  if (IsCollection(file.name)) entry.faceOffset = GetEmbeddedFontOffset(file.name, file.path);
  return entry;
}

// Entries for fonts that documents expect and this machine replaces.
std::vector<EnvFontGeneralInformationType> MakeProxies(
    const std::vector<EnvFontGeneralInformationType>& fonts) {
  QORFontMapManager& map = QORFontMapManager::sGetFontMapManager();
  map.ForgetFontFiles();
  std::map<QORUnicodeString, const EnvFontGeneralInformationType*> substitutes;
  for (const EnvFontGeneralInformationType& font : fonts) {
    QORUnicodeString name = font.fontName.c_str();
    map.MarkFontFilePresent(name);
    if (!map.IsSubstituteFontFile(name)) continue;
    name.ToLower();
    substitutes.emplace(name, &font);
  }
  std::vector<EnvFontGeneralInformationType> proxies;
  for (const QORUnicodeString& missing : map.ListMissingFontFiles()) {
    const auto substitute = substitutes.find(map.GetSubstituteFontFile(missing));
    if (substitute == substitutes.end()) continue;
    EnvFontGeneralInformationType entry = MakeEntry({missing.ConvertToChar(), ""});
    entry.fontPath = substitute->second->fontPath;
    entry.characterSet.clear();
    entry.fontType = QORFontTypeTrueType;
    proxies.push_back(std::move(entry));
  }
  return proxies;
}

void FillTable(const std::vector<FontFile>& files, const std::vector<FontFile>& userFiles) {
  std::vector<EnvFontGeneralInformationType> fonts, userFonts;
  for (const FontFile& file : files) fonts.push_back(MakeEntry(file));
  for (const FontFile& file : userFiles) userFonts.push_back(MakeEntry(file));
  std::vector<EnvFontGeneralInformationType> proxies = MakeProxies(fonts);

  const size_t count = fonts.size() + proxies.size() + userFonts.size();
  auto* const table = new EnvFontGeneralInformationType[count];
  auto* end = std::move(fonts.begin(), fonts.end(), table);
  end = std::move(proxies.begin(), proxies.end(), end);
  std::move(userFonts.begin(), userFonts.end(), end);
  QORFont::sEnvFontGenInfo = table;
  QORFont::sEnvFontCount = static_cast<int>(count - userFonts.size());
  QORFont::sEnvIncludingTTEFontCount = static_cast<int>(count);
  QORFont::_numProxyFontsInEnv = static_cast<int>(proxies.size());
}

}  // namespace

void QORFont::sInitializeStaticData() {
  if (sEnvFontCount != -1) return;
  // An empty registry, also after a failure: only a reset looks for fonts again.
  sEnvFontCount = 0;
  Environment& environment = TheEnvironment();
  try {
    InitFallbackFontLists();
    ReadSwitches();
    const bool systemFonts = UsesSystemFonts();
    FindRoots(environment.roots, systemFonts);
    std::vector<FontFile> files, userFiles;
    FindFontsBelowRoots(files);
    if (systemFonts && !QORGetEnv("WinDir")) FindSystemFonts(files);
    if (files.empty()) QORThrowFontError(FoInNoFont, "");
    (sTestFont || IsRecordingOrReplaying() ? ListEudcFontsFromSimulation : ListEudcFonts)(userFiles);
    ChooseDefaultFonts(files, environment);
    FillTable(files, userFiles);
  } catch (const QORError_var& error) {
    if (error->IsAKindOf(QORFontResourceError::ClassName())) sSendErrorMessage("QORFont", error.Get());
    return;
  }
  InitializeFontClasses();
}

void QORFont::sLookForFilesFromGivenSubDirectory(std::vector<FontFile>& files, const char* subDirectory,
                                                 std::initializer_list<const char*> extensions) {
  const QORVizFontCriticalSection lock;
  const bool stroke = strcmp(subDirectory, "Stroke") == 0;
  std::set<std::string> listed;
  for (const char* const extension : extensions) {
    for (const std::string& root : TheEnvironment().roots) {
      const std::string directory = root + "/" + subDirectory;
      for (const std::string& name : ListFontDirectory(directory, extension)) {
        if (name.starts_with('.') || !listed.insert(name).second) continue;
        const std::string path = directory + "/" + name;
        files.push_back({name, path});
        if (!stroke) continue;
        std::string italic = name;
        if (const size_t at = italic.find(".font"); at != italic.npos) italic.erase(at, 5);
        italic += "_Italic.font";
        listed.insert(italic);
        files.push_back({italic, path});
      }
    }
  }
}

const std::vector<std::string>& QORFont::sGetFontRoots() {
  return TheEnvironment().roots;
}

const char* QORFont::sGetDefaultFont() {
  const QORVizFontCriticalSection lock;
  sInitializeStaticData();
  return sEnvFontCount < 1 ? nullptr : TheEnvironment().defaultFont.c_str();
}

void QORFont::sGetDefaultFont(const char*& name, const char*& variablePitchName,
                              const char*& fixedPitchName) {
  const QORVizFontCriticalSection lock;
  name = sGetDefaultFont();
  variablePitchName = name ? TheEnvironment().variablePitchFont.c_str() : nullptr;
  fixedPitchName = name ? TheEnvironment().fixedPitchFont.c_str() : nullptr;
}

const char* QORFont::sGetDefaultStrokeFontName() {
  const QORVizFontCriticalSection lock;
  sInitializeStaticData();
  return sEnvFontCount < 1 ? nullptr : TheEnvironment().strokeFont.c_str();
}
