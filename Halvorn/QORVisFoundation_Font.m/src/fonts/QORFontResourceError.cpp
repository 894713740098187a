/*
 * Holds the texts of the font errors and turns them, while compiling, into the split form of
 * QORErrDsc. A message passes through Compile, which parts its characters from its parameters.
 * Table keeps the results, and Descriptions points into them and adds the number and the key.
 * GetErrorTable then hands out the finished table, so nothing here parses a message at run time.
 * The position of a message decides its error number, which ties the array to QORFontErrorNumber
 * in the header.
 */
#include "fonts/QORFontResourceError.h"

#include <iterator>

QORImplementClass(QORFontResourceError, QORResourceError);

namespace {

// One error as it is written by hand. A percent or number sign in either text starts a parameter
// and must be followed by a single digit; Compile has no escape for a literal one.
struct Message {
  // Goes into the described entry unchanged; neither it nor its spelling takes part in finding the
  // number, which comes from the position alone.
  const char* key;
  const char* shortText;
  const char* longText;
};

// In the order of QORFontErrorNumber. %1 and %2 stand for the text parameters, #1 and #2 for the numbers.
constexpr Message Messages[] = {
    {"FoInNotDefined", "$QORFontPath environment variable not defined",
     "$QORFontPath environment variable not defined. You cannot use fonts."},
    {"FoInDirNotExist", "The %1 directory does not exist, Fonts cannot be used",
     "The %1 directory described in the QORFontPath shell variable does not exist"},
    {"FoInNotADir", "The %1 path does not refer to a directory",
     "The %1 path does not correspond to a directory"},
    {"FoInSubDirNotExist", "The %1 sub-directory does not exist,fonts cannot be used",
     "The %1 directory does not exist, fonts cannot be used"},
    {"FoInNoFont", "There is no font in the environment", "There is no font in the %1 font environment"},
    {"FoInNoDefaultFont", "The default font is not present in the font environment",
     "The default font, %2, is not present in the %1 font environment"},
    {"FoInNotExist", "Font %1 does not exist", "Font %1 does not exist in the $QORFontPath environment"},
    {"FoInNotReadable", "%1 font cannot be read",
     "%1 font cannot be read, the read access are probably not sufficient"},
    {"FoInTooBig", "Font index too big: #1, limited to #2", "Font index too big: #1, limited to #2"},
    {"FoInUnknown", "The font index #1 does not correspond to a known Type 1 font",
     "The font index #1 does not correspond to a known Type 1 font"},
    {"FoInNoDefaultChar", "No default character in the %1 font",
     "The %1 font does not contain any 005F default character"},
    {"FoInNoFontName", "No FontName in %1 Type 1 font", "The /FontName card is missing in %1 Type 1 font"},
    {"FoInNoEexec", "currentfile eexec does not exist in %1 Type 1 font",
     "The currentfile eexec instruction does not exist in %1 Type 1 font"},
    {"FoInNoCompressedData", "no compressed data in %1 Type 1 font",
     "The encrypted part of %1 Type 1 font is missing"},
    {"FoInInvalidSegmentType", "invalid segment type in compressed %1 Type 1 font",
     "an invalid segment type was found in %1 compressed binary Type 1 font"},
    {"FoInInvalidSegment", "invalid segment in compressed %1 Type 1 font",
     "an invalid segment was found in %1 compressed binary Type 1 font"},
    {"FoInNo80hexacode", "missing 80 hexa code in compressed %1 Type 1 font",
     "missing 80 hexa code in %1 compressed binary Type 1 font"},
    {"FoInType1FontReading", "an error occured during reading %1 Type 1 font",
     "a problem occured during reading %1 compressed binary Type 1 font"},
    {"FoInBadFontName", "bad FontName in %1 Type 1 font", "The /FontName card in %1 Type 1 font is bad"},
    {"FoInBadMSMenuName", "bad MSMenuName in %1 Type 1 font", "The MSMenuName card in %1 Type 1 font is bad"},
    {"FoInBadFullName", "bad FullName in %1 Type 1 font", "The /FullName card in %1 Type 1 font is bad"},
    {"FoInBadFamilyName", "bad FamilyName in %1 Type 1 font",
     "The /FamilyName card in %1 Type 1 font is bad"},
    {"FoInBadWeight", "bad Weight in %1 Type 1 font", "The /Weight card in %1 Type 1 font is bad"},
    {"FoInDupMissing", "In the %1 Type 1 font, the #1 Subr has no dup instruction",
     "In the %1 Type 1 font, the #1 Subr has no dup instruction"},
    {"FoInBlueValuesMissing", "The %1 Type 1 font has no BlueValues",
     "The /BlueValues card is missing in %1 Type 1 font"},
    {"FoInCharStringsMissing", "The %1 Type 1 font has no CharStrings instruction",
     "%1 Type 1 font has no CharStrings instruction"},
    {"FoInSubrRDMissing", "In the %1 Type 1 font, the #1 Subr has no RD instruction",
     "In the %1 Type 1 font, the #1 Subr has no RD instruction"},
    {"FoInCharRDMissing", "In the %1 Type 1 font, the #1 Char has no RD instruction",
     "In the %1 Type 1 font, the #1 Character has no RD instruction"},
    {"FoInBadSubr2Count", "In the %1 Type 1 font, the %2 Char has a bad Subr2 count",
     "In the %1 Type 1 font, the %2 character has a bad Subr2 call count"},
    {"FoInBadPushPopFlow", "In the %1 Type 1 font, %2 Char has a bad Push/Pop flow",
     "In the %1 Type 1 font, the %2 character has a bad Push/Pop flow"},
    {"FoInUnknownCommand", "In the %1 Type 1 font, %2 Char, #1 command unknown",
     "In the %1 Type 1 font, the %2 character has a bad command code: #1"},
    {"FoInBuildCharStackFull", "In %1 Type 1 font, %2 Char, BuildChar stack full",
     "In the %1 Type 1 font, the %2 character, the BuildChar operand stack is full"},
    {"FoInDefaultCharUndefined", "In the %1 Type 1 font, .notdef char is undefined",
     "In the %1 Type 1 font, the .notdef Character (default) is undefined"},
    {"FoInType1UnknownChar", "In the %1 Type 1 font, the %2 Char is unknown",
     "In the %1 Type 1 font, the %2 character is not described"},
    {"FoInCharStringsIncomplete", "Incomplete CharStrings in the %1 Type 1 font",
     "CharStrings descriptions count inferior to the announced count"},
    {"FoInBadSubrIndex", "In the %1 Type 1 font,the #1 Subr has a bad index",
     "In the %1 Type 1 font,the #1 Subr has a bad index"},
    {"FoInOtherSubrOperandCount", "Bad other subr description in the %1 Type 1 font",
     "In the %1 Type 1 font, %2 character, bad other subr operand count"},
    {"FoInOtherSubrUnknown", "Unknown other subr call in the %1 Type 1 font",
     "In the %1 Type 1 font, %2 character, the #1 other subr is unknown"},
    {"FoInUnknownSeacCode", "In the %1 Type 1 font,%2 character has a bad seac code",
     "In the %1 Type 1 font, %2 character, a bad seac code was found"},
    {"FoInUnknownSeacGlyph", "In %1 Type 1 font,%2 character has a bad seac glyph",
     "In the %1 Type 1 font, %2 character, a bad seac glyph was found"},
    {"FoInPgmCounterStackFull", "In %1 Type 1 font, %2 Char, pgm counter stack full",
     "In the %1 Type 1 font, the %2 character, the program counter stack is full"},
    {"FoInBadSubrIndexRef", "In the %1 Type 1 font,%2 Char, is a bad Subr index",
     "In the %1 Type 1 font, %2 Char, there is a bad Subr index reference"},
    {"FoInUnknownSubr", "In the %1 Type 1 font,%2 Char, a Subr is unknown",
     "In the %1 Type 1 font, %2 Char, the #1 Subr referenced in not described"},
    {"FoInInvalidClosePath", "In the %1 Type 1 font, %2 Char, invalid closepath",
     "In the %1 Type 1 font, the %2 character closes a path that it did not open"},
    {"FoInNotImplEnc", "The font Encoding is not yet implemented",
     "%1 font Encoding not yet implemented. A low-quality rendering will be used on NT."},
    {"FoEnPathTooLong", "One of the paths of the $QORFontPath variable is too long",
     "One of the paths of the $QORFontPath variable: %1 , is too long"},
    {"FoSxIncompFont", "the %1 font is not complete", "the %1 font is not complete, line #1"},
    {"FoSxEncoding", "Bad encoding in the %1 font", "Bad encoding in the %1 font, line #1"},
    {"FoSxIncompGrid", "Grid not complete in the %1 font", "Grid not complete in the %1 font, line #1"},
    {"FoSxWidthLarge", "Grid width too large in the %1 font",
     "Grid width is too large in the %1 font, line #1"},
    {"FoSxTopLarge", "Grid top line too large in the %1 font",
     "Grid top line is too large in the %1 font, line #1"},
    {"FoSxDollar", "Bad character line #1 for character description",
     "Syntax error in the %1 font, line #1:bad beginning character"},
    {"FoSxCodeLength", "Bad code length line #1 for character description",
     "Syntax error in the %1 font, line #1: bad code length"},
    {"FoSxHexaCode", "Bad hexa code line #1 for character description",
     "Syntax error in the %1 font, line #1: bad hexa code"},
    {"FoSxVarDescr", "Bad box description line #1 for character description",
     "Syntax error in the %1 font, line #1: bad box description (variable)"},
    {"FoSxInteger", "%2: Bad deplacement description line #1 for char. descr.",
     "syntax error: %2 in the %1 font, line #1: not an integer"},
    {"FoSxPartialPair", "Syntax error for character in the %1 font, line #1",
     "a deplacement pair is not complete at line #1"},
    {"FoSxOutOfRange", "Syntax error for character in the %1 font, line #1",
     "a coordinate: #2 is out of range at line #1"},
    {"FoSx128000", "Syntax error for character in the %1 font, line #1",
     "line #1: X value of 128 must be followed by nil Y value"},
    {"FoSxTooMany", "Syntax error for character in the %1 font, line #1",
     "line #1, too many pairs for character description"},
    {"FoSxWrong128", "Syntax error for character in the %1 font, line #1",
     "line #1, there are two (128,0) pairs following each other"},
    {"FoFileDoesNotExist", "The %1 PostScript related TrueType file does not exist",
     "There is no %1 file in one of the QORFontPath directories"},
    {"FoInTTFNotReadable", "%1 PostScript Related TrueType file cannot be read",
     "%1 file cannot be read, the read access are probably not sufficient"},
    {"FoInTTFInvalidName", "invalid name: %1 in %2 file",
     "the name: %1 in the %2 PostScript Related TrueType file is invalid"},
    {"FoInTTFMissing", "In %1 file,#1 line , the TrueType FullName is missing",
     "In the %1 file,#1 line , the TrueType FullName is missing"},
    {"FoInTTFInvalidFullName", "invalid name: %1 in %2 file",
     "the name: %1 in the %2 PostScript Related TrueType file is invalid"},
    {"FoInTTFEOLMissing", "In %1 file,#1 line , the End Of Line is missing",
     "In the %1 file,#1 line , the End Of Line (\n) is missing"},
    {"FoInBadCIDHeader", "In %1 CID font, the header is not complete",
     "In the %1 font, incomplete CIDMapOffset,FDBytes,GDBytes,CIDCount or FDArray"},
    {"FoInNoCMAPFile", "The %1 CIDFont file has no associated CMAP file",
     "Among environment CMAP file, there is not any with the same collection"},
    {"FoSxCMAPCode", "invalid hexa code in %1 CMAP file: %2", "invalid hexa code in %1 CMAP file: %2"},
    {"FoImbeddedNotFound", "The font embedded in %1 was not found",
     "The font that %1 refers to is not embedded in it"},
    {"FoAFMFileNotExist", "the %1 file does not exist",
     "the %1 file does not exist. It is necessary for CID fonts"},
    {"FoInFileInvalid", "Font %1 file is actually a folder",
     "Font %1 file is a folder. It will not be processed"},
};
constexpr int Count = std::size(Messages);
// Stops the build when an error is added to the enumeration or to the array alone. It compares
// counts, not names: two swapped messages would pass and each would be reported under the other's
// number, so the order stays in the hands of whoever edits the lists.
static_assert(Count == FoInFileInvalid - FoInNotDefined + 1);

// The characters of a text without its parameters, and how to put both together.
struct Text {
  // Must hold a message without its parameters. A longer one writes past the end during constant
  // evaluation, which is a compile error and not an overrun at run time. The same holds for too
  // many codes.
  char characters[120] = {};
  // The number of codes in use, not of characters.
  int32_t count = 0;
  // Has the size of the target's array, so that Fill can copy any count that fitted here.
  uint8_t codes[sizeof(QORErrText::codes)] = {};
};

// Splits a message into plain characters and codes that say how to weave the parameters back in. A
// code above 0x80 means that many characters come next; 0x30 plus a digit is a text parameter,
// 0x10 plus a digit a number. "Font %1 does not exist" keeps the 20 characters "Font  does not
// exist" and gets the codes 0x85, 0x31 and 0x8F: 5 characters, text parameter 1, 15 characters.
constexpr Text Compile(const char* message) {
  Text text;
  int length = 0;
  int run = 0;
  const auto endRun = [&] {
    // An empty run writes no code, so a message may begin with a parameter, as "%1 font cannot be
    // read" does, or have two in a row.
    if (run) text.codes[text.count++] = static_cast<uint8_t>(0x80 + run);
    run = 0;
  };
  for (const char* c = message; *c; ++c) {
    if (*c == '%' || *c == '#') {
      // The characters before the parameter have to be counted first, since the codes are in
      // reading order.
      endRun();
      const int kind = *c == '%' ? 0x30 : 0x10;
      // Steps on to the digit here, and the loop then steps past it, so the digit doesn't end up
      // among the characters. "#2" gives 0x10 + 2 = 0x12.
      text.codes[text.count++] = static_cast<uint8_t>(kind + *++c - '0');
      continue;
    }
    text.characters[length++] = *c;
    // 127 is the longest run that fits: 0x80 + 127 is 0xFF, and one more would wrap to 0 in a
    // byte.
    if (++run == 127) endRun();
  }
  // Without this the characters after the last parameter would have no code, and a message without
  // parameters would have none at all.
  endRun();
  return text;
}

// The split texts of all errors, two for each: the short one of error i is at 2 * i, the long one
// at 2 * i + 1. FoInNotExist, at position 6, has 12 and 13. Descriptions relies on the same
// layout.
struct Table {
  Text texts[2 * Count];

