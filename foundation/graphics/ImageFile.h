#pragma once

#include "foundation/graphics/Codes.h"

class QImage;
class QString;

namespace Graphics {

/// Writes the picture in that format, whatever the file's name says. An older file is replaced only by a complete new
/// one; a failure throws CbException.
void SaveImage(const QImage& image, const QString& path, EImageFileFormat format);

}  // namespace Graphics
