#include "foundation/graphics/Device.h"

#include <epoxy/gl.h>

#include <QImage>
#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>

#include "foundation/graphics/DeviceImplementation.h"
#include "foundation/graphics/Effect.h"
#include "foundation/graphics/Exception.h"
#include "foundation/graphics/ImageFile.h"

namespace Graphics {
namespace {

struct SFormat {
  EFormat format;
  GLenum internal, transfer, type;
  uint32_t bytes;
};

constexpr SFormat c_formats[] = {
    {EFormat::Color, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, 4},
    {EFormat::ColorOpaque, GL_RGB8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, 4},
    {EFormat::ColorTarget, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, 4},
    {EFormat::RGBA16F, GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT, 8},
    {EFormat::R16F, GL_R16F, GL_RED, GL_HALF_FLOAT, 2},
    {EFormat::RG16F, GL_RG16F, GL_RG, GL_HALF_FLOAT, 4},
    {EFormat::RG32F, GL_RG32F, GL_RG, GL_FLOAT, 8},
    {EFormat::R32F, GL_R32F, GL_RED, GL_FLOAT, 4},
    {EFormat::RG8, GL_RG8, GL_RG, GL_UNSIGNED_BYTE, 2},
    {EFormat::R8, GL_R8, GL_RED, GL_UNSIGNED_BYTE, 1},
};

const SFormat* FindFormat(EFormat format) {
  const auto found = std::ranges::find(c_formats, format, &SFormat::format);
  return found == std::end(c_formats) ? nullptr : found;
}

const SFormat& GetFormat(EFormat format) {
  const SFormat* found = FindFormat(format);
  if (!found) throw CException(CException::Other, "The graphics device does not know this texture format.");
  return *found;
}

constexpr GLenum c_comparisons[] = {0,          GL_NEVER,    GL_LESS,   GL_EQUAL, GL_LEQUAL,
                                    GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
constexpr GLenum c_stencilOperations[] = {0,       GL_KEEP,   GL_ZERO,      GL_REPLACE,  GL_INCR,
                                          GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
constexpr GLenum c_blends[] = {0,
                               GL_ZERO,
                               GL_ONE,
                               GL_SRC_COLOR,
                               GL_ONE_MINUS_SRC_COLOR,
                               GL_SRC_ALPHA,
                               GL_ONE_MINUS_SRC_ALPHA,
                               GL_DST_ALPHA,
                               GL_ONE_MINUS_DST_ALPHA,
                               GL_DST_COLOR,
                               GL_ONE_MINUS_DST_COLOR,
                               GL_SRC_ALPHA_SATURATE};
constexpr GLenum c_blendOps[] = {0, GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT, GL_MIN, GL_MAX};
constexpr GLenum c_topologies[] = {GL_POINTS, GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_LINES, GL_LINE_STRIP};

template <size_t N, class T>
GLenum Map(const GLenum (&table)[N], T code) {
  return table[std::min<size_t>(static_cast<size_t>(code), N - 1)];
}

void SetEnabled(GLenum what, bool enabled) {
  if (enabled) {
    glEnable(what);
  } else {
    glDisable(what);
  }
}

// Where the programs of all effects find the values of a vertex.
struct SAttribute {
  uint32_t usage;
  uint8_t firstIndex, count;
  GLuint location;
};
constexpr SAttribute c_attributes[] = {
    {VertexUsage::Position, 0, 3, 0},  {VertexUsage::Normal, 0, 1, 3},     {VertexUsage::Color, 0, 2, 4},
    {VertexUsage::Tangent, 0, 1, 6},   {VertexUsage::Binormal, 0, 1, 7},   {VertexUsage::TexCoord, 0, 2, 8},
    {VertexUsage::TexCoord, 5, 3, 10}, {VertexUsage::PointSize, 0, 1, 13},
};
constexpr GLuint c_attributeCount = 14, c_colorLocation = 4;

/// -1 for values that no program reads.
int FindLocation(const CVertexElement& element) {
  for (const SAttribute& a : c_attributes) {
    if (a.usage == element.usage && element.index >= a.firstIndex && element.index < a.firstIndex + a.count) {
      return static_cast<int>(a.location + element.index - a.firstIndex);
    }
  }
  return -1;
}

[[maybe_unused]] void GLAPIENTRY OnDebugMessage(GLenum source, GLenum type, GLuint, GLenum, GLsizei, const GLchar* text,
                                                const void* firstError) {
  std::string& error = *static_cast<std::string*>(const_cast<void*>(firstError));
  if (source == GL_DEBUG_SOURCE_SHADER_COMPILER) return;  // effects report these themselves
  if (type == GL_DEBUG_TYPE_ERROR && error.empty()) error = text;
}

CbMatrix4Rf GetInverseTranspose(const CbMatrix4Rf& matrix) {
  try {
    return matrix.GetInverse().GetTransposed();
  } catch (const KvExceptionNotInvertible&) {
    CbMatrix4Rf zero;
    std::memset(zero.m, 0, sizeof zero.m);
    return zero;
  }
}

uint32_t CountLevels(uint32_t width, uint32_t height) {
  uint32_t levels = 1;
  for (uint32_t size = std::max(width, height); size > 1; size /= 2) ++levels;
  return levels;
}

bool HasStencil(const CDepthStencil& target) { return target.GetFormat() != EDepthFormat::Depth32F; }

GLenum GetAttachment(const CDepthStencil& target) {
  return HasStencil(target) ? GL_DEPTH_STENCIL_ATTACHMENT : GL_DEPTH_ATTACHMENT;
}

GLenum GetInternalFormat(EDepthFormat format) {
  if (format == EDepthFormat::Depth32F) return GL_DEPTH_COMPONENT32F;
  return format == EDepthFormat::Depth32FStencil8 ? GL_DEPTH32F_STENCIL8 : GL_DEPTH24_STENCIL8;
}

uint64_t MakeDeviceId() {
  static std::atomic<uint64_t> last = 0;
  return ++last;
}

constexpr uint32_t c_counterSize = sizeof(uint32_t);  // at the start of a structured buffer
constexpr uint32_t c_largestBlock = 16 << 10;         // of constants, that every driver takes

}  // namespace

uint32_t GetTexelSize(EFormat format) {
  const SFormat* const found = FindFormat(format);
  return found ? found->bytes : 0;
}

CbVector4f CViewport::PixelToClip(const CbVector2f& pixel, float depth) const {
  return {2 * pixel.x / width - 1, 1 - 2 * pixel.y / height, depth, 1};
}

CDevice::SImplementation::SImplementation() : id(MakeDeviceId()) {
  context.Use();
  if (epoxy_gl_version() < 45) context.Fail(CException::Other, "This computer offers no OpenGL 4.5.");
#ifndef NDEBUG
  glEnable(GL_DEBUG_OUTPUT_SYNCHRONOUS);
  glDebugMessageCallback(&OnDebugMessage, &error);
#endif
  glClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
  glEnable(GL_CLIP_DISTANCE0);
  glEnable(GL_DEPTH_TEST);
  glDepthFunc(GL_LESS);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  for (GLuint i = 0; i < c_attributeCount; ++i) glVertexAttrib4f(i, 0, 0, 0, 1);
  glVertexAttrib4f(c_colorLocation, 1, 1, 1, 1);
  glVertexAttrib4f(c_colorLocation + 1, 1, 1, 1, 1);
  glCreateFramebuffers(1, &framebuffer);
  glCreateFramebuffers(1, &otherFramebuffer);
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
  emptyBlock = MakeBuffer(c_largestBlock);
}

// The context should take all that it holds with it, but some drivers keep the memory.
CDevice::SImplementation::~SImplementation() {
  try {
    context.Use();
  } catch (const CException&) {
    return;  // lost, or another thread has not given it up
  }
  backBuffer = nullptr;
  backDepth = nullptr;
  targets = {};
  effects.clear();
  emptyBlock = nullptr;
  glUseProgram(0);
  glDeleteFramebuffers(1, &framebuffer);
  glDeleteFramebuffers(1, &otherFramebuffer);
  for (const auto& [kind, sampler] : samplers) glDeleteSamplers(1, &sampler);
  trash->Empty();
}

void CDevice::SImplementation::Use() {
  context.Use();
  trash->Empty();
#ifndef NDEBUG
  if (!error.empty()) context.Fail(CException::Other, std::exchange(error, {}));
#endif
}

std::unique_ptr<CHandle> CDevice::SImplementation::MakeHandle(CHandle::EKind kind, uint32_t name) const {
  return std::make_unique<CHandle>(kind, name, trash);
}

void CDevice::SImplementation::CheckMemory() {
  while (const GLenum code = glGetError()) {
    if (code == GL_OUT_OF_MEMORY) context.Fail(CException::OutOfMemory, "The graphics device is out of memory.");
    if (code == GL_CONTEXT_LOST) context.Fail(CException::DeviceLost, "The graphics device was lost.");
  }
}

void CDevice::SImplementation::CheckTextureSize(std::initializer_list<uint32_t> sides) {
  if (std::min(sides) == 0) throw CException(CException::Other, "A texture needs at least one pixel.");
  GLint largest = 0;
  glGetIntegerv(sides.size() == 3 ? GL_MAX_3D_TEXTURE_SIZE : GL_MAX_TEXTURE_SIZE, &largest);
  if (std::max(sides) > uint32_t(largest)) {
    context.Fail(CException::OutOfMemory, "The picture is too large for the graphics device.");
  }
}

void CDevice::SImplementation::CheckReading() {
  Use();
  context.CheckReset();
}

uint32_t CDevice::SImplementation::GetSampler(const std::string& filter, const std::string& wrap) {
  uint32_t& sampler = samplers[{filter, wrap}];
  if (sampler) return sampler;
  glCreateSamplers(1, &sampler);
  const bool isPoint = filter == "point";
  glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, isPoint ? GL_NEAREST : GL_LINEAR);
  glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER,
                      isPoint                    ? GL_NEAREST_MIPMAP_NEAREST
                      : filter == "linear-point" ? GL_LINEAR_MIPMAP_NEAREST
                                                 : GL_LINEAR_MIPMAP_LINEAR);
  for (const GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R}) {
    glSamplerParameteri(sampler, axis, wrap == "repeat" ? GL_REPEAT : GL_CLAMP_TO_EDGE);
  }
  return sampler;
}

