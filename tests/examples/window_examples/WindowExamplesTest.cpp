#include <gtest/gtest.h>

#include <QImage>
#include <QProcess>
#include <QTemporaryDir>
#include <algorithm>
#include <vector>

TEST(WindowExamples, EachPartDrawsAPictureOfItsOwn) {
  std::vector<QStringList> commands = {{VNB_CONTROL_GALLERY, "--dark"}};
  for (const char* const part :
       {"window", "texts", "grids", "sheet", "preferences", "messages", "panes", "progress", "icons"}) {
    commands.push_back({VNB_CONTROL_GALLERY, "--show", part});
  }
  for (const char* const sheet : {"first-start", "printer", "platform", "job", "export"}) {
    commands.push_back({VNB_SHOW_SHEETS, sheet});
  }

  std::vector<QImage> pictures;
  for (const QStringList& command : commands) {
    SCOPED_TRACE(command.join(' ').toStdString());
    const QTemporaryDir folder;
    const QString path = folder.filePath("picture.png");
    EXPECT_EQ(QProcess::execute(command.front(), command.mid(1) << "--picture" << path), 0);
    const QImage picture(path);
    ASSERT_FALSE(picture.isNull());
    QImage blank = picture;
    blank.fill(picture.pixel(0, 0));
    EXPECT_NE(picture, blank);
    EXPECT_EQ(std::ranges::count(pictures, picture), 0);
    pictures.push_back(picture);
  }
}
