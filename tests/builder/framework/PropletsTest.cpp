#include <gtest/gtest.h>

#include <QBuffer>
#include <cmath>
#include <limits>

#include "builder/framework/PropletOptions.h"
#include "builder/framework/PropletSchema.h"
#include "builder/framework/StateManager.h"
#include "builder/framework/StateProplets.h"
#include "foundation/base/OptionStore.h"
#include "foundation/base/RTTI.h"

using namespace vns;

namespace {

constexpr CPropletKey<float> c_size{u"Test.Set.Size"};
constexpr CPropletKey<int32_t> c_count{u"Test.Set.Count"};
constexpr CPropletKey<QString> c_kind{u"Test.Set.Kind"};
constexpr CPropletKey<QString> c_file{u"Test.Set.File"};
constexpr CPropletKey<QString> c_note{u"Test.Note"};

class CTestSchema : public KvPropletSchema {
 public:
  CTestSchema()
      : KvPropletSchema(
            u"Test", "Test", "",
            {std::make_shared<KvPropletSchemaGroup>(
                 u"Set", "Set", "",
                 KvPropletSchemaElements{
                     std::make_shared<KvPropletSchemaFloat>(u"Size", "Size", "", 12, 0.1f, 0, 10, 2, "mm"),
                     std::make_shared<KvPropletSchemaInteger>(u"Count", "Count", "", 3, 1, 2, 10, ""),
                     std::make_shared<KvPropletSchemaMultiString>(
                         u"Kind", "Kind", "", "off",
                         std::vector<KvPropletSchemaMultiString::SOption>{
                             {"a", "A", true}, {"b", "B", true}, {"off", "Off", false}}),
                     std::make_shared<KvPropletSchemaFile>(u"File", "File", "", "x.stl", false, "Models,stl; ply"),
                 }),
             std::make_shared<KvPropletSchemaCallbackString>(
                 u"Note", "Note", "", "none", [] { return QStringList{"none", "some"}; },
                 [](const QString& text) { return text != "bad"; })}) {}

  uint32_t GetVersion() const override { return 2; }
  void UpdateCustomMembers(const KvPropletData& data) override {
    SetMemberVisible(c_note, data.Get(c_kind) == "b");
    SetMemberEnabled(u"Test.Set", data.Get(c_count) > 2);
  }
};

class CThing : public CStateClass {
 public:
  using CStateClass::CStateClass;
  CStateProplets<CTestSchema> Properties{this};
};

std::pair<bool, std::string> Repair(const CPropletKey<QString>& key, const char* value) {
  KvPropletData data;
  const bool wasGood = (data.Set(key, value), CTestSchema().FindElement(key)->Repair(data));
  return {wasGood, data.Get(key).toStdString()};
}

}  // namespace

TEST(PropletSchema, IsKnownByNameOnly) {
  const CbRTTI* const type = CbRTTI::Find("KvPropletSchema");
  ASSERT_TRUE(type);
  EXPECT_FALSE(type->create || type->bases[0]);
}

TEST(PropletData, ConvertsOnlyWhenAsked) {
  KvPropletData data;
  EXPECT_TRUE(data.SetValue(c_size, 5));
  EXPECT_FALSE(data.SetValue(c_size, 5));
  EXPECT_EQ(data.Find<float>(c_size), nullptr);
  EXPECT_EQ(data.Get(c_size), 5.0f);
  EXPECT_EQ(data.GetString(c_size), "5");
  EXPECT_TRUE(data.SetValue(c_size, 5.0f)) << "another type is another value";
  EXPECT_THROW(data.Get(c_count), CbException);
  EXPECT_TRUE(data.SetValue(u"null", CbVariant()));
  EXPECT_TRUE(data.HasValue(u"null"));
  EXPECT_EQ(data.Find<QString>(u"null"), nullptr);
}

TEST(PropletData, RenamesKeys) {
  KvPropletData data;
  EXPECT_TRUE(data.RenameKey(u"a", u"a"));
  EXPECT_FALSE(data.RenameKey(u"a", u"b"));
  data.SetValue(u"a", 1);
  data.SetValue(u"b", 2);
  EXPECT_TRUE(data.RenameKey(u"a", u"b"));
  EXPECT_FALSE(data.HasValue(u"a"));
  EXPECT_EQ(data.GetInt(u"b"), 1);
}

TEST(PropletData, IsStoredWithItsTypes) {
  KvPropletData data;
  data.SetValue(u"nothing", CbVariant());
  data.SetValue(u"bool", true);
  data.SetValue(u"float", 0.1f);
  data.SetValue(u"ä", QString("Größe"));
  data.SetValue(u"u64", std::numeric_limits<uint64_t>::max());
  QBuffer buffer;
  buffer.open(QIODevice::ReadWrite);
  CbStreamWriteBinary(buffer).Write(data);
  buffer.seek(0);
  CbStreamReadBinary reader(buffer);
  EXPECT_EQ(reader.Read<KvPropletData>(), data);

  QByteArray bytes = buffer.data();
  buffer.seek(0);
  buffer.buffer().chop(3);
  EXPECT_THROW(reader.Read<KvPropletData>(), CbExceptionStream) << "damaged data must not become defaults";
  bytes[0] = 3;
  buffer.seek(0);
  buffer.buffer() = bytes;
  EXPECT_THROW(reader.Read<KvPropletData>(), CbExceptionWrongFileVersion);
}

