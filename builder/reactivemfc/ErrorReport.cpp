#include "builder/reactivemfc/ErrorReport.h"

#include <mntent.h>
#include <sys/statvfs.h>

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QLocale>
#include <QSysInfo>
#include <algorithm>
#include <chrono>
#include <map>
#include <nlohmann/json.hpp>
#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "builder/reactivemfc/ProductVersion.h"
#include "foundation/base/ApplicationSettings.h"
#include "foundation/base/Http.h"

namespace ReactiveMFC {

namespace {

using Json = nlohmann::ordered_json;

constexpr std::chrono::seconds c_timeout(10);
constexpr char c_jsonType[] = "application/json; charset=utf-8";

/// Empty when it cannot be read.
QByteArray ReadSystemFile(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// The parts of the report. What cannot be found out is null, and is left out.

Json DescribeDump(const QString& path) {
  const QFileInfo file(path);
  if (!file.isFile()) return {};
  return {{"path", path.toStdString()}, {"size", file.size()}};
}

Json DescribeMemory() {
  std::map<QByteArray, int64_t> megabytes;
  for (const QByteArray& line : ReadSystemFile("/proc/meminfo").split('\n')) {
    const QByteArrayList words = line.simplified().split(' ');  // "MemTotal: 16384 kB"
    megabytes[words[0].chopped(words[0].endsWith(':'))] = words.value(1).toLongLong() / 1024;
  }
  const int64_t total = megabytes["MemTotal"], available = megabytes["MemAvailable"];
  if (total == 0) return {};
  return {{"memory load (percentage)", 100 * (total - available) / total},
          {"physical memory total (MB)", total},
          {"physical memory free (MB)", available},
          {"page file total (MB)", megabytes["SwapTotal"]},
          {"page file free (MB)", megabytes["SwapFree"]},
          {"virtual memory total (MB)", total + megabytes["SwapTotal"]},
          {"virtual memory free (MB)", available + megabytes["SwapFree"]}};
}

/// Local disks only: asking a dead network mount for its size would hang.
Json DescribeDisks() {
  FILE* const mounts = setmntent("/proc/self/mounts", "re");
  if (!mounts) return {};
  std::map<std::string, std::string> devices;  // by mount point
  while (const mntent* const mount = getmntent(mounts)) {
    const std::string_view device = mount->mnt_fsname, type = mount->mnt_type;
    const bool isDisk = device.starts_with("/dev/") && !device.starts_with("/dev/loop") && !type.starts_with("fuse");
    if (isDisk || type == "zfs" || type == "overlay") devices[mount->mnt_dir] = device;
  }
  endmntent(mounts);

  Json disks;
  std::set<std::string> listed;
  for (const auto& [folder, device] : devices) {
    struct statvfs space{};
    if (!listed.insert(device).second || statvfs(folder.c_str(), &space) != 0) continue;
    const auto toMegabytes = [&](uint64_t blocks) { return blocks * space.f_frsize >> 20; };
    disks[folder] = {{"total space (MB)", toMegabytes(space.f_blocks)},
                     {"free space (MB)", toMegabytes(space.f_bavail)}};
  }
  return disks;
}

Json DescribeProcesses() {
  const QByteArray ownName = ReadSystemFile("/proc/self/comm");
  if (ownName.isEmpty()) return {};
  const QStringList processes = QDir("/proc").entryList({"[1-9]*"}, QDir::Dirs);
  const auto isInstance = [&](const QString& id) { return ReadSystemFile("/proc/" + id + "/comm") == ownName; };
  const QString load = ReadSystemFile("/proc/loadavg");  // "0.20 0.18 0.12 1/80 11206": one of 80 threads runs
  return {{"instance count", std::ranges::count_if(processes, isInstance)},
          {"process count", processes.size()},
          {"thread count", load.section('/', 1).section(' ', 0, 0).toUInt()},
          {"handle count", ReadSystemFile("/proc/sys/fs/file-nr").split('\t')[0].toUInt()}};
}

std::string FormatTime(const QDateTime& time) {
  return QLocale::c().toString(time, "yyyy-MM-dd HH:mm:ss").toStdString();
}

/// In the layout that the service knows: tabs, and each bracket on a line of its own, but for a dump's path.
std::string Format(const Json& value, const std::string& indent) {
  if (!value.is_structured()) return value.dump(-1, ' ', false, Json::error_handler_t::replace);
  const std::string inner = indent + '\t';
  std::string text = value.is_array() ? "[" : "{";
  bool isFirst = true;
  for (const auto& [key, member] : value.items()) {
    if (member.is_null()) continue;
    if (!std::exchange(isFirst, false)) text += ',';
    text += key == "path" ? "\t" : '\n' + inner;
    if (value.is_object()) text += Format(Json(key), {}) + (member.is_structured() ? ":\n" + inner : ": ");
    text += Format(member, inner);
  }
  return text + '\n' + indent + (value.is_array() ? ']' : '}');
}

}  // namespace

QByteArray MakeErrorReport(const QString& summary, const QString& details, const SCrashDumpPaths& dumps) {
  const QDateTime now = QDateTime::currentDateTime();
  const Json exception = {{"frame", "0"}, {"details", details.toStdString()}};
  const Json report = {{"timestamp", FormatTime(now.toUTC())},
                       {"timestamp (local)", FormatTime(now)},
                       {"dump_mini", DescribeDump(dumps.Mini)},
                       {"dump_full", DescribeDump(dumps.Full)},
                       {"product", GetProduct().name.toStdString()},
                       {"version", GetProduct().version.toString().toStdString()},
                       {"windows-version", QSysInfo::prettyProductName().replace('-', '.').toStdString()},
                       {"memory information", DescribeMemory()},
                       {"disk drive information", DescribeDisks()},
                       {"performance information", DescribeProcesses()},
                       {"summary", summary.toStdString()},
                       {"exceptions", Json::array({exception})}};
  return QByteArray::fromStdString(Format(report, {}) + '\n');
}

void UploadErrorReport(const QString& service, const QByteArray& report, const QString& miniDumpPath) {
  if (service.isEmpty()) throw CbException("No web service is set up.");
  QFile dump(miniDumpPath);
  if (!dump.open(QIODevice::ReadOnly)) throw CbException(dump.errorString());
  const std::vector<Network::Http::SFormData> form = {
      {.name = "report", .fileName = "report.json", .contentType = c_jsonType, .bytes = report},
      {.name = "minidump",
       .fileName = "minidump.dmp",
       .contentType = "application/octet-stream",
       .bytes = dump.readAll()}};
  const QString agent = GetProduct().name.toLower().replace(' ', '_');
  Network::Http::Post(service + "hearing/submit_report.php", form,
                      {{"Accept", c_jsonType}, {"User-Agent", agent.toStdString()}}, c_timeout);
}

}  // namespace ReactiveMFC
