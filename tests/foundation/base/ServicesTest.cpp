#include <gtest/gtest.h>

#include <set>
#include <vector>

#include "foundation/base/Barcode.h"
#include "foundation/base/Exception.h"
#include "foundation/base/FontMetrics.h"
#include "foundation/base/Hash.h"
#include "foundation/base/RTTI.h"

namespace {

TEST(Barcode, HasItsModules) {
  const QImage image = MakeBarcode("AB12");
  // Start, four characters, check character and stop.
  EXPECT_EQ(image.width(), 4 * (11 * 6 + 13));
  std::vector<int> widths{0};  // of bars and gaps, in modules
  for (int x = 0; x < image.width(); x += 4) {
    if (x > 0 && image.pixel(x, 5) != image.pixel(x - 1, 5)) widths.push_back(0);
    ++widths.back();
  }
  EXPECT_EQ(image.pixel(0, 5), 0xFF000000);
  widths.resize(12);
  EXPECT_EQ(widths, (std::vector{2, 1, 1, 2, 1, 4, 1, 1, 1, 3, 2, 3}));  // start of code B, "A"
  EXPECT_THROW(MakeBarcode(""), CbException);
  EXPECT_FALSE(MakeBarcode(std::string(60, 'A')).isNull());
  EXPECT_THROW(MakeBarcode(std::string(61, 'A')), CbException);
}

TEST(FontMetrics, MeasuresText) {
  EXPECT_EQ(ToWinAnsi(U'€'), 0x80);
  EXPECT_EQ(ToWinAnsi(U'ü'), 0xFC);
  EXPECT_EQ(ToWinAnsi(U'\n'), 0x95);
  EXPECT_EQ(ToWinAnsi(U'Ω'), 0x95);
  EXPECT_FLOAT_EQ(GetTextAdvance('W', 10, false), 9.44f);
  EXPECT_FLOAT_EQ(GetTextAdvance(0xFF, 1000, true), 556);
}

TEST(Hash128, ChangesWithEveryBitAndLength) {
  std::vector<std::byte> data(37);
  std::set<std::array<uint64_t, 2>> hashes{Hash128(data)};
  std::set<uint64_t> halves;
  for (size_t i = 0; i < data.size() * 8; ++i) {
    data[i / 8] ^= std::byte(1 << i % 8);
    hashes.insert(Hash128(data));
    halves.insert(Hash128(data)[0]);
    halves.insert(Hash128(data)[1]);
    data[i / 8] ^= std::byte(1 << i % 8);
  }
  for (size_t size = 0; size < data.size(); ++size) hashes.insert(Hash128(std::span(data).first(size)));
  EXPECT_EQ(hashes.size(), 1 + data.size() * 9);
  EXPECT_EQ(halves.size(), data.size() * 16);
}

struct CAnimal : IObject {
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }
};
struct CCat : CAnimal {
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }
  int lives = 9;
};
const CbRTTI CCat::RTTI{"Cat", {&CAnimal::RTTI}, CreateObject<CCat>, CloneObject<CCat>};
const CbRTTI CAnimal::RTTI{"Animal"};

TEST(RTTI, MakesObjectsByName) {
  const CbRTTI* type = CbRTTI::Find("Cat");
  ASSERT_EQ(type, &CCat::RTTI);
  EXPECT_TRUE(type->IsKindOf(CAnimal::RTTI));
  EXPECT_FALSE(CAnimal::RTTI.IsKindOf(*type));
  EXPECT_EQ(CbRTTI::Find("Dog"), nullptr);
  EXPECT_EQ(CAnimal::RTTI.create, nullptr);
  const auto cat = type->create();
  dynamic_cast<CCat&>(*cat).lives = 8;
  EXPECT_EQ(dynamic_cast<CCat&>(*type->clone(*cat)).lives, 8);
}

}  // namespace
