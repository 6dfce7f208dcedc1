#include "foundation/modelfiles/ModelFiles.h"

#include <gmock/gmock.h>

#include <QFile>
#include <QTemporaryDir>
#include <cstring>
#include <random>

#include "foundation/base/Exception.h"
#include "tests/support/Meshes.h"
#include "tests/support/Mutate.h"

using namespace Geometry;
using namespace TestMeshes;

namespace {

class ModelFilesTest : public testing::Test {
 protected:
  QString Save(const QString& name, const QByteArray& content) const {
    QFile file(folder_.filePath(name));
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
    return file.fileName();
  }
  QByteArray Load(const QString& name) const {
    QFile file(folder_.filePath(name));
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    return file.readAll();
  }
  CTriangulation Read(const QString& name, const QByteArray& content) const {
    return ModelFiles::Read(Save(name, content));
  }
  /// The text of the failure; empty when there is none.
  QString GetFailure(const QString& name, const QByteArray& content) const {
    try {
      Read(name, content);
    } catch (const CbException& exception) {
      return exception.GetText();
    }
    return "";
  }
  QTemporaryDir folder_;
};

template <class... T>
QByteArray Bytes(const T&... values) {
  QByteArray bytes;
  (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
  return bytes;
}
template <class... T>
QByteArray BigEndianBytes(const T&... values) {
  QByteArray bytes;
  const auto append = [&](QByteArray value) {
    std::reverse(value.begin(), value.end());
    bytes.append(value);
  };
  (append(Bytes(values)), ...);
  return bytes;
}

// A corner of a box, unlike its own mirror image: (0, 0, 0), (3, 0, 0), (0, 2, 0), (0, 0, 1).
constexpr CbVector3f c_corners[] = {{0, 0, 0}, {3, 0, 0}, {0, 2, 0}, {0, 0, 1}};
constexpr uint32_t c_faces[][3] = {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}};

QByteArray MakeBinaryStl(const QByteArray& header = {}) {
  QByteArray bytes = header.leftJustified(80, ' ') + Bytes(uint32_t(4));
  for (const auto& [a, b, c] : c_faces)
    bytes += Bytes(CbVector3f{}, c_corners[a], c_corners[b], c_corners[c], uint16_t(0));
  return bytes;
}

const QByteArray c_textStl =
    "solid a corner of a box\r\n"
    "  FACET normal nan -nan(ind) 0\r\n OUTER loop vertex 0 0 0 vertex 0 2 0 vertex +3 0 -0 endloop ENDFACET\r\n"
    "  facet normal 0 0 0\n\touter loop\n\tvertex 0 0 0\n\tvertex 3.0 0 0\n\tvertex 0 0 1.0E+00\n\tendloop\n endfacet\n"
    "endsolid a corner\nsolid\n"
    "  facet normal 0 0 0 outer loop vertex 3 0 0 vertex 0 2 0 vertex 0 0 1 endloop endfacet\n"
    "  facet normal 0 0 0 outer loop vertex 0 2 0 vertex 0 0 0 vertex 0 0 1 endloop endfacet\n"
    "endsolid\n";

const QByteArray c_textPly =
    "ply\r\nformat ascii 1.0\r\ncomment a quadrilateral for the flat faces would be wrong here\r\n"
    "element vertex 5\r\nproperty uchar red\r\nproperty float x\r\nproperty float y\r\nproperty double z\r\n"
    "element material 1\r\nproperty list uchar float shine\r\n"
    "element face 4\r\nproperty int flags\r\nproperty list uint8 int32 vertex_index\r\nend_header\r\n"
    "9 0 0 0\r\n9 3 0 0\r\n9 0 2 0\r\n9 0 0 1\r\n9 7 7 7\r\n2 0.5 0.5\r\n"
    "1 3 0 2 1\r\n1 3 0 1 3\r\n1 3 1 2 3\r\n1 3 2 0 3\r\n";

QByteArray MakeBinaryPly(bool bigEndian) {
  // The first byte behind the header is a line end, too: x = 0 begins the first vertex only after it.
  QByteArray bytes =
      QByteArray("ply\nformat ") + (bigEndian ? "binary_big_endian" : "binary_little_endian") +
      " 1.0\nelement mark 1\nproperty uchar value\nelement vertex 4\nproperty float x\nproperty float y\n"
      "property float z\nelement face 4\nproperty list ushort uint vertex_indices\nend_header\n\n";
  const auto append = [&](const auto&... values) { bytes += bigEndian ? BigEndianBytes(values...) : Bytes(values...); };
  for (const CbVector3f& p : c_corners) append(p.x, p.y, p.z);
  for (const auto& [a, b, c] : c_faces) append(uint16_t(3), a, b, c);
  return bytes;
}

QByteArray MakeHps(const QByteArray& commands, int triangles, const QByteArray& schema = "CA") {
  QByteArray points;
  for (int i : {0, 2, 1, 3}) points += Bytes(c_corners[i]);  // in the order in which the commands name them
  return "<?xml version=\"1.0\"?><HPS version=\"1.1\"><Packed_geometry><Schema>" + schema + "</Schema><Binary_data><" +
         schema + "><Facets facet_count=\"" + QByteArray::number(triangles) + "\">" + commands.toBase64() +
         "</Facets><Vertices vertex_count=\"4\">" + points.toBase64() + "</Vertices></" + schema +
         "></Binary_data></Packed_geometry></HPS>";
}

TEST_F(ModelFilesTest, EveryFormatGivesTheSamePart) {
  constexpr CbVector3f c_far{100, 100, 100};
  const struct {
    const char* name;
    QByteArray content;
  } cases[] = {
      {"binary.stl", MakeBinaryStl()},
      {"binary that begins with solid.STL", MakeBinaryStl("solid facet")},
      {"something behind the end.stl", MakeBinaryStl() + "\r\n"},
      {"no count.stl", MakeBinaryStl().replace(80, 4, Bytes(0u))},
      {"a triangle without area far away.stl", MakeBinaryStl() + Bytes(CbVector3f{}, c_far, c_far, c_far, uint16_t(0))},
      {"text.stl", c_textStl},
      {"from an editor.stl", "\xEF\xBB\xBF" + c_textStl + "\x1A"},
      {"old line ends.stl", QByteArray(c_textStl).replace('\n', '\r')},
      {"one line.stl", QByteArray(c_textStl).replace("endsolid a corner\nsolid", "").simplified()},
      {"too small for a float.stl", QByteArray(c_textStl).replace("-0 ", "-1e-60 ")},
      {"text.ply", c_textPly},
      {"little.ply", MakeBinaryPly(false)},
      {"big.PLY", MakeBinaryPly(true)},
      {"new vertices.hps", MakeHps(QByteArray::fromHex("04000101"), 4)},
      {"named vertices.hps", MakeHps(QByteArray::fromHex("05000001000200"
                                                         "0703000000"
                                                         "0101"),
                                     4)},
      {"inside out.hps", MakeHps(QByteArray::fromHex("05010000000200"
                                                     "0703000000"
                                                     "0101"),
                                 4)},
      {"short numbers.hps", MakeHps(QByteArray::fromHex("05000001000200"
                                                        "070300"
                                                        "0101"),
                                    4, "CC")},
      {"short numbers that also read as long ones.hps", MakeHps(QByteArray::fromHex("04"
                                                                                    "070300"
                                                                                    "0303"
                                                                                    "0303"
                                                                                    "0101"),
                                                                4)},
      {"indented.hps", MakeHps(QByteArray::fromHex("04000101"), 4).replace("<Schema>", "<Schema>\n  ")},
  };
  for (const auto& c : cases) {
    const CTriangulation mesh = Read(c.name, c.content);
    EXPECT_EQ(mesh.GetVertexCount(), 4u) << c.name;
    EXPECT_EQ(mesh.GetTriangleCount(), 4u) << c.name;
    EXPECT_EQ(CountDisconnectedEdges(mesh), 0) << c.name;
    EXPECT_FLOAT_EQ(GetVolume(mesh), 1) << c.name;
    const KvBoundingBox3D box = ComputeBoundingBox(mesh);  // y is turned around in the program
    EXPECT_EQ(box, KvBoundingBox3D({0, -2, 0}, {3, 0, 1})) << c.name;
  }
}

TEST_F(ModelFilesTest, WrittenAgainItIsTheSamePartAndNotItsMirrorImage) {
  const QByteArray original = MakeBinaryStl();
  ModelFiles::WriteStl(folder_.filePath("out.stl"), Read("in.stl", original), "VNBuilder 6.0.4");
  const QByteArray written = Load("out.stl");
  ASSERT_EQ(written.size(), original.size());
  EXPECT_EQ(written.left(80), QByteArray("VNBuilder 6.0.4").leftJustified(80, '\0'));
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(written.mid(84 + 50 * i + 12, 36), original.mid(84 + 50 * i + 12, 36)) << i;
    CbVector3f r[4];
    std::memcpy(r, written.data() + 84 + 50 * i, sizeof r);
    EXPECT_LT((r[0] - Cross(r[2] - r[1], r[3] - r[1]).GetNormalized()).Length(), 1e-6f) << i;
  }
  EXPECT_THROW(ModelFiles::WriteStl(folder_.filePath("missing/out.stl"), {}, ""), CbException);
}

