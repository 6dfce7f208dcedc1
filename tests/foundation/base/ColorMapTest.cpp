#include "foundation/base/ColorMap.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(ColorMap, RunsAroundTheHuesTheWayItIsTold) {
  using C = KvColorRGBA;
  const struct {
    C first, last;
    EHueInterpolation mode;
    C middle;
  } cases[] = {{C::c_BLUE, C::c_RED, EHueInterpolation::Shorter, C::c_MAGENTA},
               {C::c_RED, C::c_BLUE, EHueInterpolation::Shorter, C::c_MAGENTA},
               {C::c_RED, C::c_BLUE, EHueInterpolation::Rising, C::c_LIME},
               {{0x01FFFFFF}, {0xFF01FF01}, EHueInterpolation::Shorter, {0x8080FF80}}};
  for (const auto& [first, last, mode, middle] : cases) {
    const KvColorMap map(2, 4, first, last, mode);
    EXPECT_EQ(map.GetColorValue(1), first);
    EXPECT_EQ(map.GetColorValue(3).value, middle.value);
    EXPECT_EQ(map.GetColorValue(9), last);
    EXPECT_EQ(KvColorMap(2, 2, first, last).GetColorValue(3), first);
  }
}

TEST(ColorMap, ColorsComeBackFromBothHueModels) {
  for (uint32_t word = 0; word < 0xFFF00000; word += 0x000F4243) {
    ASSERT_EQ(KvColorHSVA::FromRGBA({word}).ToRGBA().value, word);
    ASSERT_EQ(KvColorHSLA::FromRGBA({word}).ToRGBA().value, word);
  }
  const KvColorHSLA pink = KvColorHSLA::FromRGBA({0xFFFF8080});
  EXPECT_NEAR(pink.lightness, 0.75, 0.01);
  EXPECT_EQ(pink.saturation, 1);
}

TEST(ColorTable, BothEndsBelongToTheRange) {
  KvColorTable table(4);
  table.AddColor(0, 1, KvColorRGBA::c_GOLD);
  table.SetUnderflowColor(KvColorRGBA::c_BLUE);
  table.SetOverflowColor(KvColorRGBA::c_RED);
  for (const float value : {0.0f, 1.0f}) EXPECT_EQ(table.GetColorValue(value), KvColorRGBA::c_GOLD);
  for (const float value : {-0.01f, NAN}) EXPECT_EQ(table.GetColorValue(value), KvColorRGBA::c_BLUE);
  EXPECT_EQ(table.GetColorValue(1.01f), KvColorRGBA::c_RED);
  table.SetRange(1, 1);
  EXPECT_EQ(table.GetColorValue(1), KvColorRGBA::c_GOLD);
}
