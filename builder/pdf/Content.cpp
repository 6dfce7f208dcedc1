#include "builder/pdf/Content.h"

namespace PDF3D {

CContent& CContent::append(std::initializer_list<float> operands, std::string_view operation) {
  std::string line;
  for (const float operand : operands) line += " " + CRealObject(operand).ToString();
  line += ' ';
  line += operation;
  line += '\n';
  return AppendCode(line);
}

CContent& CContent::Ellipse(float x, float y, float radiusX, float radiusY) {
  // Control points of four Bézier curves that stay closest to a circle.
  const float kx = 0.55191505f * radiusX, ky = 0.55191505f * radiusY;
  const float left = x - radiusX, right = x + radiusX, bottom = y - radiusY, top = y + radiusY;
  return MoveTo(left, y)
      .CurveTo(left, y + ky, x - kx, top, x, top)
      .CurveTo(x + kx, top, right, y + ky, right, y)
      .CurveTo(right, y - ky, x + kx, bottom, x, bottom)
      .CurveTo(x - kx, bottom, left, y - ky, left, y)
      .append({}, "h");
}

CContent& CContent::SetFont(const std::string& name, float size) {
  return AppendCode(" " + CNameObject(name).ToString()).append({size}, "Tf");
}

CContent& CContent::ShowText(const QString& text) {
  return AppendCode(" " + CStringObject(text).ToString()).append({}, "Tj");
}

CContent& CContent::PaintXObject(const std::string& name) {
  return AppendCode(" " + CNameObject(name).ToString()).append({}, "Do");
}

void CContent::WriteBody(CWriter& writer) {
  CStreamObject stream;
  stream.SetData(code_);
  stream.Write(writer);
}

}  // namespace PDF3D