TEST_F(ModelFilesTest, ScansBecomeSurfaces) {
  std::mt19937 random(2);
  std::normal_distribution<float> any;
  const struct {
    const char* name;
    const char* heading;
    const char* line;
  } cases[] = {
      {"normals", "", "%.4f %.4f %.4f %.4f %.4f %.4f\n"},
      {"points with commas", "# a comment\nX,Y,Z\n", "%.4f, %.4f, %.4f\r\n"},
      {"count and semicolons", "4000\n", "%.4f;%.4f;%.4f\n"},
      {"colours", "\n", "%.4f\t%.4f\t%.4f\t200\t100\t0\n"},
  };
  for (const auto& c : cases) {
    QByteArray text = c.heading;
    for (int i = 0; i < 4000; ++i) {
      const CbVector3f n = CbVector3f{any(random), any(random), any(random)}.GetNormalized();
      const CbVector3f p = n * 5 + CbVector3f{0, 10, 0};
      text += QString::asprintf(c.line, p.x, p.y, p.z, n.x, n.y, n.z).toLatin1();
    }
    const CTriangulation mesh = Read("scan.asc", text);
    EXPECT_EQ(CountDisconnectedEdges(mesh), 0) << c.name;
    EXPECT_NEAR(GetVolume(mesh), 523.6f, 10) << c.name;
    EXPECT_NEAR(ComputeBoundingBox(mesh).GetCenter().y, -10, 0.1f) << c.name;
    if (text.contains(", ")) continue;
    text.replace('.', ',');
    EXPECT_NEAR(GetVolume(Read("decimal commas.asc", text)), 523.6f, 10) << c.name;
  }
}

