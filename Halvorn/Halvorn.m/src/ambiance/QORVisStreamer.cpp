/*
 * Reads and writes ambiance settings in a preference repository, and can write the same values as
 * C++ code that builds the object again. The mode decides: after Open the writers store under
 * keys, after BeginDump they append to the code, and before either they do neither. A stack of
 * levels, pushed by PushKey and popped by EndCall, supplies the front of each key or the variable
 * being filled. Blocks are handled through their lists of fields, and bags as numbered parameters.
 * The names of the stored objects form a list of their own, changed under exclusive access.
 */
#include "ambiance/QORVisStreamer.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>
#include <utility>

#include "System/QORCheck.h"
#include "System/QORSysPreferenceRepository.h"
#include "ambiance/QORVisEffectData.h"
#include "base/QORVisBaseEnv.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORVisMaterialServices.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTexturePtr.h"

namespace {

using Bag = QORVisParameters;

// Size of both buffers in ForEachKey. A key or a type name has to fit with its terminating zero.
constexpr int KeySize = 1024;

// The type text that goes with a key when the repository is asked for it. Whatever is not one of
// the four numbers counts as QORString, so a new stored type needs a line here.
template <class T>
constexpr const char* TypeName = std::same_as<T, unsigned> ? "unsigned int"
                                 : std::same_as<T, int>    ? "int"
                                 : std::same_as<T, float>  ? "float"
                                 : std::same_as<T, double> ? "double"
                                                           : "QORString";

// Ties the type of a parameter in a bag to the number stored under "Type" and to the setter that
// the dumped code calls.
struct ParameterKind {
  Bag::EParamType type;
  unsigned code;
  const char* setter;
};
// The codes are in stored settings, so they must not be renumbered. 0 stays free: WriteBag stores
// it for a type without a row, and ReadParameter skips it.
constexpr ParameterKind ParameterKinds[] = {
    {Bag::Value, 1, "SetParamValue"},         {Bag::ColorRGBA, 2, "SetParamColorRGBA"},
    {Bag::TextureName, 3, "SetParamTexture"}, {Bag::State, 4, "SetParamState"},
    {Bag::Bool, 5, "SetParamBool"},           {Bag::ColorRGB, 6, "SetParamColorRGB"},
    {Bag::String, 7, "SetParamString"},       {Bag::ShaderOption, 8, "SetParamShaderOption"},
    {Bag::UVTransfo, 9, "SetParamUVTransfo"}, {Bag::Direction, 10, "SetParamDirection"},
    {Bag::Vector, 11, "SetParamVector"},      {Bag::Position, 12, "SetParamPosition"},
    {Bag::Vector2D, 13, "SetParamVector2D"},  {Bag::Position2D, 14, "SetParamPosition2D"},
    {Bag::Matrix, 15, "SetParamMatrix"}};

// The result points into the given rows, so they must outlive it. It is null if no row matches; of
// several matches the first wins.
template <class Range, class Value, class Member>
auto* FindRow(const Range& rows, const Value& value, Member member) {
  const auto found = std::ranges::find(rows, value, member);
  return found == std::ranges::end(rows) ? nullptr : &*found;
}

// Six significant digits, whatever the locale: 0.1f, widened to double, comes out as 0.1 and
// 1234567 as 1.23457e+06. The buffer has room to spare for that.
std::string Text(double value) {
  char digits[32];
  return {digits, std::to_chars(digits, std::end(digits), value, std::chars_format::general, 6).ptr};
}

// The suffix is legal only after a literal with a point or an exponent: 0.5 becomes 0.5f, but 2
// stays 2, because 2f would not compile. 1e-05 has no point and stays a double literal.
std::string Text(float value) {
  const std::string text = Text(double{value});
  return text.find('.') == text.npos ? text : text + 'f';
}

// For "QORMathPoint2D" and the values 1 and 2.5 the text is QORMathPoint2D(1, 2.5).
template <class T>
std::string Construct(const char* type, std::initializer_list<T> values) {
  std::string text;
  for (const T value : values) text += (text.empty() ? "" : ", ") + Text(value);
  // The inner parentheses make a std::string first. Without them the character would be added to
  // the pointer.
  return type + ('(' + text + ')');
}

// The names of objects are the user's. With their dots, "A.B" would lie inside "A", as it does in older
// stores.
std::string Escape(std::string_view name) {
  std::string escaped;
  // The percent sign is escaped too, or an object named "A%2EB" would share its keys with "A.B".
  for (const char c : name) escaped += c == '.' ? "%2E" : c == '%' ? "%25" : std::string(1, c);
  return escaped;
}

std::string Indexed(const char* name, unsigned index) {
  return name + std::to_string(index);
}

// NextAttribute starts over when first is 1 and goes on when it is 0; a negative result ends the
// loop. The visitor gets the buffer itself, which the next step overwrites, so it has to copy what
// it wants to keep.
template <class Visitor>
void ForEachKey(QORSysPreferenceRepository& repository, Visitor visit) {
  char key[KeySize], type[KeySize];
  for (int count, first = 1; repository.NextAttribute(key, type, count, first) >= 0; first = 0) visit(key);
}

// Joins lambdas into one visitor for std::visit. A kind of field that none of them accepts fails
// to compile, so a new one can't be forgotten in ReadField or WriteField.
template <class... Calls>
struct Overloaded : Calls... {
  using Calls::operator()...;
};
template <class... Calls>
Overloaded(Calls...) -> Overloaded<Calls...>;

}  // namespace

