/*
 * Keeps named, typed parameters and reports through HRESULT whether a call changed, found or
 * missed one. Setters obtain a record for a name and type, then write its numbers, text, texture
 * or matrix; getters find the record and copy the same part out. Numeric kinds share one array of
 * doubles, so a setter and its getter must agree on the order of the values. The letter holds the
 * records by name and, apart from them, a list of names that gives each parameter its index; both
 * must hold the same names.
 */
#include "ambiance/QORVisParameters.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "Math/QORMathConstant.h"
#include "ambiance/QORVisColor.h"
#include "ambiance/l_QORVisParameters.h"
#include "textures/IVisTexture.h"

namespace {

using Record = l_QORVisParameters::Record;

// Ends each state name in a record's text, the last one included. A name can't contain it, since
// GetParamState would split the name there.
constexpr char EndOfStateName = ';';
// Replaces a UV scale of zero or below before the division, so the axis gets length 100 instead of
// becoming infinite or flipping.
constexpr float SmallestUVScale = 0.01f;

// S_FALSE is a success code too: a caller that tests with FAILED sees no error when the value was
// already there, and one that needs to know about a change must compare with S_OK.
HRESULT Changed(bool changed) {
  return changed ? S_OK : S_FALSE;
}

template <class T>
bool Assign(T& target, const T& value) {
  if (target == value) return false;
  target = value;
  return true;
}

// The position of a value in the call is its slot in the record. Widening to double keeps float,
// bool and 32-bit integer values exact, so they come back unchanged.
HRESULT SetNumbers(Record* record, auto... values) {
  return record ? Changed(record->SetNumbers({static_cast<double>(values)...})) : E_FAIL;
}

// Writes the numbers first and then the names, so that a change in one never skips the other. The
// same value with new names gives S_FALSE from SetNumbers, but S_OK here. A null record stops
// before the names and passes on E_FAIL.
HRESULT SetNamedState(Record* record, const QORString& names, auto... values) {
  const HRESULT result = SetNumbers(record, values...);
  return record && Assign(record->text, names) ? S_OK : result;
}

// Reads as many leading numbers as there are targets, so a caller may ask for the value without
// its limits. Without a record the targets keep what they held.
template <class... T>
HRESULT GetNumbers(const Record* record, T&... values) {
  if (!record) return E_FAIL;
  // The comma fold runs from left to right: the first target takes slot 0, the next slot 1,
  // matching the order given to SetNumbers.
  const double* number = record->numbers.data();
  ((values = static_cast<T>(*number++)), ...);
  return S_OK;
}

HRESULT SetText(Record* record, const QORString& text) {
  return record ? Changed(Assign(record->text, text)) : E_FAIL;
}

HRESULT GetText(const Record* record, QORString& text) {
  if (!record) return E_FAIL;
  text = record->text;
  return S_OK;
}

// The ranges are walked in step and paired by position, so the names have to be compared as well
// as the values.
constexpr auto AreSame = [](const auto& a, const auto& b) {
  return a.first == b.first && a.second.HasValueOf(b.second);
};

}  // namespace

QORVisParameters::QORVisParameters() : _letter(new l_QORVisParameters) {}
// The copy gets a letter of its own, so parameters added to or removed from one object don't
// appear in the other.
QORVisParameters::QORVisParameters(const QORVisParameters& other)
    : _letter(new l_QORVisParameters(*other._letter)) {}
QORVisParameters::~QORVisParameters() = default;

QORVisParameters& QORVisParameters::operator=(const QORVisParameters& other) {
  *_letter = *other._letter;
  return *this;
}

