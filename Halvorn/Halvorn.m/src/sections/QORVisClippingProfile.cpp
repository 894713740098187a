/*
 * Builds the envelope for a swept polyline and hands its calls to the l_QORVisClippingProfile that
 * the constructor sets as its letter. The envelope keeps no polygon or orientation of its own, so
 * setters and section queries work on the same object. The queries that aren't overridden here
 * reach that letter through QORVisClippingGeom.
 */
#include "sections/QORVisClippingProfile.h"

#include "sections/l_QORVisClippingProfile.h"

QORVisClippingProfile* QORVisClippingProfile::Create(const QORMathPointf& origin,
                                                     const QORMathDirectionf& direction, int orientation) {
  return new QORVisClippingProfile(origin, direction, orientation);
}

QORVisClippingProfile::QORVisClippingProfile(const QORMathPointf& origin, const QORMathDirectionf& direction,
                                             int orientation) {
  // The new letter starts with one reference, which the temporary holder owns. SetLetter adds
  // another, and the holder drops the first at the end of the statement, so the envelope is left
  // as the sole owner.
  SetLetter(
      QORHolder<l_QORVisClippingGeom>(new l_QORVisClippingProfile(origin, direction, orientation)).get());
}

l_QORVisClippingProfile& QORVisClippingProfile::GetProfile() const {
  // Unchecked: the cast needs the letter that the constructor set, so a derived class mustn't set
  // another kind or null.
  return *static_cast<l_QORVisClippingProfile*>(GetLetter());
}

void QORVisClippingProfile::SetPolygon(int count, const float* points) {
  GetProfile().SetPolygon(count, points);
}

void QORVisClippingProfile::GetPolygon(int& count, const float*& points) const {
  GetProfile().GetPolygon(count, points);
}

void QORVisClippingProfile::SetClippingOrientation(int orientation) {
  GetProfile().SetClippingOrientation(orientation);
}

int QORVisClippingProfile::GetClippingOrientation() const {
  return GetProfile().GetClippingOrientation();
}

HRESULT QORVisClippingProfile::GetSectionCount(int& count) const {
  return GetProfile().GetSectionCount(count);
}

HRESULT QORVisClippingProfile::GetSectionPlane(int section, QORMathPlane& plane,
                                               QORMathVector& normal) const {
  return GetProfile().GetSectionPlane(section, plane, normal);
}

int QORVisClippingProfile::IsTetrahedronIntersectingSection(int section, const QORVisTetrahedron* cell,
                                                            double& d0, double& d1, double& d2,
                                                            double& d3) const {
  return GetProfile().IsTetrahedronIntersectingSection(section, cell, d0, d1, d2, d3);
}

int QORVisClippingProfile::AreIntersectionPointsInsideSection(int section,
                                                              const Vertex* const points[4]) const {
  return GetProfile().AreIntersectionPointsInsideSection(section, points);
}

int QORVisClippingProfile::IsTriangleInsideSection(int geom, int section, const Vertex* a, const Vertex* b,
                                                   const Vertex* c) const {
  return GetProfile().IsTriangleInsideSection(geom, section, a, b, c);
}
