#include "builder/pdf/PDF3DHelper.h"

#include <gtest/gtest.h>

using vns::CPDF3DHelper;

namespace {

CPDF3DHelper::STextBox MakeBox(float width, float height = CPDF3DHelper::c_unlimited) {
  return {{.font = {"Helvetica", 10}, .alignment = CPDF3DHelper::TopLeft, .size = {width, height}}, {}};
}

std::vector<std::vector<QString>> GetLines(const CPDF3DHelper::STextBox& box) {
  std::vector<std::vector<QString>> blocks;
  for (const auto& block : box.blocks) {
    blocks.emplace_back();
    for (const auto& line : block.lines) blocks.back().push_back(line.text);
  }
  return blocks;
}

TEST(PdfTextBox, BreaksLines) {
  struct {
    const char* name;
    const char* text;
    float width;
    std::vector<QString> lines;
  } cases[] = {
      {"fits", "Hello", 100, {"Hello"}},
      {"empty", "", 100, {}},
      {"breaks at the width, within words", "aaaaaa", 21, {"aaa", "aaa"}},
      {"drops blanks at a break", "aaa   aaa", 21, {"aaa", "aaa"}},
      {"accents apart", "u\u0308", 100, {"\u00FC"}},
      {"line feeds", "a\n\nb\n", 100, {"a", "", "b"}},
  };
  for (const auto& [name, text, width, lines] : cases) {
    SCOPED_TRACE(name);
    auto box = MakeBox(width);
    ASSERT_TRUE(CPDF3DHelper::LayoutTextBox(box, text));
    EXPECT_EQ(GetLines(box), std::vector<std::vector<QString>>{lines});
  }
  auto narrow = MakeBox(5);
  EXPECT_FALSE(CPDF3DHelper::LayoutTextBox(narrow, "W"));
}

TEST(PdfTextBox, ContinuesInFurtherBlocks) {
  auto box = MakeBox(100, 30);  // padding 2, lines of 11.17 and 13.4
  ASSERT_TRUE(CPDF3DHelper::LayoutTextBox(box, "a\nb\nc"));
  EXPECT_EQ(GetLines(box), (std::vector<std::vector<QString>>{{"a", "b"}, {"c"}}));

  auto unlimited = MakeBox(100, 0);
  ASSERT_TRUE(CPDF3DHelper::LayoutTextBox(unlimited, "a\nb\nc"));
  EXPECT_EQ(unlimited.blocks.size(), 1u);
  EXPECT_NEAR(CPDF3DHelper::GetTextBoxRectangle(unlimited).GetHeight(), 2 + 11.17f * (1 + 2 * 1.2f), 0.01f);
}

TEST(PdfTable, PutsRowsOnPages) {
  const auto text = MakeBox(1).properties;
  const auto row = [&](const char* left, const char* right) {
    return std::vector<CPDF3DHelper::STableCellContent>{{{{left, text}}, {}, {}}, {{{right, text}}, {}, {}}};
  };
  CPDF3DHelper::STable table{{.size = {100, 30}, .columnWidths = {50, 50}}, {}};
  // The second row is higher than the table: it has a page of its own.
  ASSERT_TRUE(CPDF3DHelper::LayoutTable(table, {}, {row("a", "b"), row("a\nb\nc", "d"), row("a", "b"), row("a", "b")}));
  std::vector<size_t> rows;
  for (const auto& page : table.pages) rows.push_back(page.rows.size());
  EXPECT_EQ(rows, (std::vector<size_t>{1, 1, 2}));

  const auto& cells = table.pages[1].rows[0].cells;
  EXPECT_FLOAT_EQ(cells[1].rectangle.GetLeft(), 50);
  PDF3D::CContent content;
  EXPECT_TRUE(CPDF3DHelper::DrawTable(content, table, 1, {0, 0}));
  EXPECT_TRUE(content.GetCode().contains("W n"));
  EXPECT_FALSE(CPDF3DHelper::DrawTable(content, table, 3, {0, 0}));

  EXPECT_FALSE(CPDF3DHelper::LayoutTable(table, {}, {{}}));
}

}  // namespace
