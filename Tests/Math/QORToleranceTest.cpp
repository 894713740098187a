/*
 * Checks which category a scale falls into and which tolerance a category gives, using
 * ReportCapture to see whether a wrong category is reported.
 */
#include <gtest/gtest.h>

#include "Math/QORMathConstant.h"
#include "Math/QORTolerance.h"
#include "support/ReportCapture.h"

TEST(QORTolerance, ScaleCategoriesFollowTheScale) {
  // Zero, negative and infinite scales have no category and give 0.
  for (auto [scale, category] :
       {std::pair{1., 3}, {0.2, 2}, {10., 4}, {1e-9, 1}, {1e9, 5}, {0., 0}, {-1., 0}, {QORMathInfinite, 0}}) {
    const double before = scale;
    EXPECT_EQ(QORTolerance::ConvertScaleToScaleCategory(scale), category) << before;
    EXPECT_EQ(scale, before);
  }
  EXPECT_EQ(GetIsolatedScaledQORTolerance(3).GetResolution(), QORGetDefaultTolerance().GetResolution());
  EXPECT_DOUBLE_EQ(GetIsolatedScaledQORTolerance(5).GetResolution(), 0.1);
}

TEST(QORTolerance, ReportsTheUseOfACategoryThatDoesNotExist) {
  ReportCapture reports;
  EXPECT_GT(GetIsolatedScaledQORTolerance(3).GetEpsilon(), 0);
  EXPECT_TRUE(reports.Texts().empty());
  // Category 7 still gives a usable tolerance, but with exactly one report.
  EXPECT_GT(GetIsolatedScaledQORTolerance(7).GetEpsilon(), 0);
  EXPECT_EQ(reports.Texts().size(), 1u);
}
