#pragma once

#include <optional>
#include <type_traits>

#include "builder/reactivemfc/StateControl.h"

namespace ReactiveMFC {

struct SAssignEdit {};  // writes the value where it was read

/// What a control gets to show, from whatever the caller reads of the state.
template <class T>
std::optional<T> ToShown(const CStateAtom<T>& atom) {
  return atom.Get();
}
template <class T>
std::optional<T> ToShown(const CStateAtom<T>* atom) {
  return atom ? std::optional<T>(atom->Get()) : std::nullopt;
}
template <class T>
std::optional<T> ToShown(const std::optional<T>& value) {
  return value;
}
template <class T>
  requires(!std::is_pointer_v<T> && !std::is_base_of_v<CStateCore, T>)
std::optional<T> ToShown(const T& value) {
  return value;
}

/// A value that stands deeper in the state:
///
///     Via(&CPlatform::Material, &CMaterial::LotNumber)
///
/// A step is a member or a function. There is no value while a step returns a null pointer.
template <class TLast>
auto Via(TLast last) {
  return [last](auto& from) -> decltype(auto) { return std::invoke(last, from); };
}
template <class TStep, class... TSteps>
auto Via(TStep step, TSteps... steps) {
  return [step, rest = Via(steps...)](auto& from) -> decltype(auto) {
    decltype(auto) next = std::invoke(step, from);
    if constexpr (!std::is_pointer_v<std::remove_reference_t<decltype(next)>>) {
      static_assert(std::is_reference_v<decltype(next)>, "a step leads to a part of the state, not to a copy");
      return rest(next);
    } else if constexpr (std::is_pointer_v<std::remove_reference_t<decltype(rest(*next))>>) {
      return next ? rest(*next) : nullptr;
    } else {
      return next ? &rest(*next) : nullptr;
    }
  };
}

/// Writes a value where `value` finds it, if there is such a place now.
template <class TRoot, class TValue, class T>
void Assign(TRoot& root, const TValue& value, const T& edited) {
  using TPlace = std::invoke_result_t<TValue, TRoot&>;
  if constexpr (std::is_pointer_v<TPlace>) {
    if (const TPlace place = std::invoke(value, root)) *place = edited;
  } else {
    static_assert(std::is_lvalue_reference_v<TPlace>, "this value is a copy: tell what an edit does, or `nullptr`");
    std::invoke(value, root) = edited;
  }
}

/// Binds a control to one value of a state. From then on the control shows the value and what is to be said about it,
/// and an edit becomes one action.
///
///     Bind(*name, manager, &CPrinter::Name, &CPrinter::SetName, &CPrinter::NameValidation);
///     Bind(*color, manager, &CMaterial::Color);
///     Bind(*lotNumber, manager, Via(&CPlatform::Material, &CMaterial::LotNumber));
///     Bind(*platformName, State(), &GetActivePlatformName,
///          [](const QString& name) { return CSetPlatformNameAction{State()->ActivePlatformUUID, name}; });
///
/// - `value`: a member, or a function of the root that returns a member, a pointer to one, a value or an optional. The
///   control is empty and disabled while there is none.
/// - `edit`: an operation of the root that takes the new value; or a function of the new value alone, whose result is
///   dispatched if it returns an action. Left out, the value is written where it was read. `nullptr`: only shown.
/// - `validation`: where what is to be said about the value stands.
///
/// While the operator types, the text stays as typed. Lists and check boxes return to what the state holds, unless
/// the choice is marked as an error.
template <class TControl, class TRoot, class TValue, class TEdit = SAssignEdit, class TValidation = std::nullptr_t>
void Bind(TControl& control, CStateManager<TRoot>& manager, TValue value, TEdit edit = {},
          TValidation validation = {}) {
  using TResult = std::invoke_result_t<TValue, const TRoot&>;
  using T = typename decltype(ToShown(std::declval<TResult>()))::value_type;
  constexpr bool c_canBeMissing =
      std::is_pointer_v<std::decay_t<TResult>> || std::is_same_v<std::decay_t<TResult>, std::optional<T>>;

  const auto show = [&control, value](const TRoot& root) {
    const std::optional<T> shown = ToShown(std::invoke(value, root));
    if constexpr (c_canBeMissing) control.GetWindow().setEnabled(shown.has_value());
    control.SetValue(shown.value_or(T()));
  };
  const auto select = [value](const TRoot& root) {
    const std::optional<T> shown = ToShown(std::invoke(value, root));
    return shown ? ReactiveState::Combine(true, *shown) : CStateHash();
  };
  control.Keep(CStateControl::Value, manager.Subscribe(select, show));

  if constexpr (!std::is_same_v<TValidation, std::nullptr_t>) {
    control.Keep(CStateControl::Validation,
                 manager.Subscribe(
                     [validation](const TRoot& root) {
                       return HashValue(ToShown(std::invoke(validation, root)).value_or(CStateValidation()));
                     },
                     [&control, validation](const TRoot& root) {
                       control.SetValidation(ToShown(std::invoke(validation, root)).value_or(CStateValidation()));
                     }));
  }

  constexpr bool c_assigns = std::is_same_v<TEdit, SAssignEdit>;
  if constexpr (requires(T& target) { control.GetValue(target); } && !std::is_same_v<TEdit, std::nullptr_t>) {
    control.OnEdit([&control, &manager, value, edit, select, show] {
      T edited = T();
      if (!control.GetValue(edited)) return;
      if constexpr (TControl::c_isChoice) {
        // Called once more for certain, though the state may have refused the choice and be unchanged.
        control.Keep(CStateControl::Value, manager.Subscribe(select, [&control, &manager, show](const TRoot& root) {
          const bool isFaulty = control.GetValidation().Status == CStateValidation::Error;
          if (!isFaulty || !manager.IsInitialNotification()) show(root);
        }));
      }
      if constexpr (c_assigns) {
        manager.DispatchFunction([value, edited](TRoot& root) { Assign(root, value, edited); });
      } else if constexpr (std::is_invocable_v<TEdit, TRoot&, const T&>) {
        manager.DispatchFunction([edit, edited](TRoot& root) { std::invoke(edit, root, edited); });
      } else if constexpr (std::is_void_v<std::invoke_result_t<TEdit, const T&>>) {
        std::invoke(edit, edited);  // may destroy the control
      } else {
        manager.Dispatch(std::invoke(edit, edited));
      }
    });
  }
}

/// An `edit` for the name of something that stands in a list: its own `SetName`, unless the name is another one's.
template <class TItem>
auto SetUniqueName(const QStringList& takenNames) {
  return [takenNames](TItem& item, const QString& name) {
    const QString before = item.Name;
    if (!item.SetName(name) || !takenNames.contains(name)) return;
    item.Name = before;
    item.NameValidation = CStateValidation{CStateValidation::Error, "Name is already in use."};
  };
}

/// Enables a button or any other window while a function of the root says so.
template <class TRoot, class TPredicate>
void BindEnabled(QWidget& window, CStateManager<TRoot>& manager, TPredicate isEnabled) {
  KeepWith(window, manager.Subscribe(
                       [isEnabled](const TRoot& root) { return bool(std::invoke(isEnabled, root)); },
                       [&window, isEnabled](const TRoot& root) { window.setEnabled(std::invoke(isEnabled, root)); }));
}

}  // namespace ReactiveMFC
