#include "foundation/graphics/SpriteBatch.h"

#include <QFont>
#include <QFontMetricsF>
#include <QImage>
#include <QPainter>
#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <vector>

#include "foundation/base/Color.h"
#include "foundation/base/Rect.h"
#include "foundation/graphics/Device.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Resources.h"
#include "foundation/graphics/StateDescriptions.h"

namespace Graphics {
namespace {

constexpr uint32_t c_centred = 1, c_right = 2, c_middle = 4, c_bottom = 8;
constexpr uint32_t c_roundsKept = 100;  // how long a text that is not drawn any more keeps its texture
constexpr int c_margin = 2;             // slanted letters reach beyond their advance

struct SVertex {
  CbVector4f position;
  KvColorRGBA color;
  CbVector2f texCoord;
};

const CVertexDeclaration& GetVertexDeclaration() {
  static const CVertexDeclaration declaration{{VertexUsage::Position, 0, VertexFormat::Float4},
                                              {VertexUsage::Color, 0, VertexFormat::Color},
                                              {VertexUsage::TexCoord, 0, VertexFormat::Float2}};
  return declaration;
}

QFont MakeFont(const CTextFormatDesc& format) {
  QFont font(format.font);
  font.setPixelSize(std::max(1, qRound(format.size)));
  font.setWeight(QFont::Weight(std::clamp(format.weight, 1, 1000)));
  font.setItalic(format.style > 0);
  if (format.stretch > 0) font.setStretch(format.stretch);
  font.setStyleStrategy(QFont::NoSubpixelAntialias);
  return font;
}

struct SMeasuredText {
  SMeasuredText(const QString& text, const QFont& font) : metrics(font), lines(text.split('\n')) {
    for (const QString& line : lines) width = std::max(width, metrics.horizontalAdvance(line));
    height = metrics.height() + metrics.lineSpacing() * double(lines.size() - 1);
  }

  QFontMetricsF metrics;
  QStringList lines;
  double width = 0, height = 0;
};

/// White, so that the tint gives the colour.
QImage PaintText(const SMeasuredText& text, const QFont& font, uint32_t alignment) {
  QImage image(int(std::ceil(text.width)) + 2 * c_margin, int(std::ceil(text.height)) + 2 * c_margin,
               QImage::Format_ARGB32_Premultiplied);
  image.fill(0);
  QPainter painter(&image);
  painter.setFont(font);
  painter.setPen(Qt::white);
  double y = c_margin + text.metrics.ascent();
  for (const QString& line : text.lines) {
    const double space = text.width - text.metrics.horizontalAdvance(line);
    const double x = alignment & c_right ? space : alignment & c_centred ? std::floor(space / 2) : 0;
    painter.drawText(QPointF(c_margin + x, y), line);
    y += text.metrics.lineSpacing();
  }
  painter.end();
  return image;
}

}  // namespace

CSpriteTransformation CSpriteTransformation::CreateScalingRotation(CbVector2f centre, CbVector2f scale, float angle) {
  const float c = std::cos(angle), s = std::sin(angle);
  CSpriteTransformation t;
  t.xx_ = c * scale.x;
  t.xy_ = s * scale.x;
  t.yx_ = -s * scale.y;
  t.yy_ = c * scale.y;
  t.x_ = centre.x - c * centre.x + s * centre.y;
  t.y_ = centre.y - s * centre.x - c * centre.y;
  return t;
}

void CSpriteTransformation::Translate(CbVector2f offset) {
  x_ += offset.x;
  y_ += offset.y;
}

CbVector2f CSpriteTransformation::Transform(CbVector2f p) const {
  return {p.x * xx_ + p.y * yx_ + x_, p.x * xy_ + p.y * yy_ + y_};
}

struct CSpriteBatch::SImplementation {
  struct SText {
    CTextFormatDesc format;
    uint32_t alignment;
    CbVector2f size;
    std::shared_ptr<CTexture2D> texture;
    uint32_t lastRound;
  };
  struct SStates {
    CRasterizerStateDesc rasterizer;
    CBlendStateDesc blend;
    CDepthStencilStateDesc depthStencil;
    uint32_t stencilReference;
  };

  const SText& GetText(const QString& text, const CTextFormatDesc& format, uint32_t alignment);

