#include "builder/reactivemfc/PropletGridProperty.h"

#include <QColorDialog>
#include <QDir>
#include <QFileInfo>
#include <algorithm>
#include <cmath>

#include "builder/reactivemfc/FileDialogs.h"
#include "builder/reactivemfc/LocaleManager.h"
#include "foundation/base/Exception.h"
#include "foundation/base/FileSystem.h"

namespace ReactiveMFC {

QString FormatOption(const QString& text, int count) { return count > 0 ? Text("%s\t | %dx", text, count) : text; }

// What all kinds share

CPropletGridProperty::CPropletGridProperty(const KvPropletSchemaElement& element)
    : element_(element), key_(element.GetFullKey()) {
  KvPropletData defaults;
  element.WriteDefault(defaults);
  if (defaults.HasValue(key_)) value_ = default_ = defaults.GetVariant(key_);
}

/// In the type of the element, whatever the object has stored.
CbVariant CPropletGridProperty::read(const KvPropletData& object) const {
  if (!object.HasValue(key_)) return default_;
  const CbVariant& stored = object.GetVariant(key_);
  const auto convert = [&]<class T>(const T&) -> CbVariant {
    if constexpr (std::is_same_v<T, std::monostate>) {
      return {};
    } else {
      return stored.ConvertTo<T>();
    }
  };
  return stored.index() == default_.index() ? stored : std::visit(convert, static_cast<const CbVariantBase&>(default_));
}

void CPropletGridProperty::ShowValues(const PropletDataList& objects) {
  counts_.clear();
  for (const KvPropletData* const object : objects) ++counts_[read(*object)];
  value_ = HasCommonValue() ? counts_.begin()->first : default_;
  choices_ = listChoices();
  IsEnabled = !objects.empty();
  IsVisible = true;
}

QString CPropletGridProperty::FormatProperty() const {
  if (counts_.empty()) return "-";
  return HasCommonValue() ? format(counts_.begin()->first) : Text("<%d different values>", counts_.size());
}

/// Numbers ascending, texts without regard to case.
std::vector<CbVariant> CPropletGridProperty::listDifferentValues() const {
  std::vector<CbVariant> values;
  for (const auto& [value, count] : counts_) values.push_back(value);
  if (std::holds_alternative<QString>(default_)) {
    std::ranges::stable_sort(values, [](const CbVariant& a, const CbVariant& b) {
      return std::get<QString>(a).compare(std::get<QString>(b), Qt::CaseInsensitive) < 0;
    });
  }
  return values;
}

std::vector<CPropletGridProperty::SOption> CPropletGridProperty::GetOptions() const {
  const bool isMixed = counts_.size() > 1;
  std::vector<SOption> options;
  for (const CbVariant& value : CanType() && isMixed ? listDifferentValues() : choices_) {
    const auto held = counts_.find(value);
    const int count = isMixed && held != counts_.end() ? held->second : 0;
    options.push_back({value, FormatOption(format(value), count)});
  }
  return options;
}

void CPropletGridProperty::SetValue(const CbVariant& value) {
  value_ = value;
  // An object that holds the repaired value already does not change, so no refresh would correct the row.
  KvPropletData repaired = GetData();
  element_.Repair(repaired);
  int objectCount = 0;
  for (const auto& [held, count] : counts_) objectCount += count;
  counts_ = {{repaired.GetVariant(key_), objectCount}};
}

KvPropletData CPropletGridProperty::GetData() const {
  KvPropletData data;
  data.SetValue(key_, value_);
  return data;
}

CPropletGridProperty::SInput CPropletGridProperty::TextToVar(const QString& text) const {
  return parse(text.section('\t', 0, 0).trimmed());
}

void CPropletGridAppearanceManager::UpdateProperty(CPropletGridProperty& property) {
  property.IsEnabled = property.IsEnabled && property.GetElement().IsEnabled();
  property.IsVisible = property.GetElement().IsVisible();
}

// The kinds

namespace {

using SInput = CPropletGridProperty::SInput;

SInput Refuse(const QString& reason) { return {{}, {CStateValidation::Error, reason}}; }

/// A relative path would depend on the folder that the program was started in.
SInput ParsePath(const QString& text) {
  const bool isRelative = !text.isEmpty() && QDir::isRelativePath(KvFileSystem::FromForeign(text));
  return isRelative ? Refuse("The path must begin with \"/\".") : SInput{text};
}

template <class TElement>
class TPropletGridProperty : public CPropletGridProperty {
 public:
  using Element = TElement;
  explicit TPropletGridProperty(const TElement& element) : CPropletGridProperty(element), typed_(element) {}

 protected:
  const QString& getText() const { return std::get<QString>(GetValue()); }

