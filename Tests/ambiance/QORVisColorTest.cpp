/*
 * Checks colours held as four bytes and as four floats, the conversions between RGB, HSL and HSV,
 * and the modifiers that change a colour in place. Expected values are worked out by hand, so they
 * pin down where a value is clamped, cut or rounded. ExpectNear serves the float results, while
 * byte results are compared exactly through the packed number, which has red in the top byte and
 * alpha in the lowest.
 */
#include <gtest/gtest.h>
#include <memory>

#include "ambiance/QORConvertColor.h"
#include "ambiance/QORVisColor.h"
#include "ambiance/QORVisColorModifier.h"

namespace {

void ExpectNear(const QORVisColorf& color, float red, float green, float blue, float alpha) {
  EXPECT_NEAR(color.Red(), red, 1e-5f);
  EXPECT_NEAR(color.Green(), green, 1e-5f);
  EXPECT_NEAR(color.Blue(), blue, 1e-5f);
  EXPECT_NEAR(color.Alpha(), alpha, 1e-5f);
}

TEST(QORVisColor, ClampsAndCuts) {
  EXPECT_EQ(QORVisColor(300, -5, 128, 255).Color(), 0xFF0080FFu);
  // The constructor and the conversion to bytes clamp, but SetRGB doesn't: green stays 1.2 until
  // it is packed. Packing cuts rather than rounds, so 0.5 * 255 = 127.5 gives 0x7F.
  QORVisColorf floats(0.5f, 1, 0, 1);
  floats.SetRGB(0.5f, 1.2f, -1);
  EXPECT_EQ(QORVisColor(floats).Color(), 0x7FFF00FFu);
  EXPECT_EQ(QORVisColorf(2, 0.5f, -1, 1), QORVisColorf(1, 0.5f, 0, 1));
  EXPECT_EQ(floats.Green(), 1.2f);
  EXPECT_EQ(QORVisColor(255, 0, 0, 255).Luminance(), 76);
  // Cutting may cost one step on the way back, hence the tolerance of 1.
  for (int value = 0; value < 256; ++value)
    EXPECT_NEAR(QORVisColor(QORVisColorf(QORVisColor(value, 0, 0, 0))).Red(), value, 1);

  // Alpha 51 is a weight of 51 / 255 = 0.2: red becomes 101 + 0.2 * 99 = 120.8, cut to 120. The
  // byte version keeps its own alpha of 40, whereas the float version below blends alpha too: 0.5
  // * 0.5 + 0.5 * 1 = 0.75.
  QORVisColor color(101, 201, 0, 40);
  color.AlphaBlend(QORVisColor(200, 100, 0, 51), 0);
  EXPECT_EQ(color, QORVisColor(120, 180, 0, 40));
  QORVisColorf half(0.2f, 0.4f, 0, 1);
  half.AlphaBlend(QORVisColorf(1, 0, 0, 0.5f));
  ExpectNear(half, 0.6f, 0.2f, 0, 0.75f);
}

TEST(QORVisColor, HueSaturationAndBack) {
  float h, s, x;
  QORConvertFloatRGBToFloatHSL(1, 0, 0, &h, &s, &x);
  EXPECT_EQ(std::make_tuple(h, s, x), std::make_tuple(0.f, 1.f, 0.5f));
  int ih, is, il;
  // Saturation and lightness run to 255 here, and 127.5 is rounded up to 128.
  QORConvertIntRGBToIntHSL(255, 0, 0, &ih, &is, &il);
  EXPECT_EQ(std::make_tuple(ih, is, il), std::make_tuple(0, 255, 128));
  // In spite of RBG in the name, the second argument is green: blue would have given a hue of 240.
  QORConvertIntRBGToFloatHSV(0, 255, 0, &h, &s, &x);
  EXPECT_FLOAT_EQ(h, 120);

  // Steps of 51 include black, white and the greys, which have no hue of their own yet must come
  // back exactly.
  for (int r = 0; r < 256; r += 51) {
    for (int g = 0; g < 256; g += 51) {
      for (int b = 0; b < 256; b += 51) {
        SCOPED_TRACE(testing::Message() << r << ' ' << g << ' ' << b);
        int red, green, blue;
        QORConvertIntRGBToFloatHSL(r, g, b, &h, &s, &x);
        QORConvertFloatHSLToIntRGB(h, s, x, &red, &green, &blue);
        EXPECT_EQ(std::make_tuple(red, green, blue), std::make_tuple(r, g, b));
        QORConvertIntRGBToFloatHSV(r, g, b, &h, &s, &x);
        QORConvertFloatHSVToIntRGB(h, s, x, &red, &green, &blue);
        EXPECT_EQ(std::make_tuple(red, green, blue), std::make_tuple(r, g, b));
      }
    }
  }
}

TEST(QORVisColorModifier, ChangesColors) {
  const QORVisColorf color(0.2f, 0.7f, 0.4f, 0.5f);
  // Applies a clone, so a modifier whose Clone loses a parameter fails here as well.
  const auto apply = [&](const QORVisColorModifier& modifier) {
    const std::unique_ptr<QORVisColorModifier> clone(modifier.Clone());
    QORVisColorf changed = color;
    clone->Apply(changed);
    return changed;
  };
  ExpectNear(apply(QORVisGreyColorModifier(1)), 0.7f, 0.7f, 0.7f, 0.5f);
  // At 0 the grey is the weighted luminance, 0.299 * 0.2 + 0.587 * 0.7 + 0.114 * 0.4 = 0.5163; at
  // 1 it is the brightest component.
  ExpectNear(apply(QORVisGreyColorModifier(0)), 0.5163f, 0.5163f, 0.5163f, 0.5f);
  ExpectNear(apply(QORVisLevelsColorModifier(0.41f, 0.41f, 0.76f, 1)), 0.41f, 0.41f, 0.41f, 0.5f);
  // The last two arguments are the input range, the first two the output range: (0.4 - 0.2) / (0.7
  // - 0.2) = 0.4.
  ExpectNear(apply(QORVisLevelsColorModifier(0, 1, 0.2f, 0.7f)), 0, 1, 0.4f, 0.5f);
  ExpectNear(apply(QORVisTintColorModifier({1, 0, 0.5f, 1}, 1)), 1, 0.7f, 0.7f, 1);
  ExpectNear(apply(QORVisTintColorModifier({0.5f, 0.5f, 0.5f, 1}, 0)), 0.2f, 0.7f, 0.4f, 1);
  // A value of 0.5 keeps the brightest component; the hue moves by a third of the circle.
  ExpectNear(apply(QORVisHSVColorModifier(120, 1, 0.5f)), 0.4f, 0.2f, 0.7f, 0.5f);
  // The hue of the colour is 144 degrees. 144 + 216 = 360 wraps to red, and 144 - 264 = -120 wraps
  // to 240, blue.
  ExpectNear(apply(QORVisHSVColorModifier(216, 1, 0.5f)), 0.7f, 0.2f, 0.2f, 0.5f);
  ExpectNear(apply(QORVisHSVColorModifier(-264, 1, 0.5f)), 0.2f, 0.2f, 0.7f, 0.5f);
  // A shift too large for a float to resolve single degrees must still come to an end, and leaves
  // the colour as it was.
  ExpectNear(apply(QORVisHSVColorModifier(-1e30f, 1, 0.5f)), 0.2f, 0.7f, 0.4f, 0.5f);
  QORVisColor bytes(51, 102, 153, 7);
  QORVisGreyColorModifier(1).Apply(bytes);
  EXPECT_EQ(bytes.Color(), 0x99999907u);
}

}  // namespace
