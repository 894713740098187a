/*
 * Checks how the box filters decide, from a rep's bounding sphere and its matrix, whether the rep
 * is to be loaded.
 */
#include <gtest/gtest.h>

#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "io/QORLDHLoadFilter.h"
#include "reps/QOR3DBagRep.h"
#include "twod/QOR2DBagRep.h"

TEST(QORLDHInsideAABoxLoadFilter, TakesRepsWhoseSphereTouchesTheBox) {
  const QORLDHInsideAABoxLoadFilter filter(QORMathPoint(0, 0, 0), QORMathPoint(10, 10, 10));
  QOR3DBagRep* const rep = QOR3DBagRep::CreateRep();
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(1, 0, 0), 1));
  const auto placed = [](double scaleX, double scale, double x, double y) {
    const double m[16] = {scaleX, 0, 0, 0, 0, scale, 0, 0, 0, 0, scale, 0, x, y, 5, 1};
    return QOR4x4Matrix(m);
  };
  EXPECT_TRUE(filter(rep, placed(1, 1, 5, 5)));
  // Touching is enough: 11 less the radius 1 just reaches the face at 10.
  EXPECT_TRUE(filter(rep, placed(1, 1, 10, 5)));  // centre at 11
  // The centre (11, 10.5) is about 1.12 from the edge at (10, 10), more than the radius, though
  // each axis taken alone would still touch.
  EXPECT_FALSE(filter(rep, placed(1, 1, 10, 10.5)));
  EXPECT_TRUE(filter(rep, placed(1, 1, -2, 5)));
  EXPECT_FALSE(filter(rep, placed(1, 1, -2.5, 5)));
  // The radius grows to 3, so a centre at y = 13 just reaches 10.
  EXPECT_TRUE(filter(rep, placed(3, 1, 5, 13)));  // the longest axis counts
  EXPECT_FALSE(filter(rep, placed(3, 1, 5, 13.5)));
  EXPECT_FALSE(filter(nullptr, QOR4x4Matrix()));
  rep->Destroy();

  QOR2DBagRep* const flat = QOR2DBagRep::CreateRep();
  EXPECT_FALSE(filter(flat, QOR4x4Matrix()));
  EXPECT_TRUE(QORLDHAABoxLoadFilter(QORMathPoint(), QORMathPoint())(flat, QOR4x4Matrix()));
  flat->Destroy();
}
