#pragma once

#include "builder/pdf/Objects.h"

namespace PDF3D {

/// What is drawn on a page: a text of operators. Each call appends one and returns the content, so that calls can be
/// chained. Who opens a state, path or text closes it again.
class CContent : public CIndirectObject {
 public:
  CContent& AppendCode(std::string_view code) {
    code_.append(code.data(), static_cast<qsizetype>(code.size()));
    return *this;
  }
  const QByteArray& GetCode() const { return code_; }

  // Graphics state
  CContent& SaveState() { return AppendCode("q\n"); }
  CContent& RestoreState() { return AppendCode("Q\n"); }
  CContent& Translate(float x, float y) { return append({1, 0, 0, 1, x, y}, "cm"); }
  CContent& Scale(float x, float y) { return append({x, 0, 0, y, 0, 0}, "cm"); }
  CContent& SetLineWidth(float width) { return append({width}, "w"); }
  CContent& SetFillColor(CColor3 c) { return append({c.GetRed(), c.GetGreen(), c.GetBlue()}, "rg"); }
  CContent& SetStrokeColor(CColor3 c) { return append({c.GetRed(), c.GetGreen(), c.GetBlue()}, "RG"); }

  // Paths; begin and end are comments in the file, which help whoever reads it.
  CContent& BeginPath() { return AppendCode("%BP\n"); }
  CContent& EndPath() { return AppendCode("%EP\n"); }
  CContent& MoveTo(float x, float y) { return append({x, y}, "m"); }
  CContent& LineTo(float x, float y) { return append({x, y}, "l"); }
  CContent& CurveTo(float x1, float y1, float x2, float y2, float x3, float y3) {
    return append({x1, y1, x2, y2, x3, y3}, "c");
  }
  CContent& Rectangle(float x, float y, float width, float height) { return append({x, y, width, height}, "re"); }
  CContent& Ellipse(float x, float y, float radiusX, float radiusY);
  CContent& Stroke() { return append({}, "S"); }
  CContent& Fill() { return append({}, "f"); }
  /// What follows, up to `RestoreState`, is drawn within the path only.
  CContent& Clip() { return append({}, "W n"); }

  // Texts; fonts and images go by the names under which the page's resources know them.
  CContent& SetFont(const std::string& name, float size);
  CContent& BeginText() { return AppendCode("BT\n"); }
  CContent& EndText() { return AppendCode("ET\n"); }
  CContent& MoveText(float x, float y) { return append({x, y}, "Td"); }
  CContent& ShowText(const QString& text);

  /// Paints an image into the unit square.
  CContent& PaintXObject(const std::string& name);

 protected:
  void WriteBody(CWriter& writer) override;

 private:
  CContent& append(std::initializer_list<float> operands, std::string_view operation);

  QByteArray code_;
};

}  // namespace PDF3D
