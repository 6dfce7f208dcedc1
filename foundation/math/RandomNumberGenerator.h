#pragma once

#include <cstdint>
#include <random>

/// Random numbers that are the same on every machine for the same seed. The standard fixes its engines but not its
/// distributions, so none of these is used.
class KvRandomNumberGenerator {
 public:
  KvRandomNumberGenerator() = default;
  explicit KvRandomNumberGenerator(uint32_t seed) : engine_(seed) {}

  /// From 0 up to, not including, 1.
  double Rand() { return double(engine_()) / (double(std::mt19937::max()) + 1); }
  /// From 0 to the bound, both included.
  uint32_t RandInt(uint32_t bound) { return uint32_t(Rand() * (double(bound) + 1)); }

 private:
  std::mt19937 engine_;
};
