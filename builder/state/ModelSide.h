#pragma once

#include <QString>
#include <cstdint>

/// The ear that a model is made for. The values are stored.
enum class EModelSide : uint32_t { Unknown, Left, Right };

/// "Unknown", "Left" or "Right"; "<Invalid>" for any other value.
QString GetModelSideText(EModelSide);
/// The side that `CFileTitleMatcher` found: "left", "right" or none.
EModelSide GetModelSideOfTitle(const QString& side);