  const TElement& typed_;
};

class CPropletGridPropertyGroup : public TPropletGridProperty<KvPropletSchemaGroup> {
 public:
  using TPropletGridProperty::TPropletGridProperty;
  bool IsGroup() const override { return true; }
  void ShowValues(const PropletDataList&) override { IsEnabled = IsVisible = true; }
  QString FormatProperty() const override { return {}; }
  KvPropletData GetData() const override { return {}; }
};

class CPropletGridPropertyBool : public TPropletGridProperty<KvPropletSchemaBool> {
 public:
  using TPropletGridProperty::TPropletGridProperty;
  bool CanType() const override { return false; }

 protected:
  QString format(const CbVariant& value) const override { return CLocaleManager::FormatBool(std::get<bool>(value)); }
  SInput parse(const QString& text) const override { return {CLocaleManager::ParseBool(text)}; }
  std::vector<CbVariant> listChoices() const override { return {true, false}; }
};

class CPropletGridPropertyCallbackString : public TPropletGridProperty<KvPropletSchemaCallbackString> {
 public:
  using TPropletGridProperty::TPropletGridProperty;
  bool CanType() const override { return false; }

 protected:
  std::vector<CbVariant> listChoices() const override {
    const QStringList entries = typed_.GetList();
    return {entries.begin(), entries.end()};
  }
};

/// Shows the captions of the options and stores their values. A value that is no option is shown as it is.
class CPropletGridPropertyMultiString : public TPropletGridProperty<KvPropletSchemaMultiString> {
 public:
  using TPropletGridProperty::TPropletGridProperty;
  bool CanType() const override { return false; }

 protected:
  QString format(const CbVariant& value) const override {
    const QString& stored = std::get<QString>(value);
    return typed_.HasOption(stored) ? typed_.FindOption(stored).caption : stored;
  }
  SInput parse(const QString& text) const override {
    const auto option = std::ranges::find(typed_.GetOptions(), text, &Element::SOption::caption);
    return option == typed_.GetOptions().end() ? Refuse("This is none of the options.") : SInput{option->value};
  }
  std::vector<CbVariant> listChoices() const override {
    std::vector<CbVariant> values;
    for (const Element::SOption& option : typed_.GetOptions()) values.emplace_back(option.value);
    return values;
  }
};

class CPropletGridPropertyColor : public TPropletGridProperty<KvPropletSchemaColor> {
 public:
  using TPropletGridProperty::TPropletGridProperty;
  QColor GetSwatch() const override { return HasCommonValue() ? getColor() : QColor(); }
  bool HasButton() const override { return true; }
  std::optional<CbVariant> OnClickButton(QWidget& parent) const override {
    const QColor chosen = QColorDialog::getColor(getColor(), &parent, typed_.GetCaption());
    return chosen.isValid() ? std::optional<CbVariant>(uint32_t{chosen.rgb()}) : std::nullopt;
  }

 protected:
  QString format(const CbVariant& value) const override {
    return CLocaleManager::FormatColor({std::get<uint32_t>(value)});
  }
  SInput parse(const QString& text) const override { return {CLocaleManager::ParseColor(text).value}; }

 private:
  QColor getColor() const { return QColor::fromRgb(std::get<uint32_t>(GetValue())); }  // opaque
};

class CPropletGridPropertyDirectory : public TPropletGridProperty<KvPropletSchemaDirectory> {
 public:
  using TPropletGridProperty::TPropletGridProperty;
  bool HasButton() const override { return true; }
  std::optional<CbVariant> OnClickButton(QWidget& parent) const override {
    QString folder;
    return ShowFolderDialog(&parent, getText(), folder) ? std::optional<CbVariant>(folder) : std::nullopt;
  }

 protected:
  SInput parse(const QString& text) const override {
    const bool isUrl = text.contains("://");  // some folders may lie on a server
    return isUrl ? SInput{text} : ParsePath(text);
  }
};

class CPropletGridPropertyFile : public TPropletGridProperty<KvPropletSchemaFile> {
 public:
  using TPropletGridProperty::TPropletGridProperty;
  bool HasButton() const override { return true; }
  std::optional<CbVariant> OnClickButton(QWidget& parent) const override {
    std::vector<CBrowseCtrl::SFilter> filters;
    for (const auto& [name, extensions] : typed_.GetFilters()) {
      const QString pattern = extensions.isEmpty() ? "*.*" : "*." + extensions.join(";*.");
      filters.push_back({Text("%s (%s)", name.isEmpty() ? "All Files" : name, pattern), pattern});
    }
    const QString extension = typed_.GetFilters()[typed_.GetDefaultFilter()].extensions.value(0);
    const QFileInfo present(KvFileSystem::FromForeign(getText()));
    const QStringList files =
        ShowFileDialog(EFileDialog::Open, &parent, present.path(), present.fileName(), filters, extension);
    return files.size() == 1 ? std::optional<CbVariant>(files.front()) : std::nullopt;
  }

