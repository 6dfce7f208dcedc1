#include "foundation/base/Help.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QUrl>
#include <set>
#include <vector>

#include "tests/support/GuiApplication.h"
#include "tests/support/SourceTree.h"
#include "tests/support/Threads.h"

namespace {

const QStringList c_languages = {"en", "de"};

QDir GetFolder(const QString& language) { return InSourceTree("data/Help/VNBuilder (" + language + ")"); }

/// What the expression's group captures, wherever it fits in the file.
QStringList FindAll(const QString& path, const QString& expression) {
  QFile file(path);
  EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << qPrintable(path);
  QStringList found;
  for (const auto& match : QRegularExpression(expression).globalMatch(QString::fromUtf8(file.readAll())))
    found << match.captured(1);
  return found;
}

/// Read from the header, so that a new topic cannot be forgotten here. The index is not among them.
std::vector<EHelpTopic> ListTopics() {
  const QString header = InSourceTree("foundation/base/Help.h");
  std::vector<EHelpTopic> topics = {EHelpTopic::ErrorReports};
  for (const QString& id : FindAll(header, R"(= c_firstDialogTopic \+ (\d+),)"))
    topics.push_back(EHelpTopic{c_firstDialogTopic + id.toUInt()});
  const QStringList enumerators = FindAll(header, R"(\n  ([A-Z]\w+)(?: = [^,;]+)?,)");
  EXPECT_EQ(enumerators.size(), std::ssize(topics) + 1) << "a topic is numbered in a way that this test cannot read";
  return topics;
}

TEST(HelpPages, EveryTopicHasItsOwnInEveryLanguage) {
  for (const EHelpTopic topic : ListTopics()) {
    const QString name = QString::number(static_cast<uint32_t>(topic)) + ".html";
    for (const QString& language : c_languages) {
      EXPECT_EQ(FindHelpPage(InSourceTree("data"), language, topic).toStdString(),
                GetFolder(language).absoluteFilePath(name).toStdString());
    }
  }
}

TEST(HelpPages, NoLinkIsDeadAndNoPageOutOfReach) {
  std::set<QString> reached;
  for (QStringList waiting = {GetFolder("en").filePath("index.html")}; !waiting.isEmpty();) {
    const QString page = waiting.takeLast();
    if (!reached.insert(page).second) continue;
    for (const QString& link : FindAll(page, R"re((?:href|src)="([^"]*)")re")) {
      SCOPED_TRACE(qPrintable(page + " links to " + link));
      const QUrl url = QUrl::fromLocalFile(page).resolved(QUrl(link));
      const QString target = url.toLocalFile();
      ASSERT_TRUE(QFileInfo(target).isFile());
      EXPECT_TRUE(!url.hasFragment() || FindAll(target, R"re( id="([^"]*)")re").contains(url.fragment()));
      waiting << target;
    }
  }
  for (const QString& language : c_languages) {
    for (const QFileInfo& page : GetFolder(language).entryInfoList(QDir::Files))
      EXPECT_TRUE(reached.contains(page.filePath())) << qPrintable(page.filePath());
  }
}

/// The languages are kept by hand: this finds the paragraph that only one of them got.
TEST(HelpPages, AreBuiltAlikeInBothLanguages) {
  const QDir english = GetFolder("en"), german = GetFolder("de");
  ASSERT_EQ(english.entryList(QDir::Files), german.entryList(QDir::Files));
  const auto outline = [](const QString& page) { return FindAll(page, R"(<(h\d|p|li|tr)\b)").join(' ').toStdString(); };
  for (const QString& name : english.entryList(QDir::Files))
    EXPECT_EQ(outline(english.filePath(name)), outline(german.filePath(name))) << qPrintable(name);
}

}  // namespace

TEST(Help, WithoutABrowserTheOperatorLearnsWhereThePageLies) {
  EnsureGuiApplication();
  const QTemporaryDir programs;
  const auto restorePath = qScopeGuard([path = qgetenv("PATH")] { qputenv("PATH", path); });
  qputenv("PATH", programs.path().toUtf8());
  const QString data = InSourceTree("data");
  for (const bool hasOpener : {false, true}) {
    if (hasOpener) QFile::link("/bin/false", programs.filePath("xdg-open"));  // as if it found no browser
    QString told;
    ShowHelp(data, "de", EHelpTopic::Export, [&](const QString& message) { told = message; });
    ASSERT_TRUE(ProcessEventsUntil([&] { return !told.isEmpty(); })) << hasOpener;
    EXPECT_TRUE(told.endsWith(FindHelpPage(data, "de", EHelpTopic::Export)));
  }
}
