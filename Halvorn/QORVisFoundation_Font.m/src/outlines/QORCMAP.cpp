/*
 * Translates between 16-bit character codes and CIDs with tables read from CMap files. Building
 * the list reads just the headers of the files found; the ranges follow when sFind first picks a
 * file for a collection, and the map then stays in that file's entry. The static functions share
 * this one list, so it has to be built before a search, and resetting it deletes the maps that
 * sFind handed out. Font errors are caught for each file or map, so that a damaged one doesn't
 * stop the others.
 */
#include "outlines/QORCMAP.h"

#include <algorithm>

#include "System/QORGetEnv.h"
#include "fonts/FontUtilities.h"
#include "fonts/QORFontReport.h"
#include "outlines/PostScriptText.h"

// The supplement stays -1 when the header names none, so such a file loses against one with
// supplement 0. The map is null until sFind needs it.
struct QORCMAP::File {
  std::string path, name, registry, ordering;
  int supplement = -1;
  std::unique_ptr<QORCMAP> map;
};

namespace {

std::string_view GetParentheses(std::string_view text, std::string_view key) {
  std::string_view value;
  if (const size_t at = text.find(key); at != text.npos) FindBetween(text.substr(at), '(', ')', value);
  return value;
}

// Takes the next word off the line, so that a second call gets the end of a range. "<8140>" gives
// 0x8140; a word that doesn't start with a hexadecimal digit, or is too big for 64 bits, is an
// error.
uint64_t ReadCode(const std::string& path, std::string_view& rest) {
  const std::string_view word = TakeWord(rest, "<> \t");
  uint64_t code = 0;
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), code, 16);
  if (error != std::errc() || end == word.data()) {
    QORThrowFontError(FoSxCMAPCode, path.c_str(), std::string(word).c_str());
  }
  return code;
}

}  // namespace

std::vector<QORCMAP::File>& QORCMAP::GetFiles() {
  // The list itself is never destroyed, so it stays usable while other static objects are
  // destroyed at exit.
  static auto& files = *new std::vector<File>;
  return files;
}

void QORCMAP::sResetCMapTable() {
  GetFiles().clear();
}

void QORCMAP::sBuildCMapTable() {
  // Without this a second call would list the files twice.
  sResetCMapTable();
  std::vector<FontFile> found;
  const auto look = [&](const char* folder) {
    QORFont::sLookForFilesFromGivenSubDirectory(found, folder, {"cmap", "CMAP"});
  };
  look("PostScript");
  if (IsSessionRecorded() || QORGetEnv("QOR_Test_Font")) look("ExtraFiles/PostScript");
  for (const FontFile& file : found) {
    // The entry stays even if the header can't be read; what is missing keeps its default.
    File& entry = GetFiles().emplace_back();
    entry.path = file.path;
    CatchFontErrors([&] { ParseCMapHeader(ReadCMapText(true, file.path), entry); });
  }
}

std::string QORCMAP::ReadCMapText(bool headerOnly, const std::string& path) {
  std::string text;
  if (!ReadFontText(path, text)) QORThrowFontError(FoInNotReadable, path.c_str());
  // For a missing word find gives npos, at which erase would throw; the minimum makes it the end
  // of the text, and nothing is cut.
  const auto endAt = [&](const char* word) { text.erase(std::min(text.find(word), text.size())); };
  if (headerOnly) {
    // Each cut works on what the last one left, so the text ends at whichever of these words comes
    // first.
    for (const char* const word : {"begincodespacerange", "beginnotdefrange", "begincidrange"}) endAt(word);
  }
  endAt("endcmap");
  return text;
}

void QORCMAP::ParseCMapHeader(std::string_view header, File& file) {
  std::string_view value;
  if (FindValue(header, "/CMapName", value)) file.name = TakeWord(value, "/ ");
  file.registry = GetParentheses(header, "/Registry");
  file.ordering = GetParentheses(header, "/Ordering");
  // Of several dictionaries the last one has the supplement.
  constexpr std::string_view supplement = "/Supplement";
  const size_t at = header.rfind(supplement);
  if (at != header.npos) file.supplement = ToInteger(header.substr(at + supplement.size()));
}

const QORCMAP* QORCMAP::sFind(std::string_view registry, std::string_view ordering) {
  File* newest = nullptr;
  for (File& file : GetFiles()) {
    if (file.registry != registry || file.ordering != ordering) continue;
    // With equal supplements the file found first stays.
    if (!newest || file.supplement > newest->supplement) newest = &file;
  }
  // The constructor catches font errors, so an incomplete map is kept too and its file isn't read
  // again at each request.
  if (newest && !newest->map) newest->map.reset(new QORCMAP(*newest));
  return newest ? newest->map.get() : nullptr;
}

