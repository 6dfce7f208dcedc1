#include "builder/shell/ChildView.h"

#include <QVBoxLayout>

#include "builder/documents/VNBDocument.h"
#include "builder/state/VNBStateManager.h"
#include "foundation/base/Text.h"
#include "interaction/SceneWidget.h"

using namespace ReactiveMFC;

namespace {

/// The template that the build factory fills the platform for, as far as it still has one.
QString GetBuildTemplateName(const QUuid& platform) {
  const CBuildTask* const task = State()->BuildFactory.FindBuildTaskOfPlatform(platform);
  const CBuildTemplate* const found = task ? State()->Preferences.FindBuildTemplate(task->BuildTemplate) : nullptr;
  return found ? found->Name : QString("Build Task");
}

}  // namespace

CChildView::CChildView(CVNBDocument& document) : document_(document) {
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins({});
  auto* const window = new KvSceneWidget(scene_, this);
  layout->addWidget(window);
  setFocusProxy(window);

  const QUuid& platform = document.GetContext().GetPlatformUUID();
  scene_.AttachPlatform(platform);
  simulator_.AttachPlatform(platform);
  simulator_.Start();
}

QString CChildView::GetTitle() const {
  using EOrigin = CVNBDocumentContext::EOrigin;
  const CVNBDocumentContext& context = document_.GetContext();
  const char* const mark = document_.IsModified() ? "*" : "";
  if (context.GetOrigin() == EOrigin::ERPLinkJob) return context.GetJobData().ID + mark + " [ERP-Link]";
  const QString name = context.GetFileTitle(CVNBDocumentContext::EFile::Document) + mark;
  if (context.GetOrigin() == EOrigin::Operator) return name;
  return Text("%s [%s]", name, GetBuildTemplateName(context.GetPlatformUUID()));
}

EIdle CChildView::OnIdle(bool hasSpaceballFocus) {
  const bool isSimulating = simulator_.Synchronize();
  scene_.hasSpaceballFocus = hasSpaceballFocus;
  const bool isSpaceballMoving = scene_.OnIdleRender(0) != 0;
  return isSimulating || isSpaceballMoving ? EIdle::Soon : EIdle::Done;
}
