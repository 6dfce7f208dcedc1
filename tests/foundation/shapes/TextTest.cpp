#include <gtest/gtest.h>

#include "foundation/shapes/MeshAlgorithms.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"

using namespace Geometry;
using namespace TestMeshes;

namespace {

TEST(MakeText, EveryCharacterIsAClosedSolid) {
  EnsureGuiApplication();
  for (const char* font : {"Arial", "DejaVu Sans"})
    for (ushort c = 33; c < 0x17F; ++c) {
      if (!QChar(c).isPrint() || QChar(c).isSpace() || c == 0xAD) continue;
      const CTriangulation mesh = MakeText(QString(QChar(c)), font, 3, 0.5f).mesh;
      EXPECT_EQ(CountDisconnectedEdges(mesh), 0) << font << " " << c;
      EXPECT_GT(GetVolume(mesh), 0.01f) << font << " " << c;
    }
}

TEST(MakeText, StandsOnItsBaselineAndReadsFromAbove) {
  EnsureGuiApplication();
  const SText text = MakeText("FL", "Arial", 10, 2);
  const KvBoundingBox3D box = ComputeBoundingBox(text.mesh);
  EXPECT_FLOAT_EQ(box.GetMin().z, 0);
  EXPECT_FLOAT_EQ(box.GetMax().z, 2);
  EXPECT_NEAR(box.GetMax().y, 0, 0.01f);
  EXPECT_NEAR(box.GetMin().y, -7, 0.3f);
  EXPECT_FLOAT_EQ(text.width, box.GetWidth());
  EXPECT_FLOAT_EQ(text.height, box.GetHeight());
  // The F is heavier at its upper end and at its left side, the L at its lower end.
  CTriangulation f = text.mesh, l = text.mesh;
  const std::vector<uint32_t> letters = FindComponents(text.mesh);
  std::vector<bool> isF, isL;
  for (uint32_t letter : letters) isF.push_back(letter == letters[0]), isL.push_back(letter != letters[0]);
  f.RemoveTriangles(isL);
  l.RemoveTriangles(isF);
  if (ComputeMassProperties(f)->centre.x > ComputeMassProperties(l)->centre.x) std::swap(f, l);
  EXPECT_LT(ComputeMassProperties(f)->centre.y, -4);
  EXPECT_GT(ComputeMassProperties(l)->centre.y, -3);
  EXPECT_TRUE(MakeText("  ", "Arial", 10, 2).mesh.IsEmpty());
}

}  // namespace