HRESULT QORVisParameters::SetParamValue(const char* name, float value, unsigned flags) {
  return SetNumbers(_letter->Obtain(name, Value, flags), value);
}
// Slots 0 to 3 hold value, lower, upper and step. The value isn't clamped to the limits here.
HRESULT QORVisParameters::SetParamValue(const char* name, float value, float lower, float upper, float step,
                                        unsigned flags) {
  return SetNumbers(_letter->Obtain(name, Value, flags), value, lower, upper, step);
}
HRESULT QORVisParameters::GetParamValue(const char* name, float& value) const {
  return GetNumbers(_letter->Find(name, Value), value);
}
HRESULT QORVisParameters::GetParamValue(const char* name, float& value, float& lower, float& upper,
                                        float& step) const {
  return GetNumbers(_letter->Find(name, Value), value, lower, upper, step);
}

HRESULT QORVisParameters::SetParamState(const char* name, int value, unsigned flags) {
  return SetNumbers(_letter->Obtain(name, State, flags), value);
}
HRESULT QORVisParameters::SetParamState(const char* name, int value, int lower, int upper, unsigned flags) {
  // The default text replaces names that an earlier call stored, so GetParamState has no old ones
  // to split.
  return SetNamedState(_letter->Obtain(name, State, flags), QORString(), value, lower, upper);
}

HRESULT QORVisParameters::SetParamState(const char* name, int value, const QORListValQORUnicodeString& names,
                                        unsigned flags) {
  std::string text;
  // Two states "Off" and "On" become "Off;On;", stored with the limits 0 and 1.
  for (const QORUnicodeString& state : names) (text += state.ConvertToChar()) += EndOfStateName;
  return SetNamedState(_letter->Obtain(name, State, flags), text.c_str(), value, 0, names.Size() - 1);
}

HRESULT QORVisParameters::SetParamState(const char* name, int value, const QORUnicodeString& names,
                                        unsigned flags) {
  std::string text = names.ConvertToChar();
  // GetParamState takes only names followed by the mark, so "Off;On" must become "Off;On;" or its
  // last name would be lost. The empty test comes first because back() needs at least one
  // character.
  if (!text.empty() && text.back() != EndOfStateName) text += EndOfStateName;
  return SetNamedState(_letter->Obtain(name, State, flags), text.c_str(), value);
}

HRESULT QORVisParameters::GetParamState(const char* name, int& value) const {
  return GetNumbers(_letter->Find(name, State), value);
}

HRESULT QORVisParameters::GetParamState(const char* name, int& value, int& lower, int& upper,
                                        QORListValQORUnicodeString& names) const {
  const Record* const record = _letter->Find(name, State);
  if (FAILED(GetNumbers(record, value, lower, upper))) return E_FAIL;
  // This view points into the record's own text, so cutting its front below leaves the stored
  // names as they are.
  std::string_view text = record->text.CastToCharPtr();
  // For "Off;On;" the mark is found at 3: "Off" is taken and four characters go. Then it is found
  // at 2, "On" is taken, and the empty rest ends the loop.
  for (size_t end; (end = text.find(EndOfStateName)) != text.npos; text.remove_prefix(end + 1))
    names.Append(QORString(text.substr(0, end)).ConvertToUnicode());
  if (names.Size() > 0) lower = 0, upper = names.Size();
  return S_OK;
}

HRESULT QORVisParameters::SetParamBool(const char* name, bool value, unsigned flags) {
  return SetNumbers(_letter->Obtain(name, Bool, flags), value);
}
HRESULT QORVisParameters::GetParamBool(const char* name, bool& value) const {
  return GetNumbers(_letter->Find(name, Bool), value);
}

HRESULT QORVisParameters::SetParamString(const char* name, const QORString& value, unsigned flags) {
  return SetText(_letter->Obtain(name, String, flags), value);
}
HRESULT QORVisParameters::GetParamString(const char* name, QORString& value) const {
  return GetText(_letter->Find(name, String), value);
}

HRESULT QORVisParameters::SetParamShaderOption(const char* name, bool on, unsigned option) {
  // The switch goes in slot 0 and the option in slot 1, the order in which GetParamShaderOption
  // reads them. The flags are fixed at 0, as callers can't pass any.
  return SetNumbers(_letter->Obtain(name, ShaderOption, 0), on, option);
}
HRESULT QORVisParameters::GetParamShaderOption(const char* name, bool& on, unsigned& option) const {
  return GetNumbers(_letter->Find(name, ShaderOption), on, option);
}

