#pragma once

#include "System/QORExport.h"

class QOR3DRep;
class QORMathAxis;
class QORMathDirection;
class QORMathPoint;
class QORMathVector;

// Ready-made solids. Each is a canonical rep while SGUseCanonicalReps::VisBasicCreation is on and one has its
// shape; otherwise it is a mesh, whose curved faces and edges know their exact geometry. Both are drawn
// within the sag. One that isn't positive comes from the user's 3D accuracy, which is meant in millimetres:
// then canonical reps with a radius below 2 have eight sides. Angles are in radians.
// Math/QORMathTransformation.h has QORMathAxis.
//
// The caller owns the rep. Null for arguments that describe no such solid or aren't finite. Canonical reps
// without a colour are black, or white before a dark background. The faces of a mesh have one of their own,
// which that of the rep replaces with the inheritance mode QORInheritColor: then edges take it, too.

// Between the centres of two discs, of which one may have no radius.
QOR_EXPORT QOR3DRep* CreateVis3DCone(const QORMathPoint& first, const QORMathPoint& second,
                                     double firstRadius, double secondRadius, double sag);
// The normals of the discs point outwards, and may slant.
QOR_EXPORT QOR3DRep* CreateVis3DCone(const QORMathPoint& first, const QORMathDirection& firstNormal,
                                     const QORMathPoint& second, const QORMathDirection& secondNormal,
                                     double firstRadius, double secondRadius, double sag);
QOR_EXPORT QOR3DRep* CreateVis3DCylinder(const QORMathPoint& first, const QORMathPoint& second, double radius,
                                         double sag);
// The edges may be skew, and of either hand.
QOR_EXPORT QOR3DRep* CreateVis3DCuboid(const QORMathPoint& corner, const QORMathVector& u,
                                       const QORMathVector& v, const QORMathVector& w);
// Longitudes lead from the first direction towards the second, from 0 to a turn; latitudes towards the third.
// Less than the whole is an open skin.
QOR_EXPORT QOR3DRep* CreateVis3DSphere(const QORMathAxis& axis, double radius, double longitudeStart,
                                       double longitudeEnd, double latitudeStart, double latitudeEnd,
                                       double sag);
// Here a negative sag gives no mesh, and one of 0 is the fixed 3D accuracy. The mesh keeps to twice the sag:
// those of its two circles add up.
QOR_EXPORT QOR3DRep* CreateVis3DTorus(const QORMathAxis& axis, double majorRadius, double minorRadius,
                                      double startAngle, double endAngle, double sag);
// A hollow cylinder, with its radii in either order; a full one when the smaller is 0.
QOR_EXPORT QOR3DRep* CreateVis3DTube(const QORMathPoint& base, const QORMathVector& axis, double radius1,
                                     double radius2, double sag);
