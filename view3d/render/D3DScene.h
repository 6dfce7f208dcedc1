#pragma once

#include <exception>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include <QImage>
#include <QPoint>

#include "foundation/base/ClassName.h"
#include "foundation/base/Color.h"
#include "foundation/base/MessageDisplayer.h"
#include "foundation/base/Observable.h"
#include "foundation/base/Signal.h"
#include "foundation/math/Vector.h"
#include "view3d/scenegraph/PickOptions.h"

class KvBoundingSphere;
class KvPickInfo;
class KvPickInfoList;
struct KvRay;
class KvSceneGraph;
class KvSceneObject;
class KvSceneObjectList;
class KvSceneObjectPositioner;
class QTimer;

namespace Graphics {
class CDepthStencil;
class CDevice;
enum class EImageFileFormat : uint32_t;
}  // namespace Graphics

/// The mouse cursors that every scene knows. A caller's own ones take any other value.
enum class ECursorShape : uint32_t {
  Arrow = 1,
  Wait,
  Busy,
  Hand,
  UpArrow,
  Cross,
  Forbidden,
  Help,
  Text,
  SizeAll,
  SizeFallingDiagonal,
  SizeRisingDiagonal,
  SizeHorizontal,
  SizeVertical,
};

/// A cursor of the system, or a picture. Unlike a QCursor it can exist in a program without a window system.
struct SCursor {
  Qt::CursorShape shape = Qt::ArrowCursor;
  QImage picture = {};  ///< shown instead of the shape unless it is null
  QPoint hotSpot = {};  ///< the pixel of the picture that points
};

/// A 3D scene that draws itself into a picture. It needs no window: whoever shows it tells it its size and whether it
/// can be seen, and paints GetPicture.
///
///     KvD3DScene scene(std::make_unique<IMessageDisplayer>(), "Preview");
///     scene.Create(800, 600);
///     ... scene.GetSceneGraph().AppendItem(...), scene.SetActiveCamera("camera", &object, true);
///     scene.SetWindowVisibilityIgnored(true);
///     if (scene.Render()) scene.GetPicture().save("preview.png");
///
/// It never draws by itself: its owner calls Render when IsRenderingInitiated says that something changed. Only a
/// failed frame is tried again every 500 ms, with a new device when the old one was lost. All of it belongs to one
/// thread. Sends message BeforeRender before each frame.
class KvD3DScene : public CbIClassName, public KvObserver, public KvObservable {
 public:
  KvD3DScene(std::unique_ptr<IMessageDisplayer> displayer, const QString& name);
  ~KvD3DScene() override;
  KvD3DScene(const KvD3DScene&) = delete;
  KvD3DScene& operator=(const KvD3DScene&) = delete;

  /// Makes the device, at least 1 x 1 pixels, and calls onCreate. False when that failed or was done before.
  bool Create(uint32_t width, uint32_t height);
  /// Calls onDestroy and gives the device up; the scene graph and the last picture stay.
  void Destroy();
  bool IsCreated() const { return device_ != nullptr; }

  /// To be called when the place that shows the scene was resized; nothing happens for an empty size.
  virtual void OnSize(uint32_t width, uint32_t height);
  CbSignalT<> Resized;  ///< after that
  /// It is told of every new size, and leaves the scene that it was registered with.
  void AddPositioner(std::shared_ptr<KvSceneObjectPositioner> positioner);
  /// Gives it back; null when it is not registered here.
  std::shared_ptr<KvSceneObjectPositioner> RemovePositioner(KvSceneObjectPositioner& positioner);
  bool HasPositioner(const KvSceneObjectPositioner& positioner) const;
  uint32_t GetWidth() const { return width_; }
  uint32_t GetHeight() const { return height_; }

  /// A scene that nobody can see is not drawn, unless that is ignored.
  void SetWindowVisible(bool visible) { windowVisible_ = visible; }
  bool IsWindowVisible() const { return windowVisible_; }
  void SetWindowVisibilityIgnored(bool ignored) { visibilityIgnored_ = ignored; }
  bool IsWindowVisibilityIgnored() const { return visibilityIgnored_; }

