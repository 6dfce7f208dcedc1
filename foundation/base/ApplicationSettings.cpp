#include "foundation/base/ApplicationSettings.h"

#include <mutex>

namespace Settings {
namespace {

struct SCurrent {
  std::mutex mutex;
  std::shared_ptr<const IApplicationSettings> settings;
};
SCurrent& Current() {
  static SCurrent current;
  return current;
}

}  // namespace

std::shared_ptr<const IApplicationSettings> GetApplicationSettings() {
  const std::scoped_lock lock(Current().mutex);
  return Current().settings;
}

void SetApplicationSettings(std::shared_ptr<const IApplicationSettings> settings) {
  const std::scoped_lock lock(Current().mutex);
  Current().settings = std::move(settings);
}

}  // namespace Settings
