/*
 * Builds JSON objects in memory and writes them out as text. Strings, numbers and booleans are
 * turned into text as they are added, so Write only joins the pieces in the order in which they
 * came. A child object is kept as an object and can still get members until then. The object owns
 * its values, and the calls that add them can be chained, though AddNewChild goes on with the
 * child.
 */
#include "json/QORJSONObject.h"

#include <charconv>
#include <cmath>

#include "geometry/QOR3x3Matrix.h"

namespace {

// A value that has its text already.
class Literal final : public QORJSONValue {
 public:
  explicit Literal(std::string text) : _text(std::move(text)) {}
  void Write(std::string& text) const override { text += _text; }

 private:
  const std::string _text;
};

std::string Format(float value) {
  constexpr int Decimals = 6;
  // JSON has no number for infinity or NaN.
  if (!std::isfinite(value)) return "null";
  // Long enough for both forms: the longest fixed one has a sign, 9 digits, a point and 6
  // decimals, which makes 17 characters.
  char text[32];
  // With so few decimals nothing would be left of small numbers.
  const float size = std::abs(value);
  // 0.00001234 would be left as 0.000012 in the fixed form; the scientific one writes
  // 1.234000e-05.
  const bool isReadable = size == 0 || (size >= 1e-4f && size < 1e9f);
  const auto form = isReadable ? std::chars_format::fixed : std::chars_format::scientific;
  return {text, std::to_chars(text, std::end(text), value, form, Decimals).ptr};
}

std::string Quote(std::string_view value) {
  std::string text = "\"";
  for (const char c : value) {
    if (c == '\\' || c == '"') text += '\\';
    text += c;
  }
  return text + '"';
}

void AppendElement(std::string& elements, const std::string& element) {
  // An empty string marks the first element, which works because no element has an empty text.
  if (!elements.empty()) elements += ", ";
  elements += element;
}

}  // namespace

QORJSONArray& QORJSONArray::AppendInt(uint32_t value) {
  // 4294967295 is written as -1, and turning that back into an unsigned gives the same bits.
  AppendElement(_elements, std::to_string(static_cast<int32_t>(value)));
  return *this;
}

QORJSONArray& QORJSONArray::AppendFloat(float value) {
  AppendElement(_elements, Format(value));
  return *this;
}

void QORJSONArray::Write(std::string& text) const {
  text.append("[").append(_elements).append("]");
}

QORJSONObject* QORJSONObject::Create() {
  return new (std::nothrow) QORJSONObject;
}

QORJSONObject& QORJSONObject::Add(const char* name, std::unique_ptr<QORJSONValue> value) {
  _members.push_back({name ? name : "", std::move(value)});
  return *this;
}

QORJSONObject& QORJSONObject::AddString(const char* name, std::string_view value) {
  return Add(name, std::make_unique<Literal>(Quote(value)));
}

QORJSONObject& QORJSONObject::AddInt(const char* name, int32_t value) {
  return Add(name, std::make_unique<Literal>(std::to_string(value)));
}

QORJSONObject& QORJSONObject::AddFloat(const char* name, float value) {
  return Add(name, std::make_unique<Literal>(Format(value)));
}

QORJSONObject& QORJSONObject::AddBool(const char* name, bool value) {
  return Add(name, std::make_unique<Literal>(value ? "true" : "false"));
}

QORJSONObject& QORJSONObject::AddArray(const char* name, const QORJSONArray& array) {
  // Stores a copy, so the caller can go on filling its own array without changing this object.
  return Add(name, std::make_unique<QORJSONArray>(array));
}

QORJSONObject& QORJSONObject::AddInts(const char* name, std::span<const uint32_t> values) {
  QORJSONArray array;
  for (const uint32_t value : values) array.AppendInt(value);
  return AddArray(name, array);
}

QORJSONObject& QORJSONObject::AddFloats(const char* name, std::span<const float> values) {
  QORJSONArray array;
  for (const float value : values) array.AppendFloat(value);
  return AddArray(name, array);
}

QORJSONObject& QORJSONObject::AddMatrix(const char* name, const QOR3x3Matrix& matrix) {
  const float* const m = matrix.GetMatrix();
  // The source is read in rows of four as well: the axes at 0 and 4, the origin at 12. The third
  // number of the origin's row is always 1 and isn't taken from the matrix.
  const float numbers[] = {m[0], m[1], m[2], 0, m[4], m[5], m[6], 0, m[12], m[13], 1, 0, 0, 0, 0, 1};
  return AddFloats(name, numbers);
}

QORJSONObject& QORJSONObject::AddChild(const char* name, QORJSONObject* child) {
  // One parent for each child, as the parent deletes it. A child that is refused stays with the
  // caller, who isn't told.
  if (!child || child == this || child->_parent) return *this;
  child->_parent = this;
  return Add(name, std::unique_ptr<QORJSONValue>(child));
}

QORJSONObject& QORJSONObject::AddNewChild(const char* name) {
  QORJSONObject* const child = new QORJSONObject;
  // Can't be refused, since a new object has no parent yet. The reference that is returned lives
  // as long as this object.
  AddChild(name, child);
  return *child;
}

void QORJSONObject::Write(std::string& text) const {
  text += "{\n";
  for (const Member& member : _members) {
    // Every member but the first is preceded by a comma, so none is left dangling at the end. An
    // object without members comes out as braces with an empty line between them.
    if (&member != _members.data()) text += ",\n";
    text.append(Quote(member.name)).append(" : ");
    member.value->Write(text);
  }
  text += "\n}";
}
