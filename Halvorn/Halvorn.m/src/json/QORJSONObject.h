#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "System/QORExport.h"

class QOR3x3Matrix;

// The writer of the library's own small documents: line types, line weights and physical materials.

class QOR_EXPORT QORJSONValue {
 public:
  virtual ~QORJSONValue() = default;
  // Appends its text.
  virtual void Write(std::string& text) const = 0;
};

// Numbers on their way into an object.
class QOR_EXPORT QORJSONArray : public QORJSONValue {
 public:
  // Written with a sign, and read back as it was.
  QORJSONArray& AppendInt(uint32_t value);
  QORJSONArray& AppendFloat(float value);
  void Write(std::string& text) const override;

 private:
  std::string _elements;
};

// Members keep their order, and their names may repeat. Floats have six decimals; what is not finite is null.
class QOR_EXPORT QORJSONObject : public QORJSONValue {
 public:
  // The caller deletes it, unless it becomes a child. Null without memory.
  static QORJSONObject* Create();

  QORJSONObject& AddString(const char* name, std::string_view value);
  QORJSONObject& AddInt(const char* name, int32_t value);
  QORJSONObject& AddFloat(const char* name, float value);
  QORJSONObject& AddBool(const char* name, bool value);
  QORJSONObject& AddArray(const char* name, const QORJSONArray& array);
  QORJSONObject& AddInts(const char* name, std::span<const uint32_t> values);
  QORJSONObject& AddFloats(const char* name, std::span<const float> values);
  // 16 numbers in rows of four: the two axes, the origin, and 0 0 0 1.
  QORJSONObject& AddMatrix(const char* name, const QOR3x3Matrix& matrix);
  // Takes the child over. Nothing happens for this object itself, nor for one that is its child already.
  QORJSONObject& AddChild(const char* name, QORJSONObject* child);
  // Answers the new child.
  QORJSONObject& AddNewChild(const char* name);

  void Write(std::string& text) const override;

 private:
  struct Member {
    std::string name;
    std::unique_ptr<QORJSONValue> value;
  };

  QORJSONObject& Add(const char* name, std::unique_ptr<QORJSONValue> value);

  std::vector<Member> _members;
  const QORJSONObject* _parent = nullptr;
};