TEST(PropletSchema, RepairsWhatIsNotGood) {
  const CTestSchema schema;
  KvPropletData data;
  QStringList invalid;
  EXPECT_FALSE(schema.Validate(data, &invalid));
  EXPECT_EQ(invalid, (QStringList{"Test.Set.Size", "Test.Set.Count", "Test.Set.Kind", "Test.Set.File", "Test.Note"}));
  EXPECT_FALSE(schema.Repair(data));
  EXPECT_TRUE(schema.Repair(data));
  EXPECT_TRUE(schema.Validate(data));
  EXPECT_EQ(data.Get(c_size), 10.0f) << "the default lies within the limits";
  EXPECT_EQ(data.Get(c_kind), "a") << "the default can be chosen";

  const struct {
    const char* name;
    CbVariant value;
    float expected;
  } sizes[] = {{"too large", 12.5f, 10},
               {"too small", -1.0f, 0},
               {"another type", 5, 10},
               {"not a number", std::nanf(""), 10},
               {"infinite", std::numeric_limits<float>::infinity(), 10}};
  for (const auto& c : sizes) {
    data.SetValue(c_size, c.value);
    EXPECT_FALSE(schema.Validate(data)) << c.name;
    KvPropletData converted;
    schema.Convert(data, converted);
    EXPECT_EQ(*converted.Find<float>(c_size), c.expected) << c.name;
    EXPECT_FALSE(schema.Repair(data)) << c.name;
    EXPECT_EQ(data, converted) << c.name;
  }

  EXPECT_EQ(Repair(c_kind, "b"), std::pair(true, std::string("b")));
  EXPECT_EQ(Repair(c_kind, "off"), std::pair(false, std::string("a")));
  EXPECT_EQ(Repair(c_file, "/d.x/a.STL"), std::pair(true, std::string("/d.x/a.STL")));
  EXPECT_EQ(Repair(c_file, "/d.x/a.b.obj"), std::pair(false, std::string("/d.x/a.b.stl")));
  EXPECT_EQ(Repair(c_file, "/d.x/a"), std::pair(false, std::string("/d.x/a.stl")));
  EXPECT_EQ(Repair(c_file, "C:\\d.x\\a"), std::pair(false, std::string("C:/d.x/a.stl")));
  EXPECT_EQ(Repair(c_file, ""), std::pair(false, std::string("x.stl")));
  EXPECT_EQ(Repair(c_note, "bad"), std::pair(true, std::string("bad"))) << "only validation asks the validator";
  data.Set(c_note, "bad");
  EXPECT_FALSE(schema.Validate(data));
}

TEST(PropletSchema, KeepsVersionsApart) {
  const CTestSchema schema;
  KvPropletData data, target;
  schema.WriteDefaults(data);
  data.Remove(KvPropletSchema::c_versionKey);
  QStringList invalid;
  EXPECT_FALSE(schema.Validate(data, &invalid));
  EXPECT_TRUE(invalid.isEmpty());
  data.SetValue(u"unknown", 1);
  schema.Convert(data, target);
  EXPECT_FALSE(target.HasValue(u"unknown"));
  EXPECT_EQ(KvPropletSchema::GetStoredVersion(target), 2u);

  data.Set(KvPropletSchema::c_versionKey, 3);
  const KvPropletData before = target;
  EXPECT_THROW(schema.Convert(data, target), CbExceptionWrongFileVersion);
  EXPECT_EQ(target, before);
}

TEST(PropletSchema, GroupsKeepTheirKeysUnique) {
  const auto leaf = std::make_shared<KvPropletSchemaBool>(u"Leaf", "Leaf", "", false);
  const auto one = std::make_shared<KvPropletSchemaGroup>(u"One", "", "", KvPropletSchemaElements{leaf});
  const auto two = std::make_shared<KvPropletSchemaGroup>(u"Two", "", "", KvPropletSchemaElements{});
  EXPECT_THROW(one->InsertElement(std::make_shared<KvPropletSchemaBool>(u"Leaf", "", "", true), 0), CbException);
  EXPECT_EQ(one->FindElement(u"One"), nullptr);
  EXPECT_EQ(one->FindElement(u"One.Leaf"), leaf);
  two->InsertElement(leaf, 99);
  EXPECT_EQ(leaf->GetFullKey(), "Two.Leaf");
  EXPECT_TRUE(one->begin() == one->end());
  EXPECT_TRUE(leaf->Equals(*two->Clone()) == false && two->Equals(*two->Clone()));
}

