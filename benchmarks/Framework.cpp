#include <benchmark/benchmark.h>

#include "builder/framework/PlaceholderPattern.h"
#include "builder/framework/StateManager.h"
#include "builder/framework/StateProplets.h"
#include "builder/schemas/ModelPropertiesSchema.h"

namespace {

/// Ten nodes with itself.
class CLeaves : public CStateClass {
 public:
  using CStateClass::CStateClass;
  CStateAtom<QString> a{this, "a"}, b{this, "b"}, c{this, "c"}, d{this, "d"}, e{this, "e"};
  CStateAtom<int> f{this}, g{this}, h{this}, i{this};
};

class CBranch : public CStateClass {
 public:
  using CStateClass::CStateClass;
  CStateArray<CLeaves> Leaves{this};
};

class CTree : public CStateClass {
 public:
  using CStateClass::CStateClass;
  CStateArray<CBranch> Branches{this};
};

/// 100,000 nodes and 300 panes and controls that watch them.
struct CProgram {
  CStateManager<CTree> manager{"Benchmark"};
  std::vector<CSubscription> subscriptions;

  CProgram() {
    manager.Modify([](CTree& tree) {
      for (int i = 0; i < 100; ++i) {
        CBranch& branch = tree.Branches.Append();
        for (int j = 0; j < 100; ++j) branch.Leaves.Append();
      }
    });
    for (int i = 0; i < 300; ++i) {
      subscriptions.push_back(manager.Subscribe(
          [=](const CTree& tree) {
            return ReactiveState::Combine(tree.Branches[i % 100], tree.Branches[i % 99].Leaves[5].a);
          },
          [](const CTree&) {}));
    }
    manager.Update();
  }
};

void UpdateCycleWithoutChange(benchmark::State& state) {
  CProgram program;
  for (auto _ : state) program.manager.Update();
}
BENCHMARK(UpdateCycleWithoutChange);

void UpdateCycleWithOneChangedLeaf(benchmark::State& state) {
  CProgram program;
  int value = 0;
  for (auto _ : state) {
    program.manager.DispatchFunction([&](CTree& tree) { tree.Branches[50].Leaves[50].f = ++value; });
    program.manager.Update();
  }
}
BENCHMARK(UpdateCycleWithOneChangedLeaf);

void UpdateCycleWithEverythingNew(benchmark::State& state) {
  for (auto _ : state) CProgram program;
}
BENCHMARK(UpdateCycleWithEverythingNew)->Unit(benchmark::kMillisecond);

class CPropertyOwner : public CStateClass {
 public:
  using CStateClass::CStateClass;
  CStateProplets<CModelPropertiesSchema> Properties{this};
};

void NewModelProperties(benchmark::State& state) {
  for (auto _ : state) CPropertyOwner().BringUpToDate();
}
BENCHMARK(NewModelProperties);

void Match100000FileNames(benchmark::State& state) {
  std::vector<QString> names;
  for (int i = 0; i < 100000; ++i) names.push_back(QString("2024-03-01_%1_%2").arg(i).arg(i % 3 ? "Left" : "Other"));
  vns::CPlaceholderPattern pattern;
  pattern.Compile("{{year}}-{{*}}_{{id}}_{{side}}",
                  {{"id", "[0-9]+"}, {"side", "R|Right|L|Left"}, {"year", "[1-9][0-9][0-9][0-9]"}});
  for (auto _ : state) {
    int matches = 0;
    for (const QString& name : names) {
      vns::CPlaceholderPattern::Texts values;
      matches += pattern.Match(name, values);
    }
    if (matches != 66666) state.SkipWithError("wrong matches");
  }
}
BENCHMARK(Match100000FileNames)->Unit(benchmark::kMillisecond);

/// As long as a name can be, and every way of splitting it fails at the very end.
void MatchTheWorstFileName(benchmark::State& state) {
  const QString name = QString("_L").repeated(127) + "x";
  vns::CPlaceholderPattern pattern;
  pattern.Compile("{{*}}_{{*}}_{{*}}_{{*}}_{{id}}_{{side}}", {{"side", "R|Right|L|Left"}});
  for (auto _ : state) {
    if (pattern.Matches(name)) state.SkipWithError("wrong match");
  }
}
BENCHMARK(MatchTheWorstFileName)->Unit(benchmark::kMillisecond);

}  // namespace
