#pragma once

#include <QImage>
#include <string>

/// Code 128, linear: black bars on white without text and quiet zone, 4 pixels a module. Throws CbException for the
/// empty text and for more than 60 symbol characters.
QImage MakeBarcode(const std::string& text);
