#include "builder/state/PrintCheck.h"

#include <tbb/parallel_for.h>

#include <QStringList>
#include <algorithm>
#include <map>
#include <optional>

#include "builder/geometry/SlicedSolid.h"
#include "builder/schemas/FileReferences.h"
#include "builder/state/Platform.h"
#include "builder/state/PlatformTriangulator.h"
#include "foundation/base/Text.h"
#include "foundation/shapes/SpatialIndex.h"

using namespace Geometry;
using EKind = SPrintFault::EKind;

namespace {

constexpr float c_tolerance = 0.01f;      // mm outside the printer
constexpr float c_smallestIsland = 0.7f;  // mm²; with other pixels it may measure 1
constexpr float c_smallestModel = 5;      // mm across its box; the heading repeats it
// Along a side. A baseplate is plain, and at the printer's own resolution it would take longer than all models.
constexpr float c_mostPixelsOfModel = 2000, c_mostPixelsOfFixture = 500;

using Parts = std::vector<SPrintPart>;

/// A model with its supports, or a fixture: baseplate, label, reference block or columns.
struct SSubject {
  QString name;
  Parts parts;
  Parts ground;                   ///< what it may stand on
  const CModel* model = nullptr;  ///< null for a fixture
  KvBoundingBox3D box = {};
  std::optional<CSlicedSolid> sliced = {};
  std::vector<EKind> faults = {};
};

EKind ExplainMissingFile(const QString& reference) {
  return IsFileChosen(reference) ? EKind::FileMissing : EKind::FileNotChosen;
}

class CLayerCheck {
 public:
  CLayerCheck(const CPlatform& platform, const CLayer& layer)
      : platform_(platform),
        layer_(layer),
        volume_(platform.Printer.GetBuildVolume()),
        ground_(CPlatformTriangulator(platform).GetHeightBelowLayer(layer.UUID)) {}

  void Run(std::vector<SPrintFault>& faults) {
    addModels();
    addFixtures();
    forEachSubject([this](SSubject& subject) {
      checkVolume(subject);
      if (subject.model) checkModel(*subject.model, subject.faults);
    });
    float modelPixel = 0;  // the same for all, so that they can be compared
    for (const SSubject& subject : subjects_) {
      if (!subject.model) continue;
      modelPixel = std::max(modelPixel, SPixelWindow::ChoosePixel(subject.box, volume_, c_mostPixelsOfModel));
    }
    forEachSubject([&](SSubject& subject) {
      const float fixturePixel = SPixelWindow::ChoosePixel(subject.box, volume_, c_mostPixelsOfFixture);
      subject.sliced.emplace(subject.parts,
                             SPixelWindow(subject.box, volume_, subject.model ? modelPixel : fixturePixel));
      checkHold(subject);
    });
    forEachSubject([this](SSubject& subject) { checkIntersections(subject); });
    for (const SSubject& subject : subjects_)
      for (EKind kind : subject.faults) faults.push_back({kind, layer_.UUID, subject.name});
  }

 private:
  template <class Check>
  void forEachSubject(const Check& check) {
    tbb::parallel_for(size_t(0), subjects_.size(), [&](size_t i) { check(subjects_[i]); });
  }

  SPrintPart onLayer(const CStateMesh& mesh, const CbMatrix4Rf& pose = {}) const {
    return {&*mesh, pose * CbMatrix4Rf::CreateTranslation({0, 0, ground_})};
  }

  /// The columns that carry the layer. They stand on the ground of the one below.
  Parts getColumns() const {
    const CLayer* below = platform_.GetPreviousLayer(layer_);
    if (!below) return {};
    const float ground = CPlatformTriangulator(platform_).GetHeightBelowLayer(below->UUID);
    const CbMatrix4Rf lift = CbMatrix4Rf::CreateTranslation({0, 0, ground});
    return {{&*layer_.ColumnShaftsTriangulation, lift}, {&*layer_.ColumnArchesTriangulation, lift}};
  }

  /// The baseplate with the columns below it.
  Parts getFloor() const {
    Parts floor = getColumns();
    floor.push_back(onLayer(layer_.BaseplateTriangulation));
    return floor;
  }

  void addModels() {
    Parts ground = getFloor();
    ground.push_back(onLayer(layer_.LabelTriangulation));
    for (const CModel& model : platform_.Models) {
      if (!layer_.ModelUUIDs->contains(model.UUID)) continue;
      const CbMatrix4Rf pose = model.Transformation->GetMatrix();
      subjects_.push_back({.name = DescribeModel(platform_, model),
                           .parts = {onLayer(model.Triangulation, pose), onLayer(model.SupportsTriangulation, pose)},
                           .ground = ground,
                           .model = &model});
    }
  }

