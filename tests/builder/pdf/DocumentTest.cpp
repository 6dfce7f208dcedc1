#include "builder/pdf/Document.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>
#include "foundation/base/Exception.h"

using namespace PDF3D;

namespace {

template <class TObject>
std::string GetText(TObject&& object) {
  CWriter writer;
  object.Write(writer);
  return writer.GetBytes().toStdString();
}

TEST(PdfObjects, WriteTheirValues) {
  struct {
    float value;
    const char* text;
  } reals[] = {{2.5f, "2.5"},         {100, "100"}, {0.1f, "0.1"},
               {-3.25f, "-3.25"},     {4e-7f, "0"}, {595.2756f, "595.275574"},
               {1e10f, "10000000000"}};
  for (const auto& [value, text] : reals) EXPECT_EQ(CRealObject(value).ToString(), text);

  EXPECT_EQ(CStringObject(QString("a(b)c\\d")).ToString(), "(a\\(b\\)c\\\\d)");
  EXPECT_EQ(CStringObject(QString("Gehör Ÿ € \t Ж")).ToString(), "(Geh\xF6r \x9F \x80 \x95 \x95)");
  EXPECT_EQ(CStringObject(QByteArray("\x00\xAB", 2)).ToString(), "<00ab>");

  CDictionaryObject dictionary;
  EXPECT_EQ(GetText(dictionary), "<<>>");
  dictionary.Set("A", std::make_shared<CIntegerObject>(1));
  dictionary.Set("B", std::make_shared<CArrayObject>());
  dictionary.Set("A", std::make_shared<CNameObject>("Two"));
  EXPECT_EQ(GetText(dictionary), "<< /A /Two  /B [ ] >>");

  EXPECT_EQ(
      GetText(CStreamObject()),
      std::string("<< /Length 8  /Filter /FlateDecode >>\nstream\n\x78\x9C\x03\x00\x00\x00\x00\x01\nendstream", 63));
}

TEST(PdfContent, DrawsWithOneOperatorALine) {
  CContent content;
  content.SaveState()
      .Translate(30, 30.5f)
      .SetFont("Helvetica", 8)
      .BeginText()
      .ShowText("Size (mm)")
      .EndText()
      .RestoreState();
  EXPECT_EQ(content.GetCode(), "q\n 1 0 0 1 30 30.5 cm\n /Helvetica 8 Tf\nBT\n (Size \\(mm\\)) Tj\nET\nQ\n");
}

TEST(PdfDocument, HasATableOfItsObjects) {
  CDocument document;
  document.GetCatalog().GetPages().AddPage(EPageType::A4Portrait)->AddContent();
  CWriter writer;
  document.Write(writer);
  const QByteArray bytes = writer.GetBytes();
  EXPECT_EQ(bytes.size(), 767);
  EXPECT_TRUE(bytes.endsWith("startxref\n464\n%%EOF\n"));
  EXPECT_EQ(bytes.indexOf("xref\n0 8\n0000000000 65535 f\r\n"), 464);
  for (const auto& [number, offset] : writer.GetOffsets())
    if (number > 0) {
      EXPECT_EQ(bytes.indexOf(QByteArray::number(number) + " 0 obj\n"), offset);
    }
  EXPECT_NE(CDocument::CreateID(), CDocument::CreateID());
}

TEST(PdfDocument, SaysWhetherItWasSaved) {
  QTemporaryDir folder;
  CDocument document;
  EXPECT_THROW(document.Save(folder.filePath("missing/report.pdf")), CbException);
  EXPECT_FALSE(QFile::exists(folder.filePath("missing")));
  document.Save(folder.filePath("report.pdf"));
}

}  // namespace
