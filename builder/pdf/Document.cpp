#include "builder/pdf/Document.h"

#include <QUuid>
#include <array>
#include <cstdio>

#include "foundation/base/FileSystem.h"

namespace PDF3D {
namespace {

template <class TObjects>
std::shared_ptr<CArrayObject> MakeReferences(const TObjects& objects) {
  auto references = std::make_shared<CArrayObject>();
  for (const auto& object : objects) references->Add(std::make_shared<CIndirectReference>(*object));
  return references;
}

template <class TObjects>
void WriteAll(const TObjects& objects, CWriter& writer) {
  for (const auto& object : objects) object->Write(writer);
}

std::shared_ptr<CNameObject> Name(const char* name) { return std::make_shared<CNameObject>(name); }
std::shared_ptr<CIntegerObject> Integer(size_t value) {
  return std::make_shared<CIntegerObject>(static_cast<uint32_t>(value));
}

CRectangle GetMediaBox(EPageType type) {
  constexpr float c_width210 = 595.2756f, c_width279 = 790.86615f, c_height297 = 841.88983f;
  switch (type) {
    case EPageType::A4Portrait:
      return {0, 0, c_width210, c_height297};
    case EPageType::A4Landscape:
      return {0, 0, c_height297, c_width210};
    case EPageType::Portrait279x297:
      return {0, 0, c_width279, c_height297};
    case EPageType::Landscape297x279:
      return {0, 0, c_height297, c_width279};
  }
  return {};
}

}  // namespace

void CFont::WriteBody(CWriter& writer) {
  CDictionaryObject dictionary;
  dictionary.Set("Type", Name("Font"));
  dictionary.Set("Subtype", Name("Type1"));
  dictionary.Set("BaseFont", std::make_shared<CNameObject>(baseFont_));
  dictionary.Set("Encoding", Name("WinAnsiEncoding"));
  dictionary.Write(writer);
}

void CXObject::WriteBody(CWriter& writer) {
  CStreamObject stream;
  stream.Set("Type", Name("XObject"));
  FillStream(stream);
  stream.Write(writer);
}

void CImage::SetData(uint32_t width, uint32_t height, QByteArray samples) {
  width_ = width;
  height_ = height;
  samples_ = std::move(samples);
}

void CImage::FillStream(CStreamObject& stream) {
  stream.Set("Subtype", Name("Image"));
  stream.Set("Width", Integer(width_));
  stream.Set("Height", Integer(height_));
  stream.Set("ColorSpace", Name("DeviceRGB"));
  stream.Set("BitsPerComponent", Integer(8));
  stream.SetData(samples_);
}

void CResources::bind(Bindings& bindings, const std::string& name, std::shared_ptr<CIndirectObject> object) {
  for (auto& [bound, target] : bindings)
    if (bound == name) {
      target = std::move(object);
      return;
    }
  bindings.emplace_back(name, std::move(object));
}

void CResources::WriteBody(CWriter& writer) {
  CDictionaryObject dictionary;
  for (const auto& [key, bindings] : {std::pair{"Font", &fonts_}, std::pair{"XObject", &xObjects_}}) {
    auto names = std::make_shared<CDictionaryObject>();
    for (const auto& [name, object] : *bindings) names->Set(name, std::make_shared<CIndirectReference>(*object));
    dictionary.Set(key, std::move(names));
  }
  dictionary.Write(writer);
}

void CAnnotations::WriteChildren(CWriter& writer) { WriteAll(annotations_, writer); }
void CAnnotations::WriteBody(CWriter& writer) { MakeReferences(annotations_)->Write(writer); }

void CInteractiveForm::WriteChildren(CWriter& writer) { WriteAll(fields_, writer); }
void CInteractiveForm::WriteBody(CWriter& writer) {
  CDictionaryObject dictionary;
  dictionary.Set("Fields", MakeReferences(fields_));
  dictionary.Write(writer);
}

CPage::CPage(const CPages& parent, EPageType type) : parent_(parent), mediaBox_(GetMediaBox(type)) {}

std::shared_ptr<CContent> CPage::AddContent() { return contents_.emplace_back(std::make_shared<CContent>()); }

void CPage::WriteChildren(CWriter& writer) {
  resources_.Write(writer);
  annotations_.Write(writer);
  WriteAll(contents_, writer);
}

void CPage::WriteBody(CWriter& writer) {
  CDictionaryObject dictionary;
  dictionary.Set("Type", Name("Page"));
  dictionary.Set("Parent", std::make_shared<CIndirectReference>(parent_));
  dictionary.Set("Resources", std::make_shared<CIndirectReference>(resources_));
  dictionary.Set("Annots", std::make_shared<CIndirectReference>(annotations_));
  dictionary.Set("MediaBox", mediaBox_.ToArray());
  dictionary.Set("Contents", MakeReferences(contents_));
  dictionary.Write(writer);
}

std::shared_ptr<CPage> CPages::AddPage(EPageType type) {
  return pages_.emplace_back(std::make_shared<CPage>(*this, type));
}

void CPages::WriteChildren(CWriter& writer) { WriteAll(pages_, writer); }

void CPages::WriteBody(CWriter& writer) {
  CDictionaryObject dictionary;
  dictionary.Set("Type", Name("Pages"));
  dictionary.Set("Kids", MakeReferences(pages_));
  dictionary.Set("Count", Integer(pages_.size()));
  dictionary.Write(writer);
}

std::shared_ptr<CFont> CCatalog::CreateFont(const std::string& baseFont) {
  return fonts_.emplace_back(std::make_shared<CFont>(baseFont));
}

std::shared_ptr<CImage> CCatalog::CreateImage(uint32_t width, uint32_t height, QByteArray samples) {
  images_.push_back(std::make_shared<CImage>());
  images_.back()->SetData(width, height, std::move(samples));
  return images_.back();
}

void CCatalog::WriteChildren(CWriter& writer) {
  WriteAll(fonts_, writer);
  WriteAll(images_, writer);
  pages_.Write(writer);
  if (openAction_) openAction_->Write(writer);
  form_.Write(writer);
}

void CCatalog::WriteBody(CWriter& writer) {
  CDictionaryObject dictionary;
  dictionary.Set("Type", Name("Catalog"));
  dictionary.Set("Pages", std::make_shared<CIndirectReference>(pages_));
  if (openAction_) dictionary.Set("OpenAction", std::make_shared<CIndirectReference>(*openAction_));
  dictionary.Set("AcroForm", std::make_shared<CIndirectReference>(form_));
  dictionary.Write(writer);
}

QByteArray CDocument::CreateID() {
  const QUuid id = QUuid::createUuid();
  return {reinterpret_cast<const char*>(&id), sizeof id};
}

void CDocument::Write(CWriter& writer) {
  // The second line tells whoever transfers the file that it is binary.
  writer.Write("%PDF-1.7\n%\xE2\xE3\xCF\xD3\n");
  catalog_.Write(writer);

  const uint32_t startOfTable = writer.GetOffset();
  const auto& offsets = writer.GetOffsets();
  writer.Write("xref\n0 " + std::to_string(offsets.size()) + "\n");
  for (const auto& [number, offset] : offsets) {
    std::array<char, 32> entry;
    const bool isFree = number == 0;
    std::snprintf(entry.data(), entry.size(), "%010u %05u %c\r\n", offset, isFree ? 65535u : 0u, isFree ? 'f' : 'n');
    writer.Write(entry.data());
  }

  const auto id = std::make_shared<CStringObject>(CreateID());
  auto ids = std::make_shared<CArrayObject>();
  ids->Add(id);
  ids->Add(id);
  CDictionaryObject trailer;
  trailer.Set("Size", Integer(offsets.size()));
  trailer.Set("Root", std::make_shared<CIndirectReference>(catalog_));
  trailer.Set("ID", std::move(ids));
  writer.Write("trailer\n");
  trailer.Write(writer);
  writer.Write("\nstartxref\n" + std::to_string(startOfTable) + "\n%%EOF\n");
}

void CDocument::Save(const QString& path) {
  CWriter writer;
  Write(writer);
  KvFileSystem::ReplaceFile(path, writer.GetBytes());
}

}  // namespace PDF3D
