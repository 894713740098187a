#pragma once

#include "Math/QORMathPoint.h"

class QORRender;

// Samples an elliptic arc to a quarter of a pixel. With `fixedCount`, or for a render without a view, it has
// 400 points a turn. Answers the number of points: 0 for an arc without a radius. The first radius lies along
// the axis; angles are radians and rise about the normal. Of both only the direction counts. With `scaled`
// the radii are millimetres of the screen.
//
// The array comes from new[] and stays the caller's. It is replaced when its capacity, in points, is too
// small.
QOR_EXPORT int GetPolylinesFormEllipse(QORRender& render, const QORMathPointf& centre, float radius1,
                                       float radius2, const QORMathVectorf& normal,
                                       const QORMathVectorf& axis, float start, float end, int fixedCount,
                                       float*& points, int& capacity, unsigned scaled);