TEST(PropletSchema, AttributesCarryLimitsAndOptions) {
  CTestSchema schema, other;
  KvPropletData attributes;
  schema.WriteAttributes(attributes);
  attributes.SetValue(u"Test.Set.Size.Max", 5.0f);
  attributes.SetValue(u"Test.Set.Size.Min", 1);  // another type
  attributes.SetValue(u"Test.Set.Kind.Options.b", false);
  other.ReadAttributes(attributes);
  const auto& size = dynamic_cast<const KvPropletSchemaFloat&>(*other.FindElement(c_size));
  EXPECT_EQ(size.GetMaximum(), 5);
  EXPECT_EQ(size.GetMinimum(), 0);
  EXPECT_FALSE(dynamic_cast<const KvPropletSchemaMultiString&>(*other.FindElement(c_kind)).IsOptionEnabled(u"b"));
}

TEST(PropletSchema, LevelsHoldForAllBelow) {
  const CTestSchema schema;
  const auto group = schema.FindElement(u"Test.Set");
  const auto size = schema.FindElement(c_size);
  EXPECT_TRUE(size->IsEnabled());
  group->SetCustomMember("Schema", {0, 1, false});
  EXPECT_FALSE(size->IsEnabled());
  EXPECT_TRUE(size->IsVisible());
  group->SetCustomMember("Schema", {0, 2, false});
  EXPECT_FALSE(size->IsVisible());
  group->SetCustomMember("Schema", {0, 2, true});
  EXPECT_TRUE(size->IsEnabled());
  size->SetCustomMember("Other", {1, 0, false});
  EXPECT_FALSE(size->IsEnabled());
  EXPECT_TRUE(size->IsVisible());
}

TEST(StateProplets, TellWhichValuesHaveChanged) {
  CStateManager<CThing> manager("Test");
  const auto& properties = manager->Properties;
  manager.Modify([](CThing& thing) { thing.BringUpToDate(); });
  EXPECT_TRUE(properties.IsChanged(c_size));
  manager.Update();
  EXPECT_FALSE(properties.IsChanged());
  EXPECT_FALSE(properties.IsChanged(c_size));

  int calls = 0;
  const CSubscription subscription = manager.Subscribe([](const CThing& t) { return &t.Properties; },
                                                       [&](const CThing& t) {
                                                         if (manager.IsInitialNotification()) return;
                                                         ++calls;
                                                         EXPECT_TRUE(t.Properties.IsChanged(c_size));
                                                         EXPECT_FALSE(t.Properties.IsChanged({c_kind, c_count}));
                                                       });
  manager.Update();
  manager.DispatchFunction([](CThing& t) { t.Properties.Modify().Set(c_size, 4); });
  manager.Update();
  EXPECT_EQ(calls, 1);
}

TEST(StateProplets, TakeOnlyKnownAndGoodValues) {
  CThing thing;
  KvPropletData values;
  values.Set(c_size, 99);
  values.SetValue(c_count, QString("5"));
  values.SetValue(u"Test.Set.Unknown", 1);
  thing.BringUpToDate();
  thing.Properties.SetValues(values);
  EXPECT_EQ(thing.Properties->Get(c_size), 10);
  EXPECT_EQ(thing.Properties->Get(c_count), 3);
  EXPECT_FALSE(thing.Properties->HasValue(u"Test.Set.Unknown"));
  EXPECT_TRUE(thing.IsInvalid());
}

TEST(StateProplets, ElementsFollowTheValues) {
  CThing thing;
  thing.BringUpToDate();
  const auto isVisible = [&](QStringView key) { return thing.Properties.GetSchema().FindElement(key)->IsVisible(); };
  EXPECT_FALSE(isVisible(c_note));
  thing.Properties.Modify().Set(c_kind, "b");
  thing.BringUpToDate();
  EXPECT_TRUE(isVisible(c_note));

  const auto copy = ReactiveState::Clone(thing);
  copy->Properties.Modify().Set(c_kind, "a");
  copy->BringUpToDate();
  EXPECT_TRUE(isVisible(c_note)) << "each has a schema of its own";
}

TEST(PropletOptions, ComeBackFromTheStore) {
  const CTestSchema schema;
  KvPropletData data, loaded;
  schema.WriteDefaults(data);
  data.Set(c_size, 0.1f);
  data.Set(c_note, "a \"b\", c\\n ü");
  data.SetValue(u"stale", 1);
  ASSERT_TRUE(SavePropletsToPersistentOptions("Test", data));
  data.Remove(u"stale");
  ASSERT_TRUE(SavePropletsToPersistentOptions("Test", data));
  EXPECT_TRUE(LoadPropletsFromPersistentOptions("Test", schema, loaded));
  EXPECT_EQ(loaded, data);
  EXPECT_FALSE(OptionStore::Read("Test").contains("stale"));

  data.Set(KvPropletSchema::c_versionKey, 99);
  ASSERT_TRUE(SavePropletsToPersistentOptions("Test", data));
  EXPECT_FALSE(LoadPropletsFromPersistentOptions("Test", schema, loaded));
  EXPECT_EQ(loaded.Get(c_size), 10) << "the defaults";
}