CDevice::CDevice(uint32_t width, uint32_t height) : impl_(std::make_unique<SImplementation>()) {
  Resize(width, height);
}

CDevice::~CDevice() = default;

uint64_t CDevice::GetId() const { return impl_->id; }

void CDevice::Resize(uint32_t width, uint32_t height) {
  width = std::max(width, 1u);
  height = std::max(height, 1u);
  std::shared_ptr<CRenderTarget> colors = CreateRenderTarget(width, height, EFormat::Color);
  impl_->backDepth = CreateDepthStencil(width, height, EDepthFormat::Depth24Stencil8);
  impl_->backBuffer = std::move(colors);  // both or none
  SetTarget(*impl_->backBuffer, impl_->backDepth.get());
  SetViewport({0, 0, float(width), float(height)});
}

QImage CDevice::Present() {
  impl_->Use();
  const CTexture2D& texture = *impl_->backBuffer->GetTexture();
  QImage image(static_cast<int>(texture.GetWidth()), static_cast<int>(texture.GetHeight()), QImage::Format_ARGB32);
  glGetTextureImage(texture.GetHandle().GetName(), 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
                    static_cast<GLsizei>(image.sizeInBytes()), image.bits());
  // What blending left in the alpha channel is of no use to whoever paints the picture.
  uint32_t* const pixels = reinterpret_cast<uint32_t*>(image.bits());
  const size_t count = size_t(texture.GetWidth()) * texture.GetHeight();
  for (size_t i = 0; i < count; ++i) pixels[i] |= 0xFF000000u;
  impl_->CheckReading();
  return image;
}