TEST_F(ModelFilesTest, BadInputHasAClearText) {
  const QByteArray ply =
      "ply\nformat ascii 1.0\nelement vertex 3\nproperty float x\nproperty float y\nproperty float z\n";
  const QByteArray faces = "element face 1\nproperty list uchar int vertex_indices\nend_header\n";
  QByteArray infinite = MakeBinaryStl(), fourBillion = MakeBinaryStl();
  infinite.replace(84 + 12, 4, Bytes(std::numeric_limits<float>::infinity()));
  fourBillion.replace(80, 4, Bytes(0xFFFFFFFF));
  const QByteArray nothing = "No geometry found.", unknown = "Unknown file format specified.";
  const QByteArray truncated = "The file is truncated.";
  const struct {
    const char* name;
    QByteArray content;
    QByteArray text;
  } cases[] = {
      {"cut.stl", MakeBinaryStl().chopped(1), truncated},
      {"four billion.stl", fourBillion, nothing},
      {"infinite.stl", infinite, nothing},
      {"cut text.stl", c_textStl.left(c_textStl.lastIndexOf("facet normal")), truncated},
      {"cut in a word.stl", c_textStl.left(c_textStl.lastIndexOf("vertex") + 3), truncated},
      {"a facet lost.stl", QByteArray(c_textStl).replace("OUTER", "0UTER"), nothing},
      {"too large for a float.stl", QByteArray(c_textStl).replace("3.0", "3e60"), nothing},
      {"letters.stl", QByteArray(c_textStl).replace("3.0", "3.O"), nothing},
      {"not a number.stl", QByteArray(c_textStl).replace("3.0", "nan"), nothing},
      {"index.ply", ply + faces + "0 0 0\n1 0 0\n0 1 0\n3 0 1 3\n", nothing},
      {"negative index.ply", ply + faces + "0 0 0\n1 0 0\n0 1 0\n3 0 1 -1\n", nothing},
      {"cut.ply", ply + faces + "0 0 0\n1 0 0\n0 1 0\n3 0 1\n", nothing},
      {"four billion.ply", QByteArray(ply + faces + "0 0 0\n").replace("vertex 3", "vertex 4294967295"), nothing},
      {"four billion of nothing.ply", ply + "element x 99999999999\n" + faces + "0 0 0\n1 0 0\n0 1 0\n3 0 1 3\n",
       nothing},
      {"three points.ply", ply + "end_header\n0 0 0\n1 0 0\n0 1 0\n", nothing},
      {"no header.ply", "ply\nformat ascii 1.0\n", nothing},
      {"terrain.asc", "ncols 4\nnrows 3\n1 2 3 4\n1 2 3 4\n", nothing},
      {"uneven.asc", "1 2 3\n4 5 6\n7 8\n9 1 2\n3 4 6\n", nothing},
      {"encrypted.hps", MakeHps({}, 0, "CE"), unknown},
      {"too few triangles.hps", MakeHps(QByteArray::fromHex("04000101"), 5), nothing},
      {"fifth vertex.hps", MakeHps(QByteArray::fromHex("0400010100"), 5), nothing},
      {"no rim.hps", MakeHps(QByteArray::fromHex("01"), 1), nothing},
      {"cut.hps", MakeHps(QByteArray::fromHex("04000101"), 4).chopped(30), nothing},
      {"model.obj", "v 0 0 0", unknown},
      {"model", "v 0 0 0", unknown},
  };
  for (const auto& c : cases) EXPECT_EQ(GetFailure(c.name, c.content), c.text) << c.name;
  for (const char* extension : {"stl", "ply", "asc", "hps"})
    for (const char* content : {"", "hello", "solid", "<HPS/>", "1 2 3 4 5 6 7\n"})
      EXPECT_EQ(GetFailure(QString("x.") + extension, content), nothing) << extension << " " << content;
  EXPECT_THROW(ModelFiles::Read(folder_.filePath("missing.stl")), CbException);
  EXPECT_THROW(ModelFiles::Read(folder_.path()), CbException);
}

