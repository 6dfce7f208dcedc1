#include "builder/reactivemfc/ProductVersion.h"

#include <gtest/gtest.h>

#include "foundation/base/ApplicationSettings.h"
#include "foundation/base/Exception.h"

using namespace ReactiveMFC;

TEST(ProductVersion, ReleasesAndBuildsBefore) {
  using Settings::EReleaseStage;
  struct {
    EReleaseStage stage;
    const char *label, *expected;
  } const cases[] = {{EReleaseStage::Release, "", "6.0.4"},
                     {EReleaseStage::Beta, "beta_12", "6.0.4 Beta 12"},
                     {EReleaseStage::Alpha, "a_1_x", "6.0.4 Alpha 0"}};
  Settings::SProductInformation product{.name = "Product", .version = {6, 0, 4}};
  for (const auto& row : cases) {
    product.stage = row.stage;
    product.preRelease = row.label;
    EXPECT_EQ(FormatProductVersion(product), row.expected);
  }
  product.preRelease = "beta";
  EXPECT_THROW(FormatProductVersion(product), CbException);
}
