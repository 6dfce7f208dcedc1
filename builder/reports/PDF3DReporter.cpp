#include "builder/reports/PDF3DReporter.h"

#include <QPainter>
#include <algorithm>
#include <cmath>
#include <ranges>
#include <span>

#include "builder/framework/Operator.h"
#include "builder/state/Platform.h"
#include "builder/state/Preferences.h"
#include "foundation/base/Barcode.h"
#include "foundation/base/Exception.h"
#include "foundation/base/FileSystem.h"
#include "foundation/base/Text.h"

using namespace PDF3D;
using vns::CPDF3DHelper;
namespace Content = VNB::FileAndDirectorySettings::ReportPDFs::Content;

namespace {

// Regions of a page
constexpr CRectangle c_title{30, 785, 287.5f, 812};
constexpr CRectangle c_logo{307.5f, 785, 565, 812};
constexpr CRectangle c_infoArea{30, 550, 565, 780};
constexpr CRectangle c_picture{30, 560, 30 + 535 * 2.f / 3 - 10, 770};
constexpr CRectangle c_infoTable{30 + 535 * 2.f / 3 + 10, 560, 565, 770};
constexpr CRectangle c_firstModelTable{30, 50, 565, 550};
constexpr CRectangle c_laterModelTable{30, 50, 565, 780};
constexpr CRectangle c_footer{30, 30, 565, 50};

constexpr float c_pixelsPerPoint = 2;
constexpr CVector2 c_label{16, 12};  // room for a model's number in the picture
constexpr size_t c_cardsInRow = 4;
constexpr float c_cardWidth = c_firstModelTable.GetWidth() / c_cardsInRow, c_cardBorder = 1;
constexpr float c_barcodePadding = 12;
constexpr CVector2 c_cardBarcode{c_cardWidth - 2 * c_cardBorder, 12};
constexpr const char* c_noBarcodeNote = "(too long for a barcode)";

constexpr CColor3 MakeGrey(int value) {
  const float grey = static_cast<float>(value) / 255;
  return {grey, grey, grey};
}
constexpr CColor3 c_black = MakeGrey(0), c_darkGrey = MakeGrey(64), c_outlineGrey = MakeGrey(150),
                  c_lightGrey = MakeGrey(240), c_white = MakeGrey(255);

const std::string c_regular = "Helvetica", c_bold = "Helvetica-Bold";

constexpr CVector2 GetSize(const CRectangle& rectangle) { return {rectangle.GetWidth(), rectangle.GetHeight()}; }

/// A report without one of its parts would mislead: whatever cannot be shown ends it.
void Require(bool done, const char* what, const std::string& reason = {}) {
  if (done) return;
  throw CbException(std::string("The report cannot show ") + what + "." + (reason.empty() ? "" : "\n" + reason));
}

CPDF3DHelper::STextConfiguration GetNoteStyle(CVector2 size) { return {.font = {c_regular, 7}, .size = size}; }

/// Black bars for a place of that width, its padding included. Blank for the empty text, null when it is too long.
QImage MakeBarcodeImage(const QString& text, float placeWidth) {
  if (text.isEmpty()) {
    QImage blank(1, 1, QImage::Format_RGB32);
    blank.fill(Qt::white);
    return blank;
  }
  const float width = placeWidth - 2 * c_barcodePadding;
  try {
    const QImage bars = MakeBarcode(CPDF3DHelper::ToAscii(text));
    // Scanners need ten blank modules beside the bars. The wide bars of a short text need more than the padding.
    constexpr int c_pixelsPerModule = 4;
    const float modules = static_cast<float>(bars.width()) / c_pixelsPerModule;
    const float missing = std::ceil((10 * width - c_barcodePadding * modules) / placeWidth);
    const int margin = std::max(0, static_cast<int>(missing)) * c_pixelsPerModule;
    // All rows are equal, and the page stretches this one.
    QImage barcode(bars.width() + 2 * margin, 1, QImage::Format_RGB32);
    barcode.fill(Qt::white);
    QPainter(&barcode).drawImage(margin, 0, bars);
    return barcode;
  } catch (const CbException&) {
    return {};
  }
}

// The job's data beside the picture: captions with their values below them, one or two in a row

struct SInfo {
  const char* caption;
  QString value;
  float valueSize = 10;
  float valueHeight = 0;  // as it was last laid out
};
using TInfoRow = std::vector<SInfo>;

struct SInfoTable {
  std::vector<std::pair<CPDF3DHelper::STextBox, CVector2>> texts;
  float barcodeBottom = 0;  // under the platform's name
  float bottom = 0;
};

constexpr float c_infoGap = 4, c_infoBarcodeHeight = 24, c_smallestInfo = 4;
constexpr float c_gapAboveBars = 4;  // a part of the barcode's height

SInfoTable LayoutInfoTable(std::vector<TInfoRow>& rows) {
  SInfoTable table;
  // Returns the height of the box.
  const auto add = [&](CPDF3DHelper::STextConfiguration configuration, const QString& text, CVector2 topLeft,
                       float width) {
    configuration.alignment = CPDF3DHelper::TopLeft;
    configuration.size = {width, CPDF3DHelper::c_unlimited};
    auto box = CPDF3DHelper::CreateTextBox(configuration);
    Require(CPDF3DHelper::LayoutTextBox(box, text), "the job's data");
    const float height = CPDF3DHelper::GetTextBoxRectangle(box).GetHeight();
    table.texts.emplace_back(std::move(box), topLeft.Offset(0, -height));
    return height;
  };
  const CPDF3DHelper::STextConfiguration caption{
      .font = {c_regular, 6}, .textColour = c_darkGrey, .fill = true, .fillColour = c_lightGrey};

  float top = c_infoTable.GetTop();
  for (TInfoRow& row : rows) {
    float left = c_infoTable.GetLeft();
    float width = row.size() == 1 ? c_infoTable.GetWidth() : c_infoTable.GetWidth() * 2 / 3 - c_infoGap / 2;
    table.bottom = top;
    for (SInfo& info : row) {
      const float valueTop = top - add(caption, info.caption, {left, top}, width);
      info.valueHeight = add({.font = {c_regular, info.valueSize}}, info.value, {left, valueTop}, width);
      table.bottom = std::min(table.bottom, valueTop - info.valueHeight);
      left += width + c_infoGap;
      width = c_infoTable.GetRight() - left;
    }
    if (row[0].caption == std::string_view("Platform")) table.barcodeBottom = table.bottom -= c_infoBarcodeHeight;
    top = table.bottom - c_infoGap;
  }
  return table;
}

/// Long values take more lines. Before they run into the cards below, those that take most room are written smaller.
SInfoTable FitInfoTable(std::vector<TInfoRow> rows) {
  for (;;) {
    SInfoTable table = LayoutInfoTable(rows);
    SInfo* highest = nullptr;
    for (SInfo& info : rows | std::views::join) {
      if (info.valueSize > c_smallestInfo && (!highest || info.valueHeight > highest->valueHeight)) highest = &info;
    }
    if (table.bottom >= c_infoArea.GetBottom() + c_infoGap || !highest) return table;
    highest->valueSize -= 0.5f;
  }
}

// Places in the picture of a layer

CVector2 ToPage(QPoint pixel) {
  return {c_picture.GetLeft() + static_cast<float>(pixel.x()) / c_pixelsPerPoint,
          c_picture.GetTop() - static_cast<float>(pixel.y()) / c_pixelsPerPoint};
}

/// What stands beside the build area still has its number within the picture.
CVector2 GetLabelCentre(QPoint pixel) {
  const CVector2 place = ToPage(pixel);
  const float x = c_label.GetX() / 2, y = c_label.GetY() / 2;
  return {std::clamp(place.GetX(), c_picture.GetLeft() + x, c_picture.GetRight() - x),
          std::clamp(place.GetY(), c_picture.GetBottom() + y, c_picture.GetTop() - y)};
}

}  // namespace

