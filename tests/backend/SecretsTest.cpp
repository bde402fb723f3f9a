#include "backend/Secrets.h"

#include <gtest/gtest.h>

namespace Velmora {

TEST(Secrets, AreReplacedInEveryFormThatReportsContain) {
    const std::pair<const char*, const char*> cases[] = {
        // The queries of web addresses, also with encoded slashes and question marks
        {"PUT https://store.example/part/1?X-Signature=abc&n=2 failed", "PUT https://store.example/part/1?… failed"},
        {"https://proxy.example/up/https%3A%2F%2Fstore.example%2Fpart%3FX-Signature%3Dabc",
         "https://proxy.example/up/https%3A%2F%2Fstore.example%2Fpart?…"},
        {R"({"page":"https:\/\/a.example\/in?state=1","n":2})", R"({"page":"https:\/\/a.example\/in?…","n":2})"},
        // Members of JSON objects, in a text within JSON and cut off at the end
        {R"({"access_token": "a\"b\\","expires_in":60,"Handle":"h","Key":"k"})",
         R"({"access_token":"…","expires_in":60,"Handle":"…","Key":"…"})"},
        {R"({"C840013":"xyz","F12":"run","F2":1910})", R"({"C840013":"…","F12":"…","F2":1910})"},
        {R"({"body":"{\"api_key\":\"k1\",\"id\":\"7\"}"})", R"({"body":"{\"api_key\":\"…\",\"id\":\"7\"}"})"},
        {R"({"id":7,"password":"cut o)", R"({"id":7,"password":"…")"},
        // These names only look like names of secrets
        {R"({"keywords":["sea"],"keyword":"sky","tokens":3})", R"({"keywords":["sea"],"keyword":"sky","tokens":3})"},
        // Headers
        {"Authorization: Bearer a.b\r\nAccept: */*\r\nSet-Cookie: s=1; Path=/\r\nCookie: s=1",
         "Authorization: …\r\nAccept: */*\r\nSet-Cookie: …\r\nCookie: …"},
        {R"({"headers":{"X-Storage-Authorization":"s1","Authorization":"s2","Set-Cookie":"s3"},"author":"ada"})",
         R"({"headers":{"X-Storage-Authorization":"…","Authorization":"…","Set-Cookie":"…"},"author":"ada"})"},
        {"{Authorization=AWS4 k/1, Signature=2} 403", "{Authorization=…} 403"},
        {"Api-Key: k1", "Api-Key: …"},
        // Forms and web pages
        {"user=ada&password=p%20w&keyword=sea", "user=ada&password=…&keyword=sea"},
        {R"(<input name="session" type="hidden" value="s1"><input name="user" value="ada">)",
         R"(<input name="session" type="hidden" value="…"><input name="user" value="ada">)"},
        // The personal data of a model
        {R"([{"id":"7","file_name":"Anna Berg.pdf","storage_url":"https://store.example/Anna%20Berg.pdf?n=1",)"
         R"("model_gender":"female","model_date_of_birth":"1990-05-31","model_ethnicities":["black","white"]}])",
         R"([{"id":"7","file_name":"…","storage_url":"…",)"
         R"("model_gender":"…","model_date_of_birth":"…","model_ethnicities":["…"]}])"},
        {R"({"body":"{\"model_date_of_birth\":\"1990-05-31\",\"model_ethnicities\":[\"black\"],\"id\":\"7\"}"})",
         R"({"body":"{\"model_date_of_birth\":\"…\",\"model_ethnicities\":[\"…\"],\"id\":\"7\"}"})"},
        // Texts without secrets stay as they are
        {R"({"model_class":{"restriction":"hidden"},"errors":{"file_name":["is required"]}})",
         R"({"model_class":{"restriction":"hidden"},"errors":{"file_name":["is required"]}})"},
        {"Assets: the disk is full", "Assets: the disk is full"},
    };
    for (const auto& [text, redacted] : cases)
        EXPECT_EQ(RedactSecrets(QString::fromUtf8(text)).toStdString(), redacted);

    // A report may contain a whole answer, so a very long value must be replaced, too.
    const auto body = QStringLiteral(R"({"id":1,"token":"%1"})").arg(QString(1'000'000, 'x') + "\\\"y");
    EXPECT_EQ(RedactSecrets(body), R"({"id":1,"token":"…"})");
}

} // namespace Velmora
