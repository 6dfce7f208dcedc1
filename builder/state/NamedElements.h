#pragma once

#include "builder/framework/StateClass.h"
#include "foundation/base/Text.h"

/// The first element of that name; a new one at the end when there is none.
template <class T>
T& GetOrAddNamed(CStateArray<T>& elements, const QString& name) {
  if (T* found = elements.Find(&T::Name, name)) return *found;
  T& added = elements.Append();
  added.Name = name;
  return added;
}

/// Removes the first element that has this value, if there is one.
template <class T, class Member, class Value>
void RemoveFirst(CStateArray<T>& elements, Member T::* member, const Value& value) {
  if (const T* found = std::as_const(elements).Find(member, value)) elements.Remove(elements.GetIndex(found));
}

/// The names that an element cannot be renamed to.
template <class T>
QStringList GetOtherNames(const CStateArray<T>& elements, const QString& ownName) {
  QStringList names = elements.GetNames();
  names.removeAll(ownName);
  return names;
}

/// The wanted name if no element has it; else the first free one with a number from 2 on, written as the format says.
template <class T>
QString MakeFreeName(const CStateArray<T>& elements, const QString& wanted, const char* format = "%s %d") {
  QString name = wanted;
  for (int number = 2; elements.Find(&T::Name, name); ++number) name = Text(format, wanted, number);
  return name;
}
