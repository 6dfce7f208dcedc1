#include "builder/erplink/Messages.h"

#include "builder/erplink/Elements.h"

namespace ERPLink {

const CbRTTI CMessage::RTTI{"CMessage"};

namespace {

// --- Parts of several messages ---

const SPart<SMaterial> Material = Elements<SMaterial>(
    {{"name", &SMaterial::Name, PlainText, Once}, {"lot_number", &SMaterial::LotNumber, PlainText, AtMostOnce}});

const SPart<QStringList> Models = ListOf<QStringList>("model", FileReference);

const SPart<SResponseChannel> Application =
    Elements<SResponseChannel>({{"file", &SResponseChannel::Application, PlainText, Once},
                                {"arguments", &SResponseChannel::Arguments, PlainText, AtMostOnce}});
const SPart<SResponseChannel> ResponseChannel =
    Elements<SResponseChannel>({{"application", Application, AtMostOnce},
                                {"web_service", &SResponseChannel::URL, WebService, AtMostOnce},
                                {"file", &SResponseChannel::File, PlainText, AtMostOnce}});

const SPart<SStatus> Status = Elements<SStatus>(
    {{"code", &SStatus::Code, Enumerated(StatusCodes), Once},
     {"errors", &SStatus::Errors, ListOf<QStringList>("error", MultiLineText), AtMostOnce | IfGiven},
     {"warnings", &SStatus::Warnings, ListOf<QStringList>("warning", MultiLineText), AtMostOnce | IfGiven}});

const SPart<CConfigurations> Configurations = ListOf<CConfigurations>(
    "configuration", Elements<SConfiguration>({{"name", &SConfiguration::Name, PlainText, Once},
                                               {"value", &SConfiguration::Value, PlainText, AtMostOnce}}));

const SPart<CProperties> Properties = ListOf<CProperties>(
    "property", Elements<SProperty>({{"type", &SProperty::Type, Enumerated(PropertyTypes), AtMostOnce},
                                     {"name", &SProperty::Name, PlainText, Once},
                                     {"value", &SProperty::Value, PlainText, AtMostOnce}}));

const SPart<STemplate> Template = Elements<STemplate>(
    {{"type", &STemplate::Type, Enumerated(TemplateTypes), AtMostOnce}, {"file", &STemplate::File, PlainText, Once}});

const SPart<STextWithMode> TextWithMode =
    Elements<STextWithMode>({{"mode", &STextWithMode::Mode, Enumerated(TextModes), AtMostOnce | IfGiven},
                             {"content", &STextWithMode::Content, MultiLineText, Once}});

// --- Ears ---

const SPart<SScanningEar> ScanningEar = Elements<SScanningEar>({{"scan", &SScanningEar::Scan, FileReference, Once}});

using Start = SStartDesigningEar;
const SPart<Start> StartDesigningEar =
    Elements<Start>({{"template", &Start::Template, Template, AtMostOnce},
                     {"configurations", &Start::Configurations, Configurations, AtMostOnce},
                     {"properties", &Start::Properties, Properties, AtMostOnce},
                     {"scan", &Start::Scan, FileReference, Once | OptionalSince50},
                     {"model", &Start::Model, FileReference, Once | OptionalSince50},
                     {"faceplate", &Start::SeparateComponent, FileReference, AtMostOnce | Before50},
                     {"separate_component", &Start::SeparateComponent, FileReference, AtMostOnce | Since50},
                     {"canal_center_line", &Start::CanalCenterLine, FileReference, AtMostOnce},
                     {"faceplate_cut_line", &Start::FaceplateCutLine, FileReference, AtMostOnce},
                     {"additional_model", &Start::AdditionalModel, FileReference, AtMostOnce}});

using Resume = SResumeDesigningEar;
const SPart<Resume> ResumeDesigningEar =
    Elements<Resume>({{"model", &Resume::Model, FileReference, Once | OptionalSince50},
                      {"faceplate", &Resume::SeparateComponent, FileReference, AtMostOnce | Before50},
                      {"separate_component", &Resume::SeparateComponent, FileReference, AtMostOnce | Since50},
                      {"canal_center_line", &Resume::CanalCenterLine, FileReference, AtMostOnce},
                      {"faceplate_cut_line", &Resume::FaceplateCutLine, FileReference, AtMostOnce},
                      {"additional_model", &Resume::AdditionalModel, FileReference, AtMostOnce}});

using Updated = SDesigningUpdatedEar;
constexpr unsigned c_newLine = AtMostOnce | IfGiven | WrittenSince60;
const SPart<Updated> DesigningUpdatedEar = Elements<Updated>(
    {{"template", &Updated::Template, Template, Once},
     {"properties", &Updated::Properties, Properties, Once},
     {"model", &Updated::Model, FileReference, Once},
     {"faceplate", &Updated::SeparateComponent, FileReference, AtMostOnce | Before50 | IfGiven},
     {"separate_component", &Updated::SeparateComponent, FileReference, AtMostOnce | Since50 | IfGiven},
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
    {{"id", &SStartBuilding::ID, PlainText, Once},
     {"printer", &SStartBuilding::Printer, NamedReference, AtMostOnce},
     {"material", &SStartBuilding::Material, Material, AtMostOnce},
     {"file", &SStartBuilding::File, PlainText, Once | OptionalSince51},
     {"platform", &SStartBuilding::Platform, FileReference, Once | OptionalSince51},
     {"separate_component", &SStartBuilding::SeparateComponent, FileReference, AtMostOnce},
     {"report_csv", &SStartBuilding::ReportCSV, FileReference, AtMostOnce},
     {"report_pdf", &SStartBuilding::ReportPDF, FileReference, AtMostOnce},
     {"response_channel", &SStartBuilding::ResponseChannel, ResponseChannel, AtMostOnce},
     {"custom_data", &SStartBuilding::CustomData, CustomData, AtMostOnce}}};

template <>
const SKind<SResumeBuilding> c_kind<SResumeBuilding>{
    MakeRTTI("CMessageResumeBuilding"),
    "Resume Building",
    {{"id", &SResumeBuilding::ID, PlainText, Once},
     {"file", &SResumeBuilding::File, PlainText, AtMostOnce},
     {"platform", &SResumeBuilding::Platform, FileReference, AtMostOnce},
     {"separate_component", &SResumeBuilding::SeparateComponent, FileReference, AtMostOnce},
     {"report_csv", &SResumeBuilding::ReportCSV, FileReference, AtMostOnce},
     {"report_pdf", &SResumeBuilding::ReportPDF, FileReference, AtMostOnce},
     {"response_channel", &SResumeBuilding::ResponseChannel, ResponseChannel, AtMostOnce},
     {"custom_data", &SResumeBuilding::CustomData, CustomData, AtMostOnce}}};

template <>
const SKind<SBuildingUpdated> c_kind<SBuildingUpdated>{
    MakeRTTI("CMessageBuildingUpdated"),
    "Building Updated",
    {{"id", &SBuildingUpdated::ID, PlainText, Once},
     {"printer", &SBuildingUpdated::Printer, NamedReference, AtMostOnce | IfFinished},
     {"material", &SBuildingUpdated::Material, Material, AtMostOnce | IfFinished | WrittenSince60},
     {"file", &SBuildingUpdated::File, PlainText, AtMostOnce | IfSaved},
     {"models", &SBuildingUpdated::Models, Models, AtMostOnce | IfFinished},
     {"platform", &SBuildingUpdated::Platform, FileReference, AtMostOnce | IfFinished},
     {"separate_component", &SBuildingUpdated::SeparateComponent, FileReference, AtMostOnce | IfFinished | IfGiven},
     {"report_csv", &SBuildingUpdated::ReportCSV, FileReference, AtMostOnce | IfFinished | IfGiven | WrittenSince60},
     {"report_pdf", &SBuildingUpdated::ReportPDF, FileReference, AtMostOnce | IfFinished | IfGiven | WrittenSince60},
     {"status", &SBuildingUpdated::Status, Status, Once},
     {"custom_data", &SBuildingUpdated::CustomData, CustomData, AtMostOnce | IfGiven}}};

template <>
const SKind<SStartScanning> c_kind<SStartScanning>{
    MakeRTTI("CMessageStartScanning"),
    "Start Scanning",
    {{"id", &SStartScanning::ID, PlainText, Once},
     {"scanner", &SStartScanning::Scanner, NamedReference, AtMostOnce},
     {"left_ear", &SStartScanning::LeftEar, ScanningEar, AtMostOnce},
     {"right_ear", &SStartScanning::RightEar, ScanningEar, AtMostOnce},
     {"response_channel", &SStartScanning::ResponseChannel, ResponseChannel, AtMostOnce}}};

template <>
const SKind<SScanningUpdated> c_kind<SScanningUpdated>{
    MakeRTTI("CMessageScanningUpdated"),
    "Scanning Updated",
    {{"id", &SScanningUpdated::ID, PlainText, Once},
     {"scanner", &SScanningUpdated::Scanner, NamedReference, Once},
     {"left_ear", &SScanningUpdated::LeftEar, ScanningEar, AtMostOnce | IfFinished},
     {"right_ear", &SScanningUpdated::RightEar, ScanningEar, AtMostOnce | IfFinished},
     {"status", &SScanningUpdated::Status, Status, Once}}};

template <class Ear>
std::vector<SElement<SDesigningJob<Ear>>> MakeDesigningJob(const SPart<Ear>& ear) {
  using Job = SDesigningJob<Ear>;
  return {{"id", &Job::ID, PlainText, Once},
          {"file", &Job::File, PlainText, Once | OptionalSince50},
          {"comment", &Job::Comment, TextWithMode, AtMostOnce},
          {"left_ear", &Job::LeftEar, ear, AtMostOnce},
          {"right_ear", &Job::RightEar, ear, AtMostOnce},
          {"pdf_3d", &Job::Pdf3DFile, FileReference, AtMostOnce},
          {"response_channel", &Job::ResponseChannel, ResponseChannel, AtMostOnce},
          {"custom_data", &Job::CustomData, CustomData, AtMostOnce},
          {"experimental", &Job::Experimental, Configurations, AtMostOnce}};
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
    {{"id", &SDesigningUpdated::ID, PlainText, Once},
     {"file", &SDesigningUpdated::File, PlainText, AtMostOnce | IfSaved},
     {"comment", &SDesigningUpdated::Comment, TextWithMode, AtMostOnce | IfSaved | IfGiven},
     {"left_ear", &SDesigningUpdated::LeftEar, DesigningUpdatedEar, AtMostOnce | IfFinished},
     {"right_ear", &SDesigningUpdated::RightEar, DesigningUpdatedEar, AtMostOnce | IfFinished},
     {"pdf_3d", &SDesigningUpdated::Pdf3DFile, FileReference, AtMostOnce | IfFinished | IfGiven | WrittenSince60},
     {"status", &SDesigningUpdated::Status, Status, Once},
     {"custom_data", &SDesigningUpdated::CustomData, CustomData, AtMostOnce | IfGiven}}};

template <>
const SKind<SStartViewing> c_kind<SStartViewing>{
    MakeRTTI("CMessageStartViewing"),
    "Start Viewing",
    {{"id", &SStartViewing::ID, PlainText, Once},
     {"file", &SStartViewing::File, PlainText, AtMostOnce},
     {"response_channel", &SStartViewing::ResponseChannel, ResponseChannel, AtMostOnce},
     {"custom_data", &SStartViewing::CustomData, CustomData, AtMostOnce}}};

template <>
const SKind<SViewingUpdated> c_kind<SViewingUpdated>{
    MakeRTTI("CMessageViewingUpdated"),
    "Viewing Updated",
    {{"id", &SViewingUpdated::ID, PlainText, Once},
     {"file", &SViewingUpdated::File, PlainText, AtMostOnce | IfSaved},
     {"status", &SViewingUpdated::Status, Status, Once},
     {"custom_data", &SViewingUpdated::CustomData, CustomData, AtMostOnce | IfGiven}}};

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
