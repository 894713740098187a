#pragma once

#include "Math/QORMathConstant.h"
#include "Math/QORMathPoint.h"

class QORMathPlane;

// Box along the axes. It starts empty: its low corner at plus infinity, its high corner at minus infinity.
class QORMathBox {
 public:
  constexpr QORMathBox() = default;
  constexpr QORMathBox(const QORMathPoint& low, const QORMathPoint& high) : m_Low(low), m_High(high) {}

  constexpr void SetLow(const QORMathPoint& low) { m_Low = low; }
  constexpr void SetHigh(const QORMathPoint& high) { m_High = high; }

  constexpr const QORMathPoint& GetLowLimit() const { return m_Low; }
  constexpr const QORMathPoint& GetHighLimit() const { return m_High; }
  // E_FAIL, and no output, for an empty box.
  constexpr HRESULT GetLimits(QORMathPoint& low, QORMathPoint& high) const {
    if (!(m_Low.x <= m_High.x && m_Low.y <= m_High.y && m_Low.z <= m_High.z)) return E_FAIL;
    low = m_Low, high = m_High;
    return S_OK;
  }
  constexpr QORMathPoint GetBoxCenter() const {
    return {(m_Low.x + m_High.x) / 2, (m_Low.y + m_High.y) / 2, (m_Low.z + m_High.z) / 2};
  }

  // 1 when the plane cuts or touches the box.
  QOR_EXPORT int IsIntersecting(const QORMathPlane& plane) const;

 private:
  QORMathPoint m_Low{QORMathInfinite, QORMathInfinite, QORMathInfinite};
  QORMathPoint m_High{-QORMathInfinite, -QORMathInfinite, -QORMathInfinite};
};

// Box along axes of its own.
class QORMathOBB {
 public:
  constexpr QORMathOBB() = default;
  constexpr QORMathOBB(const QORMathPoint& center, const QORMathDirection& first,
                       const QORMathDirection& second, const QORMathDirection& third,
                       const QORMathVector& halfExtents)
      : m_Center(center), m_Axes{first, second, third}, m_HalfExtents(halfExtents) {}

  constexpr const QORMathPoint& GetCenter() const { return m_Center; }
  constexpr const QORMathDirection& GetAxis(int i) const { return m_Axes[i]; }
  constexpr double GetHalfExtent(int i) const { return m_HalfExtents[i]; }

 private:
  QORMathPoint m_Center;
  QORMathDirection m_Axes[3] = {QORMathI, QORMathJ, QORMathK};
  QORMathVector m_HalfExtents;
};

// The smallest rectangle around points, in any orientation.
class QORMathOBB2D {
 public:
  QOR_EXPORT QORMathOBB2D(const QORMathPoint2D* points, int count);

  // 4, or 0 when there was no point.
  constexpr int GetCornerCount() const { return m_Count; }
  // 1 to 4, counter-clockwise.
  constexpr const QORMathPoint2D& GetCorner(int number) const { return m_Corners[number - 1]; }

 private:
  QORMathPoint2D m_Corners[4];
  int m_Count = 0;
};