 protected:
  SInput parse(const QString& text) const override { return ParsePath(text); }
};

class CPropletGridPropertyString : public TPropletGridProperty<KvPropletSchemaString> {
 public:
  using TPropletGridProperty::TPropletGridProperty;
  bool HasButton() const override { return typed_.IsMultiLine(); }
  std::optional<CbVariant> OnClickButton(QWidget& parent) const override {
    const QString storedLineBreak = "\\n";
    QString lines = QString(getText()).replace(storedLineBreak, "\n");
    if (!ShowStringDialog(&parent, typed_.GetCaption(), lines, /*isMultiLine=*/true)) return {};
    return lines.remove('\r').replace('\n', storedLineBreak);
  }
};

/// A number with its unit. All arithmetic is in double, which holds every value and difference of both kinds exactly
/// enough.
template <class TElement>
class TPropletGridNumber : public TPropletGridProperty<TElement> {
  using TPropletGridProperty<TElement>::typed_;
  using TNumber = decltype(std::declval<TElement>().GetMinimum());
  static constexpr bool c_isWhole = std::is_integral_v<TNumber>;

 public:
  using TPropletGridProperty<TElement>::TPropletGridProperty;
  bool HasSpin() const override { return this->HasCommonValue() && typed_.GetIncrement() > 0; }
  QString OnSpin(const CbVariant& from, int steps) const override {
    const double minimum = typed_.GetMinimum(), maximum = typed_.GetMaximum(), increment = typed_.GetIncrement();
    const double position = std::round((std::clamp(from.ConvertTo<double>(), minimum, maximum) - minimum) / increment);
    return formatNumber(std::clamp(minimum + (position + steps) * increment, minimum, maximum));
  }

 protected:
  QString format(const CbVariant& value) const override { return formatNumber(value.ConvertTo<double>()); }
  SInput parse(const QString& text) const override {
    const std::optional<double> number = CLocaleManager::ParseQuantity(text, typed_.GetUnit());
    if (!number || (c_isWhole && *number != std::trunc(*number))) {
      return Refuse(
          Text("Enter a %s such as %s.", c_isWhole ? "whole number" : "number", formatNumber(typed_.GetDefault())));
    }
    const TNumber value = CbVariant(*number).ConvertTo<TNumber>();
    const TNumber nearest = std::clamp(value, typed_.GetMinimum(), typed_.GetMaximum());
    if (value == nearest) return {value};
    return {value, {CStateValidation::Warning, Text("The limit is %s; that is taken instead.", formatNumber(nearest))}};
  }

 private:
  QString formatNumber(double number) const {
    int decimals = 0;
    if constexpr (!c_isWhole) decimals = typed_.GetDecimals();
    if (std::abs(number) < 0.5 * std::pow(10, -decimals)) number = 0;  // not "-0.00"
    const QString digits = CLocaleManager::Format(qPrintable(Text("%%.%df", decimals)), number);
    return typed_.GetUnit().isEmpty() ? digits : digits + ' ' + typed_.GetUnit();
  }
};

using CPropletGridPropertyFloat = TPropletGridNumber<KvPropletSchemaFloat>;
using CPropletGridPropertyInteger = TPropletGridNumber<KvPropletSchemaInteger>;

template <class TProperty, class... TOthers>
std::unique_ptr<CPropletGridProperty> CreateFirstFitting(const KvPropletSchemaElement& element) {
  if (const auto* const typed = dynamic_cast<const typename TProperty::Element*>(&element)) {
    return std::make_unique<TProperty>(*typed);
  }
  if constexpr (sizeof...(TOthers) > 0) return CreateFirstFitting<TOthers...>(element);
  throw CbException(Text("The property '%s' is of a kind that cannot be shown.", element.GetFullKey()));
}

}  // namespace

std::unique_ptr<CPropletGridProperty> CPropletGridProperty::Create(const KvPropletSchemaElement& element) {
  return CreateFirstFitting<CPropletGridPropertyBool, CPropletGridPropertyCallbackString, CPropletGridPropertyColor,
                            CPropletGridPropertyDirectory, CPropletGridPropertyFile, CPropletGridPropertyFloat,
                            CPropletGridPropertyGroup, CPropletGridPropertyInteger, CPropletGridPropertyMultiString,
                            CPropletGridPropertyString>(element);
}

}  // namespace ReactiveMFC
