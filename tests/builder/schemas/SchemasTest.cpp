#include <gtest/gtest.h>

#include "builder/schemas/LayerPropertiesSchema.h"

TEST(Schemas, Defaults) {
  const CLayerPropertiesSchema schema;
  KvPropletData data;
  schema.WriteDefaults(data);
  EXPECT_TRUE(schema.Validate(data));
}
