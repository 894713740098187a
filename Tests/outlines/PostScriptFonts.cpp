/*
 * Builds small Type 1 and CID-keyed fonts in memory, as strings that hold a whole font file or its
 * metrics. Charstrings go from a readable listing to bytes in AssembleCharString, are encrypted
 * one by one, and are then laid into the font. For Type 1 fonts MakePrivateText encrypts the whole
 * private part once more, and MakeSegments and MakePlainText wrap those bytes in binary segments
 * or in hex digits. The CID font skips the second encryption and finds its charstrings through a
 * map of offsets.
 */
#include "PostScriptFonts.h"

#include <map>
#include <sstream>

namespace {

constexpr uint16_t PrivateKey = 55665, CharStringKey = 4330;

// Each cipher byte feeds the next key. The four letters of "seed" are the lead bytes that a reader
// drops after decryption, which is what /lenIV 4 in the CID font announces. With PrivateKey,
// 0xD971, the first byte is 0x73 ^ 0xD9 = 0xAA.
std::string Encrypt(const std::string& plain, uint16_t key) {
  std::string cipher;
  for (const char c : "seed" + plain) {
    const auto byte = static_cast<unsigned char>(static_cast<unsigned char>(c) ^ key >> 8);
    cipher += static_cast<char>(byte);
    // The sum must be unsigned: (255 + 65535) * 52845 is about 3.48 billion, too much for an int.
    // The cast keeps the low 16 bits.
    key = static_cast<uint16_t>((byte + uint32_t{key}) * 52845 + 22719);
  }
  return cipher;
}

std::string EncryptCharString(const std::string& text) {
  return Encrypt(AssembleCharString(text), CharStringKey);
}

std::string MakeSegment(int type, const std::string& data) {
  std::string segment{'\x80', static_cast<char>(type)};
  // The lowest byte goes first: a length of 300 becomes 2C 01 00 00.
  for (int shift = 0; shift < 32; shift += 8) segment += static_cast<char>(data.size() >> shift);
  return segment + data;
}

// The highest byte goes first, so BigEndian(300, 3) gives 00 01 2C. Bits that do not fit into the
// size are dropped silently.
std::string BigEndian(size_t value, int size) {
  std::string bytes;
  while (size-- > 0) bytes += static_cast<char>(value >> 8 * size);
  return bytes;
}

}  // namespace

std::string AssembleCharString(const std::string& text) {
  static const std::map<std::string, std::string> operators = {
      {"hstem", "\x01"},       {"vstem", "\x03"},
      {"vmoveto", "\x04"},     {"rlineto", "\x05"},
      {"hlineto", "\x06"},     {"vlineto", "\x07"},
      {"rrcurveto", "\x08"},   {"closepath", "\x09"},
      {"callsubr", "\x0A"},    {"return", "\x0B"},
      {"hsbw", "\x0D"},        {"endchar", "\x0E"},
      {"rmoveto", "\x15"},     {"hmoveto", "\x16"},
      {"vhcurveto", "\x1E"},   {"hvcurveto", "\x1F"},
      {"seac", "\x0C\x06"},    {"sbw", "\x0C\x07"},
      {"div", "\x0C\x0C"},     {"callothersubr", "\x0C\x10"},
      {"pop", "\x0C\x11"},     {"setcurrentpoint", "\x0C\x21"},
      {"nonsense", "\x0C\x63"}};
  std::string code;
  std::istringstream words(text);
  for (std::string word; words >> word;) {
    const auto found = operators.find(word);
    if (found != operators.end()) {
      code += found->second;
    } else {
      // A number takes five bytes whatever its value: 100 becomes FF 00 00 00 64. A misspelt
      // operator also ends up here, and std::stoi throws.
      code += '\xFF' + BigEndian(static_cast<uint32_t>(std::stoi(word)), 4);
    }
  }
  return code;
}

std::string TestType1Font::MakePrivateText() const {
  std::ostringstream text;
  text << "dup /Private 8 dict dup begin\n" << privateValues << "/Subrs " << subroutines.size() << " array\n";
  for (size_t i = 0; i < subroutines.size(); ++i) {
    const std::string code = EncryptCharString(subroutines[i]);
    text << "dup " << i << ' ' << code.size() << " RD " << code << "NP\n";
  }
  text << "ND\n2 index /CharStrings " << glyphs.size() << " dict dup begin\n";
  for (const TestGlyph& glyph : glyphs) {
    // This takes the bytes in code, not charString, so a test can set bytes that no listing would
    // give.
    const std::string code = Encrypt(glyph.code, CharStringKey);
    text << '/' << glyph.name << ' ' << code.size() << " RD " << code << "ND\n";
  }
  text << "end end readonly put\nmark currentfile closefile\n";
  std::string plain = text.str();
  // The charstrings are already encrypted here, but the text around them is still plain. The
  // lengths written above do not follow a change made now.
  damage(plain);
  return Encrypt(plain, PrivateKey);
}