void CDevice::ReleaseThread() { impl_->context.Release(); }

void CDevice::Finish() {
  impl_->Use();
  glFinish();
}

std::shared_ptr<CTexture2D> CDevice::CreateTexture(uint32_t width, uint32_t height, EFormat format, bool mipmaps) {
  impl_->Use();
  impl_->CheckTextureSize({width, height});
  const SFormat& f = GetFormat(format);
  const uint32_t levels = mipmaps ? CountLevels(width, height) : 1;
  GLuint name = 0;
  glCreateTextures(GL_TEXTURE_2D, 1, &name);
  std::unique_ptr<CHandle> handle = impl_->MakeHandle(CHandle::EKind::Texture, name);
  glTextureStorage2D(name, GLsizei(levels), f.internal, GLsizei(width), GLsizei(height));
  impl_->CheckMemory();
  for (uint32_t i = 0; i < levels; ++i) glClearTexImage(name, GLint(i), f.transfer, f.type, nullptr);
  return std::make_shared<CTexture2D>(std::move(handle), width, height, format, mipmaps);
}

std::shared_ptr<CTexture2D> CDevice::CreateTexture(const QImage& image) {
  const QImage converted = image.convertToFormat(QImage::Format_ARGB32);
  if (converted.isNull()) throw CException(CException::Other, "An empty picture cannot become a texture.");
  std::shared_ptr<CTexture2D> texture =
      CreateTexture(uint32_t(converted.width()), uint32_t(converted.height()), EFormat::Color);
  WriteTexels(*texture, converted.constBits());
  return texture;
}

