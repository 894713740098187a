/*
 * Supplies the font files to try when a font lacks characters, and reads a text file that answers
 * for the system's font links in a recorded session. The list getters only hand out the shared
 * Lists, so InitFallbackFontLists has to run before they give anything. ReadSimulation parses the
 * session's file into pairs of key and data; the lookup by key and both EUDC simulation functions
 * build on it and read the file again at each call. The default fonts depend on the system's code
 * page alone.
 */
#include "fonts/QORFontLinks.h"

#include <cstring>
#include <string_view>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "System/QORSysHost.h"
#include "fonts/FontUtilities.h"
#include "fonts/QORFont.h"

namespace {

constexpr const char* UsualFonts[] = {"SEGOEUI.TTF",
                                      "ARIALUNI.TTF",
                                      "MEIRYO.TTC,Meiryo",
                                      "MSGOTHIC.TTC,MS UI Gothic",
                                      "MSJH.TTF",
                                      "MSYH.TTF",
                                      "MALGUN.TTF",
                                      "MINGLIU.TTC,PMingLiU",
                                      "SIMSUN.TTC,SimSun",
                                      "GULIM.TTC,Gulim",
                                      "NotoSansDevanagari-Regular.ttf"};
constexpr const char* FreeFonts[] = {"NotoSans-Regular.ttf",       "NotoSansJP-Regular.otf",
                                     "NotoSansSC-Regular.otf",     "NotoSansTC-Regular.otf",
                                     "NotoSansKR-Regular.otf",     "NotoSansThai-Regular.ttf",
                                     "NotoSansArabic-Regular.ttf", "NotoSansDevanagari-Regular.ttf"};
// What Linux distributions install for the same characters.
constexpr const char* SystemFonts[] = {"NotoSansCJK-Regular.ttc,Noto Sans CJK JP", "DejaVuSans.ttf",
                                       "NotoSansThai-Regular.ttf"};

struct Lists {
  QORListValQORUnicodeString system, recorded;
};
// Allocated once and never deleted, so the lists can still be used while other static objects are
// destroyed at exit.
Lists& TheLists() {
  static auto& lists = *new Lists;
  return lists;
}

template <size_t Count>
void Append(QORListValQORUnicodeString& list, const char* const (&names)[Count]) {
  for (const char* const name : names) list.Append(name);
}

// The session's file, beside which the fonts lie that it names.
std::string SimulationDirectory() {
  // A null from the environment has to become empty text, since a std::string must not be built
  // from null. With "/tmp/s" and "/" the result is "/tmp/s/"; with neither it is empty and the
  // file name stands alone.
  const char* const directory = QORGetEnv("BVK_TKZ_REC");
  const char* const slash = QORGetEnv("BVK_TKZ_SLASH");
  return std::string(directory ? directory : "") + (slash ? slash : "");
}
std::string SimulationFile() {
  return SimulationDirectory() + "FontLinkingRegistrySimulationTTE";
}

struct SimulationEntry {
  std::string key, data;
};

// "KeyName", the words of the key, "Data", the words of the data, and so on.
std::vector<SimulationEntry> ReadSimulation(const char* path) {
  // Example: "KeyName Segoe UI Data a.ttf b.ttf KeyName X" gives one entry, key "Segoe UI" and
  // data "a.ttf b.ttf " with the blank at its end. X is dropped because no Data follows. A file
  // that can't be read gives no entries.
  std::string content;
  if (!path || !ReadFontText(path, content)) return {};
  constexpr std::string_view blanks = " \t\r\n\v\f";
  const std::string_view text = content;
  std::vector<SimulationEntry> entries;
  enum { Outside, Key, Data } where = Outside;
  std::string separator;  // behind the last word of the data: it belongs to it unless the file ends
  // In an empty or blank text this is npos, which is larger than any size, so the loop doesn't
  // start.
  size_t begin = text.find_first_not_of(blanks);
  while (begin < text.size()) {
    const size_t end = std::min(text.find_first_of(blanks, begin), text.size());
    const std::string_view word = text.substr(begin, end - begin);
    begin = std::min(text.find_first_not_of(blanks, end), text.size());
    // Done before the word is examined, so the blank in front of a closing KeyName or Data still
    // goes into the entry. Callers that need a bare name strip line feeds afterwards.
    if (where == Data) entries.back().data += separator;
    // Within a key the word KeyName is an ordinary part of it. A second Data, however, ends the
    // data, and the words after it are ignored until the next KeyName.
    if (word == "KeyName" && where != Key) {
      entries.emplace_back();
      where = Key;
    } else if (word == "Data") {
      where = where == Key ? Data : Outside;
      // Otherwise the separator left from the previous entry would be put in front of this entry's
      // first word.
      separator.clear();
    } else if (where == Key) {
      if (!entries.back().key.empty()) entries.back().key += ' ';
      entries.back().key += word;
    } else if (where == Data) {
      entries.back().data += word;
      // Of several blanks in a row only the first is kept. At the end of the text substr gives an
      // empty string, as a start equal to the size is allowed.
      separator = std::string(text.substr(end, 1));
    }
  }
  if (where == Key) entries.pop_back();  // without data
  return entries;
}

// Strips line feeds at both ends only; those inside, and other blanks, stay.
std::string WithoutLineFeeds(std::string_view text) {
  while (text.starts_with('\n')) text.remove_prefix(1);
  while (text.ends_with('\n')) text.remove_suffix(1);
  return std::string(text);
}

}  // namespace

