/*
 * Checks a bag of named, typed parameters. Setters return S_OK when something changed, S_FALSE
 * when the value was already there and E_FAIL when refused, and getters fail if the stored type is
 * another. Several tests read the names in index order, because places survive a change of type
 * but not a rename onto a taken name.
 */
#include <gtest/gtest.h>
#include <string>

#include "ambiance/QORVisColor.h"
#include "ambiance/QORVisParameters.h"
#include "geometry/QOR4x4Matrix.h"

namespace {

// Joins the names by index, each followed by a space, until GetParamName no longer returns S_OK.
std::string Names(const QORVisParameters& parameters) {
  std::string names;
  QORString name;
  for (unsigned i = 0; parameters.GetParamName(i, name) == S_OK; ++i) (names += name.CastToCharPtr()) += ' ';
  return names;
}

TEST(QORVisParameters, TellsChangesAndStartsAnewWithAnotherTypeOrOtherFlags) {
  QORVisParameters parameters;
  float value, lower, upper, step;
  EXPECT_EQ(S_OK, parameters.SetParamValue("a", 0.5f, 2, 3, 4, 0));
  // The same value and flags change nothing, and the limits 2, 3 and 4 stay. The flags 7 further
  // down start the parameter anew, with default limits 0, 1 and 0.01.
  EXPECT_EQ(S_FALSE, parameters.SetParamValue("a", 0.5f, 0));
  EXPECT_EQ(S_OK, parameters.SetParamBool("b", true, 0));
  EXPECT_EQ(S_OK, parameters.SetParamValue("a", 0.5f, 7));
  ASSERT_EQ(S_OK, parameters.GetParamValue("a", value, lower, upper, step));
  EXPECT_EQ(std::tuple(0.5f, 0.f, 1.f, 0.01f), std::tuple(value, lower, upper, step));

  QORVisColorf color;
  EXPECT_EQ(E_FAIL, parameters.GetParamColor("a", color));
  // Another type replaces the float but keeps the first place. An RGB colour drops its alpha, so
  // 0.4 reads back as 1.
  EXPECT_EQ(S_OK, parameters.SetParamColorRGB("a", {0.1f, 0.2f, 0.3f, 0.4f}, 0));
  EXPECT_EQ(S_OK, parameters.GetParamColor("a", color));
  EXPECT_EQ(QORVisColorf(0.1f, 0.2f, 0.3f, 1), color);
  EXPECT_EQ("a b ", Names(parameters));

  // From here on a parameter can neither be added nor change its type; only its value may.
  parameters.SetModificationMode(QORVisParameters::ModifyOnly);
  EXPECT_EQ(E_FAIL, parameters.SetParamBool("c", true, 0));
  EXPECT_EQ(E_FAIL, parameters.SetParamBool("a", true, 0));
  EXPECT_EQ(S_OK, parameters.SetParamBool("b", false, 0));
}

TEST(QORVisParameters, KeepsTheNamesOfStates) {
  QORVisParameters parameters;
  QORListValQORUnicodeString names, found;
  for (const char* name : {"low", "mid", "high"}) names.Append(name);
  EXPECT_EQ(S_OK, parameters.SetParamState("s", 2, names, 0));
  EXPECT_EQ(S_FALSE, parameters.SetParamState("s", 2, QORUnicodeString("low;mid;high"), 0));
  int value, lower, upper;
  parameters.GetParamState("s", value, lower, upper, found);
  // The upper limit is the number of names, 3, not the last index.
  EXPECT_EQ(std::tuple(2, 0, 3), std::tuple(value, lower, upper));
  EXPECT_EQ(names, found);
  EXPECT_EQ(S_OK, parameters.SetParamState("s", 2, 0, 2, 0));
  EXPECT_EQ(S_FALSE, parameters.SetParamState("s", 2, 0, 2, 0));
}

TEST(QORVisParameters, TurnsAUVTransformationIntoAMatrix) {
  QORVisParameters parameters;
  parameters.SetParamUVTransfo("uv", {0, 2}, {1, 4}, 90, 0);
  QOR4x4Matrix matrix;
  EXPECT_EQ(E_FAIL, parameters.GetParamMatrix("uv", matrix));
  ASSERT_EQ(S_OK, parameters.GetParamUVTransfo("uv", matrix));
  // (1, 2) plus the offset (1, 4) is (2, 6). Divided by the scale (0, 2), with 0 taken as 0.01,
  // that is (200, 3), and the turn by 90 degrees makes it (3, -200). The third coordinate is left
  // as it is.
  EXPECT_NEAR(0, (matrix * QORMathPoint(1, 2, 3)).DistanceTo({3, -200, 3}), 1e-4);
}

TEST(QORVisParameters, RenamesMergesAndComparesWhateverTheOrder) {
  QORVisParameters first, second;
  first.SetParamString("x", "text", 0);
  first.SetParamShaderOption("y", true, 0xFFFFFFFF);
  first.SetParamMatrix("z", QOR4x4Matrix(QORMathVectorf(1, 2, 3)), 0);
  second.SetParamMatrix("z", QOR4x4Matrix(), 0);
  // Overwrites z where it stands and appends the rest. Null for the prefix and suffix leaves the
  // names as they are.
  second.Update(first, nullptr, nullptr);
  EXPECT_EQ("z x y ", Names(second));
  EXPECT_FALSE(first != second);
  second.SetParamString("x", "other", 0);
  EXPECT_TRUE(first != second);
  EXPECT_TRUE(first.IsSameShaderOptions(second));
  second.SetParamShaderOption("y", true, 0xFFFFFFFE);
  EXPECT_FALSE(first.IsSameShaderOptions(second));

  second = first;
  EXPECT_EQ(E_FAIL, second.ReplaceParamName("w", "x"));
  // The renamed matrix takes the place of the string x, which is dropped.
  EXPECT_EQ(S_OK, second.ReplaceParamName("z", "x"));
  EXPECT_EQ(S_OK, second.ReplaceParamName("y", "y"));
  // The bag is its own source here, so the update must not go on to read the entries it is adding.
  second.Update(second, "<", ">");
  EXPECT_EQ("y x <x> <y> ", Names(second));
  QOR4x4Matrix matrix;
  EXPECT_EQ(S_OK, second.GetParamMatrix("<x>", matrix));
  EXPECT_EQ("x y z ", Names(first));
}

}  // namespace