std::shared_ptr<CTexture3D> CDevice::CreateTexture3D(uint32_t width, uint32_t height, uint32_t depth, EFormat format) {
  impl_->Use();
  impl_->CheckTextureSize({width, height, depth});
  const SFormat& f = GetFormat(format);
  GLuint name = 0;
  glCreateTextures(GL_TEXTURE_3D, 1, &name);
  std::unique_ptr<CHandle> handle = impl_->MakeHandle(CHandle::EKind::Texture, name);
  glTextureStorage3D(name, 1, f.internal, GLsizei(width), GLsizei(height), GLsizei(depth));
  impl_->CheckMemory();
  glClearTexImage(name, 0, f.transfer, f.type, nullptr);
  return std::make_shared<CTexture3D>(std::move(handle), width, height, depth, format);
}

std::shared_ptr<CRenderTarget> CDevice::CreateRenderTarget(uint32_t width, uint32_t height, EFormat format) {
  return std::make_shared<CRenderTarget>(CreateTexture(width, height, format));
}

std::shared_ptr<CDepthStencil> CDevice::CreateDepthStencil(uint32_t width, uint32_t height, EDepthFormat format) {
  impl_->Use();
  impl_->CheckTextureSize({width, height});
  GLuint name = 0;
  glCreateTextures(GL_TEXTURE_2D, 1, &name);
  std::unique_ptr<CHandle> handle = impl_->MakeHandle(CHandle::EKind::Texture, name);
  glTextureStorage2D(name, 1, GetInternalFormat(format), GLsizei(width), GLsizei(height));
  impl_->CheckMemory();
  auto target = std::make_shared<CDepthStencil>(
      std::make_shared<CTexture2D>(std::move(handle), width, height, EFormat::R32F, false), format);
  Clear(*target, EClear::DepthAndStencil, 0, 0);
  return target;
}

std::shared_ptr<CBuffer> CDevice::CreateVertexBuffer(const CVertexDeclaration& declaration, uint32_t count) {
  const uint32_t stride = declaration.GetVertexSize();
  if (stride == 0) throw CException(CException::Other, "A vertex needs at least one value.");
  std::unique_ptr<CHandle> buffer = impl_->MakeBuffer(uint64_t(count) * stride);

  GLuint array = 0;
  glCreateVertexArrays(1, &array);
  std::unique_ptr<CHandle> handle = impl_->MakeHandle(CHandle::EKind::VertexArray, array);
  glVertexArrayVertexBuffer(array, 0, buffer->GetName(), 0, GLsizei(stride));
  uint32_t offset = 0;
  for (const CVertexElement& element : declaration.GetElements()) {
    if (const int location = FindLocation(element); location >= 0) {
      const bool isColor = element.format == VertexFormat::Color;
      glEnableVertexArrayAttrib(array, GLuint(location));
      glVertexArrayAttribFormat(array, GLuint(location), isColor ? GL_BGRA : GLint(element.GetSize() / 4),
                                isColor ? GL_UNSIGNED_BYTE : GL_FLOAT, isColor, offset);
      glVertexArrayAttribBinding(array, GLuint(location), 0);
    }
    offset += element.GetSize();
  }
  return std::make_shared<CBuffer>(std::move(buffer), uint64_t(count) * stride, stride, declaration, std::move(handle));
}

std::unique_ptr<CHandle> CDevice::SImplementation::MakeBuffer(uint64_t size) {
  Use();
  GLuint name = 0;
  glCreateBuffers(1, &name);
  std::unique_ptr<CHandle> handle = MakeHandle(CHandle::EKind::Buffer, name);
  glNamedBufferData(name, GLsizeiptr(std::max<uint64_t>(size, 1)), nullptr, GL_DYNAMIC_DRAW);
  CheckMemory();
  glClearNamedBufferData(name, GL_R8, GL_RED, GL_UNSIGNED_BYTE, nullptr);
  return handle;
}

std::shared_ptr<CBuffer> CDevice::CreateIndexBuffer(EIndexFormat format, uint32_t count) {
  const uint32_t stride = format == EIndexFormat::UInt16 ? 2 : 4;
  return std::make_shared<CBuffer>(impl_->MakeBuffer(uint64_t(count) * stride), uint64_t(count) * stride, stride);
}

std::shared_ptr<CBuffer> CDevice::CreateConstantBuffer(uint32_t bytes) {
  return std::make_shared<CBuffer>(impl_->MakeBuffer(bytes), bytes, 1);
}

std::shared_ptr<CBuffer> CDevice::CreateStructuredBuffer(uint32_t count, uint32_t stride) {
  if (count > GetStructuredBufferLimit(stride)) {
    impl_->context.Fail(CException::OutOfMemory, "The buffer is too large for the graphics device.");
  }
  const uint64_t size = c_counterSize + uint64_t(count) * stride;
  return std::make_shared<CBuffer>(impl_->MakeBuffer(size), size, stride);
}

