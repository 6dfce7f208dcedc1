#include "foundation/graphics/Effect.h"

#include <epoxy/gl.h>

#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <iostream>

#include "foundation/graphics/DeviceImplementation.h"
#include "foundation/graphics/EffectFile.h"
#include "foundation/graphics/Exception.h"

namespace Graphics {
namespace {

std::vector<QString>& Folders() {
  static std::vector<QString> folders;
  return folders;
}

struct SStage {
  GLenum stage;
  std::string program;
  QString path;  // empty: the file is missing
};

std::vector<SStage> FindStages(const std::vector<QString>& folders, const STechnique& technique) {
  const QString vertices = FindFile(folders, technique.program + ".vert");
  std::vector<SStage> stages = {
      {GL_VERTEX_SHADER, technique.program, vertices},
      {GL_FRAGMENT_SHADER, technique.fragmentProgram, FindFile(folders, technique.fragmentProgram + ".frag")}};
  // One of that name in another folder belongs to another program.
  const QString geometry = vertices.section('.', 0, -2) + ".geom";
  if (QFile::exists(geometry)) stages.push_back({GL_GEOMETRY_SHADER, technique.program, geometry});
  return stages;
}

void Report(const std::string& program, const std::vector<std::string>& defines, const std::string& text,
            const std::vector<QString>& files = {}) {
  std::cerr << "Effect program " << program;
  for (const std::string& define : defines) std::cerr << ' ' << define;
  std::cerr << ": " << text << '\n';
  for (size_t i = 0; i < files.size(); ++i) std::cerr << "  file " << i << ": " << files[i].toStdString() << '\n';
}

/// 0 and a report when a stage is missing or faulty.
GLuint Link(const std::vector<QString>& folders, const STechnique& technique, const std::vector<std::string>& defines) {
  const GLuint name = glCreateProgram();
  bool isGood = true;
  char log[4096] = "";
  for (const auto& [stage, program, path] : FindStages(folders, technique)) {
    std::vector<QString> files;
    const std::optional<std::string> source = LoadProgramSource(path, folders, defines, files);
    if (!source) {
      Report(program, defines, "a file is missing.", files);
      isGood = false;
      break;
    }
    const GLuint shader = glCreateShader(stage);
    const char* const text = source->c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (!compiled) {
      glGetShaderInfoLog(shader, sizeof log, nullptr, log);
      Report(program, defines, log, files);
      isGood = false;
    }
    glAttachShader(name, shader);
    glDeleteShader(shader);
  }
  if (isGood) {
    glLinkProgram(name);
    GLint linked = 0;
    glGetProgramiv(name, GL_LINK_STATUS, &linked);
    if (linked) return name;
    glGetProgramInfoLog(name, sizeof log, nullptr, log);
    Report(technique.fragmentProgram, defines, log);
  }
  glDeleteProgram(name);
  return 0;
}

/// Finds which blocks and textures the program reads, and gives the textures their units.
void FindUses(const SEffectFile& file, SProgram& program) {
  const GLuint name = program.handle->GetName();
  for (size_t i = 0; i < file.blocks.size(); ++i) {
    const GLuint index = glGetUniformBlockIndex(name, file.blocks[i].c_str());
    if (index == GL_INVALID_INDEX) continue;
    GLint binding = 0;
    glGetActiveUniformBlockiv(name, index, GL_UNIFORM_BLOCK_BINDING, &binding);
    program.blocks.push_back({i, GLuint(binding)});
  }
  for (size_t i = 0; i < file.textures.size(); ++i) {
    const GLint location = glGetUniformLocation(name, file.textures[i].name.c_str());
    if (location < 0) continue;
    glProgramUniform1i(name, location, GLint(i));
    program.textures.push_back({i, GLuint(i)});
  }
  GLint storageCount = 0;
  glGetProgramInterfaceiv(name, GL_SHADER_STORAGE_BLOCK, GL_ACTIVE_RESOURCES, &storageCount);
  for (GLuint i = 0; i < GLuint(storageCount); ++i) {
    char block[256] = "";
    glGetProgramResourceName(name, GL_SHADER_STORAGE_BLOCK, i, sizeof block, nullptr, block);
    const GLenum property = GL_BUFFER_BINDING;
    GLint binding = 0;
    glGetProgramResourceiv(name, GL_SHADER_STORAGE_BLOCK, i, 1, &property, 1, nullptr, &binding);
    program.storageBindings[block] = GLuint(binding);
  }
}

std::shared_ptr<SEffectFile> Parse(std::string_view text, const std::vector<QString>& folders) {
  std::optional<SEffectFile> parsed = SEffectFile::Parse(text, folders);
  return parsed ? std::make_shared<SEffectFile>(std::move(*parsed)) : nullptr;
}

std::shared_ptr<SEffectFile> ReadEffectFile(const QString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return nullptr;
  std::vector<QString> folders = Folders();
  folders.insert(folders.begin(), QFileInfo(path).path());
  return Parse(file.readAll().toStdString(), folders);
}

}  // namespace

void RegisterEffectFolder(const QString& folder) { Folders().push_back(folder); }

CEffect::CEffect(CDevice& device) : device_(device) {}

CEffect::~CEffect() = default;

bool CEffect::Load(std::string_view name) {
  Unload();
  const QString path = FindFile(Folders(), std::string(name) + ".effect");
  return !path.isEmpty() && LoadFile(path);
}

bool CEffect::LoadFile(const QString& path) {
  Unload();
  if (path.startsWith(':')) {  // the program's resources never change
    std::shared_ptr<SEffectFile>& known = device_.impl_->effects[path];
    if (!known) known = ReadEffectFile(path);
    take(known);
  } else {
    take(ReadEffectFile(path));
  }
  return IsValid();
}

bool CEffect::LoadText(std::string_view text) {
  Unload();
  take(Parse(text, Folders()));
  return IsValid();
}

void CEffect::take(const std::shared_ptr<SEffectFile>& file) {
  file_ = file;
  if (!file_) return;
  buffers_.resize(file_->blocks.size());
  textures_.resize(file_->textures.size());
}

void CEffect::Unload() {
  file_ = nullptr;
  technique_ = nullptr;
  buffers_.clear();
  textures_.clear();
  storage_.clear();
}

bool CEffect::SetTechnique(std::string_view name) {
  technique_ = nullptr;
  if (!file_) return false;
  const auto found = file_->techniques.find(name);
  if (found == file_->techniques.end()) return false;
  STechnique& technique = found->second;
  if (technique.passes.empty()) compile(technique);
  technique_ = &technique;
  return true;
}

void CEffect::compile(STechnique& technique) const {
  device_.impl_->Use();
  for (uint32_t pass = 0; pass < technique.passCount; ++pass) {
    std::vector<std::string> defines = technique.defines;
    defines.push_back("PASS " + std::to_string(pass));
    SProgram& program = technique.passes.emplace_back();
    if (const GLuint name = Link(file_->folders, technique, defines)) {
      program.handle = device_.impl_->MakeHandle(CHandle::EKind::Program, name);
      FindUses(*file_, program);
    }
  }
}

void CEffect::SetConstantBuffer(std::string_view block, std::shared_ptr<CBuffer> buffer) {
  if (!file_) return;
  const auto found = std::ranges::find(file_->blocks, block);
  if (found != file_->blocks.end()) buffers_[size_t(found - file_->blocks.begin())] = std::move(buffer);
}

void CEffect::SetTexture(std::string_view name, std::shared_ptr<const CTexture> texture) {
  if (!file_) return;
  const auto found = std::ranges::find(file_->textures, name, &SEffectFile::STexture::name);
  if (found != file_->textures.end()) textures_[size_t(found - file_->textures.begin())] = std::move(texture);
}

void CEffect::SetBuffer(const std::string& block, std::shared_ptr<CBuffer> buffer) {
  storage_[block] = std::move(buffer);
}

uint32_t CEffect::GetPassCount() const { return technique_ ? technique_->passCount : 0; }

void CEffect::Apply(uint32_t pass) {
  device_.impl_->Use();
  device_.impl_->canDraw = false;
  if (pass >= GetPassCount()) return;
  const SProgram& program = technique_->passes[pass];
  if (!program.handle) {
    device_.impl_->context.Fail(CException::Other,
                                "The graphics driver refuses the program \"" + technique_->fragmentProgram + "\".");
  }
  glUseProgram(program.handle->GetName());
  for (const auto& [index, binding] : program.blocks) {
    const std::shared_ptr<CBuffer>& buffer = buffers_[index];
    glBindBufferBase(GL_UNIFORM_BUFFER, binding, (buffer ? buffer->GetHandle() : *device_.impl_->emptyBlock).GetName());
  }
  for (const auto& [index, unit] : program.textures) {
    const std::shared_ptr<const CTexture>& texture = textures_[index];
    const SEffectFile::STexture& description = file_->textures[index];
    glBindTextureUnit(unit, texture ? texture->GetHandle().GetName() : 0);
    glBindSampler(unit, device_.impl_->GetSampler(description.filter, description.wrap));
  }
  for (const auto& [block, binding] : program.storageBindings) {
    const std::shared_ptr<CBuffer>& buffer = storage_[block];
    glBindBufferBase(GL_SHADER_STORAGE_BUFFER, binding, buffer ? buffer->GetHandle().GetName() : 0);
  }
  device_.impl_->canDraw = true;
}

}  // namespace Graphics
