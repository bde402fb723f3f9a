#include "backend/Secrets.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

/// Compiles a pattern in which NAME stands for the name of any secret, such as `access_token`. PERSON stands for a
/// member of a release that contains personal data of the model.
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
        // The query of a web address may contain a signature or the code of a sign-in. Slashes and question marks may
        // be encoded.
        {CompilePattern(R"((https?(?:://|:\\/\\/|%3A%2F%2F)(?:(?!\?|%3F)[^\s"'<>])*+)(?:\?|%3F)[^\s"'<>\\]*)"),
         "\\1?…"},
        // Members of a JSON object. A value may be cut off at the end of the text. Members such as F1 and C840013
        // belong to messages of the sign-in relay.
        {CompilePattern(R"re("(NAME|PERSON|F\d+|C\d{6})"\s*:\s*"[^"\\]*+(?:\\.[^"\\]*+)*+(?:"|\z))re"),
         "\"\\1\":\"…\""},
        // Secret members of a JSON text that is itself a value in JSON. Their quotes are escaped.
        {CompilePattern(R"re((?<!\\)(\\+)"(NAME|PERSON|F\d+|C\d{6})\1"\s*:\s*\1".*?(?:(?<!\\)\1"|\z))re"),
         "\\1\"\\2\\1\":\\1\"…\\1\""},
        // The list of a model's ethnicities, with or without escaped quotes.
        {CompilePattern(R"re((\\*)"(model_ethnicities)\1"\s*:\s*\[[^\]]*(?:\]|\z))re"), "\\1\"\\2\\1\":[\\1\"…\\1\"]"},
        // HTTP headers such as `Cookie`. Hide everything up to the end of the line, or up to the `}` after a list of
        // headers.
        {CompilePattern(R"(\b((?:proxy-)?authorization|set-cookie|cookie|[\w-]*api-?key)(\s*[:=]\s*)[^\r\n}]+)"),
         "\\1\\2…"},
        // Fields of a submitted form, and hidden fields of a web page.
        {CompilePattern(R"(\b(NAME=)[^&\s"'<>,}]+)"), "\\1…"},
        {CompilePattern(R"((<input\b(?=[^>]*\bhidden\b)[^>]*?\bvalue\s*=\s*)("[^"]*"|'[^']*'|[^\s>]+))"), "\\1\"…\""},
    };
    for (const auto& [pattern, replacement] : rules)
        text.replace(pattern, replacement);
    return text;
}

} // namespace Velmora