std::string QORVisStreamer::Quote(const QORString& value) {
  std::string text = "\"";
  for (const char c : std::string_view(value.CastToCharPtr())) {
    // A line break needs both lines: the backslash here and the n below. A backslash or a quote is
    // kept and gets a backslash in front.
    if (c == '\\' || c == '"' || c == '\n') text += '\\';
    text += c == '\n' ? 'n' : c;
  }
  return text + '"';
}

QORVisStreamer::~QORVisStreamer() {
  // _written is set only by Store, which needs a key and so a repository; the pointer isn't null
  // here.
  if (_written) _repository->SaveRepository(nullptr);
}

void QORVisStreamer::Open(const char* repositoryName) {
  // The former repository must be saved before its pointer is replaced. The count of keys belonged
  // to it as well and is dropped below.
  if (std::exchange(_written, false)) _repository->SaveRepository(nullptr);
  _repository = QORSysPreferenceRepository::GetPreferenceRepository(repositoryName);
  _keyCount.reset();
  _mode = Settings;
}

// The dumped object is called obj, the name EndCall uses for its calls. From here on GetKey yields
// no keys, so the writers store nothing.
void QORVisStreamer::BeginDump(const QORUnicodeString& className) {
  const std::string name = className.ConvertToChar();
  _code += name + "* obj = " + name + "::Create();\n";
  _mode = Dump;
}

QORUnicodeString QORVisStreamer::TakeCode(const QORUnicodeString& newText) {
  // Hands out the code so far and starts the next piece with newText.
  return std::exchange(_code, newText.ConvertToChar()).c_str();
}

// Levels.

std::string QORVisStreamer::GetKey(const char* name) const {
  // An empty key is the sign to do nothing: Load and Store then return 0. That holds in a dump,
  // before Open, without a name and below the deepest level allowed.
  if (_mode != Settings || !_repository || !name || _levels.size() >= MaxLevels) return {};
  // Only the outermost name is escaped. Inner ones come with dots that mean levels:
  // Reflection.SphereMap in the object "A.B" becomes A%2EB.Reflection.SphereMap.
  return _levels.empty() ? Escape(name) : _levels.back() + '.' + name;
}

bool QORVisStreamer::HasKeysBelow(const std::string& object) const {
  // The dot keeps "Sky" from matching the keys of "Sky2".
  const std::string prefix = object + '.';
  bool has = false;
  ForEachKey(*_repository, [&](std::string_view key) { has = has || key.starts_with(prefix); });
  return has;
}

std::string QORVisStreamer::GetKeyToRead(const char* name) const {
  std::string key = GetKey(name);
  // For an object found in the older layout the escaped name at the front gives way to the plain
  // one: A%2EB.Num is read as A.B.Num. Store uses GetKey, so what is written goes to the escaped
  // layout.
  if (!_plainObject.empty() && !key.empty()) key.replace(0, _levels.front().size(), _plainObject);
  return key;
}

void QORVisStreamer::PushKey(const char* name, const char* typeText) {
  if (!name || _mode == Idle) return;
  // The outermost level names an object, and here it is settled which layout it is read from. The
  // older one is taken only if escaping changes the name, nothing lies below the escaped name and
  // something lies below the plain one, so the newer layout wins where both exist.
  if (_mode == Settings && _repository && _levels.empty()) {
    const std::string escaped = Escape(name);
    const bool isOld = escaped != name && !HasKeysBelow(escaped) && HasKeysBelow(name);
    _plainObject = isOld ? name : "";
  }
  if (_mode == Settings || _levels.size() >= MaxLevels) {
    // In the settings a level is its whole key. Beyond MaxLevels GetKey gives an empty text, which
    // is pushed all the same so that EndCall has its level to take away.
    _levels.push_back(GetKey(name));
  } else if (!typeText || !*typeText) {
    // A level without a type matters only to the keys. The dump goes on with the same variable.
    _levels.push_back(GetVariable());
  } else if (*typeText == '_') {
    // A text that begins with an underscore is a member of the current variable, not a type, so
    // nothing is declared for it.
    _levels.push_back(_levels.empty() ? typeText : GetVariable() + '.' + typeText);
  } else {
    // Pushed before the declaration is written, so that GetVariable already gives the new name.
    // The number counts on through the dump, which keeps the names distinct: data0, data1 and so
    // on.
    _levels.push_back(Indexed("data", _variables++));
    _code += '\n' + (typeText + (' ' + GetVariable())) + ";\n";
  }
}

void QORVisStreamer::PushIndexedKey(const char* name, unsigned index, const char* typeText) {
  // The null test has to come before Indexed, which would build a string from the pointer.
  if (name) PushKey(Indexed(name, index).c_str(), typeText);
}

// Closes the innermost level. In a dump with a callName it first writes a call on obj that takes
// the innermost count levels as arguments, the outer ones first.
void QORVisStreamer::EndCall(const char* callName, int count) {
  if (_levels.empty()) return;
  if (_mode == Dump && callName) {
    // Signed, so that a count larger than the number of open levels gives a negative start, which
    // is raised to 1.
    const int open = static_cast<int>(_levels.size());
    std::string arguments;
    // Level 0 is never an argument. With three levels open, a count of 1 passes _levels[2], and 2
    // or more passes _levels[1] and _levels[2]. Those past MaxLevels are empty and left out.
    for (int i = std::max(1, open - count); i < std::min<int>(open, MaxLevels); ++i)
      arguments += (arguments.empty() ? "" : ", ") + _levels[i];
    _code += "\nobj->" + (callName + ('(' + arguments)) + ");\n";
  }
  _levels.pop_back();
}

