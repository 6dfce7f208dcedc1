#pragma once

#include <QString>

namespace Settings {
struct SProductInformation;
}

namespace ReactiveMFC {

/// "6.0.4", or "6.0.4 Beta 12" before the release.
QString FormatProductVersion(const Settings::SProductInformation& product);

// Of the running program.
const Settings::SProductInformation& GetProduct();
QString GetProductVersionString();
QString GetProductTitle();  // "Vantrel Builder 6.0.4"

}  // namespace ReactiveMFC