HRESULT QORVisParameters::SetParamColorRGB(const char* name, const QORVisColorf& color, unsigned flags) {
  // The colour's own alpha is ignored and 1 is stored, so GetParamColor can read four numbers from
  // either colour type.
  return SetNumbers(_letter->Obtain(name, ColorRGB, flags), color.Red(), color.Green(), color.Blue(), 1);
}
HRESULT QORVisParameters::SetParamColorRGBA(const char* name, const QORVisColorf& color, unsigned flags) {
  return SetNumbers(_letter->Obtain(name, ColorRGBA, flags), color.Red(), color.Green(), color.Blue(),
                    color.Alpha());
}
// Looks for an RGBA parameter first and then for an RGB one, so callers needn't know which setter
// was used. The numbers are written straight into the colour through its RGBA pointer; if neither
// is found, they stay as they were.
HRESULT QORVisParameters::GetParamColor(const char* name, QORVisColorf& color) const {
  const Record* const withAlpha = _letter->Find(name, ColorRGBA);
  float* const rgba = color.RGBA();
  return GetNumbers(withAlpha ? withAlpha : _letter->Find(name, ColorRGB), rgba[0], rgba[1], rgba[2],
                    rgba[3]);
}

// File names and texture objects are kept under different parameter types, so a name set here is
// read with the QORString overload of GetParamTexture.
HRESULT QORVisParameters::SetParamTexture(const char* name, const QORString& fileName, unsigned flags) {
  return SetText(_letter->Obtain(name, TextureName, flags), fileName);
}
HRESULT QORVisParameters::SetParamTexture(const char* name, const IVisTexturePtr& texture, unsigned flags) {
  Record* const record = _letter->Obtain(name, Texture, flags);
  return record ? Changed(Assign(record->texture, texture)) : E_FAIL;
}
HRESULT QORVisParameters::GetParamTexture(const char* name, QORString& fileName) const {
  return GetText(_letter->Find(name, TextureName), fileName);
}
HRESULT QORVisParameters::GetParamTexture(const char* name, IVisTexturePtr& texture) const {
  const Record* const record = _letter->Find(name, Texture);
  // A miss clears the caller's pointer, whereas GetNumbers and GetText leave their targets alone.
  texture = record ? record->texture : IVisTexturePtr::kNullPtr;
  return record ? S_OK : E_FAIL;
}

HRESULT QORVisParameters::SetParamDirection(const char* name, const QORMathDirectionf& direction,
                                            unsigned flags) {
  // The components are stored as given, with no normalising here or in the getter.
  return SetNumbers(_letter->Obtain(name, Direction, flags), direction.x, direction.y, direction.z);
}
HRESULT QORVisParameters::GetParamDirection(const char* name, QORMathDirectionf& direction) const {
  return GetNumbers(_letter->Find(name, Direction), direction.x, direction.y, direction.z);
}

HRESULT QORVisParameters::SetParamVector(const char* name, const QORMathVector& vector, unsigned flags) {
  return SetNumbers(_letter->Obtain(name, Vector, flags), vector.x, vector.y, vector.z);
}
HRESULT QORVisParameters::SetParamVector(const char* name, const QORMathVectorf& vector, unsigned flags) {
  // Both precisions share the Vector type and its doubles, so either getter can read what either
  // setter wrote.
  return SetParamVector(name, QORMathVector(vector), flags);
}
HRESULT QORVisParameters::GetParamVector(const char* name, QORMathVector& vector) const {
  return GetNumbers(_letter->Find(name, Vector), vector.x, vector.y, vector.z);
}
HRESULT QORVisParameters::GetParamVector(const char* name, QORMathVectorf& vector) const {
  // Resets the result first, so a miss doesn't leave the caller's old components; the double
  // overload does leave them.
  vector = QORMathVectorf();
  return GetNumbers(_letter->Find(name, Vector), vector.x, vector.y, vector.z);
}

