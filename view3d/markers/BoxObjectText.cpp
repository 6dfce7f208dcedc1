#include "view3d/markers/BoxObjectText.h"

#include <memory>

const CbRTTI KvBoxObjectText::RTTI{"KvBoxObjectText", {&KvBoxObject::RTTI}, CreateObject<KvBoxObjectText>};

KvBoxObjectText::KvBoxObjectText(EBoundsMode mode) : KvBoxObject(mode) {
  for (const ESide side : c_sides) getTextObject(side);
}

KvText3DObject& KvBoxObjectText::getTextObject(ESide side) {
  static constexpr std::array c_names{"TopText", "BottomText", "FrontText", "BackText", "LeftText", "RightText"};
  const char* const name = c_names.at(size_t(side));
  return findOrMakeMember(texts_[size_t(side)], name, [&] {
    auto text = std::make_unique<KvText3DObject>();
    text->SetText(name);
    useProperty(*text, 0, side);
    return text;
  });
}

void KvBoxObjectText::onMembersRead() {
  for (const ESide side : c_sides) useProperty(getTextObject(side), 0, side);
}

void KvBoxObjectText::SetTextScaling(float fontSize) {
  for (const ESide side : c_sides) getTextObject(side).SetTextScaling(fontSize);
}

int32_t KvBoxObjectText::BeginDraw(Graphics::CDevice& device) {
  if (const int32_t status = KvBoxObject::BeginDraw(device)) return status;
  const KvBoundingBox3D box = measureForMarkers();
  for (const ESide side : c_sides) {
    KvText3DObject& text = getTextObject(side);
    showMember(device, text, box.IsValid());
    if (!box.IsValid()) continue;
    const bool isUpright = side != ESide::Top && side != ESide::Bottom;
    const float drop = isUpright ? GetTextPositionVertical(side) * box.GetDepth() : 0;
    text.GetTransformation() = CbMatrix4Rf::CreateTranslation({-text.GetTextWidth() / 2, 0, 0}) *
                               CbMatrix4Rf::CreateScaling(CbVector3f{1, 1, 1} * text.GetTextScaling()) *
                               getSideFrame(side, box) * CbMatrix4Rf::CreateTranslation({0, 0, -drop});
  }
  if (box.IsValid()) setBoundingBox(box);  // last, because moving a marker makes the bounds stale
  return 0;
}
