#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <QString>
#include <functional>
#include <string>
#include <thread>

/// Answers each request on 127.0.0.1 with what the handler returns; closes the connection after it.
class CHttpServer {
 public:
  explicit CHttpServer(std::function<std::string(const std::string& request)> handler) : handler_(std::move(handler)) {
    socket_ = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    bind(socket_, reinterpret_cast<sockaddr*>(&address), size);
    listen(socket_, 8);
    getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
    thread_ = std::thread([this] { serve(); });
  }
  ~CHttpServer() {
    shutdown(socket_, SHUT_RDWR);
    thread_.join();
    close(socket_);
  }
  QString GetUrl(const QString& path) const { return QString("http://127.0.0.1:%1/%2").arg(port_).arg(path); }

 private:
  void serve() {
    for (int client; (client = accept(socket_, nullptr, nullptr)) >= 0; close(client)) {
      std::string request;
      char block[4096];
      const auto isComplete = [&] {
        const size_t end = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
        return end != std::string::npos &&
               (length > end || request.size() >= end + 4 + std::stoul(request.substr(length + 16)));
      };
      while (!isComplete()) {
        const ssize_t count = recv(client, block, sizeof block, 0);
        if (count <= 0) break;
        request.append(block, size_t(count));
      }
      const std::string reply = handler_(request);
      for (size_t sent = 0; sent < reply.size();) {
        const ssize_t count = send(client, reply.data() + sent, reply.size() - sent, MSG_NOSIGNAL);
        if (count <= 0) break;
        sent += size_t(count);
      }
    }
  }

  std::function<std::string(const std::string&)> handler_;
  int socket_;
  uint16_t port_;
  std::thread thread_;
};
