#pragma once

#include <QString>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/graphics/Resources.h"

namespace Graphics {

/// A linked program, and what it reads of an effect's blocks and textures.
struct SProgram {
  struct SUse {
    size_t index;   // in the effect file's list
    uint32_t unit;  // binding of the block, texture unit
  };

  std::unique_ptr<CHandle> handle;  // null: it does not compile
  std::vector<SUse> blocks, textures;
  std::map<std::string, uint32_t> storageBindings;  // by the name of the block
};

struct STechnique {
  std::string program, fragmentProgram;
  std::vector<std::string> defines;
  uint32_t passCount = 1;
  std::vector<SProgram> passes;  // empty until it is first used
};

/// A technique file. Line by line:
///
///     include   lit_surface.effect                           the lines of that file, which includes none itself
///     blocks    cbTransformations cbMaterialPhong            names of constant blocks
///     texture   texDepth point clamp                         name; point, linear or linear-point; clamp or repeat
///     program   phong                                        phong.vert, phong.frag and perhaps phong.geom
///     program   quad zoom                                    the same with zoom.frag
///     technique Phong{,VC,VCMultAlpha}{T10}  [passes 2]      techniques of the program above
///
/// Braces list alternatives, and the technique line stands for every combination. An alternative that is not empty is
/// defined in the program under its name without a leading "_" ("_1" stays as it is). T5, T9 and T10 are the
/// suffixes of transparent objects.
///
/// Files are looked for in `folders`, in that order; what a program includes, beside that program first.
struct SEffectFile {
  struct STexture {
    std::string name, filter, wrap;
  };
  static std::optional<SEffectFile> Parse(std::string_view text, const std::vector<QString>& folders);

  std::vector<QString> folders;
  std::vector<std::string> blocks;
  std::vector<STexture> textures;
  std::map<std::string, STechnique, std::less<>> techniques;
};

/// The path of the file in the first of the folders that has it; empty when none has.
QString FindFile(const std::vector<QString>& folders, const std::string& name);

/// The source of one stage, its includes put in; nothing when there is no such file. `files` gets the paths that the
/// compiler's messages number.
std::optional<std::string> LoadProgramSource(const QString& path, const std::vector<QString>& folders,
                                             const std::vector<std::string>& defines, std::vector<QString>& files);

}  // namespace Graphics
