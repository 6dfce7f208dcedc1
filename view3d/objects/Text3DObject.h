#pragma once

#include <QString>

#include "view3d/objects/TriangulationObject.h"

/// A text as solid letters of font size 1. The baseline runs along +x from the origin, the letters reach towards +y and
/// from z = 0 to their depth; it reads from -z. Needs a QGuiApplication, for its fonts.
class KvText3DObject : public KvTriangulationObject {
 public:
  static const CbRTTI RTTI;
  const CbRTTI& GetRTTI() const override { return RTTI; }

  const QString& GetText() const { return text_; }
  void SetText(const QString& text) { reshape(text_, text); }
  /// Without a positive depth there are no letters, and Init returns 1.
  float GetTextDepth() const { return depth_; }
  void SetTextDepth(float depth) { reshape(depth_, depth); }
  /// Both are kept for whoever places the text; the letters do not depend on them.
  float GetTextScaling() const { return scaling_; }
  void SetTextScaling(float scaling) { set(scaling_, scaling); }
  float GetTextDeviation() const { return deviation_; }
  void SetTextDeviation(float deviation) { set(deviation_, deviation); }
  /// Of the box around the letters; 0 while the object is not initialised.
  float GetTextWidth() const { return size_.x; }
  float GetTextHeight() const { return size_.y; }

  int32_t Release() override;
  /// Both know the letters before the first picture.
  void ComputeBoundingBox() override;
  void ComputeBoundingSphere() override;
  /// The letters are stored, not the text: those that were read stay until the text or its depth is set.
  void Serialize(CbStreamWriteBinary& stream) const override;
  void Serialize(CbStreamReadBinary& stream) override;

 protected:
  bool prepareTriangulation() override;

 private:
  template <class T>
  void set(T& member, const T& value) {
    member = value;
    Update();
  }
  template <class T>
  void reshape(T& member, const T& value) {
    areLettersStale_ = true;
    set(member, value);
  }
  bool updateLetters();

  QString text_ = "kein Text";
  float scaling_ = 18, depth_ = 0.1f, deviation_ = 0.005f;
  CbVector3f size_;
  bool areLettersStale_ = true;
};
