#pragma once

#include <QStringList>

namespace ReactiveMFC {

/// How a picture is drawn, on a field of 16 by 16 units: shapes separated by ";", the last one on top.
///
/// A shape begins with the colours of its area and its line, "-" for none and "x" to cut out what is there: "pi" is
/// paper with a line of ink; "-b2" a blue line two units wide. Then come commands and coordinates: M L H V C Z as in
/// SVG, R x y width height, O x y radius, A x y radius begin angle, T height text. "@Name" draws another picture. The
/// colours stand in Icons.cpp.
///
/// Lines lie at half units, so that they fill whole pixels at 16 pixels.
QString FindPicture(const QString& name);  // empty for an unknown name
QStringList GetPictureNames();

}  // namespace ReactiveMFC
