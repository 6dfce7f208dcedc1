// Writes a page with a text, a table, a picture and a barcode.
//
//     write_pdf FILE.pdf [PICTURE]

#include <QCoreApplication>
#include <QImage>
#include <QPainter>
#include <cstdio>

#include "builder/pdf/PDF3DHelper.h"
#include "foundation/base/Barcode.h"

using vns::CPDF3DHelper;

namespace {

QImage MakePicture() {
  QImage picture(320, 200, QImage::Format_RGB32);
  picture.fill(Qt::white);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setBrush(QColor(0, 120, 215));
  painter.drawEllipse(40, 30, 110, 140);
  painter.setBrush(QColor(240, 180, 60));
  painter.drawEllipse(170, 30, 110, 140);
  return picture;
}

}  // namespace

int main(int argc, char* argv[]) {
  const QCoreApplication application(argc, argv);
  if (argc < 2) {
    std::fprintf(stderr, "write_pdf FILE.pdf [PICTURE]\n");
    return 2;
  }
  const QImage picture = argc > 2 ? QImage(QString::fromLocal8Bit(argv[2])) : MakePicture();
  if (picture.isNull()) {
    std::fprintf(stderr, "%s is no picture that can be read.\n", argv[2]);
    return 1;
  }

  PDF3D::CDocument document;
  const auto page = document.GetCatalog().GetPages().AddPage(PDF3D::EPageType::A4Portrait);
  for (const char* name : {"Helvetica", "Helvetica-Bold"})
    page->GetResources().SetFont(name, document.GetCatalog().CreateFont(name));
  page->GetResources().SetXObject("Picture", CPDF3DHelper::CreateImage(document, picture));
  page->GetResources().SetXObject("Barcode", CPDF3DHelper::CreateImage(document, MakeBarcode("4711L")));
  const auto content = page->AddContent();

  auto title = CPDF3DHelper::CreateTextBox(
      {.font = {"Helvetica-Bold", 20}, .alignment = CPDF3DHelper::MiddleLeft, .size = {535, 30}});
  CPDF3DHelper::LayoutTextBox(title, "Gehörschutz für Åsa (links)");
  CPDF3DHelper::DrawTextBox(*content, title, 0, {30, 780});

  const QSizeF size = QSizeF(picture.size()).scaled(535, 170, Qt::KeepAspectRatio);
  auto image =
      CPDF3DHelper::CreateImageBox({.size = {static_cast<float>(size.width()), static_cast<float>(size.height())}});
  CPDF3DHelper::PlaceImage(image, "Picture");
  CPDF3DHelper::DrawImageBox(*content, image, {30, 600});

  const CPDF3DHelper::STextConfiguration text{.font = {"Helvetica", 10}, .alignment = CPDF3DHelper::TopLeft};
  const CPDF3DHelper::STableCellConfiguration cell{.padding = {4, 4, 4, 4}, .borderWidth = 0.5f};
  auto table = CPDF3DHelper::CreateTable({.size = {535, 200}, .columnWidths = {135, 400}});
  const auto row = [&](const char* caption, const char* value) {
    return std::vector<CPDF3DHelper::STableCellContent>{{{{caption, text}}, {}, cell}, {{{value, text}}, {}, cell}};
  };
  std::vector rows{row("Printer", "Asiga/MAX"), row("Material", "Clear, Shore 60"),
                   row("Remark",
                       "A long remark is broken into as many lines as the column needs; the row grows with it, "
                       "and so does the border around its cells.")};
  // Scanners need blank paper beside the bars.
  rows.push_back({{{{"Barcode", text}}, {}, cell},
                  {{}, CPDF3DHelper::SImageContent{"Barcode", {.padding = {24, 0, 220, 0}, .size = {400, 30}}}, cell}});
  CPDF3DHelper::LayoutTable(table, {}, rows);
  CPDF3DHelper::DrawTable(*content, table, 0, {30, 380});

  try {
    document.Save(QString::fromLocal8Bit(argv[1]));
  } catch (const std::exception& failure) {
    std::fprintf(stderr, "%s could not be written: %s\n", argv[1], failure.what());
    return 1;
  }
}