CPDF3DReporter::CPDF3DReporter(const CPreferences& preferences, Texts customValues, const CPlatform& platform,
                               SReportStamp stamp)
    : preferences_(preferences),
      customValues_(std::move(customValues)),
      platform_(platform),
      stamp_(std::move(stamp)),
      matchPatterns_(preferences.Placeholders.GetMatchPatterns()) {}

bool CPDF3DReporter::SetLogo(const QString& path) {
  logo_ = path.isEmpty() ? QImage() : QImage(path);
  return path.isEmpty() || !logo_.isNull();
}

bool CPDF3DReporter::Write(const QString& path, const CProgress* progress) {
  if (!Compose(progress)) return false;
  Save(path);
  return true;
}

void CPDF3DReporter::Save(const QString& path) { document_->Save(path); }

bool CPDF3DReporter::Compose(const CProgress* progress) {
  CReport3DScene scene;
  document_ = std::make_unique<CDocument>();
  regularFont_ = document_->GetCatalog().CreateFont(c_regular);
  boldFont_ = document_->GetCatalog().CreateFont(c_bold);
  logoImage_ = logo_.isNull() ? nullptr : CPDF3DHelper::CreateImage(*document_, logo_);
  pageCount_ = 0;
  for (const CLayer& layer : platform_.Layers) {
    WriteLayerPages(layer, scene);
    if (progress && progress->IsCancelled()) return false;
  }
  return true;
}

