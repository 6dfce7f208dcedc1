#pragma once

#include <QStringList>
#include <functional>
#include <memory>
#include <vector>

#include "builder/framework/PropletData.h"

namespace vns {

class KvPropletSchemaGroup;

/// One row of a property grid: a value, or a group of rows. Its full key is the path from the root, joined by dots;
/// under it the value stands in the property data. Values of another type than the element's count as absent.
class KvPropletSchemaElement {
 public:
  /// How far one source locks or hides the element and all below it.
  struct SCustomMember {
    int lockLevel = 0;        // above 0: cannot be edited
    int visibilityLevel = 0;  // 1: shown but disabled, 2: hidden
    bool isIgnored = false;
  };

  KvPropletSchemaElement(QStringView key, QString caption, QString description);
  virtual ~KvPropletSchemaElement() = default;
  KvPropletSchemaElement& operator=(const KvPropletSchemaElement&) = delete;

  const QString& GetKey() const { return key_; }
  const QString& GetCaption() const { return caption_; }
  const QString& GetDescription() const { return description_; }
  KvPropletSchemaGroup* GetParent() const { return parent_; }
  QString GetFullKey() const;

  SCustomMember GetCustomMember(const QString& source) const;
  void SetCustomMember(const QString& source, const SCustomMember& member);
  /// The highest level of any source, here and above.
  int GetLockLevel() const { return getLevel(&SCustomMember::lockLevel); }
  int GetVisibilityLevel() const { return getLevel(&SCustomMember::visibilityLevel); }
  bool IsEnabled() const { return GetLockLevel() == 0 && GetVisibilityLevel() == 0; }
  bool IsVisible() const { return GetVisibilityLevel() < 2; }

  /// A copy with everything below it, without a parent.
  virtual std::shared_ptr<KvPropletSchemaElement> Clone() const = 0;
  /// Same kind of place and same texts, up to the root; defaults and limits do not count.
  virtual bool Equals(const KvPropletSchemaElement& other) const;

  virtual void WriteDefault(KvPropletData& data) const = 0;
  /// Whether the data holds a good value. Adds the full keys of bad ones to the list.
  virtual bool Validate(const KvPropletData& data, QStringList* invalidKeys = nullptr) const = 0;
  /// Replaces a bad value by the nearest good one or the default. True when there was nothing to do.
  virtual bool Repair(KvPropletData& data) const = 0;
  /// Writes a good value into the target, if possible that of the source.
  virtual void Convert(const KvPropletData& source, KvPropletData& target) const = 0;
  /// Limits and usable options, kept beside the values.
  virtual void WriteAttributes(KvPropletData&) const {}
  virtual void ReadAttributes(const KvPropletData&) {}

 protected:
  KvPropletSchemaElement(const KvPropletSchemaElement& other);  // without its parent

 private:
  friend class KvPropletSchemaGroup;
  int getLevel(int SCustomMember::* level) const;

  QString key_, caption_, description_;
  KvPropletSchemaGroup* parent_ = nullptr;
  std::map<QString, SCustomMember> customMembers_;
};

using KvPropletSchemaElements = std::vector<std::shared_ptr<KvPropletSchemaElement>>;

/// Elements in the order in which they are shown.
class KvPropletSchemaGroup : public KvPropletSchemaElement {
 public:
  KvPropletSchemaGroup(QStringView key, QString caption, QString description, const KvPropletSchemaElements& elements);
  KvPropletSchemaGroup(const KvPropletSchemaGroup& other);
  ~KvPropletSchemaGroup() override;

  /// Takes the element out of its old group. Behind the end counts as the end. A full key that is there already throws
  /// `CbException` and changes nothing.
  void InsertElement(std::shared_ptr<KvPropletSchemaElement> element, size_t position);
  void AddElements(const KvPropletSchemaElements& elements);
  KvPropletSchemaElements::const_iterator begin() const { return elements_.begin(); }
  KvPropletSchemaElements::const_iterator end() const { return elements_.end(); }

  /// Anywhere below this group, or null.
  std::shared_ptr<KvPropletSchemaElement> FindElement(QStringView fullKey) const;