HRESULT QORVisParameters::SetParamPosition(const char* name, const QORMathPoint& position, unsigned flags) {
  return SetNumbers(_letter->Obtain(name, Position, flags), position.x, position.y, position.z);
}
HRESULT QORVisParameters::GetParamPosition(const char* name, QORMathPoint& position) const {
  return GetNumbers(_letter->Find(name, Position), position.x, position.y, position.z);
}

HRESULT QORVisParameters::SetParamVector2D(const char* name, const QORMathVector2Df& vector, unsigned flags) {
  return SetNumbers(_letter->Obtain(name, Vector2D, flags), vector.x, vector.y);
}
HRESULT QORVisParameters::GetParamVector2D(const char* name, QORMathVector2Df& vector) const {
  return GetNumbers(_letter->Find(name, Vector2D), vector.x, vector.y);
}

HRESULT QORVisParameters::SetParamPosition2D(const char* name, const QORMathPoint2D& position,
                                             unsigned flags) {
  return SetNumbers(_letter->Obtain(name, Position2D, flags), position.x, position.y);
}
HRESULT QORVisParameters::GetParamPosition2D(const char* name, QORMathPoint2D& position) const {
  return GetNumbers(_letter->Find(name, Position2D), position.x, position.y);
}

HRESULT QORVisParameters::SetParamMatrix(const char* name, const QOR4x4Matrix& matrix, unsigned flags) {
  Record* const record = _letter->Obtain(name, Matrix, flags);
  if (!record) return E_FAIL;
  // A record may not hold a matrix yet, so that is tested before the comparison. The first matrix
  // is then stored as a change.
  if (record->matrix && record->matrix->IsEqualTo(matrix)) return S_FALSE;
  record->matrix = matrix;
  return S_OK;
}

HRESULT QORVisParameters::GetParamMatrix(const char* name, QOR4x4Matrix& matrix) const {
  const Record* const record = _letter->Find(name, Matrix);
  // Finding the record isn't enough: it must hold a matrix before it can be dereferenced.
  if (!record || !record->matrix) return E_FAIL;
  matrix = *record->matrix;
  return S_OK;
}

HRESULT QORVisParameters::SetParamUVTransfo(const char* name, const QORMathVector2Df& scale,
                                            const QORMathVector2Df& offset, float rotation, unsigned flags) {
  // The slots are scale x and y, offset x and y, then the rotation, which the matrix getter takes
  // to be in degrees.
  return SetNumbers(_letter->Obtain(name, UVTransfo, flags), scale.x, scale.y, offset.x, offset.y, rotation);
}
HRESULT QORVisParameters::GetParamUVTransfo(const char* name, QORMathVector2Df& scale,
                                            QORMathVector2Df& offset, float& rotation) const {
  return GetNumbers(_letter->Find(name, UVTransfo), scale.x, scale.y, offset.x, offset.y, rotation);
}

// Turns the five stored numbers into a matrix whose axes are rotated and divided by the scale.
// With scale (2, 4), offset (1, 1) and no rotation, u is (0.5, 0, 0), v is (0, 0.25, 0) and the
// origin is (0.5, 0.25, 0). On a miss the matrix isn't touched.
HRESULT QORVisParameters::GetParamUVTransfo(const char* name, QOR4x4Matrix& matrix) const {
  QORMathVector2Df scale, offset;
  float rotation = 0;
  if (FAILED(GetParamUVTransfo(name, scale, offset, rotation))) return E_FAIL;
  const double c = std::cos(rotation * QORDegreeToRadian), s = std::sin(rotation * QORDegreeToRadian);
  const QORMathVector u = QORMathVector(c, -s, 0) / (scale.x > 0 ? scale.x : SmallestUVScale);
  const QORMathVector v = QORMathVector(s, c, 0) / (scale.y > 0 ? scale.y : SmallestUVScale);
  // The offset runs along the rotated and scaled axes, so a larger scale also shortens the shift.
  matrix.SetComponents(u, v, QORMathK, QORMathPoint(v * offset.y + u * offset.x));
  return S_OK;
}

