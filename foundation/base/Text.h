#pragma once

#include <QStringView>
#include <QUuid>
#include <cstdint>
#include <cstring>

/// The whole number at the start of a text: blanks, a sign, digits up to the first other character. None is 0; what
/// does not fit is clamped.
int64_t ParseLeadingInt(QStringView text);

/// Orders ids like their texts, so that files and reports list them the same way every time.
struct KvUniqueIdLess {
  bool operator()(const QUuid& a, const QUuid& b) const {
    if (a.data1 != b.data1) return a.data1 < b.data1;
    if (a.data2 != b.data2) return a.data2 < b.data2;
    if (a.data3 != b.data3) return a.data3 < b.data3;
    return std::memcmp(a.data4, b.data4, sizeof a.data4) < 0;
  }
};
