#pragma once

#include <cstdint>

/// Sizes of printed text without a font, as parts of the font size. No kerning.
constexpr float c_fontAscent = 0.905f, c_fontDescent = 0.212f, c_fontLineHeight = 1.117f;

/// The code of a character in code page 1252; those without one are drawn as the bullet 0x95.
uint8_t ToWinAnsi(char32_t character);

/// How far a character moves the pen, in the unit of the font size. Codes below 32 have no width.
float GetTextAdvance(uint8_t winAnsiCode, float fontSize, bool isBold);
