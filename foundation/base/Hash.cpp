#include "foundation/base/Hash.h"

#include <cstring>

namespace {

// Both halves of a 128-bit product: every input bit reaches every output bit.
uint64_t Fold(uint64_t a, uint64_t b) {
  __extension__ using uint128 = unsigned __int128;
  const uint128 product = uint128(a) * b;
  return uint64_t(product) ^ uint64_t(product >> 64);
}

// Odd numbers without a pattern: the digits of pi.
constexpr uint64_t c_keys[] = {0x243F6A8885A308D3, 0x13198A2E03707345, 0xA4093822299F31D1,
                               0x082EFA98EC4E6C89, 0x452821E638D01377, 0xBE5466CF34E90C6D};

}  // namespace

std::array<uint64_t, 2> Hash128(std::span<const std::byte> data) {
  uint64_t a = c_keys[0] ^ data.size(), b = c_keys[1] + data.size();
  const auto mix = [&](const std::byte* bytes, size_t size) {
    uint64_t words[2] = {};
    std::memcpy(words, bytes, size);
    // Two chains with different keys: a pair of words that blinds one of them does not blind the other.
    a = Fold(a ^ words[0] ^ c_keys[2], words[1] ^ c_keys[3]) + a * c_keys[0];
    b = Fold(b ^ words[1] ^ c_keys[4], words[0] ^ c_keys[5]) + b * c_keys[1];
  };
  size_t i = 0;
  for (; i + 16 <= data.size(); i += 16) mix(data.data() + i, 16);
  if (i < data.size()) mix(data.data() + i, data.size() - i);
  return {Fold(a ^ c_keys[2], b ^ c_keys[3]), Fold(b ^ c_keys[4], a ^ c_keys[5])};
}
