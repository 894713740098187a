// The two forms of Type 1 font files.

#include "fonts/QORFontResourceError.h"
#include "outlines/PostScriptText.h"
#include "outlines/QORType1Font.h"

namespace {

constexpr std::string_view PrivateStart = "currentfile eexec";

enum SegmentType { TextSegment = 1, BinarySegment = 2, EndSegment = 3 };

// Takes the next segment off a file; its end has no data.
SegmentType TakeSegment(const std::string& path, std::string_view& rest, std::string_view& data) {
  constexpr unsigned char mark = 0x80;
  const auto byte = [&](size_t i) { return static_cast<unsigned char>(rest[i]); };
  // A file that stops without an end segment fails here, so the loop in sReadPFBPrivateText can't
  // run on.
  if (rest.empty() || byte(0) != mark) QORThrowFontError(FoInNo80hexacode, path.c_str());
  const int type = rest.size() > 1 ? byte(1) : 0;
  if (type < TextSegment || type > EndSegment) QORThrowFontError(FoInInvalidSegmentType, path.c_str());
  data = {};
  // An end segment is only the mark and the type; no length follows, so it is answered before the
  // size is looked at.
  if (type == EndSegment) return EndSegment;
  constexpr size_t headSize = 6;
  if (rest.size() < headSize) QORThrowFontError(FoInInvalidSegment, path.c_str());
  // The lowest byte comes first: 10 27 00 00 is 0x2710, or 10000. The top byte is shifted
  // unsigned, since 0x80 and above would reach the sign bit of an int.
  const uint32_t size = byte(2) | byte(3) << 8 | byte(4) << 16 | uint32_t{byte(5)} << 24;
  rest.remove_prefix(headSize);
  if (size > rest.size()) QORThrowFontError(FoInInvalidSegment, path.c_str());
  data = rest.substr(0, size);
  rest.remove_prefix(size);
  return static_cast<SegmentType>(type);
}

// Works in place and keeps the length. The leading filler bytes stay in the text, which doesn't
// matter to readers that search for their keys.
void DecryptPrivateText(std::string& text) {
  uint16_t key = 55665;
  auto* const bytes = reinterpret_cast<unsigned char*>(text.data());
  QORPostScriptFont::sDecrypt(key, bytes, bytes, text.size());
}

// Where a line starts with these words.
size_t FindLine(std::string_view text, std::string_view start) {
  for (size_t at = text.find(start); at != text.npos; at = text.find(start, at + 1)) {
    if (at == 0 || text[at - 1] == '\n' || text[at - 1] == '\r') return at;
  }
  return text.npos;
}

std::string_view FromHere(std::string_view text, size_t at) {
  // Without a line end, npos - at is still no less than what is left, and substr cuts it to the
  // end.
  return at == text.npos ? std::string_view() : text.substr(at, text.find_first_of("\r\n", at) - at);
}

// The encoding that starts here in a header.
bool ReadEncoding(std::string_view header, size_t start, QORType1Font::Encoding& encoding) {
  if (start == header.npos) return false;
  std::string_view rest = header.substr(start), line;
  TakeLine(rest, line);
  if (line.find("StandardEncoding") != line.npos) {
    for (int code = 0; code < 256; ++code) {
      const std::string_view name = GetStandardEncodingName(static_cast<unsigned char>(code));
      if (!name.empty()) encoding.emplace(name, code);
    }
    return true;
  }
  // False makes AddGlyph give up the related TrueType face.
  if (line.find("array") == line.npos) return false;
  TakeLine(rest, line);  // fills the array with ".notdef"
  while (TakeLine(rest, line) && !line.starts_with("readonly")) {
    TakeWord(line);  // "dup"
    const int code = ToInteger(TakeWord(line));
    // A line such as "dup 65 /A put" gives 65 under "A"; the slash counts as a separator here. A
    // name given twice keeps the later code.
    const std::string_view name = TakeWord(line, " /");
    if (!name.empty()) encoding.insert_or_assign(std::string(name), static_cast<unsigned char>(code));
  }
  return true;
}

}  // namespace

std::string QORType1Font::sLoadPFBHeader(const std::string& path, std::string_view file) {
  std::string_view data;
  TakeSegment(path, file, data);
  return std::string(data);
}

std::string QORType1Font::sLoadFileItselfHeader(std::string_view file) {
  // Without the start of a private part, npos makes the whole file the header; reading the private
  // text throws later.
  return std::string(file.substr(0, FindLine(file, PrivateStart)));
}

std::string_view QORType1Font::sReadPFBTextItem(std::string_view header, std::string_view key) {
  return FromHere(header, header.find(std::string("/").append(key)));
}

std::string_view QORType1Font::sReadAsciiTextItem(std::string_view header, std::string_view key) {
  return FromHere(header, FindLine(header, std::string("/").append(key)));
}

std::string QORType1Font::sReadPFBPrivateText(const std::string& path, std::string_view file) {
  std::string text;
  std::string_view data;
  for (SegmentType type; (type = TakeSegment(path, file, data)) != EndSegment;) {
    // The cipher's key runs on from byte to byte, so the binary segments are joined first and
    // decrypted as one. Text segments, such as the zeros at the end, stay out.
    if (type == BinarySegment) text += data;
  }
  DecryptPrivateText(text);
  return text;
}

std::string QORType1Font::sReadAsciiPrivateText(const std::string& path, std::string_view file) {
  const size_t start = FindLine(file, PrivateStart);
  if (start == file.npos) QORThrowFontError(FoInNoEexec, path.c_str());
  const auto getDigit = [](char c) {
    if (c >= '0' && c <= '9') return c - '0';
    const char lower = static_cast<char>(c | 0x20);
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
  };
  std::string text;
  int high = -1;
  for (const char c : file.substr(start + PrivateStart.size())) {
    const int digit = getDigit(c);
    // Line breaks and blanks are passed over, even between the two digits of a byte: "D", a line
    // break and "9" give 0xD9. A digit left over at the end is dropped.
    if (digit < 0) continue;
    if (high < 0) {
      high = digit;
    } else {
      text += static_cast<char>(high << 4 | digit);
      high = -1;
    }
  }
  DecryptPrivateText(text);
  return text;
}

bool QORType1Font::sReadPFBTextEncoding(std::string_view header, Encoding& encoding) {
  return ReadEncoding(header, header.find("/Encoding"), encoding);
}

bool QORType1Font::sReadAsciiTextEncoding(std::string_view header, Encoding& encoding) {
  return ReadEncoding(header, FindLine(header, "/Encoding"), encoding);
}
