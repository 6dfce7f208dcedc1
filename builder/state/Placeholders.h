#pragma once

#include <map>
#include <utility>
#include <vector>

#include "builder/framework/PlaceholderPattern.h"
#include "builder/framework/StateProplets.h"
#include "builder/framework/Validation.h"
#include "builder/schemas/PlaceholderPropertiesSchema.h"

class CbStreamReadBinary;
class CbStreamWriteBinary;

/// How the placeholders in file names and folders are recognised and written.
class CPlaceholders : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateProplets<CPlaceholderPropertiesSchema> Properties{this};

  /// The regular expressions of "id", "side", "side:left", "side:right", "year", "month" and "day".
  std::map<QString, QString> GetMatchPatterns() const;
  std::map<QString, QString> GetDatePatterns() const;
  std::map<QString, QString> GetSidePatterns() const;
  /// {right, left} values, in the order of the setting.
  std::vector<std::pair<QString, QString>> GetSidePairs() const;
  /// "year", "month" and "day" of today, as the settings write them.
  std::map<QString, QString> GetDateValues() const;

  /// A warning when ids or sides would not be recognised as the operator means them.
  CStateValidation Validate() const;

  /// See CFileTitleMatcher, which is the one to use for many titles.
  bool MatchFileTitle(const QString& pattern, const QString& title, std::map<QString, QString>& values) const;

  void Write(CbStreamWriteBinary&) const;
  void Read(CbStreamReadBinary&);
};

/// Recognises file titles of one pattern and takes "id" and "side" out of them. The side is "left", "right" or empty;
/// where the pattern has none, the end of the id may tell it: with "{{id}}", 12345R is the id 12345R of a right ear.
class CFileTitleMatcher {
 public:
  CFileTitleMatcher(const CPlaceholders&, const QString& pattern);

  /// @param values gets "id" and "side" in any case, and whatever else the pattern names
  /// @return false when the title does not match or the pattern is invalid
  bool Match(const QString& title, std::map<QString, QString>& values);

 private:
  QString normalise(const QString& side);

  bool isValid_;
  vns::CPlaceholderPattern pattern_, idAndSide_, sides_;
  std::map<QString, QString> normalised_;  // by what the titles say
};