// Reading.

template <class T>
int QORVisStreamer::Load(const char* name, T* values, int count) {
  // Returns 1 if the values were taken. Otherwise it returns 0 and leaves them alone, so callers
  // put their defaults in beforehand.
  const std::string key = GetKeyToRead(name);
  if (key.empty() || !_repository->IsPresent(key.c_str(), TypeName<T>)) return 0;
  // Reads into a copy that starts with the current values, so nothing reaches the caller before
  // the check below has passed.
  std::vector<T> read(values, values + count);
  _repository->ReadPreference(key.c_str(), read.data(), count);
  if constexpr (std::floating_point<T>) {
    // One infinite or undefined number refuses the whole tuple, not just that component.
    if (!std::ranges::all_of(read, [](T value) { return std::isfinite(value); })) return 0;
  }
  std::ranges::copy(read, values);
  return 1;
}

int QORVisStreamer::ReadInt(const char* name, int& value) {
  return Load(name, &value, 1);
}

int QORVisStreamer::ReadUInt(const char* name, unsigned& value) {
  return Load(name, &value, 1);
}

int QORVisStreamer::ReadBool(const char* name, bool& value) {
  // Goes through an unsigned number; anything but 0 is true.
  unsigned number = value;
  if (!ReadUInt(name, number)) return 0;
  value = number;
  return 1;
}

int QORVisStreamer::ReadFloat(const char* name, float& value) {
  return Load(name, &value, 1);
}

int QORVisStreamer::ReadString(const char* name, QORString& value) {
  if (!Load(name, &value, 1)) return 0;
  // Below version 2 each string read here goes through the search for textures, whatever it means.
  // ReadName and ReadDefaultName call Load instead, so names in the list are spared that.
  if (QORVisBaseEnv::GetAmbianceVersion() < 2)
    QORVisMaterialServices::FindTextureFullPath(value, QORVisMaterialServices::Texture);
  return 1;
}

int QORVisStreamer::ReadColor(const char* name, QORVisColor& value) {
  unsigned rgba[] = {value.Red(), value.Green(), value.Blue(), value.Alpha()};
  if (!Load(name, rgba, 4)) return 0;
  // Stored channels are unsigned and may be too large: 300 becomes 255.
  const auto byte = [&rgba](int i) { return static_cast<int>(std::min(rgba[i], 255u)); };
  value = {byte(0), byte(1), byte(2), byte(3)};
  return 1;
}

int QORVisStreamer::ReadColorf(const char* name, QORVisColorf& value) {
  return Load(name, value.RGBA(), 4);
}

// A squared length within 1e-6 of 1 passes as it is. A stored (0, 0, 2) has 4 and becomes (0, 0,
// 1).
int QORVisStreamer::ReadDirection(const char* name, QORMathDirectionf& value) {
  if (!ReadVector(name, value)) return 0;
  // Normalising again could change the last digit of what was stored.
  if (std::abs(value.SquareNorm() - 1) > 1e-6f) value.Normalize();
  return 1;
}

int QORVisStreamer::ReadVector(const char* name, QORMathVectorf& value) {
  return Load(name, &value.x, 3);
}

int QORVisStreamer::ReadPosition(const char* name, QORMathPoint& value) {
  return Load(name, &value.x, 3);
}

int QORVisStreamer::ReadMatrix(const char* name, QOR4x4Matrix& value) {
  double elements[16];
  // The current elements serve as the start, as Load expects; the matrix is set only after a
  // successful read.
  value.GetMatrix(elements);
  if (!Load(name, elements, 16)) return 0;
  value.SetElements(elements);
  return 1;
}

// Bounds a count that came from the store. Each element needs a key of its own, so there can't be
// more elements than keys: a damaged Num of 4000000000 among 120 keys gives 120 steps.
unsigned QORVisStreamer::LimitCount(unsigned count) {
  if (!_repository || count == 0) return 0;
  // Loops ask at every step, so the number of keys is kept until Open, Store or ChangeNames drops
  // it.
  if (!_keyCount) ForEachKey(*_repository, [&keys = _keyCount.emplace(0)](const char*) { ++keys; });
  return std::min(count, *_keyCount);
}

// Writing.

template <class T>
int QORVisStreamer::Store(const char* name, const T* values, int count) {
  const std::string key = GetKey(name);
  if (key.empty()) return 0;
  // The old entry goes first, so that a value of another type or length isn't left under the key.
  _repository->DelPreference(key.c_str());
  _repository->WritePreference(key.c_str(), values, count);
  // The key may be new, so the kept number of keys no longer holds.
  _keyCount.reset();
  _written = true;
  return 1;
}

void QORVisStreamer::BeginMember(const char* member) {
  if (_levels.size() <= MaxLevels) _code += GetVariable() + '.' + member + '=';
}

void QORVisStreamer::Emit(const char* member, const std::string& value) {
  if (_mode != Dump || !member) return;
  // Direct asks for the bare value, as an argument inside a call that the caller is writing. Any
  // other member gets a whole assignment. A null member leaves the value out of the dump, though
  // it can still be stored.
  if (std::string_view(member) == Direct) {
    _code += value;
    return;
  }
  BeginMember(member);
  _code += value + ";\n";
}

