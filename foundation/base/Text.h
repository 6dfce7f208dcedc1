#pragma once

#include <QStringView>
#include <QUuid>
#include <cstdint>

/// The whole number at the start of a text: blanks, a sign, digits up to the first other character. None is 0; what
/// does not fit is clamped.
int64_t ParseLeadingInt(QStringView text);

/// Orders ids like their texts, so that files and reports list them the same way every time.
struct KvUniqueIdLess {
  bool operator()(const QUuid& a, const QUuid& b) const { return a.toRfc4122() < b.toRfc4122(); }
};
