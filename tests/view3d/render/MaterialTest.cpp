#include "view3d/render/Material.h"

#include <gtest/gtest.h>

#include <QBuffer>

#include "foundation/base/StreamBinary.h"
#include "foundation/graphics/Device.h"
#include "view3d/render/Shader.h"
#include "view3d/render/ShaderProperty.h"
#include "view3d/scenegraph/GroupObject.h"
#include "view3d/scenegraph/SceneGraph.h"

namespace {

/// Writes down what it is asked to draw: its name and the attribute.
class CRecordingShader : public KvShader {
 public:
  explicit CRecordingShader(std::string& record, char name) : record_(record), name_(name) {}
  void DrawShader(Graphics::CDevice&, KvSceneObject*, uint32_t attribute, KvShaderProperty*) override {
    record_ += name_ + std::to_string(attribute) + ' ';
  }
  void UpdateConstants(Graphics::CDevice&, KvSceneObject&, uint32_t, KvShaderProperty*) override {}

 private:
  std::string& record_;
  char name_;
};

class CColoredObject : public KvSceneObject {
 public:
  bool HasVertexColors() const override { return hasColors; }
  bool hasColors = false;
};

class MaterialTest : public testing::Test {
 protected:
  MaterialTest() { material.SetShader(0, &a); }

  std::string Draw(bool transparentPass = false) {
    record.clear();
    material.Draw(device, object, transparentPass);
    return record;
  }
  static std::shared_ptr<KvPropertyPhong> MakeProperty(float opacity, uint32_t diffuseSource = 0) {
    auto property = std::make_shared<KvPropertyPhong>();
    property->SetOpacity(opacity);
    property->SetDiffuseMaterialSource(diffuseSource);
    return property;
  }

  Graphics::CDevice device{1, 1};
  KvSceneGraph graph;
  CColoredObject& object = graph.AppendItem(std::make_unique<CColoredObject>());
  KvMaterial& material = object.GetCurrentMaterial();
  std::string record;
  CRecordingShader a{record, 'a'}, b{record, 'b'};
};

TEST_F(MaterialTest, DrawsEachAttributeInOnePass) {
  const struct {
    float opacity;
    uint32_t diffuseSource;
    bool hasColors;
    const char *opaque, *transparent;
  } cases[] = {{1, 0, true, "a0 ", ""},       {0.5f, 0, true, "", "a0 "}, {0, 0, true, "", ""},
               {1, 8, true, "", "a0 "},       {1, 8, false, "a0 ", ""},   {0, 8, true, "", ""},
               {0.9999f, 0, false, "", "a0 "}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.opacity << " source " << c.diffuseSource << " colours " << c.hasColors);
    object.hasColors = c.hasColors;
    material.SetProperty(0, MakeProperty(c.opacity, c.diffuseSource));
    EXPECT_EQ(Draw(false), c.opaque);
    EXPECT_EQ(Draw(true), c.transparent);
  }
}

TEST_F(MaterialTest, DrawsByPriority) {
  KvSceneObject::KvAttributes& attributes = object.GetAttributes();
  attributes.GetAttributeList() = {1, 2, 3};
  EXPECT_EQ(Draw(), "a1 a2 a3 ");
  attributes.GetHighPriorityAttributeList() = {3, 9};  // 9 is no attribute of the object
  attributes.GetLowPriorityAttributeList() = {1};
  EXPECT_EQ(Draw(), "a1 a2 a3 ") << "priorities are off";
  attributes.SetAttributePriorities(true);
  EXPECT_EQ(Draw(), "a3 a2 a1 ");
  object.SetVisible(2, false);
  EXPECT_EQ(Draw(), "a3 a1 ");
}

