#include "backend/Secrets.h"

#include <gtest/gtest.h>

namespace Velmora {

namespace {

// RedactSecrets replaces secrets by "…" in all texts that the program sends to its backend or prints.
void ExpectRedacted(const char* text, const char* expected) {
    EXPECT_EQ(RedactSecrets(QString::fromUtf8(text)).toStdString(), expected);
}

void ExpectUnchanged(const char* text) {
    ExpectRedacted(text, text);
}

} // namespace

TEST(Secrets, QueriesOfWebAddressesAreRemoved) {
    // The query of an upload address contains a signature, with which anybody could upload.
    ExpectRedacted("PUT https://store.example/part/1?X-Signature=abc&n=2 failed",
                   "PUT https://store.example/part/1?… failed");
}

TEST(Secrets, QueriesAreRemovedFromEncodedAddresses) {
    // The slashes and question marks of an address can be encoded in another address or in JSON.
    ExpectRedacted("https://proxy.example/up/https%3A%2F%2Fstore.example%2Fpart%3FX-Signature%3Dabc",
                   "https://proxy.example/up/https%3A%2F%2Fstore.example%2Fpart?…");
    ExpectRedacted(R"({"page":"https:\/\/a.example\/in?state=1","n":2})",
                   R"({"page":"https:\/\/a.example\/in?…","n":2})");
}

TEST(Secrets, TokensAndKeysAreRemovedFromJson) {
    ExpectRedacted(R"({"access_token": "a\"b\\","expires_in":60,"Handle":"h","Key":"k"})",
                   R"({"access_token":"…","expires_in":60,"Handle":"…","Key":"…"})");
    // These are the names of secrets in the messages of our own backend.
    ExpectRedacted(R"({"C840013":"xyz","F12":"run","F2":1910})", R"({"C840013":"…","F12":"…","F2":1910})");
}

TEST(Secrets, AreRemovedFromJsonInsideJsonAndFromIncompleteJson) {
    ExpectRedacted(R"({"body":"{\"api_key\":\"k1\",\"id\":\"7\"}"})", R"({"body":"{\"api_key\":\"…\",\"id\":\"7\"}"})");
    ExpectRedacted(R"({"id":7,"password":"cut o)", R"({"id":7,"password":"…")");
}

TEST(Secrets, MembersWhoseNamesOnlyLookLikeNamesOfSecretsStay) {
    ExpectUnchanged(R"({"keywords":["sea"],"keyword":"sky","tokens":3})");
}

TEST(Secrets, CookiesAndAuthorizationsAreRemovedFromHeaders) {
    ExpectRedacted("Authorization: Bearer a.b\r\nAccept: */*\r\nSet-Cookie: s=1; Path=/\r\nCookie: s=1",
                   "Authorization: …\r\nAccept: */*\r\nSet-Cookie: …\r\nCookie: …");
    ExpectRedacted(
        R"({"headers":{"X-Storage-Authorization":"s1","Authorization":"s2","Set-Cookie":"s3"},"author":"ada"})",
        R"({"headers":{"X-Storage-Authorization":"…","Authorization":"…","Set-Cookie":"…"},"author":"ada"})");
    ExpectRedacted("{Authorization=AWS4 k/1, Signature=2} 403", "{Authorization=…} 403");
    ExpectRedacted("Api-Key: k1", "Api-Key: …");
}

TEST(Secrets, PasswordsAndHiddenFieldsAreRemovedFromForms) {
    ExpectRedacted("user=ada&password=p%20w&keyword=sea", "user=ada&password=…&keyword=sea");
    ExpectRedacted(R"(<input name="session" type="hidden" value="s1"><input name="user" value="ada">)",
                   R"(<input name="session" type="hidden" value="…"><input name="user" value="ada">)");
}

TEST(Secrets, ThePersonalDataOfAModelAreRemovedFromReleases) {
    // A release is a signed document in which a model allows the use of a picture. Even the name of its file can
    // contain the model's name.
    ExpectRedacted(
        R"([{"id":"7","file_name":"Anna Berg.pdf","storage_url":"https://store.example/Anna%20Berg.pdf?n=1",)"
        R"("model_gender":"female","model_date_of_birth":"1990-05-31","model_ethnicities":["black","white"]}])",
        R"([{"id":"7","file_name":"…","storage_url":"…",)"
        R"("model_gender":"…","model_date_of_birth":"…","model_ethnicities":["…"]}])");
    ExpectRedacted(
        R"({"body":"{\"model_date_of_birth\":\"1990-05-31\",\"model_ethnicities\":[\"black\"],\"id\":\"7\"}"})",
        R"({"body":"{\"model_date_of_birth\":\"…\",\"model_ethnicities\":[\"…\"],\"id\":\"7\"}"})");
}

TEST(Secrets, TextsWithoutSecretsStay) {
    ExpectUnchanged(R"({"model_class":{"restriction":"hidden"},"errors":{"file_name":["is required"]}})");
    ExpectUnchanged("Assets: the disk is full");
}

TEST(Secrets, AVeryLongSecretIsRemoved) {
    // A report may contain a whole answer.
    const QString longToken = QString(1'000'000, 'x') + "\\\"y";
    EXPECT_EQ(RedactSecrets(R"({"id":1,"token":")" + longToken + "\"}"), R"({"id":1,"token":"…"})");
}

} // namespace Velmora