  CDevice* device = nullptr;  // between Begin and End
  std::shared_ptr<CEffect> effect;
  std::shared_ptr<CBuffer> vertices;
  std::multimap<QString, SText> texts;
  uint32_t round = 0;
  std::optional<SStates> saved;
};

CSpriteBatch::CSpriteBatch() : impl_(std::make_unique<SImplementation>()) {}

CSpriteBatch::~CSpriteBatch() = default;

void CSpriteBatch::Begin(CDevice& device) {
  if (!impl_->vertices || !device.IsOwner(*impl_->vertices)) {
    impl_->texts.clear();
    impl_->effect = device.CreateEffect();
    impl_->effect->LoadFile(":/graphics/sprite.effect");
    impl_->vertices = device.CreateVertexBuffer(GetVertexDeclaration(), 4);
  }
  impl_->device = &device;
  impl_->saved = {device.GetRasterizer(), device.GetBlend(), device.GetDepthStencil(), device.GetStencilReference()};
  device.SetRasterizer({});
  device.SetBlend(CBlendStateDesc::CreateAlphaBlending());
  CDepthStencilStateDesc depth;
  depth.SetDepthFunc(EComparisonFunction::LessEqual);
  depth.SetDepthWrite(false);
  device.SetDepthStencil(depth, 0);
}

void CSpriteBatch::End() {
  const std::optional<SImplementation::SStates> saved = std::exchange(impl_->saved, {});
  if (!saved) return;
  CDevice& device = *std::exchange(impl_->device, nullptr);
  device.SetRasterizer(saved->rasterizer);
  device.SetBlend(saved->blend);
  device.SetDepthStencil(saved->depthStencil, saved->stencilReference);
  ++impl_->round;
  std::erase_if(impl_->texts, [&](const auto& text) { return impl_->round - text.second.lastRound > c_roundsKept; });
}

CbVector2f CSpriteBatch::Measure(const QString& text, const CTextFormatDesc& format) {
  const SMeasuredText measured(text, MakeFont(format));
  return {float(std::ceil(measured.width)), float(std::ceil(measured.height))};
}

const CSpriteBatch::SImplementation::SText& CSpriteBatch::SImplementation::GetText(const QString& text,
                                                                                   const CTextFormatDesc& format,
                                                                                   uint32_t alignment) {
  for (auto [entry, end] = texts.equal_range(text); entry != end; ++entry) {
    SText& known = entry->second;
    if (known.format != format || known.alignment != alignment) continue;
    known.lastRound = round;
    return known;
  }
  const QFont font = MakeFont(format);
  const SMeasuredText measured(text, font);
  const CbVector2f size{float(std::ceil(measured.width)), float(std::ceil(measured.height))};
  const auto texture = device->CreateTexture(PaintText(measured, font, alignment));
  return texts.emplace(text, SText{format, alignment, size, texture, round})->second;
}

void CSpriteBatch::DrawText(const QString& text, const KvRect& rectangle, ETextAlignment alignment, KvColorRGBA color,
                            float depth, const CTextFormatDesc& format) {
  if (!impl_->device || text.isEmpty()) return;
  const auto bits = static_cast<uint32_t>(alignment);
  const SImplementation::SText& painted = impl_->GetText(text, format, bits & (c_centred | c_right));
  const float spaceX = float(rectangle.GetWidth()) - painted.size.x;
  const float spaceY = float(rectangle.GetHeight()) - painted.size.y;
  const float x = bits & c_right ? spaceX : bits & c_centred ? spaceX / 2 : 0;
  const float y = bits & c_bottom ? spaceY : bits & c_middle ? spaceY / 2 : 0;
  CSpriteTransformation place;
  place.Translate({std::floor(float(rectangle.left) + x) - c_margin, std::floor(float(rectangle.top) + y) - c_margin});
  DrawTexture(*painted.texture, place, color, depth);
}

void CSpriteBatch::DrawTexture(const CTexture2D& texture, const CSpriteTransformation& transformation, KvColorRGBA tint,
                               float depth) {
  if (!impl_->device) return;
  CDevice& device = *impl_->device;
  const CViewport viewport = device.GetViewport();
  SVertex vertices[4];
  for (int i = 0; i < 4; ++i) {
    const CbVector2f corner{float(i % 2), float(i / 2)};
    const CbVector2f pixel =
        transformation.Transform(corner * CbVector2f{float(texture.GetWidth()), float(texture.GetHeight())});
    vertices[i] = {
        {2 * (pixel.x - viewport.x) / viewport.width - 1, 1 - 2 * (pixel.y - viewport.y) / viewport.height, depth, 1},
        tint,
        corner};
  }
  device.WriteBuffer(*impl_->vertices, vertices, sizeof vertices);
  impl_->effect->SetTechnique("Sprite");
  impl_->effect->SetTexture("tex", texture.shared_from_this());
  impl_->effect->Apply(0);
  device.Draw(ETopology::TriangleStrip, *impl_->vertices, 4);
  impl_->effect->SetTexture("tex", nullptr);
}

}  // namespace Graphics