TEST_F(MaterialTest, ForgetsShadersThatAreGone) {
  object.GetAttributes().GetAttributeList() = {0, 1, 2};
  auto other = std::make_unique<CRecordingShader>(record, 'c');
  material.SetShader(1, other.get());
  material.SetShader(2, other.get());
  const KvMaterial copy = material;
  EXPECT_EQ(Draw(), "a0 c1 c2 ");
  material.SetShader(2, &b);
  other.reset();
  EXPECT_EQ(Draw(), "a0 a1 b2 ") << "the default attribute's shader stands in";
  EXPECT_EQ(copy.GetShaderCount(), 1u);
}

TEST_F(MaterialTest, StoresNoShadersAndKeepsProperties) {
  const auto property = MakeProperty(0.5f);
  material.SetProperty(7, property);
  QBuffer buffer;
  buffer.open(QIODevice::ReadWrite);
  CbStreamWriteBinary writer(buffer);
  material.Serialize(writer);
  buffer.seek(0);
  CbStreamReadBinary reader(buffer);
  material.Serialize(reader);
  EXPECT_TRUE(buffer.atEnd());
  EXPECT_EQ(material.GetShaderCount(), 0u);
  EXPECT_EQ(material.GetProperty(7), property);
}

TEST(ShaderProperty, KeepsItsColorsAndOpacityApart) {
  KvPropertyPhong property;
  EXPECT_EQ(property.GetColorDiffuse(), KvColorRGBA::c_WHITE);
  property.SetColorDiffuse({0x12345678});
  property.SetOpacity(0.5f);
  EXPECT_EQ(property.GetColorDiffuse().value, 0x80345678u);
  EXPECT_EQ(property.GetColorDiffuseBackFace().value, 0x80345678u) << "as the front unless it is set";
  property.SetColorDiffuseBackFace({0x00000001});
  EXPECT_EQ(property.GetColorDiffuseBackFace().value, 0x80000001u);
  property.SetOpacity(-1);
  EXPECT_FALSE(property.IsVisible());
  property.SetOpacity(2);
  EXPECT_TRUE(property.IsOpaque());
}

TEST(ShaderProperty, ReadsAllItsStoredForms) {
  for (const uint32_t version : {0u, 1u, 2u}) {
    SCOPED_TRACE(version);
    QBuffer buffer;
    buffer.open(QIODevice::ReadWrite);
    CbStreamWriteBinary writer(buffer);
    writer.WriteVersion(version);
    if (version == 0) writer.Write(0xDEADu);
    writer.Write(std::numeric_limits<float>::quiet_NaN());  // opacity
    writer.Write(1u);
    if (version == 2) writer.Write(2u);
    for (const uint32_t color : {3u, 4u, 5u}) writer.Write(color);
    writer.Write(6.0f);
    writer.Write(0x18u);
    buffer.seek(0);
    CbStreamReadBinary reader(buffer);
    KvPropertyPhong property;
    property.Serialize(reader);
    EXPECT_TRUE(buffer.atEnd());
    EXPECT_TRUE(property.IsOpaque());
    EXPECT_EQ(property.GetColorDiffuseBackFace().value, version == 2 ? 0xFF000002 : 0xFF000001);
    EXPECT_EQ(property.GetColorAmbient().value, 3u);
    EXPECT_EQ(property.GetColorEmissive().value, 5u);
    EXPECT_EQ(property.GetPower(), 6);
    EXPECT_EQ(property.GetDiffuseMaterialSource(), KvPropertyPhong::eDMS_VertexColorAlpha2);
    EXPECT_EQ(property.GetSpecularMaterialSource(), KvPropertyPhong::eSMS_VertexColor);

    buffer.buffer().clear();
    buffer.seek(0);
    property.Serialize(writer);
    EXPECT_EQ(buffer.size(), 4 + 4 + 24 + 4);
  }
}

TEST(ShaderProperty, IsCopiedByItsType) {
  KvPropertyMetallic metallic;
  metallic.SetSpecularContrast(0.25f);
  const std::unique_ptr<IObject> copy = CbRTTI::Find("KvPropertyMetallic")->clone(metallic);
  EXPECT_EQ(dynamic_cast<KvPropertyMetallic&>(*copy).GetSpecularContrast(), 0.25f);
}

}  // namespace
