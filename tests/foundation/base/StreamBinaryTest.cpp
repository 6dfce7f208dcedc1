#include "foundation/base/StreamBinary.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <limits>

#include "foundation/base/Color.h"
#include "foundation/base/DeflateDevice.h"
#include "foundation/base/Variant.h"

namespace {

template <class T>
QByteArray Store(const T& value) {
  QBuffer buffer;
  buffer.open(QIODevice::WriteOnly);
  CbStreamWriteBinary(buffer).Write(value);
  return buffer.data();
}

template <class T>
T Load(QByteArray bytes) {
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::ReadOnly);
  T value = CbStreamReadBinary(buffer).Read<T>();
  EXPECT_TRUE(buffer.atEnd());
  return value;
}

QByteArray Hex(const char* text) { return QByteArray::fromHex(text); }

TEST(StreamBinary, StoresTheAgreedBytes) {
  const QUuid id(QString("00112233-4455-6677-8899-aabbccddeeff"));
  EXPECT_EQ(Store(true), Hex("01"));
  EXPECT_EQ(Store(uint32_t(0x01020304)), Hex("04030201"));
  EXPECT_EQ(Store(-2.5f), Hex("000020c0"));
  EXPECT_EQ(Store(QString("Öl")), Hex("03000000c3966c"));
  EXPECT_EQ(Store(id), Hex("00112233445566778899aabbccddeeff"));
  EXPECT_EQ(Store(QUuid()), QByteArray(16, '\0'));
  EXPECT_EQ(Store(KvColorRGBA::c_GREEN), Hex("00000000008000ff"));
  EXPECT_EQ(Store(CbVariant(0.5f)), Hex("050000000000003f"));
  EXPECT_EQ(Load<QUuid>(Store(id)), id);
  // A text may begin with a byte order mark, and may contain zeros.
  const QString strange = QChar(0xFEFF) + QString("a") + QChar(0) + QString("😀");
  EXPECT_EQ(Load<QString>(Store(strange)), strange);
}

TEST(StreamBinary, RefusesDamagedData) {
  EXPECT_THROW(Load<bool>(Hex("02")), CbExceptionStream);
  EXPECT_THROW(Load<uint32_t>(Hex("0102")), CbExceptionStream);
  EXPECT_THROW(Load<QString>(Hex("02000000c328")), CbExceptionStream);  // not UTF-8
  EXPECT_THROW(Load<std::string>(Hex("01000000ff")), CbExceptionStream);
  EXPECT_THROW(Load<QString>(Hex("ffffffff4142")), CbExceptionStream);  // four billion letters, two there
  EXPECT_THROW(Load<CbVariant>(Hex("0900000000000000")), CbException);  // no such type
  EXPECT_THROW(Store(std::string("\xff")), CbExceptionStream);          // it could never be read again

  QByteArray bytes = Hex("02000000");
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::ReadOnly);
  EXPECT_THROW(CbStreamReadBinary(buffer).ReadAndCompareVersion(1), CbExceptionWrongFileVersion);
  buffer.seek(0);
  EXPECT_EQ(CbStreamReadBinary(buffer).ReadAndCompareVersion(2), 2u);
  EXPECT_THROW(CbStreamWriteBinary(buffer).Write(1u), CbExceptionStream);  // open for reading only
}

QByteArray Deflate(const QByteArray& content) {
  QBuffer target;
  target.open(QIODevice::WriteOnly);
  CbDeflateDevice device(target);
  CbStreamWriteBinary stream(device);
  for (qsizetype i = 0; i < content.size(); i += 7) {
    stream.WriteBuffer(content.constData() + i, size_t(std::min<qsizetype>(7, content.size() - i)));
  }
  device.close();
  return target.data();
}

// Reads as a document does: a known number of bytes, then the end.
QByteArray Inflate(QByteArray bytes, qsizetype size) {
  QBuffer source(&bytes);
  source.open(QIODevice::ReadOnly);
  CbInflateDevice device(source);
  QByteArray content(size, '\0');
  CbStreamReadBinary(device).ReadBuffer(content.data(), size_t(size));
  device.VerifyEnd();
  return content;
}