QORCMAP::QORCMAP(const File& file) {
  CatchFontErrors([&] {
    const std::string text = ReadCMapText(false, file.path);
    // What it has in common with another map, whose name stands before "usecmap".
    const size_t use = text.find("usecmap");
    // Without code space ranges the second find gives npos, the largest value, and "usecmap"
    // counts as well.
    if (use != text.npos && use < text.find("begincodespacerange")) {
      std::string_view line = std::string_view(text).substr(0, use);
      // On the first line there is no line break to find; npos + 1 is then 0 and nothing is
      // removed.
      line.remove_prefix(line.find_last_of("\r\n") + 1);
      const std::string_view parent = TakeWord(line, "/ ");
      for (const File& other : GetFiles()) {
        if (other.name != parent || parent.empty()) continue;
        ParseRanges(other.path, ReadCMapText(false, other.path));
        break;
      }
    }
    ParseRanges(file.path, text);
  });
}

// Goes line by line and remembers the kind of section it is in; lines outside, such as those of
// notdef ranges, are passed over. A line inside has to begin with a code, otherwise ReadCode ends
// the reading and what was stored before remains.
void QORCMAP::ParseRanges(const std::string& path, std::string_view text) {
  enum { Other, Ranges, Characters } section = Other;
  std::string_view line;
  while (TakeLine(text, line)) {
    const auto has = [&](std::string_view word) { return line.find(word) != line.npos; };
    if (has("begincidrange")) {
      section = Ranges;
    } else if (has("begincidchar")) {
      section = Characters;
    } else if (has("endcid")) {
      section = Other;
    } else if (section != Other) {
      // "<8140> <817e> 633" gives first 0x8140, last 0x817e and CID 633. The line of a single
      // character has one code, which serves as both ends.
      const uint64_t first = ReadCode(path, line), last = section == Ranges ? ReadCode(path, line) : first;
      const int cid = ToInteger(TakeWord(line, "> "));
      // Texts have no longer codes; their last two bytes would hide other characters.
      if (first > UINT16_MAX || last > UINT16_MAX || cid < 0 || cid > UINT16_MAX) continue;
      const auto high = [](uint64_t code) { return static_cast<unsigned char>(code >> 8); };
      const auto low = [](uint64_t code) { return static_cast<unsigned char>(code); };
      if (section == Characters) {
        _characters.push_back({static_cast<char16_t>(first), cid});
      } else if (high(first) <= high(last) && low(first) <= low(last)) {
        // Both bytes have to ascend, which keeps GetWidth at 1 or more; CIDToCode divides by it.
        _ranges.push_back({high(first), high(last), low(first), low(last), cid});
      }
    }
  }
}

bool QORCMAP::CodeToCID(char16_t code, int& cid) const {
  const int high = code >> 8, low = code & 0xFF;
  for (const Range& range : _ranges) {
    if (high < range.highFirst || high > range.highLast || low < range.lowFirst || low > range.lowLast)
      continue;
    // Each high byte adds a full row of low bytes. With high bytes 0x81 to 0x82, low bytes 0x40 to
    // 0x7E and CID 633 a row has 63 codes, so 0x8241 gives 633 + 1 * 63 + 1 = 697.
    cid = range.cid + (high - range.highFirst) * range.GetWidth() + low - range.lowFirst;
    return true;
  }
  const auto found = std::find_if(_characters.begin(), _characters.end(),
                                  [&](const Character& character) { return character.code == code; });
  // The caller's cid is left as it was.
  if (found == _characters.end()) return false;
  cid = found->cid;
  return true;
}

bool QORCMAP::CIDToCode(int cid, char16_t& code) const {
  for (const Range& range : _ranges) {
    const int width = range.GetWidth(), count = (range.highLast - range.highFirst + 1) * width;
    const int64_t offset = int64_t{cid} - range.cid;
    if (offset < 0 || offset >= count) continue;
    // The reverse of CodeToCID: in the same range CID 697 has offset 64, which is row 1 and column
    // 1, and so gives 0x8241.
    code = static_cast<char16_t>((range.highFirst + offset / width) << 8 | (range.lowFirst + offset % width));
    return true;
  }
  const auto found = std::find_if(_characters.begin(), _characters.end(),
                                  [&](const Character& character) { return character.cid == cid; });
  if (found == _characters.end()) return false;
  code = found->code;
  return true;
}
