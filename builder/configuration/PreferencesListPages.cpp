#include "builder/configuration/PreferencesListPages.h"

#include "builder/configuration/BuildTemplateSheet.h"
#include "builder/configuration/MaterialSheet.h"
#include "builder/configuration/ModelDirectorySheet.h"
#include "builder/configuration/NewPrinterSheet.h"
#include "builder/configuration/PrinterSheet.h"
#include "builder/reactivemfc/Form.h"
#include "builder/reactivemfc/ListCtrl.h"
#include "builder/reactivemfc/PropletGridCtrl.h"
#include "builder/state/NamedElements.h"
#include "builder/state/Preferences.h"

using namespace ReactiveMFC;

namespace {

using Manager = CStateManager<CPreferences>;

// Model directories

void NewDirectory(Manager& preferences) {
  CModelDirectorySheet(CModelDirectory(), preferences.GetRootState())
      .ApplyTo(preferences, [](CPreferences& p, const CModelDirectory& edited) {
        p.GetOrAddModelDirectory(edited.Location, edited.FileTitlePattern, edited.ModelPreset) = edited;
      });
}

void EditDirectory(Manager& preferences, const QUuid& id) {
  const CModelDirectory* const directory = preferences->FindModelDirectory(id);
  if (!directory) return;
  CModelDirectorySheet(*directory, preferences.GetRootState())
      .ApplyTo(preferences, [&](CPreferences& p, const CModelDirectory& edited) {
        if (CModelDirectory* const stored = p.FindModelDirectory(id)) *stored = edited;
      });
}

void DeleteDirectory(Manager& preferences, const QUuid& id) {
  preferences.Modify([&](CPreferences& p) { p.RemoveModelDirectory(id); });
}

SListRow MakeDirectoryRow(const CModelDirectory& directory) {
  return {.Key = directory.UUID->toString(),
          .Cells = {directory.Location.Get(), directory.ModelPreset.Get(), directory.FileTitlePattern.Get()}};
}

// Build templates

void NewTemplate(Manager& preferences) {
  CBuildTemplate buildTemplate;
  buildTemplate.DefaultPrinter = preferences->DefaultPrinter;
  CBuildTemplateSheet(buildTemplate, preferences.GetRootState(), {})
      .ApplyTo(preferences,
               [](CPreferences& p, const CBuildTemplate& edited) { p.GetOrAddBuildTemplate(edited.Name) = edited; });
}

void EditTemplate(Manager& preferences, const QString& name) {
  const CBuildTemplate* const buildTemplate = preferences->FindBuildTemplate(name);
  if (!buildTemplate) return;
  CBuildTemplateSheet(*buildTemplate, preferences.GetRootState(), GetOtherNames(preferences->BuildTemplates, name))
      .ApplyTo(preferences, [&](CPreferences& p, const CBuildTemplate& edited) {
        p.GetOrAddBuildTemplate(name) = edited;
        p.RenameBuildTemplateReferences(name, edited.Name);
      });
}

void DeleteTemplate(Manager& preferences, const QString& name) {
  preferences.Modify([&](CPreferences& p) {
    p.RemoveBuildTemplate(name);
    p.RenameBuildTemplateReferences(name, {});
  });
}

// Printers

void NewPrinter(Manager& preferences) {
  CNewPrinterSheet catalogue;
  if (!catalogue.DoModal()) return;
  const std::unique_ptr<CPrinter> printer = ReactiveState::Clone(catalogue.GetEditedState());
  printer->Name = MakeFreeName(preferences->Printers, printer->Name, "%s [%d]");
  CPrinterSheet(*printer, preferences.GetRootState(), preferences->Printers.GetNames())
      .ApplyTo(preferences, [](CPreferences& p, const CPrinter& edited) { p.GetOrAddPrinter(edited.Name) = edited; });
}

void EditPrinter(Manager& preferences, const QString& name) {
  const CPrinter* const printer = preferences->FindPrinter(name);
  if (!printer) return;
  CPrinterSheet(*printer, preferences.GetRootState(), GetOtherNames(preferences->Printers, name))
      .ApplyTo(preferences, [&](CPreferences& p, const CPrinter& edited) {
        p.GetOrAddPrinter(name) = edited;
        p.RenamePrinterReferences(name, edited.Name);
      });
}

void DeletePrinter(Manager& preferences, const QString& name) {
  preferences.Modify([&](CPreferences& p) {
    p.RemovePrinter(name);
    p.RenamePrinterReferences(name, {});
  });
}

// Materials

void NewMaterial(Manager& preferences) {
  CMaterial material;
  material.Name = MakeFreeName(preferences->Materials, "New material");
  CMaterialSheet(material, preferences->Materials.GetNames())
      .ApplyTo(preferences, [](CPreferences& p, const CMaterial& edited) { p.GetOrAddMaterial(edited.Name) = edited; });
}

void EditMaterial(Manager& preferences, const QString& name) {
  const CMaterial* const material = preferences->FindMaterial(name);
  if (!material) return;
  CMaterialSheet(*material, GetOtherNames(preferences->Materials, name))
      .ApplyTo(preferences, [&](CPreferences& p, const CMaterial& edited) {
        p.GetOrAddMaterial(name) = edited;
        p.RenameMaterialReferences(name, edited.Name);
      });
}

void DeleteMaterial(Manager& preferences, const QString& name) {
  preferences.Modify([&](CPreferences& p) {
    p.RemoveMaterial(name);
    p.RenameMaterialReferences(name, {});
  });
}

}  // namespace

