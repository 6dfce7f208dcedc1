#pragma once

#include <QString>
#include <memory>
#include <optional>

/// The part of a desktop that logs out: an X session manager for one program.
class CSessionManager {
 public:
  CSessionManager();
  ~CSessionManager();

  /// For the program's variable SESSION_MANAGER.
  QString GetAddress() const;
  /// Answers what the program has sent. It waits for that, so call this often.
  void Serve();
  bool HasProgram() const;

  /// The program may ask its user.
  void RequestLogout();
  /// What the program said to the last request; nothing while it has not answered.
  std::optional<bool> IsLogoutAllowed() const;

 private:
  struct SSession;
  std::unique_ptr<SSession> session_;
};