std::string TestType1Font::MakeSegments() const {
  return MakeSegment(1, "%!PS-AdobeFont-1.0: Test\n" + header + "currentfile eexec\n") +
         MakeSegment(2, MakePrivateText()) + MakeSegment(1, "cleartomark\n") + "\x80\x03";
}

std::string TestType1Font::MakePlainText() const {
  std::string text = "%!PS-AdobeFont-1.0: Test\n" + header + "currentfile eexec\n";
  int column = 0;
  for (const char byte : MakePrivateText()) {
    constexpr char digits[] = "0123456789abcdef";
    // Without the cast a negative char would give a negative index; & 15 needs none.
    text += digits[static_cast<unsigned char>(byte) >> 4];
    text += digits[byte & 15];
    if (++column % 31 == 0) text += '\n';
  }
  return text;
}

std::string TestType1Font::MakeMetrics() const {
  std::string text = "StartFontMetrics 3.0\nStartCharMetrics " + std::to_string(glyphs.size()) + "\n";
  for (const TestGlyph& glyph : glyphs) text += "C -1 ; WX 500 ; N " + glyph.name + " ; B 0 0 500 510 ;\n";
  return text + "EndCharMetrics\nEndFontMetrics\n";
}

std::string TestCIDFont::Make() const {
  // Map of the glyphs, then of each part's subroutines, then all code.
  constexpr int partSize = 1, offsetSize = 3;
  // Offsets count from the start of the map, so its full size must be known before the first is
  // written. Two glyphs and one part with one subroutine take 3 * 4 + 2 * 3 = 18 bytes, so the
  // first charstring starts at 18.
  size_t mapSize = (glyphs.size() + 1) * (partSize + offsetSize);
  std::vector<size_t> subroutineMaps;
  for (const Part& part : parts) {
    subroutineMaps.push_back(mapSize);
    mapSize += (part.subroutines.size() + 1) * offsetSize;
  }
  std::string map, code;
  for (const auto& [part, charString] : glyphs) {
    map += BigEndian(static_cast<size_t>(part), partSize) + BigEndian(mapSize + code.size(), offsetSize);
    // An empty charstring adds no code, so its offset equals the next one and its length is zero.
    if (!charString.empty()) code += EncryptCharString(charString);
  }
  // A length is the distance to the next offset, so the last glyph needs one more entry, as do the
  // subroutines of each part.
  map += BigEndian(0, partSize) + BigEndian(mapSize + code.size(), offsetSize);
  std::ostringstream text;
  text << "%!PS-Adobe-3.0 Resource-CIDFont\n/CIDInit /ProcSet findresource begin\n20 dict begin\n"
          "/CIDFontName /TestMincho def\n/CIDFontType 0 def\n/CIDSystemInfo 3 dict dup begin\n"
          "  /Registry (Adobe) def\n  /Ordering (Test1) def\n  /Supplement 0 def\nend def\n"
          "/FontBBox [0 -100 1000 900] def\n/CIDMapOffset 0 def\n/FDBytes "
       << partSize << " def\n/GDBytes " << offsetSize << " def\n/CIDCount " << glyphs.size()
       << " def\n/FDArray " << parts.size() << " array\n";
  for (size_t i = 0; i < parts.size(); ++i) {
    text << "dup " << i << "\n%ADOBeginFontDict\n14 dict begin\n/FontName /TestMincho-" << i
         << " def\n/FontType 1 def\n/FontMatrix [" << parts[i].matrix
         << "] def\n/PaintType 0 def\n%ADOBeginPrivateDict\n/Private 18 dict dup begin\n/SubrMapOffset "
         << subroutineMaps[i] << " def\n/SDBytes " << offsetSize << " def\n/SubrCount "
         << parts[i].subroutines.size()
         << " def\n/lenIV 4 def\nend def\ncurrentdict end\n%ADOEndFontDict\nput\n";
    for (const std::string& subroutine : parts[i].subroutines) {
      map += BigEndian(mapSize + code.size(), offsetSize);
      code += EncryptCharString(subroutine);
    }
    map += BigEndian(mapSize + code.size(), offsetSize);
  }
  text << "def\ncurrentdict end\n(Binary) " << map.size() + code.size() << " StartData " << map << code;
  return text.str();
}
