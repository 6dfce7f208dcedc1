#pragma once

#include "builder/framework/StateClass.h"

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
void RemoveFirst(CStateArray<T>& elements, Member T::*member, const Value& value) {
  if (const T* found = std::as_const(elements).Find(member, value)) elements.Remove(elements.GetIndex(found));
}
