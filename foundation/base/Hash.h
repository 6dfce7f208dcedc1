#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

/// Tells whether data has changed. Fast, not secret and not for files: the function may change between versions.
std::array<uint64_t, 2> Hash128(std::span<const std::byte> data);