  // Frames

  void InitiateRendering() { renderingInitiated_ = true; }
  bool IsRenderingInitiated() const { return renderingInitiated_; }
  /// Draws a frame. False when it failed; true also when there was nothing to do.
  bool Render();
  bool IsRendering() const { return rendering_; }
  uint32_t GetFrameNumber() const { return frameNumber_; }
  /// The last frame, opaque; null before the first one.
  const QImage& GetPicture() const { return picture_; }
  /// Writes it into a file, or nothing before the first frame; CbException when that failed.
  void SaveScreenshot(const QString& path, Graphics::EImageFileFormat format) const;
  KvColorRGBA GetBackgroundColor() const { return backgroundColor_; }
  KvColorRGBA SetBackgroundColor(KvColorRGBA color);  ///< returns the one before

  const KvSceneGraph& GetSceneGraph() const { return *sceneGraph_; }
  KvSceneGraph& GetSceneGraph() { return *sceneGraph_; }
  const std::unique_ptr<Graphics::CDevice>& GetDevice() const { return device_; }  ///< may be null
  /// The one that a derived scene has set, else null.
  const std::shared_ptr<Graphics::CDepthStencil>& GetDepthStencil() const { return depthStencil_; }
  IMessageDisplayer& GetMessageDisplayer() { return *displayer_; }

  // Picking; points are pixels of the picture. All of it needs an active camera

  /// Into the scene's own list. Asked again for the same point, it answers from the list until something changes.
  bool Pick(const QPoint& point);
  bool Pick(const QPoint& point, const SPickOptions& options);
  bool Pick(const QPoint& point, KvPickInfoList& hits, const SPickOptions& options = {});
  bool Pick(const KvRay& ray, KvPickInfoList& hits);  ///< along a ray in the world
  const KvPickInfoList& GetPickInfoList() const { return *hits_; }
  KvPickInfoList& GetPickInfoList() { return *hits_; }
  QPoint GetLatestPickPoint() const { return latestPickPoint_; }
  /// The nearest hit, or null.
  KvPickInfo* GetPickInfo(const SPickFilter& filter = {}) const;
  static KvPickInfo* GetPickInfo(const KvPickInfoList& hits, const SPickFilter& filter = {});
  /// Whether the last pick hit one of the objects, or something in them, before the first opaque one. Of several hits
  /// the nearest one counts, or the one whose distance is nearest to the given one.
  bool IsSceneObjectPicked(KvSceneObject& object, KvPickInfo*& hit, float distance = c_anyDistance) const;
  bool IsSceneObjectPicked(const KvSceneObjectList& objects, KvPickInfo*& hit, float distance = c_anyDistance) const;
  static bool IsSceneObjectPicked(const KvSceneObjectList& objects, float distance, KvPickInfo*& hit,
                                  const KvPickInfoList& hits);
  static constexpr float c_anyDistance = 3.4028235e38f;
  /// Selects what a click hits, or deselects it again; a click beside everything ends the selection. True when the
  /// selection changed.
  virtual bool Select(const QPoint& point);
  virtual bool SelectGroup(const QPoint& point);  ///< the same with the group around it

  // Camera

  /// Frames the object; border is the part of the picture that stays free.
  void LookAt(KvSceneObject& object, float border);
  void LookAt(KvSceneObject& object, const CbVector3f& direction, float border);
  void LookAt(const KvSceneObjectList& objects, float border);
  void LookAt(const KvBoundingSphere& sphere, float border);  ///< in the world; an invalid one changes nothing
  void LookAtEntirely(KvSceneObject& object);
  /// Switches to the camera object of that name among the view items; false when there is none. With reset it starts
  /// from its view mode and looks at the object, if one is given.
  bool SetActiveCamera(const QString& name, KvSceneObject* lookAt, bool reset);

