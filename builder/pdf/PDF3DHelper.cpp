#include "builder/pdf/PDF3DHelper.h"

#include <QImage>
#include <algorithm>
#include <span>

#include "foundation/base/Color.h"
#include "foundation/base/FontMetrics.h"

using namespace PDF3D;

namespace vns {
namespace {

bool IsWhitespace(QChar c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool IsBlank(QChar c) { return c != '\n' && IsWhitespace(c); }

/// A height of 0 means the same as an unlimited one.
float GetLimit(CVector2 size) { return size.GetY() > 0 ? size.GetY() : CPDF3DHelper::c_unlimited; }
bool IsUnlimited(CVector2 size) { return GetLimit(size) == CPDF3DHelper::c_unlimited; }

/// How far contents of a height stand below the top of a higher room: 0, half or all of the difference.
float GetDrop(CPDF3DHelper::EAlignment alignment, float room, float height) {
  return (room - height) * 0.5f * static_cast<float>(alignment / 3);
}

void FillBox(CContent& content, CVector2 origin, float width, float height, CColor3 colour) {
  content.SaveState()
      .Translate(origin.GetX(), origin.GetY())
      .SetFillColor(colour)
      .BeginPath()
      .Rectangle(0, 0, width, height)
      .Fill()
      .EndPath()
      .RestoreState();
}

}  // namespace

// Text

float CPDF3DHelper::MeasureText(const SFont& font, QStringView text) {
  const bool isBold = font.name == "Helvetica-Bold";
  float width = 0;
  for (const QChar character : text) width += GetTextAdvance(ToWinAnsi(character.unicode()), font.size, isBold);
  return width;
}

bool CPDF3DHelper::LayoutTextBox(STextBox& box, const QString& text) {
  // Names from other systems may hold letter and accent apart; the code of the fonts knows them as one.
  if (!BreakLines(box, text.normalized(QString::NormalizationForm_C))) return false;
  SplitBlocks(box);
  AlignLines(box);
  return true;
}

bool CPDF3DHelper::BreakLines(STextBox& box, const QString& text) {
  const SFont& font = box.properties.font;
  const CRectangle& padding = box.properties.padding;
  const float available = box.properties.size.GetX() - padding.GetLeft() - padding.GetRight();
  const float lineHeight = c_fontLineHeight * font.size;

  box.blocks.assign(1, {});
  for (qsizetype start = 0; start < text.size();) {
    qsizetype end = start;
    float width = 0;
    for (; end < text.size() && text[end] != '\n'; ++end) {
      const float advance = MeasureText(font, QStringView(text).sliced(end, 1));
      if (width + advance >= available) break;
      width += advance;
    }
    if (end == start && text[start] != '\n' && !IsBlank(text[start])) return false;

    // White space at a break is dropped on both sides.
    qsizetype next = end;
    while (next < text.size() && IsBlank(text[next])) ++next;
    while (end > start && IsWhitespace(text[end - 1])) --end;
    box.blocks[0].lines.push_back({text.mid(start, end - start), {0, 0, width, lineHeight}});
    start = next < text.size() && text[next] == '\n' ? next + 1 : next;
  }
  return true;
}

void CPDF3DHelper::SplitBlocks(STextBox& box) {
  const auto& properties = box.properties;
  const float width = properties.size.GetX();
  const float limit = GetLimit(properties.size);
  const STextBlock empty{{}, {0, 0, width, properties.padding.GetBottom() + properties.padding.GetTop()}};

  std::vector<STextLine> lines = std::move(box.blocks[0].lines);
  box.blocks.assign(1, empty);
  for (STextLine& line : lines) {
    const bool isFirst = box.blocks.back().lines.empty();
    const float added = line.rectangle.GetHeight() * (isFirst ? 1 : properties.lineSpacing);
    if (!isFirst && box.blocks.back().rectangle.GetHeight() + added > limit) box.blocks.push_back(empty);
    STextBlock& block = box.blocks.back();
    block.rectangle = {0, 0, width, block.rectangle.GetHeight() + added};
    block.lines.push_back(std::move(line));
  }
  if (IsUnlimited(properties.size)) box.properties.size = {width, box.blocks.back().rectangle.GetHeight()};
}

void CPDF3DHelper::AlignLines(STextBox& box) {
  const CRectangle& padding = box.properties.padding;
  const float width = box.properties.size.GetX() - padding.GetLeft() - padding.GetRight();
  const float height = box.properties.size.GetY();
  const float column = static_cast<float>(box.properties.alignment % 3) * 0.5f;
  for (STextBlock& block : box.blocks) {
    float y = height - padding.GetBottom() - padding.GetTop() -
              GetDrop(box.properties.alignment, height, block.rectangle.GetHeight());
    for (STextLine& line : block.lines) {
      y -= line.rectangle.GetHeight();
      line.rectangle = line.rectangle.MoveTo((width - line.rectangle.GetWidth()) * column + padding.GetLeft(),
                                             y + padding.GetBottom());
    }
  }
}

CRectangle CPDF3DHelper::GetTextBoxRectangle(const STextBox& box) {
  return box.blocks.empty() ? CRectangle() : box.blocks[0].rectangle;
}

bool CPDF3DHelper::DrawTextBox(CContent& content, const STextBox& box, size_t index, CVector2 position) {
  if (index >= box.blocks.size()) return false;
  const STextBlock& block = box.blocks[index];
  if (block.lines.empty()) return true;

  const auto& properties = box.properties;
  const CVector2 origin = position.Add(block.rectangle.GetLowerLeft());
  if (properties.fill) FillBox(content, origin, properties.size.GetX(), properties.size.GetY(), properties.fillColour);

  content.SaveState()
      .Translate(origin.GetX(), origin.GetY())
      .SetFont(properties.font.name, properties.font.size)
      .SetFillColor(properties.textColour)
      .BeginText();
  for (const STextLine& line : block.lines) {
    const float x = line.rectangle.GetLeft();
    const float y = line.rectangle.GetBottom() + c_fontDescent * properties.font.size;
    content.MoveText(x, y).ShowText(line.text).MoveText(-x, -y);
  }
  content.EndText().RestoreState();
  return true;
}

// Images

bool CPDF3DHelper::PlaceImage(SImageBox& box, const std::string& name) {
  if (name.empty()) return false;
  box.name = name;
  box.rectangle = {0, 0, box.properties.size.GetX(), box.properties.size.GetY()};
  return true;
}

void CPDF3DHelper::DrawImageBox(CContent& content, const SImageBox& box, CVector2 position) {
  const CRectangle& padding = box.properties.padding;
  const CVector2 origin = position.Add(box.rectangle.GetLowerLeft()).Offset(padding.GetLeft(), padding.GetBottom());
  content.SaveState()
      .Translate(origin.GetX(), origin.GetY())
      .Scale(box.rectangle.GetWidth() - padding.GetLeft() - padding.GetRight(),
             box.rectangle.GetHeight() - padding.GetBottom() - padding.GetTop())
      .PaintXObject(box.name)
      .RestoreState();
}

CPDF3DHelper::SImageData CPDF3DHelper::ConvertBitmap(const QImage& picture) {
  const QImage image = picture.convertToFormat(QImage::Format_ARGB32_Premultiplied);
  QByteArray samples(qsizetype{3} * image.width() * image.height(), Qt::Uninitialized);
  char* sample = samples.data();
  for (int y = 0; y < image.height(); ++y) {
    for (const QRgb pixel : std::span(reinterpret_cast<const QRgb*>(image.constScanLine(y)), image.width())) {
      const int paper = 255 - qAlpha(pixel);
      for (const int ink : {qRed(pixel), qGreen(pixel), qBlue(pixel)}) *sample++ = static_cast<char>(ink + paper);
    }
  }
  return {static_cast<uint32_t>(image.width()), static_cast<uint32_t>(image.height()), std::move(samples)};
}

std::shared_ptr<CImage> CPDF3DHelper::CreateImage(CDocument& document, const QImage& picture) {
  SImageData data = ConvertBitmap(picture);
  return document.GetCatalog().CreateImage(data.width, data.height, std::move(data.samples));
}

// Tables

bool CPDF3DHelper::LayoutTable(STable& table, const std::vector<STableCellContent>& header,
                               const std::vector<std::vector<STableCellContent>>& rows) {
  const size_t columns = table.properties.columnWidths.size();
  if (columns == 0 || (!header.empty() && header.size() != columns)) return false;
  if (std::ranges::any_of(rows, [&](const auto& row) { return row.size() != columns; })) return false;

  STableRow headerRow;
  std::vector<STableRow> builtRows(rows.size());
  if (!header.empty() && !BuildRow(table, header, headerRow)) return false;
  for (size_t i = 0; i < rows.size(); ++i)
    if (!BuildRow(table, rows[i], builtRows[i])) return false;
  PaginateTable(table, headerRow, std::move(builtRows));
  PositionRows(table);
  return true;
}

bool CPDF3DHelper::BuildRow(const STable& table, const std::vector<STableCellContent>& contents, STableRow& row) {
  float rowHeight = 0;
  for (size_t i = 0; i < contents.size(); ++i) {
    const STableCellConfiguration& properties = contents[i].configuration;
    const CRectangle& padding = properties.padding;
    const float columnWidth = table.properties.columnWidths[i];
    const float innerWidth = columnWidth - padding.GetLeft() - padding.GetRight() - properties.borderWidth * 2;
    float height = padding.GetBottom() + padding.GetTop() + properties.borderWidth * 2;

    STableCell cell{{}, {}, {}, properties};
    for (const auto& [text, configuration] : contents[i].texts) {
      STextBox& box = cell.texts.emplace_back(CreateTextBox(configuration));
      box.properties.size = {innerWidth, c_unlimited};
      if (!LayoutTextBox(box, text)) return false;
      height += GetTextBoxRectangle(box).GetHeight();
    }
    if (const auto& image = contents[i].image) {
      SImageBox& box = cell.image.emplace(CreateImageBox(image->configuration));
      box.properties.size = {innerWidth,
                             image->configuration.size.GetY() * innerWidth / image->configuration.size.GetX()};
      if (!PlaceImage(box, image->name)) return false;
      height += GetImageBoxRectangle(box).GetHeight();
    }
    cell.rectangle = {0, 0, columnWidth, height};
    rowHeight = std::max(rowHeight, height);
    row.cells.push_back(std::move(cell));
  }
  row.rectangle = {0, 0, table.properties.size.GetX(), rowHeight};
  return true;
}

void CPDF3DHelper::PaginateTable(STable& table, const STableRow& header, std::vector<STableRow> rows) {
  const float width = table.properties.size.GetX();
  const float limit = GetLimit(table.properties.size);
  const STablePage empty{header, {}, {0, 0, width, header.rectangle.GetHeight()}};
  table.pages.assign(1, empty);
  for (STableRow& row : rows) {
    const float height = row.rectangle.GetHeight();
    if (!table.pages.back().rows.empty() && table.pages.back().rectangle.GetHeight() + height > limit)
      table.pages.push_back(empty);
    STablePage& page = table.pages.back();
    page.rectangle = {0, 0, width, page.rectangle.GetHeight() + height};
    page.rows.push_back(std::move(row));
  }
  if (IsUnlimited(table.properties.size)) table.properties.size = {width, table.pages.back().rectangle.GetHeight()};
}

void CPDF3DHelper::PositionRows(STable& table) {
  for (STablePage& page : table.pages) {
    float y = table.properties.size.GetY() - page.header.rectangle.GetHeight();
    page.header.rectangle = page.header.rectangle.MoveTo(0, y);
    PositionCells(table, page.header);
    for (STableRow& row : page.rows) {
      y -= row.rectangle.GetHeight();
      row.rectangle = row.rectangle.MoveTo(0, y);
      PositionCells(table, row);
    }
  }
}

void CPDF3DHelper::PositionCells(const STable& table, STableRow& row) {
  float x = 0;
  for (size_t i = 0; i < row.cells.size(); ++i) {
    STableCell& cell = row.cells[i];
    const float border = cell.properties.borderWidth;
    const float left = cell.properties.padding.GetLeft() + border;
    cell.rectangle = cell.rectangle.MoveTo(x, 0);
    x += table.properties.columnWidths[i];

    float y = row.rectangle.GetHeight() - cell.properties.padding.GetTop() - border -
              GetDrop(cell.properties.alignment, row.rectangle.GetHeight(), cell.rectangle.GetHeight());
    for (STextBox& text : cell.texts) {
      CRectangle& rectangle = text.blocks[0].rectangle;
      y -= rectangle.GetHeight();
      rectangle = rectangle.MoveTo(left, y);
    }
    if (cell.image) {
      y -= cell.image->rectangle.GetHeight();
      cell.image->rectangle = cell.image->rectangle.MoveTo(left, y);
    }
  }
}

bool CPDF3DHelper::DrawTable(CContent& content, const STable& table, size_t index, CVector2 position) {
  if (index >= table.pages.size()) return false;
  const STablePage& page = table.pages[index];
  const CVector2 size = table.properties.size;
  const bool isCut = page.rectangle.GetHeight() > size.GetY();
  if (isCut) content.SaveState().Rectangle(position.GetX(), position.GetY(), size.GetX(), size.GetY()).Clip();
  bool isDrawn = DrawRow(content, page.header, position.Add(page.header.rectangle.GetLowerLeft()));
  for (const STableRow& row : page.rows)
    isDrawn = isDrawn && DrawRow(content, row, position.Add(row.rectangle.GetLowerLeft()));
  if (isCut) content.RestoreState();
  return isDrawn;
}

bool CPDF3DHelper::DrawRow(CContent& content, const STableRow& row, CVector2 position) {
  for (const STableCell& cell : row.cells) {
    const CVector2 origin = position.Add(cell.rectangle.GetLowerLeft());
    const float width = cell.rectangle.GetWidth(), height = row.rectangle.GetHeight();
    if (cell.properties.fill) FillBox(content, origin, width, height, cell.properties.fillColour);
    if (cell.properties.borderWidth > 0)
      content.SaveState()
          .Translate(origin.GetX(), origin.GetY())
          .SetLineWidth(cell.properties.borderWidth)
          .SetStrokeColor(cell.properties.borderColour)
          .BeginPath()
          .Rectangle(0, 0, width, height)
          .Stroke()
          .EndPath()
          .RestoreState();
    for (const STextBox& text : cell.texts)
      if (!DrawTextBox(content, text, 0, origin)) return false;
    if (cell.image) DrawImageBox(content, *cell.image, origin);
  }
  return true;
}

// Conversions

CColor3 CPDF3DHelper::ToColor(KvColorRGBA colour) {
  const auto channel = [&](int shift) { return static_cast<float>((colour.value >> shift) & 255) / 255; };
  return {channel(16), channel(8), channel(0)};
}

std::string CPDF3DHelper::ToAscii(const QString& text) {
  std::string ascii;
  for (const QChar c : text) ascii += c.unicode() >= 32 && c.unicode() <= 127 ? static_cast<char>(c.unicode()) : '?';
  return ascii;
}

}  // namespace vns