/// Damaged files give a mesh or a CbException, nothing else. VNB_MUTATIONS sets how many are tried of each.
TEST_F(ModelFilesTest, MutatedFilesDoNoHarm) {
  QByteArray scan;
  for (int i = 0; i < 60; ++i) scan += QString::asprintf("%.2f %.2f %d\n", std::cos(i), std::sin(i), i % 5).toLatin1();
  const std::pair<QString, QByteArray> seeds[] = {
      {"x.stl", MakeBinaryStl()},
      {"x.stl", c_textStl},
      {"x.ply", c_textPly},
      {"x.ply", MakeBinaryPly(true)},
      {"x.asc", scan},
      {"x.hps", MakeHps(QByteArray::fromHex("04000101"), 4)},
      {"x.hps", MakeHps(QByteArray::fromHex("0400070100000003020900010a0803000000"), 4)}};
  const int count = qEnvironmentVariableIsSet("VNB_MUTATIONS") ? qEnvironmentVariableIntValue("VNB_MUTATIONS") : 50;
  std::mt19937 random;
  int read = 0;
  for (int i = 0; i < count; ++i)
    for (const auto& [name, seed] : seeds) {
      try {
        const CTriangulation mesh = Read(name, Mutate(seed, random));
        EXPECT_FALSE(mesh.IsEmpty());
        ++read;
      } catch (const CbException&) {
      }
    }
  EXPECT_GT(read, count / 4);  // else the mutations would test the first lines only
}

}  // namespace