template <class T>
int QORVisStreamer::WriteTuple(const char* name, const char* type, std::initializer_list<T> values,
                               const char* member) {
  // Both are called in either mode, and each does nothing in the other's. The result is that of
  // Store, so it is 0 during a dump. The other writers of values follow the same pattern.
  Emit(member, Construct(type, values));
  return Store(name, values.begin(), static_cast<int>(values.size()));
}

int QORVisStreamer::WriteInt(const char* name, int value, const char* member, const char* enumText) {
  // enumText stands for the number only in the code; the store gets the number.
  Emit(member, enumText ? enumText : std::to_string(value));
  return Store(name, &value, 1);
}

int QORVisStreamer::WriteUInt(const char* name, unsigned value, const char* member, const char* enumText) {
  Emit(member, enumText ? enumText : std::to_string(value));
  return Store(name, &value, 1);
}

int QORVisStreamer::WriteFloat(const char* name, float value, const char* member) {
  Emit(member, Text(value));
  return Store(name, &value, 1);
}

int QORVisStreamer::WriteDouble(const char* name, double value, const char* member) {
  Emit(member, Text(value));
  return Store(name, &value, 1);
}

int QORVisStreamer::WriteString(const char* name, const QORString& value, const char* member) {
  Emit(member, Quote(value));
  return Store(name, &value, 1);
}

int QORVisStreamer::WriteColor(const char* name, const QORVisColor& value, const char* member) {
  const unsigned rgba[] = {value.Red(), value.Green(), value.Blue(), value.Alpha()};
  // Written apart from Construct, since the channels are whole numbers: QORVisColor(255,0,0,255).
  std::string text = "QORVisColor";
  for (int i = 0; i < 4; ++i) text += (i ? ',' : '(') + std::to_string(rgba[i]);
  Emit(member, text + ')');
  return Store(name, rgba, 4);
}

int QORVisStreamer::WriteColorf(const char* name, const QORVisColorf& value, const char* member) {
  return WriteTuple(name, "QORVisColorf", {value.Red(), value.Green(), value.Blue(), value.Alpha()}, member);
}

int QORVisStreamer::WriteDirection(const char* name, const QORMathDirectionf& value, const char* member) {
  return WriteTuple(name, "QORMathDirectionf", {value.x, value.y, value.z}, member);
}

int QORVisStreamer::WriteVector(const char* name, const QORMathVectorf& value, const char* member) {
  return WriteTuple(name, "QORMathVectorf", {value.x, value.y, value.z}, member);
}

int QORVisStreamer::WriteVector2D(const char* name, const QORMathVector2Df& value, const char* member) {
  return WriteTuple(name, "QORMathVector2Df", {value.x, value.y}, member);
}

int QORVisStreamer::WritePosition(const char* name, const QORMathPoint& value, const char* member) {
  return WriteTuple(name, "QORMathPoint", {value.x, value.y, value.z}, member);
}

int QORVisStreamer::WritePosition2D(const char* name, const QORMathPoint2D& value, const char* member) {
  return WriteTuple(name, "QORMathPoint2D", {value.x, value.y}, member);
}

int QORVisStreamer::WriteMatrix(const char* name, const QOR4x4Matrix& value, const char* member) {
  QORMathVectorf axes[3];
  QORMathPointf rounded;
  QORMathVector origin;
  value.GetComponents(axes[0], axes[1], axes[2], rounded);
  // GetComponents gives the origin only in single precision, so it is fetched again as double and
  // the rounded one is ignored. The code gets three axes and the origin, the store all 16
  // elements.
  value.GetTranslation(origin);
  std::string text = "QOR4x4Matrix(";
  for (const QORMathVectorf& axis : axes)
    text += Construct("QORMathVectorf", {axis.x, axis.y, axis.z}) + ", ";
  Emit(member, text + Construct("QORMathVector", {origin.x, origin.y, origin.z}) + ')');
  return Store(name, value.GetElements(), 16);
}

int QORVisStreamer::WriteComment(const char* text) {
  if (!text) return 0;
  if (_mode == Dump) _code += std::string("\n// ") + text + '\n';
  // Nonzero in the settings as well, although a comment leaves no trace there.
  return _mode != Idle;
}

int QORVisStreamer::WriteSectionComment(const char* text) {
  if (!text) return 0;
  const std::string rule = "//-----------------------\n";
  if (_mode == Dump) _code += '\n' + rule + "// " + text + '\n' + rule;
  return _mode != Idle;
}

// Blocks.

template <class T>
int QORVisStreamer::ReadInteger(const QORVisField& field, T& value) {
  // Both numbers start from the value for a missing key, or from 0 if the field has none.
  int withSign = static_cast<int>(field.absent.value_or(0));
  unsigned stored = withSign;
  // OtherSign turns the sign of the member round: a uint32_t with this trait is stored as int. The
  // key has to be looked up with the type it was written as, so WriteInteger makes the same
  // choice.
  const bool isSigned = std::is_signed_v<T> != bool(field.traits & QORVisField::OtherSign);
  const int present = isSigned ? ReadInt(field.key, withSign) : ReadUInt(field.key, stored);
  if (isSigned) stored = withSign;
  // Without a key and without a value for that case the member stays as it is. With such a value
  // it goes on through the codes like a stored one, but the result is still 0.
  if (!present && !field.absent) return 0;
  // With codes, a number without a row takes the value of otherCode, or changes nothing if there
  // is none. Without codes the number is the value.
  if (field.codes.empty())
    value = static_cast<T>(stored);
  else if (const auto* const code = FindRow(field.codes, stored, &QORVisField::Code::stored))
    value = code->value;
  else if (field.otherCode)
    value = field.otherCode->value;
  return present;
}

