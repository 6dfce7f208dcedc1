#include "view3d/messages/SceneDocking.h"

#include <QBuffer>
#include <QDeadlineTimer>
#include <QHostAddress>
#include <QNetworkProxy>
#include <QPointer>
#include <QTcpSocket>
#include <algorithm>
#include <exception>
#include <iostream>
#include <optional>
#include <span>
#include <string>
#include <thread>

#include "foundation/base/StreamBinary.h"
#include "view3d/cameras/CameraObject.h"
#include "view3d/render/D3DScene.h"
#include "view3d/render/Shader.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

using Path = std::vector<uint32_t>;

enum class ECode : uint32_t { End = 1, Element = 2, Structure = 3, GroupChanged = 4, Load = 5, Refresh = 6 };
enum class EKind : uint32_t { Root = 1, Group = 2, Object = 3, Camera = 4, Shader = 5 };

constexpr uint32_t c_scene = 0, c_topLevelGroup = 0, c_viewGroup = 1;  // the first two entries of a path
constexpr uint32_t c_longestPath = 1024;                               // a longer one is no path: the link ends
constexpr qint64 c_readBufferSize = 4096;      // so that a flood of commands is answered in portions, between frames
constexpr qint64 c_largestBacklog = 64 << 20;  // bytes that a tool has not read; beyond them it gets no more messages
constexpr std::chrono::milliseconds c_connectInterval{30};

// Paths

/// Nothing for an object that is no member of the top level group or the view group.
std::optional<Path> FindPath(const KvSceneObject& object) {
  const KvSceneGraph* const graph = object.GetSceneGraph();
  if (!graph) return std::nullopt;
  if (&object == &graph->GetSceneObjects()) return Path{c_scene, c_topLevelGroup};
  if (&object == &graph->GetViewObjects()) return Path{c_scene, c_viewGroup};

  const KvGroupObject* const father = object.GetFather();
  std::optional<Path> path = father ? FindPath(*father) : std::nullopt;
  if (!path) return std::nullopt;
  path->push_back(father->FindIndex(object));
  return path->back() < father->GetObjectCount() ? path : std::nullopt;
}

const KvSceneObject* FindElement(const KvGroupObject& root, std::span<const uint32_t> indices) {
  const KvSceneObject* element = &root;
  for (const uint32_t index : indices) {
    const auto* group = dynamic_cast<const KvGroupObject*>(element);
    element = group ? group->GetObject(index) : nullptr;
  }
  return element;
}

// Messages. They carry no length, so each is made whole before any of it is sent.

template <class WriteBody>
QByteArray MakeMessage(ECode code, const WriteBody& writeBody) {
  QBuffer buffer;
  buffer.open(QIODevice::WriteOnly);
  CbStreamWriteBinary stream(buffer);
  stream.Write(static_cast<uint32_t>(code));
  writeBody(stream);
  return buffer.data();
}

void WritePath(CbStreamWriteBinary& stream, const Path& path) {
  stream.Write(static_cast<uint32_t>(path.size()));
  stream.WriteArray(path);
}

struct SRecord {
  Path path;
  QString name;
  EKind kind;
};

EKind GetKind(const KvSceneObject& object) {
  if (object.IsKindOf(KvGroupObject::RTTI)) return object.GetFather() ? EKind::Group : EKind::Root;
  if (object.IsKindOf(KvCameraObject::RTTI)) return EKind::Camera;
  return object.IsKindOf(KvShader::RTTI) ? EKind::Shader : EKind::Object;
}

void AppendRecords(const KvSceneObject& object, Path path, std::vector<SRecord>& records) {
  records.push_back({path, object.GetName(), GetKind(object)});
  const auto* group = dynamic_cast<const KvGroupObject*>(&object);
  if (!group) return;
  path.push_back(0);
  for (const KvSceneObject* member : group->GetObjectList()) {
    AppendRecords(*member, path, records);
    ++path.back();
  }
}

QByteArray MakeRecordsMessage(ECode code, const std::vector<SRecord>& records) {
  return MakeMessage(code, [&](CbStreamWriteBinary& stream) {
    stream.Write(static_cast<uint32_t>(records.size()));
    for (const SRecord& record : records) {
      WritePath(stream, record.path);
      stream.Write(record.name);
      stream.Write(static_cast<uint32_t>(record.kind));
    }
  });
}

}  // namespace

