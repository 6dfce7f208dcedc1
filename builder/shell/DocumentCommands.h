#pragma once

#include <QStringList>

class CVNBDocument;
class QWidget;

// What the operator does with whole documents. All ask and tell him what is needed by themselves.

void NewPlatform(QWidget* parent);
void OpenPlatforms(QWidget* parent);
/// A document that is open already comes to the front.
CVNBDocument* OpenDocumentFile(const QString& path);
/// Opens a job of the ERP system, by its id or by its message file.
void OpenPrintJob(QWidget* parent);
void SaveDocumentAs(CVNBDocument&, QWidget* parent);
/// The document may be closed afterwards.
void ExportDocument(CVNBDocument&, QWidget* parent);
void CloseDocument(CVNBDocument&);

/// The documents that were opened or saved last, the newest first.
QStringList GetRecentFiles();
void AddRecentFile(const QString& path);
/// One that cannot be opened any more leaves the list.
void OpenRecentFile(const QString& path);
