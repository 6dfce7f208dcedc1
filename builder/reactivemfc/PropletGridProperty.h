#pragma once

#include <QColor>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "builder/framework/PropletSchemaElement.h"
#include "builder/framework/Validation.h"

class QWidget;

namespace ReactiveMFC {

/// The objects that a grid shows at once. They are read during a refresh and not kept.
using PropletDataList = std::vector<const KvPropletData*>;

/// An entry of a list that says how many of the shown objects have it; the text alone for a count of 0.
QString FormatOption(const QString& text, int count);

/// One row of a property grid: the values that the shown objects hold for one element of a schema, as texts, and what
/// the operator's input means. It has no window of its own; there is one kind for each kind of element.
class CPropletGridProperty {
 public:
  /// An entry of the drop-down list.
  struct SOption {
    CbVariant Value;
    QString Text;
  };
  /// What a typed text stands for. With an error there is no value.
  struct SInput {
    CbVariant Value;
    CStateValidation Validation = {};
  };

  /// The element has to outlive the property. Throws `CbException` for an unknown kind of element.
  static std::unique_ptr<CPropletGridProperty> Create(const KvPropletSchemaElement& element);
  virtual ~CPropletGridProperty() = default;

  const KvPropletSchemaElement& GetElement() const { return element_; }
  const QString& GetKey() const { return key_; }  // the full one
  virtual bool IsGroup() const { return false; }

  /// Counts the objects' values; one that lacks the key has the default. Shows the row, and enables it unless there
  /// are no objects.
  virtual void ShowValues(const PropletDataList& objects);
  /// How many objects hold each value.
  const std::map<CbVariant, int>& GetCounts() const { return counts_; }
  bool HasCommonValue() const { return counts_.size() == 1; }
  /// The common value or the operator's; the default where the objects differ.
  const CbVariant& GetValue() const { return value_; }
  /// "-", the common value, or "<2 different values>".
  virtual QString FormatProperty() const;
  /// The row's fixed choices, or else the values in which the objects differ; with their counts where they differ.
  std::vector<SOption> GetOptions() const;
  /// Invalid for a row that shows no colour.
  virtual QColor GetSwatch() const { return {}; }

  /// The operator's value for all objects. The row shows it as the schema will repair it.
  void SetValue(const CbVariant& value);
  /// The row's key with the value as the operator gave it.
  virtual KvPropletData GetData() const;

  /// False: the value can only be picked from the options.
  virtual bool CanType() const { return true; }
  /// Reads the text up to its first tab, without the blanks around it.
  SInput TextToVar(const QString& text) const;
  virtual bool HasSpin() const { return false; }
  /// The text of the value that lies so many increments from the given one, within the limits.
  virtual QString OnSpin(const CbVariant& /*from*/, int /*steps*/) const { return {}; }
  virtual bool HasButton() const { return false; }
  /// Runs the dialog of this kind of value. Nothing when it is cancelled.
  virtual std::optional<CbVariant> OnClickButton(QWidget& /*parent*/) const { return {}; }

  bool IsEnabled = false, IsVisible = true;

 protected:
  explicit CPropletGridProperty(const KvPropletSchemaElement& element);

  virtual QString format(const CbVariant& value) const { return value.ConvertTo<QString>(); }
  virtual SInput parse(const QString& text) const { return {text}; }
  /// The values that a row without typing offers.
  virtual std::vector<CbVariant> listChoices() const { return {}; }

 private:
  CbVariant read(const KvPropletData& object) const;
  std::vector<CbVariant> listDifferentValues() const;

  const KvPropletSchemaElement& element_;
  const QString key_;
  CbVariant default_, value_;
  std::map<CbVariant, int> counts_;
  std::vector<CbVariant> choices_;
};

/// Has the last word on which rows are enabled and shown.
class IPropletGridAppearanceManager {
 public:
  virtual ~IPropletGridAppearanceManager() = default;
  /// Called for every row after every refresh, groups included.
  virtual void UpdateProperty(CPropletGridProperty& property) = 0;
};

/// Disables and hides the rows as their elements say; see `KvPropletSchema::UpdateCustomMembers`.
class CPropletGridAppearanceManager : public IPropletGridAppearanceManager {
 public:
  void UpdateProperty(CPropletGridProperty& property) override;
};

}  // namespace ReactiveMFC
