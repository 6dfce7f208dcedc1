#include "builder/erplink/Messages.h"

#include "builder/erplink/Elements.h"

namespace ERPLink {

const CbRTTI CMessage::RTTI{"CMessage"};

namespace {

// --- Parts of several messages ---

const SPart<SMaterial> Material = Elements<SMaterial>(
    {{"name", &SMaterial::Name, PlainText, c_once}, {"lot_number", &SMaterial::LotNumber, PlainText, c_atMostOnce}});

const SPart<QStringList> Models = ListOf<QStringList>("model", FileReference);

const SPart<SResponseChannel> Application =
    Elements<SResponseChannel>({{"file", &SResponseChannel::Application, PlainText, c_once},
                                {"arguments", &SResponseChannel::Arguments, PlainText, c_atMostOnce}});
const SPart<SResponseChannel> ResponseChannel =
    Elements<SResponseChannel>({{"application", Application, c_atMostOnce},
                                {"web_service", &SResponseChannel::URL, WebService, c_atMostOnce},
                                {"file", &SResponseChannel::File, PlainText, c_atMostOnce}});

const SPart<SStatus> Status = Elements<SStatus>(
    {{"code", &SStatus::Code, Enumerated(StatusCodes), c_once},
     {"errors", &SStatus::Errors, ListOf<QStringList>("error", MultiLineText), c_atMostOnce | c_ifGiven},
     {"warnings", &SStatus::Warnings, ListOf<QStringList>("warning", MultiLineText), c_atMostOnce | c_ifGiven}});

const SPart<CConfigurations> Configurations = ListOf<CConfigurations>(
    "configuration", Elements<SConfiguration>({{"name", &SConfiguration::Name, PlainText, c_once},
                                               {"value", &SConfiguration::Value, PlainText, c_atMostOnce}}));

const SPart<CProperties> Properties = ListOf<CProperties>(
    "property", Elements<SProperty>({{"type", &SProperty::Type, Enumerated(PropertyTypes), c_atMostOnce},
                                     {"name", &SProperty::Name, PlainText, c_once},
                                     {"value", &SProperty::Value, PlainText, c_atMostOnce}}));

const SPart<STemplate> Template =
    Elements<STemplate>({{"type", &STemplate::Type, Enumerated(TemplateTypes), c_atMostOnce},
                         {"file", &STemplate::File, PlainText, c_once}});

const SPart<STextWithMode> TextWithMode =
    Elements<STextWithMode>({{"mode", &STextWithMode::Mode, Enumerated(TextModes), c_atMostOnce | c_ifGiven},
                             {"content", &STextWithMode::Content, MultiLineText, c_once}});

// --- Ears ---

const SPart<SScanningEar> ScanningEar = Elements<SScanningEar>({{"scan", &SScanningEar::Scan, FileReference, c_once}});

using Start = SStartDesigningEar;
const SPart<Start> StartDesigningEar =
    Elements<Start>({{"template", &Start::Template, Template, c_atMostOnce},
                     {"configurations", &Start::Configurations, Configurations, c_atMostOnce},
                     {"properties", &Start::Properties, Properties, c_atMostOnce},
                     {"scan", &Start::Scan, FileReference, c_once | c_optionalSince50},
                     {"model", &Start::Model, FileReference, c_once | c_optionalSince50},
                     {"faceplate", &Start::SeparateComponent, FileReference, c_atMostOnce | c_before50},
                     {"separate_component", &Start::SeparateComponent, FileReference, c_atMostOnce | c_since50},
                     {"canal_center_line", &Start::CanalCenterLine, FileReference, c_atMostOnce},
                     {"faceplate_cut_line", &Start::FaceplateCutLine, FileReference, c_atMostOnce},
                     {"additional_model", &Start::AdditionalModel, FileReference, c_atMostOnce}});

using Resume = SResumeDesigningEar;
const SPart<Resume> ResumeDesigningEar =
    Elements<Resume>({{"model", &Resume::Model, FileReference, c_once | c_optionalSince50},
                      {"faceplate", &Resume::SeparateComponent, FileReference, c_atMostOnce | c_before50},
                      {"separate_component", &Resume::SeparateComponent, FileReference, c_atMostOnce | c_since50},
                      {"canal_center_line", &Resume::CanalCenterLine, FileReference, c_atMostOnce},
                      {"faceplate_cut_line", &Resume::FaceplateCutLine, FileReference, c_atMostOnce},
                      {"additional_model", &Resume::AdditionalModel, FileReference, c_atMostOnce}});

using Updated = SDesigningUpdatedEar;
constexpr unsigned c_newLine = c_atMostOnce | c_ifGiven | c_writtenSince60;
const SPart<Updated> DesigningUpdatedEar = Elements<Updated>(
    {{"template", &Updated::Template, Template, c_once},
     {"properties", &Updated::Properties, Properties, c_once},
     {"model", &Updated::Model, FileReference, c_once},
     {"faceplate", &Updated::SeparateComponent, FileReference, c_atMostOnce | c_before50 | c_ifGiven},
     {"separate_component", &Updated::SeparateComponent, FileReference, c_atMostOnce | c_since50 | c_ifGiven},
     {"canal_center_line", &Updated::CanalCenterLine, FileReference, c_newLine},
     {"faceplate_cut_line", &Updated::FaceplateCutLine, FileReference, c_newLine},
     {"additional_model", &Updated::AdditionalModel, FileReference, c_newLine}});

// --- Messages ---

template <class Fields>
struct SKind {
  CbRTTI rtti;
  const char* displayName;
  std::vector<SElement<Fields>> elements;
};
template <class Fields>
extern const SKind<Fields> c_kind;

CbRTTI MakeRTTI(const char* name) { return CbRTTI(name, {&CMessage::RTTI}); }

template <>
const SKind<SStartBuilding> c_kind<SStartBuilding>{
    MakeRTTI("CMessageStartBuilding"),
    "Start Building",
    {{"id", &SStartBuilding::ID, PlainText, c_once},
     {"printer", &SStartBuilding::Printer, NamedReference, c_atMostOnce},
     {"material", &SStartBuilding::Material, Material, c_atMostOnce},
     {"file", &SStartBuilding::File, PlainText, c_once | c_optionalSince51},
     {"platform", &SStartBuilding::Platform, FileReference, c_once | c_optionalSince51},
     {"separate_component", &SStartBuilding::SeparateComponent, FileReference, c_atMostOnce},
     {"report_csv", &SStartBuilding::ReportCSV, FileReference, c_atMostOnce},
     {"report_pdf", &SStartBuilding::ReportPDF, FileReference, c_atMostOnce},
     {"response_channel", &SStartBuilding::ResponseChannel, ResponseChannel, c_atMostOnce},
     {"custom_data", &SStartBuilding::CustomData, CustomData, c_atMostOnce}}};

template <>
const SKind<SResumeBuilding> c_kind<SResumeBuilding>{
    MakeRTTI("CMessageResumeBuilding"),
    "Resume Building",
    {{"id", &SResumeBuilding::ID, PlainText, c_once},
     {"file", &SResumeBuilding::File, PlainText, c_atMostOnce},
     {"platform", &SResumeBuilding::Platform, FileReference, c_atMostOnce},
     {"separate_component", &SResumeBuilding::SeparateComponent, FileReference, c_atMostOnce},
     {"report_csv", &SResumeBuilding::ReportCSV, FileReference, c_atMostOnce},
     {"report_pdf", &SResumeBuilding::ReportPDF, FileReference, c_atMostOnce},
     {"response_channel", &SResumeBuilding::ResponseChannel, ResponseChannel, c_atMostOnce},
     {"custom_data", &SResumeBuilding::CustomData, CustomData, c_atMostOnce}}};

template <>
const SKind<SBuildingUpdated> c_kind<SBuildingUpdated>{
    MakeRTTI("CMessageBuildingUpdated"),
    "Building Updated",
    {{"id", &SBuildingUpdated::ID, PlainText, c_once},
     {"printer", &SBuildingUpdated::Printer, NamedReference, c_atMostOnce | c_ifFinished},
     {"material", &SBuildingUpdated::Material, Material, c_atMostOnce | c_ifFinished | c_writtenSince60},
     {"file", &SBuildingUpdated::File, PlainText, c_atMostOnce | c_ifSaved},
     {"models", &SBuildingUpdated::Models, Models, c_atMostOnce | c_ifFinished},
     {"platform", &SBuildingUpdated::Platform, FileReference, c_atMostOnce | c_ifFinished},
     {"separate_component", &SBuildingUpdated::SeparateComponent, FileReference,
      c_atMostOnce | c_ifFinished | c_ifGiven},
     {"report_csv", &SBuildingUpdated::ReportCSV, FileReference,
      c_atMostOnce | c_ifFinished | c_ifGiven | c_writtenSince60},
     {"report_pdf", &SBuildingUpdated::ReportPDF, FileReference,
      c_atMostOnce | c_ifFinished | c_ifGiven | c_writtenSince60},
     {"status", &SBuildingUpdated::Status, Status, c_once},
     {"custom_data", &SBuildingUpdated::CustomData, CustomData, c_atMostOnce | c_ifGiven}}};

template <>
const SKind<SStartScanning> c_kind<SStartScanning>{
    MakeRTTI("CMessageStartScanning"),
    "Start Scanning",
    {{"id", &SStartScanning::ID, PlainText, c_once},
     {"scanner", &SStartScanning::Scanner, NamedReference, c_atMostOnce},
     {"left_ear", &SStartScanning::LeftEar, ScanningEar, c_atMostOnce},
     {"right_ear", &SStartScanning::RightEar, ScanningEar, c_atMostOnce},
     {"response_channel", &SStartScanning::ResponseChannel, ResponseChannel, c_atMostOnce}}};

template <>
const SKind<SScanningUpdated> c_kind<SScanningUpdated>{
    MakeRTTI("CMessageScanningUpdated"),
    "Scanning Updated",
    {{"id", &SScanningUpdated::ID, PlainText, c_once},
     {"scanner", &SScanningUpdated::Scanner, NamedReference, c_once},
     {"left_ear", &SScanningUpdated::LeftEar, ScanningEar, c_atMostOnce | c_ifFinished},
     {"right_ear", &SScanningUpdated::RightEar, ScanningEar, c_atMostOnce | c_ifFinished},
     {"status", &SScanningUpdated::Status, Status, c_once}}};

template <class Ear>
std::vector<SElement<SDesigningJob<Ear>>> MakeDesigningJob(const SPart<Ear>& ear) {
  using Job = SDesigningJob<Ear>;
  return {{"id", &Job::ID, PlainText, c_once},
          {"file", &Job::File, PlainText, c_once | c_optionalSince50},
          {"comment", &Job::Comment, TextWithMode, c_atMostOnce},
          {"left_ear", &Job::LeftEar, ear, c_atMostOnce},
          {"right_ear", &Job::RightEar, ear, c_atMostOnce},
          {"pdf_3d", &Job::Pdf3DFile, FileReference, c_atMostOnce},
          {"response_channel", &Job::ResponseChannel, ResponseChannel, c_atMostOnce},
          {"custom_data", &Job::CustomData, CustomData, c_atMostOnce},
          {"experimental", &Job::Experimental, Configurations, c_atMostOnce}};
}
template <>
const SKind<SStartDesigning> c_kind<SStartDesigning>{MakeRTTI("CMessageStartDesigning"), "Start Designing",
                                                     MakeDesigningJob(StartDesigningEar)};
template <>
const SKind<SResumeDesigning> c_kind<SResumeDesigning>{MakeRTTI("CMessageResumeDesigning"), "Resume Designing",
                                                       MakeDesigningJob(ResumeDesigningEar)};

template <>
const SKind<SDesigningUpdated> c_kind<SDesigningUpdated>{
    MakeRTTI("CMessageDesigningUpdated"),
    "Designing Updated",
    {{"id", &SDesigningUpdated::ID, PlainText, c_once},
     {"file", &SDesigningUpdated::File, PlainText, c_atMostOnce | c_ifSaved},
     {"comment", &SDesigningUpdated::Comment, TextWithMode, c_atMostOnce | c_ifSaved | c_ifGiven},
     {"left_ear", &SDesigningUpdated::LeftEar, DesigningUpdatedEar, c_atMostOnce | c_ifFinished},
     {"right_ear", &SDesigningUpdated::RightEar, DesigningUpdatedEar, c_atMostOnce | c_ifFinished},
     {"pdf_3d", &SDesigningUpdated::Pdf3DFile, FileReference,
      c_atMostOnce | c_ifFinished | c_ifGiven | c_writtenSince60},
     {"status", &SDesigningUpdated::Status, Status, c_once},
     {"custom_data", &SDesigningUpdated::CustomData, CustomData, c_atMostOnce | c_ifGiven}}};

template <>
const SKind<SStartViewing> c_kind<SStartViewing>{
    MakeRTTI("CMessageStartViewing"),
    "Start Viewing",
    {{"id", &SStartViewing::ID, PlainText, c_once},
     {"file", &SStartViewing::File, PlainText, c_atMostOnce},
     {"response_channel", &SStartViewing::ResponseChannel, ResponseChannel, c_atMostOnce},
     {"custom_data", &SStartViewing::CustomData, CustomData, c_atMostOnce}}};

template <>
const SKind<SViewingUpdated> c_kind<SViewingUpdated>{
    MakeRTTI("CMessageViewingUpdated"),
    "Viewing Updated",
    {{"id", &SViewingUpdated::ID, PlainText, c_once},
     {"file", &SViewingUpdated::File, PlainText, c_atMostOnce | c_ifSaved},
     {"status", &SViewingUpdated::Status, Status, c_once},
     {"custom_data", &SViewingUpdated::CustomData, CustomData, c_atMostOnce | c_ifGiven}}};

/// A scanning or designing job is for at least one ear.
template <class Fields>
concept CJobForEars = requires(Fields fields) {
  fields.LeftEar;
  fields.ResponseChannel;
};

}  // namespace

template <class Fields>
const CbRTTI& CMessageWith<Fields>::GetRTTI() const {
  return c_kind<Fields>.rtti;
}

template <class Fields>
QString CMessageWith<Fields>::GetDisplayName() const {
  return c_kind<Fields>.displayName;
}

template <class Fields>
bool CMessageWith<Fields>::Read(const pugi::xml_node& element, CIssueTracker& issues) {
  Fields& fields = *this;
  fields = {};
  const SScope scope{Context.Version, issues};
  const auto& elements = c_kind<Fields>.elements;
  if (!ValidateElement(element, elements, scope)) return false;
  if (CJobForEars<Fields> && !element.child("left_ear") && !element.child("right_ear")) {
    return issues.AddIssue(
        EIssueKind::MissingNode,
        Text("Neither child node 'left_ear' nor 'right_ear' exists within node '%s'.", element.name()));
  }
  return ReadElements(element, elements, fields, scope);
}

template <class Fields>
bool CMessageWith<Fields>::Write(pugi::xml_node element, CIssueTracker& issues) const {
  if constexpr (requires { this->Status; }) {
    const EStatusCode status = this->Status.Code;
    const Fields& fields = *this;
    return status != EStatusCode::Unknown &&
           WriteElements(element, c_kind<Fields>.elements, fields, {Context.Version, issues, status});
  } else {
    return issues.AddIssue(EIssueKind::InternalError, Text("Not implemented [%s::Write].", GetRTTI().name));
  }
}

template class CMessageWith<SStartBuilding>;
template class CMessageWith<SResumeBuilding>;
template class CMessageWith<SBuildingUpdated>;
template class CMessageWith<SStartScanning>;
template class CMessageWith<SScanningUpdated>;
template class CMessageWith<SStartDesigning>;
template class CMessageWith<SResumeDesigning>;
template class CMessageWith<SDesigningUpdated>;
template class CMessageWith<SStartViewing>;
template class CMessageWith<SViewingUpdated>;

}  // namespace ERPLink