void QORVisStreamer::WriteInteger(const QORVisField& field, uint32_t value, bool isSigned,
                                  const char* member) {
  // The way back from ReadInteger: a value without a row is stored as otherCode, or unchanged if
  // there is none.
  const QORVisField::Code* code = FindRow(field.codes, value, &QORVisField::Code::value);
  if (!code) code = field.otherCode;
  if (code) value = code->stored;
  if (isSigned != bool(field.traits & QORVisField::OtherSign))
    WriteInt(field.key, static_cast<int>(value), member, code ? code->text : nullptr);
  else
    WriteUInt(field.key, value, member, code ? code->text : nullptr);
}

// The type of the pointer in the field picks the reader. A float with a value for a missing key
// gets it before the read, so it is set even when the result is 0.
int QORVisStreamer::ReadField(const QORVisField& field) {
  const char* const key = field.key;
  return std::visit(
      Overloaded{[&](uint32_t* value) { return ReadInteger(field, *value); },
                 [&](int32_t* value) { return ReadInteger(field, *value); },
                 [&](bool* value) { return ReadBool(key, *value); },
                 [&](float* value) { return ReadFloat(key, *value = field.absent.value_or(*value)); },
                 [&](QORString* value) { return ReadString(key, *value); },
                 [&](QORVisColor* value) { return ReadColor(key, *value); },
                 [&](QORVisColorf* value) { return ReadColorf(key, *value); },
                 [&](QORMathDirectionf* value) { return ReadDirection(key, *value); },
                 [&](QORMathVectorf* value) { return ReadVector(key, *value); },
                 [&](QORMathPoint* value) { return ReadPosition(key, *value); },
                 [&](QOR4x4Matrix* value) { return ReadMatrix(key, *value); },
                 [&](Bag* value) {
                   // With an empty key the parameters lie in the level that is already open. The
                   // optional keeps a new level open until ReadParameters is done.
                   std::optional<Level> level;
                   if (*key) level.emplace(*this, key);
                   ReadParameters(*value);
                   // ReadParameters returns 1 in any case, so the number of parameters tells
                   // whether there is something.
                   return int{value->GetParamNumber() > 0};
                 },
                 [](IVisTexturePtr*) { return 0; }},
      field.value);
}

void QORVisStreamer::WriteField(const QORVisField& field) {
  // A NotDumped field is written with a null member, which keeps plain values out of the code but
  // not out of the store.
  const char *const key = field.key, *const member =
                                         field.traits & QORVisField::NotDumped ? nullptr : field.member;
  std::visit(Overloaded{[&](uint32_t* value) { WriteInteger(field, *value, false, member); },
                        [&](int32_t* value) { WriteInteger(field, *value, true, member); },
                        [&](bool* value) { WriteBool(key, *value, member); },
                        [&](float* value) { WriteFloat(key, *value, member); },
                        [&](QORString* value) { WriteString(key, *value, member); },
                        [&](QORVisColor* value) { WriteColor(key, *value, member); },
                        [&](QORVisColorf* value) { WriteColorf(key, *value, member); },
                        [&](QORMathDirectionf* value) { WriteDirection(key, *value, member); },
                        [&](QORMathVectorf* value) { WriteVector(key, *value, member); },
                        [&](QORMathPoint* value) { WritePosition(key, *value, member); },
                        [&](QOR4x4Matrix* value) { WriteMatrix(key, *value, member); },
                        [&](Bag* value) {
                          std::optional<Level> level;
                          if (*key) level.emplace(*this, key);
                          WriteParameters(*value, member);
                        },
                        [](IVisTexturePtr*) {}},
             field.value);
}

// The result is how many fields were found, which ReadEffects uses to tell a stored effect from an
// absent one. A field marked NotRead is written by WriteFields but passed over here.
int QORVisStreamer::ReadFields(const QORVisFields& fields) {
  int present = 0;
  for (const QORVisField& field : fields) {
    if (field.key && !(field.traits & QORVisField::NotRead)) present += ReadField(field);
  }
  return present;
}

void QORVisStreamer::WriteFields(const QORVisFields& fields) {
  for (const QORVisField& field : fields) {
    if (field.key) WriteField(field);
  }
}

int QORVisStreamer::ReadEffectData(const char* name, QORVisEffectData& effect) {
  if (!name) return 0;
  const Level level(*this, name);
  ReadFields(effect.Fields());
  // Tells only that a name was given, not that something was stored under it.
  return 1;
}

int QORVisStreamer::WriteEffectData(const char* name, const QORVisEffectData& effect) {
  if (!name) return 0;
  Level level(*this, name, "QORVisEffectData");
  // Fields() points at members and isn't const, so it is asked of a copy. The temporary lives
  // until WriteFields has returned.
  WriteFields(QORVisEffectData(effect).Fields());
  level.EndWith("AddEffect");
  return 1;
}

