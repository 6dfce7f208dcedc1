#include "builder/state/Material.h"

#include "foundation/base/StreamBinary.h"

const QString& GetDefaultMaterialName() {
  static const QString name = "<Default>";
  return name;
}

bool CMaterial::SetID(const QString& id) {
  ReactiveState::SetValidation(IDValidation.Modify(), false, {}, id.isEmpty(), "ID is empty.");
  ID = id;
  return true;
}

bool CMaterial::SetName(const QString& name) {
  const bool isInvalid = name.isEmpty() || name == GetDefaultMaterialName();
  if (!ReactiveState::SetValidation(NameValidation.Modify(), isInvalid, "Name is empty or invalid.")) return false;
  Name = name;
  return true;
}

void CMaterial::Write(CbStreamWriteBinary& stream) const {
  stream.WriteVersion(2);
  for (const auto* text : {&ID, &Name, &Color, &Hardness, &LotNumber}) stream.Write(text->Get());
}

void CMaterial::Read(CbStreamReadBinary& stream) {
  const uint32_t version = stream.ReadAndCompareVersion(2);
  if (version >= 1) ID = stream.Read<QString>();
  Name = stream.Read<QString>();
  if (version >= 2) {
    Color = stream.Read<QString>();
    Hardness = stream.Read<QString>();
  }
  LotNumber = stream.Read<QString>();
}
