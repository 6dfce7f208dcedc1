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
