#pragma once

#include "Math/QORMathPoint.h"

// Within the default tolerance; greater and lesser by at least that.
QOR_EXPORT int IsZerof(float x);
QOR_EXPORT int IsGreaterf(float a, float b);
QOR_EXPORT int IsLesserf(float a, float b);
QOR_EXPORT int IsIdenticalPoint(const QORMathPointf& p, const QORMathPointf& q, const float& tolerance);

// Some direction at right angles to this one.
QOR_EXPORT QORMathDirectionf GetOrthogonalDirection(const QORMathDirectionf& direction);

// Parallel or opposite. The tolerance is what the cosine may lack of 1.
QOR_EXPORT int AreDirectionsColinears(const QORMathDirectionf& a, const QORMathDirectionf& b,
                                      float tolerance);
QOR_EXPORT int AreDirectionsOrthogonal(const QORMathDirectionf& a, const QORMathDirectionf& b,
                                       float tolerance);

// From here on the tolerance is a sine, for right angles a cosine. The second forms also give the product.
QOR_EXPORT int IsColinearDirection(const QORMathDirectionf& a, const QORMathDirectionf& b,
                                   const float& tolerance);
QOR_EXPORT int IsColinearDirection(const QORMathDirectionf& a, const QORMathDirectionf& b,
                                   const float& tolerance, QORMathVectorf& cross);
QOR_EXPORT int IsOrthogonalDirection(const QORMathDirectionf& a, const QORMathDirectionf& b,
                                     const float& tolerance);
QOR_EXPORT int IsOrthogonalDirection(const QORMathDirectionf& a, const QORMathDirectionf& b,
                                     const float& tolerance, float& dot);
QOR_EXPORT int IsSameDirection(const QORMathDirectionf& a, const QORMathDirectionf& b,
                               const float& tolerance);
QOR_EXPORT int IsSameDirection(const QORMathDirectionf& a, const QORMathDirectionf& b, const float& tolerance,
                               QORMathVectorf& cross);

// The same for vectors of any length. -1, without the product, when one of them is too short to tell, or too
// short beside the other.
QOR_EXPORT int IsColinearVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance);
QOR_EXPORT int IsColinearVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance,
                                QORMathVectorf& cross);
QOR_EXPORT int IsOrthogonalVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance);
QOR_EXPORT int IsOrthogonalVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance,
                                  float& dot);
QOR_EXPORT int IsSameDirectionVector(const QORMathVectorf& u, const QORMathVectorf& v,
                                     const float& tolerance);
QOR_EXPORT int IsSameDirectionVector(const QORMathVectorf& u, const QORMathVectorf& v, const float& tolerance,
                                     QORMathVectorf& cross);

// 1 when the point lies to the left of the line from `from` to `to`, -1 to the right, 0 on it.
QOR_EXPORT int IsLeft(const QORMathPoint2Df& from, const QORMathPoint2Df& to, const QORMathPoint2Df& point);
QOR_EXPORT int IsLeft(const QORMathPoint2D& from, const QORMathPoint2D& to, const QORMathPoint2D& point);
// How often the polygon of n points, two numbers each, winds around the point; and whether it does at all.
QOR_EXPORT int GetWindingNumber2D(const QORMathPoint2D& point, const double* polygon, int count);
QOR_EXPORT bool IsInsidePolygon2D(const QORMathPoint2Df& point, const float* polygon, int count);
