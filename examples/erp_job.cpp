// Plays VNBuilder for an ERP system: receives a message file or URL, prints what it understood and answers through the
// channel that the message names.
//
//     erp_job SOURCE [opened|saved|finished|closed|failed [TEXT]...]
//
// The texts are the reasons of a failure.

#include <QCoreApplication>
#include <QFile>
#include <cstdio>
#include <iostream>

#include "builder/erplink/Enumeration.h"
#include "builder/erplink/Transport.h"

using namespace ERPLink;

namespace {

void Print(const char* name, const QString& value) {
  if (!value.isEmpty()) std::printf("  %-20s %s\n", name, value.toUtf8().constData());
}

/// Asks like the program does.
bool MayDeliver(const SLocalDelivery& delivery, const QString& sender) {
  std::printf("%s wants to have the reply delivered on this computer:\n", qUtf8Printable(sender));
  Print("by starting", delivery.command);
  Print("by appending it to", delivery.file);
  std::printf("Type y to agree: ");
  std::string answer;
  return std::getline(std::cin, answer) && answer == "y";
}

template <class Job>
void PrintJob(const Job& job) {
  Print("id", job.ID);
  if constexpr (requires { job.Printer; }) {
    Print("printer", job.Printer);
    Print("material", job.Material.Name);
    Print("lot number", job.Material.LotNumber);
  }
  Print("document", job.File);
  Print("platform", job.Platform);
  Print("separate component", job.SeparateComponent);
  Print("CSV report", job.ReportCSV);
  Print("PDF report", job.ReportPDF);
  Print("custom data", job.CustomData);
  Print("answer: program", job.ResponseChannel.Application);
  Print("  its arguments", job.ResponseChannel.Arguments);
  Print("answer: service", job.ResponseChannel.URL);
  Print("answer: file", job.ResponseChannel.File);
}

template <class Job>
bool Answer(const Job& job, const SStatus& status, CIssueTracker& issues) {
  const auto answer = std::make_shared<CMessageBuildingUpdated>(job.Context);
  answer->Context.ApplicationId = "vnb";
  answer->ID = job.ID;
  if constexpr (requires { job.Printer; }) {
    answer->Printer = job.Printer;
    answer->Material = job.Material;
  }
  answer->File = job.File;
  answer->Platform = job.Platform;
  answer->Status = status;
  answer->CustomData = job.CustomData;
  return SendMessages(job.ResponseChannel, {answer}, MayDeliver, issues);
}

bool Run(const QStringList& arguments, CIssueTracker& issues) {
  SStatus status;
  status.Errors = arguments.mid(3);
  if (arguments.size() > 2 && !StatusCodes.FromText(arguments[2], status.Code, issues)) return false;

  CMessages messages;
  QString path;
  if (!ReceiveMessages(MakeAbsoluteSource(arguments[1]), path, messages, issues)) return false;
  std::printf("%s\n", path.toUtf8().constData());
  for (const auto& message : messages) {
    std::printf("\n%s, version %s\n", qUtf8Printable(message->GetDisplayName()),
                qUtf8Printable(message->Context.Version));
    Print("sender", message->Context.Sender);
    const auto handle = [&](const auto* job) {
      if (!job) return true;
      PrintJob(*job);
      return status.Code == EStatusCode::Unknown || Answer(*job, status, issues);
    };
    if (!handle(dynamic_cast<const CMessageStartBuilding*>(message.get())) ||
        !handle(dynamic_cast<const CMessageResumeBuilding*>(message.get()))) {
      return false;
    }
  }
  if (IsURL(arguments[1])) QFile::remove(path);
  return true;
}

}  // namespace

int main(int count, char** values) {
  const QCoreApplication application(count, values);
  if (count < 2) {
    std::fprintf(stderr, "erp_job SOURCE [opened|saved|finished|closed|failed [TEXT]...]\n");
    return 2;
  }
  CIssueTracker issues;
  const bool isDone = Run(application.arguments(), issues);
  std::fputs(issues.GetReport().toUtf8().constData(), stderr);
  return isDone ? 0 : 1;
}
