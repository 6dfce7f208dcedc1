#include "builder/reports/PDF3DReporter.h"

#include <QFileInfo>
#include <algorithm>
#include <cmath>
#include <span>

#include "builder/framework/Text.h"
#include "builder/state/Platform.h"
#include "builder/state/Preferences.h"
#include "foundation/base/Barcode.h"
#include "foundation/base/Exception.h"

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
constexpr size_t c_cardsInRow = 4;

constexpr CColor3 MakeGrey(int value) {
  const float grey = static_cast<float>(value) / 255;
  return {grey, grey, grey};
}
constexpr CColor3 c_black = MakeGrey(0), c_darkGrey = MakeGrey(64), c_lightGrey = MakeGrey(240),
                  c_white = MakeGrey(255);

const std::string c_regular = "Helvetica", c_bold = "Helvetica-Bold";

constexpr CVector2 GetSize(const CRectangle& rectangle) { return {rectangle.GetWidth(), rectangle.GetHeight()}; }

/// A report without one of its parts would mislead: whatever cannot be shown ends it.
void Require(bool done, const char* what) {
  if (!done) throw CbException(std::string("The report cannot show ") + what + ".");
}

/// Black bars, or nothing when the text is empty or too long for them.
QImage MakeBarcodeOrBlank(const QString& text) {
  QImage blank(1, 1, QImage::Format_RGB32);
  blank.fill(Qt::white);
  if (text.isEmpty()) return blank;
  try {
    const QImage barcode = MakeBarcode(CPDF3DHelper::ToAscii(text));
    return barcode.copy(0, 0, barcode.width(), 1);  // all rows are equal, and the page stretches this one
  } catch (const CbException&) {
    return blank;
  }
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

bool CPDF3DReporter::Write(const QString& path) try {
  document_ = std::make_unique<CDocument>();
  regularFont_ = document_->GetCatalog().CreateFont(c_regular);
  boldFont_ = document_->GetCatalog().CreateFont(c_bold);
  logoImage_ = logo_.isNull() ? nullptr : CPDF3DHelper::CreateImage(*document_, logo_);
  pageCount_ = 0;
  for (const CLayer& layer : platform_.Layers) WriteLayerPages(layer);
  return document_->Save(path);
} catch (const std::exception& failure) {
  std::fprintf(stderr, "%s\n", failure.what());
  return false;
}

void CPDF3DReporter::WriteLayerPages(const CLayer& layer) {
  Require(scene_.RenderPicture(platform_, layer, std::lround(c_picture.GetWidth() * c_pixelsPerPoint),
                               std::lround(c_picture.GetHeight() * c_pixelsPerPoint)),
          "a picture of the layer");
  const auto& picture = scene_.GetLayerPicture();
  const std::vector<SCard> cards = MakeCards(picture);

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
  DrawText({.font = {c_bold, 20}, .alignment = CPDF3DHelper::MiddleLeft, .size = GetSize(c_title)}, "Print Job Report",
           c_title.GetLowerLeft());
}

void CPDF3DReporter::WriteLogo() {
  if (!logoImage_) return;
  const float width = static_cast<float>(logo_.width()), height = static_cast<float>(logo_.height());
  const float scale = std::min({1 / c_pixelsPerPoint, c_logo.GetWidth() / width, c_logo.GetHeight() / height});
  page_->GetResources().SetXObject("Logo", logoImage_);
  DrawImage("Logo", {width * scale, height * scale}, {}, c_logo.GetLowerRight().Offset(-width * scale, 0));
}

void CPDF3DReporter::WriteFooter() {
  QString text;
  for (const QString& name : {stamp_.user, stamp_.computer})
    if (!name.isEmpty()) text += name + " / ";
  text += stamp_.GetTimeText() + Text(" / Page %u", pageCount_);
  DrawText({.font = {c_regular, 8}, .size = GetSize(c_footer)}, text, c_footer.GetLowerLeft());
}

// The first page of a layer

void CPDF3DReporter::WriteInfoSection(const CLayer& layer, const CReport3DScene::SPicture& picture) {
  WritePicture(picture);
  WriteInfoTable(layer);

  const float middle = (c_infoTable.GetLeft() + c_picture.GetRight()) * 0.5f;
  const CRectangle& area = c_infoArea;
  page_->AddContent()
      ->SaveState()
      .SetStrokeColor(c_black)
      .SetLineWidth(1)
      .BeginPath()
      .MoveTo(middle, area.GetBottom())
      .LineTo(middle, area.GetTop())
      .Stroke()
      .EndPath()
      .BeginPath()
      .MoveTo(area.GetLeft(), area.GetTop())
      .LineTo(area.GetRight(), area.GetTop())
      .Stroke()
      .EndPath()
      .RestoreState();
}

void CPDF3DReporter::WritePicture(const CReport3DScene::SPicture& picture) {
  BindImage("TopView", picture.image);
  DrawImage("TopView", GetSize(c_picture), {}, c_picture.GetLowerLeft());

  const auto toPage = [](QPoint pixel) {
    return CVector2(c_picture.GetLeft() + static_cast<float>(pixel.x()) / c_pixelsPerPoint,
                    c_picture.GetTop() - static_cast<float>(pixel.y()) / c_pixelsPerPoint);
  };

  const CVector2 origin = toPage(picture.origin), far = toPage(picture.farCorner);
  const float width = far.GetX() - origin.GetX(), height = far.GetY() - origin.GetY();
  auto outline = page_->AddContent();
  outline->SaveState().SetStrokeColor(c_lightGrey).SetLineWidth(1).BeginPath();
  if (picture.elliptic)
    outline->Ellipse(origin.GetX() + width / 2, origin.GetY() + height / 2, width / 2, height / 2);
  else
    outline->Rectangle(origin.GetX(), origin.GetY(), width, height);
  outline->Stroke().EndPath().RestoreState();

  // Linked models are joined to the one among them with the smallest id on this layer.
  std::map<QUuid, CVector2> positions;
  for (const auto& [id, position] : picture.models) {
    // What stands beside the build area still has its number within the picture.
    const CVector2 place = toPage(position);
    positions[id] = {std::clamp(place.GetX(), c_picture.GetLeft() + 8, c_picture.GetRight() - 8),
                     std::clamp(place.GetY(), c_picture.GetBottom() + 6, c_picture.GetTop() - 6)};
  }
  for (const auto& [id, position] : positions) {
    const CModel* model = platform_.FindModel(id);
    Require(model, "a model that is not there");
    const std::set<QUuid>& links = model->LinkedModelUUIDs;
    const auto first = std::ranges::find_if(links, [&](const QUuid& link) { return positions.contains(link); });
    if (first == links.end() || !(*first < id)) continue;
    const CVector2 target = positions[*first];
    page_->AddContent()
        ->SaveState()
        .SetStrokeColor(c_black)
        .SetLineWidth(1)
        .BeginPath()
        .MoveTo(position.GetX(), position.GetY())
        .LineTo(target.GetX(), target.GetY())
        .Stroke()
        .EndPath()
        .RestoreState();
  }

  const CPDF3DHelper::STextConfiguration label{
      .font = {c_bold, 9}, .padding = {}, .size = {16, CPDF3DHelper::c_unlimited}, .fill = true, .fillColour = c_white};
  for (size_t i = 0; i < picture.models.size(); ++i)
    DrawText(label, QString::number(i + 1), positions[picture.models[i].id].Offset(-8, -6));
}

void CPDF3DReporter::WriteInfoTable(const CLayer& layer) {
  const float width = c_infoTable.GetWidth();
  const float leftWidth = width * 2 / 3 - 2, rightWidth = width / 3 - 2, gap = 4;
  const auto caption = [](float boxWidth) {
    return CPDF3DHelper::STextConfiguration{.font = {c_regular, 6},
                                            .alignment = CPDF3DHelper::TopLeft,
                                            .size = {boxWidth, CPDF3DHelper::c_unlimited},
                                            .textColour = c_darkGrey,
                                            .fill = true,
                                            .fillColour = c_lightGrey};
  };
  const auto value = [](float boxWidth) {
    return CPDF3DHelper::STextConfiguration{
        .font = {c_regular, 10}, .alignment = CPDF3DHelper::TopLeft, .size = {boxWidth, CPDF3DHelper::c_unlimited}};
  };

  // Boxes are stacked from the top; those of a pair stand side by side, as high as the higher one.
  float y = c_infoTable.GetTop();
  const auto add = [&](std::initializer_list<std::pair<CPDF3DHelper::STextConfiguration, QString>> row) {
    std::vector<CPDF3DHelper::STextBox> boxes;
    float height = 0;
    for (const auto& [configuration, text] : row) {
      boxes.push_back({configuration, {}});
      Require(CPDF3DHelper::LayoutTextBox(boxes.back(), text), "the job's data");
      height = std::max(height, CPDF3DHelper::GetTextBoxRectangle(boxes.back()).GetHeight());
    }
    float x = c_infoTable.GetLeft();
    for (const auto& box : boxes) {
      const float top = y - CPDF3DHelper::GetTextBoxRectangle(box).GetHeight();
      CPDF3DHelper::DrawTextBox(*page_->AddContent(), box, 0, {x, top});
      x += box.properties.size.GetX() + gap;
    }
    y -= height;
  };
  const auto addSingle = [&](const char* name, const QString& text) {
    add({{caption(width), name}});
    add({{value(width), text}});
  };
  const auto addPair = [&](const char* leftName, const QString& left, const char* rightName, const QString& right) {
    add({{caption(leftWidth), leftName}, {caption(rightWidth), rightName}});
    add({{value(leftWidth), left}, {value(rightWidth), right}});
  };

  const CMaterial& material = platform_.Material;
  addSingle("Date", QLocale::c().toString(stamp_.time, "dd.MM.yyyy"));
  y -= gap;
  addSingle("Printer", platform_.Printer.Name);
  y -= gap;
  addSingle("Material", material.Name);
  y -= gap;
  addPair("Color", material.Color, "Hardness", material.Hardness);
  y -= gap;
  addSingle("Lot Number", material.LotNumber);
  y -= gap;
  addSingle("Platform", platform_.Name);

  const bool hasName = !platform_.Name->isEmpty();
  BindImage("Barcode",
            MakeBarcodeOrBlank(hasName ? ExpandSetting(Content::PlatformBarcodePattern, GetCommonValues()) : ""));
  constexpr float barcodeHeight = 24;
  y -= barcodeHeight;
  DrawImage("Barcode", {width, barcodeHeight}, {12, 0, 12, 0}, {c_infoTable.GetLeft(), y});
  y -= gap;
  addPair("Layer", layer.Name, "Number of Models", QString::number(layer.ModelUUIDs->size()));
}

// Model cards

std::vector<CPDF3DReporter::SCard> CPDF3DReporter::MakeCards(const CReport3DScene::SPicture& picture) const {
  std::vector<SCard> cards;
  for (size_t i = 0; i < picture.models.size(); ++i)
    cards.push_back(MakeCard(*platform_.FindModel(picture.models[i].id), i));
  std::ranges::stable_sort(cards, {}, &SCard::sortKey);
  return cards;
}

CPDF3DReporter::SCard CPDF3DReporter::MakeCard(const CModel& model, size_t position) const {
  const QFileInfo file(model.FilePath);
  const size_t index = position + 1;
  const auto invalid = [&](const char* what) {
    return SCard{position, QString::number(index), Text("Invalid model %s!\n%s", what, file.fileName()), "",
                 Text("%010u", index)};
  };
  const CModelDirectory* directory = preferences_.FindModelDirectoryOfFile(model.FilePath);
  if (!directory) return invalid("directory");

  Texts values = GetCommonValues();
  values["index"] = QString::number(index);
  values["preset"] = model.Preset;
  // Where the file title tells neither, the card still has to name the piece.
  values["id"] = model.ExternalID->isEmpty() ? file.completeBaseName() : model.ExternalID.Get();
  values["side"] = "";
  vns::CPlaceholderPattern pattern;
  if (!pattern.Compile(directory->FileTitlePattern, matchPatterns_) || !pattern.Match(file.completeBaseName(), values))
    return invalid("pattern");
  return {position, ExpandSetting(Content::ModelTitlePattern, values).replace("\\n", "\n"),
          ExpandSetting(Content::ModelDescriptionPattern, values).replace("\\n", "\n"),
          ExpandSetting(Content::ModelBarcodePattern, values), ExpandSetting(Content::ModelSortingPattern, values)};
}

size_t CPDF3DReporter::WriteModelTable(std::span<const SCard> cards, const CRectangle& area) {
  const float width = area.GetWidth(), cardWidth = width / c_cardsInRow;
  const CPDF3DHelper::STextConfiguration title{.font = {c_bold, 9}, .fill = true, .fillColour = c_lightGrey};
  const CPDF3DHelper::STextConfiguration description{.font = {c_regular, 9}};
  const CPDF3DHelper::SImageConfiguration barcode{.padding = {12, 0, 12, 0}, .size = {cardWidth, 12}};
  const CPDF3DHelper::STableCellConfiguration cell{
      .padding = {0, 4, 0, 0}, .alignment = CPDF3DHelper::TopLeft, .borderWidth = 1};
  const auto getImageName = [](const SCard& card) { return "Barcode_" + std::to_string(card.position); };

  std::vector<std::vector<CPDF3DHelper::STableCellContent>> rows;
  for (size_t i = 0; i < cards.size(); ++i) {
    if (i % c_cardsInRow == 0) rows.emplace_back();
    rows.back().push_back({{{cards[i].title, title}, {cards[i].description, description}},
                           CPDF3DHelper::SImageContent{getImageName(cards[i]), barcode},
                           cell});
  }
  if (!rows.empty()) rows.back().resize(c_cardsInRow);

  CPDF3DHelper::STable table{{.size = GetSize(area), .columnWidths = std::vector(c_cardsInRow, cardWidth)}, {}};
  Require(CPDF3DHelper::LayoutTable(table, {}, rows) &&
              CPDF3DHelper::DrawTable(*page_->AddContent(), table, 0, area.GetLowerLeft()),
          "the models");
  const size_t placed = std::min(cards.size(), table.pages[0].rows.size() * c_cardsInRow);
  for (const SCard& card : cards.first(placed)) BindImage(getImageName(card), MakeBarcodeOrBlank(card.barcode));
  return placed;
}

// Pieces

CPDF3DReporter::Texts CPDF3DReporter::GetCommonValues() const {
  Texts values = preferences_.Placeholders.GetDateValues();
  values["name"] = platform_.Name;
  for (const auto& [name, value] : customValues_) values[name] = value;
  return values;
}

QString CPDF3DReporter::ExpandSetting(const vns::CPropletKey<QString>& key, const Texts& values) const {
  vns::CPlaceholderPattern pattern;
  QString text;
  if (pattern.Compile(preferences_.FileAndDirectorySettings->Get(key), matchPatterns_)) pattern.Expand(values, text);
  return text;
}

void CPDF3DReporter::DrawText(const CPDF3DHelper::STextConfiguration& configuration, const QString& text,
                              CVector2 position) {
  CPDF3DHelper::STextBox box{configuration, {}};
  Require(CPDF3DHelper::LayoutTextBox(box, text) && CPDF3DHelper::DrawTextBox(*page_->AddContent(), box, 0, position),
          "a text");
}

void CPDF3DReporter::DrawImage(const std::string& name, CVector2 size, const CRectangle& padding, CVector2 position) {
  CPDF3DHelper::SImageBox box{{padding, size}, {}, {}};
  CPDF3DHelper::PlaceImage(box, name);
  CPDF3DHelper::DrawImageBox(*page_->AddContent(), box, position);
}

void CPDF3DReporter::BindImage(const std::string& name, const QImage& image) {
  page_->GetResources().SetXObject(name, CPDF3DHelper::CreateImage(*document_, image));
}
