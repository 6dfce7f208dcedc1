#include <gtest/gtest.h>

#include <QBuffer>

#include "foundation/base/Color.h"
#include "foundation/base/DeflateDevice.h"
#include "foundation/base/Variant.h"
#include "foundation/math/Transformation.h"
#include "foundation/shapes/Polyline3D.h"
#include "foundation/shapes/Primitive.h"
#include "tests/support/Mutate.h"

namespace {

// One record with everything that the foundation stores.
void WriteAll(CbStreamWriteBinary& stream) {
  stream.WriteVersion(3);
  stream.Write(QString("Otoplastik links, größer"));
  stream.Write(std::string("narrow"));
  stream.Write(QUuid::createUuidV5(QUuid(), QByteArray("x")));
  const CbVariant values[] = {{}, true, 1, int64_t(2), 3u, 0.5f, 0.25, 'c', QString("text"), std::string("t")};
  for (const CbVariant& value : values) stream.Write(value);
  stream.Write(KvTransformation(CbMatrix4Rf::CreateRotation({1, 2, 3}, 1)));
  stream.Write(uint32_t(3));
  stream.WriteArray(std::vector<KvColorRGBA>(3, KvColorRGBA::c_GOLD));
  stream.Write(uint32_t(2));
  stream.WriteArray(std::vector<QString>{"a", "b"});

  KvPolyline3D line;
  for (int i = 0; i < 5; ++i) line.AppendVertexTail({float(i), 1, 2});
  line.Serialize(stream);
  Geometry::CTriangulation mesh = Geometry::MakePrimitive(Geometry::EPrimitiveType::Cube);
  mesh.GetOrCreate(Geometry::Attributes::Color);
  mesh.GetOrCreate(Geometry::Attributes::TriangleType);
  stream.Write(mesh);
}

void ReadAll(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(3);
  stream.Read<QString>();
  stream.Read<std::string>();
  stream.Read<QUuid>();
  for (int i = 0; i < 10; ++i) stream.Read<CbVariant>().ConvertTo<QString>();
  stream.Read<KvTransformation>();
  stream.ReadArray<KvColorRGBA>(stream.Read<uint32_t>());
  stream.ReadArray<QString>(stream.Read<uint32_t>());
  KvPolyline3D line;
  line.Serialize(stream);
  const auto mesh = stream.Read<Geometry::CTriangulation>();
  for (const auto& triangle : mesh.GetTriangles()) {
    for (uint32_t vertex : triangle) ASSERT_LT(vertex, mesh.GetVertexCount());
  }
}

// Set VNB_MUTATIONS to run for longer, under the sanitizers for example.
TEST(DamagedStreams, EndWithAnExceptionAtWorst) {
  QBuffer plain, packed;
  plain.open(QIODevice::WriteOnly);
  packed.open(QIODevice::WriteOnly);
  CbStreamWriteBinary plainStream(plain);
  WriteAll(plainStream);
  CbDeflateDevice deflate(packed);
  CbStreamWriteBinary packedStream(deflate);
  WriteAll(packedStream);
  deflate.close();

  const int rounds = qEnvironmentVariableIsSet("VNB_MUTATIONS") ? qEnvironmentVariableIntValue("VNB_MUTATIONS") : 5000;
  std::mt19937 random;
  int refused = 0, refusedPacked = 0;
  for (int i = 0; i < rounds; ++i) {
    const bool isPacked = i % 4 == 0;
    QByteArray bytes = Mutate(isPacked ? packed.data() : plain.data(), random);
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    try {
      if (isPacked) {
        CbInflateDevice inflate(buffer);
        CbStreamReadBinary stream(inflate);
        ReadAll(stream);
        inflate.VerifyEnd();
      } else {
        CbStreamReadBinary stream(buffer);
        ReadAll(stream);
      }
    } catch (const CbException&) {
      ++(isPacked ? refusedPacked : refused);
    }
  }
  EXPECT_GT(refused, rounds / 4);
  EXPECT_GT(refusedPacked, rounds / 4 * 8 / 10);  // the rest was not damaged at all
}

}  // namespace
