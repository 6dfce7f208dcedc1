#include "foundation/graphics/ImageFile.h"

#include <QFileDevice>
#include <QImage>

#include "foundation/base/Exception.h"
#include "foundation/base/FileSystem.h"

namespace Graphics {
namespace {

const char* GetFormatName(EImageFileFormat format) {
  switch (format) {
    case EImageFileFormat::Bmp:
      return "BMP";
    case EImageFileFormat::Jpeg:
      return "JPEG";
    case EImageFileFormat::Png:
      return "PNG";
  }
  throw CbExceptionPreconditionViolation("There is no such format for pictures.");
}

}  // namespace

void SaveImage(const QImage& image, const QString& path, EImageFileFormat format) {
  KvFileSystem::ReplaceFile(path, [&](QFileDevice& file) {
    if (!image.save(&file, GetFormatName(format)))
      throw CbException("The picture could not be written to " + path + ".");
  });
}

}  // namespace Graphics
