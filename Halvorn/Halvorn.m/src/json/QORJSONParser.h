#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class QOR3x3Matrix;

enum QORJSONTokenType : int32_t {
  QORJSONNone = 0,
  QORJSONArrayToken,
  QORJSONObjectToken,
  QORJSONString,
  QORJSONNumber,
  QORJSONTrue,
  QORJSONFalse,
  QORJSONNull
};

// Reads what QORJSONObject writes, and comments too. A document becomes one vector of tokens, each a value
// with its name as a member. Every question takes any index, and answers none for one that is no token.
class QOR_EXPORT QORJSONParser {
 public:
  static constexpr uint32_t Root = 0;
  static constexpr uint32_t None = 0xFFFFFFFF;

  // Unless it is strict, it reads what it can of a faulty text and succeeds.
  explicit QORJSONParser(uint32_t strict = 0) : _isStrict(strict) {}
  // More than 512 levels always fail.
  HRESULT Parse(const char* text);

  QORJSONTokenType GetTokenType(uint32_t token) const { return At(token).type; }
  // Null when it has none, or is no string.
  const char* GetName(uint32_t token) const;
  const char* GetTokenString(uint32_t token) const;
  uint32_t GetFirstChild(uint32_t token) const;
  uint32_t GetNext(uint32_t token) const { return At(token).next; }
  // The members of an object, or the elements of an array.
  std::vector<uint32_t> GetChildren(uint32_t token) const;
  bool HasName(uint32_t token, const char* name) const;
  // The first of this name.
  uint32_t FindMember(uint32_t object, const char* name) const;

  // E_FAIL when the member is absent or of another type; a float beyond its range is no number. The output
  // then stays, but for a text.
  HRESULT GetBool(uint32_t object, const char* name, bool& value) const;
  HRESULT GetFloat(uint32_t object, const char* name, float& value) const;
  // Without its fraction, whatever its exponent: 1.5e1 is 10.
  HRESULT GetInt(uint32_t object, const char* name, uint32_t& value) const;
  HRESULT GetString(uint32_t object, const char* name, std::string& value) const;
  // As many as both have. What is no number is 0.
  HRESULT GetFloatArray(uint32_t object, const char* name, float* values, size_t count) const;
  HRESULT GetIntArray(uint32_t object, const char* name, uint32_t* values, size_t count) const;
  // See QORJSONObject::AddMatrix.
  HRESULT GetMatrix(uint32_t object, const char* name, QOR3x3Matrix& matrix) const;

 private:
  struct Token {
    QORJSONTokenType type = QORJSONNone;
    uint32_t next = None;
    uint32_t name = None;  // in the pool
    uint32_t payload = 0;  // the first child, the text in the pool, or the number as an integer
    float number = 0;
  };
  class Reader;

  const Token& At(uint32_t token) const;
  template <class T>
  HRESULT GetArray(uint32_t object, const char* name, T* values, size_t count, T Token::*reading) const;

  const bool _isStrict;
  std::vector<Token> _tokens;
  std::string _pool;  // terminated texts
};
