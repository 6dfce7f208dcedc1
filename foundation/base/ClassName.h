#pragma once

#include <QString>
#include <utility>

/// An object's own name, stored as a text.
class CbIClassName {
 public:
  explicit CbIClassName(QString name = {}) : name_(std::move(name)) {}
  virtual ~CbIClassName() = default;
  CbIClassName(const CbIClassName&) = default;
  CbIClassName& operator=(const CbIClassName&) = default;

  const QString& GetName() const { return name_; }
  virtual void SetName(const QString& name) { name_ = name; }

 private:
  QString name_;
};
