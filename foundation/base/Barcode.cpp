#include "foundation/base/Barcode.h"

#include <zint.h>

#include <memory>

#include "foundation/base/Exception.h"

namespace {

constexpr int c_mostCharacters = 60;

/// In modules, with the characters that start and check it.
constexpr int c_largestWidth = (1 + c_mostCharacters + 1) * 11 + 13;

}  // namespace

QImage MakeBarcode(const std::string& text) {
  const std::unique_ptr<zint_symbol, decltype(&ZBarcode_Delete)> symbol(ZBarcode_Create(), ZBarcode_Delete);
  if (!symbol) throw CbException("The barcode cannot be made: out of memory.");
  symbol->symbology = BARCODE_CODE128;
  symbol->input_mode = DATA_MODE;
  symbol->show_hrt = 0;
  symbol->whitespace_width = 0;
  symbol->scale = 2;

  const auto* source = reinterpret_cast<const unsigned char*>(text.c_str());
  if (text.empty() || ZBarcode_Encode_and_Buffer(symbol.get(), source, int(text.size()), 0) >= ZINT_ERROR) {
    throw CbException("The barcode cannot be made: " + std::string(text.empty() ? "it has no text" : symbol->errtxt));
  }
  if (symbol->width > c_largestWidth) throw CbException("The barcode cannot be made: the text is too long");
  QImage image(symbol->bitmap_width, symbol->bitmap_height, QImage::Format_ARGB32);
  const unsigned char* pixel = symbol->bitmap;  // red, green, blue in rows
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x, pixel += 3) image.setPixel(x, y, qRgb(pixel[0], pixel[1], pixel[2]));
  }
  return image;
}