  constexpr Table() {
    for (int i = 0; i < Count; ++i) {
      texts[2 * i] = Compile(Messages[i].shortText);
      texts[2 * i + 1] = Compile(Messages[i].longText);
    }
  }
};
// Needs static storage and has to come before Described, whose entries keep pointers to the
// characters in here.
constexpr Table Compiled;

// The table in the form that QORError's interface asks for, with the entries in ascending order of
// their numbers.
struct Descriptions {
  QORErrDsc entries[Count] = {};

  constexpr Descriptions() {
    for (int i = 0; i < Count; ++i) {
      // The numbers follow from the positions: entry 0 is 0x20001, and FoInNotExist at position 6
      // is 0x20007.
      entries[i].number = FoInNotDefined + i;
      entries[i].key = Messages[i].key;
      Fill(entries[i].shortText, Compiled.texts[2 * i]);
      Fill(entries[i].longText, Compiled.texts[2 * i + 1]);
    }
  }

  // Copies the codes but only refers to the characters, so the source must live as long as the
  // target. That is why texts are taken from Compiled and never from a temporary Text.
  static constexpr void Fill(QORErrText& to, const Text& from) {
    to.characters = from.characters;
    to.count = from.count;
    // Codes past the count stay zero from the initialization of entries.
    for (int i = 0; i < from.count; ++i) to.codes[i] = from.codes[i];
  }
};
constexpr Descriptions Described;

}  // namespace

// Makes the copy with the class's own type, so that code that knows just a QORError doesn't cut it
// down to the base class. The copy is made with new and is separate from the original.
QORError* QORFontResourceError::CloneSelf() const {
  return new QORFontResourceError(*this);
}

// Gives the whole table, whatever the number of this error is. The entries are constants with
// static storage: the pointer stays valid, and the caller must not free it.
void QORFontResourceError::GetErrorTable(int& count, const QORErrDsc*& first) const {
  count = Count;
  first = Described.entries;
}
