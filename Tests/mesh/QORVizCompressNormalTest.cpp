/*
 * Encodes unit vectors in several compact forms and checks how far the decoded ones lie from the
 * originals. One test sends axes and random directions through the encoders and decoders and
 * limits the largest distance; the other pins exact codes at corners such as the zero vector and a
 * full turn. The octahedral encoders return arrays that the caller has to free.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>
#include <random>
#include <vector>

#include "mesh/QORVizCompressNormal.h"

namespace {

// All axes and many directions between them, of length 1.
std::vector<float> MakeDirections() {
  std::vector<float> directions{1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1};
  // Three normally distributed components, scaled to length 1, spread evenly over the sphere; the
  // fixed seed keeps the run repeatable.
  std::mt19937 random(5);
  std::normal_distribution<float> component;
  for (int i = 0; i < 2000; ++i) {
    const float x = component(random), y = component(random), z = component(random);
    const float length = std::sqrt(x * x + y * y + z * z);
    directions.insert(directions.end(), {x / length, y / length, z / length});
  }
  return directions;
}

template <class T>
double GetLargestError(const std::vector<float>& directions, const std::vector<T>& decoded) {
  double error = 0;
  for (size_t i = 0; i < directions.size(); i += 3) {
    // This is the straight distance between the two vectors. For unit vectors and small errors it
    // is close to the angle in radians, so a limit of 0.02 is about 1.1 degrees.
    error = std::max<double>(error, std::hypot(directions[i] - decoded[i], directions[i + 1] - decoded[i + 1],
                                               directions[i + 2] - decoded[i + 2]));
  }
  return error;
}

}  // namespace

TEST(QORVizCompressNormal, DirectionsSurviveInTheirPrecision) {
  const std::vector<float> directions = MakeDirections();
  const unsigned count = static_cast<unsigned>(directions.size() / 3);
  std::vector<float> decoded(directions.size());
  const auto forEach = [&](auto code) {
    for (size_t i = 0; i < directions.size(); i += 3) code(&directions[i], &decoded[i]);
  };

  forEach([](const float* v, float* out) {
    QORVizSimulateNormalCompression36(v[0], v[1], v[2], out[0], out[1], out[2]);
  });
  EXPECT_LT(GetLargestError(directions, decoded), 1e-4);
  forEach([](const float* v, float* out) {
    QORVizUnCompressNormal(QORVizCompressNormal(v[0], v[1], v[2]), out[0], out[1], out[2]);
  });
  EXPECT_LT(GetLargestError(directions, decoded), 0.13);

  // A direction takes two words, and in the 35 form a byte of flags besides; the 32 form later
  // reuses the words alone.
  std::vector<unsigned short> words(2 * count);
  std::vector<unsigned char> flags(count);
  std::vector<double> exact(directions.size());
  EncodePolarVector35(count, directions.data(), flags.data(), words.data());
  DecodePolarVectors35(count, flags.data(), words.data(), exact.data());
  EXPECT_LT(GetLargestError(directions, exact), 3e-5);
  DecodePolarVectors35(count, flags.data(), words.data(), decoded.data(), 1);
  EXPECT_LT(GetLargestError(directions, decoded), 3e-5);
  for (unsigned i = 0; i < count; ++i) {
    const double v[] = {directions[3 * i], directions[3 * i + 1], directions[3 * i + 2]};
    EncodePolarVector32(v, &words[2 * i]);
  }
  DecodePolarVectors32(count, words.data(), decoded.data());
  EXPECT_LT(GetLargestError(directions, decoded), 1.5e-4);

  unsigned char* const coarse = EncodeOctahedralNormals16(directions.data(), static_cast<int>(count));
  DecodeOctahedralNormals16(coarse, static_cast<int>(count), decoded.data());
  EXPECT_LT(GetLargestError(directions, decoded), 0.02);
  std::free(coarse);
  unsigned char* const fine = EncodeOctahedralNormals24(directions.data(), static_cast<int>(count));
  DecodeOctahedralNormals24(fine, static_cast<int>(count), decoded.data());
  EXPECT_LT(GetLargestError(directions, decoded), 0.0012);
  std::free(fine);
}

TEST(QORVizCompressNormal, KnownCodes) {
  const auto code36 = [](float x, float y, float z) {
    short a = 0, b = 0;
    unsigned char c;
    QORVizCompressNormal36(x, y, z, a, b, c);
    return std::vector<int>{a, b, c};
  };
  EXPECT_EQ(code36(0, 0, 0), (std::vector<int>{0, 0, 4}));
  // The vector is normalized first: 3 / 5 * 32767 = 19660.2, stored as 19660. The largest
  // component, y, is not stored, and the tie in the next line is settled for y too.
  EXPECT_EQ(code36(3, 4, 0), (std::vector<int>{19660, 0, 2}));
  EXPECT_EQ(code36(1, 1, 0)[2], 2);
  EXPECT_EQ(code36(-2, 0, 0), (std::vector<int>{0, 0, 7}));

  const auto code35 = [](float x, float y, float z) {
    const float v[] = {x, y, z};
    unsigned char flags;
    unsigned short words[2];
    EncodePolarVector35(v, &flags, words);
    return std::vector<int>{flags, words[0], words[1]};
  };
  EXPECT_EQ(code35(-1, 0, 0), (std::vector<int>{5, 0, 0}));
  EXPECT_EQ(code35(0, 0, -1), (std::vector<int>{1, 65535, 0}));

  // The angle is just short of a full turn, nearer to it than to the step below, and must wrap to
  // 0 instead of running past 65535.
  const double justBelow[] = {1, -1e-6, 0};
  unsigned short words[2];
  EncodePolarVector32(justBelow, words);
  EXPECT_EQ(words[1], 0);

  const float up[] = {0, 0, 1};
  unsigned char* const code = EncodeOctahedralNormals16(up, 1);
  // Straight up is the centre of the octahedral map: 0 in the range -1 to 1 becomes 127.5 in a
  // byte and rounds to 128.
  EXPECT_TRUE(code[0] == 128 && code[1] == 128);
  std::free(code);
  EXPECT_EQ(EncodeOctahedralNormals24(up, 0), nullptr);
}
