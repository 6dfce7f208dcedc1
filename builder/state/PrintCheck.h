#pragma once

#include <QString>
#include <QUuid>
#include <span>
#include <vector>

class CPlatform;

/// A reason why the print file of a platform would not print as the operator expects.
struct SPrintFault {
  enum class EKind {
    BeyondEdge,
    BelowPlatform,
    AboveHeight,
    IntersectsModel,
    IntersectsColumn,
    IntersectsReferenceBlock,
    Unlayered,
    Unfinished,
    StandsOnNothing,
    StartsInAir,  ///< a lowest point without a pillar
    FileMissing,
  };

  EKind kind;
  QUuid layer;
  QString subject;  ///< for the operator: "'100L'", "the baseplate of 'Layer 1'"
};

/// Slices all that would be printed, as a printer does, and finds what is wrong with it. Islands of 1 mm² and more are
/// found. The platform's computed meshes must be up to date.
std::vector<SPrintFault> FindPrintFaults(const CPlatform&);

/// One paragraph for each kind of fault, naming all that have it.
QString DescribePrintFaults(std::span<const SPrintFault>);