unsigned QORVisParameters::GetParamNumber() const {
  return static_cast<unsigned>(_letter->order.size());
}

HRESULT QORVisParameters::GetParamName(unsigned index, QORString& name) const {
  EParamType type;
  return GetParamName(index, name, type);
}

HRESULT QORVisParameters::GetParamName(unsigned index, QORString& name, EParamType& type) const {
  unsigned flags;
  return GetParamName(index, name, type, flags);
}

HRESULT QORVisParameters::GetParamName(unsigned index, QORString& name, EParamType& type,
                                       unsigned& flags) const {
  // Valid indices run from 0 to GetParamNumber() - 1; being unsigned, the index needs no lower
  // test.
  if (index >= GetParamNumber()) return E_FAIL;
  // The index counts along the list of names, and at() throws if a listed name has no record.
  const Record& record = _letter->records.at(_letter->order[index]);
  name = _letter->order[index].c_str();
  type = record.type;
  flags = record.flags;
  return S_OK;
}

// Answers 1 for a parameter of any type, and 0 for a null name.
unsigned QORVisParameters::IsParamAvailable(const char* name) const {
  return name && _letter->records.contains(name);
}

void QORVisParameters::SetModificationMode(EModificationMode mode) {
  _letter->mode = mode;
}

// Both containers must be emptied together, or GetParamName would look up names without records.
// The modification mode stays.
void QORVisParameters::EmptyParams() {
  _letter->order.clear();
  _letter->records.clear();
}

// The renamed parameter keeps its place and replaces one that already has the new name. With A, B,
// C in order, renaming A to C drops the old C and leaves C, B. Indices after a dropped name move
// down by one.
HRESULT QORVisParameters::ReplaceParamName(const char* oldName, const char* newName) {
  if (!newName || !IsParamAvailable(oldName)) return E_FAIL;
  // Taking the entry out before the erase protects it when both names are equal: the erase then
  // finds nothing, and the entry goes back under the same name.
  auto entry = _letter->records.extract(oldName);
  if (_letter->records.erase(newName)) std::erase(_letter->order, newName);
  *std::ranges::find(_letter->order, entry.key()) = newName;
  // The key can be changed only while the entry is outside the container; the record moves along
  // without being copied.
  entry.key() = newName;
  _letter->records.insert(std::move(entry));
  return S_OK;
}

void QORVisParameters::Update(const QORVisParameters& other, const char* prefix, const char* suffix) {
  // Obtain can add records to the container being walked, so updating from itself works on a copy.
  // The copy has another address, so this happens once.
  if (&other == this) return Update(QORVisParameters(other), prefix, suffix);
  for (const auto& [name, source] : other._letter->records) {
    // A null prefix or suffix adds nothing: "a", "x" and null give "ax".
    const std::string fullName = (prefix ? prefix : "") + name + (suffix ? suffix : "");
    // The whole record is overwritten, not just its value. Where Obtain gives none, that parameter
    // is skipped and the rest go on.
    if (Record* const record = _letter->Obtain(fullName.c_str(), source.type, source.flags)) *record = source;
  }
}

int QORVisParameters::operator!=(const QORVisParameters& other) const {
  // Only the records are compared, so the list that gives the parameters their indices has no say.
  return !std::ranges::equal(_letter->records, other._letter->records, AreSame);
}

bool QORVisParameters::IsSameShaderOptions(const QORVisParameters& other) const {
  return std::ranges::equal(_letter->records, other._letter->records, [](const auto& a, const auto& b) {
    return a.second.type != ShaderOption || AreSame(a, b);
  });
}