  void addFixtures() {
    const auto add = [&](const char* name, const CLayer& layer, Parts parts, Parts ground) -> SSubject& {
      return subjects_.emplace_back(SSubject{Text("the %s of '%s'", name, layer.Name), parts, ground});
    };
    SSubject& baseplate = add("baseplate", layer_, {onLayer(layer_.BaseplateTriangulation)}, getColumns());
    if (layer_.IsBaseplateFileMissing())
      baseplate.faults.push_back(ExplainMissingFile(layer_.Properties->Get(VNB::LayerProperties::Baseplate::File)));

    SSubject& block = add("reference block", layer_, {onLayer(layer_.ReferenceBlockTriangulation)}, getFloor());
    if (CTriangulation file; !platform_.GetPreviousLayer(layer_) && layer_.ReferenceBlockTriangulation->IsEmpty() &&
                             !platform_.Printer.LoadReferenceBlock(file))
      block.faults.push_back(ExplainMissingFile(
          platform_.Printer.ReferenceBlockProperties->Get(VNB::ReferenceBlockProperties::Object::File)));

    add("label", layer_, {onLayer(layer_.LabelTriangulation)}, getFloor());
    if (const CLayer* next = platform_.GetNextLayer(layer_))
      add("columns", *next, {onLayer(next->ColumnShaftsTriangulation), onLayer(next->ColumnArchesTriangulation)},
          getFloor());
  }

  void checkVolume(SSubject& subject) const {
    bool isAboveArea = true;
    for (const SPrintPart& part : subject.parts)
      for (const CbVector3f& position : part.mesh->GetPositions()) {
        const CbVector3f p = part.placement.TransformPoint(position);
        subject.box.Extend(p);
        isAboveArea = isAboveArea && volume_.IsAboveArea(p.x, p.y, c_tolerance);
      }
    if (!subject.box.IsValid()) return;
    if (!isAboveArea) subject.faults.push_back(EKind::BeyondEdge);
    if (subject.box.GetMin().z < -c_tolerance) subject.faults.push_back(EKind::BelowPlatform);
    if (subject.box.GetMax().z > volume_.height + c_tolerance) subject.faults.push_back(EKind::AboveHeight);
  }

  static void checkModel(const CModel& model, std::vector<EKind>& faults) {
    if (ComputeBoundingBox(*model.Triangulation).GetSize().Length() < c_smallestModel)
      faults.push_back(EKind::TooSmall);
    namespace Keys = VNB::ModelProperties::Label;
    if (model.Properties->Get(Keys::Type) == Keys::TypeOptions::None) return;
    const QString text = CPlatformTriangulator::GetLabelText(model);
    if (text.isEmpty()) return faults.push_back(EKind::NoDigitsForLabel);
    // The model keeps its label in one mesh with its supports, so it is made once more.
    const CSpatialIndex index(*model.Triangulation);
    if (MakeModelLabel(*model.Triangulation, index, model.InitialTransformation->GetMatrix(), model.Supports, text)
            .IsEmpty())
      faults.push_back(EKind::NoPlaceForLabel);
  }

  void checkHold(SSubject& subject) const {
    // An arch that happens to touch it does not carry it.
    const bool lacksBaseplate =
        subject.model && platform_.GetPreviousLayer(layer_) && layer_.BaseplateTriangulation->IsEmpty();
    if (lacksBaseplate) return subject.faults.push_back(EKind::NoBaseplate);
    if (subject.model && !subject.model->IsFinished()) return subject.faults.push_back(EKind::Unfinished);
    const CSlicedSolid ground(subject.ground, subject.sliced->GetWindow());
    if (const auto island = subject.sliced->FindIsland(ground, c_smallestIsland))
      subject.faults.push_back(island->isFirstMaterial ? EKind::StandsOnNothing : EKind::StartsInAir);
  }

  void checkIntersections(SSubject& subject) const {
    if (!subject.model) return;
    const auto intersects = [&](const CSlicedSolid& other) {
      // Within the baseplate all feet are one anyway.
      return subject.sliced->Intersects(other, ground_ + layer_.GetBaseplateThickness() + c_joint);
    };
    const auto intersectsFixture = [&](const CStateMesh& mesh) {
      return !mesh->IsEmpty() && intersects(CSlicedSolid(Parts{onLayer(mesh)}, subject.sliced->GetWindow()));
    };
    const auto isInTheWay = [&](const SSubject& other) {
      return other.model && &other != &subject && intersects(*other.sliced);
    };
    if (std::ranges::any_of(subjects_, isInTheWay)) subject.faults.push_back(EKind::IntersectsModel);
    if (const CLayer* next = platform_.GetNextLayer(layer_);
        next &&
        (intersectsFixture(next->ColumnShaftsTriangulation) || intersectsFixture(next->ColumnArchesTriangulation)))
      subject.faults.push_back(EKind::IntersectsColumn);
    if (intersectsFixture(layer_.ReferenceBlockTriangulation))
      subject.faults.push_back(EKind::IntersectsReferenceBlock);
    if (layer_.Properties->Get(VNB::LayerProperties::Label::BlockNesting) &&
        intersectsFixture(layer_.LabelTriangulation))
      subject.faults.push_back(EKind::IntersectsLabel);
  }

