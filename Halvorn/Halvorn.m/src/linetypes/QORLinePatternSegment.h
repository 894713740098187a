#pragma once

#include <memory>

#include "geometry/QOR3x3Matrix.h"
#include "linetypes/QORLineShape.h"

// One stretch of a line pattern: a length, and a shape that is placed on it.
class QOR_EXPORT QORLinePatternSegment {
 public:
  static constexpr char MemberName[] = "LinePatternSegment", PlainMemberName[] = "PlainPatternSegment";

  QORLinePatternSegment() = default;
  QORLinePatternSegment(const QORLinePatternSegment&) = default;
  QORLinePatternSegment& operator=(const QORLinePatternSegment&) = default;
  virtual ~QORLinePatternSegment() = default;

  float GetLength() const { return _length; }
  void SetLength(float length) { _length = length; }
  const QOR3x3Matrix& GetMatrix() const { return _matrix; }
  void SetMatrix(const QOR3x3Matrix& matrix) { _matrix = matrix; }
  // The shape stays upright where the line turns.
  bool IsUpRight() const { return _isUpRight; }
  void SetUpRight(bool on) { _isUpRight = on; }
  // Copies, both ways: the caller deletes the one that it gets, which is null without a shape.
  void GetLineShape(QORLineShape*& shape) const;
  void SetLineShape(const QORLineShape& shape);

  bool IsEqual(const QORLinePatternSegment& other) const;
  size_t GetHash() const;

  // E_FAIL, and nothing written, without a shape.
  virtual HRESULT Stream(QORJSONObject& parent, float version) const;
  virtual HRESULT UnStream(const QORJSONParser& parser, uint32_t token, float version);
  // A dash or a gap that shows no shape is a member of its own, which older readers pass over.
  bool IsPlain() const;
  void StreamPlain(QORJSONObject& parent) const;
  HRESULT UnStreamPlain(const QORJSONParser& parser, uint32_t token);

 private:
  float _length = 0;
  bool _isUpRight = true;
  std::shared_ptr<const QORLineShape> _shape;
  QOR3x3Matrix _matrix;
};
