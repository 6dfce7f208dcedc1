#pragma once

#include <gmock/gmock.h>

#include <QDir>
#include <QTemporaryDir>

#include "builder/actions/AddModelsAction.h"
#include "builder/documents/VNBDocumentTemplate.h"
#include "builder/geometry/ModelFile.h"
#include "builder/state/VNBStateManager.h"
#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/TestOperator.h"

/// The application with a data directory of its own, the printer "P", and an operator who agrees to everything.
class CDocumentsFixture : public testing::Test {
 protected:
  using EFile = CVNBDocumentContext::EFile;
  using EOrigin = CVNBDocumentContext::EOrigin;

  CDocumentsFixture() {
    EnsureGuiApplication();
    QDir(folder.path()).mkpath("System/System Variables");
    State().Modify([this](CVNBState& state) {
      state.Preferences = CPreferences();
      state.AvailableModels = CAvailableModels();
      state.BuildFactory = CBuildFactory();
      state.Registry = CRegistry();
      state.Registry.DataPath = folder.path();
      state.Preferences.GetOrAddPrinter("P");
      state.Preferences.DefaultPrinter = "P";
      vns::KvPropletData& files = state.Preferences.FileAndDirectorySettings.Modify();
      files.Set(VNB::FileAndDirectorySettings::Documents::Location, Path("Documents"));
      files.Set(VNB::FileAndDirectorySettings::Platforms::Location, Path("Platforms"));
    });
  }
  ~CDocumentsFixture() override {
    for (CVNBDocument* document : DocumentTemplate().GetOpenDocuments()) document->Close();
    State().Update();
    SetOperator(nullptr);
  }

  QString Path(const QString& name) const { return folder.filePath(name); }

  CVNBDocumentContext MakeContext(const QString& id = {}) const {
    CVNBDocumentContext context;
    context.AttachState(State()->Preferences);
    context.SetID(id);
    return context;
  }
  CVNBDocument* Create(const QString& id = {}) const {
    CVNBDocumentContext context = MakeContext(id);
    return DocumentTemplate().CreateDocument(context);
  }
  CVNBDocument* Open(const QString& path) const {
    CVNBDocumentContext context = MakeContext();
    context.SetFilePath(EFile::Document, path);
    return DocumentTemplate().OpenDocument(context);
  }

  /// A box as a model file in one of the folders.
  QString MakeModel(const QString& path, CbVector3f size = {8, 6, 4}) const {
    const QString file = Path(path);
    QDir().mkpath(QFileInfo(file).path());
    SaveModelFileSTL(file, TestMeshes::MakeBox({0, 0, 0}, size));
    return file;
  }
  static void SetAge(const QString& path, int seconds) {
    QFile file(path);
    file.open(QIODevice::ReadWrite);
    file.setFileTime(QDateTime::currentDateTime().addSecs(-seconds), QFileDevice::FileModificationTime);
  }
  void AddModel(const CVNBDocument& document, const QString& path) const {
    const CAddModelsAction::SModel model{QFileInfo(path).completeBaseName(), QFileInfo(path).completeBaseName(), path,
                                         EModelSide::Unknown, "<Default>"};
    State().Execute(CAddModelsAction{document.GetContext().GetPlatformUUID(),
                                     {{{model}, false}},
                                     CAddModelsAction::EPlacement::OntoOrNextToPlatform});
  }

  /// The names below a folder, folders with a final "/".
  std::string List(const QString& name) const {
    QStringList names;
    for (const QFileInfo& entry :
         QDir(Path(name)).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
      names.append(entry.fileName() + (entry.isDir() ? "/" : ""));
    return names.join(' ').toStdString();
  }
  QByteArray Read(const QString& path) const {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : "<missing>";
  }

  QTemporaryDir folder;
  CTestOperator& user = CTestOperator::Install();
};
