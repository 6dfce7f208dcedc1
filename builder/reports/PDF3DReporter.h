#pragma once

#include <map>
#include <span>

#include <QImage>

#include "builder/pdf/PDF3DHelper.h"
#include "builder/reports/Report3DScene.h"
#include "builder/reports/ReportStamp.h"

class CModel;
class CPreferences;
class CProgress;

/// The print-job report that lies beside the printer: for each layer a picture with numbered models, the job's data,
/// and a card with the number, id and barcode of every model.
class CPDF3DReporter {
 public:
  using Texts = std::map<QString, QString>;

  /// @param customValues by the names of placeholders; they go before the date and the platform's name
  CPDF3DReporter(const CPreferences& preferences, Texts customValues, const CPlatform& platform,
                 SReportStamp stamp = {});

  /// A picture at the top right of every page; none for an empty path. False when the file cannot be read.
  bool SetLogo(const QString& path);

  /// Throws when a layer cannot be shown or the file cannot be written; an old file stays.
  /// @return false when the operator has cancelled, which is asked after each layer; nothing is written then
  bool Write(const QString& path, const CProgress* progress = nullptr);
  /// The same in two steps, which may run on different threads: the pages are made in memory, then saved.
  bool Compose(const CProgress* progress = nullptr);
  void Save(const QString& path);

 private:
  /// What the card of a model shows.
  struct SCard {
    size_t position;  // in the layer's picture
    QString title, description;
    QImage barcode;  // null when its text is too long
    QString sortKey;
  };

  void WriteLayerPages(const CLayer& layer, CReport3DScene& scene);
  void WriteTitle();
  void WriteLogo();
  void WriteFooter();

  void WriteInfoSection(const CLayer& layer, const CReport3DScene::SPicture& picture);
  void WritePicture(const CReport3DScene::SPicture& picture);
  void writeOutline(const CReport3DScene::SPicture& picture);
  void writeLinks(const CReport3DScene::SPicture& picture);
  void writeNumbers(const CReport3DScene::SPicture& picture);
  void WriteInfoTable(const CLayer& layer);

  std::vector<SCard> makeCards(const CReport3DScene::SPicture& picture) const;
  SCard makeCard(const CModel& model, size_t position) const;
  /// Draws as many of the cards as there is room for, one at least, and returns their number.
  size_t WriteModelTable(std::span<const SCard> cards, const PDF3D::CRectangle& area);

  /// What placeholders stand for wherever the report shows text from a pattern.
  Texts getCommonValues() const;
  QString Expand(const QString& pattern, const Texts& values) const;
  void drawText(const vns::CPDF3DHelper::STextConfiguration& configuration, const QString& text,
                PDF3D::CVector2 position);
  void drawLine(PDF3D::CVector2 from, PDF3D::CVector2 to);
  void drawImage(const std::string& name, PDF3D::CVector2 size, const PDF3D::CRectangle& padding,
                 PDF3D::CVector2 position);
  void bindImage(const std::string& name, const QImage& image);

  const CPreferences& preferences_;
  const Texts customValues_;
  const CPlatform& platform_;
  const SReportStamp stamp_;
  const Texts matchPatterns_;
  QImage logo_;

  std::unique_ptr<PDF3D::CDocument> document_;
  std::shared_ptr<PDF3D::CFont> regularFont_, boldFont_;
  std::shared_ptr<PDF3D::CImage> logoImage_;
  std::shared_ptr<PDF3D::CPage> page_;
  unsigned pageCount_ = 0;
};
