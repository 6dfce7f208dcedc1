#include "foundation/graphics/EffectFile.h"

#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <cctype>
#include <sstream>

namespace Graphics {
namespace {

const std::vector<std::string> c_peelingSRT = {
    "", "_TransparencyDepthPeelingSRTComplexity", "_TransparencyDepthPeelingSRTFirstPass",
    "_TransparencyDepthPeelingSRTPeelLayer", "_TransparencyDepthPeelingSRTDrawColors"};
const std::vector<std::string> c_peelingMRT = {"_TransparencyDepthPeelingMRTComplexity",
                                               "_TransparencyDepthPeelingMRTFirstPass",
                                               "_TransparencyDepthPeelingMRTPeelLayer", "_TransparencyWeightedAverage"};

std::vector<std::string> FindAlternatives(const std::string& group) {
  if (group == "T5" || group == "T9" || group == "T10") {
    std::vector<std::string> suffixes = c_peelingSRT;
    if (group != "T5") suffixes.insert(suffixes.end(), c_peelingMRT.begin(), c_peelingMRT.end());
    if (group == "T10") suffixes.emplace_back("_TransparencyLinkedLists");
    return suffixes;
  }
  std::vector<std::string> alternatives(1);
  for (const char c : group) {
    if (c == ',') {
      alternatives.emplace_back();
    } else {
      alternatives.back() += c;
    }
  }
  return alternatives;
}

struct SName {
  std::string name;
  std::vector<std::string> defines;
};

/// Without the leading "_", unless a digit would come first then.
std::string GetDefineName(const std::string& alternative) {
  const bool isSuffix = alternative.starts_with('_') && std::isalpha(static_cast<unsigned char>(alternative[1]));
  return isSuffix ? alternative.substr(1) : alternative;
}

/// All combinations of a pattern like "Phong{,VC}{T5}"; none when a brace is missing.
std::vector<SName> Expand(const std::string& pattern) {
  std::vector<SName> names(1);
  for (size_t at = 0; at < pattern.size();) {
    const size_t open = std::min(pattern.find('{', at), pattern.size());
    for (SName& name : names) name.name += pattern.substr(at, open - at);
    if (open == pattern.size()) break;
    const size_t close = pattern.find('}', open);
    if (close == std::string::npos) return {};
    std::vector<SName> next;
    for (const SName& name : names) {
      for (const std::string& alternative : FindAlternatives(pattern.substr(open + 1, close - open - 1))) {
        next.push_back(name);
        next.back().name += alternative;
        if (!alternative.empty()) next.back().defines.push_back(GetDefineName(alternative));
      }
    }
    names = std::move(next);
    at = close + 1;
  }
  return names;
}

bool AppendSource(const QString& path, const std::vector<QString>& folders, std::vector<QString>& files,
                  std::string& source) {
  if (std::ranges::find(files, path) != files.end()) return true;  // each file once
  QFile device(path);
  if (path.isEmpty() || !device.open(QIODevice::ReadOnly)) return false;
  const std::string number = std::to_string(files.size());
  files.push_back(path);

  std::istringstream lines(device.readAll().toStdString());
  source += "#line 1 " + number + "\n";
  int lineNumber = 0;
  for (std::string line; std::getline(lines, line);) {
    ++lineNumber;
    if (line.starts_with("#include \"")) {
      const size_t begin = line.find('"') + 1;
      const std::string name = line.substr(begin, line.rfind('"') - begin);
      const QString beside = FindFile({QFileInfo(path).path()}, name);
      if (!AppendSource(beside.isEmpty() ? FindFile(folders, name) : beside, folders, files, source)) return false;
      source += "#line " + std::to_string(lineNumber + 1) + " " + number + "\n";
    } else {
      source += line + "\n";
    }
  }
  return true;
}

/// A technique file with the files in place that it includes; nothing when one is missing.
std::optional<std::string> PutInIncludes(std::string_view text, const std::vector<QString>& folders) {
  std::string whole;
  std::istringstream lines{std::string(text)};
  for (std::string line; std::getline(lines, line);) {
    std::string keyword, name;
    std::istringstream(line) >> keyword >> name;
    if (keyword == "include") {
      QFile included(FindFile(folders, name));
      if (!included.exists() || !included.open(QIODevice::ReadOnly)) return {};
      line = included.readAll().toStdString();
    }
    whole += line + "\n";
  }
  return whole;
}

}  // namespace

QString FindFile(const std::vector<QString>& folders, const std::string& name) {
  for (const QString& folder : folders) {
    QString path = folder + "/" + QString::fromStdString(name);
    if (QFile::exists(path)) return path;
  }
  return {};
}

std::optional<SEffectFile> SEffectFile::Parse(std::string_view text, const std::vector<QString>& folders) {
  SEffectFile file;
  file.folders = folders;
  std::string program, fragmentProgram;
  const std::optional<std::string> whole = PutInIncludes(text, folders);
  if (!whole) return {};
  std::istringstream lines(*whole);
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    std::string keyword;
    words >> keyword;
    if (keyword.empty() || keyword.starts_with("#")) continue;
    if (keyword == "blocks") {
      for (std::string block; words >> block;) file.blocks.push_back(block);
    } else if (keyword == "texture") {
      STexture texture;
      if (!(words >> texture.name >> texture.filter >> texture.wrap)) return {};
      file.textures.push_back(texture);
    } else if (keyword == "program") {
      if (!(words >> program)) return {};
      if (!(words >> fragmentProgram)) fragmentProgram = program;
    } else if (keyword == "technique") {
      std::string pattern, passes;
      uint32_t passCount = 1;
      if (!(words >> pattern) || program.empty()) return {};
      if (words >> passes && (passes != "passes" || !(words >> passCount) || passCount == 0)) return {};
      const std::vector<SName> names = Expand(pattern);
      if (names.empty()) return {};
      for (const SName& name : names)
        file.techniques[name.name] = {program, fragmentProgram, name.defines, passCount, {}};
    } else {
      return {};
    }
  }
  if (file.techniques.empty()) return {};
  return file;
}

std::optional<std::string> LoadProgramSource(const QString& path, const std::vector<QString>& folders,
                                             const std::vector<std::string>& defines, std::vector<QString>& files) {
  std::string source = "#version 450 core\n";
  for (const std::string& define : defines) source += "#define " + define + "\n";
  if (!AppendSource(path, folders, files, source)) return {};
  return source;
}

}  // namespace Graphics
