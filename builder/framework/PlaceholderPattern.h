#pragma once

#include <QRegularExpression>
#include <QString>
#include <QStringList>
#include <map>
#include <memory>
#include <optional>
#include <vector>

namespace vns {

/// A template for names such as "{{id}}_{{index|04d}}", compiled once, then used in both directions: to make a name of
/// values, and to get the values out of a name.
///
/// Between the braces stands a name, then either "|" and a format for making names or "=" and a regular expression for
/// reading them. Without a name, "*" stands for any text, "+" for any but the empty one, question marks for as many
/// characters and nothing for nothing.
class CPlaceholderPattern {
 public:
  using Texts = std::map<QString, QString>;  // by the name of a placeholder

  /// How a value is laid out, written as [[fill]<>^][sign][0][width][.precision][s or d].
  struct SFormat {
    enum EAlign { Left, Right, Centre };
    enum ESign { MinusOnly, Always, SpaceForPlus };
    enum EType { String, Integer };

    QChar Fill = ' ';
    EAlign Align = Left;
    ESign Sign = MinusOnly;
    bool ZeroPadding = false;
    int Width = 0;      // at least; 0 = any
    int Precision = 0;  // of a string, at most; 0 = any
    EType Type = String;
  };

  /// False for a template that is not valid; the pattern fits no text then. `matchPatterns` are regular expressions for
  /// the names that the caller knows; others stand for any text that is not empty. `namedPatterns` are templates that
  /// this one may use like placeholders.
  bool Compile(const QString& text, const Texts& matchPatterns, const Texts& namedPatterns = {});
  static bool IsValidPattern(const QString& text) { return CPlaceholderPattern().Compile(text, {}); }

  /// Makes a name of values. Placeholders without a value stay as they are, so that the result can be compiled again;
  /// false when one of them has a name.
  bool Expand(const Texts& values, QString& out) const;

  /// Whether the pattern fits the whole text. Adds what stands at each placeholder to the values; the ones without a
  /// name are called "_0", "_1" and so on by their place in the template.
  bool Match(const QString& text, Texts& values) const;
  bool Matches(const QString& text) const;

  /// Adds the names of all match patterns that fit the whole text. Returns whether there are any.
  bool FindMatchingPatterns(const QString& text, QStringList& names) const;
  /// Removes what `Match` added for placeholders without a name.
  void EraseUsedNames(Texts& values) const;

  static std::optional<SFormat> ParseFormatSpec(const QString& text);
  static QString FormatValue(const SFormat& format, const QString& value);

 private:
  struct SSegment {
    enum EKind { Literal, Anonymous, Named };
    EKind kind;
    QString text;  // for placeholders what stands between the braces, without format and expression
    QString name;  // of a placeholder
  };
  struct SGroup {
    int capture;
    QString name;
  };

  bool parse(const QString& text, const Texts& matchPatterns, const Texts& namedPatterns);
  bool addAnonymous(const QString& body);
  bool addNamed(const QString& body, const Texts& matchPatterns, const Texts& namedPatterns);
  void compileExpressions();
  QString BuildMatchExpression(QStringList& names) const;

  std::vector<SSegment> segments_;
  std::map<QString, SFormat> formats_;
  Texts matchPatterns_;
  std::map<QString, std::unique_ptr<CPlaceholderPattern>> namedPatterns_;

  std::optional<QRegularExpression> expression_;  // only when template and match patterns are valid
  std::vector<SGroup> groups_;                    // of the expression, without those inside the match patterns
  std::vector<std::pair<QString, QRegularExpression>> matchExpressions_;
};

}  // namespace vns

using vns::CPlaceholderPattern;
