#include "foundation/base/Algorithm.h"

const CbRTTI KvAlgorithm::RTTI{"KvAlgorithm"};
const CbRTTI KvMpAlgorithm::RTTI{"KvMpAlgorithm", {&KvAlgorithm::RTTI}};
const CbRTTI KvFtAlgorithm::RTTI{"KvFtAlgorithm", {&KvAlgorithm::RTTI}};

bool KvAlgorithm::Compute() {
  if (!checkPreConditions()) return false;
  compute();
  return checkPostConditions();
}
