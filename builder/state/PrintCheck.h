#pragma once

#include <QString>
#include <QUuid>
#include <span>
#include <vector>

class CModel;
class CPlatform;

/// A reason why the print file of a platform would not print as the operator expects.
struct SPrintFault {
  enum class EKind {
    BeyondEdge,
    BelowPlatform,
    AboveHeight,
    TooSmall,  ///< for an ear piece
    IntersectsModel,
    IntersectsColumn,
    IntersectsReferenceBlock,
    IntersectsLabel,  ///< of the platform, when it blocks nesting
    Unlayered,
    Unfinished,
    NoBaseplate,  ///< on an upper layer, where only the arches are below it
    StandsOnNothing,
    StartsInAir,  ///< a lowest point without a pillar
    NoPlaceForLabel,
    NoDigitsForLabel,
    FileNotChosen,
    FileMissing,
    EmptyLayer,        ///< of a stack
    ModelFileChanged,  ///< these three come from `FindModelFileFaults`
    ModelFileGone,
    MovedButNotPrinted,
  };

  EKind kind;
  QUuid layer;
  QString subject;  ///< for the operator: "'100L'", "the baseplate of 'Layer 1'"
};

/// Slices all that would be printed, as a printer does, and finds what is wrong with it. Islands of 1 mm² and more are
/// found. The platform's computed meshes must be up to date.
std::vector<SPrintFault> FindPrintFaults(const CPlatform&);

/// As the subject of a fault. Clones have one name, so they are counted in the order in which they came: "'100L'",
/// "'100L' (clone 1)". One whose remake stands beside it is "'100L' (earlier shape)". In a stack the layer follows:
/// "'100L' on 'Layer 1'".
QString DescribeModel(const CPlatform&, const CModel&);

/// One paragraph for each kind of fault: a heading, and a line for each subject.
QString DescribePrintFaults(std::span<const SPrintFault>);
