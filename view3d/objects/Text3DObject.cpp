#include "view3d/objects/Text3DObject.h"

#include <utility>

#include "foundation/shapes/MeshAlgorithms.h"

const CbRTTI KvText3DObject::RTTI{"KvText3DObject", {&KvTriangulationObject::RTTI}, CreateObject<KvText3DObject>};

bool KvText3DObject::updateLetters() {
  if (!areLettersStale_) return true;
  auto letters = std::make_shared<Geometry::CTriangulation>();
  SetData(letters);
  try {
    if (!text_.isEmpty()) *letters = Geometry::MakeText(text_, "Arial", 1, depth_).mesh;
  } catch (const CbException&) {
    return false;
  }
  Geometry::MirrorY(*letters);  // they were made to be read from above, reaching towards -y
  Geometry::IdentifyNormalSets(*letters);
  areLettersStale_ = false;
  return true;
}

bool KvText3DObject::prepareTriangulation() {
  if (!updateLetters()) return false;
  size_ = GetBoundingBox().GetSize();
  return true;
}

int32_t KvText3DObject::Release() {
  size_ = {};
  return KvTriangulationObject::Release();
}

void KvText3DObject::ComputeBoundingBox() {
  updateLetters();
  KvTriangulationObject::ComputeBoundingBox();
}

void KvText3DObject::ComputeBoundingSphere() {
  updateLetters();
  KvTriangulationObject::ComputeBoundingSphere();
}

void KvText3DObject::Serialize(CbStreamWriteBinary& stream) const {
  const_cast<KvText3DObject*>(this)->updateLetters();  // they only follow from the text
  KvTriangulationObject::Serialize(stream);
}

void KvText3DObject::Serialize(CbStreamReadBinary& stream) {
  areLettersStale_ = false;
  KvTriangulationObject::Serialize(stream);
}