void InitFallbackFontLists() {
  // Read once per process: changing the variable later has no effect on further calls.
  static const bool freeOnly = QORGetEnv("DisableWPFonts");
  Lists& lists = TheLists();
  // Emptied first, so that a repeated call doesn't enter the names twice.
  lists.system.RemoveAll();
  lists.recorded.RemoveAll();
  if (freeOnly) {
    Append(lists.system, FreeFonts);
  } else {
    Append(lists.system, UsualFonts);
  }
  Append(lists.system, SystemFonts);
  if (IsSessionRecorded()) Append(lists.recorded, FreeFonts);
}

QORListValQORUnicodeString GetFontLinkList(const QORUnicodeString&) {
  return TheLists().system;
}

QORListValQORUnicodeString GetRecordReplayFallbackFonts() {
  return TheLists().recorded;
}

// This system links no fonts and has no files with the user's characters: the lists above serve.
HRESULT ReadSystemFontLinks(const QORUnicodeString&, QORUnicodeString& links) {
  // Cleared in spite of the failure, so that no old value of the caller passes for a link.
  links = {};
  return E_FAIL;
}

void ReadEudcFontSettings(const QORUnicodeString&, QORListValQORUnicodeString&) {}

void ListEudcFonts(std::vector<FontFile>&) {}

// The first entry with this key wins. An unreadable file and an unknown key both give an empty
// text, which the caller can't tell apart.
QORUnicodeString ReadFontLinkData(const QORUnicodeString& key, const char* path) {
  for (const SimulationEntry& entry : ReadSimulation(path)) {
    if (key == entry.key.c_str()) return entry.data.c_str();
  }
  return {};
}

void ReadEudcFontSimulation(const QORUnicodeString& faceName, QORListValQORUnicodeString& files) {
  const std::string path = SimulationFile();
  // Mode 0 asks only whether the file exists. Without it nothing is appended, not even EUDC.TTE.
  if (QORFileAccess(path.c_str(), 0) != 0) return;
  files.Append(WithoutLineFeeds(ReadFontLinkData(faceName, path.c_str()).ConvertToChar()).c_str());
  files.Append("EUDC.TTE");
}

void ListEudcFontsFromSimulation(std::vector<FontFile>& files) {
  // Replaces the contents of the vector, whereas ReadEudcFontSimulation appends to its list.
  files.clear();
  for (const SimulationEntry& entry : ReadSimulation(SimulationFile().c_str())) {
    // The file may come with a document: it names fonts beside itself only.
    const QORUnicodeString name = QORGetPlainName(WithoutLineFeeds(entry.data).c_str());
    if (!name.IsEmpty())
      files.push_back({name.ConvertToChar(), SimulationDirectory() + name.ConvertToChar()});
  }
}

DefaultFontFiles GetDefaultFontFilesForCodePage() {
  const auto all = [](const char* name) { return DefaultFontFiles{name, name, name, name}; };
  // The cases are Windows code pages, such as 932 for Japanese. The four names stand in the order
  // of DefaultFontFiles: font, variable pitch, fixed pitch, stroke. 1250 and 1251 differ from the
  // default only in the third, where they use Swiss.pfb instead of Monos.pfb. The names are
  // literals, so nobody has to free them.
  switch (QORGetSystemCodePage()) {
    case 1250:
    case 1251:
      return {"Swiss.pfb", "Swiss.pfb", "Swiss.pfb", "SSS2.font"};
    case 1253:
    case 1254:
    case 1255:
    case 1256:
    case 1257:
      return all("SSS4.font");
    case 932:
      return all("KANJ.font");
    case 936:
      return all("SICH.font");
    case 949:
      return all("KOHG.font");
    case 950:
      return all("TRCH.font");
    default:
      return {"Swiss.pfb", "Swiss.pfb", "Monos.pfb", "SSS2.font"};
  }
}
