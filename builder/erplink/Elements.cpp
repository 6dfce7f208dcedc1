#include "builder/erplink/Elements.h"

#include <sstream>

namespace ERPLink {
namespace {

/// An editor may have split it by comments and CDATA sections.
QString GetText(const pugi::xml_node& element) {
  QByteArray text;
  for (const pugi::xml_node& node : element.children()) {
    if (node.type() == pugi::node_pcdata || node.type() == pugi::node_cdata) text += node.value();
  }
  return QString::fromUtf8(text);
}

QString NormalizeLineEnds(QString text, const char* separator) {
  text.replace("\r\n", "\n").replace('\r', '\n');
  return text.replace("\n", separator);
}

/// Each level indents all below it: a small file could fill the memory. Common parsers refuse a reply with 256 levels.
constexpr int c_mostLevels = 200;

bool HasTooManyLevels(const pugi::xml_node& element, int levelsLeft = c_mostLevels) {
  return levelsLeft < 0 || std::any_of(element.begin(), element.end(), [&](const pugi::xml_node& child) {
           return HasTooManyLevels(child, levelsLeft - 1);
         });
}

}  // namespace

bool ReadText(const pugi::xml_node& element, QString& text, const SScope& scope) {
  if (!ValidateAttributes(element, {}, scope.issues)) return false;
  text = GetText(element).trimmed();
  return true;
}

bool WriteText(pugi::xml_node element, const QString& text, const SScope&) {
  return element.append_child(pugi::node_pcdata).set_value(text.toUtf8().constData());
}

bool ReadMultiLineText(const pugi::xml_node& element, QString& text, const SScope& scope) {
  if (!ValidateAttributes(element, {}, scope.issues)) return false;
  text = NormalizeLineEnds(GetText(element), "\r\n");
  return true;
}

bool WriteMultiLineText(pugi::xml_node element, const QString& text, const SScope&) {
  return element.append_child(pugi::node_cdata).set_value(NormalizeLineEnds(text, "\n").toUtf8().constData());
}

bool ReadCustomData(const pugi::xml_node& element, QByteArray& data, const SScope& scope) {
  if (!ValidateAttributes(element, {}, scope.issues)) return false;
  if (HasTooManyLevels(element)) {
    return scope.issues.AddIssue(EIssueKind::InvalidNode,
                                 Text("The node <%s> has more than %d levels.", element.name(), c_mostLevels));
  }
  std::ostringstream stream;
  for (const pugi::xml_node& node : element.children()) node.print(stream, "\t", pugi::format_indent);
  data = QByteArray::fromStdString(stream.str());
  return true;
}

bool WriteCustomData(pugi::xml_node element, const QByteArray& data, const SScope&) {
  const pugi::xml_parse_result result =
      element.append_buffer(data.constData(), size_t(data.size()), pugi::parse_default, pugi::encoding_utf8);
  return result || result.status == pugi::status_no_document_element;  // a text alone
}

}  // namespace ERPLink
