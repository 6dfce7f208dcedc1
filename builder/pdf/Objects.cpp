#include "builder/pdf/Objects.h"

#include <zlib.h>

#include <algorithm>
#include <charconv>

#include "foundation/base/Exception.h"
#include "foundation/base/FontMetrics.h"

namespace PDF3D {

void CWriter::AssignNumber(CIndirectObject& object) {
  if (object.GetNumber() < 0) object.SetNumber(++counter_);
}

std::string CRealObject::ToString() const {
  char buffer[64];
  const auto [end, error] =
      std::to_chars(buffer, buffer + sizeof buffer, static_cast<double>(value_), std::chars_format::fixed, 6);
  std::string text(buffer, end);
  if (text.find('.') == std::string::npos) return text;
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text;
}

CStringObject::CStringObject(const QString& text) {
  text_ = "(";
  for (const QChar character : text) {
    const char code = static_cast<char>(ToWinAnsi(character.unicode()));
    if (code == '(' || code == ')' || code == '\\') text_ += '\\';
    text_ += code;
  }
  text_ += ')';
}

CStringObject::CStringObject(const QByteArray& bytes) : text_("<" + bytes.toHex().toStdString() + ">") {}

void CArrayObject::Write(CWriter& writer) {
  writer.Write("[");
  for (const auto& element : elements_) {
    writer.Write(" ");
    element->Write(writer);
  }
  writer.Write(" ]");
}

void CDictionaryObject::Set(const std::string& key, std::shared_ptr<IObject> value) {
  const auto found = std::ranges::find(entries_, key, &decltype(entries_)::value_type::first);
  if (found != entries_.end())
    found->second = std::move(value);
  else
    entries_.emplace_back(key, std::move(value));
}

void CDictionaryObject::Write(CWriter& writer) {
  writer.Write("<<");
  for (const auto& [key, value] : entries_) {
    writer.Write(" /" + key + " ");
    value->Write(writer);
    writer.Write(" ");
  }
  writer.Write(">>");
}

void CStreamObject::Write(CWriter& writer) {
  uLongf length = compressBound(static_cast<uLong>(data_.size()));
  QByteArray compressed(static_cast<qsizetype>(length), Qt::Uninitialized);
  if (compress(reinterpret_cast<Bytef*>(compressed.data()), &length, reinterpret_cast<const Bytef*>(data_.constData()),
               static_cast<uLong>(data_.size())) != Z_OK)
    throw CbException("A PDF stream could not be compressed.");
  compressed.truncate(static_cast<qsizetype>(length));

  Set("Length", std::make_shared<CIntegerObject>(static_cast<uint32_t>(length)));
  Set("Filter", std::make_shared<CNameObject>("FlateDecode"));
  CDictionaryObject::Write(writer);
  writer.Write("\nstream\n");
  writer.WriteBytes(compressed);
  writer.Write("\nendstream");
}

void CIndirectObject::Write(CWriter& writer) {
  writer.AssignNumber(*this);
  WriteChildren(writer);
  writer.MarkOffset(static_cast<uint32_t>(number_));
  writer.Write(std::to_string(number_) + " 0 obj\n");
  WriteBody(writer);
  writer.Write("\nendobj\n");
}

std::shared_ptr<CArrayObject> CRectangle::ToArray() const {
  auto array = std::make_shared<CArrayObject>();
  for (const float value : {left_, bottom_, right_, top_}) array->Add(std::make_shared<CRealObject>(value));
  return array;
}

}  // namespace PDF3D
