#include "foundation/base/Hash.h"

#define XXH_INLINE_ALL  // most inputs are a few bytes long, and the call would cost as much as the hash
#include <xxhash.h>

std::array<uint64_t, 2> Hash128(std::span<const std::byte> data) {
  const XXH128_hash_t hash = XXH3_128bits(data.data(), data.size());
  return {hash.low64, hash.high64};
}
