#pragma once

#include <limits>

#include "Math/QORMathPoint.h"
#include "Math/QORMathTransformation.h"

inline constexpr double QORPI = 3.14159265358979323846;
inline constexpr double QOR2PI = 2 * QORPI;
inline constexpr double QORPIBY2 = QORPI / 2;
inline constexpr double QORDegreeToRadian = QORPI / 180;
inline constexpr double QORRadianToDegree = 180 / QORPI;

inline constexpr double QOREpsilon = 1e-6;
// True infinity: files leave infinite distances out, and empty boxes are told by it.
inline constexpr double QORMathInfinite = std::numeric_limits<double>::infinity();

inline constexpr QORMathVectorf QORMathNullVectorf{};
inline constexpr QORMathPointf QORMathOf{};
inline constexpr QORMathDirection QORMathI{1, 0, 0};
inline constexpr QORMathDirection QORMathJ{0, 1, 0};
inline constexpr QORMathDirection QORMathK{0, 0, 1};
// The absolute axis system.
inline constexpr QORMathAxis QORMathOIJK{};