std::shared_ptr<CBuffer> CDevice::CreateRawBuffer(uint32_t count) {
  return CreateIndexBuffer(EIndexFormat::UInt32, count);  // the same words
}

uint32_t CDevice::GetStructuredBufferLimit(uint32_t stride) {
  if (stride == 0) throw CException(CException::Other, "The elements of a buffer need a size.");
  impl_->Use();
  GLint64 bytes = 0;
  glGetInteger64v(GL_MAX_SHADER_STORAGE_BLOCK_SIZE, &bytes);
  return uint32_t(std::min<GLint64>(bytes, INT32_MAX) - c_counterSize) / stride;
}

std::shared_ptr<CEffect> CDevice::CreateEffect() { return std::make_shared<CEffect>(*this); }

bool CDevice::IsFormatSupported(EFormat format) const { return FindFormat(format) != nullptr; }

bool CDevice::IsOwner(const CBuffer& buffer) const { return buffer.GetHandle().BelongsTo(impl_->trash); }

void* CDevice::Map(CBuffer& buffer, EMap map) {
  impl_->Use();
  const GLbitfield access = GL_MAP_WRITE_BIT | (map == EMap::WriteAll ? GL_MAP_INVALIDATE_BUFFER_BIT : 0u);
  void* const memory = glMapNamedBufferRange(buffer.GetHandle().GetName(), 0,
                                             GLsizeiptr(std::max<uint64_t>(buffer.GetSize(), 1)), access);
  if (!memory) impl_->context.Fail(CException::OutOfMemory, "The graphics device is out of memory.");
  return memory;
}

void CDevice::Unmap(CBuffer& buffer) {
  impl_->Use();
  glUnmapNamedBuffer(buffer.GetHandle().GetName());
}

void CDevice::WriteBuffer(CBuffer& buffer, const void* content, size_t bytes) {
  if (bytes > buffer.GetSize()) throw CException(CException::Other, "The buffer is too small for its content.");
  std::memcpy(Map(buffer, EMap::WriteAll), content, bytes);
  Unmap(buffer);
}

void CDevice::Clear(CBuffer& buffer, uint32_t word) {
  impl_->Use();
  glClearNamedBufferData(buffer.GetHandle().GetName(), GL_R32UI, GL_RED_INTEGER, GL_UNSIGNED_INT, &word);
}

void CDevice::ResetCounter(CBuffer& buffer) {
  impl_->Use();
  glClearNamedBufferSubData(buffer.GetHandle().GetName(), GL_R32UI, 0, c_counterSize, GL_RED_INTEGER, GL_UNSIGNED_INT,
                            nullptr);
}

void CDevice::WaitForBufferWrites() {
  impl_->Use();
  glMemoryBarrier(GL_SHADER_STORAGE_BARRIER_BIT | GL_BUFFER_UPDATE_BARRIER_BIT);
}

void CDevice::WriteTexels(CTexture2D& texture, const void* texels) {
  impl_->Use();
  const SFormat& f = GetFormat(texture.GetFormat());
  glTextureSubImage2D(texture.GetHandle().GetName(), 0, 0, 0, GLsizei(texture.GetWidth()), GLsizei(texture.GetHeight()),
                      f.transfer, f.type, texels);
}

std::vector<std::byte> CDevice::ReadTexels(const CTexture2D& texture) {
  impl_->Use();
  const SFormat& f = GetFormat(texture.GetFormat());
  std::vector<std::byte> texels(size_t(f.bytes) * texture.GetWidth() * texture.GetHeight());
  const GLuint name = texture.GetHandle().GetName();
  GLint depthBits = 0;
  glGetTextureLevelParameteriv(name, 0, GL_TEXTURE_DEPTH_SIZE, &depthBits);
  glGetTextureImage(name, 0, depthBits ? GL_DEPTH_COMPONENT : f.transfer, f.type, GLsizei(texels.size()),
                    texels.data());
  impl_->CheckReading();
  return texels;
}

void CDevice::WriteTexels(CTexture3D& texture, const void* texels) {
  impl_->Use();
  const SFormat& f = GetFormat(texture.GetFormat());
  glTextureSubImage3D(texture.GetHandle().GetName(), 0, 0, 0, 0, GLsizei(texture.GetWidth()),
                      GLsizei(texture.GetHeight()), GLsizei(texture.GetDepth()), f.transfer, f.type, texels);
}

