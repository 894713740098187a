/*
 * Checks how a set of texture coordinates pads, references and resizes its floats, scales them,
 * and decides from its name whether it can be streamed.
 */
#include <gtest/gtest.h>
#include <vector>

#include "mesh/QORVisTextureCoordinateSet.h"

namespace {

using Set = QORVisTextureCoordinateSet;

std::vector<float> CoordinatesOf(const Set& set) {
  const float* const first = set.GetCoordinates();
  return {first, first + size_t{set.GetNumberOfVertices()} * set.GetDimension()};
}

TEST(QORVisTextureCoordinateSet, ConvertsComponents) {
  const float source[] = {1, 2, 3, 4};
  Set set("any");
  EXPECT_EQ(E_INVALIDARG, set.Allocate(0, 2, 0));
  EXPECT_EQ(E_INVALIDARG, set.Allocate(2, 4, 0));
  EXPECT_EQ(E_FAIL, set.SupplyCoordinates(2, 2, source, TCCopy));
  EXPECT_EQ(S_OK, set.Allocate(2, 3, 0));
  EXPECT_EQ(E_FAIL, set.SupplyCoordinates(1, 2, source, TCCopy));
  EXPECT_EQ(S_OK, set.SupplyCoordinates(2, 2, source, TCCopy));
  EXPECT_EQ((std::vector<float>{1, 2, 0, 3, 4, 0}), CoordinatesOf(set));
  // By reference the set needs no matching allocation: it takes on 4 vertices of 1 component and
  // points at the caller's array. EnsureCapacity then has to copy, as that array holds only 4
  // floats.
  EXPECT_EQ(S_OK, set.SupplyCoordinates(4, 1, source, TCReference));
  EXPECT_EQ(source, set.GetCoordinates());
  EXPECT_EQ(S_OK, set.EnsureCapacity(5, 2));
  EXPECT_EQ((std::vector<float>{1, 0, 2, 0, 3, 0, 4, 0, 0, 0}), CoordinatesOf(set));
  // Despite its name the call also shrinks: 5 vertices become 3, and the fourth value is dropped.
  EXPECT_EQ(S_OK, set.EnsureCapacity(3, 3));
  EXPECT_EQ((std::vector<float>{1, 0, 0, 2, 0, 0, 3, 0, 0}), CoordinatesOf(set));
  EXPECT_EQ(nullptr, Set::Build(2, 2, 3, source, TCAdopt));
}

TEST(QORVisTextureCoordinateSet, NormalizesWithZeroInTheRange) {
  float coordinates[] = {2, 0, 4, 0, 6, 0};
  Set set("any");
  set.SupplyCoordinates(3, 2, coordinates, TCReference);
  set.NormalizeCoordinates();
  // With 0 in the range, x runs from 0 to 6 and 2 becomes 1/3; in a range from 2 to 6 it would
  // become 0.
  EXPECT_EQ((std::vector<float>{1 / 3.f, 0, 2 / 3.f, 0, 1, 0}), CoordinatesOf(set));
}

TEST(QORVisTextureCoordinateSet, StreamsUnderStandardNames) {
  Set set("mine");
  set.SetStreamable(1);
  EXPECT_FALSE(set.GetStreamable());
  set.Empty(false);
  EXPECT_TRUE(set.GetStreamable());
  set.SetIdentifier(Set::s_ExternalTCSet1);
  EXPECT_TRUE(set.GetStreamable());
  set.SetIdentifier("mine");
  EXPECT_FALSE(set.GetStreamable());
}

}  // namespace
