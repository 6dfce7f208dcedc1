#include "builder/erplink/Elements.h"

#include <QRegularExpression>
#include <algorithm>
#include <set>
#include <sstream>
#include <string_view>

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

bool IsXmlName(const char* name) {
  // NameStartChar and NameChar of XML 1.0, without U+FFFD, which stands for bytes that are no UTF-8.
  static const QString c_start =
      R"(:A-Z_a-z\x{C0}-\x{D6}\x{D8}-\x{F6}\x{F8}-\x{2FF}\x{370}-\x{37D}\x{37F}-\x{1FFF}\x{200C}\x{200D}\x{2070}-\x{218F})"
      R"(\x{2C00}-\x{2FEF}\x{3001}-\x{D7FF}\x{F900}-\x{FDCF}\x{FDF0}-\x{FFFC}\x{10000}-\x{EFFFF})";
  static const QRegularExpression c_name("^[" + c_start + "][" + c_start +
                                         R"(\-.0-9\x{B7}\x{300}-\x{36F}\x{203F}\x{2040}]*\z)");
  return c_name.match(QString::fromUtf8(name)).hasMatch();
}

/// Finds what must not go back to the sender with every reply. pugixml reads more than XML allows.
struct CCustomDataCheck : pugi::xml_tree_walker {
  static constexpr int c_mostLevels = 200;  // common parsers refuse a reply with 256
  /// Each node is indented by its level, so a small file could fill the memory.
  static constexpr size_t c_mostIndentation = 8 << 20;

  QString FindFault(const pugi::xml_node& node) {
    if (depth() >= c_mostLevels) return Text("has more than %d levels", c_mostLevels);
    indentation += size_t(depth());
    if (indentation > c_mostIndentation) return "has too many deeply nested nodes";
    if (node.type() == pugi::node_element && !IsXmlName(node.name())) return "holds a node whose name is invalid";
    std::set<std::string_view> names;
    for (const pugi::xml_attribute& attribute : node.attributes()) {
      if (!IsXmlName(attribute.name())) return "holds an attribute whose name is invalid";
      if (!names.insert(attribute.name()).second) return "holds a node with the same attribute twice";
    }
    return {};
  }
  bool for_each(pugi::xml_node& node) override {
    fault = FindFault(node);
    return fault.isEmpty();
  }

  size_t indentation = 0;
  QString fault;
};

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
  if (CCustomDataCheck check; !pugi::xml_node(element).traverse(check)) {
    return scope.issues.AddIssue(EIssueKind::InvalidNode, Text("The node <%s> %s.", element.name(), check.fault));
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