std::vector<std::byte> CDevice::ReadTexels(const CTexture3D& texture) {
  impl_->Use();
  const SFormat& f = GetFormat(texture.GetFormat());
  std::vector<std::byte> texels(size_t(f.bytes) * texture.GetWidth() * texture.GetHeight() * texture.GetDepth());
  glGetTextureImage(texture.GetHandle().GetName(), 0, f.transfer, f.type, GLsizei(texels.size()), texels.data());
  impl_->CheckReading();
  return texels;
}

QImage CDevice::ReadImage(const CTexture2D& texture) {
  const SFormat& f = GetFormat(texture.GetFormat());
  const bool isGrey = f.format == EFormat::R8;
  if (!isGrey && f.transfer != GL_BGRA) throw CException(CException::Other, "Only colours make a picture.");
  const std::vector<std::byte> texels = ReadTexels(texture);
  return QImage(reinterpret_cast<const uchar*>(texels.data()), int(texture.GetWidth()), int(texture.GetHeight()),
                texture.GetWidth() * f.bytes, isGrey ? QImage::Format_Grayscale8 : QImage::Format_ARGB32)
      .copy();
}

std::vector<uint8_t> CDevice::ReadStencil(const CDepthStencil& target) {
  impl_->Use();
  const CTexture2D& texture = *target.GetTexture();
  std::vector<uint8_t> values(size_t(texture.GetWidth()) * texture.GetHeight());
  if (!HasStencil(target)) return values;
  glGetTextureImage(texture.GetHandle().GetName(), 0, GL_STENCIL_INDEX, GL_UNSIGNED_BYTE, GLsizei(values.size()),
                    values.data());
  impl_->CheckReading();
  return values;
}

void CDevice::Copy(const CTexture2D& from, CTexture2D& to) {
  if (from.GetWidth() != to.GetWidth() || from.GetHeight() != to.GetHeight() || from.GetFormat() != to.GetFormat()) {
    throw CException(CException::Other, "Only textures of the same size and format can be copied.");
  }
  impl_->Use();
  glCopyImageSubData(from.GetHandle().GetName(), GL_TEXTURE_2D, 0, 0, 0, 0, to.GetHandle().GetName(), GL_TEXTURE_2D, 0,
                     0, 0, 0, GLsizei(from.GetWidth()), GLsizei(from.GetHeight()), 1);
}

void CDevice::GenerateMipmaps(CTexture2D& texture) {
  impl_->Use();
  if (texture.HasMipmaps()) glGenerateTextureMipmap(texture.GetHandle().GetName());
}

void CDevice::SaveTexture(const CTexture2D& texture, const QString& path, EImageFileFormat format) {
  SaveImage(ReadImage(texture), path, format);
}

void CDevice::SetTargets(std::span<CRenderTarget* const> colors, CDepthStencil* depthStencil) {
  impl_->Use();
  STargets& bound = impl_->targets;
  const auto share = [](auto* target) { return target ? target->shared_from_this() : nullptr; };

  const size_t count = std::max(colors.size(), bound.colors.size());
  std::vector<GLenum> drawBuffers;
  for (size_t i = 0; i < count; ++i) {
    CRenderTarget* const target = i < colors.size() ? colors[i] : nullptr;
    if (i >= bound.colors.size() || bound.colors[i].get() != target) {
      glNamedFramebufferTexture(impl_->framebuffer, GLenum(GL_COLOR_ATTACHMENT0 + i),
                                target ? target->GetTexture()->GetHandle().GetName() : 0, 0);
    }
    drawBuffers.push_back(target ? GLenum(GL_COLOR_ATTACHMENT0 + i) : GL_NONE);
  }
  glNamedFramebufferDrawBuffers(impl_->framebuffer, GLsizei(drawBuffers.size()), drawBuffers.data());
  if (bound.depthStencil.get() != depthStencil) {
    glNamedFramebufferTexture(impl_->framebuffer, GL_DEPTH_STENCIL_ATTACHMENT, 0, 0);
    if (depthStencil) {
      glNamedFramebufferTexture(impl_->framebuffer, GetAttachment(*depthStencil),
                                depthStencil->GetTexture()->GetHandle().GetName(), 0);
    }
  }
  bound.colors.clear();
  for (CRenderTarget* const target : colors) bound.colors.push_back(share(target));
  bound.depthStencil = share(depthStencil);
}

void CDevice::SetTarget(CRenderTarget& color, CDepthStencil* depthStencil) {
  SetTargets(std::array{&color}, depthStencil);
}

STargets CDevice::GetTargets() const { return impl_->targets; }

