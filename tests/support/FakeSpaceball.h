#pragma once

#include <utility>

#include "interaction/SpaceballDevice.h"

/// Takes the place of the system's 3D mouse while it lives.
class CFakeSpaceball {
 public:
  CFakeSpaceball() { SetSpaceballDevice(std::make_unique<SDevice>(*this)); }
  ~CFakeSpaceball() { SetSpaceballDevice(nullptr); }

  bool isPresent = true;
  std::optional<SSpaceballMotion> next;  ///< for the first scene that reads

 private:
  struct SDevice : ISpaceballDevice {
    explicit SDevice(CFakeSpaceball& owner) : fake(owner) {}
    void Open() override {}
    bool IsPresent() const override { return fake.isPresent; }
    std::optional<SSpaceballMotion> Read() override { return std::exchange(fake.next, {}); }
    CFakeSpaceball& fake;
  };
};
