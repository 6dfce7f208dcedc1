#include "builder/framework/StateClass.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QUuid>
#include <map>
#include <set>

#include "builder/framework/StateMap.h"
#include "builder/framework/Validation.h"
#include "foundation/math/Transformation.h"

using namespace ReactiveState;

namespace {

struct SSupport {
  float height = 0;
  QString kind;
  bool operator==(const SSupport&) const = default;
  friend CStateHash HashValue(const SSupport& support) { return Combine(support.height, support.kind); }
};

class CPart : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateAtom<QUuid> UUID{this, QUuid::createUuid()};
  CStateAtom<QString> Name{this, "Untitled"};
  CStateAtom<std::vector<SSupport>> Supports{this};
  int cache = 0;  // not part of the state, but of the object
};

class CTray : public CStateClass {
 public:
  using CStateClass::CStateClass;

  CStateArray<CPart> Parts{this};
  CStateMap<QString, CPart> Spare{this};
  CPart Lid{this};
  CStateAtom<int> Count{this, 0};
  CStateAtom<int> Twice{this, 0};  // derived from Count
  CStateTrigger Refresh{this};
  int derivations = 0;
  bool isBroken = false;

 protected:
  bool UpdateDerived() override {
    if (!Count.IsChanged()) return false;
    ++derivations;
    if (isBroken) throw std::runtime_error("broken");
    Twice = 2 * Count;
    return true;
  }
};

/// Hashed, and all changes forgotten: as after an update cycle.
void Settle(CStateCore& node) {
  node.BringUpToDate();
  node.ClearChanged();
}

}  // namespace

TEST(StateClass, NewNodesReportTheirFirstHashAsAChange) {
  CTray tray;
  EXPECT_TRUE(tray.IsInvalid());
  EXPECT_FALSE(tray.IsChanged());
  tray.BringUpToDate();
  EXPECT_TRUE(tray.IsChanged());
  EXPECT_TRUE(tray.Count.IsChanged()) << "also with the value 0";
  tray.ClearChanged();
  EXPECT_FALSE(tray.Count.IsChanged());

  const auto copy = Clone(tray);
  EXPECT_TRUE(copy->IsChanged());
  EXPECT_GT(copy->GetId(), tray.GetId());
  EXPECT_EQ(copy->GetHash(), tray.GetHash());
}

TEST(StateClass, WritingAnywhereMarksTheWayUpAndNothingElse) {
  const std::pair<const char*, void (*)(CTray&)> writes[] = {
      {"atom", [](CTray& t) { t.Count = 5; }},
      {"atom of a member", [](CTray& t) { t.Lid.Name = "x"; }},
      {"element", [](CTray& t) { t.Parts[1].Name = "x"; }},
      {"found element", [](CTray& t) { t.Parts.Find(&CPart::Name, "b")->Supports.Modify().push_back({}); }},
      {"appended element", [](CTray& t) { t.Parts.Append(); }},
      {"element written after it was appended", [](CTray& t) { t.Parts.Insert(0).Name = "x"; }},
      {"removed element", [](CTray& t) { t.Parts.Remove(1); }},
      {"moved element", [](CTray& t) { t.Parts.Move(0, 1); }},
      {"mapped value", [](CTray& t) { t.Spare["s"].Name = "x"; }},
      {"removed value", [](CTray& t) { t.Spare.Remove("s"); }},
      {"trigger", [](CTray& t) { t.Refresh.Fire(); }},
  };
  for (const auto& [name, write] : writes) {
    CTray tray;
    tray.Parts.Append().Name = "a";
    tray.Parts.Append().Name = "b";
    tray.Spare["s"].Name = "s";
    Settle(tray);
    const CPart& untouched = tray.Parts[0];
    const CStateHash before = tray.GetHash();
    EXPECT_FALSE(tray.IsChanged()) << name;

    write(tray);
    EXPECT_TRUE(tray.IsInvalid()) << name;
    EXPECT_FALSE(untouched.IsInvalid()) << name;
    EXPECT_NE(tray.ComputeHash(), before) << name;
    tray.BringUpToDate();
    EXPECT_TRUE(tray.IsChanged()) << name;
    Settle(tray);
    EXPECT_FALSE(tray.IsInvalid()) << name;
  }
}

TEST(StateClass, ReadingAndWritingTheSameChangesNothing) {
  CTray tray;
  tray.Parts.Append();
  Settle(tray);
  EXPECT_EQ(tray.Parts.Find(&CPart::Name, "Untitled"), &tray.Parts[0]);
  EXPECT_FALSE(tray.IsInvalid());
  tray.Parts[0].Name = "Untitled";
  EXPECT_TRUE(tray.IsInvalid());
  tray.BringUpToDate();
  EXPECT_FALSE(tray.IsChanged());
}

