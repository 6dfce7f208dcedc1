#pragma once

#include <QString>

class CVNBState;

// What the operator chooses for the build templates. The actions that run their tasks stand in builder/documents.

struct CSelectBuildTemplatesAction {
  QString buildTemplate;
  bool select;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// An empty printer takes the choice back. The template's material is chosen anew in any case.
struct CSetBuildTemplatePrinterAction {
  QString buildTemplate, printer;

  QString Describe() const;
  void Execute(CVNBState&) const;
};

/// An empty material takes the choice back.
struct CSetBuildTemplateMaterialAction {
  QString buildTemplate, material;

  QString Describe() const;
  void Execute(CVNBState&) const;
};