std::vector<QORVisEffectData> QORVisStreamer::ReadEffects() {
  const Level all(*this, "Effects");
  unsigned count = 0;
  ReadUInt("Num", count);
  std::vector<QORVisEffectData> effects;
  for (unsigned i = 0; i < LimitCount(count); ++i) {
    const Level level(*this, "Effect", i);
    // An effect of which no field is found is dropped, so a gap in the numbering doesn't turn into
    // an effect made of defaults.
    if (QORVisEffectData effect; ReadFields(effect.Fields())) effects.push_back(effect);
  }
  return effects;
}

void QORVisStreamer::WriteEffects(const std::vector<QORVisEffectData>& effects) {
  const Level all(*this, "Effects");
  unsigned count = 0;
  for (const QORVisEffectData& effect : effects) WriteEffectData(Indexed("Effect", count++).c_str(), effect);
  // A shorter list doesn't delete the keys of the old surplus effects here; Num is what keeps
  // ReadEffects from reaching them.
  WriteUInt("Num", count);
}

// Bags.

int QORVisStreamer::ReadParameters(Bag& parameters) {
  // The bag isn't emptied first: the stored parameters are added to what it holds.
  unsigned count = 0;
  ReadUInt("Num", count);
  for (unsigned i = 0; i < LimitCount(count); ++i) {
    const Level level(*this, "Param", i);
    ReadParameter(parameters);
  }
  return 1;
}

void QORVisStreamer::ReadParameter(Bag& bag) {
  unsigned code = 0;
  ReadUInt("Type", code);
  const ParameterKind* const kind = FindRow(ParameterKinds, code, &ParameterKind::code);
  // 0, from a missing key or from WriteBag, and codes without a row end here, so the parameter is
  // left out and the next one is read.
  if (!kind) return;
  QORString storedName;
  ReadString("Name", storedName);
  // Points into storedName, which therefore has to live until the setter has been called.
  const char* const name = storedName.CastToCharPtr();
  // The reader alone fixes T, so that the default can be written in braces. The default comes back
  // when the key is absent.
  const auto read = [this]<class T>(int (QORVisStreamer::*reader)(const char*, T&),
                                    std::type_identity_t<T> value, const char* key = "Value") {
    (this->*reader)(key, value);
    return value;
  };
  const auto pair = [this](auto value) {
    // Reads x and y in one go, which needs y to lie directly behind x.
    Load("Value", &value.x, 2);
    return value;
  };
  using S = QORVisStreamer;
  const auto number = [&read](const char* key, float value) { return read(&S::ReadFloat, value, key); };
  switch (kind->type) {
    case Bag::Value:
      bag.SetParamValue(name, number("Value", 0));
      break;
    case Bag::ColorRGBA:
      bag.SetParamColorRGBA(name, read(&S::ReadColorf, {1, 1, 1, 1}));
      break;
    case Bag::ColorRGB:
      bag.SetParamColorRGB(name, read(&S::ReadColorf, {1, 1, 1, 1}));
      break;
    case Bag::TextureName:
      bag.SetParamTexture(name, read(&S::ReadString, {}));
      break;
    case Bag::String:
      bag.SetParamString(name, read(&S::ReadString, {}));
      break;
    case Bag::State:
      bag.SetParamState(name, read(&S::ReadInt, 0));
      break;
    case Bag::Bool:
      // A Bool of a bag is stored as int, while the activation of a shader option is read as
      // unsigned. WriteParameterValue has to keep to the same types.
      bag.SetParamBool(name, read(&S::ReadInt, 0));
      break;
    case Bag::ShaderOption:
      bag.SetParamShaderOption(name, read(&S::ReadBool, false, "Activation"), read(&S::ReadUInt, 0));
      break;
    case Bag::UVTransfo:
      bag.SetParamUVTransfo(name, {number("ScaleU", 1), number("ScaleV", 0)},
                            {number("TranslateU", 1), number("TranslateV", 0)}, number("Rotate", 0));
      break;
    case Bag::Direction:
      bag.SetParamDirection(name, read(&S::ReadDirection, {}));
      break;
    case Bag::Vector:
      bag.SetParamVector(name, read(&S::ReadVector, {1, 0, 0}));
      break;
    case Bag::Position:
      bag.SetParamPosition(name, read(&S::ReadPosition, {}));
      break;
    case Bag::Vector2D:
      bag.SetParamVector2D(name, pair(QORMathVector2Df(1, 0)));
      break;
    case Bag::Position2D:
      bag.SetParamPosition2D(name, pair(QORMathPoint2D()));
      break;
    case Bag::Matrix:
      bag.SetParamMatrix(name, read(&S::ReadMatrix, {}));
      break;
    // A loaded texture has no row in ParameterKinds, so no stored code leads here. It is stored
    // under its file's name, as a TextureName.
    case Bag::Texture:
      break;
  }
}

QORString QORVisStreamer::GetFileOf(const IVisTexturePtr& texture) {
  // The texture must not be null. The name may come back empty, and callers have to test for that,
  // as NameTextures does.
  const QORString file = texture->GetFileName();
  QORCheckTrue(!file.IsEmpty(), "Ambiance: a picture that came from no file can't be stored");
  return file;
}

// Textures that were loaded from files become their names.
static void NameTextures(Bag& bag) {
  QORString name;
  IVisTexturePtr texture;
  Bag::EParamType type;
  for (unsigned i = 0; SUCCEEDED(bag.GetParamName(i, name, type)); ++i) {
    if (type != Bag::Texture || FAILED(bag.GetParamTexture(name.CastToCharPtr(), texture)) || !texture)
      continue;
    const QORString file = QORVisStreamer::GetFileOf(texture);
    // A texture without a file keeps its type, for which WriteBag finds no row.
    if (!file.IsEmpty()) bag.SetParamTexture(name.CastToCharPtr(), file);
  }
}

