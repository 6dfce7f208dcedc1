#include "foundation/math/RandomNumberGenerator.h"

#include <gtest/gtest.h>

#include <array>

TEST(RandomNumberGenerator, IsTheSameEverywhereAndReachesItsBound) {
  KvRandomNumberGenerator random;
  std::array<int, 3> counts{};
  for (int i = 1; i < 10000; ++i) ++counts.at(random.RandInt(2));
  for (const int count : counts) EXPECT_NEAR(count, 3333, 150);
  EXPECT_EQ(random.Rand() * 4294967296.0, 4123659995.0);  // the C++ standard fixes its engine's 10,000th number
}
