/*
 * Keeps values as plain bytes, one after another, and converts them when they are read. SetData
 * turns matrix objects into arrays of numbers, so the stored type is a numeric one; ConvertData
 * copies if the types agree, and otherwise takes each component through a double by Load and
 * Store.
 */
#include "visit/VisSGValue.h"

#include <cmath>
#include <cstring>

#include "geometry/QOR3x3Matrix.h"
#include "geometry/VisMatrixValue.h"

namespace {

// Calls `action` with a value of the scalar kind.
auto WithScalar(int kind, auto&& action) {
  // The value passed is a zero that carries the type. All branches must return the same type,
  // which is why Load's lambda names double as its result.
  switch (kind) {
    case VisDataType_UInt8:
      return action(uint8_t{});
    case VisDataType_UInt16:
      return action(uint16_t{});
    case VisDataType_UInt32:
      return action(uint32_t{});
    case VisDataType_Int8:
      return action(int8_t{});
    case VisDataType_Int16:
      return action(int16_t{});
    case VisDataType_Int32:
      return action(int32_t{});
    case VisDataType_Float:
      return action(float{});
    default:
      return action(double{});
  }
}

_VisDataType AsNumbers(_VisDataType type) {
  return type == VisDataType_Matrix3x3Object   ? VisDataType_Float3x3
         : type == VisDataType_Matrix4x4Object ? VisDataType_Double4x4
                                               : type;
}

}  // namespace

double VisSGValue::Load(int kind, const void* value, int component) {
  return WithScalar(kind, [&](auto scalar) -> double {
    // Copied bytewise, since the stored bytes need not be aligned for the scalar.
    std::memcpy(&scalar, static_cast<const char*>(value) + component * sizeof(scalar), sizeof(scalar));
    return scalar;
  });
}

void VisSGValue::Store(int kind, double number, void* value, int component) {
  WithScalar(kind, [&]<class T>(T scalar) {
    // Integers go through int64_t, so that values too large for the target are cut to its low
    // bits: 300.7 becomes 300 and then 44 as UInt8, and -1.5 becomes 255. NaN and numbers of 2^63
    // or more in size would be undefined to convert, and are stored as 0.
    if constexpr (std::is_floating_point_v<T>)
      scalar = static_cast<T>(number);
    else if (std::abs(number) < 0x1p63)
      scalar = static_cast<T>(static_cast<int64_t>(number));
    std::memcpy(static_cast<char*>(value) + component * sizeof(T), &scalar, sizeof(T));
  });
}

void VisSGValue::SetData(_VisDataType type, std::initializer_list<const void*> values) {
  _type = AsNumbers(type);
  const auto size = static_cast<size_t>(VisDataTypeSizeInBytes(_type));
  _bytes.resize(size * values.size());
  char* at = _bytes.data();
  for (const void* const value : values) {
    if (type == VisDataType_Matrix4x4Object) {
      std::memcpy(at, static_cast<const QOR4x4Matrix*>(value)->GetElements(), size);
    } else if (type == VisDataType_Matrix3x3Object) {
      const float* const m = static_cast<const QOR3x3Matrix*>(value)->GetMatrix();
      // Takes the two axes and the translation out of the object's array and completes them to a
      // 3x3 matrix. ConvertData reads them back from places 0, 1, 3, 4, 6 and 7.
      const float numbers[] = {m[0], m[1], 0, m[4], m[5], 0, m[12], m[13], 1};
      std::memcpy(at, numbers, size);
    } else {
      std::memcpy(at, value, size);
    }
    at += size;
  }
}

HRESULT VisSGValue::ConvertData(unsigned vertex, _VisDataType type, void* out) const {
  const auto size = static_cast<size_t>(VisDataTypeSizeInBytes(_type));
  // Adding in size_t keeps the largest vertex number from wrapping to 0. With three values of 12
  // bytes, vertex 2 ends at 36 and fits, while vertex 3 would need 48.
  if (!out || IsEmpty() || (vertex + size_t{1}) * size > _bytes.size()) return E_FAIL;
  const char* const value = _bytes.data() + vertex * size;
  if (type == _type) {
    std::memcpy(out, value, size);
    return S_OK;
  }
  const int count = VisDataTypeComponentCount(_type);
  // Component counts must agree, and pointers can't pass through a double.
  if (count != VisDataTypeComponentCount(AsNumbers(type)) || type == VisDataType_Pointer ||
      _type == VisDataType_Pointer)
    return E_FAIL;
  double n[16] = {};
  for (int i = 0; i < count; ++i) n[i] = Load(VisDataTypeScalarKind(_type), value, i);
  if (type == VisDataType_Matrix4x4Object) {
    static_cast<QOR4x4Matrix*>(out)->SetElements(n);
  } else if (type == VisDataType_Matrix3x3Object) {
    const auto at = [&](int i) { return static_cast<float>(n[i]); };
    static_cast<QOR3x3Matrix*>(out)->SetComponents(
        QORMathVector2Df(at(0), at(1)), QORMathVector2Df(at(3), at(4)), QORMathPoint2Df(at(6), at(7)));
  } else {
    for (int i = 0; i < count; ++i) Store(VisDataTypeScalarKind(type), n[i], out, i);
  }
  return S_OK;
}
