#include "builder/framework/PlaceholderPattern.h"

#include <algorithm>

namespace vns {

namespace {

constexpr int c_longestField = 1000;

/// Steps after which a text counts as not matching. Expressions come from the operator and names from anywhere: the two
/// together could otherwise take hours. An ordinary name takes some hundred.
const QString c_limits = "(*LIMIT_MATCH=1000000)";

QRegularExpression MakeFullMatch(const QString& expression) {
  return QRegularExpression(c_limits + QRegularExpression::anchoredPattern(expression));
}

/// Every "{{" has its "}}" before the next one begins.
bool AreMarkersBalanced(const QString& text) {
  for (qsizetype openFrom = 0, closeFrom = 0;;) {
    const qsizetype open = text.indexOf("{{", openFrom);
    const qsizetype close = text.indexOf("}}", closeFrom);
    if (open < 0) return close < 0;
    if (close < open || open < closeFrom) return false;
    openFrom = open + 2;
    closeFrom = close + 2;
  }
}

QString GroupName(qsizetype index) { return "placeholder" + QString::number(index); }

bool IsNameCharacter(QChar c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == ':';
}

}  // namespace

bool CPlaceholderPattern::Compile(const QString& text, const Texts& matchPatterns, const Texts& namedPatterns) {
  *this = {};
  // All of them must be valid, also those that the template does not use.
  for (const auto& entry : namedPatterns) {
    if (!CPlaceholderPattern().parse(entry.second, matchPatterns, {})) return false;
  }
  if (!parse(text, matchPatterns, namedPatterns)) return false;
  compileExpressions();
  return true;
}

bool CPlaceholderPattern::parse(const QString& text, const Texts& matchPatterns, const Texts& namedPatterns) {
  matchPatterns_ = matchPatterns;
  if (!AreMarkersBalanced(text)) return false;

  static const QRegularExpression placeholder("\\{\\{([^{}]*)\\}\\}");
  qsizetype end = 0;
  for (auto hits = placeholder.globalMatch(text); hits.hasNext();) {
    const QRegularExpressionMatch hit = hits.next();
    segments_.push_back({SSegment::Literal, text.mid(end, hit.capturedStart() - end), {}});
    end = hit.capturedEnd();
    const QString body = hit.captured(1);
    const bool isAnonymous = body.isEmpty() || body == "*" || body == "+" || body[0] == '?';
    if (!(isAnonymous ? addAnonymous(body) : addNamed(body, matchPatterns, namedPatterns))) return false;
  }
  segments_.push_back({SSegment::Literal, text.mid(end), {}});
  return true;
}

bool CPlaceholderPattern::addAnonymous(const QString& body) {
  const QString name = "_" + QString::number(segments_.size() / 2);  // literals and placeholders take turns
  QString& expression = matchPatterns_[name];
  if (body.startsWith('?')) {
    if (body.count('?') < body.size()) return false;
    expression = ".{" + QString::number(body.size()) + "}";
  } else {
    expression = body.isEmpty() ? QString() : "." + body;
  }
  segments_.push_back({SSegment::Anonymous, body, name});
  return true;
}

bool CPlaceholderPattern::addNamed(const QString& body, const Texts& matchPatterns, const Texts& namedPatterns) {
  const qsizetype length = std::ranges::find_if_not(body, IsNameCharacter) - body.begin();
  const QString name = body.left(length);
  if (length == 0 || !name[0].isLetter()) return false;
  segments_.push_back({SSegment::Named, name, name});

  if (length < body.size() && body[length] == '=') {
    matchPatterns_[name] = body.mid(length + 1);
  } else if (length < body.size()) {
    const std::optional<SFormat> format = ParseFormatSpec(body.mid(length + 1));
    if (body[length] != '|' || !format) return false;
    formats_[name] = *format;
  }

  const auto named = namedPatterns.find(name);
  if (named == namedPatterns.end()) {
    matchPatterns_.try_emplace(name, ".+");
    return true;
  }
  if (namedPatterns_.contains(name)) return true;
  Texts others = namedPatterns;  // never itself, so that this ends
  others.erase(name);
  auto pattern = std::make_unique<CPlaceholderPattern>();
  if (!pattern->parse(named->second, matchPatterns, others)) return false;
  namedPatterns_[name] = std::move(pattern);
  return true;
}

void CPlaceholderPattern::compileExpressions() {
  QStringList names;
  const QRegularExpression whole = MakeFullMatch(BuildMatchExpression(names));
  if (whole.isValid()) expression_ = whole;
  const QStringList captures = whole.namedCaptureGroups();
  for (qsizetype i = 0; i < names.size(); ++i) {
    groups_.push_back({static_cast<int>(captures.indexOf(GroupName(i))), names[i]});
  }
  for (const auto& [name, expression] : matchPatterns_) matchExpressions_.emplace_back(name, MakeFullMatch(expression));
}

/// The groups have names, because the match patterns may bring groups of their own.
QString CPlaceholderPattern::BuildMatchExpression(QStringList& names) const {
  QString expression;
  for (const SSegment& segment : segments_) {
    if (segment.kind == SSegment::Literal) {
      expression += QRegularExpression::escape(segment.text);
      continue;
    }
    expression += "(?<" + GroupName(names.size()) + ">";
    names.append(segment.name);
    const auto match = matchPatterns_.find(segment.name);
    expression +=
        (match != matchPatterns_.end() ? match->second : namedPatterns_.at(segment.name)->BuildMatchExpression(names)) +
        ")";
  }
  return expression;
}

bool CPlaceholderPattern::Match(const QString& text, Texts& values) const {
  if (!expression_) return false;
  const QRegularExpressionMatch match = expression_->match(text);
  if (!match.hasMatch()) return false;
  for (const SGroup& group : groups_) values[group.name] = match.captured(group.capture);
  return true;
}

bool CPlaceholderPattern::Matches(const QString& text) const {
  return expression_ && expression_->match(text).hasMatch();
}

bool CPlaceholderPattern::FindMatchingPatterns(const QString& text, QStringList& names) const {
  const qsizetype before = names.size();
  for (const auto& [name, expression] : matchExpressions_) {
    if (expression.isValid() && expression.match(text).hasMatch()) names.append(name);
  }
  return names.size() > before;
}

void CPlaceholderPattern::EraseUsedNames(Texts& values) const {
  for (const SSegment& segment : segments_) {
    if (segment.kind == SSegment::Anonymous) values.erase(segment.name);
  }
}

bool CPlaceholderPattern::Expand(const Texts& values, QString& out) const {
  out.clear();
  bool isComplete = true;
  const auto format = [this](const SSegment& segment, const QString& value) {
    const auto found = formats_.find(segment.name);
    return found == formats_.end() ? value : FormatValue(found->second, value);
  };
  for (const SSegment& segment : segments_) {
    const auto value = segment.kind == SSegment::Literal ? values.end() : values.find(segment.name);
    const auto pattern = namedPatterns_.find(segment.name);
    if (segment.kind == SSegment::Literal) {
      out += segment.text;
    } else if (value != values.end()) {
      out += format(segment, value->second);
    } else if (pattern != namedPatterns_.end()) {
      QString text;
      isComplete &= pattern->second->Expand(values, text);
      out += format(segment, text);
    } else if (!segment.text.isEmpty()) {
      out += "{{" + segment.text + "}}";
      isComplete &= segment.kind == SSegment::Anonymous;
    }
  }
  return isComplete;
}

std::optional<CPlaceholderPattern::SFormat> CPlaceholderPattern::ParseFormatSpec(const QString& text) {
  static const QRegularExpression grammar(QRegularExpression::anchoredPattern(
      "(?:([^{}\\x{10000}-\\x{10FFFF}])?([<>^]))?([+\\- ])?#?(0)?([0-9]+)?(?:\\.([0-9]+))?L?([sd])?"));
  enum { Fill = 1, Align, Sign, Zero, Width, Precision, Type };
  const QRegularExpressionMatch match = grammar.match(text);
  if (!match.hasMatch()) return {};

  SFormat format;
  const QString align = match.captured(Align);
  if (match.hasCaptured(Fill)) format.Fill = match.captured(Fill)[0];
  if (match.captured(Type) == "d") {
    format.Type = SFormat::Integer;
    format.Align = SFormat::Right;
  }
  if (!align.isEmpty()) format.Align = align == "<" ? SFormat::Left : align == ">" ? SFormat::Right : SFormat::Centre;
  const QString sign = match.captured(Sign);
  format.Sign = sign == "+" ? SFormat::Always : sign == " " ? SFormat::SpaceForPlus : SFormat::MinusOnly;
  format.ZeroPadding = match.hasCaptured(Zero) && align.isEmpty();

  bool isWidthValid = true, isPrecisionValid = true;
  if (match.hasCaptured(Width)) format.Width = match.captured(Width).toInt(&isWidthValid);
  if (match.hasCaptured(Precision)) format.Precision = match.captured(Precision).toInt(&isPrecisionValid);
  if (!isWidthValid || !isPrecisionValid || std::max(format.Width, format.Precision) > c_longestField) return {};
  return format;
}

QString CPlaceholderPattern::FormatValue(const SFormat& format, const QString& value) {
  QString body = format.Precision > 0 ? value.left(format.Precision) : value;
  if (format.Type == SFormat::Integer) {
    const auto isSign = [](QChar c) { return c == '+' || c == '-'; };
    const auto signEnd = std::ranges::find_if_not(value, isSign);
    QString sign(value.begin(), signEnd - value.begin());
    auto digitsBegin = std::find_if(signEnd, value.end(), [](QChar c) { return c != '0'; });
    if (digitsBegin == value.end() && digitsBegin != signEnd) --digitsBegin;  // the number 0 keeps its digit
    const QString digits(digitsBegin, value.end() - digitsBegin);

    if (format.Sign == SFormat::Always) {
      if (sign.isEmpty()) sign = "+";
    } else if (sign != "-") {
      sign = format.Sign == SFormat::SpaceForPlus ? " " : "";
    }
    const qsizetype zeros = format.ZeroPadding ? format.Width - sign.size() - digits.size() : 0;
    body = sign + QString(std::max<qsizetype>(zeros, 0), '0') + digits;
  }

  const qsizetype padding = std::max<qsizetype>(format.Width - body.size(), 0);
  const qsizetype before = format.Align == SFormat::Left ? 0 : format.Align == SFormat::Right ? padding : padding / 2;
  return QString(before, format.Fill) + body + QString(padding - before, format.Fill);
}

}  // namespace vns
