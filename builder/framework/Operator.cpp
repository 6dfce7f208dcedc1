#include "builder/framework/Operator.h"

#include <iostream>

namespace {
std::unique_ptr<IOperator>& CurrentOperator() {
  static std::unique_ptr<IOperator> current = std::make_unique<IOperator>();
  return current;
}
}  // namespace

EAnswer IOperator::Ask(EIcon icon, const QString& title, const QString& text, const std::vector<EAnswer>& answers) {
  const char* const kind = icon == EIcon::Error ? "Error" : icon == EIcon::Question ? "Question" : "Warning";
  std::cerr << kind << ": " << title.toStdString() << ": " << text.toStdString() << std::endl;
  return answers.empty() ? EAnswer::Ok : answers.back();
}

bool IOperator::RunBusy(const QString&, const std::function<void(CProgress&)>& work) {
  CProgress progress;
  work(progress);
  return true;
}

IOperator& Operator() { return *CurrentOperator(); }

void SetOperator(std::unique_ptr<IOperator> value) {
  CurrentOperator() = value ? std::move(value) : std::make_unique<IOperator>();
}
