#include "builder/state/AvailableModels.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <filesystem>

#include "builder/state/ModelFolder.h"
#include "builder/state/Placeholders.h"

namespace {

void Touch(const QString& path) {
  QFile file(path);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly)) << path.toStdString();
}

QStringList GetNames(const std::vector<CAvailableModels::SItem>& items) {
  QStringList names;
  for (const CAvailableModels::SItem& item : items) names << item.Name;
  return names;
}

}  // namespace

TEST(Placeholders, TakeIdAndSideOutOfFileTitles) {
  const struct {
    const char *sides, *pattern, *title, *id, *side;  // no id: no match
  } cases[] = {
      {"L|R,Left|Right", "{{id}}{{side}}", "12345L", "12345", "left"},
      {"L|R,Left|Right", "{{id}}{{side}}", "12345", nullptr, ""},
      {"L|R,Left|Right", "{{id}}{{side}}", "abcLeft", "abc", "left"},
      {"L|R,Left|Right", "{{id}}{{side}}", "12_R", "12_", "right"},
      {"L|R,Left|Right", "{{id}}", "12345R", "12345R", "right"},
      {"L|R,Left|Right", "{{id}}", "12345", "12345", ""},
      {"L|R,Left|Right", "{{id}}{{side}}", "12345r", nullptr, ""},
      {"L|R,Left|Right", "{{side}}_{{id}}", "Right_7", "7", "right"},
      {"L|R,Left|Right", "{{*}}", "12345L", "", ""},
      {"X|X", "{{id}}{{side}}", "12X", "12", ""},
      {"L|R,,Left", "{{id}}{{side}}", "12Left", "12", "left"},
      {"L|R", "{{id", "12L", nullptr, ""},
      {"(|R", "{{id}}{{side}}", "12R", nullptr, ""},
  };
  for (const auto& [sides, pattern, title, id, side] : cases) {
    CPlaceholders placeholders;
    placeholders.Properties.Modify().Set(VNB::PlaceholderProperties::Identification::Sides, sides);
    std::map<QString, QString> values;
    const bool isMatch = placeholders.MatchFileTitle(pattern, title, values);
    EXPECT_EQ(isMatch, id != nullptr) << pattern << " " << title;
    if (!isMatch || !id) continue;
    EXPECT_EQ(values["id"], id) << pattern << " " << title;
    EXPECT_EQ(values["side"], side) << pattern << " " << title;
  }
}

TEST(Placeholders, RecogniseDaysAsTheyAreWritten) {
  for (const bool isPadded : {true, false}) {
    CPlaceholders placeholders;
    if (!isPadded) placeholders.Properties.Modify().Set(VNB::PlaceholderProperties::Dates::DayFormat, "NoPadding");
    for (int day = 0; day <= 40; ++day) {
      const QString padded = QString("%1").arg(day, 2, 10, QChar('0')), plain = QString::number(day);
      const bool isDay = day >= 1 && day <= 31;
      std::map<QString, QString> values;
      EXPECT_EQ(placeholders.MatchFileTitle("{{day}}", isPadded ? padded : plain, values), isDay) << day;
      if (day >= 10) continue;
      EXPECT_FALSE(placeholders.MatchFileTitle("{{day}}", isPadded ? plain : padded, values)) << day;
    }
  }
}

TEST(AvailableModels, ListsModelFilesOnly) {
  const QTemporaryDir folder;
  for (const char* name : {"a.stl", "b.STL", "c.obj", "d.ply", ".e.stl", "f.stl.txt", "g"}) {
    Touch(folder.filePath(name));
  }
  QDir(folder.path()).mkdir("h.stl");

  CAvailableModels models;
  models.ScanDirectories({folder.path(), "/nowhere"}, "{{*}}", CPlaceholders(), "ITEs", "<Default>");
  EXPECT_EQ(GetNames(models.Items), QStringList({"a", "b", "d"}));
  EXPECT_EQ(models.Items->at(1).FilePath, folder.filePath("b.STL"));
  EXPECT_EQ(models.Items->at(1).DirectoryPreset, "ITEs");

  // A change of the folder shows at once, also right after it was listed.
  Touch(folder.filePath("xAbY.stl"));
  models.ClearItems();
  models.SetFilter("aB");
  models.ScanDirectories({folder.path()}, "{{*}}", CPlaceholders(), "ITEs", "<Default>");
  EXPECT_EQ(GetNames(models.Items), QStringList({"xAbY"}));
  models.ClearItems();
  models.SetFilter("st");
  models.ScanDirectories({folder.path()}, "{{*}}", CPlaceholders(), "ITEs", "<Default>");
  EXPECT_TRUE(models.Items->empty()) << "the filter is for titles, not for extensions";
}

TEST(ModelFolder, RemembersNoFailure) {
  const QTemporaryDir folder;
  Touch(folder.filePath("a.stl"));
  const auto hourAgo = std::filesystem::file_time_type::clock::now() - std::chrono::hours(1);
  std::filesystem::last_write_time(folder.path().toStdString(), hourAgo);

  // For a moment it cannot be opened, as on a network drive. Permissions would not stop root.
  rlimit usual;
  getrlimit(RLIMIT_NOFILE, &usual);
  const rlimit none{0, usual.rlim_max};
  setrlimit(RLIMIT_NOFILE, &none);
  const size_t meanwhile = ListModelFiles(folder.path()).size();
  setrlimit(RLIMIT_NOFILE, &usual);
  EXPECT_EQ(meanwhile, 0u);
  EXPECT_EQ(ListModelFiles(folder.path()).size(), 1u);
}

TEST(AvailableModels, SaysWhenSomethingIsLeftOut) {
  const QTemporaryDir full, more;
  for (int i = 0; i < 200; ++i) Touch(full.filePath(QString("x%1.stl").arg(i)));
  Touch(more.filePath("x.stl"));

  CAvailableModels models;
  models.SetFilter("x");
  const CPlaceholders placeholders;
  models.ScanDirectories({full.path()}, "{{*}}", placeholders, "A", "A");
  EXPECT_EQ(models.Items->size(), 200u);
  EXPECT_FALSE(models.Items->back().IsMoreMarker) << "nothing was left out";
  models.ScanDirectories({more.path()}, "{{*}}", placeholders, "B", "B");
  EXPECT_EQ(models.Items->size(), 201u) << "other presets have room of their own";
  for (int i = 0; i < 2; ++i) models.ScanDirectories({more.path()}, "{{*}}", placeholders, "A", "A");
  ASSERT_EQ(models.Items->size(), 202u);
  EXPECT_TRUE(models.Items->back().IsMoreMarker);
  EXPECT_EQ(models.Items->back().Name, "...");
}

TEST(AvailableModels, GroupsFilesOfOneOrder) {
  CAvailableModels models;
  const auto add = [&](const char* id, const char* path) {
    CAvailableModels::SItem item;
    item.ID = id;
    item.Name = item.FilePath = path;
    models.Items.Modify().push_back(item);
    models.SelectItem(path, true);
  };
  add("42", "a");
  add("", "b");
  add("42", "c");
  add("", "d");
  models.SelectItem("gone", true);
  models.SelectItem("c", false);

  QStringList groups;
  for (const auto& group : models.GetSelectedItemGroups()) groups << GetNames(group).join('+');
  EXPECT_EQ(groups, QStringList({"a+c", "b", "d"}));
  EXPECT_EQ(GetNames(models.GetSelectedItems()), QStringList({"a", "b", "d"}));
}