void CPDF3DReporter::WriteLayerPages(const CLayer& layer, CReport3DScene& scene) {
  const bool isDrawn = scene.RenderPicture(platform_, layer, std::lround(c_picture.GetWidth() * c_pixelsPerPoint),
                                           std::lround(c_picture.GetHeight() * c_pixelsPerPoint));
  Require(isDrawn, "a picture of the layer", scene.GetFailure());
  const auto& picture = scene.GetLayerPicture();
  const std::vector<SCard> cards = makeCards(picture);

  size_t placed = 0;
  bool isFirst = true;
  do {
    page_ = document_->GetCatalog().GetPages().AddPage(EPageType::A4Portrait);
    page_->GetResources().SetFont(c_regular, regularFont_);
    page_->GetResources().SetFont(c_bold, boldFont_);
    ++pageCount_;
    WriteTitle();
    WriteLogo();
    if (isFirst) WriteInfoSection(layer, picture);
    placed += WriteModelTable(std::span(cards).subspan(placed), isFirst ? c_firstModelTable : c_laterModelTable);
    WriteFooter();
    isFirst = false;
  } while (placed < cards.size());
}

void CPDF3DReporter::WriteTitle() {
  drawText({.font = {c_bold, 20}, .alignment = CPDF3DHelper::MiddleLeft, .size = GetSize(c_title)}, "Print Job Report",
           c_title.GetLowerLeft());
}

void CPDF3DReporter::WriteLogo() {
  if (!logoImage_) return;
  const float width = static_cast<float>(logo_.width()), height = static_cast<float>(logo_.height());
  const float scale = std::min({1 / c_pixelsPerPoint, c_logo.GetWidth() / width, c_logo.GetHeight() / height});
  page_->GetResources().SetXObject("Logo", logoImage_);
  drawImage("Logo", {width * scale, height * scale}, {}, c_logo.GetLowerRight().Offset(-width * scale, 0));
}

void CPDF3DReporter::WriteFooter() {
  QString text;
  for (const QString& name : {stamp_.user, stamp_.computer})
    if (!name.isEmpty()) text += name + " / ";
  text += stamp_.GetTimeText() + Text(" / Page %u", pageCount_);
  drawText({.font = {c_regular, 8}, .size = GetSize(c_footer)}, text, c_footer.GetLowerLeft());
}

// The first page of a layer

void CPDF3DReporter::WriteInfoSection(const CLayer& layer, const CReport3DScene::SPicture& picture) {
  WritePicture(picture);
  WriteInfoTable(layer);

  const float middle = (c_infoTable.GetLeft() + c_picture.GetRight()) * 0.5f;
  drawLine({middle, c_infoArea.GetBottom()}, {middle, c_infoArea.GetTop()});
  drawLine({c_infoArea.GetLeft(), c_infoArea.GetTop()}, {c_infoArea.GetRight(), c_infoArea.GetTop()});
}

void CPDF3DReporter::WritePicture(const CReport3DScene::SPicture& picture) {
  bindImage("TopView", picture.image);
  drawImage("TopView", GetSize(c_picture), {}, c_picture.GetLowerLeft());
  writeOutline(picture);
  writeLinks(picture);
  writeNumbers(picture);
}

void CPDF3DReporter::writeOutline(const CReport3DScene::SPicture& picture) {
  const CVector2 origin = ToPage(picture.origin), far = ToPage(picture.farCorner);
  const float width = far.GetX() - origin.GetX(), height = far.GetY() - origin.GetY();
  auto outline = page_->AddContent();
  outline->SaveState().SetStrokeColor(c_outlineGrey).SetLineWidth(1).BeginPath();
  if (picture.elliptic)
    outline->Ellipse(origin.GetX() + width / 2, origin.GetY() + height / 2, width / 2, height / 2);
  else
    outline->Rectangle(origin.GetX(), origin.GetY(), width, height);
  outline->Stroke().EndPath().RestoreState();
}

// Linked models are joined to the one among them with the smallest id on this layer.
void CPDF3DReporter::writeLinks(const CReport3DScene::SPicture& picture) {
  std::map<QUuid, CVector2> centres;
  for (const auto& [id, position] : picture.models) centres[id] = GetLabelCentre(position);
  for (const auto& [id, centre] : centres) {
    const std::set<QUuid>& links = platform_.FindModel(id)->LinkedModelUUIDs;
    const auto first = std::ranges::find_if(links, [&](const QUuid& link) { return centres.contains(link); });
    if (first != links.end() && *first < id) drawLine(centre, centres[*first]);
  }
}

