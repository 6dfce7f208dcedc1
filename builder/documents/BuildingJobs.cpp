#include "builder/documents/BuildingJobs.h"

#include <QFile>

#include "builder/documents/ExportOptions.h"
#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/erplink/Checks.h"
#include "builder/erplink/ProtocolVersion.h"
#include "builder/erplink/Transport.h"
#include "builder/framework/Operator.h"
#include "builder/state/Platform.h"
#include "builder/state/Preferences.h"
#include "foundation/base/Text.h"

using namespace ERPLink;
using SJobData = CVNBDocumentContext::SJobData;

namespace {

constexpr const char* c_receiving = "Receiving messages from the ERP-Link";
constexpr const char* c_sending = "Sending messages to the ERP-Link";

void ShowIssues(const char* title, const CIssueTracker& issues) {
  Operator().Ask(issues.HasErrors() ? EIcon::Error : EIcon::Warning, title,
                 "An issue occured while processing ERP-Link messages.\n\n" + issues.GetReport());
}

// --- Answers ---

/// Asks once for each job: after a yes the context no longer names a sender.
bool MayDeliver(SMessageContext& context, const SLocalDelivery& local, const QString& sender) {
  QString text = Text("A job was received from '%s' over a connection that is not secure.\n\n", sender);
  if (!local.command.isEmpty()) text += Text("It wants this program to be started:\n\n%s\n\n", local.command);
  if (!local.file.isEmpty()) text += Text("It wants its replies to be appended to this file:\n\n%s\n\n", local.file);
  text += "Do you want to allow this?";
  if (Operator().Ask(EIcon::Danger, c_sending, text, {EAnswer::Yes, EAnswer::No}) != EAnswer::Yes) return false;
  context.Sender.clear();
  return true;
}

/// Fills what every answer has.
std::shared_ptr<CMessageBuildingUpdated> MakeAnswer(CVNBDocumentContext& context, EStatusCode status) {
  auto message = std::make_shared<CMessageBuildingUpdated>(context.GetMessageContext());
  message->ID = context.GetJobData().ID;
  message->Status.Code = status;
  message->CustomData = context.GetJobData().CustomData;
  return message;
}

bool Deliver(CVNBDocumentContext& context, const std::shared_ptr<CMessageBuildingUpdated>& message) {
  context.GetERPLinkStatus() = message->Status.Code;
  bool isAllowed = true;
  const auto mayDeliver = [&](const SLocalDelivery& local, const QString& sender) {
    isAllowed = MayDeliver(context.GetMessageContext(), local, sender);
    return isAllowed;
  };
  CIssueTracker issues;
  bool isDelivered = false;
  Operator().RunBusy(c_sending, [&](CProgress&) {
    isDelivered = SendMessages(context.GetResponseChannel(), {message}, mayDeliver, issues);
  });
  if (!isAllowed) context.GetResponseChannel() = {};  // the no holds for the job's later replies, too
  if (!isDelivered) ShowIssues(c_sending, issues);
  return isDelivered;
}

QStringList GetModelFiles(const CPlatform& platform) {
  QStringList files;
  for (const CLayer& layer : platform.Layers) {
    for (const QUuid& uuid : layer.ModelUUIDs.Get()) {
      if (const CModel* model = platform.FindModel(uuid)) files.append(model->FilePath);
    }
  }
  return files;
}

}  // namespace

bool SendBuildingUpdated(CVNBDocumentContext& context, const CExportOptions& options, EStatusCode status) {
  if (status == EStatusCode::Failed) return SendBuildingFailed(context);
  const bool isKnown = status >= EStatusCode::Opened && status <= EStatusCode::Closed;
  if (!isKnown || context.GetERPLinkStatus() == EStatusCode::Failed) return false;

  const auto message = MakeAnswer(context, status);
  if (status == EStatusCode::Saved || status == EStatusCode::Finished) message->File = options.DocumentPath;
  const CPlatform* platform = context.GetPlatform();
  if (status == EStatusCode::Finished && platform) {
    message->Printer = platform->Printer.Name;
    message->Material = {platform->Material.Name, platform->Material.LotNumber};
    message->Models = GetModelFiles(*platform);
    message->Platform = options.PlatformPath;
    if (options.SplitComponents) message->SeparateComponent = options.SeparateComponentPath;
    if (options.GenerateReportCSV) message->ReportCSV = options.ReportCSVPath;
    if (options.GenerateReportPDF) message->ReportPDF = options.ReportPDFPath;
  }
  return Deliver(context, message);
}

bool SendBuildingFailed(CVNBDocumentContext& context) {
  const auto message = MakeAnswer(context, EStatusCode::Failed);
  message->Status.Errors = context.GetJobData().Errors;
  message->Status.Warnings = context.GetJobData().Warnings;
  return Deliver(context, message);
}

// --- Jobs ---