TEST(StateClass, AssigningKeepsTheElementsThatBothHave) {
  CTray source, target;
  source.Parts.Append().Name = "1";
  source.Parts.Append().cache = 7;
  source.Spare["both"].Name = "new";
  source.Spare["source"];
  target.Parts.Append().Name = "0";
  target.Spare["both"].Name = "old";
  target.Spare["target"];
  const CPart* const first = &target.Parts[0];
  const CPart* const both = target.Spare.Find("both");

  target = source;
  EXPECT_EQ(&target.Parts[0], first);
  EXPECT_EQ(target.Spare.Find("both"), both);
  EXPECT_EQ(target.Spare.Find("target"), nullptr);
  EXPECT_EQ(target.Parts[1].cache, 7) << "members beside the state come along";
  EXPECT_EQ(target.Parts[0].UUID, source.Parts[0].UUID);
  EXPECT_EQ(target.GetHash(), source.GetHash());

  source.Parts.Clear();
  target = source;
  EXPECT_TRUE(target.Parts.empty());
  Settle(target);
  target = source;
  target.BringUpToDate();
  EXPECT_FALSE(target.Parts.IsChanged()) << "empty before and after";
  target.Parts.Append().Name = "still part of the tree";
  EXPECT_TRUE(target.IsInvalid());
}

TEST(StateClass, TakenElementsBelongToNobody) {
  CTray tray, other;
  tray.Parts.Append().Name = "a";
  Settle(tray);
  std::unique_ptr<CPart> part = tray.Parts.Take(0);
  Settle(tray);
  part->Name = "b";
  EXPECT_FALSE(tray.IsInvalid());
  Settle(other);
  other.Parts.Append(std::move(part));
  EXPECT_TRUE(other.IsInvalid());
}

TEST(StateClass, DerivedMembersFollowWithinTheSameHash) {
  CTray tray;
  Settle(tray);
  tray.Lid.Name = "x";
  Settle(tray);
  EXPECT_EQ(tray.derivations, 1) << "nothing to do for other members";
  tray.Count = 4;
  const CStateHash hash = tray.GetHash();
  EXPECT_EQ(tray.Twice, 8);
  EXPECT_TRUE(tray.Twice.IsChanged());
  EXPECT_EQ(hash, tray.ComputeHash());
  EXPECT_FALSE(tray.Twice.IsInvalid());
}

TEST(StateClass, AFailedDerivationIsReportedOnce) {
  CTray tray;
  Settle(tray);
  tray.Count = 4;
  tray.isBroken = true;
  EXPECT_THROW(tray.GetHash(), std::runtime_error);
  EXPECT_NO_THROW(tray.GetHash());
  EXPECT_TRUE(tray.Count.IsChanged()) << "those who show it are still to be told";
}

TEST(StateClass, HashesTellValuesApart) {
  const QUuid id = QUuid::createUuid();
  const CStateHash different[] = {
      HashValue(0),
      HashValue(1),
      HashValue(int64_t(1) << 40),
      HashValue(0.5),
      HashValue(QString()),
      HashValue(QString("ab")),
      HashValue(std::vector<QString>{"a", "b"}),
      HashValue(std::vector<QString>{"b", "a"}),
      HashValue(std::map<QString, QString>{{"a", "b"}}),
      HashValue(id),
      HashValue(std::set<QUuid>{id}),
      HashValue(QDateTime(QDate(2024, 2, 29), QTime(12, 0))),
      HashValue(CStateValidation{CStateValidation::Warning, "ab"}),
      HashValue(static_cast<const CStateCore*>(nullptr)),
      HashValue(CbVector3f{1, 2, 3}),
      HashValue(KvTransformation()),
      Combine(1, 2),
      Combine(2, 1),
  };
  std::set<std::pair<uint64_t, uint64_t>> hashes;
  for (const CStateHash& hash : different) hashes.emplace(hash.low, hash.high);
  EXPECT_EQ(hashes.size(), std::size(different));
  EXPECT_EQ(HashValue(std::vector<QString>{"a", "b"}), HashValue(std::vector<QString>{"a", "b"}));
}

TEST(StateClass, DumpShowsTheTree) {
  CTray tray;
  tray.Parts.Append();
  Settle(tray);
  tray.Parts[0].Name = "x";
  const QString dump = tray.Dump();
  EXPECT_EQ(dump.count('\n'), 14);
  EXPECT_EQ(dump.count("[INVALID]"), 4) << dump.toStdString();
  EXPECT_TRUE(dump.contains("\t0:\t")) << dump.toStdString();
}

TEST(Validation, ErrorsForbidAndBeatWarnings) {
  CStateValidation record;
  EXPECT_FALSE(SetValidation(record, true, "error", true, "warning"));
  EXPECT_EQ(record, (CStateValidation{CStateValidation::Error, "error"}));
  EXPECT_TRUE(SetValidation(record, false, "error", true, "warning"));
  EXPECT_EQ(record, (CStateValidation{CStateValidation::Warning, "warning"}));
  EXPECT_TRUE(SetValidation(record, false, "error"));
  EXPECT_EQ(record, CStateValidation());
}
