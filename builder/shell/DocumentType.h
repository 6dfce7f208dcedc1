#pragma once

#include <QString>

/// Tells the user's desktop that this program opens platform documents, so that a double click on one does. Writes only
/// when the program has moved. Where it fails the operator opens his documents from within the program.
void RegisterDocumentType(const QString& program);
