#pragma once

#include "builder/pdf/Content.h"

class QImage;

namespace PDF3D {

class CPages;

/// One of the standard fonts that every reader brings along, in WinAnsi code.
class CFont : public CIndirectObject {
 public:
  explicit CFont(std::string baseFont) : baseFont_(std::move(baseFont)) {}

 protected:
  void WriteBody(CWriter& writer) override;

 private:
  std::string baseFont_;
};

/// What content streams can paint by name.
class CXObject : public CIndirectObject {
 protected:
  virtual void FillStream(CStreamObject& stream) = 0;
  void WriteBody(CWriter& writer) override;
};

/// A picture of red, green and blue bytes, row after row from the top.
class CImage : public CXObject {
 public:
  void SetData(uint32_t width, uint32_t height, QByteArray samples);

 protected:
  void FillStream(CStreamObject& stream) override;

 private:
  uint32_t width_ = 0, height_ = 0;
  QByteArray samples_;
};

/// The fonts and images that a page's contents use, by name.
class CResources : public CIndirectObject {
 public:
  void SetFont(const std::string& name, std::shared_ptr<CFont> font) { bind(fonts_, name, std::move(font)); }
  void SetXObject(const std::string& name, std::shared_ptr<CXObject> object) {
    bind(xObjects_, name, std::move(object));
  }

 protected:
  void WriteBody(CWriter& writer) override;

 private:
  using Bindings = std::vector<std::pair<std::string, std::shared_ptr<CIndirectObject>>>;
  static void bind(Bindings& bindings, const std::string& name, std::shared_ptr<CIndirectObject> object);

  Bindings fonts_, xObjects_;
};

/// Objects that the file lists in one place: a page's annotations, a form's fields.
class CAnnotations : public CIndirectObject {
 public:
  void Add(std::shared_ptr<CIndirectObject> annotation) { annotations_.push_back(std::move(annotation)); }

 protected:
  void WriteChildren(CWriter& writer) override;
  void WriteBody(CWriter& writer) override;

 private:
  std::vector<std::shared_ptr<CIndirectObject>> annotations_;
};

class CInteractiveForm : public CIndirectObject {
 public:
  void Add(std::shared_ptr<CIndirectObject> field) { fields_.push_back(std::move(field)); }

 protected:
  void WriteChildren(CWriter& writer) override;
  void WriteBody(CWriter& writer) override;

 private:
  std::vector<std::shared_ptr<CIndirectObject>> fields_;
};

enum class EPageType { A4Portrait, A4Landscape, Portrait279x297, Landscape297x279 };

class CPage : public CIndirectObject {
 public:
  CPage(const CPages& parent, EPageType type);
  CResources& GetResources() { return resources_; }
  CAnnotations& GetAnnotations() { return annotations_; }
  /// A new layer above what the page shows already.
  std::shared_ptr<CContent> AddContent();

 protected:
  void WriteChildren(CWriter& writer) override;
  void WriteBody(CWriter& writer) override;

 private:
  const CPages& parent_;
  CResources resources_;
  CAnnotations annotations_;
  CRectangle mediaBox_;
  std::vector<std::shared_ptr<CContent>> contents_;
};

class CPages : public CIndirectObject {
 public:
  std::shared_ptr<CPage> AddPage(EPageType type);

 protected:
  void WriteChildren(CWriter& writer) override;
  void WriteBody(CWriter& writer) override;

 private:
  std::vector<std::shared_ptr<CPage>> pages_;
};

/// The root of a document. What is made here is written, whether a page shows it or not.
class CCatalog : public CIndirectObject {
 public:
  std::shared_ptr<CFont> CreateFont(const std::string& baseFont);
  std::shared_ptr<CImage> CreateImage(uint32_t width, uint32_t height, QByteArray samples);
  CPages& GetPages() { return pages_; }
  CInteractiveForm& GetInteractiveForm() { return form_; }
  /// What a reader does when it opens the document.
  void SetOpenAction(std::shared_ptr<CIndirectObject> action) { openAction_ = std::move(action); }

 protected:
  void WriteChildren(CWriter& writer) override;
  void WriteBody(CWriter& writer) override;

 private:
  std::vector<std::shared_ptr<CFont>> fonts_;
  std::vector<std::shared_ptr<CImage>> images_;
  CPages pages_;
  std::shared_ptr<CIndirectObject> openAction_;
  CInteractiveForm form_;
};

/// One file of version 1.7. Save it when it is complete.
class CDocument : public IWritable {
 public:
  CCatalog& GetCatalog() { return catalog_; }
  void Write(CWriter& writer) override;
  /// Replaces the file when all of the new one is on the disk; else the old one stays and the reason is thrown.
  void Save(const QString& path);
  /// 16 random bytes that tell this writing from every other.
  static QByteArray CreateID();

 private:
  CCatalog catalog_;
};

}  // namespace PDF3D
