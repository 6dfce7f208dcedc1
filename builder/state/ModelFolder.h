#pragma once

#include <QString>
#include <vector>

/// A file that the program can load as a model.
struct SModelFile {
  QString name;
  QString title;  ///< the name without its extension
};

/// The model files in a folder (asc, hps, ply and stl), sorted by name; hidden files and sub-folders are left out.
/// An unchanged folder is not read again. Empty when it cannot be read.
std::vector<SModelFile> ListModelFiles(const QString& folder);
