#include "builder/state/Job.h"

bool CJob::SetReference(const QString& reference) {
  if (!ReactiveState::SetValidation(ReferenceValidation.Modify(), reference.isEmpty(), "Reference is empty."))
    return false;
  Reference = reference;
  return true;
}

bool CJob::IsPlainReference() const {
  return std::ranges::none_of(Reference.Get(), [](QChar c) { return QStringView(u"\\/:?.").contains(c); });
}
