#pragma once

/// A scene object whose geometry is a list of points that the surfel and splat effects make discs of. They read what
/// its vertex declaration has of position, normal, colour, tangent, binormal and point size, which is the diameter.
class ISurfelSource {
 public:
  /// Of the discs when the vertices have no diameters, in the object's space.
  virtual float GetDefaultRadius() const = 0;

 protected:
  ~ISurfelSource() = default;
};
