#include "view3d/lines/LineWidthManager.h"

#include <algorithm>
#include <cmath>

const CbRTTI KvLineWidthManager::RTTI{"KvLineWidthManager"};

void KvLineWidthManager::AddObject(KvLineObject& line) {
  if (std::ranges::find(lines_, &line) != lines_.end()) return;
  lines_.push_back(&line);
  line.SetLineWidthMultiplier(multiplier_);
  Observe(line);
}

void KvLineWidthManager::RemoveObject(KvLineObject& line) {
  if (std::erase(lines_, &line)) Unobserve(line);
}

void KvLineWidthManager::SetLineWidthMultiplier(float multiplier) {
  if (multiplier == multiplier_) return;
  multiplier_ = multiplier;
  apply(multiplier);
}

void KvLineWidthManager::apply(float multiplier) {
  for (KvLineObject* const line : lines_) line->SetLineWidthMultiplier(multiplier);
}

void KvLineWidthManager::Update(KvObservable& sender, EMessage message, void* /*data*/) {
  if (message == EMessage::Destroyed) {
    std::erase_if(lines_, [&](KvLineObject* line) { return static_cast<KvObservable*>(line) == &sender; });
  } else if (message == EMessage::BeforeRender) {
    constexpr float c_step = 0.05f, c_thinnest = 1, c_thickest = 3;
    static float pulse = multiplier_;
    pulse = std::max(std::fmod(pulse + c_step, c_thickest), c_thinnest);
    apply(pulse);
  }
}
