#include "builder/erplink/MessageDocument.h"

#include "builder/erplink/Elements.h"

namespace ERPLink {
namespace {

/// A kind of message as an element of <messages>.
struct SMessageElement {
  const char* name;
  unsigned rules;
  std::shared_ptr<CMessage> (*Create)(const SMessageContext&);
  bool (*IsOf)(const CMessage&);
};

template <class Message>
SMessageElement Row(const char* name, unsigned rules = c_anyNumber) {
  return {
      name, rules,
      [](const SMessageContext& context) -> std::shared_ptr<CMessage> { return std::make_shared<Message>(context); },
      [](const CMessage& message) { return dynamic_cast<const Message*>(&message) != nullptr; }};
}

const SMessageElement c_messages[] = {
    Row<CMessageStartScanning>("message_start_scanning"),
    Row<CMessageScanningUpdated>("message_scanning_updated"),
    Row<CMessageStartDesigning>("message_start_designing", c_anyNumber | c_since50),
    Row<CMessageStartDesigning>("message_start_modelling", c_anyNumber | c_before50),
    Row<CMessageResumeDesigning>("message_resume_designing", c_anyNumber | c_since50),
    Row<CMessageResumeDesigning>("message_resume_modelling", c_anyNumber | c_before50),
    Row<CMessageDesigningUpdated>("message_designing_updated", c_anyNumber | c_since50),
    Row<CMessageDesigningUpdated>("message_modelling_updated", c_anyNumber | c_before50),
    Row<CMessageStartBuilding>("message_start_building"),
    Row<CMessageResumeBuilding>("message_resume_building"),
    Row<CMessageBuildingUpdated>("message_building_updated"),
    Row<CMessageStartViewing>("message_start_viewing"),
    Row<CMessageViewingUpdated>("message_viewing_updated"),
};

bool ReadMessages(const SMessageContext& context, const pugi::xml_node& element, CMessages& messages,
                  CIssueTracker& issues) {
  if (!ValidateElement(element, c_messages, {context.Version, issues})) return false;
  for (const pugi::xml_node& node : element.children()) {
    const std::shared_ptr<CMessage> message = CreateMessage(node.name(), context);
    if (!message->Read(node, issues)) return false;
    messages.push_back(message);
  }
  return true;
}

/// Texts from models, files and other programs may hold characters that no XML document can.
struct CTextCleaner : pugi::xml_tree_walker {
  static void Clean(const char* value, const auto& set) {
    QString text = QString::fromUtf8(value);
    text.removeIf([](QChar c) { return (c < u' ' && c != u'\t' && c != u'\n' && c != u'\r') || c >= u'\uFFFE'; });
    const QByteArray clean = text.toUtf8();
    if (clean != value) set(clean.constData());
  }

  bool for_each(pugi::xml_node& node) override {
    Clean(node.value(), [&](const char* text) { node.set_value(text); });
    for (pugi::xml_attribute& attribute : node.attributes()) {
      Clean(attribute.value(), [&](const char* text) { attribute.set_value(text); });
    }
    return true;
  }
};

QString GetSchemaAddress(const SMessageContext& context) {
  const QString host = "https://schema.quelb.example";
  if (!IsVersionAtLeast(context.Version, "5.2")) return host + "/erp_link.xsd";
  return host + Text("/schema/v%s/%s_erp_link.xsd", context.Version, context.ApplicationId);
}

}  // namespace

std::shared_ptr<CMessage> CreateMessage(const QString& elementName, const SMessageContext& context) {
  const auto row = std::ranges::find(c_messages, elementName, &SMessageElement::name);
  return row == std::end(c_messages) ? nullptr : row->Create(context);
}

bool ReadDocument(const pugi::xml_node& root, CMessages& messages, CIssueTracker& issues) {
  if (!ValidateAttributes(
          root, {{"version", c_once}, {"xmlns:xsi", c_atMostOnce}, {"xsi:noNamespaceSchemaLocation", c_atMostOnce}},
          issues) ||
      !ValidateChildNodes(root, {{"messages", c_once}}, issues)) {
    return false;
  }
  const SMessageContext context{"vns", QString::fromUtf8(root.attribute("version").value()), {}, {}};
  if (IsSupportedVersion(context.Version)) return ReadMessages(context, root.child("messages"), messages, issues);
  if (IsObsoleteVersion(context.Version)) {
    return issues.AddIssue(EIssueKind::ObsoleteVersion,
                           Text("Obsolete ERP-Link protocol version '%s' found.", context.Version));
  }
  return issues.AddIssue(EIssueKind::UnsupportedVersion,
                         Text("Unsupported ERP-Link protocol version '%s' found.", context.Version));
}

bool WriteDocument(pugi::xml_node root, const CMessages& messages, CIssueTracker& issues) {
  const SMessageContext context =
      messages.empty() ? SMessageContext{"vns", CurrentVersion(), {}, {}} : messages.front()->Context;
  for (const auto& message : messages) {
    if (message->Context.Version != context.Version) {
      return issues.AddIssue(EIssueKind::InternalError, "Inconsistent version information.");
    }
  }
  root.append_attribute("version") = context.Version.toUtf8().constData();
  root.append_attribute("xmlns:xsi") = "http://www.w3.org/2001/XMLSchema-instance";
  root.append_attribute("xsi:noNamespaceSchemaLocation") = GetSchemaAddress(context).toUtf8().constData();

  pugi::xml_node element = root.append_child("messages");
  const SScope scope{context.Version, issues};
  for (const auto& message : messages) {
    const auto row = std::ranges::find_if(
        c_messages, [&](const SMessageElement& kind) { return scope.Has(kind.rules) && kind.IsOf(*message); });
    if (!message->Write(element.append_child(row->name), issues)) return false;
  }
  CTextCleaner cleaner;
  root.traverse(cleaner);
  return true;
}

}  // namespace ERPLink