/// The connection to one tool. Whoever calls it holds a share: a message box may end the link meanwhile.
class KvSceneDocking::CLink : public std::enable_shared_from_this<CLink> {
 public:
  CLink(KvD3DScene& scene, QObject& parent) : scene_(scene), socket_(new QTcpSocket(&parent)) {
    socket_->setProxy(QNetworkProxy::NoProxy);
    socket_->setReadBufferSize(c_readBufferSize);
    QObject::connect(socket_, &QTcpSocket::readyRead, [this] { shared_from_this()->readCommands(); });
  }
  ~CLink() {
    Close();
    if (socket_) socket_->deleteLater();
  }

  void BeginConnecting(uint16_t port) { socket_->connectToHost(QHostAddress::LocalHost, port); }
  bool Connect(uint16_t port, std::chrono::milliseconds patience) {
    const QDeadlineTimer deadline(patience);
    while (true) {
      BeginConnecting(port);
      const qint64 limit = std::max<qint64>(deadline.remainingTime(), c_connectInterval.count());
      if (socket_->waitForConnected(static_cast<int>(limit))) return true;
      socket_->abort();
      if (deadline.hasExpired()) return false;
      std::this_thread::sleep_for(c_connectInterval);
    }
  }
  /// From now on the scene is not touched any more.
  void Close() {
    if (!socket_) return;
    QObject::disconnect(socket_, &QTcpSocket::readyRead, nullptr, nullptr);
    socket_->abort();
  }
  bool IsOpen() const { return socket_ && socket_->state() != QAbstractSocket::UnconnectedState; }
  bool IsWriteable() const { return IsOpen() && socket_->bytesToWrite() < c_largestBacklog; }
  bool Shows(const KvObservable& graph) const { return IsOpen() && graph_ == &graph; }

  bool Send(const QByteArray& message) {
    if (!IsWriteable() || socket_->write(message) != message.size()) return false;
    socket_->flush();  // as much as the system takes now; the event loop sends the rest
    return true;
  }

  void SendStructure() {
    if (!IsWriteable()) return;
    std::vector<SRecord> records{{{c_scene}, "Inspected Scene", EKind::Root}};
    AppendRecords(graph_->GetSceneObjects(), {c_scene, c_topLevelGroup}, records);
    AppendRecords(graph_->GetViewObjects(), {c_scene, c_viewGroup}, records);
    Send(MakeRecordsMessage(ECode::Structure, records));
  }

  bool SendElement(const Path& path) {
    if (!IsWriteable()) return false;
    const KvSceneObject* const element = findLoadable(path);
    if (!element) return false;
    try {
      return Send(MakeMessage(ECode::Element, [&](CbStreamWriteBinary& stream) {
        stream.Write(std::string(element->GetClassName()));
        WritePath(stream, path);
        element->Serialize(stream);
      }));
    } catch (const std::exception& failure) {  // not every object can be stored, nor one whose data is locked
      std::cerr << "\"" << element->GetName().toStdString() << "\" cannot be inspected: " << failure.what() << "\n";
      return false;
    }
  }

  void AwaitPath() {
    expected_ = EExpected::PathLength;
    readCommands();
  }

 private:
  enum class EExpected { Command, PathLength, PathEntry };

  const KvSceneObject* findLoadable(const Path& path) {
    constexpr size_t c_rootGroupEntry = 1;
    if (path.size() <= c_rootGroupEntry) {
      scene_.GetMessageDisplayer().Show(
          "Mit dem aktuellen Stand der Serialisierung ist es nicht möglich, einen kompletten Szenengraphen zu laden.");
    } else if (path[c_rootGroupEntry] == c_viewGroup) {
      scene_.GetMessageDisplayer().Show(
          "Mit dem aktuellen Stand der Serialisierung ist es unsicher, View-Objekte zu serialisieren.");
    } else if (path[c_rootGroupEntry] == c_topLevelGroup) {
      return FindElement(graph_->GetSceneObjects(), std::span(path).subspan(c_rootGroupEntry + 1));
    }
    return nullptr;
  }

  /// All that a tool sends is numbers; one that has come in part waits in the socket for its rest.
  void readCommands() {
    while (IsOpen() && socket_->bytesAvailable() >= qint64{sizeof(uint32_t)}) {
      take(CbStreamReadBinary(*socket_).Read<uint32_t>());
    }
  }