// Numbers that would cover each other, or read as one, are written smaller.
void CPDF3DReporter::writeNumbers(const CReport3DScene::SPicture& picture) {
  constexpr float c_size = 9, c_gap = 5, c_smallestScale = 0.5f;
  std::vector<CVector2> centres;
  for (const auto& model : picture.models) centres.push_back(GetLabelCentre(model.position));
  const float longest = CPDF3DHelper::MeasureText({c_bold, c_size}, QString::number(centres.size()));
  const float width = std::max(c_label.GetX(), longest + 1), pitch = std::max(width, longest + c_gap);

  for (size_t i = 0; i < centres.size(); ++i) {
    float scale = 1;
    for (size_t other = 0; other < centres.size(); ++other) {
      if (other == i) continue;
      scale = std::min(scale, std::max(std::abs(centres[other].GetX() - centres[i].GetX()) / pitch,
                                       std::abs(centres[other].GetY() - centres[i].GetY()) / c_label.GetY()));
    }
    scale = std::max(scale, c_smallestScale);
    drawText({.font = {c_bold, c_size * scale},
              .padding = {},
              .size = {width * scale, CPDF3DHelper::c_unlimited},
              .fill = true,
              .fillColour = c_white},
             QString::number(i + 1), centres[i].Offset(-width / 2 * scale, -c_label.GetY() / 2 * scale));
  }
}

void CPDF3DReporter::WriteInfoTable(const CLayer& layer) {
  const CMaterial& material = platform_.Material;
  const std::vector<TInfoRow> rows{
      {{"Date", QLocale::c().toString(stamp_.time, "dd.MM.yyyy")}},
      {{"Printer", platform_.Printer.Name}},
      {{"Material", material.Name}},
      {{"Color", material.Color}, {"Hardness", material.Hardness}},
      {{"Lot Number", material.LotNumber}},
      {{"Platform", platform_.Name}},
      {{"Layer", layer.Name}, {"Number of Models", QString::number(layer.ModelUUIDs->size())}},
  };
  const SInfoTable table = FitInfoTable(rows);
  for (const auto& [box, position] : table.texts) CPDF3DHelper::DrawTextBox(*page_->AddContent(), box, 0, position);

  const CVector2 size{c_infoTable.GetWidth(), c_infoBarcodeHeight}, place{c_infoTable.GetLeft(), table.barcodeBottom};
  const QString pattern = preferences_.FileAndDirectorySettings->Get(Content::PlatformBarcodePattern);
  const QString text = platform_.Name->isEmpty() ? "" : Expand(pattern, getCommonValues());
  const QImage barcode = MakeBarcodeImage(text, size.GetX());
  if (barcode.isNull()) return drawText(GetNoteStyle(size), c_noBarcodeNote, place);
  bindImage("Barcode", barcode);
  drawImage("Barcode", size, {c_barcodePadding, 0, c_barcodePadding, c_gapAboveBars}, place);
}

// Model cards

std::vector<CPDF3DReporter::SCard> CPDF3DReporter::makeCards(const CReport3DScene::SPicture& picture) const {
  std::vector<SCard> cards;
  for (size_t i = 0; i < picture.models.size(); ++i)
    cards.push_back(makeCard(*platform_.FindModel(picture.models[i].id), i));
  std::ranges::stable_sort(cards, {}, &SCard::sortKey);
  return cards;
}

CPDF3DReporter::SCard CPDF3DReporter::makeCard(const CModel& model, size_t position) const {
  const QString path = KvFileSystem::FromForeign(model.FilePath), title = KvFileSystem::SplitPath(path).title;
  const size_t index = position + 1;
  const auto makeBarcode = [](const QString& text) { return MakeBarcodeImage(text, c_cardBarcode.GetX()); };
  const auto invalid = [&](const char* what) {
    return SCard{position, QString::number(index), Text("Invalid model %s!\n%s", what, path.section('/', -1)),
                 makeBarcode(""), Text("%010u", index)};
  };
  const CModelDirectory* directory = preferences_.FindModelDirectoryOfModel(model);
  if (!directory) return invalid("directory");

  Texts values = getCommonValues();
  values["index"] = QString::number(index);
  values["preset"] = model.Preset;
  // Where the file title tells neither, the card still has to name the piece.
  values["id"] = model.ExternalID->isEmpty() ? title : model.ExternalID.Get();
  values["side"] = "";
  vns::CPlaceholderPattern pattern;
  if (!pattern.Compile(directory->FileTitlePattern, matchPatterns_) || !pattern.Match(title, values))
    return invalid("pattern");
  const vns::KvPropletData& settings = preferences_.FileAndDirectorySettings;
  const auto withLineBreaks = [](QString text) { return text.replace("\\n", "\n"); };
  return {position, Expand(withLineBreaks(settings.Get(Content::ModelTitlePattern)), values),
          Expand(withLineBreaks(settings.Get(Content::ModelDescriptionPattern)), values),
          makeBarcode(Expand(settings.Get(Content::ModelBarcodePattern), values)),
          Expand(settings.Get(Content::ModelSortingPattern), values)};
}

