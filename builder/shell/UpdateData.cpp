#include "builder/shell/UpdateData.h"

#include <nlohmann/json.hpp>
#include <utility>

#include "foundation/base/Exception.h"

namespace Dto {

namespace {

using Json = nlohmann::ordered_json;

constexpr qsizetype c_largestReply = 64 << 10;  // finding the keys of an object takes their number squared
constexpr int c_deepestValue = 16;              // values are copied by recursion

bool LimitDepth(int depth, Json::parse_event_t, Json&) {
  if (depth > c_deepestValue) throw CbException("The reply is nested too deeply.");
  return true;
}

std::optional<QString> FindText(const Json& object, const char* key) {
  const auto member = object.find(key);
  if (member == object.end() || member->is_null()) return {};
  return QString::fromStdString(member->get<std::string>());
}

QString GetText(const Json& object, const char* key) { return FindText(object, key).value_or(QString()); }

/// Major and minor, to be compared as numbers: 10.0 comes after 6.0.
std::pair<int, int> GetLine(const QVersionNumber& version) { return {version.majorVersion(), version.minorVersion()}; }
std::pair<int, int> GetLine(const SUpdateDataVersion& entry) {
  return GetLine(QVersionNumber::fromString(entry.version));
}

}  // namespace

SUpdateDataProduct SUpdateDataProduct::Read(const QByteArray& json) {
  if (json.size() > c_largestReply) throw CbException("The reply is too large.");
  const Json root = Json::parse(json.constData(), &LimitDepth);  // up to the first zero byte
  const auto entries = root.find("versions");
  if (entries == root.end() || !entries->is_array()) throw CbException("The reply lists no versions.");
  SUpdateDataProduct data{.product = GetText(root, "product")};
  for (const Json& entry : *entries) {
    data.versions.push_back({.version = GetText(entry, "version"),
                             .newest = QVersionNumber::fromString(GetText(entry, "newest")),
                             .download = GetText(entry, "download"),
                             .bundle = FindText(entry, "bundle"),
                             .changelog = FindText(entry, "changelog")});
  }
  return data;
}

QByteArray SUpdateDataProduct::Write() const {
  Json entries = Json::array();
  for (const SUpdateDataVersion& version : versions) {
    Json& entry = entries.emplace_back();
    entry["version"] = version.version.toStdString();
    entry["newest"] = version.newest.toString().toStdString();
    entry["download"] = version.download.toStdString();
    if (version.bundle) entry["bundle"] = version.bundle->toStdString();
    if (version.changelog) entry["changelog"] = version.changelog->toStdString();
  }
  return QByteArray::fromStdString(Json{{"product", product.toStdString()}, {"versions", entries}}.dump());
}

const SUpdateDataVersion* SUpdateDataProduct::FindUpdate(const QVersionNumber& running) const {
  for (const SUpdateDataVersion& entry : versions) {
    if (GetLine(entry) == GetLine(running) && entry.newest > running) return &entry;
  }
  return nullptr;
}

const SUpdateDataVersion* SUpdateDataProduct::FindLaterLine(const QVersionNumber& running) const {
  const SUpdateDataVersion* found = nullptr;
  for (const SUpdateDataVersion& entry : versions) {
    if (GetLine(entry) > GetLine(running) && (!found || entry.newest > found->newest)) found = &entry;
  }
  return found;
}

}  // namespace Dto
