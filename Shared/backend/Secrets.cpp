#include "backend/Secrets.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

/// NAME stands for the name of something secret, PERSON for a member of a release that tells about the model.
QRegularExpression CompilePattern(const char* text) {
    const auto name =
        QStringLiteral(R"([\w.-]*(?:token|handle|passw(?:or)?d|secret|authcode|authorization|cookie|key))");
    const auto person = QStringLiteral("file_name|storage_url|model_gender|model_date_of_birth");
    return QRegularExpression(QString::fromLatin1(text).replace("NAME", name).replace("PERSON", person),
                              QRegularExpression::CaseInsensitiveOption
                                  | QRegularExpression::DotMatchesEverythingOption);
}

} // namespace

QString RedactSecrets(QString text) {
    static const std::pair<QRegularExpression, QString> rules[] = {
        // Web addresses: signed ones, and those that end a sign-in. Slashes and question mark may be encoded.
        {CompilePattern(R"((https?(?:://|:\\/\\/|%3A%2F%2F)(?:(?!\?|%3F)[^\s"'<>])*+)(?:\?|%3F)[^\s"'<>\\]*)"),
         "\\1?…"},
        // JSON, also when it is cut off. F1, F2 … and C840013 are members of the sign-in relay.
        {CompilePattern(R"re("(NAME|PERSON|F\d+|C\d{6})"\s*:\s*"[^"\\]*+(?:\\.[^"\\]*+)*+(?:"|\z))re"),
         "\"\\1\":\"…\""},
        // The same as a text within JSON, with its quotes escaped.
        {CompilePattern(R"re((?<!\\)(\\+)"(NAME|PERSON|F\d+|C\d{6})\1"\s*:\s*\1".*?(?:(?<!\\)\1"|\z))re"),
         "\\1\"\\2\\1\":\\1\"…\\1\""},
        // A list, with or without escaped quotes.
        {CompilePattern(R"re((\\*)"(model_ethnicities)\1"\s*:\s*\[[^\]]*(?:\]|\z))re"), "\\1\"\\2\\1\":[\\1\"…\\1\"]"},
        // Headers, one a line or in a list.
        {CompilePattern(R"(\b((?:proxy-)?authorization|set-cookie|cookie|[\w-]*api-?key)(\s*[:=]\s*)[^\r\n}]+)"),
         "\\1\\2…"},
        // Forms on their way, and the hidden values of pages.
        {CompilePattern(R"(\b(NAME=)[^&\s"'<>,}]+)"), "\\1…"},
        {CompilePattern(R"((<input\b(?=[^>]*\bhidden\b)[^>]*?\bvalue\s*=\s*)("[^"]*"|'[^']*'|[^\s>]+))"), "\\1\"…\""},
    };
    for (const auto& [pattern, replacement] : rules)
        text.replace(pattern, replacement);
    return text;
}

} // namespace Velmora
