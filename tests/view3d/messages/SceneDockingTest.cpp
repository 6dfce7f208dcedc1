#include "view3d/messages/SceneDocking.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QStringList>
#include <QTcpServer>
#include <QTcpSocket>
#include <QtEndian>
#include <optional>

#include "tests/support/GuiApplication.h"
#include "tests/support/Meshes.h"
#include "tests/support/Threads.h"
#include "tests/view3d/Scenes.h"
#include "view3d/effects/EffectPhong.h"

namespace {

constexpr uint32_t c_end = 1, c_element = 2, c_structure = 3, c_groupChanged = 4, c_load = 5, c_refresh = 6;

/// The inspection tool's end of a link.
class CTool {
 public:
  CTool() { server_.listen(QHostAddress::LocalHost); }
  uint16_t GetPort() const { return server_.serverPort(); }
  void Accept() {
    ASSERT_TRUE(ProcessEventsUntil([&] { return server_.hasPendingConnections(); }));
    socket_ = server_.nextPendingConnection();
  }
  bool SeesTheEnd() const {
    return ProcessEventsUntil([&] { return socket_->state() == QAbstractSocket::UnconnectedState; });
  }
  void StopReading() { socket_->setReadBufferSize(1); }

  /// Byte by byte, and the other side has its turn after each.
  void Write(const std::vector<uint32_t>& numbers) {
    for (const uint32_t number : numbers) {
      for (int shift = 0; shift < 32; shift += 8) {
        socket_->putChar(static_cast<char>(number >> shift));
        socket_->flush();
        QCoreApplication::processEvents();
      }
    }
  }
  QByteArray Read(qint64 size) {
    if (!ProcessEventsUntil([&] { return socket_->bytesAvailable() >= size; })) throw CbException("Nothing came.");
    return socket_->read(size);
  }
  uint32_t ReadNumber() { return qFromLittleEndian<uint32_t>(Read(4).constData()); }
  QString ReadText() { return QString::fromUtf8(Read(ReadNumber())); }
  QString ReadPath() {
    QStringList entries;
    for (uint32_t count = ReadNumber(); count > 0; --count) entries << QString::number(ReadNumber());
    return entries.join('.');
  }
  /// Each as "path name kind".
  std::vector<std::string> ReadRecords(uint32_t code) {
    EXPECT_EQ(ReadNumber(), code);
    std::vector<std::string> records;
    for (uint32_t count = ReadNumber(); count > 0; --count) {
      const QString path = ReadPath(), name = ReadText();
      records.push_back(QString("%1 %2 %3").arg(path, name).arg(ReadNumber()).toStdString());
    }
    return records;
  }

 private:
  QTcpServer server_;
  QTcpSocket* socket_ = nullptr;
};

struct SDisplayer : IMessageDisplayer {
  explicit SDisplayer(QStringList& texts) : shown(texts) {}
  int Show(const QString& text) override { return shown << text, 0; }
  QStringList& shown;
};

struct SceneDocking : testing::Test {
  static void SetUpTestSuite() { EnsureGuiApplication(); }
  SceneDocking() { graph.RemoveAllViewItems(); }

  void Connect(CTool& to, KvD3DScene& from) {
    ASSERT_EQ(docking->OnSceneConnect(to.GetPort(), from), KvSceneDocking::c_connected);
    to.Accept();
  }
  template <class T = KvGroupObject>
  T& Add(KvGroupObject& father, const QString& name) {
    auto object = std::make_unique<T>();
    object->SetName(name);
    return father.AppendItem(std::move(object));
  }

  QStringList shown;
  KvD3DScene scene{std::make_unique<SDisplayer>(shown), "Test"};
  KvSceneGraph& graph = scene.GetSceneGraph();
  CTool tool;
  std::optional<KvSceneDocking> docking{std::chrono::seconds(30)};
};

using Records = std::vector<std::string>;

}  // namespace

TEST_F(SceneDocking, AnEmptySceneByteForByte) {
  Connect(tool, scene);
  const QByteArray expected = QByteArray::fromHex("03000000 03000000 01000000 00000000 0f000000") + "Inspected Scene" +
                              QByteArray::fromHex("01000000 02000000 00000000 00000000 0f000000") + "top level group" +
                              QByteArray::fromHex("01000000 02000000 00000000 01000000 11000000") +
                              "view static group" + QByteArray::fromHex("01000000");
  EXPECT_EQ(tool.Read(expected.size()), expected);
  docking.reset();
  EXPECT_EQ(tool.ReadNumber(), c_end);
  EXPECT_TRUE(tool.SeesTheEnd());
}

TEST_F(SceneDocking, TellsTheTreeAndItsChanges) {
  KvGroupObject& outer = Add(graph.GetSceneObjects(), "außen");
  KvGroupObject& inner = Add(outer, "inner");
  auto& leaf = Add<KvTriangulationObject>(inner, "leaf");
  Add<KvCameraObject>(outer, "eye");
  Add<KvEffectPhong>(graph.GetViewObjects(), "phong");
  const Records tree{"0 Inspected Scene 1", "0.0 top level group 1", "0.0.0 außen 2",           "0.0.0.0 inner 2",
                     "0.0.0.0.0 leaf 3",    "0.0.0.1 eye 4",         "0.1 view static group 1", "0.1.0 phong 5"};
  Connect(tool, scene);
  EXPECT_EQ(tool.ReadRecords(c_structure), tree);
  tool.Write({99, c_refresh});
  EXPECT_EQ(tool.ReadRecords(c_structure), tree);

  leaf.SetName("no group");
  graph.GetSceneControlObjects().SetName("no scene object");
  Add(graph.GetPostProcessObjects(), "in no root group");
  inner.SetName("renamed");
  EXPECT_EQ(tool.ReadRecords(c_groupChanged), (Records{"0.0.0.0 renamed 2", "0.0.0.0.0 no group 3"}));
  outer.RemoveItem(inner);
  EXPECT_EQ(tool.ReadRecords(c_groupChanged), (Records{"0.0.0 außen 2", "0.0.0.0 eye 4"}));
  tool.Write({c_end});
  EXPECT_TRUE(tool.SeesTheEnd());
}