CFileAndDirectorySettingsPreferencesPage::CFileAndDirectorySettingsPreferencesPage(Manager& preferences) {
  auto* const directories = new CItemListCtrl(
      {.Columns = {"Location", "Model Preset", "File Pattern"}, .EmptyText = "No model directories configured."},
      {.New = [&] { NewDirectory(preferences); },
       .Edit = [&](const QString& id) { EditDirectory(preferences, QUuid(id)); },
       .Delete = [&](const QString& id) { DeleteDirectory(preferences, QUuid(id)); }});
  directories->List().BindRows(preferences, &CPreferences::ModelDirectories, &MakeDirectoryRow);

  CFormLayout form(this);
  form.Section("Files & Directories");
  form.Add("Settings:", (new CPropletGridCtrl)->Bind(preferences, &CPreferences::FileAndDirectorySettings));
  form.Section("Model Directories");
  form.Add(directories);
}

CBuildTemplatesPreferencesPage::CBuildTemplatesPreferencesPage(Manager& preferences) {
  CFormLayout form(this);
  form.Section("Build Templates");
  form.Add(CItemListCtrl::OfNames(preferences, &CPreferences::BuildTemplates, "No build templates configured.",
                                  {.New = [&] { NewTemplate(preferences); },
                                   .Edit = [&](const QString& name) { EditTemplate(preferences, name); },
                                   .Delete = [&](const QString& name) { DeleteTemplate(preferences, name); }}));
}

CPrintersAndMaterialsPreferencesPage::CPrintersAndMaterialsPreferencesPage(Manager& preferences) {
  CFormLayout form(this);
  form.Section("Printers");
  form.Add(CItemListCtrl::OfNames(preferences, &CPreferences::Printers, "No printers configured.",
                                  {.New = [&] { NewPrinter(preferences); },
                                   .Edit = [&](const QString& name) { EditPrinter(preferences, name); },
                                   .Delete = [&](const QString& name) { DeletePrinter(preferences, name); },
                                   .CanDelete = [&](const QString&) { return preferences->Printers.size() > 1; }}));
  form.Section("Materials");
  form.Add(CItemListCtrl::OfNames(preferences, &CPreferences::Materials, "No materials configured.",
                                  {.New = [&] { NewMaterial(preferences); },
                                   .Edit = [&](const QString& name) { EditMaterial(preferences, name); },
                                   .Delete = [&](const QString& name) { DeleteMaterial(preferences, name); },
                                   .CanDelete = [](const QString& name) { return name != GetDefaultMaterialName(); }}));
}
