#pragma once

#include <QByteArray>
#include <QString>
#include <QVersionNumber>
#include <optional>
#include <vector>

/// What the web service says about the versions of a product, as JSON.
namespace Dto {

/// The newest version of one version line, and where to get it.
struct SUpdateDataVersion {
  QString version;  // the line: "6.0"
  QVersionNumber newest;
  QString download;
  std::optional<QString> bundle, changelog;

  bool operator==(const SUpdateDataVersion&) const = default;
};

struct SUpdateDataProduct {
  QString product;
  std::vector<SUpdateDataVersion> versions;

  /// Throws unless it is JSON of a modest size and depth with a list "versions". Keys that an entry lacks stay empty.
  static SUpdateDataProduct Read(const QByteArray& json);
  QByteArray Write() const;

  /// The first entry of the running version's line that is newer than it; null without one.
  const SUpdateDataVersion* FindUpdate(const QVersionNumber& running) const;
  /// The newest entry of all later lines; null without one.
  const SUpdateDataVersion* FindLaterLine(const QVersionNumber& running) const;
};

}  // namespace Dto
