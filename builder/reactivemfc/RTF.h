#pragma once

#include <QString>

namespace ReactiveMFC {

/// The part of RTF that messages use: paragraphs, tabs, bold, italic, underlined, sizes, colours, any character.
/// Everything else is left out.
QString ConvertRTFToHtml(const QString& rtf);

/// Plain text with its addresses as links. Nothing in it counts as markup.
QString ConvertTextToHtml(const QString& text);

}  // namespace ReactiveMFC
