#include "builder/state/ModelPreset.h"

#include "builder/state/Records.h"

const QString& GetDefaultPresetName() {
  static const QString name = "<Default>";
  return name;
}

const QString& GetCustomPresetName() {
  static const QString name = "<Custom>";
  return name;
}

bool CModelPreset::SetName(const QString& name) {
  const bool isInvalid = name.isEmpty() || name == GetDefaultPresetName() || name == GetCustomPresetName();
  if (!ReactiveState::SetValidation(NameValidation.Modify(), isInvalid, "Name is empty or invalid.")) return false;
  Name = name;
  return true;
}

void CModelPreset::Write(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(0);
  stream.Write(Name.Get());
  stream.Write(Properties.Get());
}

void CModelPreset::Read(CbStreamReadBinary& stream) {
  stream.ReadAndCompareVersion(0);
  Name = stream.Read<QString>();
  ReadProperties(stream, Properties);
}
