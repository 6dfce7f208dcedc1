#include "foundation/base/Http.h"

#include <arpa/inet.h>
#include <curl/curl.h>

#include <QUrl>
#include <memory>

#include "foundation/base/Text.h"

namespace Network::Http {
namespace {

constexpr qsizetype c_largestReply = 64 << 20;
constexpr long c_mostRedirects = 5;

/// One request: set up by its constructor, completed by the callers' options, sent by `Perform`.
class CRequest {
 public:
  CRequest(const QString& url, const Headers& headers, std::chrono::milliseconds timeout) {
    static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    curl_.reset(curl_easy_init());
    if (started != CURLE_OK || !curl_) throw CException("HTTP is not available.", CURLE_FAILED_INIT);

    for (const auto& [name, value] : headers) addHeader(value.empty() ? name + ";" : name + ": " + value);
    addHeader("Expect:");  // some servers never answer the question whether a body may follow
    const QByteArray address = url.toUtf8();
    Set(CURLOPT_URL, address.constData());
    Set(CURLOPT_HTTPHEADER, headers_.get());
    Set(CURLOPT_ERRORBUFFER, error_);
    Set(CURLOPT_NOSIGNAL, 1L);
    // 0 would mean no limit.
    Set(CURLOPT_TIMEOUT_MS, std::max<long>(1, long(timeout.count())));
    Set(CURLOPT_ACCEPT_ENCODING, "");
    Set(CURLOPT_PROTOCOLS_STR, "http,https");
    Set(CURLOPT_FOLLOWLOCATION, 1L);
    // Or the body would stay behind, and the answer to a GET would pass for its receipt.
    Set(CURLOPT_POSTREDIR, long(CURL_REDIR_POST_301 | CURL_REDIR_POST_302));
    Set(CURLOPT_MAXREDIRS, c_mostRedirects);
    Set(CURLOPT_REDIR_PROTOCOLS_STR, url.startsWith(u"https:", Qt::CaseInsensitive) ? "https" : "http,https");
    Set(CURLOPT_WRITEFUNCTION, &CRequest::receiveBody);
    Set(CURLOPT_WRITEDATA, this);
    Set(CURLOPT_HEADERFUNCTION, &CRequest::receiveHeader);
    Set(CURLOPT_HEADERDATA, this);
  }

  template <class T>
  void Set(CURLoption option, T value) {
    const CURLcode result = curl_easy_setopt(curl_.get(), option, value);
    if (result != CURLE_OK) throw CException(QString::fromUtf8(curl_easy_strerror(result)), result);
  }

  void SetForm(const std::vector<SFormData>& form) {
    form_.reset(curl_mime_init(curl_.get()));
    for (const SFormData& data : form) {
      curl_mimepart* part = curl_mime_addpart(form_.get());
      curl_mime_name(part, data.name.c_str());
      curl_mime_data(part, data.bytes.constData(), size_t(data.bytes.size()));
      if (!data.fileName.empty()) curl_mime_filename(part, data.fileName.c_str());
      if (!data.contentType.empty()) curl_mime_type(part, data.contentType.c_str());
    }
    Set(CURLOPT_MIMEPOST, form_.get());
  }

  SReply Perform() {
    const CURLcode result = curl_easy_perform(curl_.get());
    if (isTooLarge_) throw CException("The reply is too large.", CURLE_FILESIZE_EXCEEDED);
    if (result != CURLE_OK) {
      throw CException(QString::fromUtf8(*error_ ? error_ : curl_easy_strerror(result)), result);
    }
    long status = 0;
    curl_easy_getinfo(curl_.get(), CURLINFO_RESPONSE_CODE, &status);
    reply_.status = int(status);
    const char* url = nullptr;
    curl_easy_getinfo(curl_.get(), CURLINFO_EFFECTIVE_URL, &url);
    reply_.url = QString::fromUtf8(url);
    if (status < 200 || status > 299) {
      throw CException(reason_.isEmpty() ? Text("HTTP status %d", status) : reason_, reply_.status);
    }
    return std::move(reply_);
  }

 private:
  struct SDelete {
    void operator()(CURL* curl) const { curl_easy_cleanup(curl); }
    void operator()(curl_slist* list) const { curl_slist_free_all(list); }
    void operator()(curl_mime* form) const { curl_mime_free(form); }
  };

  void addHeader(const std::string& line) {
    // A line break would start a header of its own, or the body.
    if (line.find_first_of("\r\n") != std::string::npos) {
      throw CException("A header has a line break.", CURLE_BAD_FUNCTION_ARGUMENT);
    }
    headers_.reset(curl_slist_append(headers_.release(), line.c_str()));
  }

  static size_t receiveBody(const char* data, size_t, size_t size, void* self) {
    CRequest& request = *static_cast<CRequest*>(self);
    request.isTooLarge_ = request.reply_.body.size() + qsizetype(size) > c_largestReply;
    if (request.isTooLarge_) return 0;
    request.reply_.body.append(data, qsizetype(size));
    return size;
  }

  static size_t receiveHeader(const char* data, size_t, size_t size, void* self) {
    CRequest& request = *static_cast<CRequest*>(self);
    const QByteArray line = QByteArray(data, qsizetype(size)).trimmed();
    if (line.startsWith("HTTP/")) {  // a reply begins, perhaps the next one after a redirect
      request.reply_ = {};
      const qsizetype status = line.indexOf(' '), reason = status < 0 ? -1 : line.indexOf(' ', status + 1);
      request.reason_ = reason < 0 ? QString() : QString::fromUtf8(line.mid(reason + 1));
    } else if (const qsizetype colon = line.indexOf(':'); colon > 0) {
      request.reply_.headers[line.left(colon).toLower().toStdString()] = line.mid(colon + 1).trimmed().toStdString();
    }
    return size;
  }

  std::unique_ptr<CURL, SDelete> curl_;
  std::unique_ptr<curl_slist, SDelete> headers_;
  std::unique_ptr<curl_mime, SDelete> form_;
  SReply reply_;
  QString reason_;
  bool isTooLarge_ = false;
  char error_[CURL_ERROR_SIZE] = {};
};

}  // namespace

bool IsLoopback(const QString& url) {
  const QString host = QUrl(url).host();
  in_addr address{};
  return host == "localhost" || host == "::1" ||
         (inet_pton(AF_INET, host.toLatin1().constData(), &address) == 1 && ntohl(address.s_addr) >> 24 == 127);
}

SReply Get(const QString& url, const Headers& headers, std::chrono::milliseconds timeout) {
  return CRequest(url, headers, timeout).Perform();
}

SReply Post(const QString& url, const QByteArray& body, const Headers& headers, std::chrono::milliseconds timeout) {
  CRequest request(url, headers, timeout);
  request.Set(CURLOPT_POST, 1L);
  request.Set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(body.size()));
  request.Set(CURLOPT_POSTFIELDS, body.constData());
  return request.Perform();
}

SReply Post(const QString& url, const std::vector<SFormData>& form, const Headers& headers,
            std::chrono::milliseconds timeout) {
  CRequest request(url, headers, timeout);
  request.SetForm(form);
  return request.Perform();
}

}  // namespace Network::Http
