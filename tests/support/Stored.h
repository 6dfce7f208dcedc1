#pragma once

#include <gtest/gtest.h>

#include <QBuffer>
#include <QByteArray>
#include <random>

#include "foundation/base/Exception.h"
#include "foundation/base/StreamBinary.h"
#include "tests/support/Mutate.h"

/// The stored form of anything with a Serialize pair.
template <class T>
QByteArray Store(const T& object) {
  QBuffer buffer;
  buffer.open(QIODevice::WriteOnly);
  CbStreamWriteBinary stream(buffer);
  object.Serialize(stream);
  return buffer.data();
}

/// Returns whether all bytes were read.
template <class T>
bool Load(T& object, QByteArray bytes) {
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::ReadOnly);
  CbStreamReadBinary stream(buffer);
  object.Serialize(stream);
  return buffer.atEnd();
}

/// A new T reads all of the object's stored form and writes the same. It refuses a newer version and a short record,
/// and other damage ends with a CbException at worst; VNB_MUTATIONS says how often that is tried.
template <class T>
void ExpectSoundStoredForm(const T& object) {
  const QByteArray bytes = Store(object);
  T read;
  EXPECT_TRUE(Load(read, bytes));
  EXPECT_TRUE(Store(read) == bytes);
  EXPECT_THROW(Load(read, bytes.chopped(1)), CbException);
  EXPECT_THROW(Load(read, QByteArray(bytes).replace(0, 1, "\x7F")), CbExceptionWrongFileVersion);

  const int rounds = qEnvironmentVariableIsSet("VNB_MUTATIONS") ? qEnvironmentVariableIntValue("VNB_MUTATIONS") : 200;
  std::mt19937 random;
  for (int i = 0; i < rounds; ++i) {
    try {
      T damaged;
      Load(damaged, Mutate(bytes, random));
    } catch (const CbException&) {  // refused
    }
  }
}
