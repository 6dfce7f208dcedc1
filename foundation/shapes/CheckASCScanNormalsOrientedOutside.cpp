#include "foundation/shapes/CheckASCScanNormalsOrientedOutside.h"

#include <algorithm>

#include "foundation/shapes/ScanDiscs.h"

const CbRTTI KvMpCheckASCScanNormalsOrientedOutside::RTTI{"KvMpCheckASCScanNormalsOrientedOutside",
                                                          {&KvMpAlgorithm::RTTI},
                                                          CreateObject<KvMpCheckASCScanNormalsOrientedOutside>};

// The discs lie on points of the scan and face outwards. Some of them vote.
void KvMpCheckASCScanNormalsOrientedOutside::compute() {
  constexpr size_t c_voters = 100;
  const std::vector<Geometry::SDisc> discs = Geometry::MakeDiscs(points, normals);
  int majority = 0;
  for (size_t i = 0; i < discs.size(); i += discs.size() / c_voters + 1) {
    const auto point = static_cast<size_t>(std::ranges::find(points, discs[i].centre) - points.begin());
    majority += Dot(normals.at(point), discs[i].normal) > 0 ? 1 : -1;
  }
  result = majority > 0;
}