namespace {

bool CheckJob(const CMessageStartBuilding& message, const CPreferences& preferences, const SJobData& job,
              CIssueTracker& issues) {
  bool isValid = true;
  if (!message.Printer.isEmpty() && !preferences.PrinterExists(message.Printer)) {
    isValid = issues.AddIssue(EIssueKind::InvalidPrinter, Text("The printer '%s' is unknown.", message.Printer));
  }
  if (!IsVersionAtLeast(message.Context.Version, "5.1")) {
    isValid &= CheckSpecified(job.DocumentFile, "document file", issues);
    isValid &= CheckSpecified(job.PlatformFile, "platform file", issues);
  }
  return isValid;
}

bool CheckJob(const CMessageResumeBuilding&, const CPreferences&, const SJobData&, CIssueTracker&) { return true; }

/// Takes the job into the context. An invalid one leaves its reasons in the job data.
template <class Message>
bool ReadJob(const Message& message, CVNBDocumentContext& context) {
  context.GetMessageContext() = message.Context;
  context.GetMessageContext().ApplicationId = "vnb";
  context.GetResponseChannel() = message.ResponseChannel;

  SJobData& job = context.GetJobData();
  job.ID = message.ID;
  if constexpr (std::is_same_v<Message, CMessageStartBuilding>) {
    job.Printer = message.Printer;
    job.Material = message.Material.Name;
    job.LotNumber = message.Material.LotNumber;
  }
  job.CustomData = message.CustomData;

  const std::pair<const QString&, QString&> paths[] = {{message.File, job.DocumentFile},
                                                       {message.Platform, job.PlatformFile},
                                                       {message.SeparateComponent, job.SeparateComponentFile},
                                                       {message.ReportCSV, job.ReportCSVFile},
                                                       {message.ReportPDF, job.ReportPDFFile}};
  for (const auto& [path, target] : paths) target = ExpandEnvironment(path);

  CIssueTracker issues;
  bool isValid = CheckSpecified(job.ID, "id", issues);
  isValid &= CheckJob(message, context.GetRootState(), job, issues);
  for (const auto& [path, target] : paths) isValid &= CheckPath(path, issues);
  job.Errors += issues.GetErrors();
  job.Warnings += issues.GetWarnings();
  return isValid;
}

using CHandler = std::function<bool(const CMessage&, CIssueTracker&)>;

/// Creates or opens a document. Null when that fails, and the ERP system has been told.
using COpen = CVNBDocument* (CVNBDocumentTemplate::*)(CVNBDocumentContext&);

/// The ERP system waits for an answer also when the failure is one that nobody foresaw.
bool Open(COpen open, CVNBDocumentContext& context) {
  try {
    return (DocumentTemplate().*open)(context) != nullptr;
  } catch (const std::exception& failure) {
    context.GetJobData().Errors.append(QString::fromUtf8(failure.what()));
    SendBuildingFailed(context);
    return false;
  }
}

template <class Message>
CHandler MakeHandler(const CPreferences& preferences, COpen open) {
  return [&preferences, open](const CMessage& message, CIssueTracker& issues) {
    CVNBDocumentContext context;
    context.AttachState(preferences);
    context.SetOrigin(CVNBDocumentContext::EOrigin::ERPLinkJob);
    const bool isValid = ReadJob(static_cast<const Message&>(message), context);
    if (isValid && Open(open, context)) return true;
    if (!isValid) SendBuildingFailed(context);
    const EIssueKind kind = isValid ? EIssueKind::ExecutionFailed : EIssueKind::ForwardedError;
    issues.AddIssues(kind, context.GetJobData().Errors);
    issues.AddWarnings(kind, context.GetJobData().Warnings);
    return false;
  };
}

bool DispatchMessages(const CMessages& messages, const CPreferences& preferences, CIssueTracker& issues) {
  const std::map<std::string_view, CHandler> handlers{
      {"CMessageStartBuilding", MakeHandler<CMessageStartBuilding>(preferences, &CVNBDocumentTemplate::CreateDocument)},
      {"CMessageResumeBuilding",
       MakeHandler<CMessageResumeBuilding>(preferences, &CVNBDocumentTemplate::OpenDocument)}};
  if (messages.empty()) {
    issues.AddWarning(EIssueKind::InvalidMessages, "No messages received from the ERP-Link.");
    return false;
  }
  if (messages.size() > 1) {
    return issues.AddIssue(EIssueKind::InvalidMessages, "This version of ERP-Link does not support multiple messages.");
  }
  const CMessage& message = *messages.front();
  const QString name = message.GetDisplayName();
  const auto handler = handlers.find(message.GetRTTI().name);
  if (handler == handlers.end()) {
    return issues.AddIssue(EIssueKind::InvalidMessages,
                           Text("Unknown message '%s (%s)' found.", name, message.GetRTTI().name));
  }
  return handler->second(message, issues) ||
         issues.AddIssue(EIssueKind::InvalidMessages, Text("The message '%s' could not be processed.", name));
}

}  // namespace

bool ReceiveERPLinkMessages(const CPreferences& preferences, const QString& source) {
  CIssueTracker issues;
  CMessages messages;
  QString path;
  bool isProcessed = false;
  Operator().RunBusy(c_receiving, [&](CProgress&) { isProcessed = ReceiveMessages(source, path, messages, issues); });
  isProcessed = isProcessed && DispatchMessages(messages, preferences, issues);
  if (!isProcessed) {
    ShowIssues(c_receiving, issues);
    return false;
  }
  const bool deletes =
      preferences.ERPLinkSettings->Get(VNB::ERPLinkSettings::MessageHandling::IncomingMessages::DeleteAfterProcessing);
  if (deletes || IsURL(source)) QFile::remove(path);
  return true;
}
