#pragma once

#include <limits>
#include <optional>

#include "builder/pdf/Document.h"

class QImage;
struct KvColorRGBA;

namespace vns {

/// Puts texts, images and tables into boxes on a page.
///
/// Each kind of box is laid out first, when its height becomes known, and then drawn with its lower-left corner at a
/// place of the page. Layout and drawing answer false when something does not fit; such a box is not to be drawn.
/// Fonts and images go by the names that the page's resources give them.
class CPDF3DHelper {
 public:
  /// As high as its contents.
  static constexpr float c_unlimited = std::numeric_limits<float>::max();

  /// 3 × (top, middle, bottom) + (left, centre, right)
  enum EAlignment {
    TopLeft,
    TopCenter,
    TopRight,
    MiddleLeft,
    MiddleCenter,
    MiddleRight,
    BottomLeft,
    BottomCenter,
    BottomRight,
  };

  struct SFont {
    std::string name;
    float size = 10;
  };

  struct STextConfiguration {
    SFont font;
    float lineSpacing = 1.2f;               // between the lines of an unlimited box
    PDF3D::CRectangle padding{1, 1, 1, 1};  // insets at the left, bottom, right and top
    EAlignment alignment = MiddleCenter;
    PDF3D::CVector2 size{1, c_unlimited};
    PDF3D::CColor3 textColour{0, 0, 0};
    bool fill = false;
    PDF3D::CColor3 fillColour{1, 1, 1};
  };
  struct STextLine {
    QString text;
    PDF3D::CRectangle rectangle;
  };
  struct STextBlock {
    std::vector<STextLine> lines;
    PDF3D::CRectangle rectangle;
  };
  /// A text that is higher than its box continues in further blocks.
  struct STextBox {
    STextConfiguration properties;
    std::vector<STextBlock> blocks;
  };

  static STextBox CreateTextBox(const STextConfiguration& configuration) { return {configuration, {}}; }
  /// The width of the text as one line.
  static float MeasureText(const SFont& font, QStringView text);
  /// Breaks the text between characters where the width runs out. False when not even one character fits.
  static bool LayoutTextBox(STextBox& box, const QString& text);
  static PDF3D::CRectangle GetTextBoxRectangle(const STextBox& box);
  static bool DrawTextBox(PDF3D::CContent& content, const STextBox& box, size_t block, PDF3D::CVector2 position);

  struct SImageConfiguration {
    PDF3D::CRectangle padding;
    PDF3D::CVector2 size{1, c_unlimited};  // with the padding; the image is stretched into the rest
  };
  struct SImageBox {
    SImageConfiguration properties;
    std::string name;
    PDF3D::CRectangle rectangle;
  };

  struct SImageData {
    uint32_t width = 0, height = 0;
    QByteArray samples;  // red, green and blue, row after row from the top
  };

  static SImageBox CreateImageBox(const SImageConfiguration& configuration) { return {configuration, {}, {}}; }
  static bool PlaceImage(SImageBox& box, const std::string& name);
  static PDF3D::CRectangle GetImageBoxRectangle(const SImageBox& box) { return box.rectangle; }
  static void DrawImageBox(PDF3D::CContent& content, const SImageBox& box, PDF3D::CVector2 position);

  struct STableConfiguration {
    PDF3D::CVector2 size{1, c_unlimited};
    std::vector<float> columnWidths;
  };
  struct STableCellConfiguration {
    PDF3D::CRectangle padding;
    EAlignment alignment = MiddleLeft;  // contents fill the cell's width, so only the row counts
    bool fill = false;
    PDF3D::CColor3 fillColour{1, 1, 1};
    float borderWidth = 0;
    PDF3D::CColor3 borderColour{0, 0, 0};
  };
  struct STextContent {
    QString text;
    STextConfiguration configuration;
  };
  struct SImageContent {
    std::string name;
    SImageConfiguration configuration;  // its size gives the proportions
  };
  /// Texts from the top, then the image.
  struct STableCellContent {
    std::vector<STextContent> texts;
    std::optional<SImageContent> image;
    STableCellConfiguration configuration;
  };
  struct STableCell {
    std::vector<STextBox> texts;
    std::optional<SImageBox> image;
    PDF3D::CRectangle rectangle;
    STableCellConfiguration properties;
  };
  struct STableRow {
    std::vector<STableCell> cells;
    PDF3D::CRectangle rectangle;
  };
  struct STablePage {
    STableRow header;
    std::vector<STableRow> rows;
    PDF3D::CRectangle rectangle;
  };
  struct STable {
    STableConfiguration properties;
    std::vector<STablePage> pages;
  };

  static STable CreateTable(const STableConfiguration& configuration) { return {configuration, {}}; }
  /// Each page repeats the header, which may be empty, and takes at least one row.
  static bool LayoutTable(STable& table, const std::vector<STableCellContent>& header,
                          const std::vector<std::vector<STableCellContent>>& rows);
  /// A row that is higher than the whole table is cut at the table's lower edge.
  static bool DrawTable(PDF3D::CContent& content, const STable& table, size_t page, PDF3D::CVector2 position);

  /// Where the picture is transparent, white paper shows.
  static SImageData ConvertBitmap(const QImage& picture);
  /// The picture as an image of the document.
  static std::shared_ptr<PDF3D::CImage> CreateImage(PDF3D::CDocument& document, const QImage& picture);
  static PDF3D::CColor3 ToColor(KvColorRGBA colour);
  /// Characters outside of ASCII become "?".
  static std::string ToAscii(const QString& text);

 private:
  static bool BreakLines(STextBox& box, const QString& text);
  static void SplitBlocks(STextBox& box);
  static void AlignLines(STextBox& box);

  static bool BuildRow(const STable& table, const std::vector<STableCellContent>& contents, STableRow& row);
  static void PaginateTable(STable& table, const STableRow& header, std::vector<STableRow> rows);
  static void PositionRows(STable& table);
  static void PositionCells(const STable& table, STableRow& row);
  static bool DrawRow(PDF3D::CContent& content, const STableRow& row, PDF3D::CVector2 position);
};

}  // namespace vns

using vns::CPDF3DHelper;