  std::shared_ptr<KvPropletSchemaElement> Clone() const override {
    return std::make_shared<KvPropletSchemaGroup>(*this);
  }
  bool Equals(const KvPropletSchemaElement& other) const override;
  void WriteDefault(KvPropletData& data) const override;
  bool Validate(const KvPropletData& data, QStringList* invalidKeys) const override;
  bool Repair(KvPropletData& data) const override;
  void Convert(const KvPropletData& source, KvPropletData& target) const override;
  void WriteAttributes(KvPropletData& data) const override;
  void ReadAttributes(const KvPropletData& data) override;

 private:
  std::shared_ptr<KvPropletSchemaElement> findBelow(QStringView path) const;

  KvPropletSchemaElements elements_;
};

/// A single value. What the kinds below add are limits and choices.
template <class T>
class KvPropletSchemaValue : public KvPropletSchemaElement {
 public:
  KvPropletSchemaValue(QStringView key, QString caption, QString description, T defaultValue)
      : KvPropletSchemaElement(key, std::move(caption), std::move(description)), default_(std::move(defaultValue)) {}

  const T& GetDefault() const { return default_; }

  void WriteDefault(KvPropletData& data) const override;
  bool Validate(const KvPropletData& data, QStringList* invalidKeys) const override;
  bool Repair(KvPropletData& data) const override;
  void Convert(const KvPropletData& source, KvPropletData& target) const override;

 protected:
  virtual bool isGood(const T&) const { return true; }
  /// Makes a present value good; false when it was not.
  virtual bool repairValue(T&) const { return true; }
  void setDefault(T value) { default_ = std::move(value); }

 private:
  T default_;
};

extern template class KvPropletSchemaValue<bool>;
extern template class KvPropletSchemaValue<int32_t>;
extern template class KvPropletSchemaValue<uint32_t>;
extern template class KvPropletSchemaValue<float>;
extern template class KvPropletSchemaValue<QString>;

class KvPropletSchemaBool : public KvPropletSchemaValue<bool> {
 public:
  using KvPropletSchemaValue::KvPropletSchemaValue;
  std::shared_ptr<KvPropletSchemaElement> Clone() const override {
    return std::make_shared<KvPropletSchemaBool>(*this);
  }
};

/// 0xAARRGGBB.
class KvPropletSchemaColor : public KvPropletSchemaValue<uint32_t> {
 public:
  using KvPropletSchemaValue::KvPropletSchemaValue;
  std::shared_ptr<KvPropletSchemaElement> Clone() const override {
    return std::make_shared<KvPropletSchemaColor>(*this);
  }
};

class KvPropletSchemaDirectory : public KvPropletSchemaValue<QString> {
 public:
  using KvPropletSchemaValue::KvPropletSchemaValue;
  std::shared_ptr<KvPropletSchemaElement> Clone() const override {
    return std::make_shared<KvPropletSchemaDirectory>(*this);
  }
};

/// A text of several lines is edited in a window of its own; line breaks stand in the value as "\n", two characters.
class KvPropletSchemaString : public KvPropletSchemaValue<QString> {
 public:
  KvPropletSchemaString(QStringView key, QString caption, QString description, QString defaultValue,
                        bool isMultiLine = false);
  bool IsMultiLine() const { return isMultiLine_; }
  std::shared_ptr<KvPropletSchemaElement> Clone() const override {
    return std::make_shared<KvPropletSchemaString>(*this);
  }

 private:
  bool isMultiLine_;
};

/// The path of a file whose extension is one of the filters'.
class KvPropletSchemaFile : public KvPropletSchemaValue<QString> {
 public:
  struct SFilter {
    QString name;
    QStringList extensions;  // without dot; "*" is any
  };

  /// The filter text names filters and their extensions by turns: "Image Files,bmp;jpg,All files,*". Throws
  /// `CbException` without a filter, for a default filter that is not there, and for an empty default that is not
  /// allowed.
  KvPropletSchemaFile(QStringView key, QString caption, QString description, QString defaultValue, bool canBeEmpty,
                      const QString& filters, size_t defaultFilter = 0);

  bool CanBeEmpty() const { return canBeEmpty_; }
  const std::vector<SFilter>& GetFilters() const { return filters_; }
  size_t GetDefaultFilter() const { return defaultFilter_; }
  std::shared_ptr<KvPropletSchemaElement> Clone() const override {
    return std::make_shared<KvPropletSchemaFile>(*this);
  }

 protected:
  bool isGood(const QString& path) const override;
  bool repairValue(QString& path) const override;

