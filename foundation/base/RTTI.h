#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/base/Exception.h"

struct IObject;

/// The run-time type of a class: one static record beside it, found by name as long as it lives.
///
///     const CbRTTI KvSphereObject::RTTI{"KvSphereObject", {&KvSceneObject::RTTI}, CreateObject<KvSphereObject>};
struct CbRTTI {
  using Create = std::unique_ptr<IObject> (*)();
  using Clone = std::unique_ptr<IObject> (*)(const IObject&);

  explicit CbRTTI(const char* name, std::array<const CbRTTI*, 2> bases = {}, Create create = nullptr,
                  Clone clone = nullptr);
  ~CbRTTI();
  CbRTTI(const CbRTTI&) = delete;
  CbRTTI& operator=(const CbRTTI&) = delete;

  const char* const name;                    // written into scene files; may differ from the class name
  const std::array<const CbRTTI*, 2> bases;  // addresses: a base may be registered later than this record
  const Create create;                       // null: cannot be made by name
  const Clone clone;                         // null: cannot be copied

  bool IsKindOf(const CbRTTI& other) const;          // itself or any base, on both sides
  static const CbRTTI* Find(std::string_view name);  // null for unknown names
};

/// An object that knows its run-time type.
struct IObject {
  virtual ~IObject() = default;
  virtual const CbRTTI& GetRTTI() const = 0;

  const char* GetClassName() const { return GetRTTI().name; }
  bool Is(const CbRTTI& type) const { return &GetRTTI() == &type; }
  bool IsKindOf(const CbRTTI& type) const { return GetRTTI().IsKindOf(type); }
};

/// For `CbRTTI::create` of a class with a default constructor.
template <class T>
std::unique_ptr<IObject> CreateObject() {
  return std::make_unique<T>();
}

/// For `CbRTTI::clone` of a class with a copy constructor.
template <class T>
std::unique_ptr<IObject> CloneObject(const IObject& object) {
  return std::make_unique<T>(dynamic_cast<const T&>(object));
}

/// The object of a class that a file names. Throws CbException unless the class is known, of T's kind, and can be made.
template <class T>
std::unique_ptr<T> CreateByName(std::string_view name) {
  const CbRTTI* type = CbRTTI::Find(name);
  if (!type || !type->create || !type->IsKindOf(T::RTTI)) {
    throw CbException("The file contains something of the unknown kind \"" + std::string(name) + "\".");
  }
  return std::unique_ptr<T>(dynamic_cast<T*>(type->create().release()));
}
