#include "foundation/base/Http.h"

#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "tests/support/HttpServer.h"

namespace {

using namespace std::chrono_literals;
using namespace Network;

int GetErrorCode(const std::function<Http::SReply()>& request, std::string* text = nullptr) {
  try {
    request();
  } catch (const Http::CException& e) {
    if (text) *text = e.what();
    return e.code;
  }
  return -1;
}

TEST(Http, SendsAndReceives) {
  std::string request;
  const CHttpServer server([&](const std::string& received) {
    request = received;
    return "HTTP/1.1 201 Created\r\nX-Job: 4711\r\nContent-Length: 3\r\n\r\nyes";
  });
  const Http::SReply reply = Http::Post(server.GetUrl("jobs"), QByteArray("a\0b", 3), {{"X-Key", "k"}}, 5s);
  EXPECT_EQ(reply.status, 201);
  EXPECT_EQ(reply.body, "yes");
  EXPECT_EQ(reply.headers.at("x-job"), "4711");
  EXPECT_TRUE(request.starts_with("POST /jobs HTTP/1.1\r\n")) << request;
  EXPECT_NE(request.find("X-Key: k\r\n"), std::string::npos);
  EXPECT_TRUE(request.ends_with(std::string("\r\n\r\na\0b", 7)));

  Http::Post(server.GetUrl(""), {{"dump", "a.dmp", "application/x-dump", "DUMP"}, {"note", "", "", "hello"}}, {}, 5s);
  EXPECT_NE(request.find("Content-Disposition: form-data; name=\"dump\"; filename=\"a.dmp\"\r\n"
                         "Content-Type: application/x-dump\r\n\r\nDUMP\r\n"),
            std::string::npos)
      << request;
  EXPECT_NE(request.find("name=\"note\"\r\n\r\nhello\r\n"), std::string::npos);
}

TEST(Http, PostsAgainWhereAServiceHasMoved) {
  const CHttpServer server([](const std::string& request) -> std::string {
    if (request.starts_with("POST /3")) return "HTTP/1.1 " + request.substr(6, 3) + " Moved\r\nLocation: /new\r\n\r\n";
    return "HTTP/1.1 200 OK\r\n\r\n" + request;
  });
  for (const char* status : {"301", "302", "307", "308"}) {
    const QByteArray received = Http::Post(server.GetUrl(status), "finished", {}, 5s).body;
    EXPECT_TRUE(received.startsWith("POST /new") && received.endsWith("finished")) << status;
  }
  // It has taken the body, and names the place of its answer.
  EXPECT_TRUE(Http::Post(server.GetUrl("303"), "finished", {}, 5s).body.startsWith("GET /new"));
}

TEST(Http, NeverTakesAnErrorPageForContent) {
  const CHttpServer server([](const std::string& request) -> std::string {
    if (request.starts_with("GET /missing")) return "HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\npage";
    if (request.starts_with("GET /loop")) return "HTTP/1.1 302 Found\r\nLocation: /loop\r\nContent-Length: 0\r\n\r\n";
    if (request.starts_with("GET /file")) return "HTTP/1.1 302 Found\r\nLocation: file:///etc/passwd\r\n\r\n";
    if (request.starts_with("GET /moved")) return "HTTP/1.1 302 Found\r\nLocation: /ok\r\nContent-Length: 0\r\n\r\n";
    if (request.starts_with("GET /short")) return "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf";
    if (request.starts_with("GET /huge")) return "HTTP/1.1 200 OK\r\n\r\n" + std::string((64 << 20) + 1, 'x');
    if (request.starts_with("GET /slow")) std::this_thread::sleep_for(400ms);
    return "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok";
  });
  const auto get = [&](const char* path, std::chrono::milliseconds timeout = 20s) {
    return [&server, path, timeout] { return Http::Get(server.GetUrl(path), {}, timeout); };
  };
  std::string text;
  EXPECT_EQ(GetErrorCode(get("missing"), &text), 404);
  EXPECT_EQ(text, "Not Found");
  EXPECT_EQ(get("moved")().body, "ok");
  EXPECT_EQ(GetErrorCode(get("loop")), 47);         // too many redirects
  EXPECT_EQ(GetErrorCode(get("file")), 1);          // unsupported protocol
  EXPECT_EQ(GetErrorCode(get("short")), 18);        // partial file
  EXPECT_EQ(GetErrorCode(get("huge")), 63);         // file size exceeded
  EXPECT_EQ(GetErrorCode(get("slow", 100ms)), 28);  // timed out
  EXPECT_EQ(GetErrorCode([] { return Http::Get("http://127.0.0.1:1/", {}, 5s); }), 7);
  EXPECT_EQ(GetErrorCode([&] { return Http::Get(server.GetUrl(""), {{"X", "a\r\nY: b"}}, 5s); }), 43);
}

}  // namespace