 private:
  bool canBeEmpty_;
  std::vector<SFilter> filters_;
  size_t defaultFilter_;
};

/// A number between limits. One that is not finite counts as absent.
template <class T>
class KvPropletSchemaNumber : public KvPropletSchemaValue<T> {
 public:
  KvPropletSchemaNumber(QStringView key, QString caption, QString description, T defaultValue, T increment, T minimum,
                        T maximum, QString unit);

  T GetIncrement() const { return increment_; }
  T GetMinimum() const { return minimum_; }
  T GetMaximum() const { return maximum_; }
  const QString& GetUnit() const { return unit_; }

  void WriteAttributes(KvPropletData& data) const override;
  void ReadAttributes(const KvPropletData& data) override;

 protected:
  bool isGood(const T& value) const override;
  bool repairValue(T& value) const override;

 private:
  T increment_, minimum_, maximum_;
  QString unit_;
};

extern template class KvPropletSchemaNumber<int32_t>;
extern template class KvPropletSchemaNumber<float>;

class KvPropletSchemaInteger : public KvPropletSchemaNumber<int32_t> {
 public:
  using KvPropletSchemaNumber::KvPropletSchemaNumber;
  std::shared_ptr<KvPropletSchemaElement> Clone() const override {
    return std::make_shared<KvPropletSchemaInteger>(*this);
  }
};

class KvPropletSchemaFloat : public KvPropletSchemaNumber<float> {
 public:
  KvPropletSchemaFloat(QStringView key, QString caption, QString description, float defaultValue, float increment,
                       float minimum, float maximum, int decimals, QString unit);
  int GetDecimals() const { return decimals_; }
  std::shared_ptr<KvPropletSchemaElement> Clone() const override {
    return std::make_shared<KvPropletSchemaFloat>(*this);
  }

 private:
  int decimals_;
};

/// One of several fixed texts.
class KvPropletSchemaMultiString : public KvPropletSchemaValue<QString> {
 public:
  struct SOption {
    QString value, caption;
    bool isEnabled = true;
  };

  /// A default that cannot be chosen is replaced by the first option. Throws `CbException` without options.
  KvPropletSchemaMultiString(QStringView key, QString caption, QString description, const QString& defaultValue,
                             std::vector<SOption> options);

  const std::vector<SOption>& GetOptions() const { return options_; }
  bool HasOption(QStringView value) const;
  /// Both throw `CbException` for a value that is no option.
  const SOption& FindOption(QStringView value) const;
  bool IsOptionEnabled(QStringView value) const { return FindOption(value).isEnabled; }

  std::shared_ptr<KvPropletSchemaElement> Clone() const override {
    return std::make_shared<KvPropletSchemaMultiString>(*this);
  }
  void WriteAttributes(KvPropletData& data) const override;
  void ReadAttributes(const KvPropletData& data) override;

 protected:
  bool isGood(const QString& value) const override;
  bool repairValue(QString& value) const override;

 private:
  std::vector<SOption> options_;
};

/// A text out of a list that is made when it is asked for, such as the files of a folder.
class KvPropletSchemaCallbackString : public KvPropletSchemaValue<QString> {
 public:
  using ListProvider = std::function<QStringList()>;
  using Validator = std::function<bool(const QString&)>;

  KvPropletSchemaCallbackString(QStringView key, QString caption, QString description, QString defaultValue,
                                ListProvider listProvider, Validator validator);

  QStringList GetList() const { return listProvider_ ? listProvider_() : QStringList(); }
  std::shared_ptr<KvPropletSchemaElement> Clone() const override {
    return std::make_shared<KvPropletSchemaCallbackString>(*this);
  }

 protected:
  bool isGood(const QString& value) const override { return validator_(value); }

 private:
  ListProvider listProvider_;
  Validator validator_;
};

}  // namespace vns

using vns::KvPropletSchemaBool;
using vns::KvPropletSchemaCallbackString;
using vns::KvPropletSchemaColor;
using vns::KvPropletSchemaDirectory;
using vns::KvPropletSchemaElement;
using vns::KvPropletSchemaElements;
using vns::KvPropletSchemaFile;
using vns::KvPropletSchemaFloat;
using vns::KvPropletSchemaGroup;
using vns::KvPropletSchemaInteger;
using vns::KvPropletSchemaMultiString;
using vns::KvPropletSchemaString;
