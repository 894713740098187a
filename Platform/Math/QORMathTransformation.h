/*
 * Holds coordinate systems and the affine maps between them. A transformation maps a point by
 * weighting the images of X, Y and Z with its coordinates and adding the translation. Two axis
 * systems give the map that converts coordinates from one into the other. The products with
 * points, vectors, directions and other transformations differ in whether the translation counts.
 * Arrays of numbers enter through SetCoefficients, which tests them all before it changes a
 * member.
 */
#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORSysTypes.h"

// Axis system: an origin and three directions.
class QORMathAxis {
 public:
  constexpr QORMathAxis() : m_Directions{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}} {}
  constexpr QORMathAxis(const QORMathPoint& origin, const QORMathDirection& first,
                        const QORMathDirection& second, const QORMathDirection& third)
      : m_Origin(origin), m_Directions{first, second, third} {}

  constexpr const QORMathPoint& GetOrigin() const { return m_Origin; }
  constexpr const QORMathDirection& GetFirstDirection() const { return m_Directions[0]; }
  constexpr const QORMathDirection& GetSecondDirection() const { return m_Directions[1]; }
  constexpr const QORMathDirection& GetThirdDirection() const { return m_Directions[2]; }
  constexpr void GetDirections(QORMathDirection& first, QORMathDirection& second,
                               QORMathDirection& third) const {
    first = m_Directions[0], second = m_Directions[1], third = m_Directions[2];
  }

  constexpr void SetOrigin(const QORMathPoint& origin) { m_Origin = origin; }
  // Stored as given: nothing here makes them orthogonal, although QORMathTransformation::Set needs
  // that of its target system.
  constexpr void SetDirections(const QORMathDirection& first, const QORMathDirection& second,
                               const QORMathDirection& third) {
    m_Directions[0] = first, m_Directions[1] = second, m_Directions[2] = third;
  }
  // Takes the directions of three vectors.
  constexpr void SetVectors(const QORMathVector& first, const QORMathVector& second,
                            const QORMathVector& third) {
    SetDirections(QORMathDirection(first), QORMathDirection(second), QORMathDirection(third));
  }

  friend constexpr bool operator==(const QORMathAxis& a, const QORMathAxis& b) {
    return a.m_Origin == b.m_Origin && a.m_Directions[0] == b.m_Directions[0] &&
           a.m_Directions[1] == b.m_Directions[1] && a.m_Directions[2] == b.m_Directions[2];
  }

 private:
  QORMathPoint m_Origin;
  QORMathDirection m_Directions[3];
};

// The counterpart in the plane, by default with the directions X and Y.
class QORMathAxis2D {
 public:
  constexpr QORMathAxis2D() : m_Directions{{1, 0}, {0, 1}} {}
  constexpr QORMathAxis2D(const QORMathPoint2D& origin, const QORMathDirection2D& first,
                          const QORMathDirection2D& second)
      : m_Origin(origin), m_Directions{first, second} {}

  constexpr const QORMathPoint2D& GetOrigin() const { return m_Origin; }
  constexpr const QORMathDirection2D& GetFirstDirection() const { return m_Directions[0]; }
  constexpr const QORMathDirection2D& GetSecondDirection() const { return m_Directions[1]; }

  constexpr void SetOrigin(const QORMathPoint2D& origin) { m_Origin = origin; }
  constexpr void SetDirections(const QORMathDirection2D& first, const QORMathDirection2D& second) {
    m_Directions[0] = first, m_Directions[1] = second;
  }

 private:
  QORMathPoint2D m_Origin;
  QORMathDirection2D m_Directions[2];
};

