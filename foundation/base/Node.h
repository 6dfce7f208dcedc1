#pragma once

#include <QString>
#include <memory>
#include <type_traits>
#include <typeinfo>
#include <utility>

#include "foundation/base/RTTI.h"

class KvDataManager;

/// Names data that several threads share, and the manager whose lock guards it. A thread that does not own a scene
/// addresses the scene's objects by their nodes.
///
///     const KvNodePtr node = std::make_shared<KvNode>("shell", manager, triangulation);
///
/// The node itself never changes, so any thread may read it. Its data is reached through a KvDataInterface.
class KvNode {
 public:
  /// Without data, as for a group. Without a manager nothing is locked.
  explicit KvNode(QString name, std::shared_ptr<KvDataManager> manager = nullptr)
      : name_(std::move(name)), manager_(std::move(manager)) {}
  template <class T>
  KvNode(QString name, std::shared_ptr<KvDataManager> manager, std::shared_ptr<T> data)
      : KvNode(std::move(name), std::move(manager)) {
    if constexpr (std::is_base_of_v<IObject, T>) object_ = data.get();
    data_ = std::move(data);
    type_ = &typeid(T);
  }

  const QString& GetName() const { return name_; }
  KvDataManager* GetDataManager() const { return manager_.get(); }  ///< lives as long as the node; may be null

  /// The data without its lock; null when it is no T.
  template <class T>
  std::shared_ptr<T> GetData() const {
    if (*type_ == typeid(T)) return std::static_pointer_cast<T>(data_);
    T* const kind = dynamic_cast<T*>(object_);
    return kind ? std::shared_ptr<T>(data_, kind) : nullptr;
  }
  template <class T>
  bool IsKindOfData() const {
    return GetData<T>() != nullptr;
  }

 private:
  QString name_;
  std::shared_ptr<KvDataManager> manager_;
  std::shared_ptr<void> data_;
  const std::type_info* type_ = &typeid(void);
  IObject* object_ = nullptr;  // the same data, where it may be asked for as one of its base classes
};

using KvNodePtr = std::shared_ptr<const KvNode>;
