#include "tests/support/SourceTree.h"

QString InSourceTree(const QString& path) { return VNB_SOURCE_DIR "/" + path; }