  void take(uint32_t number) {
    if (expected_ == EExpected::Command) return obey(static_cast<ECode>(number));
    if (expected_ == EExpected::PathLength) {
      if (number > c_longestPath) return Close();
      pathLength_ = number;
      path_.clear();
      expected_ = EExpected::PathEntry;
    } else {
      path_.push_back(number);
    }
    if (path_.size() < pathLength_) return;
    expected_ = EExpected::Command;
    SendElement(std::exchange(path_, {}));
  }

  void obey(ECode command) {
    if (command == ECode::End) Close();
    if (command == ECode::Load) expected_ = EExpected::PathLength;
    if (command == ECode::Refresh) SendStructure();
  }

  KvD3DScene& scene_;
  const KvSceneGraph* const graph_ = &scene_.GetSceneGraph();
  const QPointer<QTcpSocket> socket_;
  EExpected expected_ = EExpected::Command;
  uint32_t pathLength_ = 0;
  Path path_;
};

KvSceneDocking::KvSceneDocking(std::chrono::milliseconds patience) : patience_(patience) {}

KvSceneDocking::~KvSceneDocking() {
  for (const auto& [port, link] : links_) link->Send(MakeMessage(ECode::End, [](CbStreamWriteBinary&) {}));
}

std::shared_ptr<KvSceneDocking::CLink> KvSceneDocking::findLink(uint16_t port) {
  std::erase_if(links_, [](const auto& entry) { return !entry.second->IsOpen(); });
  const auto entry = links_.find(port);
  return entry == links_.end() ? nullptr : entry->second;
}

std::vector<std::shared_ptr<KvSceneDocking::CLink>> KvSceneDocking::findLinks(const KvObservable& graph) const {
  std::vector<std::shared_ptr<CLink>> found;
  for (const auto& [port, link] : links_) {
    if (link->Shows(graph)) found.push_back(link);
  }
  return found;
}

int64_t KvSceneDocking::OnSceneConnect(uint16_t port, KvD3DScene& scene) {
  const bool wasLinked = findLink(port) != nullptr;
  OnDisconnect(port);
  const auto link = std::make_shared<CLink>(scene, sockets_);
  if (wasLinked) {
    link->BeginConnecting(port);
  } else if (link->Connect(port, patience_)) {
    link->SendStructure();
  } else {
    scene.GetMessageDisplayer().Show("Lomarek reagiert nicht.");
    return c_failed;
  }
  links_[port] = link;
  for (const EMessage message : {EMessage::Destroyed, EMessage::Changed, EMessage::Regrouped}) {
    Observe(scene.GetSceneGraph(), message);
  }
  return c_connected;
}

void KvSceneDocking::OnDisconnect(uint16_t port) {
  if (const auto link = findLink(port)) link->Close();
  links_.erase(port);
}

void KvSceneDocking::OnWantRefresh(uint16_t port) {
  if (const auto link = findLink(port)) link->SendStructure();
}

void KvSceneDocking::OnWantLoad(uint16_t port) {
  if (const auto link = findLink(port)) link->AwaitPath();
}

bool KvSceneDocking::InspectObject(const KvSceneObject& object) {
  const std::optional<Path> path = FindPath(object);
  if (!path) return false;
  bool isSent = true;
  for (const auto& link : findLinks(*object.GetSceneGraph())) isSent &= link->SendElement(*path);
  return isSent;
}

void KvSceneDocking::Update(KvObservable& sender, EMessage message, void* data) {
  const auto links = findLinks(sender);
  if (message == EMessage::Destroyed) {
    for (const auto& link : links) link->Close();
    return;
  }
  if (std::ranges::none_of(links, &CLink::IsWriteable)) return;

  const auto* const group = message == EMessage::Regrouped
                                ? static_cast<const KvGroupObject*>(data)
                                : dynamic_cast<const KvGroupObject*>(static_cast<const KvSceneObjectBase*>(data));
  const std::optional<Path> path = group ? FindPath(*group) : std::nullopt;
  if (!path) return;
  std::vector<SRecord> records;
  AppendRecords(*group, *path, records);
  const QByteArray changed = MakeRecordsMessage(ECode::GroupChanged, records);
  for (const auto& link : links) link->Send(changed);
}
