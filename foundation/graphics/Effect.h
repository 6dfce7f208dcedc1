#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/graphics/Resources.h"

class QString;

namespace Graphics {

class CDevice;
struct SEffectFile;
struct STechnique;

/// Tells the devices of this process where effects are: a folder, also one of the program's resources (":/..."), with
/// `<name>.effect` and the GLSL files they name. Folders are searched in the order they came.
void RegisterEffectFolder(const QString& folder);

/// Programs with the buffers and textures they read, chosen by the name of a technique. It sets no render state.
///
/// Programs are compiled when their technique is first used. When one does not compile, the compiler's words go to the
/// error stream once, and Apply throws. Effects from the program's resources are shared per device; other files are
/// read anew with each loading. What a file names is looked for beside it, then in the registered folders.
class CEffect {
 public:
  explicit CEffect(CDevice& device);  // CDevice::CreateEffect
  ~CEffect();

  /// All return false when there is no such effect or its technique file is faulty.
  bool Load(std::string_view name);
  bool LoadFile(const QString& path);
  bool LoadText(std::string_view text);
  bool IsValid() const { return file_ != nullptr; }
  void Unload();

  /// With an unknown name no technique is current, and drawing does nothing.
  bool SetTechnique(std::string_view name);

  /// Names that the effect does not know are ignored. A buffer may be larger than its block, never smaller.
  void SetConstantBuffer(std::string_view block, std::shared_ptr<CBuffer> buffer);
  void SetTexture(std::string_view name, std::shared_ptr<const CTexture> texture);  // null clears
  /// For the storage block of that name, in whichever program has one.
  void SetBuffer(const std::string& block, std::shared_ptr<CBuffer> buffer);  // null clears

  uint32_t GetPassCount() const;
  /// What is drawn next uses this pass, until another effect is applied. Buffers may be refilled in between.
  void Apply(uint32_t pass);

 private:
  void take(const std::shared_ptr<SEffectFile>& file);
  void compile(STechnique& technique) const;

  CDevice& device_;
  std::shared_ptr<SEffectFile> file_;
  STechnique* technique_ = nullptr;
  std::vector<std::shared_ptr<CBuffer>> buffers_;          // in the order of the file's blocks
  std::vector<std::shared_ptr<const CTexture>> textures_;  // in the order of the file's textures
  std::map<std::string, std::shared_ptr<CBuffer>> storage_;
};

}  // namespace Graphics
