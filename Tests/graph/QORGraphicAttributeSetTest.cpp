/*
 * Checks graphic attributes packed into two 32-bit words, the second holding red, green, blue and
 * alpha from the top byte down. They are set through their own setters or by identifier and data
 * type. The setters replace many values that are out of range by defaults, whereas access by
 * identifier refuses them and leaves the field as it was.
 */
#include <cmath>
#include <gtest/gtest.h>

#include "Engine/VisSGTypes.h"
#include "graph/QORGraphicAttributeSet.h"

TEST(QORGraphicAttributeSet, Layout) {
  QORGraphicAttributeSet set;
  EXPECT_EQ(set.GetFirstWord(), 0xFD040400u);
  EXPECT_EQ(set.GetSecondWord(), 0x000000FFu);
  set.SetPickMode(1);
  set.SetShowMode(1);
  set.SetType(3);
  set.SetPriority(15);
  set.SetFixedThickness(2);
  set.SetLineType(5);
  set.SetColorRGBA(0x11, 0x22, 0x33, 0x44);
  // From the top: colour index, line type, thickness, priority, type and the bits of the two
  // modes. A fixed thickness of 2 is stored as 55 + 2 = 57, and setting RGBA turns the index into
  // 255.
  EXPECT_EQ(set.GetFirstWord(), 0xFFu << 24 | 5u << 18 | 57u << 12 | 15u << 8 | 3u << 4 | 8 | 1);
  EXPECT_EQ(set.GetSecondWord(), 0x11223344u);
}

TEST(QORGraphicAttributeSet, ValuesOutOfRangeBecomeDefaults) {
  QORGraphicAttributeSet set;
  set.SetThickness(56);
  EXPECT_EQ(set.GetThickness(), 1u);
  set.SetFixedThickness(9);
  // 9 is no fixed thickness, so the bare base of 55 remains.
  EXPECT_EQ(set.GetThickness(), 55u);
  EXPECT_FALSE(set.SetLineType(64));
  EXPECT_TRUE(set.SetColor(255));
  EXPECT_TRUE(set.SetColor(256));
  EXPECT_EQ(set.GetColor(), 253u);
  set.SetColorRGBA(300, 10, 20, 400);
  // Each component falls back by itself: red 300 becomes 0 and alpha 400 becomes 255, while 10 and
  // 20 stay.
  EXPECT_EQ(set.GetSecondWord(), 0x000A14FFu);

  EXPECT_TRUE(set.SetTransparentMode(1));
  EXPECT_EQ(set.GetAlpha(), 179u);
  // False because the mode was already on. Turning it off doesn't bring the old alpha back.
  EXPECT_FALSE(set.SetTransparentMode(1));
  set.SetTransparentMode(0);
  EXPECT_EQ(set.GetAlpha(), 179u);
}

TEST(QORGraphicAttributeSet, FieldsByIdentifier) {
  QORGraphicAttributeSet set(0xFD040400, 0xFF0000FF);
  float real;
  EXPECT_EQ(set.GetAttribute(VisAttributeID_Red, VisDataType_Float, &real), S_OK);
  EXPECT_EQ(real, 1);
  real = 0.5f;
  EXPECT_EQ(set.SetAttribute(VisAttributeID_Red, VisDataType_Float, &real), S_OK);
  // 0.5 * 255 is 127.5, and the fraction is cut off.
  EXPECT_EQ(set.GetRed(), 127u);
  // NaN compares false with both bounds, so a check for too small or too large alone would let it
  // through.
  for (const float bad : {1.1f, -0.1f, NAN}) {
    EXPECT_EQ(set.SetAttribute(VisAttributeID_Red, VisDataType_Float, &bad), E_FAIL) << bad;
  }
  EXPECT_EQ(set.GetRed(), 127u);
  EXPECT_EQ(set.GetColor(), 253u);

  short components[4] = {-1, 0, 0, 0};
  // One bad component refuses all four, so red keeps its 127.
  EXPECT_EQ(set.SetAttribute(VisAttributeID_Color, VisDataType_Int16x4, components), E_FAIL);
  EXPECT_EQ(set.GetRed(), 127u);
  components[0] = 9;
  EXPECT_EQ(set.SetAttribute(VisAttributeID_Color, VisDataType_Int16x4, components), S_OK);
  EXPECT_EQ(set.GetSecondWord(), 0x09000000u);

  // A type that the field doesn't have changes nothing.
  const double type = 3;
  EXPECT_EQ(set.SetAttribute(VisAttributeID_LineType, VisDataType_Double, &type), E_INVALIDARG);
  EXPECT_EQ(set.GetLineType(), 1u);
  int value = 63;
  EXPECT_EQ(set.SetAttribute(VisAttributeID_LineType, VisDataType_Int32, &value), S_OK);
  EXPECT_EQ(set.GetLineType(), 63u);
  // 63 is the highest line type but no valid value here. A bad value of a fitting type gives
  // E_FAIL; a type or identifier that doesn't fit, or a null pointer, gives E_INVALIDARG.
  EXPECT_EQ(set.SetAttribute(VisAttributeID_NoShow, VisDataType_Int32, &value), E_FAIL);
  signed char small = -1;
  EXPECT_EQ(set.SetAttribute(VisAttributeID_Thickness, VisDataType_Int8, &small), E_FAIL);
  EXPECT_EQ(set.GetAttribute(VisAttributeID_ColorIndex, VisDataType_Int8, &small), E_INVALIDARG);
  EXPECT_EQ(set.GetAttribute(VisAttributeID_Matrix, VisDataType_Int32, &value), E_INVALIDARG);
  EXPECT_EQ(set.GetAttribute(VisAttributeID_Red, VisDataType_Int32, nullptr), E_INVALIDARG);
}
