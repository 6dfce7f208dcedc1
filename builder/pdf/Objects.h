#pragma once

#include <QByteArray>
#include <QString>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

/// Writes PDF files from objects built in memory.
///
/// A document owns a catalog, which owns fonts, images and pages; a page owns content streams, to which one draws:
///
///     PDF3D::CDocument document;
///     auto font = document.GetCatalog().CreateFont("Helvetica");
///     auto page = document.GetCatalog().GetPages().AddPage(PDF3D::EPageType::A4Portrait);
///     page->GetResources().SetFont("Helvetica", font);
///     page->AddContent()->SetFont("Helvetica", 12).BeginText().MoveText(30, 800).ShowText("Hello").EndText();
///     document.Save("hello.pdf");
///
/// Lengths are points, the origin is the page's lower-left corner. Numbers never depend on the locale.
namespace PDF3D {

class CIndirectObject;

/// The bytes of one file, with the places at which its numbered objects begin.
class CWriter {
 public:
  void Write(std::string_view text) { bytes_.append(text.data(), static_cast<qsizetype>(text.size())); }
  void WriteBytes(const QByteArray& bytes) { bytes_.append(bytes); }
  uint32_t GetOffset() const { return static_cast<uint32_t>(bytes_.size()); }

  /// Gives the next number to an object that has none yet.
  void AssignNumber(CIndirectObject& object);
  /// The object with this number begins here.
  void MarkOffset(uint32_t number) { offsets_[number] = GetOffset(); }

  /// Places by number; entry 0 is the head of the list of free objects.
  const std::map<uint32_t, uint32_t>& GetOffsets() const { return offsets_; }
  const QByteArray& GetBytes() const { return bytes_; }

 private:
  QByteArray bytes_;
  std::map<uint32_t, uint32_t> offsets_{{0, 0}};
  int32_t counter_ = 0;
};

class IWritable {
 public:
  virtual ~IWritable() = default;
  virtual void Write(CWriter& writer) = 0;
};

/// Anything that can be a value in a file.
class IObject : public IWritable {};

class CRealObject : public IObject {
 public:
  explicit CRealObject(float value) : value_(value) {}
  /// At most six decimals, without trailing zeros: "2.5", "100", "0".
  std::string ToString() const;
  void Write(CWriter& writer) override { writer.Write(ToString()); }

 private:
  float value_;
};

class CIntegerObject : public IObject {
 public:
  explicit CIntegerObject(uint32_t value) : value_(value) {}
  std::string ToString() const { return std::to_string(value_); }
  void Write(CWriter& writer) override { writer.Write(ToString()); }

 private:
  uint32_t value_;
};

/// A name of regular characters, made without its slash.
class CNameObject : public IObject {
 public:
  explicit CNameObject(std::string name) : name_(std::move(name)) {}
  std::string ToString() const { return "/" + name_; }
  void Write(CWriter& writer) override { writer.Write(ToString()); }

 private:
  std::string name_;
};

class CStringObject : public IObject {
 public:
  /// A literal string in WinAnsi code; characters without a code become a bullet.
  explicit CStringObject(const QString& text);
  /// A hexadecimal string.
  explicit CStringObject(const QByteArray& bytes);
  const std::string& ToString() const { return text_; }
  void Write(CWriter& writer) override { writer.Write(text_); }

 private:
  std::string text_;
};

class CArrayObject : public IObject {
 public:
  void Add(std::shared_ptr<IObject> object) { elements_.push_back(std::move(object)); }
  void Write(CWriter& writer) override;

 private:
  std::vector<std::shared_ptr<IObject>> elements_;
};

/// Written in the order in which the keys came; setting a key again replaces its value in place.
class CDictionaryObject : public IObject {
 public:
  void Set(const std::string& key, std::shared_ptr<IObject> value);
  void Write(CWriter& writer) override;

 private:
  std::vector<std::pair<std::string, std::shared_ptr<IObject>>> entries_;
};

/// A dictionary with data, which is always compressed.
class CStreamObject : public CDictionaryObject {
 public:
  void SetData(QByteArray data) { data_ = std::move(data); }
  /// Throws `CbException` when the data cannot be compressed.
  void Write(CWriter& writer) override;

 private:
  QByteArray data_;
};

/// An object that stands in the file under a number, so that others can refer to it.
class CIndirectObject : public IObject {
 public:
  int32_t GetNumber() const { return number_; }
  void SetNumber(int32_t number) { number_ = number; }
  /// Numbers the object, writes those it refers to, then itself.
  void Write(CWriter& writer) final;

 protected:
  virtual void WriteChildren(CWriter&) {}
  virtual void WriteBody(CWriter& writer) = 0;

 private:
  int32_t number_ = -1;
};

class CIndirectReference : public IObject {
 public:
  explicit CIndirectReference(const CIndirectObject& target) : number_(static_cast<uint32_t>(target.GetNumber())) {}
  void Write(CWriter& writer) override { writer.Write(std::to_string(number_) + " 0 R"); }

 private:
  uint32_t number_;
};

class CVector2 {
 public:
  constexpr CVector2() = default;
  constexpr CVector2(float x, float y) : x_(x), y_(y) {}
  constexpr float GetX() const { return x_; }
  constexpr float GetY() const { return y_; }
  constexpr CVector2 Add(CVector2 other) const { return Offset(other.x_, other.y_); }
  constexpr CVector2 Offset(float dx, float dy) const { return {x_ + dx, y_ + dy}; }

 private:
  float x_ = 0, y_ = 0;
};

class CRectangle {
 public:
  constexpr CRectangle() = default;
  constexpr CRectangle(float left, float bottom, float right, float top)
      : left_(left), bottom_(bottom), right_(right), top_(top) {}
  constexpr float GetLeft() const { return left_; }
  constexpr float GetBottom() const { return bottom_; }
  constexpr float GetRight() const { return right_; }
  constexpr float GetTop() const { return top_; }
  constexpr float GetWidth() const { return right_ - left_; }
  constexpr float GetHeight() const { return top_ - bottom_; }
  constexpr CVector2 GetLowerLeft() const { return {left_, bottom_}; }
  constexpr CVector2 GetLowerRight() const { return {right_, bottom_}; }
  /// The same size with its lower-left corner at (x, y).
  constexpr CRectangle MoveTo(float x, float y) const { return {x, y, x + GetWidth(), y + GetHeight()}; }
  constexpr CRectangle Offset(float dx, float dy) const { return {left_ + dx, bottom_ + dy, right_ + dx, top_ + dy}; }
  std::shared_ptr<CArrayObject> ToArray() const;

 private:
  float left_ = 0, bottom_ = 0, right_ = 0, top_ = 0;
};

/// Red, green and blue from 0 to 1.
class CColor3 {
 public:
  constexpr CColor3() = default;
  constexpr CColor3(float red, float green, float blue) : red_(red), green_(green), blue_(blue) {}
  constexpr float GetRed() const { return red_; }
  constexpr float GetGreen() const { return green_; }
  constexpr float GetBlue() const { return blue_; }

 private:
  float red_ = 0, green_ = 0, blue_ = 0;
};

}  // namespace PDF3D
