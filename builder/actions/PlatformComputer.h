#pragma once

#include <QUuid>
#include <functional>
#include <set>

#include "foundation/shapes/MeshAlgorithms.h"

class CLayer;
class CPlatform;
class CPrinter;
class KvTransformation;

/// Orients, supports and places the models of one platform, and changes it accordingly.
///
/// Ids without a model are skipped. Every operation that moves models also gives them their layer and height.
class CPlatformComputer {
 public:
  explicit CPlatformComputer(CPlatform& platform) : platform_(platform) {}

  /// Models inside the build volume belong to the working layer, others to the temporary one. Sets their height.
  void AssignModelsToLayers(const std::set<QUuid>& models);
  /// After the layers or the printer have changed: sets the heights anew, and arranges the models that no longer fit
  /// into the printer next to the platform.
  void RefitLayers();
  /// Gives the platform another printer, and refits the layers. Of the models on no layer, those that are now inside
  /// the build volume join the working layer, and those that reach into it move out of its way.
  void ChangePrinter(const CPrinter&);
  void OrientModels(const std::set<QUuid>& models);
  void PlaceSupports(const std::set<QUuid>& models);

  void SetModelsRotation(const std::set<QUuid>& models, const CbMatrix4Rf& rotation);
  void SetModelsTranslation(const std::set<QUuid>& models, CbVector3f translation);
  void AddVerticalOffset(const std::set<QUuid>& models, float offset);
  /// For poses that change often, as those of the simulation: leaves equal ones alone.
  void SetModelsTransformation(const std::set<QUuid>& models, const KvTransformation&);

  void ArrangeModelsNextToPlatform(const std::set<QUuid>& models);
  /// Models that find no place are arranged next to the platform.
  /// @param goOn is told how far the search is, from 0 to 1; after its answer false the models stay where they are
  void NestModelsOntoPlatform(const std::set<QUuid>& models, const std::function<bool(double)>& goOn = {});
  /// Nests the models of a layer anew, around its reference block and the columns that stand on it. Those that no
  /// longer fit are arranged next to the platform.
  void NestLayerAgain(const QUuid& layer);

  /// Cuts the baseplate down around the models; only for a platform of one layer.
  void CropBaseplate();
  void UncropBaseplate();

 private:
  void nest(const std::set<QUuid>& models, const CLayer&, const std::function<bool(double)>& goOn = {});

  CPlatform& platform_;
};
