#include "builder/reactivemfc/ProductVersion.h"

#include "foundation/base/ApplicationSettings.h"
#include "foundation/base/Exception.h"
#include "foundation/base/Text.h"

namespace ReactiveMFC {

const Settings::SProductInformation& GetProduct() {
  const auto settings = Settings::GetApplicationSettings();
  if (!settings) throw CbException("The program has not told its name and version yet.");
  return settings->GetProductInformation();
}

QString FormatProductVersion(const Settings::SProductInformation& product) {
  if (product.stage == Settings::EReleaseStage::Release) return product.version.toString();
  const qsizetype build = product.preRelease.lastIndexOf('_');
  if (build < 0) throw CbException("The version \"" + product.preRelease + "\" has no build number.");
  return Text("%s %s %d", product.version.toString(),
              product.stage == Settings::EReleaseStage::Alpha ? "Alpha" : "Beta",
              ParseLeadingInt(QStringView(product.preRelease).mid(build + 1)));
}

QString GetProductVersionString() {
  static const QString text = FormatProductVersion(GetProduct());
  return text;
}

QString GetProductTitle() {
  static const QString text = GetProduct().name + " " + GetProductVersionString();
  return text;
}

}  // namespace ReactiveMFC
