#pragma once

#include <numbers>

inline constexpr float c_pi = std::numbers::pi_v<float>;
