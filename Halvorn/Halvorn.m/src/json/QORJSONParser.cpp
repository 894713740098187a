/*
 * Turns a JSON text into a flat vector of tokens and answers questions about it. Parse sets up an
 * empty root token and lets a Reader fill it, with ReadValue and ReadChildren calling each other
 * for nested values. Tokens point to their first child and next sibling by index, and to names and
 * texts by offset in one pool, because both containers may move as they grow. Parsing another text
 * replaces both, so earlier indices and text pointers end there.
 */
#include "json/QORJSONParser.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

#include "geometry/QOR3x3Matrix.h"

// One pass over a text. Nothing moves beyond its end.
class QORJSONParser::Reader {
 public:
  Reader(QORJSONParser& parser, const char* text) : _tokens(parser._tokens), _pool(parser._pool), _at(text) {}

  // Into the last token.
  void ReadValue(int depth) {
    SkipBlanks();
    // ReadChildren adds tokens and may thereby move this one, so the reference is used only in
    // branches that add none.
    Token& token = _tokens.back();
    if (*_at == '"') {
      token.type = QORJSONString;
      token.payload = ReadString();
    } else if (IsDigit(*_at) || *_at == '-') {
      ReadNumber(token);
    } else if (Take("{")) {
      ReadChildren(QORJSONObjectToken, "}", depth + 1);
    } else if (Take("[")) {
      ReadChildren(QORJSONArrayToken, "]", depth + 1);
    } else {
      // Without a match the place stays: in [x] the element becomes QORJSONNone, and ReadChildren
      // then meets the x and notes the error.
      token.type = Take("true")    ? QORJSONTrue
                   : Take("false") ? QORJSONFalse
                   : Take("null")  ? QORJSONNull
                                   : QORJSONNone;
    }
  }

  bool hasErrors = false;
  bool isTooDeep = false;

 private:
  // Each level costs stack, as ReadValue and ReadChildren recurse. The root's own brackets are
  // level 1.
  static constexpr int MaxDepth = 512;

  static bool IsDigit(char c) { return c >= '0' && c <= '9'; }

  // Moves only past a full match. strncmp stops at the terminator, so a word cut off by the end
  // does not match.
  bool Take(std::string_view word) {
    if (std::strncmp(_at, word.data(), word.size()) != 0) return false;
    _at += word.size();
    return true;
  }

  void SkipToEnd() { _at += std::strlen(_at); }

  // With comments, and with all that is not ASCII.
  void SkipBlanks() {
    while (*_at) {
      if (static_cast<signed char>(*_at) <= ' ') {
        ++_at;
      } else if (Take("//")) {
        _at += std::strcspn(_at, "\n");
      } else if (Take("/*")) {
        const char* const end = std::strstr(_at - 1, "*/");
        _at = end ? end + 2 : _at + std::strlen(_at);
      } else {
        return;
      }
    }
  }

  void ReadChildren(QORJSONTokenType type, const char* closing, int depth) {
    // An index, because the tokens added below may move the vector's storage.
    const uint32_t parent = static_cast<uint32_t>(_tokens.size()) - 1;
    _tokens[parent].type = type;
    _tokens[parent].payload = None;
    if (depth > MaxDepth) {
      isTooDeep = true;
      // At the end of the text the open levels find neither comma nor bracket, so they all return.
      return SkipToEnd();
    }
    SkipBlanks();
    if (Take(closing)) return;
    uint32_t previous = None;
    do {
      // The first child goes into the parent's payload, a later one into its sibling's next: for
      // [5,6], token 0 has payload 1 and token 1 has next 2.
      const uint32_t child = static_cast<uint32_t>(_tokens.size());
      _tokens.emplace_back();
      (previous == None ? _tokens[parent].payload : _tokens[previous].next) = child;
      previous = child;
      // Name and value share the token just added, so the name comes first, before the value can
      // add children behind it.
      if (type == QORJSONObjectToken && !ReadName()) return;
      ReadValue(depth);
      SkipBlanks();
    } while (Take(","));
    if (Take(closing)) return;
    hasErrors = true;
    // Passes the wrong character, such as } in [1}, so that the parent reads on behind it.
    if (*_at) ++_at;
  }

  // False without the colon behind it.
  bool ReadName() {
    SkipBlanks();
    if (*_at == '"')
      _tokens.back().name = ReadString();
    else
      hasErrors = true;
    SkipBlanks();
    if (Take(":")) return true;
    hasErrors = true;
    return false;
  }

  uint32_t ReadString() {
    constexpr std::string_view Escapes = "nrtfb", Escaped = "\n\r\t\f\b";
    const uint32_t start = static_cast<uint32_t>(_pool.size());
    for (++_at; *_at && *_at != '"'; ++_at) {
      // Stepping past the backslash here keeps an escaped quote from ending the text. A character
      // that is not in Escapes stands for itself, as in \/.
      const size_t escape = *_at == '\\' && _at[1] ? Escapes.find(*++_at) : Escapes.npos;
      _pool += escape == Escapes.npos ? *_at : Escaped[escape];
    }
    Take("\"");
    _pool += '\0';
    return start;
  }

  uint32_t ReadDigits() {
    uint32_t value = 0;
    while (IsDigit(*_at)) value = value * 10 + (*_at++ - '0');
    return value;
  }