int QORVisStreamer::WriteParameters(const Bag& parameters, const char* member, int blockForm) {
  if (!member) return WriteBag(parameters, "->");
  const std::string target = GetVariable() + '.' + member;
  // The block form fills a local bag and passes it to the member as a function; the other calls
  // the setters on the member directly.
  return blockForm ? WriteParametersFor(parameters, target + "(parameters)")
                   : WriteBag(parameters, target + '.');
}

int QORVisStreamer::WriteParametersFor(const Bag& parameters, const std::string& call) {
  // The braces let several such pieces stand in one function, each with its own variable called
  // parameters.
  WriteCode("{\n  QORVisParameters parameters;\n");
  const int result = WriteBag(parameters, "  parameters.");
  WriteCode("  " + call + ";\n}\n");
  return result;
}

int QORVisStreamer::WriteBag(const Bag& given, const std::string& prefix) {
  // NameTextures changes the bag, so it works on a copy and the caller keeps the loaded textures.
  Bag parameters = given;
  NameTextures(parameters);
  unsigned count = 0;
  QORString name;
  for (Bag::EParamType type; SUCCEEDED(parameters.GetParamName(count, name, type)); ++count) {
    const Level level(*this, "Param", count);
    const ParameterKind* const kind = FindRow(ParameterKinds, type, &ParameterKind::type);
    // A parameter without a kind still takes up its index with type 0 and is counted in Num, so
    // the numbering of the others has no gap.
    WriteUInt("Type", kind ? kind->code : 0);
    if (!kind) continue;
    WriteCode(prefix + kind->setter + '(');
    WriteString("Name", name, Direct);
    WriteCode(", ");
    WriteParameterValue(parameters, name.CastToCharPtr(), type);
    WriteCode(");\n");
  }
  return WriteUInt("Num", count);
}

void QORVisStreamer::WriteParameterValue(const Bag& bag, const char* name, int type) {
  // The first argument fixes T, and with it the overload of the getter: GetParamTexture exists for
  // a name and for a loaded texture.
  const auto get = [&]<class T>(T value,
                                std::type_identity_t<HRESULT (Bag::*)(const char*, T&) const> getter) {
    (bag.*getter)(name, value);
    return value;
  };
  const char* const key = "Value";
  switch (type) {
    case Bag::Value:
      WriteFloat(key, get(0.f, &Bag::GetParamValue), Direct);
      break;
    case Bag::ColorRGBA:
    case Bag::ColorRGB:
      WriteColorf(key, get(QORVisColorf(), &Bag::GetParamColor), Direct);
      break;
    case Bag::TextureName:
      WriteString(key, get(QORString(), &Bag::GetParamTexture), Direct);
      break;
    case Bag::String:
      WriteString(key, get(QORString(), &Bag::GetParamString), Direct);
      break;
    case Bag::State:
      WriteInt(key, get(0, &Bag::GetParamState), Direct);
      break;
    case Bag::Bool:
      WriteInt(key, get(false, &Bag::GetParamBool), Direct);
      break;
    case Bag::Direction:
      WriteDirection(key, get(QORMathDirectionf(), &Bag::GetParamDirection), Direct);
      break;
    case Bag::Vector:
      WriteVector(key, get(QORMathVectorf(), &Bag::GetParamVector), Direct);
      break;
    case Bag::Position:
      WritePosition(key, get(QORMathPoint(), &Bag::GetParamPosition), Direct);
      break;
    case Bag::Vector2D:
      WriteVector2D(key, get(QORMathVector2Df(), &Bag::GetParamVector2D), Direct);
      break;
    case Bag::Position2D:
      WritePosition2D(key, get(QORMathPoint2D(), &Bag::GetParamPosition2D), Direct);
      break;
    case Bag::Matrix:
      WriteMatrix(key, get(QOR4x4Matrix(), &Bag::GetParamMatrix), Direct);
      break;
    case Bag::ShaderOption: {
      bool on = false;
      unsigned option = 0;
      bag.GetParamShaderOption(name, on, option);
      // The text carries the comma to the next argument, so that both parts form one list: true,
      // 3.
      WriteBool("Activation", on, Direct, on ? "true, " : "false, ");
      WriteUInt(key, option, Direct);
      break;
    }
    case Bag::UVTransfo: {
      QORMathVector2Df scale, offset;
      float rotation = 0;
      bag.GetParamUVTransfo(name, scale, offset, rotation);
      // The store has a key for each component, while the code needs two vectors, so the numbers
      // are stored here and the vectors are written out in the next loop.
      for (const auto& [part, value] : {std::pair{"ScaleU", scale.x},
                                        {"ScaleV", scale.y},
                                        {"TranslateU", offset.x},
                                        {"TranslateV", offset.y}})
        WriteFloat(part, value);
      for (const QORMathVector2Df& v : {scale, offset})
        Emit(Direct, Construct("QORMathVector2Df", {v.x, v.y}) + ", ");
      WriteFloat("Rotate", rotation, Direct);
    }
  }
}

// Names.

unsigned QORVisStreamer::ReadTotal() {
  unsigned total = 0;
  ReadUInt("Total", total);
  // Total is bounded like any stored count, so loops over the names end even if it is damaged.
  return LimitCount(total);
}

