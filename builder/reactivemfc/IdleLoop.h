#pragma once

#include <functional>
#include <optional>

class QKeyEvent;
class QMouseEvent;
class QWidget;
class QWindow;

namespace ReactiveMFC {

/// When idle work goes on if nothing happens in between.
enum class EIdle {
  Done,    // not at all
  Soon,    // in 10 ms: it only waits for another thread
  AtOnce,  // it has more to do
};

/// Runs the program's work whenever the event loop has nothing to do: update cycles, then simulation, then views.
///
/// While a modal window is open, only the states that this window edits are updated. While `Operator().RunBusy` works,
/// nothing runs. A dispatched action wakes the loop, from any thread. What the work throws becomes a message.
///
/// Keys and clicks that waited while the program was busy follow each other without idle time in between. So `catchUp`
/// runs before each of them: a command acts on what has just been selected, not on what was selected before.
void SetIdleWork(std::function<EIdle()> work, std::function<void()> catchUp = {});

/// One round of what the event loop would do now. For tests.
void RunIdleWork();

/// Nothing idle runs while one of these lives.
class CIdlePause {
 public:
  CIdlePause();
  ~CIdlePause();
  CIdlePause(const CIdlePause&) = delete;
};

/// Whoever answers to something else than input, to timers or to the window manager, asks before touching the state.
bool IsIdlePaused();

/// Takes input that comes while the program is busy. It is delivered when idle work runs again and no dialog is open;
/// keys that are typed until then line up behind it. Keys behind one that opens a dialog are dropped, and so is a
/// Delete that would not edit a text: it would remove what has been selected while it waited.
void PostponeInput(std::function<void()> deliver);
void PostponeKey(QWindow& window, QKeyEvent& key);
/// What the mouse does in a text field is played back, though no menu opens late, and a click on a tab is delivered,
/// too. Any other is refused, with the keys behind it: they would act on another row than the clicked one. Only New,
/// Open and Save go on. The cursor leaves its field as it would have done in time, so later keys do not act there.
void PostponeMouse(const QWindow& window, const QMouseEvent& event);
/// Where the last click that waits puts the cursor: null when that is no text field. Nothing when no click waits.
std::optional<QWidget*> GetClickedField();

/// Dialogs call it, so that they live without the program's idle work too.
void EnsureIdleLoop();

}  // namespace ReactiveMFC
