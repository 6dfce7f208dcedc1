#include "builder/framework/StateHash.h"

#include <QByteArray>
#include <QDateTime>
#include <QUuid>
#include <bit>

#include "builder/framework/StateClass.h"
#include "foundation/base/Hash.h"
#include "foundation/math/Transformation.h"

namespace ReactiveState {

namespace {
CStateHash HashBytes(const void* data, size_t size) {
  const auto [low, high] = Hash128({static_cast<const std::byte*>(data), size});
  return {low, high};
}
}  // namespace

void CStateHash::Combine(const CStateHash& other) {
  const CStateHash both[] = {*this, other};
  *this = HashBytes(both, sizeof both);
}

// Never zero, so that every new node differs from its initial hash.
CStateHash HashWord(uint64_t word) { return {word, ~word}; }

CStateHash HashValue(float number) { return HashWord(std::bit_cast<uint32_t>(number)); }
CStateHash HashValue(double number) { return HashWord(std::bit_cast<uint64_t>(number)); }
CStateHash HashValue(QStringView text) { return HashBytes(text.utf16(), text.size() * sizeof(char16_t)); }
CStateHash HashValue(std::string_view text) { return HashBytes(text.data(), text.size()); }
CStateHash HashValue(const QByteArray& bytes) { return HashBytes(bytes.constData(), bytes.size()); }
CStateHash HashValue(const QDateTime& time) { return HashWord(time.isValid() ? time.toMSecsSinceEpoch() : INT64_MIN); }
CStateHash HashValue(const QUuid& id) {
  static_assert(sizeof id == 16);
  return HashBytes(&id, sizeof id);
}
CStateHash HashValue(const CbVector3f& vector) { return HashBytes(&vector, sizeof vector); }
CStateHash HashValue(const KvTransformation& transformation) {
  const CbMatrix4Rf matrix = transformation.GetMatrix();
  return HashBytes(matrix.m, sizeof matrix.m);
}

CStateHash HashValue(const CStateCore& node) { return node.ComputeHash(); }
CStateHash HashValue(const CStateCore* node) { return node ? node->ComputeHash() : CStateHash(); }

}  // namespace ReactiveState