  void ReadNumber(Token& token) {
    token.type = QORJSONNumber;
    const char* const start = _at;
    const bool isNegative = Take("-");
    if (Take("nan")) return;
    uint32_t integer = ReadDigits();
    if (Take(".")) ReadDigits();
    bool isSmall = false;
    if (Take("e") || Take("E")) {
      isSmall = Take("-");
      if (!isSmall) Take("+");
      // After 32 factors of ten no bit is left.
      for (uint32_t n = std::min(ReadDigits(), 32u); n > 0; --n) integer *= isSmall ? 0 : 10;
    }
    // -5 becomes 4294967291, which is -5 again when taken as a signed number.
    token.payload = isNegative ? -integer : integer;
    // Out of range can mean too large or too small, and number stays 0 in both cases. That suits
    // 1e-99; 1e99 becomes infinite, which GetFloat refuses.
    if (std::from_chars(start, _at, token.number).ec == std::errc::result_out_of_range && !isSmall &&
        std::strncmp(start + isNegative, "0.", 2) != 0)
      token.number = isNegative ? -INFINITY : INFINITY;
  }

  std::vector<Token>& _tokens;
  std::string& _pool;
  const char* _at;
};

HRESULT QORJSONParser::Parse(const char* text) {
  if (!text) return E_FAIL;
  // The root must exist first, as ReadValue writes into the last token.
  _tokens.assign(1, {});
  _pool.clear();
  Reader reader(*this, text);
  reader.ReadValue(0);
  return reader.isTooDeep || (_isStrict && reader.hasErrors) ? E_FAIL : S_OK;
}

// None lies beyond the vector, as does Root before the first Parse. Both get the empty token, so
// calls can be chained without checking whether a member was found.
const QORJSONParser::Token& QORJSONParser::At(uint32_t token) const {
  static constexpr Token none;
  return token < _tokens.size() ? _tokens[token] : none;
}

const char* QORJSONParser::GetName(uint32_t token) const {
  return At(token).name == None ? nullptr : &_pool[At(token).name];
}

const char* QORJSONParser::GetTokenString(uint32_t token) const {
  return GetTokenType(token) == QORJSONString ? &_pool[At(token).payload] : nullptr;
}

// In other tokens the payload is a number or an offset; without the check, the number 7 would lead
// to token 7.
uint32_t QORJSONParser::GetFirstChild(uint32_t token) const {
  const QORJSONTokenType type = GetTokenType(token);
  return type == QORJSONObjectToken || type == QORJSONArrayToken ? At(token).payload : None;
}

std::vector<uint32_t> QORJSONParser::GetChildren(uint32_t token) const {
  std::vector<uint32_t> children;
  for (uint32_t child = GetFirstChild(token); child != None; child = GetNext(child))
    children.push_back(child);
  return children;
}

bool QORJSONParser::HasName(uint32_t token, const char* name) const {
  const char* const own = GetName(token);
  return own && name && std::strcmp(own, name) == 0;
}

uint32_t QORJSONParser::FindMember(uint32_t object, const char* name) const {
  uint32_t member = GetFirstChild(object);
  while (member != None && !HasName(member, name)) member = GetNext(member);
  return member;
}

HRESULT QORJSONParser::GetBool(uint32_t object, const char* name, bool& value) const {
  const QORJSONTokenType type = GetTokenType(FindMember(object, name));
  if (type != QORJSONTrue && type != QORJSONFalse) return E_FAIL;
  value = type == QORJSONTrue;
  return S_OK;
}

HRESULT QORJSONParser::GetFloat(uint32_t object, const char* name, float& value) const {
  const Token& member = At(FindMember(object, name));
  if (member.type != QORJSONNumber || !std::isfinite(member.number)) return E_FAIL;
  value = member.number;
  return S_OK;
}

HRESULT QORJSONParser::GetInt(uint32_t object, const char* name, uint32_t& value) const {
  const Token& member = At(FindMember(object, name));
  if (member.type != QORJSONNumber) return E_FAIL;
  value = member.payload;
  return S_OK;
}

HRESULT QORJSONParser::GetString(uint32_t object, const char* name, std::string& value) const {
  const char* const text = GetTokenString(FindMember(object, name));
  value = text ? text : "";
  return text ? S_OK : E_FAIL;
}

// The member pointer picks the field to copy: number for floats, payload for integers. If the
// array is shorter than count, the remaining values stay untouched.
template <class T>
HRESULT QORJSONParser::GetArray(uint32_t object, const char* name, T* values, size_t count,
                                T Token::*reading) const {
  const Token& array = At(FindMember(object, name));
  if (array.type != QORJSONArrayToken) return E_FAIL;
  for (uint32_t element = array.payload; element != None && count > 0; element = GetNext(element), --count) {
    const T value = GetTokenType(element) == QORJSONNumber ? At(element).*reading : 0;
    *values++ = std::isfinite(static_cast<double>(value)) ? value : 0;
  }
  return S_OK;
}

HRESULT QORJSONParser::GetFloatArray(uint32_t object, const char* name, float* values, size_t count) const {
  return GetArray(object, name, values, count, &Token::number);
}

HRESULT QORJSONParser::GetIntArray(uint32_t object, const char* name, uint32_t* values, size_t count) const {
  return GetArray(object, name, values, count, &Token::payload);
}

HRESULT QORJSONParser::GetMatrix(uint32_t object, const char* name, QOR3x3Matrix& matrix) const {
  // Zeroed, as a short array fills only its part: the numbers 1 to 6 give the vectors (1, 2) and
  // (5, 6) and the point (0, 0).
  float m[16] = {};
  if (FAILED(GetFloatArray(object, name, m, std::size(m)))) return E_FAIL;
  matrix.SetComponents(QORMathVector2Df(m[0], m[1]), QORMathVector2Df(m[4], m[5]),
                       QORMathPoint2Df(m[8], m[9]));
  return S_OK;
}
