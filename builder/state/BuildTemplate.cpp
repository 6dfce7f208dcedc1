#include "builder/state/BuildTemplate.h"

#include "builder/state/Records.h"

bool CBuildTemplate::SetName(const QString& name) {
  if (!ReactiveState::SetValidation(NameValidation.Modify(), name.isEmpty(), "Name is empty.")) return false;
  Name = name;
  return true;
}

bool CBuildTemplate::SetDefaultPrinter(const QString& name) {
  if (!ReactiveState::SetValidation(DefaultPrinterValidation.Modify(), name.isEmpty(), "Default printer is invalid."))
    return false;
  DefaultPrinter = name;
  return true;
}

bool CBuildTemplate::SetModelTags(const std::set<QString>& tags) {
  ModelTagsValidation = CStateValidation();
  ModelTags = tags;
  return true;
}

void CBuildTemplate::Write(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(Name.Get());
  stream.Write(DefaultPrinter.Get());
  stream.Write(ModelTags.Get());
}

void CBuildTemplate::Read(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  Name = stream.Read<QString>();
  DefaultPrinter = stream.Read<QString>();
  ModelTags.Modify().merge(stream.Read<std::set<QString>>());
}