TEST_F(SceneDocking, ALoadedElementDrawsLikeItsOriginal) {
  CTestScene original, copy;
  KvGroupObject& group = Add(original.GetSceneGraph().GetSceneObjects(), "group");
  group.SetRotation(CbMatrix4Rf::CreateRotation({1, 1, 0}, 0.5f));
  auto ring = std::make_shared<Geometry::CTriangulation>(TestMeshes::MakeRing(5, 2, 8, 6));
  group.AppendItem(std::make_unique<KvTriangulationObject>(ring)).SetTranslation({1, 2, 3});
  original.LookFrom({1, 2, 3});
  original.Draw();
  QBuffer stored;  // for its length, which the message does not tell
  stored.open(QIODevice::ReadWrite);
  CbStreamWriteBinary counting(stored);
  group.Serialize(counting);

  CTool second;
  for (CTool* each : {&tool, &second}) {
    Connect(*each, original);
    each->ReadRecords(c_structure);
  }
  tool.Write({c_load, 3, 0, 0, 0});
  const auto expectElement = [&](CTool& from) {
    EXPECT_EQ(from.ReadNumber(), c_element);
    auto loaded = CreateByName<KvSceneObject>(from.ReadText().toStdString());
    EXPECT_EQ(from.ReadPath(), "0.0.0");
    QByteArray bytes = from.Read(stored.size());
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    CbStreamReadBinary stream(buffer);
    loaded->Serialize(stream);
    copy.GetSceneGraph().RemoveAllItems();
    copy.GetSceneGraph().AppendItem(std::move(loaded));
    copy.LookFrom({1, 2, 3});
    EXPECT_TRUE(copy.Draw() == original.Draw());
  };
  expectElement(tool);
  EXPECT_TRUE(docking->InspectObject(group));
  expectElement(tool);
  expectElement(second);
}

TEST_F(SceneDocking, WhatCannotBeLoadedSendsNothing) {
  auto& throwing = Add<KvTriangulationObject>(graph.GetSceneObjects(), "expected by the test");
  throwing.SetData(nullptr);
  Connect(tool, scene);
  tool.ReadRecords(c_structure);
  const std::vector<uint32_t> paths[] = {{0},          {1, 0},          {2, 0, 1},   {2, 0, 2},
                                         {3, 0, 0, 1}, {4, 0, 0, 0, 0}, {3, 0, 0, 0}};
  for (const auto& path : paths) {
    tool.Write({c_load});
    tool.Write(path);
  }
  EXPECT_FALSE(docking->InspectObject(throwing));
  EXPECT_FALSE(docking->InspectObject(graph.GetPostProcessObjects()));
  tool.Write({c_refresh});
  EXPECT_EQ(tool.ReadRecords(c_structure).size(), 4u);
  ASSERT_EQ(shown.size(), 3);
  EXPECT_TRUE(shown[1].endsWith("nicht möglich, einen kompletten Szenengraphen zu laden."));
  EXPECT_TRUE(shown[2].endsWith("unsicher, View-Objekte zu serialisieren."));

  tool.Write({c_load, 0xFFFFFFFF});
  EXPECT_TRUE(tool.SeesTheEnd());
}

TEST_F(SceneDocking, ALinkIsMovedToAnotherSceneAndEndsWithIt) {
  Connect(tool, scene);
  tool.Write({c_load, 3, 0});  // cut off: the next connection does not go on from there
  {
    CTestScene other;
    Connect(tool, other);
    Add(graph.GetSceneObjects(), "in the former scene");
    tool.Write({c_refresh});
    EXPECT_GT(tool.ReadRecords(c_structure).size(), 4u);
  }
  EXPECT_TRUE(tool.SeesTheEnd());
  docking->OnWantRefresh(tool.GetPort());

  Connect(tool, scene);
  docking->OnDisconnect(tool.GetPort());
  EXPECT_TRUE(tool.SeesTheEnd());
}

TEST_F(SceneDocking, AToolThatNeverReadsHoldsNobodyUp) {
  KvGroupObject& large = Add(graph.GetSceneObjects(), QString(4 << 20, 'x'));
  Connect(tool, scene);
  tool.StopReading();
  CTool reader;
  Connect(reader, scene);
  reader.ReadRecords(c_structure);
  for (int i = 0; i < 24; ++i) docking->OnWantRefresh(tool.GetPort());
  large.SetName("small");
  EXPECT_EQ(reader.ReadRecords(c_groupChanged), Records{"0.0.0 small 2"});
  EXPECT_FALSE(docking->InspectObject(large)) << "what waits for the tool must not grow without end";
}

TEST_F(SceneDocking, SaysSoWhenNoToolListens) {
  const uint16_t port = CTool().GetPort();
  EXPECT_EQ(KvSceneDocking(std::chrono::milliseconds(40)).OnSceneConnect(port, scene), KvSceneDocking::c_failed);
  EXPECT_EQ(shown, QStringList{"Lomarek reagiert nicht."});
}
