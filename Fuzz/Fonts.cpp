// Fonts, of which a text is shown.

#include "PostScriptFonts.h"
#include "Readers.h"
#include "TestFont.h"
#include "fonts/QOR2DGeomText.h"
#include "fonts/QORFontMetrics.h"
#include "support/FontEnvironment.h"

namespace {

using Bytes = std::vector<std::string>;

// Takes one font through layout, box, drawing, metrics, names and style. It counts as accepted
// when polylines of the text are there at the end; the other results are not looked at.
bool Show(QORFont* font) {
  if (!font) return false;
  // A and V are a kerned pair in the OpenType font, e is followed by a combining accent, and O is
  // composed of two other glyphs in the Type 1 font.
  const QORUnicodeString text = "AVe\u0301 _O";
  constexpr int alwaysKerned = 1, anyVersion = 21000;
  constexpr float origin[2] = {};
  QOR2DGeomTextAttributeSet attributes;
  QOR2DGeomTextBoundingBox box;
  QORFont::sComputeGeomAttributeSet(attributes, origin, text, 10, 0, 3, 1, font, 0, 0, 0, 1, 0, alwaysKerned,
                                    anyVersion);
  // Attributes and box are computed before the drawing, which takes both.
  font->Compute2DGeomTextBoundingBox(text, attributes, box);
  for (const int mode : {0, 2})
    font->Show2DText(mode, nullptr, text.GetLengthInChar(), text.ConvertToUCChar(), attributes, box);
  QORFontMetrics metrics;
  font->GetFontMetrics(metrics);
  // The widths are an array that is left to the caller.
  delete[] metrics.widths;
  QORFontNames names;
  font->GetFontNames(names);
  font->GetFontStyle();
  return QORFont::s2DTextPolylines.polylineCount > 0;
}

// By their names.
bool ShowFirst(std::initializer_list<std::pair<const char*, std::string_view>> files) {
  // Lives until Show has returned, so the files are there as long as the font is used.
  const FontEnvironment environment;
  for (const auto& [path, content] : files) environment.Write(path, std::string(content));
  // After the files are written and before the font is asked for, so that the lookup starts from
  // the new files.
  QORFont::sResetEnvironment();
  const std::string path = files.begin()->first;
  // Only the first file is asked for, without its folder: "Fonts/Any.ttf" becomes "Any.ttf".
  // Without a slash, npos + 1 is 0 and the whole path stays. The list must not be empty.
  return Show(QORFont::sGetFont(path.substr(path.find('/') + 1).c_str(), 21000, false));
}

bool ReadStrokeFont(std::string_view text) {
  return ShowFirst({{"Stroke/Any.font", text}});
}

// TrueType and OpenType files, and collections of them.

TestFont MakeOpenTypeFont() {
  constexpr auto numbers = TestFont::Numbers;
  TestFont font;
  // The numbers that Add answers are used in the composed glyph and in both kerning tables, so A
  // and V come first.
  const int a = font.Add(u'A', TestFont::Triangle());
  const int v = font.Add(u'V', TestFont::Draw({{{0, 0}, {5, 9, false}, {9, 0}}, {{2, 1}, {3, 2}, {4, 1}}}));
  // In a composed TrueType glyph, 8 says that a scale follows, and 0x2000 with its 14 binary
  // places is 0.5: V stands at half its size beside A.
  font.Add(u'e', TestFont::Compose({{a, 0, 0}, {v, 10, 0, 8, numbers({0x2000})}}));
  font.Add(u'\u0301', TestFont::Triangle(), 0);
  font.Add(u'_', "");
  font.SetFamily("Any");
  constexpr int single = 1, pair = 2, placementAndAdvance = 5, advance = 4;
  // The length of 20 bytes is 14 of header and 6 for the one pair, A before V, moved together by
  // 50.
  font.tables["kern"] = numbers({0, 1, 0, 20, 1, 1, 0, 0, 0, a, v, -50});
  // Offsets count bytes from the start of each subtable, with two bytes a number. In the first,
  // the list of glyphs comes after five numbers, at 10. In the second, the pairs come after six,
  // at 12, and the list of glyphs three later, at 18. Whoever adds a number must move them.
  font.tables["GPOS"] =
      TestFont::Positioning({{"kern", single, numbers({1, 10, placementAndAdvance, -1, -2, 1, 1, a})},
                             {"kern", pair, numbers({1, 18, advance, 0, 1, 12, 1, v, -100, 1, 1, a})}});
  return font;
}

Bytes WriteOpenTypeFonts() {
  TestFont programs = MakeOpenTypeFont();
  const std::string square = "\x8B\x8B\x15\x9F\x06\x9F\x07\x77\x06\x0E";
  programs.tables["CFF "] =
      TestFont::Programs({square}, {"\x0E", square, "\x20\x1D", square, square, square});
  return {MakeOpenTypeFont().Build(), programs.Build(),
          TestFont::BuildCollection({MakeOpenTypeFont(), MakeOpenTypeFont()})};
}

bool ReadOpenTypeFont(std::string_view file) {
  // A collection begins with its own tag and gets the file ending that belongs to it. An input
  // shorter than the tag goes as a single font.
  return ShowFirst({{file.starts_with("ttcf") ? "Fonts/Any.ttc" : "Fonts/Any.ttf", file}});
}

// Type 1 fonts come without encryption, and their metrics follow them. Fonts with numbered glyphs need a map,
// and maps need such a font.

constexpr std::string_view PrivatePart = "currentfile eexec\n", Metrics = "StartFontMetrics";
// Codes 0041 to 0056 become glyphs from 1 on: A is 1 and V is 0x56 - 0x41 + 1 = 22, beyond the
// four glyphs of MakeNumberedFont. The underscore is 3.
constexpr char MapOfGlyphs[] =
    "%!PS-Adobe-3.0 Resource-CMap\n/CMapName /Test-H def\n/CIDSystemInfo 3 dict dup begin\n"
    "  /Registry (Adobe) def\n  /Ordering (Test1) def\n  /Supplement 4 def\nend def\n"
    "1 begincodespacerange\n  <0000> <ffff>\nendcodespacerange\n1 begincidrange\n<0041> <0056> "
    "1\nendcidrange\n"
    "1 begincidchar\n<005f> 3\nendcidchar\nendcmap\n";
// Draws two sides itself, takes the third from subroutine 0 and closes the path. Each font that
// uses it must therefore define that subroutine.
constexpr char Square[] = "0 500 hsbw 0 0 rmoveto 10 hlineto 10 vlineto 0 callsubr closepath endchar";

std::string MakeNumberedFont() {
  TestCIDFont font;
  font.parts = {{"0.001 0 0 0.001 0 0", {"-10 hlineto return"}}};
  font.glyphs.assign(4, {0, Square});
  return font.Make();
}

Bytes WritePostScriptFonts() {
  TestType1Font font;
  // With lenIV -1 the glyph programs are neither encrypted nor preceded by random bytes, so a
  // changed byte reaches their interpreter as it is.
  std::string text = "/BlueValues [-15 0 500 510] def\n/lenIV -1 def\n/Subrs 1 array\n";
  // The length stands before RD and must match the bytes after the one blank, since programs are
  // binary and can contain anything.
  const auto add = [&](const std::string& start, const std::string& code, const char* end) {
    text += start + ' ' + std::to_string(code.size()) + " RD " + code + end;
  };
  add("dup 0", AssembleCharString("-10 hlineto return"), "NP\n");
  // Room for four: the three squares and O.
  text += "ND\n2 index /CharStrings 4 dict dup begin\n";
  for (const char* const name : {"/A", "/V", "/underscore"}) add(name, AssembleCharString(Square), "ND\n");
  // Puts the glyph of code 86, V, as an accent 5 above that of code 65, A, so both must be in the
  // font.
  add("/O", AssembleCharString("0 500 hsbw 0 0 5 65 86 seac"), "ND\n");
  font.glyphs = {{"A", Square}, {"V", Square}};
  return {font.header + std::string(PrivatePart) + text + "end end\n" + font.MakeMetrics(),
          MakeNumberedFont(), MapOfGlyphs};
}

bool ReadPostScriptFont(std::string_view file) {
  // Only a Type 1 seed has this mark. It is cut there into header, private part and metrics.
  if (const size_t end = file.find(PrivatePart); end != file.npos) {
    TestType1Font font;
    font.header = file.substr(0, end);
    file.remove_prefix(end + PrivatePart.size());
    // Without metrics, find answers npos and the whole rest is the private part.
    const size_t metrics = std::min(file.find(Metrics), file.size());
    // Swaps the private text for that of the input, so it must be set before MakeSegments is
    // called.
    font.damage = [&](std::string& text) { text = file.substr(0, metrics); };
    return ShowFirst(
        {{"PostScript/Any.pfb", font.MakeSegments()}, {"PostScript/Any.afm", file.substr(metrics)}});
  }
  // A map is tried with a font that is known to be whole, and below, a font with a fixed map: the
  // changed bytes are in one of the two only.
  if (file.find("begincodespacerange") != file.npos)
    return ShowFirst({{"PostScript/Any.cid", MakeNumberedFont()}, {"PostScript/Any.cmap", file}});
  return ShowFirst({{"PostScript/Any.cid", file}, {"PostScript/Any.cmap", MapOfGlyphs}});
}

// Building this table is what enters its lines. The common list is a static inside GetAll, made at
// its first use, so the order in which sources are initialized doesn't matter.
const Readers readers = {
    {"strokes", [] { return Bytes{PlainStrokeFont}; }, ReadStrokeFont},
    {"opentype", WriteOpenTypeFonts, ReadOpenTypeFont},
    {"postscript", WritePostScriptFonts, ReadPostScriptFont},
};

}  // namespace