TEST(DeflateDevice, NoticesEveryDamage) {
  QByteArray content;
  for (int i = 0; i < 60000; ++i) content += QByteArray::number(i * 7919 % 10007);
  const QByteArray packed = Deflate(content);
  EXPECT_LT(packed.size(), content.size());
  EXPECT_EQ(Inflate(packed, content.size()), content);
  EXPECT_EQ(Inflate(Deflate({}), 0), QByteArray());
  const QByteArray large = content.repeated(20);  // is compressed in several parts
  EXPECT_EQ(Inflate(Deflate(large), large.size()), large);

  for (int cut : {1, 4, 5, 1000}) EXPECT_THROW(Inflate(packed.chopped(cut), content.size()), CbExceptionStream) << cut;
  for (qsizetype at : {qsizetype(0), qsizetype(1), packed.size() / 2, packed.size() - 1}) {
    QByteArray damaged = packed;
    damaged[at] = char(damaged[at] ^ 0x10);
    EXPECT_THROW(Inflate(damaged, content.size()), CbExceptionStream) << at;
  }
  EXPECT_THROW(Inflate(packed + "x", content.size()), CbExceptionStream);
  EXPECT_THROW(Inflate(packed, content.size() - 1), CbExceptionStream);  // not everything was read
  EXPECT_THROW(Inflate(packed, content.size() + 1), CbExceptionStream);
}

TEST(DeflateDevice, ReportsAFullDisk) {
  struct CFullDevice : QIODevice {
    qint64 readData(char*, qint64) override { return -1; }
    qint64 writeData(const char*, qint64) override { return -1; }
  } full;
  full.open(QIODevice::WriteOnly);
  CbDeflateDevice device(full);
  CbStreamWriteBinary(device).Write(1u);
  EXPECT_THROW(device.close(), CbExceptionStream);
}

TEST(Variant, ConvertsBetweenTypes) {
  constexpr int64_t c_max64 = std::numeric_limits<int64_t>::max();
  const double infinite = std::numeric_limits<double>::infinity();
  EXPECT_EQ(CbVariant(-2.9f).ConvertTo<int32_t>(), -2);
  EXPECT_EQ(CbVariant(-2.9f).ConvertTo<uint32_t>(), 0u);
  EXPECT_EQ(CbVariant(1e30).ConvertTo<int64_t>(), c_max64);
  EXPECT_EQ(CbVariant(uint64_t(c_max64) + 5).ConvertTo<int64_t>(), c_max64);
  EXPECT_EQ(CbVariant(int32_t(-1)).ConvertTo<uint64_t>(), 0u);
  EXPECT_EQ(CbVariant(int32_t(300)).ConvertTo<uint8_t>(), 255);
  EXPECT_EQ(CbVariant(infinite).ConvertTo<int32_t>(), 0);
  EXPECT_EQ(CbVariant(1e300).ConvertTo<float>(), std::numeric_limits<float>::max());
  EXPECT_EQ(CbVariant(0.1f).ConvertTo<QString>(), "0.1");
  EXPECT_EQ(CbVariant(true).ConvertTo<QString>(), "true");
  EXPECT_EQ(CbVariant().ConvertTo<QString>(), "");
  EXPECT_EQ(CbVariant(QString("true")).ConvertTo<bool>(), true);
  EXPECT_EQ(CbVariant(QString("false")).ConvertTo<bool>(), false);
  EXPECT_EQ(CbVariant(QString(" 12.7 mm")).ConvertTo<int32_t>(), 12);
  EXPECT_EQ(CbVariant(QString("-0.25x")).ConvertTo<float>(), -0.25f);
  EXPECT_EQ(CbVariant(QString("9223372036854775807")).ConvertTo<int64_t>(), c_max64);
  EXPECT_EQ(CbVariant(QString("99999999999999999999")).ConvertTo<int64_t>(), c_max64);
  EXPECT_EQ(CbVariant(QString("1e999")).ConvertTo<double>(), std::numeric_limits<double>::max());
  EXPECT_EQ(CbVariant(QString("1e-999")).ConvertTo<double>(), 0);
  EXPECT_EQ(CbVariant(QString("nan")).ConvertTo<double>(), 0);
  EXPECT_NE(CbVariant(1), CbVariant(1u));
  EXPECT_EQ(CbVariant(1), CbVariant(1));
}

TEST(Color, MixesAndClamps) {
  EXPECT_EQ(KvColorRGBA::ConvertToUInt8(std::numeric_limits<float>::quiet_NaN()), 0);
  EXPECT_EQ(KvColorRGBA::ConvertToUInt32(1.5f, 0.5f, -1, 1).value, 0xFFFF8000u);
  EXPECT_EQ(KvColorRGBA::InterpolateRGB({0x00204060}, {0xFF406080}, 0.5f).value, 0x80305070u);
  EXPECT_EQ(KvColorRGBA::InterpolateRGB(KvColorRGBA::c_PLUM, KvColorRGBA::c_GOLD, 1), KvColorRGBA::c_GOLD);
}

}  // namespace