  // Mouse cursor

  /// Adds a shape or replaces one.
  void RegisterCursorShape(ECursorShape shape, const SCursor& cursor) { cursors_.insert_or_assign(shape, cursor); }
  void SetCursorShape(ECursorShape shape);  ///< unknown ones change nothing
  ECursorShape GetCursorShape() const { return cursorShape_; }
  /// Shows the cursor at once and returns the one shown before. The current shape stays, and comes back after a wait.
  SCursor SetCursor(const SCursor& cursor);
  const SCursor& GetCursor() const { return cursor_; }  ///< to be shown now
  CbSignalT<const SCursor&> CursorChanged;

  void Update(KvObservable& sender, EMessage message, void* data) override;

 protected:
  // The steps by which the scene gets its device. They throw when they fail; Create and OnSize catch that

  /// Create's work before onCreate: the device, the graph's timer, the camera. False when the scene cannot be used.
  virtual bool init();
  /// Gives setDevice one of the scene's size, unless there is one. Also called when a lost device is replaced.
  virtual void createDevice();
  /// Brings the device and all that depends on its size to the new one, then calls onRestartDevice.
  virtual void reset(uint32_t width, uint32_t height);
  void setDevice(std::unique_ptr<Graphics::CDevice> device);  ///< only when there is none
  /// For scenes that draw against a depth buffer of their own; it is given up with the device.
  void setDepthStencil(std::shared_ptr<Graphics::CDepthStencil> depthStencil);

  virtual void onCreate() {}
  virtual void onDestroy() {}     ///< not called from the destructor of this class: derived ones call Destroy in theirs
  virtual void onStopDevice() {}  ///< the device has failed
  virtual void onRestartDevice() {}  ///< a new one is there, or the old one in a new size
  /// Called for whatever was thrown while drawing, resizing, picking or creating; writes to the error stream.
  virtual void handleException(std::exception_ptr exception);

 private:
  bool render();
  void drawFrame();
  void start();
  void startDevice();
  void dropDevice();
  void restoreActiveCamera();
  template <class F>
  bool attempt(F action);  ///< false when it threw; what is thrown goes to handleException
  void handle(std::exception_ptr exception);
  void forgetPick();

  void initWaitingGroups();
  template <class F>
  bool pickInto(KvPickInfoList& hits, KvSceneObject* restriction, F pick);
  template <class F>
  void aimCamera(const KvBoundingSphere& sphere, F lookAt);
  bool selectPicked(const QPoint& point, bool group);

  std::unique_ptr<IMessageDisplayer> displayer_;
  std::unique_ptr<KvSceneGraph> sceneGraph_;
  std::unique_ptr<Graphics::CDevice> device_;
  std::shared_ptr<Graphics::CDepthStencil> depthStencil_;
  std::unique_ptr<KvPickInfoList> hits_;
  std::unique_ptr<QTimer> retryTimer_;
  std::vector<std::shared_ptr<KvSceneObjectPositioner>> positioners_;
  QImage picture_;
  QPoint latestPickPoint_;
  uint32_t width_ = 0, height_ = 0;
  uint32_t frameNumber_ = 0;
  KvColorRGBA backgroundColor_ = KvColorRGBA::c_WHITE;
  bool created_ = false;
  bool hasContent_ = false;  ///< onCreate was called
  bool windowVisible_ = false;
  bool visibilityIgnored_ = false;
  bool renderingInitiated_ = true;
  bool rendering_ = false;
  std::map<ECursorShape, SCursor> cursors_;
  ECursorShape cursorShape_ = ECursorShape::Arrow;
  SCursor cursor_;
};

/// All scenes of the process, in the order they were made. The signals come with the mutex locked, while the derived
/// part of the scene is not there yet, or not any more.
struct SSceneList {
  std::recursive_mutex mutex;
  std::vector<KvD3DScene*> scenes;
  CbSignalT<KvD3DScene&> Added, Removed;
};
SSceneList& SceneList();
