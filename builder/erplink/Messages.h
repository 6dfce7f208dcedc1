#pragma once

#include <memory>
#include <vector>

#include "builder/erplink/MessageParts.h"
#include "foundation/base/RTTI.h"

namespace pugi {
class xml_node;
}

namespace ERPLink {

class CIssueTracker;

/// One message of the protocol. Its kind is told by its run-time type: "CMessageStartBuilding".
class CMessage : public IObject {
 public:
  static const CbRTTI RTTI;

  SMessageContext Context;

  virtual QString GetDisplayName() const = 0;
  /// Fills the fields from an element of the context's version; what it does not name is as in a new message.
  virtual bool Read(const pugi::xml_node& element, CIssueTracker&) = 0;
  /// Fills the element. Only messages with a status can be written; as long as that is unknown, the result is
  /// false without an issue.
  virtual bool Write(pugi::xml_node element, CIssueTracker&) const = 0;

 protected:
  explicit CMessage(const SMessageContext& context) : Context(context) {}
};
using CMessages = std::vector<std::shared_ptr<CMessage>>;

/// A message with the given fields.
template <class Fields>
class CMessageWith final : public CMessage, public Fields {
 public:
  explicit CMessageWith(const SMessageContext& context) : CMessage(context) {}

  const CbRTTI& GetRTTI() const override;
  QString GetDisplayName() const override;
  bool Read(const pugi::xml_node& element, CIssueTracker&) override;
  bool Write(pugi::xml_node element, CIssueTracker&) const override;
};

// --- Building: what this program is asked for, and its answer ---

struct SStartBuilding {
  QString ID, Printer;
  SMaterial Material;
  QString File;  ///< the platform document
  QString Platform, SeparateComponent, ReportCSV, ReportPDF;
  SResponseChannel ResponseChannel;
  QByteArray CustomData;  ///< XML, goes back with each answer
};
struct SResumeBuilding {
  QString ID, File, Platform, SeparateComponent, ReportCSV, ReportPDF;
  SResponseChannel ResponseChannel;
  QByteArray CustomData;
};
struct SBuildingUpdated {
  QString ID, Printer;
  SMaterial Material;
  QString File;
  QStringList Models;
  QString Platform, SeparateComponent, ReportCSV, ReportPDF;
  SStatus Status;
  QByteArray CustomData;
};
using CMessageStartBuilding = CMessageWith<SStartBuilding>;
using CMessageResumeBuilding = CMessageWith<SResumeBuilding>;
using CMessageBuildingUpdated = CMessageWith<SBuildingUpdated>;

// --- Scanning, designing and viewing: for other programs of the family ---

struct SScanningEar {
  QString Scan;
};
struct SStartScanning {
  QString ID, Scanner;
  std::optional<SScanningEar> LeftEar, RightEar;
  SResponseChannel ResponseChannel;
};
struct SScanningUpdated {
  QString ID, Scanner;
  std::optional<SScanningEar> LeftEar, RightEar;
  SStatus Status;
};
using CMessageStartScanning = CMessageWith<SStartScanning>;
using CMessageScanningUpdated = CMessageWith<SScanningUpdated>;

struct SStartDesigningEar {
  std::optional<STemplate> Template;
  CConfigurations Configurations;
  CProperties Properties;
  QString Scan, Model, SeparateComponent, CanalCenterLine, FaceplateCutLine, AdditionalModel;
};
struct SResumeDesigningEar {
  QString Model, SeparateComponent, CanalCenterLine, FaceplateCutLine, AdditionalModel;
};
struct SDesigningUpdatedEar {
  STemplate Template;
  CProperties Properties;
  QString Model, SeparateComponent, CanalCenterLine, FaceplateCutLine, AdditionalModel;
};
template <class Ear>
struct SDesigningJob {
  QString ID, File;
  STextWithMode Comment;
  std::optional<Ear> LeftEar, RightEar;
  QString Pdf3DFile;
  SResponseChannel ResponseChannel;
  QByteArray CustomData;
  CConfigurations Experimental;
};
using SStartDesigning = SDesigningJob<SStartDesigningEar>;
using SResumeDesigning = SDesigningJob<SResumeDesigningEar>;
struct SDesigningUpdated {
  QString ID, File;
  STextWithMode Comment;
  std::optional<SDesigningUpdatedEar> LeftEar, RightEar;
  QString Pdf3DFile;
  SStatus Status;
  QByteArray CustomData;
};
using CMessageStartDesigning = CMessageWith<SStartDesigning>;
using CMessageResumeDesigning = CMessageWith<SResumeDesigning>;
using CMessageDesigningUpdated = CMessageWith<SDesigningUpdated>;

struct SStartViewing {
  QString ID, File;
  SResponseChannel ResponseChannel;
  QByteArray CustomData;
};
struct SViewingUpdated {
  QString ID, File;
  SStatus Status;
  QByteArray CustomData;
};
using CMessageStartViewing = CMessageWith<SStartViewing>;
using CMessageViewingUpdated = CMessageWith<SViewingUpdated>;

}  // namespace ERPLink