// Affine transformation in double: the images of the three axes and a translation.
// A * B applies B first: the opposite order of QOR4x4Matrix.
class QORMathTransformation {
 public:
  // The identity.
  constexpr QORMathTransformation() : m_Axes{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}} {}
  constexpr QORMathTransformation(const QORMathVector& x, const QORMathVector& y, const QORMathVector& z,
                                  const QORMathVector& translation)
      : m_Axes{x, y, z}, m_Translation(translation) {}
  explicit constexpr QORMathTransformation(const QORMathVector& translation) : QORMathTransformation() {
    m_Translation = translation;
  }
  // From the elements of a QOR4x4Matrix; the identity when one of them is not finite.
  explicit QORMathTransformation(const double (&matrix)[16]) : QORMathTransformation() {
    // The result can be dropped: on failure nothing is written, and the identity from the
    // delegated constructor stays.
    SetCoefficients(matrix, 16);
  }
  // Right-handed rotation about the axis through a point; the angle in radians.
  QORMathTransformation(const QORMathPoint& center, const QORMathDirection& axis, double angle)
      : QORMathTransformation() {
    const double c = std::cos(angle), s = std::sin(angle);
    // Rodrigues' formula, where ^ is the cross and * the dot product. About Z by a quarter turn, c
    // is 0 and s is 1, so X becomes Z ^ X = Y.
    for (QORMathVector& v : m_Axes) v = v * c + (axis ^ v) * s + axis * ((axis * v) * (1 - c));
    // Keeps the center in place. The translation is still zero here, so the product is the center
    // turned about the origin: (1, 0, 0) after half a turn about Z is (-1, 0, 0), which leaves a
    // translation of (2, 0, 0).
    m_Translation = center - (*this * center);
  }
  QORMathTransformation(const QORMathAxis& from, const QORMathAxis& to) : QORMathTransformation() {
    Set(from, to);
  }

  // Change of coordinates: takes coordinates in `from` to coordinates in `to`, whose directions are
  // orthogonal.
  constexpr void Set(const QORMathAxis& from, const QORMathAxis& to) {
    // The dot product with a direction of `to` is the coordinate along it, so no matrix has to be
    // inverted.
    const auto in = [&to](const QORMathVector& v) {
      return QORMathVector(v * to.GetFirstDirection(), v * to.GetSecondDirection(),
                           v * to.GetThirdDirection());
    };
    m_Axes[0] = in(from.GetFirstDirection());
    m_Axes[1] = in(from.GetSecondDirection());
    m_Axes[2] = in(from.GetThirdDirection());
    // Where `to` sees the origin of `from`: with equal directions and origins at x = 5 and x = 2,
    // the translation is 3 along X.
    m_Translation = in(from.GetOrigin() - to.GetOrigin());
  }

  // The first `count` of: images of X, Y and Z, translation. 16 gives four rows of four, as in a
  // QOR4x4Matrix.
  constexpr void GetCoefficients(double* values, int count = 12) const {
    const int width = count == 16 ? 4 : 3;
    for (int i = 0; i < count; ++i) {
      const int row = i / width, column = i % width;
      // The fourth column is not stored but made up as 0, 0, 0, 1: value 7 is row 1, column 3 and
      // gives 0, value 15 gives 1. Value 13 is row 3, column 1, the Y of the translation.
      values[i] = column == 3 ? row == 3 : row < 3 ? m_Axes[row][column] : m_Translation[column];
    }
  }
  constexpr void GetCoef(double* values, int count = 12) const { GetCoefficients(values, count); }
  // Takes 12 or 16 values in the order above. E_FAIL, and no change, for another count or a value not finite.
  HRESULT SetCoefficients(const double* values, int count = 12) {
    if (!values || (count != 12 && count != 16)) return E_FAIL;
    for (int i = 0; i < count; ++i)
      if (!std::isfinite(values[i])) return E_FAIL;
    // Rows are 3 or 4 values apart, so the translation starts at 9 or 12. The fourth value of a
    // row must be finite but is otherwise ignored.
    const int width = count / 4;
    for (int row = 0; row < 3; ++row) m_Axes[row] = QORMathVector(values + row * width);
    m_Translation = QORMathVector(values + 3 * width);
    return S_OK;
  }

  constexpr const QORMathVector& GetVector() const { return m_Translation; }
  constexpr void SetVector(const QORMathVector& translation) { m_Translation = translation; }
  constexpr int IsIdentity() const { return *this == QORMathTransformation(); }
  // Signed volume that the unit cube is mapped to: 8 for a scaling by 2, negative for a mirroring,
  // 0 when space is flattened.
  constexpr double GetDeterminant() const { return m_Axes[0] * (m_Axes[1] ^ m_Axes[2]); }

  // E_FAIL, and no change of the output, when there is none.
  HRESULT GetInverse(QORMathTransformation& inverse) const {
    const double determinant = GetDeterminant();
    // The second test also refuses NaN and determinants such as 1e-310, whose reciprocal
    // overflows. No tolerance is applied, so strong reductions can still be inverted.
    if (determinant == 0 || !std::isfinite(1 / determinant)) return E_FAIL;
    // The rows of the inverse are the cross products of the images.
    const QORMathVector x = (m_Axes[1] ^ m_Axes[2]) / determinant, y = (m_Axes[2] ^ m_Axes[0]) / determinant,
                        z = (m_Axes[0] ^ m_Axes[1]) / determinant;
    const QORMathVector t = m_Translation;
    // The constructor takes images, which are the columns, so the rows x, y and z are transposed
    // here. The old translation goes through the inverse and changes sign: scaling by 2 and moving
    // by 4 along X gives a factor of 0.5 and a translation of -2, which takes 6 back to 1.
    inverse = QORMathTransformation({x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z},
                                    {-(x * t), -(y * t), -(z * t)});
    return S_OK;
  }

  constexpr QORMathPoint operator*(const QORMathPoint& p) const {
    return {p.x * m_Axes[0].x + p.y * m_Axes[1].x + p.z * m_Axes[2].x + m_Translation.x,
            p.x * m_Axes[0].y + p.y * m_Axes[1].y + p.z * m_Axes[2].y + m_Translation.y,
            p.x * m_Axes[0].z + p.y * m_Axes[1].z + p.z * m_Axes[2].z + m_Translation.z};
  }
  // A vector is a difference of two points, in which the translation cancels out.
  constexpr QORMathVector operator*(const QORMathVector& v) const {
    return {v.x * m_Axes[0].x + v.y * m_Axes[1].x + v.z * m_Axes[2].x,
            v.x * m_Axes[0].y + v.y * m_Axes[1].y + v.z * m_Axes[2].y,
            v.x * m_Axes[0].z + v.y * m_Axes[1].z + v.z * m_Axes[2].z};
  }
  constexpr QORMathDirection operator*(const QORMathDirection& d) const {
    // Without the cast this operator would choose itself again and never return.
    return QORMathDirection(*this * static_cast<const QORMathVector&>(d));
  }
  // The translation of `b` is mapped as a vector, so this object's own one is added by hand. If A
  // moves by 1 along X and B scales by 2, A * B takes x = 1 to 3, and B * A takes it to 4.
  constexpr QORMathTransformation operator*(const QORMathTransformation& b) const {
    return {*this * b.m_Axes[0], *this * b.m_Axes[1], *this * b.m_Axes[2],
            *this * b.m_Translation + m_Translation};
  }

  friend constexpr bool operator==(const QORMathTransformation& a, const QORMathTransformation& b) {
    return a.m_Axes[0] == b.m_Axes[0] && a.m_Axes[1] == b.m_Axes[1] && a.m_Axes[2] == b.m_Axes[2] &&
           a.m_Translation == b.m_Translation;
  }

 private:
  // Images of X, Y and Z, that is, the columns of the matrix in the usual notation for column
  // vectors.
  QORMathVector m_Axes[3];
  QORMathVector m_Translation;
};
