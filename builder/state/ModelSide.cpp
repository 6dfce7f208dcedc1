#include "builder/state/ModelSide.h"

QString GetModelSideText(EModelSide side) {
  switch (side) {
    case EModelSide::Unknown:
      return "Unknown";
    case EModelSide::Left:
      return "Left";
    case EModelSide::Right:
      return "Right";
  }
  return "<Invalid>";
}

EModelSide GetModelSideOfTitle(const QString& side) {
  if (side == "left") return EModelSide::Left;
  return side == "right" ? EModelSide::Right : EModelSide::Unknown;
}
