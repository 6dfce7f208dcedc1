// Makes the predefined baseplates and the reference block: make_plates <data folder>

#include <cmath>
#include <cstdio>
#include <numbers>

#include "foundation/base/Exception.h"
#include "foundation/math/Pi.h"
#include "foundation/modelfiles/ModelFiles.h"
#include "foundation/shapes/MeshAlgorithms.h"

namespace {

using Geometry::Polygon;

// As large as the largest printer that the catalogue gives the plate to; smaller ones get it cropped.
constexpr struct {
  const char* name;
  float width, depth;
} c_plates[] = {{"Hex_Pico", 63, 40},
                {"Hex_HA60", 134, 75},
                {"Hex_HA90", 335, 285},
                {"Hex_Evolupt64", 64, 120},
                {"Hex_Evolupt128", 128, 120}};
constexpr float c_thickness = 3;  // of plates that carry a layer
constexpr float c_opening = 6;    // between two flat sides: resin drains, and pillars always find a bar beside it
constexpr float c_bar = 2;

Polygon MakeRectangle(float width, float depth) {
  const float x = width / 2, y = depth / 2;
  return {{-x, -y}, {x, -y}, {x, y}, {-x, y}};
}

/// Hexagons in rows, as many as leave a whole bar along the border.
std::vector<Polygon> MakePlate(float width, float depth) {
  std::vector<Polygon> polygons{MakeRectangle(width, depth)};
  const float corner = c_opening / std::numbers::sqrt3_v<float>, column = c_opening + c_bar;
  const float row = column * std::numbers::sqrt3_v<float> / 2;
  const int rows = int((depth / 2 - c_bar - corner) / row),
            columns = int((width / 2 - c_bar - c_opening / 2) / column * 2);
  for (int y = -rows; y <= rows; ++y)
    for (int x = -columns; x <= columns; ++x) {  // half columns: each row takes every other one
      if ((x + y) % 2) continue;
      Polygon hexagon;
      for (int i = 0; i < 6; ++i) {
        const float angle = (2 * i + 1) * c_pi / 6;
        hexagon.push_back({x * column / 2 + corner * std::cos(angle), y * row + corner * std::sin(angle)});
      }
      polygons.push_back(std::move(hexagon));
    }
  return polygons;
}

}  // namespace

int main(int count, char** arguments) try {
  if (count != 2) throw CbException("Usage: make_plates <data folder>");
  const QString folder = QString::fromLocal8Bit(arguments[1]);
  const auto write = [&](const QString& path, const std::vector<Polygon>& polygons, float height) {
    ModelFiles::WriteStl(folder + path, Geometry::Extrude(polygons, 0, height), "VNBuilder");
  };
  for (const auto& plate : c_plates)
    write(QString("/Baseplates/%1.stl").arg(plate.name), MakePlate(plate.width, plate.depth), c_thickness);
  const Polygon cross{{-5, -1.5f}, {-1.5f, -1.5f}, {-1.5f, -5}, {1.5f, -5}, {1.5f, -1.5f}, {5, -1.5f},
                      {5, 1.5f},   {1.5f, 1.5f},   {1.5f, 5},   {-1.5f, 5}, {-1.5f, 1.5f}, {-5, 1.5f}};
  write("/ReferenceBlocks/Cross_10x10x5mm.stl", {cross}, 5);
  return 0;
} catch (const std::exception& exception) {
  std::fprintf(stderr, "%s\n", exception.what());
  return 1;
}
