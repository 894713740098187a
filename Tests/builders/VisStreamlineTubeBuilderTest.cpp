/*
 * Sweeps a square profile along paths and checks the resulting mesh by position, winding and
 * enclosed volume. The local Tube sizes its arrays from the builder's counts and has Build fill
 * them, so profile and path must be set before one is made. A builder keeps its profile when it
 * gets a new path.
 */
#include <gmock/gmock.h>

#include "Math/QORMathPoint.h"
#include "builders/VisStreamlineTubeBuilder.h"
#include "support/ReportCapture.h"

namespace {

// The fifth point repeats the first to close the square, whose diagonals of 2 give an area of 2.
constexpr float Square[] = {1, 0, 0, 0, 1, 0, -1, 0, 0, 0, -1, 0, 1, 0, 0};

struct Tube {
  // The arrays start as zeros, which is what remains if Build writes nothing.
  explicit Tube(const VisStreamlineTubeBuilder& builder)
      : vertices(6 * builder.NumTriPoints()), indices(3 * builder.NumTriangles()) {
    builder.Build(vertices.data(), indices.data());
  }
  QORMathVector Point(size_t i) const { return QORMathVector(&vertices[6 * i]); }
  // Sums signed tetrahedra from the origin, so the result is positive only if the closed mesh is
  // wound outwards.
  double GetVolume() const {
    double volume = 0;
    for (size_t i = 0; i < indices.size(); i += 3)
      volume += Point(indices[i]) * (Point(indices[i + 1]) ^ Point(indices[i + 2])) / 6;
    return volume;
  }
  QORMathVector Normal(size_t i) const { return QORMathVector(&vertices[6 * i + 3]); }

  std::vector<float> vertices;
  std::vector<uint32_t> indices;
};

TEST(TubeBuilder, RingsFollowThePathThatWasSetLast) {
  const float bent[] = {0, 0, 0, 0, 0, 5, 0, 5, 5, 0, 9, 5},
              straight[] = {0, 0, 0, 0, 0, 1, 0, 0, 2, 0, 0, 6};
  VisStreamlineTubeBuilder builder(5, 4, true);
  builder.SetProfilePoints(Square);
  builder.SetPathPoints(bent);
  const Tube elbow(builder);
  // Four rings of five points put the last ring at 15. The path has turned from z to y, so the
  // profile's y now points along -z.
  EXPECT_LT((elbow.Point(15) - QORMathVector(1, 9, 5)).Norm(), 1e-6);
  EXPECT_LT((elbow.Point(16) - QORMathVector(0, 9, 4)).Norm(), 1e-6);

  EXPECT_NEAR(elbow.GetVolume(), 2 * 14, 1e-5) << "as wide as the profile at the bends, too";

  builder.SetPathPoints(straight);
  const Tube tube(builder);
  for (size_t i = 0; i < tube.indices.size(); i += 3) {
    const QORMathVector a = tube.Point(tube.indices[i]), b = tube.Point(tube.indices[i + 1]),
                        c = tube.Point(tube.indices[i + 2]);
    for (int k = 0; k < 3; ++k) EXPECT_GT(((b - a) ^ (c - a)) * tube.Normal(tube.indices[i + k]), 0);
  }
  EXPECT_NEAR(tube.GetVolume(), 2 * 6, 1e-9);

  const float repeated[] = {0, 0, 0, 0, 0, 5, 0, 0, 5, 0, 5, 5};
  builder.SetPathPoints(repeated);
  EXPECT_NEAR(Tube(builder).GetVolume(), 2 * 10, 1e-5);

  std::string records(builder.NumTriPoints(), ' ');
  builder.ReplicateData("abcd", 1, records.data());
  // Five copies for each ring, then five for each cap, taken from the first and last path points.
  EXPECT_EQ(records, "aaaaabbbbbcccccdddddaaaaaddddd");
}

TEST(TubeBuilder, CapsNeedAClosedProfile) {
  ReportCapture reports;
  // Four points leave out the closing one, so the profile is refused and Build then reports that
  // it has none.
  VisStreamlineTubeBuilder builder(4, 2, true);
  builder.SetProfilePoints(Square);
  builder.SetPathPoints(Square);
  EXPECT_THAT(Tube(builder).vertices, testing::Each(0));
  EXPECT_THAT(reports.Texts(), testing::ElementsAre("ptStart.DistanceL1To(ptEnd) < 1e-24", "m_pProfilePts"));
}

}  // namespace