void CDevice::Clear(CRenderTarget& target, CbVector4f color) {
  impl_->Use();
  const float values[] = {color.x, color.y, color.z, color.w};
  const std::vector<std::shared_ptr<CRenderTarget>>& bound = impl_->targets.colors;
  const auto found = std::ranges::find(bound, &target, &std::shared_ptr<CRenderTarget>::get);
  const bool isMasked = impl_->blend.writeMask != 15;
  if (isMasked) glColorMask(1, 1, 1, 1);
  if (found != bound.end()) {
    glClearNamedFramebufferfv(impl_->framebuffer, GL_COLOR, GLint(found - bound.begin()), values);
  } else {
    glNamedFramebufferTexture(impl_->otherFramebuffer, GL_COLOR_ATTACHMENT0, target.GetTexture()->GetHandle().GetName(),
                              0);
    glClearNamedFramebufferfv(impl_->otherFramebuffer, GL_COLOR, 0, values);
    glNamedFramebufferTexture(impl_->otherFramebuffer, GL_COLOR_ATTACHMENT0, 0, 0);
  }
  if (isMasked) impl_->ApplyWriteMask();
}

void CDevice::Clear(CDepthStencil& target, EClear what, float depth, uint8_t stencil) {
  impl_->Use();
  const bool isBound = impl_->targets.depthStencil.get() == &target;
  const GLuint framebuffer = isBound ? impl_->framebuffer : impl_->otherFramebuffer;
  const bool hasStencil = HasStencil(target);
  const GLenum attachment = GetAttachment(target);
  if (!isBound) {
    glNamedFramebufferTexture(framebuffer, attachment, target.GetTexture()->GetHandle().GetName(), 0);
  }
  glDepthMask(GL_TRUE);
  glStencilMask(0xFF);
  if (what == EClear::Stencil) {
    const GLint value = stencil;
    if (hasStencil) glClearNamedFramebufferiv(framebuffer, GL_STENCIL, 0, &value);
  } else if (what == EClear::Depth || !hasStencil) {
    glClearNamedFramebufferfv(framebuffer, GL_DEPTH, 0, &depth);
  } else {
    glClearNamedFramebufferfi(framebuffer, GL_DEPTH_STENCIL, 0, depth, stencil);
  }
  glDepthMask(impl_->depthStencil.depthWrite);
  glStencilMask(impl_->depthStencil.stencilWriteMask);
  if (!isBound) glNamedFramebufferTexture(framebuffer, attachment, 0, 0);
}

void CDevice::SetViewport(const CViewport& viewport) {
  if (impl_->viewport == viewport) return;
  impl_->Use();
  impl_->viewport = viewport;
  glViewportIndexedf(0, viewport.x, viewport.y, viewport.width, viewport.height);
  glDepthRangeIndexed(0, double(viewport.minDepth), double(viewport.maxDepth));
}

CViewport CDevice::GetViewport() const { return impl_->viewport; }

void CDevice::SetTransform(ETransform transform, const CbMatrix4Rf& matrix) {
  switch (transform) {
    case ETransform::World:
      impl_->world = matrix;
      break;
    case ETransform::View:
      impl_->view = matrix;
      break;
    case ETransform::Projection:
      impl_->projection = matrix;
      break;
    default:
      throw CbExceptionPreconditionViolation("This transformation follows from others.");
  }
}

CbMatrix4Rf CDevice::GetTransform(ETransform transform) const {
  const SImplementation& d = *impl_;
  switch (transform) {
    case ETransform::World:
      return d.world;
    case ETransform::WorldInverseTranspose:
      return GetInverseTranspose(d.world);
    case ETransform::WorldView:
      return d.world * d.view;
    case ETransform::WorldViewInverseTranspose:
      return GetInverseTranspose(d.world * d.view);
    case ETransform::WorldViewProjection:
      return d.world * d.view * d.projection;
    case ETransform::View:
      return d.view;
    case ETransform::ViewProjection:
      return d.view * d.projection;
    case ETransform::ViewProjectionInverseTranspose:
      return GetInverseTranspose(d.view * d.projection);
    case ETransform::Projection:
      return d.projection;
  }
  throw CbExceptionPreconditionViolation("There is no such transformation.");
}

CbMatrix4Rf CDevice::GetTransformForShader(ETransform transform) const {
  return GetTransform(transform).GetTransposed();
}

void CDevice::SetRasterizer(const CRasterizerStateDesc& state) {
  if (impl_->rasterizer == state) return;
  impl_->Use();
  impl_->rasterizer = state;
  glPolygonMode(GL_FRONT_AND_BACK, state.fillMode == EFillMode::Wireframe ? GL_LINE : GL_FILL);
  SetEnabled(GL_CULL_FACE, state.cullMode == ECullMode::Front || state.cullMode == ECullMode::Back);
  glCullFace(state.cullMode == ECullMode::Front ? GL_FRONT : GL_BACK);
  SetEnabled(GL_DEPTH_CLAMP, state.depthClamp);
}

