#include <benchmark/benchmark.h>

#include "foundation/physics/RigidBodySimulation.h"
#include "foundation/shapes/MeshAlgorithms.h"
#include "foundation/shapes/Primitive.h"

namespace {

using namespace Geometry;

/// A platform of 40 models of 2,000 triangles that overlap by 1.5 mm, until they rest. One iteration is one run of
/// about 150 steps.
void SimulatePlatform(benchmark::State& state) {
  auto mesh = std::make_shared<CTriangulation>(MakePrimitive(EPrimitiveType::Sphere));
  Transform(*mesh, CbMatrix4Rf::CreateScaling({14, 18, 22}));
  const SMassProperties mass = ComputeMassProperties(*mesh).value();
  for (auto _ : state) {
    KvRigidBodySimulation simulation;
    for (int i = 0; i < 40; ++i) {
      const auto body = simulation.NewBody();
      simulation.SetGeometry(body, {mesh, mass.centre, {}});
      simulation.SetMassProperties(body, {1 / mass.volume, GetInverse(mass.inertia)});
      simulation.SetState(body, {{}, {float(i % 8) * 12.5f, float(i / 8) * 16.5f, 0}});
    }
    while (!simulation.IsSleeping()) simulation.Simulate(0.01f);
    if (simulation.IsAnyObjectColliding()) state.SkipWithError("still colliding");
  }
}
BENCHMARK(SimulatePlatform)->Unit(benchmark::kMillisecond);

}  // namespace