size_t CPDF3DReporter::WriteModelTable(std::span<const SCard> cards, const CRectangle& area) {
  const CPDF3DHelper::STextConfiguration title{.font = {c_bold, 9}, .fill = true, .fillColour = c_lightGrey};
  const CPDF3DHelper::STextConfiguration description{.font = {c_regular, 9}};
  const CPDF3DHelper::SImageConfiguration barcode{.padding = {c_barcodePadding, 0, c_barcodePadding, 0},
                                                  .size = c_cardBarcode};
  const CPDF3DHelper::STableCellConfiguration cell{
      .padding = {0, 4, 0, 0}, .alignment = CPDF3DHelper::TopLeft, .borderWidth = c_cardBorder};
  const auto getImageName = [](const SCard& card) { return "Barcode_" + std::to_string(card.position); };

  std::vector<std::vector<CPDF3DHelper::STableCellContent>> rows;
  for (size_t i = 0; i < cards.size(); ++i) {
    if (i % c_cardsInRow == 0) rows.emplace_back();
    const SCard& card = cards[i];
    CPDF3DHelper::STableCellContent content{{{card.title, title}, {card.description, description}}, {}, cell};
    if (card.barcode.isNull())
      content.texts.push_back({c_noBarcodeNote, GetNoteStyle(c_cardBarcode)});
    else
      content.image = CPDF3DHelper::SImageContent{getImageName(card), barcode};
    rows.back().push_back(std::move(content));
  }
  if (!rows.empty()) rows.back().resize(c_cardsInRow);

  auto table =
      CPDF3DHelper::CreateTable({.size = GetSize(area), .columnWidths = std::vector(c_cardsInRow, c_cardWidth)});
  Require(CPDF3DHelper::LayoutTable(table, {}, rows) &&
              CPDF3DHelper::DrawTable(*page_->AddContent(), table, 0, area.GetLowerLeft()),
          "the models");
  const size_t placed = std::min(cards.size(), table.pages[0].rows.size() * c_cardsInRow);
  for (const SCard& card : cards.first(placed))
    if (!card.barcode.isNull()) bindImage(getImageName(card), card.barcode);
  return placed;
}

// Pieces

CPDF3DReporter::Texts CPDF3DReporter::getCommonValues() const {
  Texts values = preferences_.Placeholders.GetDateValues();
  values["name"] = platform_.Name;
  for (const auto& [name, value] : customValues_) values[name] = value;
  return values;
}

QString CPDF3DReporter::Expand(const QString& pattern, const Texts& values) const {
  vns::CPlaceholderPattern compiled;
  QString text;
  if (compiled.Compile(pattern, matchPatterns_)) compiled.Expand(values, text);
  return text;
}

void CPDF3DReporter::drawText(const CPDF3DHelper::STextConfiguration& configuration, const QString& text,
                              CVector2 position) {
  auto box = CPDF3DHelper::CreateTextBox(configuration);
  Require(CPDF3DHelper::LayoutTextBox(box, text) && CPDF3DHelper::DrawTextBox(*page_->AddContent(), box, 0, position),
          "a text");
}

void CPDF3DReporter::drawLine(CVector2 from, CVector2 to) {
  CContent& content = page_->AddContent()->SaveState().SetStrokeColor(c_black).SetLineWidth(1);
  content.BeginPath().MoveTo(from.GetX(), from.GetY()).LineTo(to.GetX(), to.GetY()).Stroke().EndPath().RestoreState();
}

void CPDF3DReporter::drawImage(const std::string& name, CVector2 size, const CRectangle& padding, CVector2 position) {
  auto box = CPDF3DHelper::CreateImageBox({padding, size});
  CPDF3DHelper::PlaceImage(box, name);
  CPDF3DHelper::DrawImageBox(*page_->AddContent(), box, position);
}

void CPDF3DReporter::bindImage(const std::string& name, const QImage& image) {
  page_->GetResources().SetXObject(name, CPDF3DHelper::CreateImage(*document_, image));
}
