#pragma once

#include <QString>
#include <memory>
#include <utility>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/shapes/Triangulation.h"
#include "view3d/scenegraph/GroupObject.h"

/// Gives a chart its shape.
class IChartOperator {
 public:
  virtual ~IChartOperator() = default;
  /// Appends one triangulation for each value, in their order.
  virtual void Create(const std::vector<float>& values,
                      std::vector<std::unique_ptr<Geometry::CTriangulation>>& shapes) const = 0;
};

/// A pie of diameter and height 1 about z. Its slices follow each other from +x towards +y; those of values that are
/// not positive are empty.
class KvChartOperatorPie : public IChartOperator {
 public:
  /// How far the slices are moved outwards.
  void SetExplodePie(float distance) { explode_ = distance; }
  void SetExplodeFirstOnly(bool firstOnly) { explodeFirstOnly_ = firstOnly; }

  void Create(const std::vector<float>& values,
              std::vector<std::unique_ptr<Geometry::CTriangulation>>& shapes) const override;

 private:
  bool explodeFirstOnly_ = false;
  float explode_ = 0;
};

/// Shows values as solids, one member for each. Changes show after SetForceInit.
class KvChartObject : public KvGroupObject {
 public:
  KvChartObject() { SetName("KvChartObject"); }

  void SetOperator(std::shared_ptr<IChartOperator> chartOperator) { operator_ = std::move(chartOperator); }
  void AddValue(float value, const QString& label, KvColorRGBA color) { values_.push_back({value, label, color}); }

  /// Replaces all members. Throws CbException without an operator, and when that gives not one shape for each value.
  int32_t Init(Graphics::CDevice& device) override;

 protected:
  void setDefaultShader(KvSceneObject& object, KvColorRGBA color) const;

 private:
  struct SValue {
    float value;
    QString label;
    KvColorRGBA color;
  };

  std::shared_ptr<IChartOperator> operator_;
  std::vector<SValue> values_;
};