HRESULT QORVisStreamer::ReadName(unsigned index, QORString& name) {
  // An index past Total fails even if an old key is still there; RemoveName relies on that.
  return index < ReadTotal() && Load(Indexed("Name", index).c_str(), &name, 1) ? S_OK : E_FAIL;
}

HRESULT QORVisStreamer::FindName(const QORString& name) {
  QORString listed;
  // Ends at the first index that can't be read, so names behind a gap aren't found.
  for (unsigned i = 0; SUCCEEDED(ReadName(i, listed)); ++i) {
    if (listed == name) return S_OK;
  }
  return E_FAIL;
}

void QORVisStreamer::ChangeNames(const std::function<void()>& change) {
  if (!_repository) return;
  // Lives to the end of the function, so the list is read and written back within one exclusive
  // access.
  const QORSysPreferenceRepository::Exclusive exclusive(*_repository);
  // The number of keys may date from before the access began, so it is counted afresh.
  _keyCount.reset();
  change();
  _written = false;  // all is saved now
}

void QORVisStreamer::AddName(const QORString& name) {
  ChangeNames([&] {
    QORString listed;
    unsigned index = 0;
    for (; SUCCEEDED(ReadName(index, listed)); ++index) {
      // A name that is listed already leaves the store as it is.
      if (listed == name) return;
    }
    // It fills the first gap of a damaged list: behind one it would never be found.
    const unsigned total = std::max(ReadTotal(), index + 1);
    // With Total 5 and Name2 missing, index is 2 and Total stays 5, so the names behind the gap
    // come back into reach. A full list of 3 gets Name3 and a Total of 4.
    WriteString(Indexed("Name", index).c_str(), name);
    WriteUInt("Total", total);
  });
}

HRESULT QORVisStreamer::RemoveName(const QORString& name) {
  HRESULT result = E_FAIL;
  ChangeNames([&] {
    // An empty name or a store without Total fails. Otherwise the result is S_OK, even if the name
    // wasn't listed, and keys stored below it are removed too.
    if (unsigned stored = 0; name.IsEmpty() || !ReadUInt("Total", stored)) return;
    std::vector<QORString> kept;
    // Runs to Total instead of stopping at the first failure, so names behind a gap are kept and
    // the gap closes.
    for (unsigned i = 0, total = ReadTotal(); i < total; ++i) {
      if (QORString listed; SUCCEEDED(ReadName(i, listed)) && listed != name) kept.push_back(listed);
    }
    // Taking A from A, B, C writes Name0 = B, Name1 = C and Total = 2. The old Name2 stays, out of
    // reach behind Total.
    for (unsigned i = 0; i < kept.size(); ++i) WriteString(Indexed("Name", i).c_str(), kept[i]);
    WriteUInt("Total", static_cast<unsigned>(kept.size()));
    RemoveObject(name, kept);
    result = S_OK;
  });
  return result;
}

// In both layouts. In the older one "A.B" lies inside "A", and stays.
void QORVisStreamer::RemoveObject(const QORString& name, const std::vector<QORString>& kept) {
  // Both prefixes end in a dot, so removing "A" doesn't touch the keys of "AB".
  const std::string plain = name.CastToCharPtr() + std::string("."),
                    escaped = Escape(name.CastToCharPtr()) + '.';
  std::vector<std::string> inside;
  for (const QORString& other : kept) {
    if (std::string_view(other.CastToCharPtr()).starts_with(plain))
      inside.push_back(other.CastToCharPtr() + std::string("."));
  }
  ForEachKey(*_repository, [&](std::string_view key) {
    const auto leadsTo = [key](const std::string& prefix) { return key.starts_with(prefix); };
    if (leadsTo(escaped) || leadsTo(plain)) {
      // With "A.B" kept, removing "A" deletes A.Num but spares A.B.Num. The view covers the whole
      // buffer of ForEachKey, so its data ends in a zero as DelPreference needs.
      if (std::ranges::none_of(inside, leadsTo)) _repository->DelPreference(key.data());
    }
  });
}

HRESULT QORVisStreamer::SwapNames(unsigned first, unsigned second) {
  QORString names[2];
  if (FAILED(ReadName(first, names[0])) || FAILED(ReadName(second, names[1]))) return E_FAIL;
  // The change goes by the two names, not by their indexes, so it still finds them if they have
  // moved since they were read. Only the list changes, not the keys of the objects.
  ChangeNames([&] {
    QORString listed;
    for (unsigned i = 0; SUCCEEDED(ReadName(i, listed)); ++i) {
      // The comparison is the index: the first name gives 1 and so the second name, and the second
      // gives 0 and so the first.
      if (listed == names[0] || listed == names[1])
        WriteString(Indexed("Name", i).c_str(), names[listed == names[0]]);
    }
  });
  return S_OK;
}

QORString QORVisStreamer::ReadDefaultName(const QORString& fallback, const QORString& suffix) {
  const Level level(*this, "Default" + suffix);
  QORString name = fallback;
  // The fallback stays if no default is stored. With the suffix Sky the key is DefaultSky.Name.
  Load("Name", &name, 1);
  return name;
}

void QORVisStreamer::WriteDefaultName(const QORString& name, const QORString& suffix) {
  const Level level(*this, "Default" + suffix);
  // An empty name isn't written, so it doesn't clear a default that was stored before.
  if (!name.IsEmpty()) WriteString("Name", name);
}