  const CPlatform& platform_;
  const CLayer& layer_;
  const SBuildVolume volume_;
  const float ground_;  // of the layer, above the printer's platform
  std::vector<SSubject> subjects_;
};

const char* GetHeading(EKind kind) {
  switch (kind) {
    case EKind::BeyondEdge:
      return "Beyond the edge of the build area";
    case EKind::BelowPlatform:
      return "Below the printer's platform";
    case EKind::AboveHeight:
      return "Above the printer's height";
    case EKind::IntersectsModel:
      return "Intersecting another model";
    case EKind::IntersectsColumn:
      return "Intersecting a column";
    case EKind::IntersectsReferenceBlock:
      return "Intersecting the reference block";
    case EKind::Unlayered:
      return "On no layer, and so not printed";
    case EKind::Unfinished:
      return "Unfinished, without supports";
    case EKind::StandsOnNothing:
      return "Standing on nothing";
    case EKind::StartsInAir:
      return "With an unsupported part that starts in the air";
    case EKind::NoBaseplate:
      return "On an upper layer that has no baseplate";
    case EKind::EmptyLayer:
      return "Printed, although no model stands on it";
    case EKind::TooSmall:
      return "Smaller than 5 mm, so its file may be in inches or centimetres";
    case EKind::IntersectsLabel:
      return "Intersecting the platform's label";
    case EKind::NoPlaceForLabel:
      return "Without its label, which finds no flat place that is large enough";
    case EKind::NoDigitsForLabel:
      return "Without its label, because its ID has no digits";
    case EKind::FileNotChosen:
      return "Missing, because no file is chosen";
    case EKind::FileMissing:
      return "Missing, because the file could not be loaded";
    case EKind::ModelFileChanged:
      return "In an earlier shape, because the file has changed since it was added";
    case EKind::ModelFileGone:
      return "Gone from the model directory, so perhaps withdrawn, renamed or printed already";
    case EKind::MovedButNotPrinted:
      return "Moved to the processed models by an earlier export, but no longer printed";
  }
  return "";
}

}  // namespace

std::vector<SPrintFault> FindPrintFaults(const CPlatform& platform) {
  std::vector<SPrintFault> faults;
  for (const CLayer& layer : platform.Layers) {
    CLayerCheck(platform, layer).Run(faults);
    if (platform.Layers.size() > 1 && layer.ModelUUIDs->empty())
      faults.push_back({EKind::EmptyLayer, layer.UUID, Text("'%s'", layer.Name)});
  }
  for (const CModel& model : platform.Models) {
    if (!platform.FindLayer(model.LayerUUID))
      faults.push_back({EKind::Unlayered, model.LayerUUID, DescribeModel(platform, model)});
  }
  return faults;
}

QString DescribeModel(const CPlatform& platform, const CModel& model) {
  int earlierClones = 0;
  bool isLater = false;
  std::vector<SModelShape> shapes;  // in the order in which they came, whatever was cloned since
  for (const CModel& other : platform.Models) {
    isLater |= &other == &model;
    if (other.FilePath != model.FilePath) continue;
    const SModelShape shape = other.GetShape();
    if (!isLater && shape.IsSameAs(model.GetShape())) ++earlierClones;
    if (std::ranges::none_of(shapes, [&](const SModelShape& known) { return known.IsSameAs(shape); }))
      shapes.push_back(shape);
  }
  QString text = Text("'%s'", model.Name);
  if (!shapes.back().IsSameAs(model.GetShape())) text += " (earlier shape)";
  if (earlierClones > 0) text += Text(" (clone %d)", earlierClones);
  if (const CLayer* layer = platform.FindLayer(model.LayerUUID); layer && platform.Layers.size() > 1)
    text += Text(" on '%s'", layer->Name);
  return text;
}

QString DescribePrintFaults(std::span<const SPrintFault> faults) {
  std::map<EKind, QStringList> subjects;
  for (const SPrintFault& fault : faults) subjects[fault.kind].append("• " + fault.subject);
  QStringList paragraphs;
  for (const auto& [kind, lines] : subjects) paragraphs.append(Text("%s:\n%s", GetHeading(kind), lines.join('\n')));
  return paragraphs.join("\n\n");
}