void CDevice::SImplementation::ApplyWriteMask() const {
  glColorMask(blend.writeMask & 1, (blend.writeMask & 2) != 0, (blend.writeMask & 4) != 0, (blend.writeMask & 8) != 0);
}

void CDevice::SImplementation::ApplyFrontFace() const { glFrontFace(world.GetDeterminant() < 0 ? GL_CCW : GL_CW); }

void CDevice::SetBlend(const CBlendStateDesc& state) {
  if (impl_->blend == state) return;
  impl_->Use();
  impl_->blend = state;
  SetEnabled(GL_BLEND, state.enabled);
  glBlendFuncSeparate(Graphics::Map(c_blends, state.source), Graphics::Map(c_blends, state.destination),
                      Graphics::Map(c_blends, state.sourceAlpha), Graphics::Map(c_blends, state.destinationAlpha));
  glBlendEquationSeparate(Graphics::Map(c_blendOps, state.operation), Graphics::Map(c_blendOps, state.operationAlpha));
  impl_->ApplyWriteMask();
}

void CDevice::SetDepthStencil(const CDepthStencilStateDesc& state, uint32_t reference) {
  if (impl_->depthStencil == state && impl_->stencilReference == reference) return;
  impl_->Use();
  impl_->depthStencil = state;
  impl_->stencilReference = reference;
  SetEnabled(GL_DEPTH_TEST, state.depthEnabled);
  glDepthMask(state.depthWrite);
  glDepthFunc(Graphics::Map(c_comparisons, state.depthFunction));
  SetEnabled(GL_STENCIL_TEST, state.stencilEnabled);
  glStencilMask(state.stencilWriteMask);
  const auto setFace = [&](GLenum side, const SStencilFace& face) {
    glStencilFuncSeparate(side, Graphics::Map(c_comparisons, face.function), GLint(reference), state.stencilReadMask);
    glStencilOpSeparate(side, Graphics::Map(c_stencilOperations, face.fail),
                        Graphics::Map(c_stencilOperations, face.depthFail),
                        Graphics::Map(c_stencilOperations, face.pass));
  };
  setFace(GL_FRONT, state.front);
  setFace(GL_BACK, state.back);
}

const CRasterizerStateDesc& CDevice::GetRasterizer() const { return impl_->rasterizer; }
const CBlendStateDesc& CDevice::GetBlend() const { return impl_->blend; }
const CDepthStencilStateDesc& CDevice::GetDepthStencil() const { return impl_->depthStencil; }
uint32_t CDevice::GetStencilReference() const { return impl_->stencilReference; }

void CDevice::Draw(ETopology topology, CBuffer& vertices, uint32_t count, uint32_t first) {
  impl_->Use();
  if (!impl_->canDraw || count == 0 || !vertices.GetVertexArray()) return;
  impl_->ApplyFrontFace();
  glBindVertexArray(vertices.GetVertexArray()->GetName());
  glDrawArrays(Graphics::Map(c_topologies, topology), GLint(first), GLsizei(count));
}

void CDevice::DrawIndexed(ETopology topology, CBuffer& vertices, CBuffer& indices, uint32_t count, uint32_t first) {
  impl_->Use();
  if (!impl_->canDraw || count == 0 || !vertices.GetVertexArray()) return;
  const GLuint array = vertices.GetVertexArray()->GetName();
  impl_->ApplyFrontFace();
  glVertexArrayElementBuffer(array, indices.GetHandle().GetName());
  glBindVertexArray(array);
  const uintptr_t offset = uintptr_t(first) * indices.GetStride();
  glDrawElements(Graphics::Map(c_topologies, topology), GLsizei(count),
                 indices.GetStride() == 2 ? GL_UNSIGNED_SHORT : GL_UNSIGNED_INT, reinterpret_cast<const void*>(offset));
}

CRenderTargetsSnapshot::CRenderTargetsSnapshot(CDevice& device) : device_(&device), targets_(device.GetTargets()) {}

CRenderTargetsSnapshot::~CRenderTargetsSnapshot() {
  try {
    Restore();
  } catch (const CException&) {
    // The device has failed: whoever draws next will hear of it.
  }
}

void CRenderTargetsSnapshot::Restore() {
  if (!device_) return;
  std::vector<CRenderTarget*> colors;
  for (const std::shared_ptr<CRenderTarget>& target : targets_.colors) colors.push_back(target.get());
  std::exchange(device_, nullptr)->SetTargets(colors, targets_.depthStencil.get());
}

}  // namespace Graphics
