#pragma once

#include <QString>
#include <stdexcept>

/// Base of all failures that this program reports by itself. The text is UTF-8 and may be shown to the operator.
class CbException : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
  explicit CbException(const QString& text) : std::runtime_error(text.toStdString()) {}

  QString GetText() const { return QString::fromUtf8(what()); }
};

/// The caller broke a rule: a wrong attribute type, null where an object is needed.
class CbExceptionPreconditionViolation : public CbException {
 public:
  using CbException::CbException;
};

/// Damaged, short or unwritable data.
class CbExceptionStream : public CbException {
 public:
  using CbException::CbException;
};

/// A record that is newer than its reader.
class CbExceptionWrongFileVersion : public CbException {
 public:
  using CbException::CbException;
};

/// A matrix with determinant 0.
class KvExceptionNotInvertible : public CbException {
 public:
  using CbException::CbException;
};
