#pragma once

#include <QByteArray>
#include <random>

/// Damages stored data the way disks, cables and other programs do: single bits and bytes, typical bad numbers, pieces
/// cut out, doubled or missing at the end.
inline QByteArray Mutate(QByteArray bytes, std::mt19937& random) {
  const auto below = [&](qsizetype limit) { return qsizetype(random() % uint64_t(std::max<qsizetype>(limit, 1))); };
  for (int i = int(1 + random() % 4); i > 0 && !bytes.isEmpty(); --i) {
    const qsizetype at = below(bytes.size()), length = below(std::min<qsizetype>(bytes.size() - at, 40));
    static const char* const c_words[] = {"ffffffff", "00000000", "ffffff7f", "00000080",
                                          "0000c07f", "0000807f", "01000000"};
    switch (random() % 6) {
      case 0:
        bytes[at] = char(bytes[at] ^ (1 << random() % 8));
        break;
      case 1:
        bytes[at] = char(random());
        break;
      case 2:
        bytes.replace(at, std::min<qsizetype>(4, bytes.size() - at), QByteArray::fromHex(c_words[random() % 7]));
        break;
      case 3:
        bytes.remove(at, length);
        break;
      case 4:
        bytes.insert(below(bytes.size()), bytes.mid(at, length));
        break;
      default:
        if (random() % 8 == 0) bytes.truncate(at);
    }
  }
  return bytes;
}
