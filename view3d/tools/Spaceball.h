#pragma once

/// Turns the reports of a 3D mouse into moves.
class KvSpaceball {
 public:
  /// How strongly all 3D mice of the process act. Only values above 0 are taken; 1 at first.
  static void SetUserScalingFactor(float factor);
  static float GetUserScalingFactor();
};
