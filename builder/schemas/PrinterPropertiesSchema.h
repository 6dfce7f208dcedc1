#pragma once

#include "builder/schemas/SettingsSchema.h"

namespace VNB::PrinterProperties {
inline constexpr QStringView GroupKey = u"VNB.PrinterProperties";

namespace BuildVolume {
inline constexpr QStringView GroupKey = u"VNB.PrinterProperties.BuildVolume";
inline constexpr CPropletKey<QString> Contour{u"VNB.PrinterProperties.BuildVolume.Contour"};
namespace ContourOptions {
inline constexpr QLatin1String Rectangle("Rectangle"), Ellipse("Ellipse");
}
inline constexpr CPropletKey<float> Width{u"VNB.PrinterProperties.BuildVolume.Width"};
inline constexpr CPropletKey<float> Depth{u"VNB.PrinterProperties.BuildVolume.Depth"};
inline constexpr CPropletKey<float> Height{u"VNB.PrinterProperties.BuildVolume.Height"};
}  // namespace BuildVolume

namespace Export {
inline constexpr QStringView GroupKey = u"VNB.PrinterProperties.Export";
inline constexpr CPropletKey<bool> SplitComponents{u"VNB.PrinterProperties.Export.SplitComponents"};
inline constexpr CPropletKey<QString> PositionOfOrigin{u"VNB.PrinterProperties.Export.PositionOfOrigin"};
namespace PositionOfOriginOptions {
inline constexpr QLatin1String Corner("Corner"), Center("Center");
}
}  // namespace Export
}  // namespace VNB::PrinterProperties

/// Build volume and export of a printer.
class CPrinterPropertiesSchema : public CSettingsSchema {
 public:
  CPrinterPropertiesSchema();
};
